#include "designer/fields/field_kinds.h"

#include <algorithm>

#include "client/DDatabaseFieldDefinition.h"
#include "client/DFormulaFieldDefinition.h"
#include "client/DParameterFieldDefinition.h"
#include "client/DRunningTotalFieldDefinition.h"
#include "client/DSQLExpressionFieldDefinition.h"
#include "client/Database.h"
#include "client/DatabaseFieldDefinition.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/GroupNameFieldDefinition.h"
#include "client/GroupNameFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinition.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "designer/member_owner.h"

using namespace vr;
using client::DFormulaFieldDefinition;
using client::DParameterFieldDefinition;
using client::DReport;
using client::DRunningTotalFieldDefinition;
using client::DSQLExpressionFieldDefinition;
using client::FieldDefinition;
using client::Report;

namespace {

// ---- Lists

template <class Field>
ListedField listed(const Field& field, std::string name, std::string table = {}) {
  const FieldDefinition definition = field.template as<FieldDefinition>();
  return {std::move(table), std::move(name), {definition, {}}, definition.UseCount() > 0};
}

struct Order {  // as the user's options say
  bool sortsFields = false, sortsTables = false;
  explicit Order(const Report& report) {
    bool ruler, grid, snap, fieldView, hidden;
    int32_t gridSize;
    report.as<DReport>().getReportViewOptions(ruler, grid, snap, gridSize, fieldView, hidden, sortsFields,
                                              sortsTables);
  }
};

std::vector<ListedField> databaseFields(const Report& report) {
  const Order order(report);
  std::vector<ListedField> all;
  for (const client::DatabaseTable& table : report.Database().Tables()) {
    const std::string name = table.Name();
    const size_t first = all.size();
    try {
      for (const client::DatabaseFieldDefinition& field : table.Fields())
        all.push_back(listed(field, field.DatabaseFieldName(), name));
    } catch (const client::Failure& failure) {  // The table is damaged. The others are shown all the same.
      all.resize(first);
      all.push_back({.table = name, .name = failure.what()});
    }
    if (order.sortsFields)
      std::ranges::sort(all.begin() + ptrdiff_t(first), all.end(), {}, &ListedField::name);
  }
  if (order.sortsTables) std::ranges::stable_sort(all, {}, &ListedField::table);
  return all;
}

// The fields of one kind: `fields` is the member of Report that lists them, and `name` the one that answers
// the name of each.
template <auto fields, auto name>
std::vector<ListedField> reportFields(const Report& report) {
  std::vector<ListedField> all;
  for (const OwnerOf<name>& field : (report.*fields)()) all.push_back(listed(field, (field.*name)()));
  if (Order(report).sortsFields) std::ranges::sort(all, {}, &ListedField::name);
  return all;
}

std::vector<ListedField> specialFields(const Report&) {
  constexpr std::pair<VRSpecialVarType, const char*> kSpecial[] = {
      {vrSVTPrintDate, "Print Date"},
      {vrSVTPrintTime, "Print Time"},
      {vrSVTModificationDate, "Modification Date"},
      {vrSVTModificationTime, "Modification Time"},
      {vrSVTDataDate, "Data Date"},
      {vrSVTDataTime, "Data Time"},
      {vrSVTRecordNumber, "Record Number"},
      {vrSVTPageNumber, "Page Number"},
      {vrSVTGroupNumber, "Group Number"},
      {vrSVTTotalPageCount, "Total Page Count"},
      {vrSVTPageNofM, "Page N of M"},
      {vrSVTReportTitle, "Report Title"},
      {vrSVTReportComments, "Report Comments"},
      {vrSVTRecordSelection, "Record Selection Formula"},
      {vrSVTGroupSelection, "Group Selection Formula"},
      {vrSVTFilename, "File Path and Name"},
      {vrSVTFileAuthor, "File Author"},
      {vrSVTFileCreationDate, "File Creation Date"},
  };
  std::vector<ListedField> all;
  for (const auto& [type, name] : kSpecial) all.push_back({.name = name, .offer = {.special = type}});
  return all;
}

// ---- Actions: `inDialog` calls a member that takes the parent of its dialog, `atOnce` one that asks nothing

template <auto member>
void inDialog(const FieldDefinition& field, int32_t window) {
  (field.as<OwnerOf<member>>().*member)(window);
}
template <auto member>
void atOnce(const FieldDefinition& field, int32_t) {
  (field.as<OwnerOf<member>>().*member)();
}
template <auto member>
void create(const DReport& report, int32_t window, const client::Object&) {
  (report.*member)(window);
}
void addTables(const DReport& report, int32_t window, const client::Object& project) {
  report.addDatabase(window, project);
}

}  // namespace

std::span<const FieldKind> fieldKinds() {
  static const FieldKind kKinds[] = {
      {.title = "Database Fields",
       .list = databaseFields,
       .create = addTables,
       .browse = inDialog<&client::DDatabaseFieldDefinition::browseData>,
       .creates = "&Add Tables..."},
      {.title = "Formula Fields",
       .list = reportFields<&Report::FormulaFields, &client::FormulaFieldDefinition::FormulaFieldName>,
       .create = create<&DReport::newFormula>,
       .edit = inDialog<&DFormulaFieldDefinition::editFormula>,
       .rename = inDialog<&DFormulaFieldDefinition::renameFormula>,
       .remove = atOnce<&DFormulaFieldDefinition::deleteFormula>},
      {.title = "Parameter Fields",
       .list = reportFields<&Report::ParameterFields, &client::ParameterFieldDefinition::ParameterFieldName>,
       .create = create<&DReport::newParameterField>,
       .edit = inDialog<&DParameterFieldDefinition::editParameterField>,
       .rename = inDialog<&DParameterFieldDefinition::renameParameterField>,
       .remove = atOnce<&DParameterFieldDefinition::deleteParameterField>},
      {.title = "Running Total Fields",
       .list = reportFields<&Report::RunningTotalFields,
                            &client::RunningTotalFieldDefinition::RunningTotalFieldName>,
       .create = create<&DReport::newRunningTotalField>,
       .edit = inDialog<&DRunningTotalFieldDefinition::editRunningTotalField>,
       .rename = inDialog<&DRunningTotalFieldDefinition::renameRunningTotalField>,
       .remove = atOnce<&DRunningTotalFieldDefinition::deleteRunningTotalField>},
      {.title = "SQL Expression Fields",
       .list = reportFields<&Report::SQLExpressionFields,
                            &client::SQLExpressionFieldDefinition::SQLExpressionFieldName>,
       .create = create<&DReport::newSQLExpressionField>,
       .edit = inDialog<&DSQLExpressionFieldDefinition::editSQLExpressionField>,
       .rename = inDialog<&DSQLExpressionFieldDefinition::renameSQLExpressionField>,
       .remove = atOnce<&DSQLExpressionFieldDefinition::deleteSQLExpressionField>},
      {.title = "Group Names",
       .list = reportFields<&Report::GroupNameFields, &client::GroupNameFieldDefinition::GroupNameFieldName>},
      {.title = "Special Fields", .list = specialFields},
  };
  return kKinds;
}
