// Owns all fields of one report. Fields are looked up before they are made, so that a name means one field.
//
//   111 { 110, dimensions, generations, grid summary }   the fields, kind by kind   112
//
// Others store a field as its kind and its index:
//
//   record    formula name, kind, index      database fields count only while they are used or held
//   archive   none, [kind, index]            the place in its list
//   raw       none, kind, index              2 bytes each, the low one first
#pragma once
#include "database/access/table_info.h"
#include "report/fields/field_lists.h"
#include "report/fields/field_name_index.h"

namespace vr {

class OlapCube;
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
  // The name's prefix tells the kind.
  ErrorCode FindFieldByName(std::string_view formulaName, RDFieldDefinition*&) override;
  ErrorCode FindDatabaseFieldByName(std::string_view qualifiedName, RDDatabaseFieldDefinition*&);
  // Only tells whether there is one. The name comes without its prefix; kinds that have none answer false.
  bool FindFieldByNameAndKind(std::string_view name, FieldKind) const;
  ErrorCode GetDatabaseField(std::string_view field, std::string_view table, RDDatabaseFieldDefinition*&);
  // Without `create`, a column that has no field yet gives null.
  ErrorCode GetDatabaseFieldById(DBFieldHandle, bool create, RDDatabaseFieldDefinition*&);
  ErrorCode GetSpecialVarField(VRSpecialVarType, RDSpecialVarFieldDefinition*&) override;
  ErrorCode GetGroupNameField(GroupOwner, uint16_t number, RDGroupNameFieldDefinition*&);
  ErrorCode GetSummaryField(RDReportObject* crossTab, const SummaryOperands&,
                            RDSummaryFieldDefinition*&) override;
  ErrorCode GetGroupSummaryField(RDAreaPair*, const SummaryOperands&, RDSummaryFieldDefinition*&) override;
  // Finds or makes a summary at the place and over the field of the model. The operands' own field is
  // ignored.
  ErrorCode GetSummaryFieldLike(const RDSummaryFieldDefinition& model, const SummaryOperands&,
                                RDSummaryFieldDefinition*&);
  // Finds or makes the same summary over another pair. The base of a percentage stays outside of that.
  ErrorCode GetSummaryForGroup(const RDSummaryFieldDefinition& model, RDAreaPair*,
                               RDSummaryFieldDefinition*&);
  ErrorCode GetRunningTotalField(const SummaryOperands&, std::string name,
                                 Ref<RDRunningTotalCondition> evaluate, Ref<RDRunningTotalCondition> reset,
                                 RDRunningTotalFieldDefinition*&);
  ErrorCode GetSQLExpressionField(std::string name, RDSQLExpressionFieldDefinition*&);
  ErrorCode AddFormulaField(std::string name, const FormulaRole&, RDFormulaFieldDefinition*&) override;
  // A parameter that exists already takes the type, and of the settings only the prompt, the default values
  // and how they are listed, the limits and the edit mask. A prefixed name may begin with "?".
  ErrorCode AddParameterField(std::string name, FieldType, const ParameterSettings&,
                              RDPromptingVarFieldDefinition*&, bool prefixed = false);
  ErrorCode GetDimensionField(OlapCube*, std::string_view dimension, RDFieldDefinition*&);
  ErrorCode GetGenerationField(RDFieldDefinition& dimension, uint16_t level, RDFieldDefinition*&);
  ErrorCode GetGenerationFieldByName(OlapCube*, std::string_view dimension, uint16_t level,
                                     RDFieldDefinition*&);
  ErrorCode GetGridSummaryField(RDFieldDefinition*&);
  ErrorCode BuildDimensionFields(OlapCube&, std::vector<RDFieldDefinition*>&);

