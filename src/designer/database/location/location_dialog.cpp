// "Remove Database from Report", "Set Location" and "Set Alias": one dialog that lists a report's tables.
#include <algorithm>

#include "database/access/database_dialogs.h"
#include "database/access/file_location.h"
#include "database/access/read/field_services.h"
#include "database/access/registry/driver_names.h"
#include "database/access/table_locations.h"
#include "database/access/tables/table_questions.h"
#include "database/definition/handle_services.h"
#include "database/definition/table_drivers.h"
#include "database/definition/table_item.h"
#include "database/definition/table_list.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/database/explorer/window/run_explorer.h"
#include "designer/database/file_chooser.h"
#include "designer/database/location/asked_aliases.h"
#include "designer/database/location/cubes.h"
#include "designer/database/location/relocation.h"
#include "designer/database/location/server_lines.h"
#include "designer/database/location/shown_location.h"
#include "dialogs/database-location.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/controls/main_window.h"
#include "framework/dialogs/dialog_items.h"
#include "olap/outline/olap_database.h"
#include "platform/base/enum_size.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// A location in two parts, as it is shown and typed: "orders!/data/shop.mdb".
struct TypedPlace {
  std::string first;
  std::optional<std::string> second;
};
// The sign may also stand in the first part, as long as that has not changed.
TypedPlace splitTyped(const std::string& text, char sign, const std::string& firstBefore) {
  // With the sign '!' and "a!b" as the part before, "a!b!c" splits into "a!b" and "c". Once the
  // first part is edited, the first sign counts: "x!b!c" gives "x" and "b!c".
  const size_t at = text.starts_with(firstBefore + sign) ? firstBefore.size() : text.find(sign);
  // No sign means no second part at all, which differs from the empty second part that "orders!"
  // gives.
  if (at == text.npos) return {text, {}};
  return {text.substr(0, at), text.substr(at + 1)};
}

// Works on the connection's tables directly, so there is nothing to undo or to store at the end.
// Each action changes table_, passes its result to note, and note fills the list again. Text typed
// as a location is the exception: it waits until takeTypedLocation is called, which must happen
// before table_ moves to another table.
class VDatabaseLocationDialog : public DialogWithHelp {
 public:
  VDatabaseLocationDialog(CWnd* parent, DBOpenedDatabase& database, DatabaseLocationRequest& request)
      : DialogWithHelp(parent, kTemplates[size_t(request.operation)]),
        database_(database),
        request_(request) {}

 private:
  using enum setLocationDialog::Id;
  // Indexed by the operation's value, so the order must be that of the enum. The assertion below
  // checks only the number of entries.
  static constexpr uint16_t kTemplates[] = {removeDatabaseDialog::kTemplate, setLocationDialog::kTemplate,
                                            setAliasDialog::kTemplate};
  using Operation = DatabaseLocationRequest::Operation;
  static_assert(std::size(kTemplates) == enumSize<Operation>());

  bool TransferData(bool save) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  // However the user closes it, what has been changed stays changed.
  void OnOK() override { finish(); }
  void OnCancel() override { finish(); }

  bool setsLocation() const { return request_.operation == Operation::SetLocation; }
  DBConnectionRecord& connection() const { return database_.Connection(); }
  void fillTables();
  void showTable();
  void finish();
  void note(ErrorCode);

  void act();
  ErrorCode removeTable();
  ErrorCode renameTable();
  ErrorCode setLocation();
  ErrorCode setLocationOfFile();
  ErrorCode setSameAsReport();
  void takeTypedLocation();

  void showAliasTables();
  void switchAliases();
  void useAliasTable(const std::string&);

  DBOpenedDatabase& database_;
  DatabaseLocationRequest& request_;
  // Points into the connection's list of tables, which owns the record. It must be replaced when
  // that record is removed, and is null when no table is left.
  DBTableRecord* table_ = nullptr;  // the selected one
  std::string location_;            // as it was shown last
  // changed_ decides between IDOK and IDCANCEL at the end. aliasTableChanged_ puts off reading the
  // members until the dialog closes, so several switches cost one reading.
  bool changed_ = false, aliasTableChanged_ = false;
  bool hasAliasTables_ = false;  // The report knows what the selected cube uses.
  TDialogListBox tables_{this, kTables};
};

// ---- The list

bool VDatabaseLocationDialog::TransferData(bool save) {
  if (save) return true;
  table_ = request_.selected;
  fillTables();
  return true;
}

