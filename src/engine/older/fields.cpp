// Fields, formulas, sort fields and the layout of columns.
//
//   field header      2 unused, column and position in the saved records
//   database field    a field's key, as the database layer writes it
//   formula           its name
//   summary           operation 2, 6 unused, [number of the group's section 2]
//   special field     kind 2
//   group name        whose group 2 (0 the report's), its number 2
//   parameter         2 unused, type 2, 2 unused, name 256, prompt 256, default value
//   plain name        a text that stands where there is no field
#include "database/access/read/field_services.h"
#include "database/access/stored_text.h"
#include "database/definition/database_definition.h"
#include "engine/older/converter.h"
#include "engine/older/next_record.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/fields/constant_fields.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/fields/summary_kinds.h"
#include "report/objects/report_object.h"
#include "values/record_position.h"
#include "values/typed_text.h"

namespace vr {

namespace {

using namespace older;

constexpr StoredFields kFieldHeaderForm{
    {2, 6}, {storedAt<&SavedPlace::column>(2), storedAt<&SavedPlace::position>(4)}};

constexpr uint16_t kNoGroup = 0xFFFF;  // The summary is that of the cross-tab.
struct SummaryForm {
  uint16_t operation = 0, section = kNoGroup;
};
constexpr StoredFields kSummaryForm{
    {8, 10}, {storedAt<&SummaryForm::operation>(0), storedAt<&SummaryForm::section>(8)}};

struct ParameterForm {
  uint16_t type = 0;
  std::string name, prompt;
};
constexpr StoredFields kParameterForm{
    {518},
    {storedAt<&ParameterForm::type>(2), storedAt<&ParameterForm::name>(6, 256),
     storedAt<&ParameterForm::prompt>(262, 256)}};

struct FormulaCounts {
  uint16_t formulas = 0, parameters = 0;
};
constexpr StoredFields kFormulaCounts{
    {2, 4}, {storedAt<&FormulaCounts::formulas>(0), storedAt<&FormulaCounts::parameters>(2)}};

struct FormulaForm {
  uint16_t type = 0, length = 0;
  bool usesRecords = false, needsPrintTime = false, usesSummaries = false;
  uint16_t fields = 0, kind = 0;
};
using F = FormulaForm;
constexpr StoredFields kFormulaForm{
    {10, 12, 14},
    {storedAt<&F::type>(0), storedAt<&F::length>(2), storedAt<&F::usesRecords>(4),
     storedAt<&F::needsPrintTime>(6), storedAt<&F::usesSummaries>(8), storedAt<&F::fields>(10),
     storedAt<&F::kind>(12)}};

struct SortForm {
  uint16_t direction = 0;
};
constexpr StoredFields kSortForm{{2}, {storedAt<&SortForm::direction>(0)}};

struct ColumnForm {
  uint16_t width = 0, height = 0, horizontalGap = 0, verticalGap = 0, direction = 0;
};
using C = ColumnForm;
constexpr StoredFields kColumnForm{
    {10},
    {storedAt<&C::width>(0), storedAt<&C::height>(2), storedAt<&C::horizontalGap>(4),
     storedAt<&C::verticalGap>(6), storedAt<&C::direction>(8)}};
constexpr uint16_t kLeastColumnHeight = 15;  // What is less means that columns have no height of their own.

ErrorCode malformed() {
  return QMSetError(error::invalidTlvRecord);
}

// The types that a formula or a parameter can have.
std::optional<FieldType> valueTypeOf(uint16_t stored) {
  return stored <= uint16_t(FieldType::DateTime) ? std::optional(FieldType(stored)) : std::nullopt;
}

// Two special fields have come between the first four and the others.
std::optional<VRSpecialVarType> specialFieldOf(std::string_view data) {
  const uint16_t stored = ByteReader(data).number<uint16_t>();
  const int32_t now = stored <= vrSVTModificationTime ? stored : stored + 2;
  if (data.size() < sizeof stored || now > vrSVTPageNofM) return {};
  return VRSpecialVarType(now);
}

// What an older formula was found to need. It compiles again when the report is loaded.
void describe(RDFormulaFieldDefinition& formula, FieldType type, const FormulaForm& form) {
  FLCompiled known{.type = type, .length = form.length};
  known.properties.UsesRecordData = form.usesRecords;
  known.properties.UsesSummaries = form.usesSummaries;
  known.properties.NeedsPrintTime = form.needsPrintTime;
  formula.SetCompiled(std::move(known));
  formula.MarkStale();
}

// Formulas that belong to no list have other kinds, which no file may choose.
FLFormulaKind kindOfListed(uint16_t stored) {
  const auto kind = FLFormulaKind(stored);
  return kind == FLFormulaKind::AnonymousNumber || kind == FLFormulaKind::AnonymousCondition ||
                 kind == FLFormulaKind::AnonymousTyped
             ? kind
             : FLFormulaKind::Named;
}

// `find` sets a pointer to the field's own class, which becomes the answer if it succeeds.
template <class Field>
ErrorCode take(RDFieldDefinition*& field, auto&& find) {
  Field* found = nullptr;
  if (auto e = find(found)) return e;
  field = found;
  return 0;
}

}  // namespace

// ---- References

ErrorCode RDLegacyReportConverter::ReadFieldReference(QMTLVFile& file, RDFieldDefinition*& field,
                                                      std::string& name) {
  SavedPlace place;
  if (auto e = kFieldHeaderForm.read(file, kFieldHeader, place)) return e;
  return readFieldRecord(file, place, field, name);
}

ErrorCode RDLegacyReportConverter::readFieldRecord(QMTLVFile& file, SavedPlace place,
                                                   RDFieldDefinition*& field, std::string& name) {
  RDFieldManager& fields = report_.GetFieldManager();
  uint16_t tag = 0;
  std::string data;
  if (auto e = file.ReadRecord(tag, data)) return e;
  switch (tag) {
    case kDatabaseField:
    case kDatabaseFieldAlso:
      return take<RDDatabaseFieldDefinition>(field, [&](auto& found) {
        const ErrorCode e = findDatabaseField(tag, data, found);
        if (!e) addSavedField(*found, place);
        return e;
      });
    case kFormulaName:
      return take<RDFormulaFieldDefinition>(field, [&](auto& found) {
        const std::string formula = textOf(data);
        found = fields.FindFormulaFieldByName(formula);  // It may belong to no list.
        return found ? ErrorCode() : fields.AddFormulaField(formula, {}, found);
      });
    case kSpecialField: {
      const std::optional<VRSpecialVarType> type = specialFieldOf(data);
      if (!type) return malformed();
      return take<RDSpecialVarFieldDefinition>(
          field, [&](auto& found) { return fields.GetSpecialVarField(*type, found); });
    }
    case kGroupNameField: {
      ByteReader reader(data);
      const auto owner = GroupOwner(reader.number<uint16_t>());
      const auto number = reader.number<uint16_t>();
      if (!reader.ok() || owner > GroupOwner::Row || number >= GroupPath::kMostLevels) return malformed();
      return take<RDGroupNameFieldDefinition>(
          field, [&](auto& found) { return fields.GetGroupNameField(owner, number, found); });
    }
    case kSummaryField: return readSummary(file, data, field);
    case kParameterField: return makeParameter(data, field);
    case kPlainName: name = textOf(data); break;
  }
  return 0;
}

ErrorCode RDLegacyReportConverter::findDatabaseField(uint16_t tag, std::string_view key,
                                                     RDDatabaseFieldDefinition*& field) {
  DBDatabaseDefinition& database = report_.GetDatabaseDefinition();
  DBFieldHandle handle = kNoFieldHandle;
  if (tag == uint16_t(DBObjectKind::FieldByName)) {  // The tags of database fields are these kinds.
    if (auto e = database.FindQualifiedField(fromStoredText(withoutEnd(key)), handle)) return e;
  } else if (auto e = DBDefResolveObject(database.GetOpenedDatabase(), {DBObjectKind(tag), std::string(key)},
                                         handle)) {
    return e;
  }
  return report_.GetFieldManager().GetDatabaseFieldById(handle, true, field);
}

// The record of what is summarized follows. That is never a summary, so they cannot nest.
ErrorCode RDLegacyReportConverter::readSummary(QMTLVFile& file, std::string_view data,
                                               RDFieldDefinition*& field) {
  SummaryForm form;
  if (auto e = kSummaryForm.read(data, form)) return e;
  SavedPlace place;
  SummaryOperands operands;
  std::string name;
  if (auto e = kFieldHeaderForm.read(file, kFieldHeader, place)) return e;
  if (isNext(file, kSummaryField)) return malformed();
  if (auto e = readFieldRecord(file, place, operands.field, name))
    return QMSetError(error::invalidTlvRecord, e);
  if (!operands.field || !isSummaryOperation(form.operation)) return malformed();
  operands.operation = VRSummaryType(form.operation);
  // Older files have no room for what these take besides.
  if (summaryKindOf(operands.operation).argument == SummaryArgument::SecondField ||
      operands.operation == vrSTDPercentage)
    return malformed();

  RDFieldManager& fields = report_.GetFieldManager();
  RDSummaryFieldDefinition* summary = nullptr;
  if (form.section == kNoGroup) {
    // Lines that are read before the cross-tab is made have none.
    if (!crossTabSection_ || crossTabSection_->GetObjects().IsEmpty()) return 0;
    RDReportObject* first = crossTabSection_->GetObjects()[0];
    if (!first->IsCrossTabObject()) return 0;
    if (auto e = fields.GetSummaryField(first, operands, summary)) return e;
  } else {
    const std::optional<Band> band = findBand(form.section);
    if (!band) return QMSetError(error::notSupported);
    if (auto e = fields.GetGroupSummaryField(band->pair, operands, summary)) return e;
  }
  field = summary;
  return 0;
}

ErrorCode RDLegacyReportConverter::makeParameter(std::string_view data, RDFieldDefinition*& field) {
  ParameterForm form;
  if (auto e = kParameterForm.read(data, form)) return e;
  const std::optional<FieldType> type = valueTypeOf(form.type);
  if (!type || form.name.empty()) return malformed();
  ParameterSettings settings{.prompt = std::move(form.prompt)};
  bool isValue = true;
  ValueBytes byDefault = FLValue::FromText(*type, textOf(data.substr(kParameterForm.longest())), &isValue);
  if (isValue) settings.defaults.push_back({std::move(byDefault), {}});
  return take<RDPromptingVarFieldDefinition>(field, [&](auto& found) {
    return report_.GetFieldManager().AddParameterField(std::move(form.name), *type, settings, found);
  });
}

// The listed fields only have to be there. A field that the database no longer has is missed by nobody.
ErrorCode RDLegacyReportConverter::ReadFieldList(QMTLVFile& file, uint16_t count) {
  while (count--) {
    RDFieldDefinition* field = nullptr;
    std::string name;
    const ErrorCode e = ReadFieldReference(file, field, name);
    if (e == error::invalidTlvRecord || e == error::endOfFile) return e;
  }
  return 0;
}

// ---- Formulas

ErrorCode RDLegacyReportConverter::ReadFormulas(QMTLVFile& file) {
  FormulaCounts counts;
  if (auto e = kFormulaCounts.read(file, kFormulaCount, counts)) return e;
  if (auto e = makeFormulas(file, counts.formulas)) return e;
  while (counts.formulas--)
    if (auto e = readFormula(file)) return e;
  while (counts.parameters--) {
    RDFieldDefinition* field = nullptr;
    std::string name;
    if (auto e = ReadFieldReference(file, field, name)) return e;
    if (!field || !field->IsPromptingVarField()) return malformed();
  }
  return 0;
}

// A formula may name another that comes behind it, and keeps the kind with which it is made. So all are made
// first. What is damaged here is found when they are read.
ErrorCode RDLegacyReportConverter::makeFormulas(QMTLVFile& file, uint16_t count) {
  RDFieldManager& fields = report_.GetFieldManager();
  uint64_t start = 0, unused = 0;
  if (auto e = file.Seek(0, CFile::current, start)) return e;
  for (; count > 0 && !file.SkipToTag(kFormulaHeader); --count) {
    FormulaForm form;
    std::string name;
    if (kFormulaForm.read(file, kFormulaHeader, form) || readRecord(file, kFormulaName, name)) break;
    name = textOf(name);
    RDFormulaFieldDefinition* formula = fields.FindFormulaFieldByName(name);
    if (formula) continue;
    if (auto e = fields.AddFormulaField(std::move(name), {kindOfListed(form.kind)}, formula)) return e;
  }
  return file.Seek(int64_t(start), CFile::begin, unused);
}

ErrorCode RDLegacyReportConverter::readFormula(QMTLVFile& file) {
  FormulaForm form;
  std::string name, text;
  if (auto e = kFormulaForm.read(file, kFormulaHeader, form)) return e;
  if (auto e = readRecord(file, kFormulaName, name)) return e;
  if (auto e = readRecord(file, kFormulaText, text)) return e;
  const std::optional<FieldType> type = valueTypeOf(form.type);
  if (!type) return malformed();

  RDFieldManager& fields = report_.GetFieldManager();
  name = textOf(name);
  RDFormulaFieldDefinition* formula = fields.FindFormulaFieldByName(name);
  if (!formula)
    if (auto e = fields.AddFormulaField(name, {kindOfListed(form.kind)}, formula)) return e;
  formula->SetFormulaText(textOf(text));
  describe(*formula, *type, form);
  if (!form.usesRecords && !form.needsPrintTime && !form.usesSummaries)
    addSavedFormula(*formula, *type, form.length);
  return ReadFieldList(file, form.fields);
}

// The record may also have the tag of a formula field's text.
ErrorCode RDLegacyReportConverter::ReadSelectionFormula(QMTLVFile& file, uint16_t tag, std::string& text) {
  uint16_t found = 0;
  std::string data;
  if (auto e = file.ReadRecord(found, data)) return e;
  if (found != tag && found != kFormulaText) return malformed();
  text = textOf(data);
  return 0;
}

// ---- Order

ErrorCode RDLegacyReportConverter::ReadSortFields(QMTLVFile& file, uint16_t count, bool recordSort) {
  while (count--) {
    SortForm form;
    RDFieldDefinition* field = nullptr;
    std::string name;
    if (auto e = kSortForm.read(file, kSortDirection, form)) return e;
    if (auto e = ReadFieldReference(file, field, name)) return e;
    if (!field || form.direction > vrSpecifiedOrder) return malformed();
    auto sort = std::make_unique<RDSortField>(field, VRSortDirection(form.direction));
    if (recordSort)
      report_.SetRecordSortField(report_.GetRecordSortFields().GetSize(), std::move(sort));
    else
      report_.SetGroupSortField(report_.GetGroupSortFields().GetSize(), std::move(sort));
  }
  return 0;
}

// Puts the sort fields into the order of their groups. Sort fields of no group are removed.
void RDLegacyReportConverter::OrderGroupSortFields() {
  std::vector<const RDSortField*> ordered;
  for (int32_t group = 1; group <= report_.GetNumberOfGroups(); ++group)
    for (auto& sort : report_.GetGroupSortFields())
      if (sort->GetField() && groupLevelOf(*sort->GetField()) == group) ordered.push_back(sort.get());
  report_.SetGroupSortFields(ordered);
}

// ---- Columns

ErrorCode RDLegacyReportConverter::ReadMultiColumnLayout(QMTLVFile& file) {
  ColumnForm form;
  if (auto e = kColumnForm.read(file, kColumnLayout, form)) return e;
  if (form.height < kLeastColumnHeight) form.height = 0;
  SectionLayoutRecord& layout = report_.settings.layout;
  layout = {.width = form.width,
            .height = form.height,
            .horizontalGap = form.horizontalGap,
            .verticalGap = form.verticalGap,
            .printingDirection = form.direction};
  if (isNext(file, kColumnLayoutNames)) {
    std::string data;
    if (auto e = readRecord(file, kColumnLayoutNames, data)) return e;
    Texts names(data);
    layout.labelName = names.next();
    layout.labelText = names.next();
  }
  const bool isLabel = form.height || !layout.labelName.empty() || !layout.labelText.empty();
  report_.settings.kind = isLabel ? ReportKind::Labels : ReportKind::MultipleColumns;
  return 0;
}

}  // namespace vr