  // Takes ownership of a field that stands in no list: the definition's formulas, the summaries of charts,
  // and archived fields until their list is read.
  RDFieldDefinition& AdoptUnlisted(std::unique_ptr<RDFieldDefinition>);
  void RemoveField(RDFieldDefinition&) override;
  void OnFieldRenamed(RDFieldDefinition&) override;
  // Removes what older programs left among the formulas. This and the next answer whether anything changed.
  bool RemoveUnusedRecordSelectionFormulas();
  bool PurgeUnusedFields();
  // Removes only summaries that have neither a pair nor a cross-tab.
  void PurgeUnusedSummaries();
  void SetFieldOrder(FieldKind, std::vector<RDFieldDefinition*>);  // Takes all fields of the kind.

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
  // These two go through all formulas, the orders of groups, and the names of columns whose values parameters
  // offer. The second is for a column.
  void RenameInAllFormulas(std::string_view oldName, std::string_view newName, FieldKind);
  void RenameFieldInFormulaTexts(std::string_view table, std::string_view oldName, std::string_view newName);
  // Lets the formulas name the alert by its new name. The alert itself is renamed afterwards.
  bool RenameReportAlert(std::string_view newName, RDReportAlert&);
  // Looks only into formulas that are compiled. Nothing here calls it: see RenameInAllFormulas.
  bool RenameFieldInFormulas(std::string_view oldName, std::string_view newName);

  // ---- The database
  void RegisterDatabaseCallbacks();
  // Gives the report the parameters that its queries and stored procedures have now, and no others of theirs.
  ErrorCode SyncDatabaseParameterFields();
  // The same, with the parameters that the database has reported.
  ErrorCode TakeDatabaseParameters(std::span<const DBParameterInfo>);
  // The same, after ResolveParameterLinks if `resolveLinks`.
  ErrorCode SyncDatabaseParameters(bool resolveLinks);
  // The same once a report is loaded. It also binds them to the parameters of its stored procedures.
  ErrorCode FinishLoadingParameters();
  void ResolveParameterLinks();  // A link is stored only to a column that has its field.
  // Uses the linked columns, so that they are stored, or lets go of them.
  void ApplyParameterLinks(bool take);
  // Makes a parameter of each variable that the cube's server has; null means the cube among the report's
  // tables. Answers whether one of them is "Latest", up to which a time series can run.
  bool ImportOlapServerVariables(OlapCube*);

  // ---- References
  // Numbers the fields once, for all records that are written while it lives.
  class Numbering {
   public:
    explicit Numbering(RDFieldManager&);
    Numbering(const Numbering&) = delete;
    ~Numbering() { --fields_.numberings_; }

   private:
    RDFieldManager& fields_;
  };
  // The index that records store; kNoIndex if the field has none.
  uint16_t GetFieldIndex(const RDFieldDefinition*) const;
  RDFieldDefinition* GetFieldByKindAndIndex(FieldKind, uint16_t);  // by the place in its list
  ErrorCode SaveFieldReferenceTSLV(const RDFieldDefinition*, QMTSLVStream&) const;
  ErrorCode LoadFieldReferenceTSLV(RDFieldDefinition*&, QMTSLVStream&);
  static ErrorCode ReadDeferredFieldReferenceTSLV(DeferredFieldReferences&, QMTSLVStream&,
                                                  RDFieldDefinition& owner);
  static ErrorCode ResolveDeferredFieldReferences(const DeferredFieldReferences&);
  ErrorCode WriteFieldReferenceArchive(const RDFieldDefinition*, QMArchive&) const;
  ErrorCode ReadFieldReferenceArchive(RDFieldDefinition*&, QMArchive&);
  // Only tests call these two.
  ErrorCode WriteFieldReferenceRaw(const RDFieldDefinition*, QMFileBase&) const;
  ErrorCode ReadFieldReferenceRaw(RDFieldDefinition*&, QMFileBase&);
  ErrorCode SaveConditionTSLV(const RDRunningTotalCondition&, QMTSLVStream&) const;
  ErrorCode LoadConditionTSLV(Ref<RDRunningTotalCondition>&, QMTSLVStream&);
  ErrorCode ReadConditionArchive(Ref<RDRunningTotalCondition>&, QMArchive&);
  // Reads what a field of any report wrote with WriteEmbeddedDescription. Summaries go to the section's pair.
  ErrorCode ReadEmbeddedField(QMArchive&, RDFieldDefinition*&, RDSection* = nullptr);

