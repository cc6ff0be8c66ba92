#include "plugins/database/common/sql/log_on_dialog.h"

#include "database/drivers/sql_api.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "framework/dialogs/dialog.h"
#include "platform/system/file.h"
#include "platform/window/controls.h"
#include "platform/window/data_exchange.h"
#include "platform/window/file_dialog.h"
#include "platform/window/message_watch.h"
#include "platform/window/wait_cursor.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::sql {
namespace {

bool isPath(const std::string& server) {
  return server.find('/') != server.npos;
}

class LogOnDialog : public QMDialog {
 public:
  LogOnDialog(LogOn logOn, std::string reason)
      : QMDialog(kTemplate), logOn(std::move(logOn)), reason_(std::move(reason)) {}

  LogOn logOn;
  std::shared_ptr<Session> session;  // It is there after OK.
  bool wasShown = false;

 private:
  using enum logOnDialog::Id;

  void DoDataExchange(CDataExchange& exchange) override {
    DDX_Text(exchange, kServer, logOn.server);
    DDX_Text(exchange, kDatabase, logOn.database);
    DDX_Text(exchange, kUser, logOn.user);
    DDX_Text(exchange, kPassword, logOn.password);
  }

  bool OnInitDialog() override {
    wasShown = true;
    given_ = logOn;
    usualDatabase_ = databaseOf(logOn.server);
    if (logOn.database.empty()) logOn.database = usualDatabase_;
    for (const std::string& name : dataSourceNames()) control<CComboBox>(kServer).AddString(name);
    QMDialog::OnInitDialog();
    setText(kReason, reason_);
    if (isPath(logOn.server) && !fileExists(logOn.server))
      control(kBrowse).SetFocus();
    else if (logOn.server.empty() || logOn.user.empty())
      control(logOn.server.empty() ? kServer : kUser).SetFocus();
    else
      askForPassword();
    return false;  // The focus has been set.
  }
  // What is typed next takes the place of a wrong one.
  void askForPassword() {
    control(kPassword).SetFocus();
    control<CEdit>(kPassword).SetSel(0, -1);
  }

  intptr_t OnMessage(const Msg& message) override {
    switch (message.key()) {
      case command(kBrowse): browse(); return 0;
      case command(kServer, CBN_SELCHANGE):
      case command(kServer, CBN_EDITCHANGE): showDatabase(); return 0;
    }
    return QMDialog::OnMessage(message);
  }

  // The database that is shown follows the data source until the user names another one.
  void showDatabase() {
    const std::string before = std::exchange(usualDatabase_, databaseOf(text(kServer)));
    if (text(kDatabase) == before) setText(kDatabase, usualDatabase_);
  }
  std::string databaseOf(const std::string& server) const {
    try {
      return usualDatabase({.server = server, .connectText = connectTextFor(server)});
    } catch (const Failure&) {
      return {};  // The log-on will tell why.
    }
  }

  void browse() {
    CFileDialog files(/*open=*/true, "", "", OFN_FILEMUSTEXIST, sqliteFileFilter(), this);
    if (isPath(text(kServer))) files.initialFolder = folderOf(text(kServer));
    if (files.DoModal() != IDOK) return;
    setText(kServer, files.GetPathName());
    showDatabase();
    setText(kReason, "");  // It was told of the other file.
    control(IDOK).SetFocus();
  }

  // The connect text belongs to the server that it came with, also when another one was tried in between: it
  // says where the log-on leads, and would send the other's password there. Data sources are known by their
  // names in any letter case, files are not.
  std::string connectTextFor(const std::string& server) const {
    const bool isGiven = isPath(server) ? server == given_.server : equalInAnyCase(server, given_.server);
    return isGiven ? given_.connectText : "";
  }

  void OnOK() override {
    if (!UpdateData()) return;
    logOn.connectText = connectTextFor(logOn.server);
    // What the data source says anyway is not named, so that the log-on stays the one that was asked for.
    if (logOn.database == usualDatabase_ && given_.database != usualDatabase_) logOn.database.clear();
    try {
      for (const std::string* text : {&logOn.server, &logOn.database, &logOn.user, &logOn.password})
        if (text->size() >= kSQLLogOnTextSize) throw Failure(DriverCode::Failed, textId::sqlLogOnTextTooLong);
      const CWaitCursor waiting;
      session = std::make_shared<Session>(resolveDataSource(logOn));
      EndDialog(IDOK);
    } catch (const Failure& failure) {
      setText(kReason, failure.what());
      if (failure.code == DriverCode::IncorrectPassword) askForPassword();
    }
  }

  LogOn given_;                // with which the dialog opened
  std::string usualDatabase_;  // of the server that is shown
  std::string reason_;         // Why the log-on failed before that.
};

}  // namespace

std::shared_ptr<Session> logOnOrAsk(LogOn& logOn, const std::string& suggestedServer) {
  try {
    return std::make_shared<Session>(resolveDataSource(logOn));
  } catch (const Failure& failure) {
    const bool isIncomplete =
        logOn.server.empty() || (failure.code == DriverCode::IncorrectPassword && logOn.password.empty());
    LogOnDialog dialog(logOn, isIncomplete ? "" : failure.what());
    if (logOn.server.empty()) dialog.logOn.server = suggestedServer;
    const int result = dialog.DoModal();
    if (!dialog.wasShown) throw;
    if (result != IDOK) {
      MessageWatch::Note(failure.what());  // A read that fails for the same reason need not tell it again.
      throw Failure(DriverCode::UserCancelled, "");
    }
    logOn = dialog.logOn;
    return dialog.session;
  }
}

}  // namespace vr::sql
