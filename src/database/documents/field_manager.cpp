/*
 * Holds the definitions of a document's fields that have been asked for, with the parameters,
 * their prompt values and the formulas. A lookup by name goes through the definitions already
 * made, then through the document's own fields, and makes a definition if the caller allows it. A
 * formula has three parts that must come and go together: its own definition, its field in the
 * formula table, and the base class's definition of that field. getOrCreate and RemoveFormula keep
 * these in step.
 */
#include "database/documents/field_manager.h"

#include <algorithm>

#include "database/documents/document_fields.h"
#include "database/documents/formula_interface.h"
#include "database/documents/source_list.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "text_ids.h"

namespace vr {
namespace {

// Removes the first element for which `holds` is true. It leaves the list before it ends, since those who are
// told of its end may look at the list.
template <class List, class Predicate>
void endFirstWhere(List& list, Predicate holds) {
  const auto found = std::ranges::find_if(list, holds);
  if (found == list.end()) return;
  const auto ending = std::move(*found);
  list.erase(found);
}

void takeParameterSettings(RDPromptingVarFieldDefinition& parameter, const ParameterSettings& settings) {
  parameter.SetPrompt(settings.prompt);
  parameter.SetLimits(settings.limits);
  parameter.SetEditMask(settings.editMask);
  parameter.SetParameterType(settings.parameterType);
  parameter.SetNullAllowed(settings.nullAllowed);
  parameter.SetOptionWord(settings.optionWord);
  parameter.SetOptionFlag(settings.optionFlag);
  parameter.SetDisallowEditing(settings.disallowEditing);
  // The old defaults must go first, or each further call would add its list behind them.
  parameter.ClearDefaultValues();
  for (const auto& [value, description] : settings.defaults) parameter.AddDefaultValue(value, description);
}

}  // namespace

DictFieldManagerBase::DictFieldManagerBase(DictDocument& owner)
    : owner_(&owner), formulaInterface_(std::make_unique<DictFormulaInterface>(*this)) {
  // Only the base part of the manager exists at this point, so virtual calls that come back from
  // Initialize reach the base versions, not those of DictFieldManager.
  QMThrowError(formulaInterface_->Initialize());
}

DictFieldManagerBase::~DictFieldManagerBase() {
  ending_ = true;
}

FLFormulaInterface* DictFieldManagerBase::GetFormulaInterface() const {
  return formulaInterface_.get();
}

bool DictFieldManagerBase::ForEachField(const Visit& visit) const {
  // Goes by index and asks for the size each time, so a visitor may cause new definitions, which
  // are then visited too. Removing the field in hand would skip the one behind it.
  for (size_t i = 0; i < fields_.size(); ++i)
    if (!visit(*fields_[i])) return false;
  return true;
}

bool DictFieldManagerBase::ForEachDatabaseField(const Visit& visit) const {
  return ForEachField([&](RDFieldDefinition& field) {
    return !static_cast<DictFieldDefinition&>(field).GetDictField().IsDatabaseField() || visit(field);
  });
}

bool DictFieldManagerBase::ForEachFormulaField(const Visit& visit) const {
  return ForEachField([&](RDFieldDefinition& field) {
    return !static_cast<DictFieldDefinition&>(field).GetDictField().IsFormulaField() || visit(field);
  });
}

// ---- The definitions of the document's fields

RDFieldDefinition* DictFieldManagerBase::FindFieldByFormulaName(std::string_view name) {
  // A leading "@" means a formula: "@Total" asks for the formula "Total", which DictFieldManager
  // makes when it is missing.
  if (name.starts_with('@')) return GetOrCreateFormula(name.substr(1), DictCreate::IfMissing);
  return FindField(name, DictCreate::IfMissing);
}

// The choice between the two names must match the one in findOwnersField, or a definition already
// made would not be found by the name that found its field.
std::string DictFieldManagerBase::nameOf(const DictField& field) const {
  return owner_->useAliasNames ? field.GetQualifiedName() : field.GetReferenceName();
}

DictField* DictFieldManagerBase::findOwnersField(std::string_view name) const {
  if (owner_->useAliasNames && owner_->offersFormulas && name.starts_with('@'))
    return DBFindShownField(*owner_, [&](const DictField& field) {
      return field.IsFormulaField() && equalInAnyCase(field.GetReferenceName(), name);
    });
  if (owner_->useAliasNames) return owner_->FindFieldByQualifiedName(name);
  return DBFindShownField(*owner_, [&](const DictField& field) { return field.GetReferenceName() == name; });
}

DictFieldDefinition* DictFieldManagerBase::FindField(std::string_view name, DictCreate create) {
  // Definitions already made come first, so a known field is found even when `create` forbids
  // making one. Going through FindFieldForDictField also renews its type and length.
  for (const auto& field : fields_)
    if (nameOf(field->GetDictField()) == name) return FindFieldForDictField(field->GetDictField(), create);
  DictField* shown = create == DictCreate::IfMissing ? findOwnersField(name) : nullptr;
  return shown ? FindFieldForDictField(*shown, create) : nullptr;
}

// A formula's field has its type only when the formula has compiled, which may be after it was first found.
DictFieldDefinition* DictFieldManagerBase::FindFieldForDictField(DictField& shown, DictCreate create) {
  for (const auto& field : fields_) {
    if (&field->GetDictField() != &shown) continue;
    field->SetTypeAndLength(shown.GetValueType(), shown.GetLength());
    return field.get();
  }
  return create == DictCreate::IfMissing ? &CreateField(shown) : nullptr;
}

DictFieldDefinition* DictFieldManagerBase::FindFieldLike(const DictFieldDefinition& other) {
  // The name follows the naming rule of this manager's owner, not that of the document to which
  // the other definition belongs.
  return FindField(nameOf(other.GetDictField()), DictCreate::IfMissing);
}

DictFieldDefinition& DictFieldManagerBase::CreateField(DictField& shown) {
  // Does not look for an earlier definition of the same field; FindFieldForDictField and
  // getOrCreate call it only after their own search has found nothing.
  return *fields_.emplace_back(std::make_unique<DictFieldDefinition>(this, shown));
}

void DictFieldManagerBase::RemoveFieldForDictField(const DictField& shown) {
  endFirstWhere(fields_, [&](const auto& field) { return &field->GetDictField() == &shown; });
}

void DictFieldManagerBase::RemoveField(RDFieldDefinition& removed) {
  endFirstWhere(fields_, [&](const auto& field) { return field.get() == &removed; });
}

RDFormulaFieldDefinition* DictFieldManagerBase::GetOrCreateFormula(std::string_view, DictCreate,
                                                                   bool* created) {
  if (created) *created = false;
  return nullptr;
}

// ---- Parameters

size_t DictFieldManagerBase::GetParameterFieldCount(Parameters which) const {
  return std::ranges::count_if(
      parameters_, [&](const auto& parameter) { return which == Parameters::All || parameter->IsUsed(); });
}

RDPromptingVarFieldDefinition* DictFieldManagerBase::GetParameterField(size_t index, Parameters which) const {
  // The index counts only parameters that qualify, as the && leaves it alone for the others. With
  // A unused, and B and C used, index 1 among the used ones drops to 0 at B and answers C. An
  // index past the end gives null.
  for (const auto& parameter : parameters_)
    if ((which == Parameters::All || parameter->IsUsed()) && index-- == 0) return parameter.get();
  return nullptr;
}

RDPromptingVarFieldDefinition* DictFieldManagerBase::FindParameterField(std::string_view name) const {
  for (const auto& parameter : parameters_)
    if (equalInAnyCase(parameter->GetName(), name)) return parameter.get();
  return nullptr;
}

RDPromptingVarFieldDefinition& DictFieldManagerBase::GetOrCreateParameterField(
    std::string_view name, FieldType type, const ParameterSettings& settings) {
  RDPromptingVarFieldDefinition* parameter = FindParameterField(name);
  if (!parameter)
    return *parameters_.emplace_back(
        std::make_unique<RDPromptingVarFieldDefinition>(this, std::string(name), type, settings));
  // A known parameter keeps its object and the spelling of its name, so pointers to it stay good;
  // its type and settings are replaced.
  parameter->SetValueType(type);
  takeParameterSettings(*parameter, settings);
  return *parameter;
}

DSPromptingVarValue* DictFieldManagerBase::findPromptValue(std::string_view fieldName,
                                                           std::string_view tableName) const {
  // Both names must match exactly, unlike in FindParameterField, and a value without a field is
  // passed over.
  for (const DictPromptValueGroup& group : promptValues_)
    for (const auto& value : group.values)
      if (group.tableName == tableName && value->GetField() && value->GetField()->GetName() == fieldName)
        return value.get();
  return nullptr;
}

const DSPromptingVarValue* DictFieldManagerBase::FindPromptValue(std::string_view fieldName,
                                                                 std::string_view tableName) const {
  return findPromptValue(fieldName, tableName);
}

const void* DictFieldManagerBase::GetPromptBytes(const RDPromptingVarFieldDefinition& parameter,
                                                 std::string_view tableName) const {
  if (const DSPromptingVarValue* given = findPromptValue(parameter.GetName(), tableName))
    return given->GetDiscreteValue(0);
  const ValueBytes* first = parameter.GetNthDefaultValue(0);
  return first ? first->data() : nullptr;
}

bool DictFieldManagerBase::SetPromptValue(std::string_view fieldName, const void* value,
                                          std::string_view tableName) {
  if (DSPromptingVarValue* known = findPromptValue(fieldName, tableName)) {
    const FieldType type = known->GetField()->GetValueType();
    // Compared before the new value is set, since the old one is gone afterwards. False therefore
    // means that a known value has changed; a first value, or a name without a parameter, answers
    // true.
    const bool unchanged =
        ValueBytes::Copy(type, known->GetDiscreteValue(0)) == ValueBytes::Copy(type, value);
    known->SetSingleValue(value);
    return unchanged;
  }
  // FindParameterField ignores case, so the name is compared again below. A value given under
  // another spelling could not be found by that spelling later, and each call would add one more.
  RDPromptingVarFieldDefinition* parameter = FindParameterField(fieldName);
  // Each value gets a group of its own, also when the table has one already. findPromptValue looks at all.
  if (parameter && parameter->GetName() == fieldName)
    promptValues_.emplace_back(DictPromptValueGroup{std::string(tableName)})
        .values.push_back(std::make_unique<DSPromptingVarValue>(*parameter, value));
  return true;
}

// ---- Formulas

DictFieldManager::DictFieldManager(DictDocument& owner)
    : DictFieldManagerBase(owner),
      formulaTable_(owner.GetCatalog().CreateFormulaTable(resourceText(textId::formulasTable),
                                                          resourceText(textId::formulasTableHelp))) {}

DictFieldManager::~DictFieldManager() {
  ending_ = true;
  // Dependents are told while the formulas still exist. The formulas are then removed one by one,
  // since the base class holds definitions of their fields, which would otherwise outlive this
  // class's list.
  formulaTable_->NotifyDependents(HintDeleted);
  while (!formulas_.empty()) RemoveFormula(*formulas_.back().definition);
}

void DictFieldManager::SetOwner(DictDocument& owner) {
  DictFieldManagerBase::SetOwner(owner);
  formulaTable_->SetView(&owner);
}

bool DictFieldManager::ForEachFormulaField(const Visit& visit) const {
  // Unlike the base version, this hands out the formulas' own definitions, not the
  // DictFieldDefinition of their fields, so a visitor must not cast to that type.
  for (size_t i = 0; i < formulas_.size(); ++i)
    if (!visit(*formulas_[i].definition)) return false;
  return true;
}

RDFormulaFieldDefinition* DictFieldManager::FindFormula(std::string_view name) const {
  for (const Formula& formula : formulas_)
    if (formula.definition->GetName() == name) return formula.definition.get();
  return nullptr;
}

RDFormulaFieldDefinition* DictFieldManager::GetOrCreateFormula(std::string_view name, DictCreate create,
                                                               bool* created) {
  RDFormulaFieldDefinition* known = FindFormula(name);
  const bool makes = !known && create == DictCreate::IfMissing;
  if (created) *created = makes;
  return makes ? getOrCreate(name).definition.get() : known;
}

DictFieldManager::Formula& DictFieldManager::getOrCreate(std::string_view name) {
  if (const RDFormulaFieldDefinition* known = FindFormula(name))
    return *std::ranges::find_if(formulas_,
                                 [&](const Formula& one) { return one.definition.get() == known; });
  // The order matters: the table's field is made from the definition, and CreateField needs that
  // field.
  auto definition = std::make_unique<RDFormulaFieldDefinition>(this, std::string(name), FormulaRole());
  DictField& field = formulaTable_->AddFormulaField(name, *definition);
  CreateField(field);
  return formulas_.emplace_back(Formula{std::move(definition), &field});
}

void DictFieldManager::RemoveFormula(const RDFormulaFieldDefinition& removed) {
  const auto isRemoved = [&](const Formula& formula) {
    return formula.definition.get() == &removed;
  };
  const auto found = std::ranges::find_if(formulas_, isRemoved);
  if (found == formulas_.end()) return;
  // Taken apart in the reverse of getOrCreate's order: the definition of the field, the field, and
  // last the formula's own definition, from which the field was made. `removed` ends with it, so
  // the caller must not use it afterwards.
  DictField& field = *found->field;
  RemoveFieldForDictField(field);
  formulaTable_->RemoveField(field);
  endFirstWhere(formulas_, isRemoved);
}

void DictFieldManager::RemoveField(RDFieldDefinition& field) {
  // The definitions that ForEachFormulaField hands out take this way. A DictFieldDefinition that
  // shows a formula's field goes to the base class, which drops that definition alone and leaves
  // the formula.
  if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(&field))
    RemoveFormula(*formula);
  else
    DictFieldManagerBase::RemoveField(field);
}

// ---- The physical tables

DBTableField* DictFieldManager::FindPhysicalField(std::string_view tableName,
                                                  std::string_view fieldName) const {
  DBTableSource* table = sources().FindTable(tableName, DBTableSourceList::By::Alias);
  if (!table || table->LoadFieldsAndIndexes()) return nullptr;
  DBTableField* field = table->FindFieldByName(fieldName);
  table->ReleaseFieldsAndIndexes();
  return field;
}

DBTableField* DictFieldManager::FindPhysicalFieldById(uint32_t id) const {
  return sources().FindFieldByID(id);
}

DictTable* DictFieldManager::FindTableByPhysicalId(uint32_t id) const {
  for (size_t i = 0; i < GetOwner().GetTableCount(); ++i) {
    DictTable& table = GetOwner().GetTable(i);
    // The id is that of the physical table, not of the DictTable. Tables without a physical one
    // are passed over, and the first match wins.
    if (table.GetPhysicalTable() && table.GetPhysicalTable()->GetID() == id) return &table;
  }
  return nullptr;
}

}  // namespace vr
