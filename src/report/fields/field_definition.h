// The base of all that a report can show, group on, sort on, summarize or name in a formula. A field belongs
// to a field manager. Others point at it through a FieldReference, which counts it as used or as held.
//
//   113 { name, value type, length, column heading }      the first part of every kind's record
#pragma once
#include <span>
#include <string>

#include "formula/host.h"
#include "framework/objects/proxy.h"
#include "report/fields/field_reference.h"
#include "report/hints.h"

namespace vr {

class FieldRecordSink;
class FieldSink;
class RDFieldManager;
class RDFieldManagerBase;
class RDReportDefinition;

enum class FieldKind : int16_t {  // as references store it
  None = -1,
  Database,
  Formula,
  Summary,
  SpecialVar,
  GroupName,
  Parameter,
  OlapDimension,
  OlapGeneration,
  OlapGridSummary,
  RunningTotal,
  SQLExpression,
};
inline constexpr size_t kFieldKindCount = 11;

enum class EvaluationLevel : int32_t { None = -1, BeforeReading, WhileReading, WhilePrinting };

inline constexpr uint16_t kNoIndex = 0xFFFF;

// A reference that was read before the field that it means.
struct DeferredFieldReference {
  RDFieldDefinition* owner;  // The field in whose record the reference stood.
  FieldKind kind;
  uint16_t index;
};
using DeferredFieldReferences = std::vector<DeferredFieldReference>;

class RDFieldDefinition : public QMObjectWithProxy, public FLField {
 public:
  explicit RDFieldDefinition(RDFieldManagerBase* owner = nullptr) : owner_(owner) {}
  RDFieldDefinition(const RDFieldDefinition&) = delete;
  ~RDFieldDefinition() override;  // Sends HintDeleted; then all references to it become null.

  RDFieldManagerBase* GetOwner() const { return owner_; }
  RDFieldManager* GetFieldManager() const;  // the owner, if it is a report's
  RDReportDefinition* GetReportDefinition() const;
  QMDocBase* GetDocument() const override;

  // ---- The kind
  virtual FieldKind GetStorageKind() const { return FieldKind::None; }
  bool IsDatabaseField() const { return is(FieldKind::Database); }
  bool IsFormulaField() const { return is(FieldKind::Formula); }
  bool IsSummaryField() const final { return is(FieldKind::Summary); }
  bool IsRunningTotalField() const final { return is(FieldKind::RunningTotal); }
  bool IsSpecialVarField() const final { return is(FieldKind::SpecialVar); }
  bool IsGroupNameField() const final { return is(FieldKind::GroupName); }
  bool IsPromptingVarField() const final { return is(FieldKind::Parameter); }
  bool IsOlapDimensionField() const { return is(FieldKind::OlapDimension); }
  bool IsOlapGenerationField() const { return is(FieldKind::OlapGeneration); }
  bool IsOlapGridSummaryField() const { return is(FieldKind::OlapGridSummary); }
  bool IsSQLExpressionField() const { return is(FieldKind::SQLExpression); }
  virtual bool IsOlapField() const { return false; }        // True for an RDOLAPDatabaseFieldDefinition.
  virtual bool IsDictionaryField() const { return false; }  // a field of a dictionary or a query file

  // ---- The values
  FieldType GetValueType() const override { return type_; }
  // A string's length counts its characters, and one for its end.
  uint32_t GetLength() const final { return length_; }
  virtual ErrorCode UpdateValueType() { return 0; }  // Takes the type from the fields that it rests on.
  void SetTypeAndLength(FieldType type, uint16_t length) {
    type_ = type;
    length_ = length;
  }  // tells nobody
  // Announces a new type; if that is unchanged, a new length; else nothing.
  void NotifyTypeChange(FieldType oldType, uint32_t oldLength);
  bool IsNumeric() const { return IsNumericType(GetValueType()); }
  bool IsMemo() const { return IsMemoType(GetValueType()); }
  bool IsBlob() const { return GetValueType() == FieldType::Blob; }
  bool IsBinary() const { return IsBinaryType(GetValueType()); }
  bool CanBeGrouped() const { return IsEvaluatedWhileReadingRecords() && !IsMemo() && !IsBinary(); }
  bool IsNumericRecordField() const { return IsEvaluatedWhileReadingRecords() && IsNumeric(); }
  virtual bool AllowsDiscreteValues() const { return true; }  // False for a parameter that takes only ranges.
  virtual bool IsStringSensitive() const { return false; }    // its value depends on how texts compare

  virtual EvaluationLevel GetEvaluationLevel() const { return EvaluationLevel::None; }
  bool IsEvaluatedBeforeReadingRecords() const final { return at(EvaluationLevel::BeforeReading); }
  bool IsEvaluatedWhileReadingRecords() const final { return at(EvaluationLevel::WhileReading); }
  bool IsEvaluatedWhilePrintingRecords() const final { return at(EvaluationLevel::WhilePrinting); }
  // Whether it is a formula that assigns global or shared variables while pages are printed.
  virtual bool HasPrintTimeState() const { return false; }
  // Whether it is a formula that assigns shared variables, at any time.
  virtual bool GetPrintTimeStateFlag() const { return false; }

