// What the analysis remembers of each field that a data source reads or computes: where its value lies, and
// what defined it when the records were read.
//
//   64 { field, value index }
//   65 { 64, presence bit, offset, [from the server] }
//   7 { 65, before reading }      a column
//   63 { 65, before reading, text }      an SQL expression
//   8 { 65, [level] }             a formula
//   23 { 65 }                     a special field; a summary is in summary_item.h
//
// In older reports a class's part stands behind that of its base, and begins with 1280.
#pragma once
#include <memory>
#include <vector>

#include "engine/analysis/items/compiled_copy.h"
#include "report/fields/formula_field.h"

namespace vr {

class ChangedFormulas;
class FieldSink;

// Holds a field. The item is marked as changed by any notice from the field, and loses it when it ends.
class DSAssociationItem : public QMAssociationItem {
 public:
  explicit DSAssociationItem(RDFieldDefinition* field = nullptr) : target_(this, field, CountedAs::Hold) {}
  ~DSAssociationItem() override { NotifyDependents(HintDeleted); }

  RDFieldDefinition* GetTarget() const { return target_.get(); }
  void SetTarget(RDFieldDefinition* field) { target_.Set(field); }
  bool RefersTo(const void* field) const override { return field == GetTarget(); }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.
  // The older form with its kind before it. The item is null if none was stored.
  static ErrorCode ReadFromArchive(QMArchive&, std::unique_ptr<DSAssociationItem>&);

  bool changed = false;            // Only tests heed it: the analysis compares the fields themselves.
  uint16_t valueIndex = kNoIndex;  // ValueDescription::index of its field

 protected:
  virtual bool admits(const RDFieldDefinition& target) const { return true; }
  ErrorCode transferTarget(FieldSink&);

  FieldReference target_;
};

class DSFieldAssociationItem : public DSAssociationItem {
 public:
  explicit DSFieldAssociationItem(RDFieldDefinition* field = nullptr, uint16_t recordOffset = 0,
                                  uint16_t nullBitIndex = 0)
      : DSAssociationItem(field), recordOffset(recordOffset), nullBitIndex(nullBitIndex) {}

  virtual EvaluationLevel GetEvaluationLevel() const;

  ErrorCode SaveTSLV(QMTSLVStream&) final;
  // Leaves the field out, for an item whose place in the file tells which it is. The reader sets it.
  ErrorCode SaveWithoutTarget(QMTSLVStream&);
  // Into a new item. A field of another kind than the item's answers error::unsupportedVersion.
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode TransferPlace(FieldSink&);  // the record that all kinds have in theirs
  ErrorCode SerializeEx(QMArchive&) override;

  uint16_t recordOffset, nullBitIndex;
  bool fromServer = false;  // A summary that the database server delivers with each record.
  // The members from here on are not stored.
  uint16_t memoIndex = kNoIndex;  // the place of a memo or blob in the record's list
  uint16_t room = UINT16_MAX;     // the most bytes that the record has for the value

 protected:
  virtual ErrorCode transferRecord(FieldSink& sink) { return TransferPlace(sink); }
};

class DSDatabaseFieldAssociationItem : public DSFieldAssociationItem {
 public:
  explicit DSDatabaseFieldAssociationItem(RDFieldDefinition* = nullptr, uint16_t recordOffset = 0,
                                          uint16_t nullBitIndex = 0);
  ErrorCode SerializeEx(QMArchive&) override;

  bool beforeReading = false;

 private:
  bool admits(const RDFieldDefinition& field) const override { return field.IsDatabaseField(); }
  ErrorCode transferRecord(FieldSink&) override;
};

class DSSQLExpressionAssociationItem : public DSFieldAssociationItem {
 public:
  explicit DSSQLExpressionAssociationItem(RDFieldDefinition* = nullptr, uint16_t recordOffset = 0,
                                          uint16_t nullBitIndex = 0);

  bool beforeReading = false;
  std::string expressionText;

 private:
  bool admits(const RDFieldDefinition& field) const override { return field.IsSQLExpressionField(); }
  ErrorCode transferRecord(FieldSink&) override;
};

class DSSpecialFieldAssociationItem : public DSFieldAssociationItem {
 public:
  using DSFieldAssociationItem::DSFieldAssociationItem;
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  bool admits(const RDFieldDefinition& field) const override { return field.IsSpecialVarField(); }
  ErrorCode transferRecord(FieldSink&) override;
};

class DSFormulaAssociationItem : public DSFieldAssociationItem {
 public:
  DSFormulaAssociationItem() = default;
  DSFormulaAssociationItem(RDFormulaFieldDefinition*, uint16_t recordOffset, uint16_t nullBitIndex,
                           EvaluationLevel);

  RDFormulaFieldDefinition* GetField() const;
  EvaluationLevel GetEvaluationLevel() const override { return evaluationLevel; }
  void RefreshCompiledCopy() { compiledCopy = CompiledCopy::OfFile(GetField()); }
  // Whether printing evaluates it on demand: no section item has it.
  bool IsPrintTimeFlagged() const { return onDemand && evaluationLevel == EvaluationLevel::WhilePrinting; }
  ErrorCode SerializeEx(QMArchive&) override;

  // A loaded item has the copy of the formula as it was then; for the record selection it has none.
  CompiledCopy compiledCopy;
  EvaluationLevel evaluationLevel = EvaluationLevel::None;
  bool onDemand = true;

 private:
  bool admits(const RDFieldDefinition& field) const override { return field.IsFormulaField(); }
  ErrorCode transferRecord(FieldSink&) override;
  void takeStateOfField();
};

// ---- Lists of items

template <class Item>
using ItemList = std::vector<std::unique_ptr<Item>>;  // Also called DSAssociationItemList.

// The first item for the object, or null.
template <class Item>
Item* FindRefersTo(const ItemList<Item>& items, const void* object) {
  for (const std::unique_ptr<Item>& item : items)
    if (item->RefersTo(object)) return item.get();
  return nullptr;
}

}  // namespace vr
