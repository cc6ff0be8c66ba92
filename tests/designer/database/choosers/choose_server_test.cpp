#include "database/access/access_fixture.h"
#include "database/access/registry/server_choice.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

constexpr uint16_t kLogOnServer = 16641, kTypes = 4060, kDatabaseFile = 4072;

auto isEnabled(uint16_t id, bool on) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(id)->IsWindowEnabled() == on;
  };
}

}  // namespace

TEST_CASE_FIXTURE(DriverTest, "The user picks a server type, or asks for a database file") {
  const std::vector<DBServerChoice> servers = {{"ODBC - Shop", "a"}, {"ODBC - Stock", "b"}, {"Mail", "c"}};
  GetDatabaseOptions().ServerType = "ODBC - Stock";
  struct {
    DialogScript script;
    bool mayWantFile, wantsFile;
    size_t chosen;
  } cases[] = {
      {DialogScript(kLogOnServer).step("look", looksRight()).press(IDOK), false, false, 1},
      {DialogScript(kLogOnServer).expect(isEnabled(kDatabaseFile, false)).doubleClick(kTypes, "Mail"), false,
       false, 2},
      {DialogScript(kLogOnServer).select(kTypes, 0).press(IDOK), true, false, 0},
      {DialogScript(kLogOnServer).press(kDatabaseFile), true, true, 0},
  };
  for (const auto& c : cases) {
    DialogScript(c.script).queue();
    size_t chosen = 0;
    bool wantsFile = c.mayWantFile;
    CHECK(GetDatabaseDialogs().ChooseServer(nullptr, servers, chosen, wantsFile) == 0);
    CHECK(wantsFile == c.wantsFile);
    CHECK(chosen == c.chosen);
  }
}

TEST_CASE_FIXTURE(DriverTest, "The types of the installed drivers are offered") {
  const DBServerChoiceOptions onlyThePuppet = {.excludedDrivers = {"xqsodbc.dll"}};
  DBServerChoice chosen;
  bool switchWanted = true;
  {
    ServerPuppet server;
    DialogScript(kLogOnServer).press(IDOK).queue();
    CHECK(DBLogOnServerChoice(nullptr, onlyThePuppet, chosen, switchWanted) == 0);
    CHECK(chosen == DBServerChoice{"Test Server", ServerPuppet::kName});
    CHECK(!switchWanted);
  }
  DialogScript(kLogOnServer).expect(isEnabled(IDOK, false)).press(IDCANCEL).queue();
  CHECK(DBLogOnServerChoice(nullptr, onlyThePuppet, chosen, switchWanted) == error::userCancelled);
}
