// Owns all fields of one report. Fields are looked up before they are made, so that a name means one field.
//
//   111 { 110, dimensions, generations, grid summary }   the fields, kind by kind   112
//
// Others store a field as its kind and its index:
//
//   record    formula name, kind, index      database fields count only while they are used or held
//   archive   none, [kind, index]
//   raw       none, kind, index              2 bytes each, the low one first
#pragma once
#include "report/fields/field_lists.h"
#include "report/neighbours.h"

namespace vr {

class QMFileBase;
class RDReportAlert;
class RDRunningTotalCondition;
class RDSection;
struct ParameterSettings;

class RDFieldManager : public RDFieldManagerInterface, private DBChangeListener {
 public:
  explicit RDFieldManager(RDReportDefinition* = nullptr);
  ~RDFieldManager() override;
  ErrorCode CreateSpecialVarFields();
  bool IsBusy() const override;

  // ---- Finding or making. A new field has no use yet.
  ErrorCode FindFieldByName(std::string_view formulaName, RDFieldDefinition*&) override;  // by its prefix
  ErrorCode FindDatabaseFieldByName(std::string_view qualifiedName, RDDatabaseFieldDefinition*&);
  bool FindFieldByNameAndKind(std::string_view name, FieldKind) const;
  ErrorCode GetDatabaseField(std::string_view field, std::string_view table, RDDatabaseFieldDefinition*&);
  ErrorCode GetDatabaseFieldById(DBFieldHandle, bool create, RDDatabaseFieldDefinition*&);
  ErrorCode GetSpecialVarField(VRSpecialVarType, RDSpecialVarFieldDefinition*&) override;
  ErrorCode GetGroupNameField(GroupOwner, uint16_t number, RDGroupNameFieldDefinition*&);
  ErrorCode GetSummaryField(RDReportObject* crossTab, const SummaryOperands&,
                            RDSummaryFieldDefinition*&) override;
  ErrorCode GetGroupSummaryField(RDAreaPair*, const SummaryOperands&, RDSummaryFieldDefinition*&) override;
  // At the place and over the field of the model; the operands' own field does not count.
  ErrorCode GetSummaryFieldLike(const RDSummaryFieldDefinition& model, const SummaryOperands&,
                                RDSummaryFieldDefinition*&);
  ErrorCode GetSummaryForGroup(const RDSummaryFieldDefinition& model, RDAreaPair*,
                               RDSummaryFieldDefinition*&);
  ErrorCode GetRunningTotalField(const SummaryOperands&, std::string name,
                                 Ref<RDRunningTotalCondition> evaluate, Ref<RDRunningTotalCondition> reset,
                                 RDRunningTotalFieldDefinition*&);
  ErrorCode GetSQLExpressionField(std::string name, RDSQLExpressionFieldDefinition*&);
  ErrorCode AddFormulaField(std::string name, const FormulaRole&, RDFormulaFieldDefinition*&) override;
  // One that is there already takes the type and the settings.
  ErrorCode AddParameterField(std::string name, FieldType, const ParameterSettings&,
                              RDPromptingVarFieldDefinition*&, bool prefixed = false);
  ErrorCode GetDimensionField(OlapCube*, std::string_view dimension, RDFieldDefinition*&);
  ErrorCode GetGenerationField(RDFieldDefinition& dimension, uint16_t level, RDFieldDefinition*&);
  ErrorCode GetGenerationFieldByName(OlapCube*, std::string_view dimension, uint16_t level,
                                     RDFieldDefinition*&);
  ErrorCode GetGridSummaryField(RDFieldDefinition*&);
  ErrorCode BuildDimensionFields(OlapCube&, std::vector<RDFieldDefinition*>&);

  // It owns the field, which stands in no list: the definition's formulas, the summaries of charts, and
  // archived fields until their list is read.
  RDFieldDefinition& AdoptUnlisted(std::unique_ptr<RDFieldDefinition>);
  void RemoveField(RDFieldDefinition&) override;
  void OnFieldRenamed(RDFieldDefinition&, std::string_view oldFormulaName) override;
  bool RemoveUnusedRecordSelectionFormulas();  // both: whether anything changed
  bool PurgeUnusedFields();
  void PurgeUnusedSummaries();

