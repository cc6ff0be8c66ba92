/*
 * Notes the state of a report when an expert enters it, and puts that state back when the object
 * ends, unless the report is to be kept. The constructor records the number of undo commands, the
 * tables, the links, the fields that users make, the title and the modified state. HasChanged
 * compares the report with that record. The destructor first undoes commands, then restores fields
 * and tables from the record, and sets the modified state last.
 */
#include "designer/experts/entered_report.h"

#include <algorithm>

#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "database/definition/table_item.h"
#include "framework/document/summary_info.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

// Only fields of these kinds are noted, and only among them are new ones looked for and removed.
constexpr FieldKind kMadeByUsers[] = {FieldKind::Database, FieldKind::Formula, FieldKind::Parameter,
                                      FieldKind::RunningTotal, FieldKind::SQLExpression};

int countCommands(const RDReportDocument& document) {
  // The names are not needed, only how many there are.
  QMStringArray names;
  return document.GetUndoNames(names);
}

}  // namespace

EnteredReport::EnteredReport(RDReportDefinition& report)
    : report_(report),
      wasModified_(report.GetDocument()->IsModified()),
      modificationDate_(report.GetDocument()->modificationDate),
      title_(report.GetDocument()->GetSummaryTitle()),
      commandsBefore_(countCommands(*report.GetDocument())) {
  DBConnectionRecord& connection = report.GetDatabaseDefinition().GetOpenedDatabase().Connection();
  for (const auto& table : connection.Tables())
    tables_.push_back(
        {table.get(), table->indexes, table->generatedIndexCount, connection.ItemOf(*table).GetRect()});
  links_ = connection.links;
  for (const FieldKind kind : kMadeByUsers)
    for (RDFieldDefinition* field : report.GetFieldManager().GetFields(kind)) {
      Field& kept = fields_.emplace_back();
      // This reference may be empty by the time of restoring, if the field has gone. The name is
      // kept so that a field that has come back under it can be found.
      kept.field = FieldReference(nullptr, field, CountedAs::Nothing);
      kept.name = field->GetFormulaName();
      kept.heading = field->GetColumnHeading();
      if (field->IsOlapField())
        kept.members = static_cast<RDOLAPDatabaseFieldDefinition*>(field)->GetMembers();
    }
}

EnteredReport::~EnteredReport() {
  if (keeps_) return;
  undoCommands();
  restoreFields();
  restoreTables();
  RDReportDocument& document = *report_.GetDocument();
  if (document.GetSummaryTitle() != title_) document.GetSummaryInfo()->SetTitle(title_);
  // This comes after all other steps, so that nothing they do to the modified flag or the date
  // remains.
  document.SetModified(wasModified_, ModificationDate::Keep);
  document.modificationDate = modificationDate_;
}

bool EnteredReport::HasOtherLinks() const {
  return report_.GetDatabaseDefinition().GetOpenedDatabase().Connection().links != links_;
}

bool EnteredReport::HasChanged() const {
  const DBConnectionRecord& connection = report_.GetDatabaseDefinition().GetOpenedDatabase().Connection();
  const auto isTheSame = [](const Table& kept, const std::unique_ptr<DBTableRecord>& table) {
    return kept.record == table.get();
  };
  const auto hasOtherHeading = [](const Field& kept) {
    return kept.field && kept.field->GetColumnHeading() != kept.heading;
  };
  // Tables are compared by the address of their records and in order, so an added, removed or
  // moved table counts as a change. A field that has gone is passed over by the comparison of
  // headings.
  return countCommands(*report_.GetDocument()) > commandsBefore_ || HasOtherLinks() ||
         !std::ranges::equal(tables_, connection.Tables(), isTheSame) ||
         std::ranges::any_of(fields_, hasOtherHeading);
}

void EnteredReport::undoCommands() const {
  RDReportDocument& document = *report_.GetDocument();
  // With no new commands the redo list is left as it was.
  if (countCommands(document) <= commandsBefore_) return;
  // An undo that fails ends this.
  while (countCommands(document) > commandsBefore_ && !document.Undo()) {
  }
  // The commands just undone would otherwise be offered for redoing. With 3 commands on entering
  // and 5 now, two are undone and then dropped here.
  document.TruncateRedo();
}

void EnteredReport::restoreFields() const {
  for (const Field& kept : fields_) {
    RDFieldDefinition* field = kept.field.get();
    if (!field) static_cast<void>(report_.GetFieldManager().FindFieldByName(kept.name, field));
    if (field && field->GetColumnHeading() != kept.heading) field->SetColumnHeading(kept.heading);
    // The cast gives null for a field that was not found as well as for one of another kind.
    auto* dimension = dynamic_cast<RDOLAPDatabaseFieldDefinition*>(field);
    if (dimension && dimension->GetMembers() != kept.members) dimension->SetMemberLists(kept.members);
  }
  // A formula may be used only by another one that goes.
  for (bool removed = true; std::exchange(removed, false);)
    for (const FieldKind kind : kMadeByUsers)
      for (RDFieldDefinition* field : std::vector(report_.GetFieldManager().GetFields(kind))) {
        const bool isNew = std::ranges::none_of(fields_, [&](const Field& kept) {
          return kept.field.get() == field || kept.name == field->GetFormulaName();
        });
        // A new formula that another new one uses is passed over at first. Once its user has been
        // removed, `removed` starts another round, and that takes it too. The rounds end when one
        // removes nothing.
        if (!isNew || field->IsUsedOrHeld()) continue;
        report_.GetFieldManager().RemoveField(*field);
        removed = true;
        break;  // Others may have gone with it.
      }
}

void EnteredReport::restoreTables() const {
  DBDatabaseDefinition& database = report_.GetDatabaseDefinition();
  DBConnectionRecord& connection = database.GetOpenedDatabase().Connection();
  // Counting down keeps the indexes of the tables still to be looked at valid when one is removed.
  // With three tables it visits 2, 1 and 0; with none it does not run.
  for (uint16_t i = database.GetTableCount(); i--;)
    if (!std::ranges::count(tables_, connection.Tables()[i].get(), &Table::record))
      static_cast<void>(database.RemoveTable(i));
  for (const auto& table : connection.Tables()) {
    const auto kept = std::ranges::find(tables_, table.get(), &Table::record);
    // A new table that could not be removed has no record here and stays as it is.
    if (kept == tables_.end()) continue;
    table->indexes = kept->indexes;
    table->generatedIndexCount = kept->generatedIndexCount;
    connection.ItemOf(*table).SetRect(kept->place);
  }
  const auto isThere = [&](const DBTableRecord* table) {
    return std::ranges::count(connection.Tables(), table, &std::unique_ptr<DBTableRecord>::get) > 0;
  };
  // The links are put back after the tables have been settled. One is left out if the table at
  // either end has gone, because it would point to a record that no longer exists. The test
  // compares addresses only and does not read the records.
  connection.links.clear();
  std::ranges::copy_if(links_, std::back_inserter(connection.links),
                       [&](const DBLinkRecord& link) { return isThere(link.from) && isThere(link.to); });
}

}  // namespace vr