// Selects by the record and not by the row, so the selection survives a change in the list. A
// record that is not found gives row 0. In an empty list nothing can be selected, and showTable
// then sets table_ to null. Rows must keep the order of the tables, because showTable uses the row
// as an index.
void VDatabaseLocationDialog::fillTables() {
  const auto& tables = connection().Tables();
  const auto selected = std::ranges::find(tables, table_, &std::unique_ptr<DBTableRecord>::get);
  tables_.ResetContent();
  for (const auto& table : tables) tables_.AddString(DBDisplayText(table->name, table->description));
  tables_.SetCurSel(selected == tables.end() ? 0 : int(selected - tables.begin()));
  showTable();
}

void VDatabaseLocationDialog::showTable() {
  const int row = tables_.GetCurSel();
  table_ = row < 0 ? nullptr : connection().Tables()[size_t(row)].get();
  const bool onServer = table_ && table_->isServerTable;
  ShowServerLines(*this, onServer && table_->logOn ? &*table_->logOn : nullptr);
  if (table_ && DBIsCubeTable(*table_)) setText(kServerTypeLabel, resourceText(textId::applicationLabel));
  setText(kLocationLabel, resourceText(onServer ? textId::tableLabel : textId::fileLabel));
  setText(kLocation, table_ ? ShownLocation(*table_) : resourceText(textId::locationNotFound));
  // Read back from the control and not taken from ShownLocation, so that a difference made by the
  // control itself does not count as typing.
  location_ = text(kLocation);
  if (setsLocation()) showAliasTables();
}

void VDatabaseLocationDialog::UpdateControls() {
  const bool isCube = table_ && DBIsCubeTable(*table_);
  enable(kAction, table_);
  show({kLocationLabel, kLocation, kDatabaseLabel, kDatabase}, !isCube);
  // The rest concerns only "Set Location"; the other operations stop here.
  if (!setsLocation()) return;
  enable(kLocation, table_);
  enable(kSameAsReport, table_ && !table_->isServerTable && !connection().reportFolder.empty());
  enable(kConvertToUNC, false);  // No folder here has a drive letter.
  show(kUseAlias, isCube);
  enable({kUseAlias, kAliasTables}, hasAliasTables_);
  show(kAliasTables, isCube && isChecked(kUseAlias));
}

intptr_t VDatabaseLocationDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kTables, LBN_SELCHANGE):
      // The list box has already moved to the new row, but table_ and location_ still belong to
      // the old one. The typed text must be taken now, or showTable would overwrite it.
      takeTypedLocation();
      showTable();
      return 0;
    case command(kTables, LBN_DBLCLK):
    case command(kAction): act(); return 0;
    case command(kSameAsReport):
      takeTypedLocation();
      note(setSameAsReport());
      return 0;
    case command(kUseAlias): switchAliases(); return 0;
    case command(kAliasTables, CBN_SELCHANGE): useAliasTable(text(kAliasTables)); return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

void VDatabaseLocationDialog::act() {
  // The button is disabled without a table, but a double click on the list comes here too.
  if (!table_) return;
  takeTypedLocation();
  switch (request_.operation) {
    case Operation::Remove: return note(removeTable());
    case Operation::SetLocation: return note(setLocation());
    case Operation::SetAlias: return note(renameTable());
  }
}

// Shows what an action has done, or why it has failed.
void VDatabaseLocationDialog::note(ErrorCode result) {
  // An action that changed nothing returns userCancelled, which brings no message and leaves
  // changed_ alone.
  QMReportUnlessCancelled(result, this);
  changed_ |= !result;
  fillTables();
  // Without a table the action button is disabled, so the focus goes to a button that still works.
  if (!table_) control(IDOK).SetFocus();
}

void VDatabaseLocationDialog::finish() {
  // Must come first: it may set changed_, which chooses the result below.
  takeTypedLocation();
  if (aliasTableChanged_)
    if (auto e = OLAPDatabase::ReadMembers(database_)) QMReportError(e, this);
  request_.selected = table_;
  EndDialog(changed_ ? IDOK : IDCANCEL);
}

// ---- Removing and renaming