  // ---- Stored forms
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);  // The manager must be empty.
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode FinishLoadingFields();  // Call it once the areas are loaded.
  bool CanSaveInOlderFormat(std::string& message) const;

 private:
  struct Owned {
    std::unique_ptr<RDFieldDefinition> field;
    FieldKind list = FieldKind::None;
    uint16_t number = kNoIndex;  // while there is a Numbering
    FieldNameIndex::Entry* name = nullptr;
  };
  struct Reading;
  struct ColumnChange {
    DBFieldHandle handle;
    DBColumnInfo before, now;
  };

  template <class T>
  ErrorCode add(std::unique_ptr<T>, T*&);  // Also works out the field's value type.
  void enlist(std::unique_ptr<RDFieldDefinition>, size_t position = SIZE_MAX);
  void enlist(Owned&, size_t position = SIZE_MAX);
  void indexName(Owned&);
  void forgetName(Owned&);
  RDFieldDefinition* findByName(FieldKind, std::string_view) const override;
  RDDatabaseFieldDefinition* findCountedField(DBFieldHandle) const;
  RDDatabaseFieldDefinition* findChangedField(DBFieldHandle, const DBColumnInfo* before) const;
  ErrorCode takeFoundColumn(ErrorCode found, DBFieldHandle, std::string_view name,
                            RDDatabaseFieldDefinition*&);
  // Answers whether any was removed.
  bool removeWhere(FieldKind, const std::function<bool(RDFieldDefinition&)>& goes);
  bool dropFieldsOfUnusedExpressions();

  std::vector<RDFormulaFieldDefinition*> allFormulas() const;  // Includes the definition's own formulas.
  void rewriteTexts(const std::function<bool(std::string&)>& rewrite);
  void compileStaleFormulas();

  bool OnColumnChanged(DBFieldHandle, const DBColumnInfo* before, const DBColumnInfo* now) override;
  bool MapFields(std::vector<DBFieldMapItem>&, const DBTableRecord&, const DBTableRecord&) override;
  void takeColumnChanges();
  void OnTableRenamed(std::string_view oldName, std::string_view newName) override;
  void dropDatabaseField(RDDatabaseFieldDefinition&);
  const DBParameterInfo* findReported(const RDPromptingVarFieldDefinition&,
                                      std::span<const DBParameterInfo>) const;
  void refreshDatabaseParameters(std::span<const DBParameterInfo>);
  RDFieldDefinition& addDatabaseParameter(const DBParameterInfo&);

  uint16_t placeOf(const RDFieldDefinition&, bool storedOnly) const;
  ErrorCode resolve(FieldKind, uint16_t index, RDFieldDefinition*&);
  ErrorCode setConditionField(RDRunningTotalCondition&, FieldKind, uint16_t index);
  ErrorCode readFields(QMTSLVStream&, const FieldCounts&, DeferredFieldReferences&);
  ErrorCode readArchivedField(QMArchive&, FieldKind);
  ErrorCode readArchivedLists(QMArchive&, std::initializer_list<FieldKind>);

  std::unordered_map<const RDFieldDefinition*, Owned> owned_;
  std::vector<RDFieldDefinition*> unlisted_;
  std::array<FieldNameIndex, kFieldKindCount> names_;
  std::vector<FieldReference> databaseParameters_;  // used for as long as the database asks for them
  std::vector<FieldReference> linkedFields_;        // used so that they are stored
  std::vector<ColumnChange> columnChanges_;         // of the table whose changes are being told
  Reading* reading_ = nullptr;
  int32_t numberings_ = 0;
  bool ending_ = false;
};

// The manager of the report that is being read or written; null without one.
RDFieldManager* fieldManagerOf(QMTSLVStream&);
RDFieldManager* fieldManagerOf(QMArchive&);

void registerFieldClasses();  // Makes the classes of fields known to archives. Called once, at start.

}  // namespace vr
