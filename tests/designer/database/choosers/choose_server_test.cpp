/*
 * Runs the dialog in which the user picks a type of database server, first with a fixed list of
 * servers and then with what the installed drivers offer. Each script is queued before the call
 * that opens the dialog, and the results come back through reference arguments.
 */
#include "database/access/access_fixture.h"
#include "database/access/registry/server_choice.h"
#include "dialogs/sql-servers.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

auto isEnabled(uint16_t id, bool on) {
  // Captures by value, because the check runs later, when the dialog plays its script.
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(id)->IsWindowEnabled() == on;
  };
}

}  // namespace

TEST_CASE_FIXTURE(DriverTest, "The user picks a server type, or asks for a database file") {
  using enum logOnServerDialog::Id;
  const std::vector<DBServerChoice> servers = {{"ODBC - Shop", "a"}, {"ODBC - Stock", "b"}, {"Mail", "c"}};
  GetDatabaseOptions().ServerType = "ODBC - Stock";
  // With nothing selected by the script, OK gives index 1, the server named in the ServerType
  // option, although chosen starts at 0.
  struct {
    DialogScript script;
    bool mayWantFile, wantsFile;
    size_t chosen;
  } cases[] = {
      {DialogScript(kTemplate).step("look", looksRight()).press(IDOK), false, false, 1},
      {DialogScript(kTemplate).expect(isEnabled(kDatabaseFile, false)).doubleClick(kTypes, "Mail"), false,
       false, 2},
      {DialogScript(kTemplate).select(kTypes, 0).press(IDOK), true, false, 0},
      {DialogScript(kTemplate).press(kDatabaseFile), true, true, 0},
  };
  for (const auto& c : cases) {
    DialogScript(c.script).queue();
    size_t chosen = 0;
    // Works in both directions: it goes in as whether a file may be asked for, which enables the
    // button, and comes out as whether the user did so.
    bool wantsFile = c.mayWantFile;
    CHECK(GetDatabaseDialogs().ChooseServer(nullptr, servers, chosen, wantsFile) == 0);
    CHECK(wantsFile == c.wantsFile);
    CHECK(chosen == c.chosen);
  }
}

TEST_CASE_FIXTURE(DriverTest, "The types of the installed drivers are offered") {
  // Leaves out a driver that may be installed on the machine, so that the puppet is the sole type
  // on offer.
  const DBServerChoiceOptions onlyThePuppet = {.excludedDrivers = {"xqsodbc.dll"}};
  DBServerChoice chosen;
  bool switchWanted = true;
  {
    ServerPuppet server;
    DialogScript(logOnServerDialog::kTemplate).press(IDOK).queue();
    CHECK(DBLogOnServerChoice(nullptr, onlyThePuppet, chosen, switchWanted) == 0);
    CHECK(chosen == DBServerChoice{"Test Server", ServerPuppet::kName});
    CHECK(!switchWanted);
  }
  // The puppet is gone with its block. The list is now empty, OK is disabled, and the user can
  // just cancel.
  DialogScript(logOnServerDialog::kTemplate).expect(isEnabled(IDOK, false)).press(IDCANCEL).queue();
  CHECK(DBLogOnServerChoice(nullptr, onlyThePuppet, chosen, switchWanted) == error::userCancelled);
}