ErrorCode VDatabaseLocationDialog::removeTable() {
  // Only a table whose fields are in use needs a question. Cancel is the default button, so a
  // hasty Enter removes nothing.
  if (DBDefCountUsedTableFields(database_, connection().ItemOf(*table_)) > 0 &&
      QMMessageBoxFmt(this, textId::removeFile, textId::askRemoveUsedFile,
                      MB_OKCANCEL | MB_DEFBUTTON2 | MB_ICONEXCLAMATION) != IDOK)
    return QMSetError(error::userCancelled);
  const auto& tables = connection().Tables();
  // The neighbour is found before the removal shifts the rows. Of three tables, row 1 gives next =
  // 2 and the table after it; row 2 gives next = 3, which is past the end, so tables[1] is taken.
  // A single table has no neighbour. The pointer stays good because the list holds the records by
  // unique_ptr.
  const size_t next = size_t(tables_.GetCurSel()) + 1;
  DBTableRecord* const neighbour = next < tables.size() ? tables[next].get()
                                   : next > 1           ? tables[next - 2].get()
                                                        : nullptr;
  if (auto e = DBDefRemoveTableWithFields(database_, *table_)) return e;
  // Set only after success, so that a failed removal keeps the selection.
  table_ = neighbour;
  return 0;
}

ErrorCode VDatabaseLocationDialog::renameTable() {
  // A copy, since the record's own name is overwritten and the old one is needed afterwards.
  const std::string before = table_->name;
  // Makes the renaming ask for the name even when the user's options say otherwise, until this
  // method returns.
  const AskedAliases asked(true);
  if (auto e = DBRenameTableRecord(connection(), *table_, before)) return e;
  if (table_->name == before) return QMSetError(error::userCancelled);
  DBDefTellOfNewAlias(database_, before, table_->name);
  return 0;
}

// ---- Locations

ErrorCode VDatabaseLocationDialog::setLocation() {
  if (DBIsBtrieveDriver(table_->driverName)) return setLocationOfFile();
  DataExplorerChoice choice;
  if (auto e = DBIsCubeTable(*table_) ? ChooseOtherCube(*table_, choice) : RunDataExplorer(this, choice))
    return e;
  DBTableRecord copy = *table_;
  if (auto e = MoveToChoice(copy, choice)) return e;
  if (PlaceOf(copy) == PlaceOf(*table_)) return QMSetError(error::userCancelled);
  return ChangePlace(this, connection(), *table_, copy, SharingQuestion::AboutServers, request_.propagated);
}

ErrorCode VDatabaseLocationDialog::setLocationOfFile() {
  if (table_->databaseFile) return DBChooseDatabaseFile(this, connection(), *table_);
  const std::string path = table_->GetFullPath();
  DBTableRecord copy = *table_;
  // The copy starts with the same path, so the chooser opens at least once. It opens again as long
  // as the user picks the present file, and only a cancel or another path ends the loop.
  while (copy.GetFullPath() == path) {
    const std::optional<std::string> chosen =
        ChooseFileToOpen({.owner = this,
                          .title = resourceText(textId::chooseNewLocation),
                          .fileName = path,
                          .filters = {{resourceText(textId::currentFile), fileNameOf(path)},
                                      {resourceText(textId::allFiles), "*.*"}}});
    if (!chosen) return QMSetError(error::userCancelled);
    copy.SetFullPath(*chosen);
  }
  return ChangePlace(this, connection(), *table_, copy, SharingQuestion::AboutLocations, request_.propagated);
}

// Takes the folder away: a database file "/data/shop.mdb" becomes "shop.mdb", and a table without
// one loses its location. It needs a selected table, which UpdateControls ensures by disabling the
// button otherwise.
ErrorCode VDatabaseLocationDialog::setSameAsReport() {
  DBTableRecord copy = *table_;
  if (copy.databaseFile)
    copy.databaseFile->path = fileNameOf(copy.databaseFile->path);
  else
    copy.location.clear();
  if (PlaceOf(copy) == PlaceOf(*table_)) return QMSetError(error::userCancelled);
  return ChangePlace(this, connection(), *table_, copy, SharingQuestion::AboutLocations, request_.propagated);
}

