/*
 * Shows the open server sessions and the tables of the selected one, and hands each table that the
 * user adds to a VAddTableController. RunChooseSQLTableDialog gives the dialog to
 * DBChooseServerTable, which works it through the DBServerTableChooser overrides: sessions come in
 * by SetSessions, FillTableList reads the tables, and Run shows the window. The row in server_
 * selects the session, and tables_ belongs to the handle in listed_, so both must change together.
 * A change of session, a new logon or a lost server all lead back to showTables.
 */
#include "designer/database/choosers/server_tables.h"

#include <algorithm>

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/opened_list.h"
#include "database/access/registry/server_choice.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/database/choosers/table_names.h"
#include "designer/database/location/server_lines.h"
#include "designer/fields/add_tables.h"
#include "dialogs/sql-servers.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog_items.h"
#include "text_ids.h"

namespace vr {
namespace {

class VChooseSQLTableDialog : public DialogWithHelp, public DBServerTableChooser {
 public:
  VChooseSQLTableDialog(CWnd* parent, VAddTableController& sink)
      : DialogWithHelp(parent, kTemplate), sink_(sink) {}

  bool WantsSwitch() const override { return sink_.GetRepeat(); }
  void SetSessions(std::vector<DBSessionChoice>) override;
  ErrorCode FillTableList(size_t& count) override;
  // Row 0 exists only after FillTableList has succeeded; before that addTable finds no row and
  // adds nothing.
  void TakeOnlyTable() override { addTable(0); }
  ErrorCode Run(CWnd* owner, bool& switchWanted) override;

 private:
  using enum serverTablesDialog::Id;

  void SetupDialog() override;
  bool TransferData(bool save) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;

  bool addTable(size_t row);
  void showServers();
  void showTables();
  void logOn();
  void listSessions();
  void askForFile();

