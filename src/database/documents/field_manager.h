// The fields of a dictionary or a query, as formulas know them: a definition for each field of the document
// that is named, its formulas, and its parameters with the values that each table has for them.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "database/dictionary/document.h"
#include "report/fields/field_lists.h"
#include "report/fields/formula_field.h"
#include "report/sources/prompting_value.h"

namespace vr {

class DictFormulaInterface;
class QMTLVFile;

// Whether a look-up makes what it does not find.
enum class DictCreate { No, IfMissing };

// The values that one table has for parameters.
struct DictPromptValueGroup {
  std::string tableName;
  std::vector<std::unique_ptr<DSPromptingVarValue>> values;
};

// Look-ups answer null when they find nothing, and report no error.
class DictFieldManagerBase : public RDFieldManagerBase {
 public:
  // The document's fields outlive the manager, or are removed from it first.
  explicit DictFieldManagerBase(DictDocument& owner);
  ~DictFieldManagerBase() override;

  DictDocument& GetOwner() const { return *owner_; }
  virtual void SetOwner(DictDocument& owner) { owner_ = &owner; }
  FLFormulaInterface* GetFormulaInterface() const final;
  bool IsBusy() const final { return ending_; }  // Only its own end keeps it busy.

  // ---- These visit fields in their order, while `visit` answers true, and answer whether they came to the
  // end.

  using Visit = std::function<bool(RDFieldDefinition&)>;
  bool ForEachField(const Visit&) const;
  bool ForEachDatabaseField(const Visit&) const;
  virtual bool ForEachFormulaField(const Visit&) const;

  // ---- The definitions of the document's fields

  // The name is what stands between a formula's braces. What is missing is made.
  RDFieldDefinition* FindFieldByFormulaName(std::string_view);
  // By the document's name for it, or without `useAliasNames` by the physical one. Letter case counts.
  DictFieldDefinition* FindField(std::string_view name, DictCreate);
  DictFieldDefinition* FindFieldForDictField(DictField&, DictCreate);
  // This document's definition for a field of another one, by the field's name.
  DictFieldDefinition* FindFieldLike(const DictFieldDefinition&);
  DictFieldDefinition& CreateField(DictField&);  // Also: AddField.
  void RemoveFieldForDictField(const DictField&);
  void RemoveField(RDFieldDefinition&) override;

  // The name is without its "@". The base has no formulas. `created` may be null.
  virtual RDFormulaFieldDefinition* GetOrCreateFormula(std::string_view name, DictCreate,
                                                       bool* created = nullptr);

  // ---- Parameters

  enum class Parameters { All, InUse };
  size_t GetParameterFieldCount(Parameters = Parameters::All) const;
  RDPromptingVarFieldDefinition* GetParameterField(size_t index, Parameters = Parameters::All) const;
  // The name is without its "?", in any letter case.
  RDPromptingVarFieldDefinition* FindParameterField(std::string_view name) const;
  // A parameter that is there takes the type and the settings.
  RDPromptingVarFieldDefinition& GetOrCreateParameterField(std::string_view name, FieldType,
                                                           const ParameterSettings&);

  // Both names must match exactly.
  const DSPromptingVarValue* FindPromptValue(std::string_view fieldName, std::string_view tableName) const;
  // What a query is given for the parameter: the table's value, or else the first default. Null: nothing.
  const void* GetPromptBytes(const RDPromptingVarFieldDefinition&, std::string_view tableName) const;
  // Makes this the table's only value for the parameter. Answers true when nothing has changed: the value
  // was the same, or there is no such parameter. A first value counts as no change either.
  bool SetPromptValue(std::string_view fieldName, const void* value, std::string_view tableName);

 protected:
  bool ending_ = false;  // Formulas no longer follow the fields that they name.

 private:
  std::string nameOf(const DictField&) const;
  DictField* findOwnersField(std::string_view name) const;
  DSPromptingVarValue* findPromptValue(std::string_view fieldName, std::string_view tableName) const;

  DictDocument* owner_;
  // The members from here on end in the reverse order.
  std::vector<std::unique_ptr<RDPromptingVarFieldDefinition>> parameters_;
  std::vector<DictPromptValueGroup> promptValues_;
  std::unique_ptr<DictFormulaInterface> formulaInterface_;
  std::vector<std::unique_ptr<DictFieldDefinition>> fields_;
};

class DictFieldManager final : public DictFieldManagerBase {
 public:
  explicit DictFieldManager(DictDocument& owner);
  ~DictFieldManager() override;

  void SetOwner(DictDocument&) override;
  bool ForEachFormulaField(const Visit&) const override;

  // ---- Formulas. Each is a field of the formula table too. It compiles when it is first used.

  DictTable& GetFormulaTable() const { return *formulaTable_; }
  // Finds a formula by its name, without the "@". Letter case counts.
  RDFormulaFieldDefinition* FindFormula(std::string_view name) const;
  RDFormulaFieldDefinition* GetOrCreateFormula(std::string_view name, DictCreate,
                                               bool* created = nullptr) override;
  void RemoveFormula(const RDFormulaFieldDefinition&);
  void RemoveField(RDFieldDefinition&) override;

  // ---- The physical tables of the owner's catalog

  DBTableField* FindPhysicalField(std::string_view tableName, std::string_view fieldName) const;
  DBTableField* FindPhysicalFieldById(uint32_t) const;
  // The first of the owner's tables that shows the physical table with this id (GetPhysicalTable).
  DictTable* FindTableByPhysicalId(uint32_t) const;

  // ---- Stored forms (field_manager_records.cpp). They fail as those of DBTableSource do; what was loaded
  // before the failure stays.

  // With the catalog's `saveUsedOnly`, formulas whose flag word is 0 and tables without a marked field are
  // left out. A query with the user's own SQL keeps all its tables.
  ErrorCode SaveFormulasAndSources(QMTLVFile&) const;
  // Ends before the first record that begins neither a formula nor a table.
  ErrorCode LoadFormulasAndSources(QMTLVFile&);
  ErrorCode LoadSourcesFromCatalog();
  ErrorCode LoadSourcesFromHost();

 private:
  struct Formula {
    std::unique_ptr<RDFormulaFieldDefinition> definition;
    DictField* field;  // It belongs to the formula table.
  };
  struct StoredFormula {
    std::string name, text, fieldName, helpText;
  };
  Formula& getOrCreate(std::string_view name);
  ErrorCode takeStoredFormula(const StoredFormula&);
  DBTableSourceList& sources() const { return GetOwner().GetCatalog().GetPhysicalTables(); }

  std::vector<Formula> formulas_;
  std::unique_ptr<DictTable> formulaTable_;
};

}  // namespace vr
