// The uses of the explorer's dialog.
#include "designer/database/explorer/window/run_explorer.h"

#include "database/access/database_dialogs.h"
#include "database/access/file_location.h"
#include "database/access/open_database.h"
#include "database/access/registry/driver_registry.h"
#include "designer/database/choosers/dictionaries.h"
#include "designer/database/explorer/window/explorer_dialog.h"
#include "framework/controls/main_window.h"

namespace vr {

ErrorCode RunDataExplorer(CWnd* owner, DataExplorerChoice& choice) {
  VDataExplorerDialog explorer(owner ? owner : GetMainWindow(), {.chooseOnly = true});
  explorer.DoModal();
  // The choice is copied while the dialog, which holds the session, still exists. How the dialog
  // was closed does not matter: the kind Root means that nothing was chosen.
  choice = explorer.GetSession().GetChoice();
  return choice.kind == ExplorerNodeKind::Root ? QMSetError(error::userCancelled) : ErrorCode{};
}

ErrorCode DatabaseDialogs::ExploreLogOns(bool& shown) {
  // A busy explorer is no error here; the caller learns from `shown` that no dialog came up.
  shown = !DataExplorerScope::IsTaken();
  if (shown)  // `chooseOnly` has the explorer offer cubes too.
    VDataExplorerDialog(GetMainWindow(), {.chooseOnly = true, .mode = DataExplorerTask::Mode::LogOn})
        .DoModal();
  return 0;
}

ErrorCode RunDataExplorerForReport(CWnd* owner, DBOpenedDatabase& database, DataExplorerListener* listener) {
  // Tested before the dialog is made, because its constructor makes a scope of its own.
  if (DataExplorerScope::IsTaken()) return QMSetError(error::userCancelled);
  VDataExplorerDialog(owner ? owner : GetMainWindow(), {.database = &database, .listener = listener})
      .DoModal();
  return 0;
}

ErrorCode DatabaseDialogs::ExploreForReport(DBOpenedDatabase& database) {
  return RunDataExplorerForReport(nullptr, database);
}

ErrorCode DatabaseDialogs::ExploreDatabases(CWnd* owner, DBLogOnInfo& opened, bool& done) {
  // Set before the outcome is known, so it is true after cancelling or a failure as well.
  done = true;
  DataExplorerChoice choice;
  if (auto e = RunDataExplorer(owner, choice)) return e;
  // Without a session the choice is a file, opened by its path. Otherwise the table is opened by
  // name in the chosen session, which must still be registered; if it is not, the answer is
  // error::serverNotOpened.
  if (choice.session == kNoSession) return DBOpenDatabasePath(choice.directory, {}, opened);
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(choice.session);
  if (!session) return QMSetError(error::serverNotOpened);
  return DBOpenServerByName(session, {.location = choice.tableName, .kind = choice.tableKind}, opened);
}

// The explorer names the file, and the file dialog where it lies now.
ErrorCode DatabaseDialogs::ChooseDocumentLocation(CWnd* owner, std::string& path) {
  DataExplorerChoice choice;
  if (auto e = RunDataExplorer(owner, choice)) return e;
  if (choice.kind != ExplorerNodeKind::DatabaseFile) return QMSetError(error::notImplemented);
  // Choosing the file that is already stored succeeds at once, without a second dialog and with
  // `path` as it was.
  if (sameStoredPath(choice.directory, path)) return 0;
  // The file dialog works on a copy, so `path` changes only when it succeeds.
  std::string chosen = choice.directory;
  if (auto e = ChooseDictionaryNewLocation(owner ? owner : GetMainWindow(), chosen)) return e;
  path = chosen;
  return 0;
}

}  // namespace vr
