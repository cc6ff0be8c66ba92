// What the analysis remembers of each field that a data source reads or computes: where its value lies, and
// what defined it when the records were read.
//
//   64 { field, value index }
//   65 { 64, presence bit, offset, flag }
//   7 { 65, before reading }   63 { 65, before reading, text }   8 { 65, level }   23 { 65 }
//   20 { 65, ... }   a summary
#pragma once
#include <memory>
#include <vector>

#include "engine/analysis/items/compiled_copy.h"
#include "report/fields/field_definition.h"
#include "report/fields/running_total.h"

namespace vr {

class ChangedFormulas;
class FieldSink;

// Holds its field. It is marked as changed by any notice from it, and loses it when it ends.
class DSAssociationItem : public QMAssociationItem {
 public:
  explicit DSAssociationItem(RDFieldDefinition* = nullptr);

  RDFieldDefinition* GetTarget() const { return target_.get(); }
  void SetTarget(RDFieldDefinition* field) { target_.Set(field); }
  bool RefersTo(const void* field) const override { return field == GetTarget(); }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  bool changed = false;
  uint16_t valueIndex = kNoIndex;  // among the values of its evaluation level

 private:
  FieldReference target_{this, CountedAs::Hold};
};

class DSFieldAssociationItem : public DSAssociationItem {
 public:
  explicit DSFieldAssociationItem(RDFieldDefinition* field = nullptr, uint16_t recordOffset = 0,
                                  uint16_t nullBitIndex = 0)
      : DSAssociationItem(field), recordOffset(recordOffset), nullBitIndex(nullBitIndex) {}

  virtual EvaluationLevel GetEvaluationLevel() const;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  virtual ErrorCode LoadTSLV(QMTSLVStream&);

  uint16_t recordOffset, nullBitIndex;
  bool fromServer = false;        // A summary that the database server delivers with each record.
  uint16_t memoIndex = kNoIndex;  // The place of a memo or blob in the record's list. It is not stored.
};
// By the kind of the field.
std::unique_ptr<DSFieldAssociationItem> MakeAssociationItem(RDFieldDefinition&, uint16_t recordOffset,
                                                            uint16_t nullBitIndex);

class DSDatabaseFieldAssociationItem : public DSFieldAssociationItem {
 public:
  explicit DSDatabaseFieldAssociationItem(RDFieldDefinition* = nullptr, uint16_t recordOffset = 0,
                                          uint16_t nullBitIndex = 0);
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;

  bool beforeReading = false;
};

class DSSQLExpressionAssociationItem : public DSFieldAssociationItem {
 public:
  explicit DSSQLExpressionAssociationItem(RDFieldDefinition* = nullptr, uint16_t recordOffset = 0,
                                          uint16_t nullBitIndex = 0);
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;

  bool beforeReading = false;
  std::string expressionText;
};

class DSFormulaAssociationItem : public DSFieldAssociationItem {
 public:
  DSFormulaAssociationItem() = default;
  DSFormulaAssociationItem(RDFormulaFieldDefinition*, uint16_t recordOffset, uint16_t nullBitIndex,
                           EvaluationLevel);

  RDFormulaFieldDefinition* GetField() const;
  EvaluationLevel GetEvaluationLevel() const override { return evaluationLevel; }
  void RefreshCompiledCopy() { compiledCopy = CompiledCopy(GetField()); }
  // Whether printing evaluates it on demand: no section item has it.
  bool IsPrintTimeFlagged() const { return onDemand && evaluationLevel == EvaluationLevel::WhilePrinting; }
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;  // takes the compiled copy from the formula as it is now

  CompiledCopy compiledCopy;
  std::string formulaText;  // in place of the copy, for a formula that was loaded as text
  EvaluationLevel evaluationLevel = EvaluationLevel::None;
  bool onDemand = true;
};

class DSRunningTotalAssociationItem : public DSFieldAssociationItem {
 public:
  explicit DSRunningTotalAssociationItem(RDRunningTotalFieldDefinition* = nullptr);
  RDRunningTotalFieldDefinition* GetField() const;
  bool IsChanged(const RDRunningTotalFieldDefinition&, const ChangedFormulas&) const;
};

class DSSummaryAssociationItem : public DSFieldAssociationItem {
 public:
  explicit DSSummaryAssociationItem(RDSummaryFieldDefinition* = nullptr);
  RDSummaryFieldDefinition* GetField() const;
  bool IsChanged(const RDSummaryFieldDefinition&, const ChangedFormulas&) const;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode SaveForGrid(QMTSLVStream&);
  ErrorCode LoadTSLV(QMTSLVStream&) override;

  uint16_t secondIndex = kNoIndex;  // of one that the server delivers: its place among the record's values
  uint32_t summaryOffset = 0;       // among the values that are computed for printing. It is not stored.
};

class DSSpecialFieldAssociationItem : public DSFieldAssociationItem {
 public:
  using DSFieldAssociationItem::DSFieldAssociationItem;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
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