  size_t CountPromptedParameters(bool usedOnly) const;
  size_t CountReportGroupNameFields() const;
  RDGroupNameFieldDefinition* GetReportGroupNameField(size_t n) const;
  size_t CountSummariesWithoutCrossTab() const;
  RDSummaryFieldDefinition* GetSummaryWithoutCrossTab(size_t n) const;

  // ---- Renaming in the texts of formulas. FieldKind::Database means a table. False: nothing to change.
  static bool RenameInFormulaText(std::string& text, std::string_view oldName, std::string_view newName,
                                  FieldKind);
  static bool RenameColumnInFormulaText(std::string& text, std::string_view table, std::string_view oldName,
                                        std::string_view newName);
  void RenameInAllFormulas(std::string_view oldName, std::string_view newName, FieldKind);
  void RenameFieldInFormulaTexts(std::string_view table, std::string_view oldName, std::string_view newName);
  bool RenameReportAlert(std::string_view newName, RDReportAlert&);
  bool RenameFieldInFormulas(std::string_view oldName, std::string_view newName);

  // ---- The database
  void RegisterDatabaseCallbacks();
  ErrorCode SyncDatabaseParameterFields();
  ErrorCode SyncDatabaseParameters(bool resolveLinks);
  ErrorCode FinishLoadingParameters();
  void ResolveParameterLinks();
  void ApplyParameterLinks(bool take);
  bool ImportOlapServerVariables(OlapCube*);

  // ---- References
  uint16_t GetFieldIndex(const RDFieldDefinition*) const;          // as records have it; kNoIndex
  RDFieldDefinition* GetFieldByKindAndIndex(FieldKind, uint16_t);  // by the place in its list
  ErrorCode SaveFieldReferenceTSLV(const RDFieldDefinition*, QMTSLVStream&) const;
  ErrorCode LoadFieldReferenceTSLV(RDFieldDefinition*&, QMTSLVStream&);
  static ErrorCode ReadDeferredFieldReferenceTSLV(DeferredFieldReferences&, QMTSLVStream&,
                                                  RDFieldDefinition& owner);
  static ErrorCode ResolveDeferredFieldReferences(const DeferredFieldReferences&);
  ErrorCode WriteFieldReferenceArchive(const RDFieldDefinition*, QMArchive&) const;
  ErrorCode ReadFieldReferenceArchive(RDFieldDefinition*&, QMArchive&);
  ErrorCode WriteFieldReferenceRaw(const RDFieldDefinition*, QMFileBase&) const;
  ErrorCode ReadFieldReferenceRaw(RDFieldDefinition*&, QMFileBase&);
  ErrorCode SaveConditionTSLV(const RDRunningTotalCondition&, QMTSLVStream&) const;
  ErrorCode LoadConditionTSLV(Ref<RDRunningTotalCondition>&, QMTSLVStream&);
  ErrorCode ReadConditionArchive(Ref<RDRunningTotalCondition>&, QMArchive&);
  // What a field of any report wrote with WriteEmbeddedDescription. Summaries belong to the section's pair.
  ErrorCode ReadEmbeddedField(QMArchive&, RDFieldDefinition*&, RDSection* = nullptr);

  // ---- Stored forms
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);  // into an empty manager
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode FinishLoadingFields();  // once the areas are loaded
  bool CanSaveInOlderFormat(std::string& message) const;

 private:
  bool OnColumnChanged(DBFieldHandle, const DBColumnInfo* before, const DBColumnInfo* now) override;
  void OnTableRenamed(std::string_view oldName, std::string_view newName) override;
};

// Of the report that is being read or written; null without one.
RDFieldManager* fieldManagerOf(QMTSLVStream&);
RDFieldManager* fieldManagerOf(QMArchive&);

void registerFieldClasses();  // for archives, at start

}  // namespace vr