  // ---- Counts. A release may delete the field.
  void AddUse() override;
  void ReleaseUse() override;
  void AddHold() override;
  void ReleaseHold() override;
  uint32_t GetUseCount() const { return uses_; }
  uint32_t GetHoldCount() const { return holds_; }
  bool IsUsed() const { return uses_ > 0; }
  bool IsUsedOrHeld() const { return uses_ > 0 || holds_ > 0; }
  virtual bool SendsUseNotices() const { return true; }

  // ---- Names
  const std::string& GetName() const { return name_; }  // without prefix and braces
  // Updates the owner's index too. Kinds with a prefix send HintNameChanged.
  virtual void SetName(std::string);
  // The name as it stands between braces: the kind's prefix, then the name.
  virtual std::string GetFormulaName() const;
  virtual std::string GetShortName() const;  // a column's without its table
  virtual std::string GetDescriptiveName() const { return GetFormulaName(); }
  // A summary answers "Sum of Amount"; with `operandOnly`, "Amount".
  virtual std::string GetShortNameFor(bool operandOnly) const { return GetShortName(); }
  virtual std::string GetFormulaReference() const;  // as formulas write it
  // Gives the name for lists: a running total and a group's name also tell what field they rest on.
  virtual FieldType GetNameAndValueType(std::string& name) const;
  virtual std::string GetDatabaseDescription() const { return {}; }  // what the database says of a column
  virtual std::string GetColumnHeading() const;
  void SetColumnHeading(std::string);

  // ---- What it rests on
  virtual void EnumerateFields(FieldCollector&, FieldWalk);  // Collects the field itself too.
  // A formula is also in a list that has a field which it names, directly or through other formulas. Only
  // tests call it.
  virtual bool IsInList(std::span<RDFieldDefinition* const>) const;
  // Whether a column that it rests on has no other use.
  virtual bool RestsOnSingleUseDatabaseField() const { return false; }

  // ---- Stored forms
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  // With a list, the references in its record wait there for ResolveFieldReferences.
  virtual ErrorCode ReadTSLV(QMTSLVStream&, DeferredFieldReferences* = nullptr);
  virtual ErrorCode ResolveFieldReferences(std::span<const DeferredFieldReference>) { return 0; }
  // Describes the field for programs that do not load the report (field_definition.cpp). Only tests call it.
  virtual ErrorCode SaveDescriptorTSLV(QMTSLVStream&) const;
  virtual ErrorCode WriteEmbeddedDescription(QMArchive&) const;  // see RDFieldManager::ReadEmbeddedField
  // If it answers false, it has added the reason to the message.
  virtual bool CheckOlderFormat(std::string& message) const { return true; }
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.
  void Serialize(CArchive&) final;
  // Reads an archived field, which may be null. Where a field stands for the first time, its manager adopts
  // it.
  static ErrorCode ReadArchived(QMArchive&, RDFieldDefinition*&);

  uint16_t flagWord = 0;  // free for the field's users

 protected:
  Kept<QMProxy> CreateProxy() override;
  bool ownerIsBusy() const;
  void reportError(ErrorCode) const;
  void setFirstName(std::string name) { name_ = std::move(name); }  // For constructors: it tells nobody.
  void announceValueType(FieldType oldType);  // Sends two hints, if the type has changed.
  void removeFromOwner();                     // The owner deletes the field, unless the owner is busy.
  // Call it first in a destructor that releases other fields, so that this field is not removed a second
  // time.
  void beginEnding() { ending_ = true; }

  // Serves SaveTSLV and ReadTSLV. The record of the base class lies within.
  virtual ErrorCode transferRecord(FieldRecordSink&);
  // Writes the kind's own part of the descriptor.
  virtual ErrorCode describeKind(QMTSLVStream&, uint8_t& flags) const { return 0; }

 private:
  friend class FieldReference;
  bool is(FieldKind kind) const { return GetStorageKind() == kind; }
  bool at(EvaluationLevel level) const { return GetEvaluationLevel() == level; }
  void sendUseNotice();
  ErrorCode transferNameAndType(FieldSink&);
  ErrorCode transferHeading(FieldSink&);

  RDFieldManagerBase* owner_;
  FieldReference* references_ = nullptr;
  uint32_t uses_ = 0, holds_ = 0;
  std::string name_, heading_;
  FieldType type_ = FieldType::String;
  uint16_t length_ = 255;
  bool ending_ = false;
};

// Adds a reason to those why a report cannot be saved in the older format.
void appendOlderFormatReason(std::string& message, ErrorCode reason);

}  // namespace vr