  VAddTableController& sink_;
  bool wantsFile_ = false;
  std::vector<DBSessionChoice> sessions_;
  size_t server_ = 0;  // the row of the selected session
  std::vector<SQLTableName> tables_;
  // With kNoSession here, the next FillTableList for an open session reads the server again.
  DBSessionHandle listed_ = kNoSession;  // whose tables they are
  TDialogListBox serverList_{this, kServers}, tableList_{this, kTables};
};

// ---- The sessions and their tables

// A session that the user has just opened becomes the selected one.
void VChooseSQLTableDialog::SetSessions(std::vector<DBSessionChoice> sessions) {
  // Finds the first session whose handle was not in the old list. With old handles 5 and 7 and new
  // ones 5, 9, 7, the second row is selected.
  const auto added = std::ranges::find_if(sessions, [&](const DBSessionChoice& session) {
    return !std::ranges::count(sessions_, session.session, &DBSessionChoice::session);
  });
  // On the first call the old list is empty and every session would count as new, so the selection
  // stays where it is.
  if (!sessions_.empty() && added != sessions.end()) server_ = size_t(added - sessions.begin());
  sessions_ = std::move(sessions);
  // The list may have become shorter. Row 0 is also kept for an empty list, so users of server_
  // compare it with the size first.
  if (server_ >= sessions_.size()) server_ = 0;
}

ErrorCode VChooseSQLTableDialog::FillTableList(size_t& count) {
  count = 0;
  const DBSessionHandle handle = server_ < sessions_.size() ? sessions_[server_].session : kNoSession;
  if (handle == kNoSession) return QMSetError(error::serverNotOpened);
  // The tables of the same session are not read twice. FillTableList can therefore run before the
  // window opens and again from showTables at little cost.
  if (handle != listed_) {
    tables_.clear();
    // Reset before the read, so that a failure does not leave the old handle standing for a list
    // that is no longer there.
    listed_ = kNoSession;
    const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
    if (!session) return QMSetError(error::serverNotOpened);
    if (auto e = ListServerTables(*session, tables_)) {
      // The error is kept across the release and set again afterwards, so the caller learns why
      // the listing failed, whatever the release does to the current error.
      const QMErrorInfoPtr reason = QMGetCurrentError();
      // A session that cannot list its tables is given up, unless the user merely cancelled or
      // something still uses it.
      const bool isUseless = e != error::userCancelled && !DBIsSessionUsed(handle);
      if (isUseless) static_cast<void>(DBRegistry().ReleaseSession(handle));
      return QMSetCurrentError(reason);
    }
    listed_ = handle;
  }
  count = tables_.size();
  return 0;
}

bool VChooseSQLTableDialog::addTable(size_t row) {
  return row < tables_.size() && sink_.OpenTable(tables_[row].location, tables_[row].kind, listed_);
}

// ---- The dialog

ErrorCode VChooseSQLTableDialog::Run(CWnd*, bool& switchWanted) {
  const bool isConfirmed = DoModal() == IDOK;
  if (!isConfirmed) return QMSetError(error::userCancelled);
  switchWanted = wantsFile_;
  return 0;
}

void VChooseSQLTableDialog::SetupDialog() {
  DialogWithHelp::SetupDialog();
  sink_.OnDialogOpened(*this);
  // For a single table the buttons keep the texts of the template. Otherwise they become Add and
  // Done, since the dialog stays open.
  if (sink_.GetSingleAdd()) return;
  setText(IDOK, resourceText(textId::addButton));
  setText(IDCANCEL, resourceText(textId::doneButton));
}

bool VChooseSQLTableDialog::TransferData(bool save) {
  if (!save) showServers();
  return true;
}

void VChooseSQLTableDialog::UpdateControls() {
  enable(IDOK, tableList_.GetCurSel() >= 0 && sink_.CanAdd());
  enable(kDatabaseFile, sink_.GetRepeat());
}

// The dialog stays open for the next table.
void VChooseSQLTableDialog::OnOK() {
  // Without a selection, -1 becomes the largest size_t, which addTable refuses as out of range. If
  // the table is not added, the selection stays.
  if (!addTable(size_t(tableList_.GetCurSel()))) return;
  tableList_.SetCurSel(-1);
  if (sink_.GetSingleAdd() || !sink_.CanAdd()) EndDialog(IDOK);
}

intptr_t VChooseSQLTableDialog::OnMessage(const Msg& m) {
  if (m.id == WM_DESTROY) sink_.OnDialogClosing();
  switch (m.key()) {
    case command(kServers, LBN_SELCHANGE):
      server_ = size_t(serverList_.GetCurSel());
      showTables();
      return 0;
    case command(kTables, LBN_DBLCLK): OnOK(); return 0;
    case command(kLogOn): logOn(); return 0;
    case command(kDatabaseFile): askForFile(); return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

void VChooseSQLTableDialog::showServers() {
  serverList_.ResetContent();
  for (const DBSessionChoice& session : sessions_) serverList_.AddString(session.text);
  serverList_.SetCurSel(int(server_));
  showTables();
}

void VChooseSQLTableDialog::showTables() {
  tableList_.ResetContent();
  // Holding the session here keeps it alive while FillTableList may release it from the registry;
  // its handle is still needed after that.
  const std::shared_ptr<DBSession> session =
      server_ < sessions_.size() ? DBRegistry().LookupSession(sessions_[server_].session) : nullptr;
  ShowServerLines(*this, session ? &session->logOn : nullptr);
  if (!session) return;
  size_t count = 0;
  if (auto e = FillTableList(count)) {
    QMReportUnlessCancelled(e, this);
    // A server that has gone makes room for the others. One that is in use stays, without tables.
    if (!DBRegistry().LookupSession(session->handle)) listSessions();
    return;
  }
  for (const SQLTableName& table : tables_) tableList_.AddString(table.location);
  tableList_.SetCurSel(0);
}

void VChooseSQLTableDialog::logOn() {
  // Goes in as whether a switch to a database file may be offered, and comes back as whether the
  // user wants it.
  bool wantsFile = sink_.GetRepeat();
  if (auto e = DBLogOnInteractive(wantsFile)) {
    QMReportUnlessCancelled(e, this);
    return;
  }
  if (wantsFile) return askForFile();
  listSessions();
}

// Also called from showTables when a session has gone, and leads back there through showServers,
// now with the sessions that remain.
void VChooseSQLTableDialog::listSessions() {
  bool switchWanted = false;
  if (DBHasOpenSessions())
    static_cast<void>(DBFillSessionChoices(*this, switchWanted));
  else
    SetSessions({});
  showServers();
}

void VChooseSQLTableDialog::askForFile() {
  // The dialog must end with IDOK: Run turns any other result into a cancellation and would not
  // pass the wish on.
  wantsFile_ = true;
  EndDialog(IDOK);
}

}  // namespace

ErrorCode RunChooseSQLTableDialog(CWnd* parent, VAddTableController& tables, bool& goOn) {
  VChooseSQLTableDialog dialog(parent, tables);
  goOn = false;
  return DBChooseServerTable(parent, dialog, goOn);
}

}  // namespace vr
