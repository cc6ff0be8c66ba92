// A formula's text and what came of compiling it. It is inert until its first use: only then does it compile
// and use the fields that it names. Formulas of formats, group orders and alerts end with their last use.
#pragma once
#include "report/fields/field_definition.h"
#include "report/fields/formula_context.h"
#include "report/fields/formula_names.h"
#include "report/fields/named_fields.h"

namespace vr {

struct FormulaRole {
  FLFormulaKind kind = FLFormulaKind::Named;
  int32_t formatAttribute = 0;  // The class of a format's attribute, which gives the result's type.
  FormulaName attributeName = FormulaName::None;   // replaces the name
  RDFieldDefinition* currentFieldValue = nullptr;  // the shown field
  RDReportObject* ownerObject = nullptr;
};
// Format attributes that say no more than the type.
inline constexpr int32_t kTextAttribute = 23, kFlagAttribute = 22, kNumberAttribute = 34;

class RDFormulaFieldDefinition : public RDFieldDefinition, public FLFormula {
 public:
  static constexpr FieldKind kKind = FieldKind::Formula;
  // Makes an empty field, to be filled by reading.
  explicit RDFormulaFieldDefinition(RDFieldManagerBase* owner = nullptr);
  RDFormulaFieldDefinition(RDFieldManagerBase* owner, std::string name, const FormulaRole&);
  ~RDFormulaFieldDefinition() override;
  // Makes an unused copy with the same owner. A named formula is its own duplicate; null gives null.
  static RDFormulaFieldDefinition* Duplicate(RDFormulaFieldDefinition*);

  FieldKind GetStorageKind() const final { return kKind; }
  FLFormula* AsFormula() final { return this; }
  RDFormulaFieldDefinition& GetField() final { return *this; }
  FLFormulaKind GetFormulaKind() const final { return kind_; }
  int32_t GetFormatAttribute() const { return formatAttribute_; }
  bool IsBuiltIn() const;  // True for the definition's own five formulas.

  // ---- The text. A change sends HintTextChanged and makes it stale.
  const std::string& GetFormulaText() const final { return text_; }
  bool HasText() const { return !text_.empty(); }
  FLSyntax GetSyntax() const final { return syntax_; }
  void SetFormulaText(std::string text) { SetFormulaTextAndSyntax(std::move(text), syntax_); }
  void SetFormulaTextAndSyntax(std::string, FLSyntax) final;

  RDFieldDefinition* GetCurrentFieldValueSource() const final { return currentFieldValue_.get(); }
  RDReportObject* GetOwnerObject() const final { return ownerObject_; }
  ErrorCode SetCurrentFieldValueSource(RDFieldDefinition*);  // This and the next compile the formula.
  ErrorCode SetOwnerObject(RDReportObject*);
  // The other formula of an alert. This one may only use fields with one value wherever that is evaluated.
  RDFormulaFieldDefinition* GetLinkedFormula() const { return linked_.get(); }
  void SetLinkedFormula(RDFormulaFieldDefinition*);

  // ---- Compiling
  ErrorCode Compile() final;  // Does nothing while its owner is busy.
  bool IsCompiled() const final { return isCompiled_; }
  const FLCompiled& GetCompiled() const final { return compiled_; }
  const FLProperties& GetProperties() const { return compiled_.properties; }
  void SetCompiled(FLCompiled) final;
  void MarkStale() final;  // Also called InvalidateCompiled.
  bool HoldsBackFolding() const final { return holdsBackFolding; }
  bool IsCompilingForParameters() const final { return compilingForParameters_; }
  // Includes fields that were only read from a file.
  std::vector<RDFieldDefinition*> GetReferencedFields() const;
  // Sets what a stored description says of the formula.
  void SetAlertProperties(bool usesAlerts, bool assignsShared);
  bool IsEmpty() const;  // True if it keeps no state between records. Also called IsPlain.
  EvaluationLevel GetEvaluationLevel() const final;
  bool IsStringSensitive() const final { return GetProperties().ComparesStrings; }
  bool HasPrintTimeState() const final;
  bool GetPrintTimeStateFlag() const final { return GetProperties().AssignsShared; }

  bool holdsBackFolding = false;  // see FLFormula::HoldsBackFolding
  bool changed = false;           // A dependency made it compile again or lose a field. Only tests read it.

  // ---- Evaluating. `byDefault` is DefaultAttribute, and stands in for a null result; without either the
  // answer is 0, false or empty. Whole numbers that are none, or lie outside, give error::badFormulaResult.
  // GetResult then has the value. `scaled` is in hundredths.
  ErrorCode Evaluate(const FormulaContext&, const FLRunValue& byDefault = {});
  ErrorCode EvaluateCondition(DSRecordReader*, bool& holds);
  // Stands for EvaluateToIntegerInRange, -Index, -Byte, -Word, -Long and -DWord.
  ErrorCode EvaluateToWhole(const FormulaContext&, const FLRunValue& byDefault, int64_t lowest,
                            int64_t highest, int64_t&);
  ErrorCode EvaluateToNumber(const FormulaContext&, const FLRunValue& byDefault, double& scaled);
  ErrorCode EvaluateToBoolean(const FormulaContext&, const FLRunValue& byDefault, bool&);
  ErrorCode EvaluateToString(const FormulaContext&, const FLRunValue& byDefault, std::string&);

  void AddUse() final;
  void ReleaseUse() final;
  void ReleaseHold() final;
  bool SendsUseNotices() const final;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  void EnumerateFields(FieldCollector&, FieldWalk) final;
  bool IsInList(std::span<RDFieldDefinition* const>) const final;
  bool RestsOnSingleUseDatabaseField() const final;

  ErrorCode ResolveFieldReferences(std::span<const DeferredFieldReference>) override;
  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;
  bool CheckOlderFormat(std::string& message) const override;
  ErrorCode SerializeEx(QMArchive&) override;
  // Writes a word that says whether there is a formula, then its description.
  static ErrorCode SerializeConditionFormula(QMArchive&, const RDFormulaFieldDefinition*);
  static ErrorCode ReadConditionFormula(QMArchive&, RDFieldManager&, FormulaReference&);

 private:
  ErrorCode transferRecord(FieldRecordSink&) override;
  ErrorCode describeKind(QMTSLVStream&, uint8_t& flags) const override;
  ErrorCode transferTextAndKind(FieldSink&);
  void install(FLCompiled);
  void count(const FLCompiled&, bool add);
  void dropCompiled();
  void followChange(int32_t hint);
  void followOwner(RDReportObject*);

  std::string text_;
  FLSyntax syntax_ = FLSyntax::Vantrel;
  FLFormulaKind kind_ = FLFormulaKind::Named;
  int32_t formatAttribute_ = 0;
  FieldReference currentFieldValue_{nullptr, CountedAs::Nothing};
  RDReportObject* ownerObject_ = nullptr;
  FormulaReference linked_;
  FLCompiled compiled_;
  NamedFields named_{*this};
  bool isCompiled_ = false, compilingForParameters_ = false;
  bool codeIsValid_ = false;       // Also true for a new formula, which has no code.
  bool counts_ = false;            // Whether the variables, alerts and libraries of compiled_ are counted.
  bool ignoresChanges_ = false;    // while it compiles or passes a hint on: formulas may form a circle
  bool staleIsAnnounced_ = false;  // once is enough until it has compiled
};

}  // namespace vr
