/*
 * Builds the flat lists of headings, fields, tables and columns from which a user picks a field.
 * The offers... functions decide by the options what may appear, and the Append... methods turn it
 * into items at the end of a list that the caller owns. The larger lists are put together from
 * these sections, partly by a second builder that shares the list but has changed options. Tables
 * come from the database definition and may be listed without their columns, which
 * AppendColumnItems can supply on its own. Sorting touches just the items a section has added, so
 * sections never mix.
 */
#include "report/fields/pick_lists.h"

#include "database/access/report_options.h"
#include "database/definition/database_definition.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/options/options_store.h"
#include "platform/base/enum_size.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr size_t kManyTables = 5;
constexpr std::string_view kTableRule = "-----";
enum : int16_t { ShowDescription = 1, ShowNameAndDescription = 2 };  // Values of the option DisplayDBFieldBy.

constexpr VRSpecialVarType kOfferedSpecialFields[] = {
    vrSVTPageNumber,  vrSVTTotalPageCount,  vrSVTPageNofM,         vrSVTReportTitle,      vrSVTReportComments,
    vrSVTFilename,    vrSVTFileAuthor,      vrSVTFileCreationDate, vrSVTPrintDate,        vrSVTPrintTime,
    vrSVTDataDate,    vrSVTDataTime,        vrSVTModificationDate, vrSVTModificationTime, vrSVTRecordNumber,
    vrSVTGroupNumber, vrSVTRecordSelection, vrSVTGroupSelection,
};
// A special field added to the enumeration stops the build until it is listed here. Only the
// numbers are compared, so an entry given twice would hide a missing one.
static_assert(std::size(kOfferedSpecialFields) == enumSize<VRSpecialVarType>());

FieldListItem blank() {
  return {FieldListItem::Blank, " "};
}

// Ignores case, and items with equal texts keep their order.
void sortByText(std::span<FieldListItem> items) {
  std::ranges::stable_sort(items, [](auto& a, auto& b) { return QMStrCmpI(a.text, b.text) < 0; });
}

// Fields that are not in use are left out whatever `unused` says, as that option is for formulas.
// The cast further down depends on the IsOlapField test before it.
bool offersDatabaseField(const RDFieldDefinition& field, const FieldListOptions& options) {
  if (!field.IsUsed() || (options.restrict && !field.IsEvaluatedWhileReadingRecords())) return false;
  if (!options.memoAndBinary && (field.IsMemo() || field.IsBinary())) return false;
  if (!field.IsOlapField()) return true;
  const auto& members = static_cast<const RDOLAPDatabaseFieldDefinition&>(field).GetMembers();
  return options.cubeFields && std::ranges::count(members, olapCode::TimeSeries, &OlapMember::code) == 0;
}

bool offersFormula(const RDFormulaFieldDefinition& formula, const FieldListOptions& options) {
  if (formula.GetFormulaKind() != FLFormulaKind::Named || (!options.unused && !formula.IsUsed()))
    return false;
  if (options.excludeWhilePrinting && formula.IsEvaluatedWhilePrintingRecords()) return false;
  // From here on the formula is not evaluated while records are read. It is refused by
  // requireWhileReading, offered without `restrict`, and with `restrict` offered only if
  // allowBeforeReading is set and it is known before reading.
  if (formula.IsEvaluatedWhileReadingRecords()) return true;
  if (options.requireWhileReading) return false;
  return !options.restrict || (options.allowBeforeReading && formula.IsEvaluatedBeforeReadingRecords());
}

// A column may have no field to ask, so its type is what decides about memo and binary.
bool offersColumn(const DBColumnInfo& column, const FieldListOptions& options) {
  if (column.name.empty() || column.type == FieldType::Unknown) return false;
  return options.memoAndBinary || !(IsMemoType(column.type) || IsBinaryType(column.type));
}

