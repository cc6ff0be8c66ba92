/*
 * Lets the user pick a database on an OLAP server that is already logged on, and gives it back as
 * application and database joined by a point. The lists depend on each other from the top down:
 * the server decides the applications, and server and application together decide the databases. A
 * change in one therefore refills those below it. The dialog writes the chosen server through a
 * reference to the caller's session, and askForOlapDatabase hands it a copy so that cancelling has
 * no effect outside.
 */
#include "designer/olap/expert/log_on_dialog.h"

#include <algorithm>

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/opened_list.h"
#include "database/access/registry/server_choice.h"
#include "database/drivers/olap_driver.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/fields/add_tables.h"
#include "dialogs/olap-cube.h"
#include "framework/base/text.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// No server has a log-on of its own for this: users log on to it as to any other.
ErrorCode OLAPServerLogOnStep(DBSessionHandle&) {
  return QMSetError(error::notSupported);
}

class VOLAPLogOnDialog : public DialogWithHelp {
 public:
  VOLAPLogOnDialog(CWnd* parent, DBSessionHandle& session)
      : DialogWithHelp(parent, kTemplate), session_(session) {}
  const std::string& GetLocation() const { return location_; }

 private:
  using enum cubeLogOnDialog::Id;

  void SetupDialog() override;
  // OK needs a selected database, so it is disabled while the list is empty, for instance after a
  // failure.
  void UpdateControls() override { enable(IDOK, selectedRow(kDatabases) >= 0); }
  intptr_t OnMessage(const Msg&) override;
  bool CanClose() override;

  void showServers();
  ErrorCode showServer();
  ErrorCode showDatabases();
  void report(ErrorCode);

  DBSessionHandle& session_;
  std::vector<DBSessionHandle> sessions_;  // of each row in the list of servers
  std::string location_;
};

void VOLAPLogOnDialog::SetupDialog() {
  DialogWithHelp::SetupDialog();
  showServers();
  // Needs the list of servers first. If the given session can't be shown, the user sees the error
  // and the dialog ends as cancelled, since there would be nothing to choose from.
  const ErrorCode failure = showServer();
  report(failure);
  if (failure) EndDialog(IDCANCEL);
}

void VOLAPLogOnDialog::report(ErrorCode failure) {
  QMReportUnlessCancelled(failure, this);
}

void VOLAPLogOnDialog::showServers() {
  auto& servers = control<CComboBox>(kServers);
  servers.ResetContent();
  sessions_.clear();
  for (const DBSessionEntry& entry : DBRegistry().ListSessions()) {
    const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(entry.handle);
    // Sessions that have ended meanwhile and those of drivers without OLAP are left out.
    if (!session || !dynamic_cast<OlapDriver*>(session->driver.get())) continue;
    // Row numbers index this list when the user picks a server, so both must be filled together
    // and in the same order.
    sessions_.push_back(entry.handle);
    servers.AddString(DBSessionChoiceText(entry.logOn));
  }
  // A session that is not listed gives the number of rows, such as 3 for rows 0 to 2, and then no
  // server is selected.
  servers.SetCurSel(int(std::ranges::find(sessions_, session_) - sessions_.begin()));
}

ErrorCode VOLAPLogOnDialog::showServer() {
  auto& applications = control<CComboBox>(kApplications);
  applications.ResetContent();
  // Both lists are emptied before the first step that can fail, so no names of the former server
  // remain beside the new one.
  control<CListBox>(kDatabases).ResetContent();
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(session_);
  auto* driver = session ? dynamic_cast<OlapDriver*>(session->driver.get()) : nullptr;
  if (!driver) return QMSetError(error::serverNotOpened);
  setText(kUser, session->logOn.userId);
  OlapDriver::NamePairs offered;
  if (auto e = driver->SQLGetAppDb(session->connection, offered)) return e;
  // The driver gives pairs, so an application comes once for each of its databases. Sales with
  // Basic and Sales with Demo make one row.
  for (const auto& [application, database] : offered)
    if (applications.FindStringExact(-1, application) < 0) applications.AddString(application);
  // Selects the application of the log-on. A search without success gives -1, which becomes 0, the
  // first row. This must precede showDatabases, which reads the application from the control.
  applications.SetCurSel(std::max(applications.FindStringExact(-1, session->logOn.serverType), 0));
  return showDatabases();
}

ErrorCode VOLAPLogOnDialog::showDatabases() {
  const CWaitCursor wait;
  auto& databases = control<CListBox>(kDatabases);
  databases.ResetContent();
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(session_);
  if (!session) return QMSetError(error::serverNotOpened);
  // A copy, so that looking through applications doesn't change the server type of the open
  // session.
  SQLServerLogOnBlock logOn = session->state;
  // A server groups its databases by application, which the driver takes from the log-on's server type.
  putDriverText(logOn.serverType, sizeof logOn.serverType, text(kApplications));
  std::vector<SQLTableName> tables;
  if (auto e = session->driver->SQLFetchTableNameListWithDescriptions(session->connection, logOn, tables))
    return e;
  for (const SQLTableName& table : tables) databases.AddString(table.location);
  // Selects the database that the log-on names, or else the first.
  const std::string& current = session->logOn.database;
  const size_t point = current.find('.');
  // For the log-on database Sales.Basic the row Basic is sought. Without a point there is no
  // search, and the first row is selected as it is after a search that fails.
  const int found = point == current.npos ? -1 : databases.FindStringExact(-1, current.substr(point + 1));
  databases.SetCurSel(std::max(found, 0));
  return 0;
}

intptr_t VOLAPLogOnDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kServers, CBN_SELCHANGE):
      // Changes the caller's variable at once, before it is known whether the server can be shown.
      session_ = sessions_[size_t(selectedRow(kServers))];
      report(showServer());
      break;
    case command(kApplications, CBN_SELCHANGE): report(showDatabases()); break;
    case command(kDatabases, LBN_DBLCLK): OnOK(); return 0;
    case command(kLogOn):
      if (!OLAPServerLogOnStep(session_)) {
        showServers();
        report(showServer());
      }
      return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

// A server may list its databases with their application.
bool VOLAPLogOnDialog::CanClose() {
  const int row = selectedRow(kDatabases);
  // The dialog stays open until a database is selected.
  if (row < 0) return false;
  const std::string prefix = text(kApplications) + ".";
  location_ = control<CListBox>(kDatabases).GetText(row);
  // The comparison ignores case and includes the point. With the application Sales, the row Basic
  // becomes Sales.Basic and sales.Basic stays as it is, while Sales2 becomes Sales.Sales2, because
  // sharing the first letters is not enough.
  if (!lowerText(location_).starts_with(lowerText(prefix))) location_.insert(0, prefix);
  return true;
}

}  // namespace

std::string askForOlapDatabase(CWnd* parent, DBSessionHandle& session) {
  // The dialog works on this copy, and the caller's session is replaced only after OK. An empty
  // result means that the user cancelled.
  DBSessionHandle chosen = session;
  VOLAPLogOnDialog dialog(parent, chosen);
  if (dialog.DoModal() != IDOK) return {};
  session = chosen;
  return dialog.GetLocation();
}

ErrorCode RunOLAPLogOnDialog(CWnd* parent, VAddTableController& tables, bool& goOn) {
  goOn = false;
  DBSessionHandle session = kNoSession;
  if (auto e = OLAPServerLogOnStep(session)) return e;
  const std::string location = askForOlapDatabase(parent, session);
  if (location.empty()) return QMSetError(error::userCancelled);
  tables.OpenTable(location, TableKind::Recurring, session);
  return 0;
}

}  // namespace vr
