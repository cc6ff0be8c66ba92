/*
 * Makes a change of a report's cube choices undoable by keeping two snapshots, one from before and
 * one from after. Do takes both around the caller's change. Do, Undo and Redo all end in choose,
 * which writes a snapshot back, discards the saved data and marks the document as modified. The
 * choices lie in two places, the member lists of the dimensions and the field records of the
 * opened database's tables, and present and restore must cover the same ones.
 */
#include "designer/olap/members/member_change.h"

#include <algorithm>

#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "report/commands/command_steps.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr int32_t kName = textId::availableMembers + 4;  // "OLAP Members"

std::vector<RDOLAPDatabaseFieldDefinition*> dimensionsOf(const RDReportDefinition& report) {
  std::vector<RDOLAPDatabaseFieldDefinition*> dimensions;
  // The cast below rests on the test of IsOlapField.
  for (RDFieldDefinition* field : report.GetFieldManager().GetFields(FieldKind::Database))
    if (field->IsOlapField()) dimensions.push_back(static_cast<RDOLAPDatabaseFieldDefinition*>(field));
  return dimensions;
}

auto& tablesOf(const RDReportDefinition& report) {
  return report.GetDatabaseDefinition().GetOpenedDatabase().Connection().Tables();
}

}  // namespace

ChangeMembersCommand::ChangeMembersCommand(RDReportDocument& report, std::function<ErrorCode()> change)
    : ReportCommand(report, kName), change_(std::move(change)) {}

// The description of a cube's column has no members of their own for these choices: its first extra text
// names the alias table, and its leading words count the best and the worst (olap/outline/outline_reader.h).
ChangeMembersCommand::Choices ChangeMembersCommand::present() const {
  Choices choices;
  // Dimensions are noted by name, tables and their columns by position, so no pointer is kept
  // between steps.
  for (const auto* dimension : dimensionsOf(GetReportDefinition()))
    choices.members[dimension->GetFormulaName()] = dimension->GetMembers();
  for (const auto& table : tablesOf(GetReportDefinition())) {
    auto& columns = choices.tables.emplace_back();
    for (const DBFieldRecord& field : table->fields)
      columns.push_back({field.firstExtraText, field.leadingWords});
  }
  return choices;
}

// Whoever adds or removes a table, or a column of one, ends the history.
void ChangeMembersCommand::restore(const Choices& choices) {
  for (auto* dimension : dimensionsOf(GetReportDefinition()))
    if (const auto members = choices.members.find(dimension->GetFormulaName());
        members != choices.members.end())
      dimension->SetMemberLists(members->second);
  const auto& tables = tablesOf(GetReportDefinition());
  // Only positions that both sides have are written: a snapshot of 3 tables restores 2 if the
  // connection has 2 now.
  for (size_t i = 0; i < std::min(tables.size(), choices.tables.size()); ++i)
    for (size_t j = 0; j < std::min(tables[i]->fields.size(), choices.tables[i].size()); ++j) {
      tables[i]->fields[j].firstExtraText = choices.tables[i][j].aliasTable;
      tables[i]->fields[j].leadingWords = choices.tables[i][j].counts;
    }
}

ErrorCode ChangeMembersCommand::choose(const Choices& choices) {
  return guarded([&] {
    restore(choices);
    if (DSDataSourceManager* sources = GetDocument().GetDataSourceManager())
      sources->DiscardSavedData(/*withSubreports=*/false);
    GetDocument().SetModified(true);
  });
}

ErrorCode ChangeMembersCommand::Do() {
  before_ = present();
  // The change is moved out of the command, so it runs once; Redo works from the snapshot instead.
  // If it fails, what it did in part is taken back by restore alone, without discarding the saved
  // data.
  if (auto e = guarded(std::exchange(change_, nullptr)))
    return recoverFrom(e, document, [&]() -> ErrorCode {
      restore(before_);
      return 0;
    });
  now_ = present();
  // The values are in place already. This call is needed for the rest of choose: the saved data
  // and the modified mark.
  return choose(now_);
}

}  // namespace vr