std::string displayName(const DBColumnInfo& column, bool ofCube) {
  // Without a description the name is used, whatever the option says. A column CUST_ID described
  // as Customer shows as "Customer" for 1, as "CUST_ID [Customer]" for 2 or, in a cube, "CUST_ID -
  // Customer", and otherwise as "CUST_ID".
  const int16_t shown = column.description.empty() ? 0 : GetDatabaseOptions().DisplayDBFieldBy;
  if (shown == ShowDescription) return column.description;
  if (shown != ShowNameAndDescription) return column.name;
  return ofCube ? column.name + " - " + column.description : column.name + " [" + column.description + "]";
}

}  // namespace

// ---- Items

std::string FieldListBuilder::indented(std::string text) const {
  return options_.indent ? "\t" + text : text;
}

// The item holds a plain pointer, so the list must not be used after the field is gone.
void FieldListBuilder::appendField(std::string text, RDFieldDefinition& field) {
  list_.push_back({FieldListItem::Field, std::move(text), &field});
}

void FieldListBuilder::appendByName(std::span<RDFieldDefinition* const> fields) {
  for (RDFieldDefinition* field : fields)
    appendField(indented(options_.bareNames ? field->GetName() : field->GetFormulaName()), *field);
  // One item was added for each field, so the last fields.size() items are exactly these. Anything
  // to be left out has to be removed before the call.
  sortByText(std::span(list_).last(fields.size()));
}

void FieldListBuilder::AddHeading(uint32_t textId, bool blankFirst, size_t position) {
  // The default position, SIZE_MAX, is cut down to the end of the list.
  auto place = list_.begin() + ptrdiff_t(std::min(position, list_.size()));
  // Inserting invalidates the iterator, so the place is taken anew, right after the blank line.
  if (blankFirst) place = list_.insert(place, blank()) + 1;
  if (std::optional<std::string> text = QMLoadString(textId))
    list_.insert(place, {textId == textId::reportFieldsHeading ? FieldListItem::ReportFieldsHeading
                                                               : FieldListItem::Heading,
                         std::move(*text)});
}

// ---- The report's fields

void FieldListBuilder::AppendDatabaseFieldItems() {
  // These keep the order in which the manager gives them, unlike formulas, and show the
  // descriptive name even with bareNames.
  for (RDFieldDefinition* field : fields_.GetFields(FieldKind::Database))
    if (offersDatabaseField(*field, options_)) appendField(indented(field->GetDescriptiveName()), *field);
}

void FieldListBuilder::AppendFormulaFieldItems() {
  std::vector<RDFieldDefinition*> offered;
  for (size_t i = 0; auto* formula = fields_.GetFieldAt<RDFormulaFieldDefinition>(i); ++i)
    if (offersFormula(*formula, options_)) offered.push_back(formula);
  appendByName(offered);
}

// Checks no options; AppendReportFieldItems decides whether running totals are wanted. The same
// goes for SQL expressions.
void FieldListBuilder::AppendRunningTotalFieldItems() {
  appendByName(fields_.GetFields(FieldKind::RunningTotal));
}

void FieldListBuilder::AppendSQLExpressionFieldItems() {
  appendByName(fields_.GetFields(FieldKind::SQLExpression));
}

void FieldListBuilder::AppendReportFieldItems() {
  // The heading appears even if no field follows it.
  AddHeading(textId::reportFieldsHeading, /*blankFirst=*/false);
  AppendDatabaseFieldItems();
  AppendFormulaFieldItems();
  if (!options_.restrict && !options_.excludeWhilePrinting && !options_.noRunningTotals)
    AppendRunningTotalFieldItems();
  if (options_.sqlExpressions) AppendSQLExpressionFieldItems();
}

void FieldListBuilder::AppendSummaryFieldItems() {
  if (!fields_.GetReportDefinition()) return;
  for (const auto& pair : fields_.GetReportDefinition()->GetAreaPairs()) {
    std::vector<RDFieldDefinition*> shown;
    pair->CollectFieldDefinitions(shown);
    FieldCollector summaries;
    for (RDFieldDefinition* field : shown) {
      // An area pair may show fields that belong elsewhere. Only summaries of this very pair that
      // are owned by this manager are kept, so a summary is not listed under a foreign heading.
      auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(field);
      if (summary && summary->GetAreaPair() == pair.get() && summary->GetOwner() == &fields_)
        summaries.Add(summary);
    }
    // A pair without summaries adds nothing, not even the blank line.
    if (summaries.fields().empty()) continue;
    const std::string place = pair->GetDescription();
    list_.push_back(blank());
    if (!place.empty()) list_.push_back({FieldListItem::Heading, place + ":"});
    for (RDFieldDefinition* summary : summaries)
      appendField(place + ":" + indented(summary->GetShortName()), *summary);
  }
}