// A text is taken whole, when the user goes on to something else: half of a path may be another table's.
void VDatabaseLocationDialog::takeTypedLocation() {
  // An untouched text is not written back, and an emptied one is ignored, so the table keeps its
  // place.
  if (!setsLocation() || !table_ || text(kLocation) == location_ || text(kLocation).empty()) return;
  location_ = text(kLocation);
  DBTableRecord& table = *table_;
  if (table.databaseFile) {
    // Split against the table's present path, so this must be done before the record is changed.
    const TypedPlace typed = splitTyped(location_, kBeforeDatabaseFile, table.GetFullPath());
    // A new first part goes whole into fileName. The old location is cleared so that it does not
    // remain beside it.
    if (typed.first != table.GetFullPath()) {
      table.location.clear();
      table.fileName = typed.first;
    }
    if (typed.second) {
      // Counted while the table still has its old database file. The result is added to
      // request_.propagated, so an earlier true is kept.
      request_.propagated |= DBCountTablesWithDatabaseFile(connection(), table) > 1;
      DBReplaceSecondLocation(connection(), table.databaseFile->path, *typed.second);
    }
  } else if (ShowsDictionary(table)) {
    const TypedPlace typed = splitTyped(location_, kBeforeDictionary, table.fileName);
    table.fileName = typed.first;
    // Without a sign the dictionary stays as it was; the user has typed only the first part.
    if (typed.second) table.dictionaryFile = typed.second;
  } else {
    table.SetFullPath(location_);
    if (table.isServerTable) table.physicalName.clear();  // It was that of the table before.
  }
  changed_ = true;
}

// ---- The names of a cube's members

// Shows the tables without logging on: only what the user does may log on.
void VDatabaseLocationDialog::showAliasTables() {
  auto& list = control<CComboBox>(kAliasTables);
  list.ResetContent();
  std::string used;
  // The call both tells whether the report knows the cube and fills in the table in use. A known
  // cube with an empty name has aliases that are switched off: the box is enabled but not checked.
  hasAliasTables_ =
      table_ && DBIsCubeTable(*table_) && OLAPDatabase::GetAliasTableOfTable(database_, table_->name, used);
  setChecked(kUseAlias, !used.empty());
  if (used.empty()) return;
  std::vector<std::string> names;
  // The list is a convenience here, so its error is dropped. The table in use is added below if it
  // is absent, and can then be selected even without a session.
  if (table_->session != kNoSession) static_cast<void>(ListAliasTables(connection(), *table_, names));
  if (!std::ranges::count(names, used)) names.push_back(used);
  for (const std::string& name : names) list.AddString(name);
  list.SetCurSel(list.FindStringExact(-1, used));
}

// Unlike showAliasTables, this may log on, since the user asked for it. If the box is cleared, or
// the list fails or is empty, the name passed on is empty and aliases are switched off.
void VDatabaseLocationDialog::switchAliases() {
  std::vector<std::string> names;
  if (isChecked(kUseAlias)) QMReportUnlessCancelled(ListAliasTables(connection(), *table_, names), this);
  useAliasTable(names.empty() ? "" : names.front());
}

void VDatabaseLocationDialog::useAliasTable(const std::string& name) {
  std::string used;
  // Choosing the table already in use writes nothing and leaves both flags alone.
  if (OLAPDatabase::GetAliasTableOfTable(database_, table_->name, used) && name != used) {
    OLAPDatabase::SetAliasTableOfTable(database_, table_->name, name);
    changed_ = aliasTableChanged_ = true;
  }
  // Runs in either case, so the check box shows the stored state again, for instance when listing
  // the tables has failed.
  showAliasTables();
}

}  // namespace

ErrorCode DatabaseDialogs::EditTables(DBOpenedDatabase& database, DatabaseLocationRequest& request) {
  CWnd* owner = request.owner ? request.owner : GetMainWindow();
  if (!owner) return QMSetError(error::mainWindowNotFound);
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  // Taken before the dialog opens, to be compared with the places afterwards.
  const auto places = PlacesOf(database.Connection());
  DBTableList changes;
  // The list is filled twice. This first state is kept as the stored one, and the second filling
  // below supplies the current one.
  DBDefFillTableList(database, changes);
  changes.KeepCurrentAsStored();

  // Tables that have moved are told also when the dialog then fails.
  const QMErrorInfoPtr failure = QMMakeCurrentError(guarded([&]() -> ErrorCode {
    // IDOK means that something was changed, whichever button closed the dialog.
    const bool isConfirmed = VDatabaseLocationDialog(owner, database, request).DoModal() == IDOK;
    return isConfirmed ? 0 : QMSetError(error::userCancelled);
  }));
  // Compares the places themselves, so a change of alias table alone, or a table moved away and
  // back, does not count as a change.
  request.changed = request.operation == DatabaseLocationRequest::Operation::SetLocation &&
                    PlacesOf(database.Connection()) != places;
  if (request.locationChanges && request.changed) {
    DBDefFillTableList(database, changes);
    *request.locationChanges = std::move(changes);
  }
  return QMSetCurrentError(failure);
}

}  // namespace vr