void FieldListBuilder::AppendParameterFieldItems() {
  // Items already in the list stay out of the sorting below.
  const size_t first = list_.size();
  for (RDFieldDefinition* parameter : fields_.GetFields(FieldKind::Parameter)) {
    std::string name = parameter->GetFormulaName();  // It begins with "?" or "&".
    appendField(options_.bareNames ? name.substr(1) : indented(std::move(name)), *parameter);
  }
  if (!fields_.sortParameters) return;
  const auto items = std::span(list_).subspan(first);
  sortByText(items);
  std::vector<RDFieldDefinition*> order;
  for (const FieldListItem& item : items) order.push_back(item.field);
  // Building the list also changes the report: its parameters take on the sorted order. The order
  // names every parameter because none was filtered out above.
  fields_.SetFieldOrder(FieldKind::Parameter, std::move(order));
}

void FieldListBuilder::AppendParameterSection() {
  if (fields_.GetParameterFieldCount() == 0) return;
  AddHeading(textId::parameterFieldsHeading, /*blankFirst=*/true);
  // The new builder gets the indentation alone, so the names keep their prefix here even if
  // bareNames is set.
  FieldListBuilder(fields_, list_, {.indent = options_.indent}).AppendParameterFieldItems();
}

// The names are neither indented nor sorted, and the blank line is added even if there are no
// groups.
void FieldListBuilder::AppendGroupNameFieldItems(bool blankFirst) {
  if (blankFirst) list_.push_back(blank());
  for (size_t n = 0; RDGroupNameFieldDefinition* field = fields_.GetReportGroupNameField(n); ++n) {
    std::string text;
    field->GetNameAndValueType(text);
    appendField(std::move(text), *field);
  }
}

// A special field that the manager does not find is passed over.
void FieldListBuilder::AppendSpecialVarFieldItems(bool blankFirst) {
  if (blankFirst) list_.push_back(blank());
  for (VRSpecialVarType type : kOfferedSpecialFields)
    if (RDFieldDefinition* field = fields_.FindSpecialVarField(type))
      appendField(field->GetFormulaName(), *field);
}

void FieldListBuilder::AppendSpecialFieldsSection(bool blankFirst) {
  // Each part gets a blank line of its own when blankFirst is set.
  AppendGroupNameFieldItems(blankFirst);
  AppendSpecialVarFieldItems(blankFirst);
}

void FieldListBuilder::BuildRecordFieldList() {
  // Works on a copy, so the options of this builder stay as the caller gave them. The summaries
  // are added afterwards even with `restrict` or noSummaries, which are not looked at here.
  FieldListOptions options = options_;
  options.unused = false;
  options.sqlExpressions = options.requireWhileReading = options.noRunningTotals = true;
  FieldListBuilder(fields_, list_, options).AppendReportFieldItems();
  AppendSummaryFieldItems();
}

// ---- The database's tables

ErrorCode FieldListBuilder::getTables(std::vector<DBTableInfo>& tables) const {
  // A report without a database gives no tables and no error.
  const DBDatabaseDefinition* database = fields_.GetDatabaseDefinition();
  if (auto e = database ? database->GetTables(tables) : 0) return QMSetError(error::tableListNotBuilt, e);
  return 0;
}

void FieldListBuilder::BuildFieldListFromTables(std::span<const DBTableInfo> tables) {
  const bool expanded = !options_.collapseTables || tables.size() < kManyTables;
  for (const DBTableInfo& table : tables) {
    // A table of ownCube is listed as an ordinary table, and its columns are named like those of
    // one.
    const bool cube = options_.olapTables && !table.cubeName.empty() && table.cubeName != options_.ownCube;
    // A table with the alias Orders reads "-----Orders-----"; the plain alias is kept in `table`.
    list_.push_back({.kind = cube ? FieldListItem::OlapTable : FieldListItem::Table,
                     .text = std::string(kTableRule).append(table.alias).append(kTableRule),
                     .table = table.alias});
    if (!expanded || !table.listsColumns) continue;
    // Must be set before the columns are added, as back() is the table only until then.
    list_.back().expanded = true;
    appendColumns(table.alias, table.columns, cube);
  }
}

// The alias has to match exactly, and its place in the database then leads to the columns. Without
// a database, or without such an alias, the answer is databaseFileNotFound. The columns go to the
// end of the list, not below their table.
ErrorCode FieldListBuilder::AppendColumnItems(std::string_view table) {
  const DBDatabaseDefinition* database = fields_.GetDatabaseDefinition();
  std::string alias;
  for (uint16_t place = 0; database && place < database->GetTableCount(); ++place) {
    if (auto e = database->GetTableAlias(place, alias)) return e;
    if (alias != table) continue;
    std::vector<DBColumnInfo> columns;
    if (auto e = database->GetTableFields(place, columns)) return e;
    appendColumns(alias, columns, /*ofCube=*/false);
    return 0;
  }
  return QMSetError(error::databaseFileNotFound);
}

void FieldListBuilder::appendColumns(const std::string& table, std::span<const DBColumnInfo> columns,
                                     bool ofCube) {
  const size_t first = list_.size();
  for (const DBColumnInfo& column : columns)
    if (offersColumn(column, options_))
      list_.push_back({.kind = FieldListItem::Column,
                       .text = indented(displayName(column, ofCube)),
                       .table = table,
                       .column = column});
  // Sorts by the text shown, so with descriptions displayed they set the order, not the column
  // names.
  if (GetDatabaseOptions().SortFieldNames) sortByText(std::span(list_).subspan(first));
}

ErrorCode FieldListBuilder::BuildFieldList() {
  std::vector<DBTableInfo> tables;
  if (auto e = getTables(tables)) return e;
  BuildFieldListFromTables(tables);
  return 0;
}

ErrorCode FieldListBuilder::buildWithTables(const std::function<void(std::vector<DBTableInfo>&)>& choose) {
  std::vector<DBTableInfo> tables;
  if (auto e = getTables(tables)) {
    // Items that the caller had in the list before are removed too.
    list_.clear();
    return QMSetError(error::fieldListNotBuilt, e);
  }
  // Chosen before anything is listed, so a choice that leaves no tables also leaves out their
  // heading.
  if (choose) choose(tables);

  FieldListOptions options = options_;
  // Applies to the report's fields alone; the sections after them go by the options as given.
  options.unused = options.sqlExpressions = true;
  if (!options_.noReportFields) FieldListBuilder(fields_, list_, options).AppendReportFieldItems();
  if (options_.groupNames) AppendGroupNameFieldItems(/*blankFirst=*/true);
  if (!options_.restrict && !options_.noSummaries) AppendSummaryFieldItems();
  if (options_.parameters) AppendParameterSection();
  if (!tables.empty()) AddHeading(textId::databaseFieldsHeading, /*blankFirst=*/true);
  BuildFieldListFromTables(tables);
  return 0;
}

ErrorCode FieldListBuilder::BuildFieldListWithDatabase() {
  return buildWithTables(nullptr);
}

ErrorCode FieldListBuilder::BuildFieldListForTable(std::string_view name, bool byLocation) {
  return buildWithTables([&](std::vector<DBTableInfo>& tables) {
    auto whereIs = [](const DBTableInfo& table) {
      return std::array{table.location, table.subLocation, table.connection};
    };
    const auto named = std::ranges::find(tables, name, &DBTableInfo::alias);
    // An unknown alias is no error: the report's fields are still listed, just without any table.
    if (named == tables.end()) return tables.clear();
    // Must be worked out before erase_if, which moves the tables and may leave `named` at a
    // different one. If two aliases share location, sublocation and connection, byLocation keeps
    // both.
    const auto place = whereIs(*named);
    std::erase_if(tables,
                  [&](auto& table) { return byLocation ? whereIs(table) != place : table.alias != name; });
  });
}

}  // namespace vr
