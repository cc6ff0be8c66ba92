// "Choose SQL Table", which takes the explorer's place while that serves another window.
#include <set>

#include "database/access/database_dialogs.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/opened_list.h"
#include "designer/database/explorer/session.h"
#include "designer/fields/add_tables.h"
#include "dialogs/database-location.h"
#include "dialogs/sql-log-on.h"
#include "dialogs/sql-servers.h"
#include "framework/options/options_store.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "plugins/database/common/sql/log_on_dialog.h"
#include "support/dialog_look.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"
#include "support/stage.h"

namespace vr {
namespace {

constexpr uint16_t kServerBox = 101, kUserBox = 104, kPasswordBox = 105;

// The count is captured by value because the script calls the predicate later, when hasServers has
// returned. The cast is unchecked, so it fits only a dialog whose kServers is a list box.
auto hasServers(int count) {
  return [=](CDialog& dialog) {
    return static_cast<CListBox&>(*dialog.GetDlgItem(serverTablesDialog::kServers)).GetCount() == count;
  };
}

// Logs off again, and never sees the explorer.
struct Servers : DatabaseDialogs {
  Servers() : before(SetDatabaseDialogs(this)) {}
  // The body runs before the members are destroyed, so sessions are released while shop and stock
  // still exist. Checking the script failures here covers each test that uses the fixture.
  ~Servers() {
    SetDatabaseDialogs(before);
    CHECK(DBReleaseThreadSessions({.kept = true, .used = true}) == 0);
    CHECK(DialogScript::failures() == "");
  }
  // Success together with shown = false reports that no explorer appeared, which sends the callers
  // on to the dialog with the servers.
  ErrorCode ExploreLogOns(bool& shown) override {
    shown = false;
    return 0;
  }
  // The user counts only for Postgres; for SQLite it is ignored. The order of the calls matters to
  // tests that pick a server by its row: the first log-on is row 0.
  DBSessionHandle logOn(const SampleDatabase& sample, std::string user = kPostgresUser) {
    DBClientLogOn client = {.driverName = "xqsodbc", .logOn = {{.serverName = sample.server()}}};
    if (!sample.isSqlite()) {
      client.logOn.userId = user;
      client.logOn.password = kPostgresPassword;
    }
    DBSessionHandle session = kNoSession;
    REQUIRE(DBLogOnServerByName(client, session) == 0);
    return session;
  }

  const SampleDatabase shop{
      BackEnd::Sqlite,
      "CREATE TABLE goods(id int); CREATE TABLE Goods2(id int); CREATE VIEW cheap AS SELECT id FROM goods"},
      stock{BackEnd::Postgres, "CREATE TABLE parts(id int)"};
  const DataExplorerScope explorerOfAnotherWindow{DataExplorerTask{}};
  DatabaseDialogs* const before;
};

// The tables that the user adds to a new report in the next dialog.
std::string addedTables(TableAdding adding = {.single = true}) {
  // A fresh report for each call keeps tables of earlier calls out of the result. An empty result
  // means that nothing was added, and the return value of AddFromServers has to agree with that.
  LinkedTables report;
  VAddTableController tables(&report.definition);
  const bool isAdded = tables.AddFromServers(nullptr, adding);
  std::string added;
  for (const auto& table : report.database.Connection().Tables())
    addWord(added, table->location + "@" + table->logOn->serverName);
  CHECK(isAdded == !added.empty());
  return added;
}

}  // namespace

TEST_CASE_FIXTURE(Servers, "A table is chosen on one of the servers") {
  using enum serverTablesDialog::Id;
  logOn(shop);
  logOn(stock);
  const std::string lines = "Server Type:|ODBC - " + stock.server() + "|Server Name:|" + stock.server() +
                            "|Database:||User ID:|" + kPostgresUser + "|";
  // Compares all the texts at once with its own CHECK, so that a mismatch prints both strings, and
  // then returns true to let the script go on.
  const auto tellsOfStock = [=](CDialog& dialog) {
    std::string texts;
    // Relies on consecutive ids from kServerTypeLabel to kUser, with each label directly before
    // its value. The database is empty for this server, hence the two bars after its label.
    for (uint16_t id = kServerTypeLabel; id <= kUser; ++id)
      texts += dialog.GetDlgItem(id)->GetWindowText() + "|";
    CHECK(texts == lines);
    return true;
  };
  DialogScript(kTemplate)
      .step("look", looksRight())
      .select(kServers, 1)
      .expect(tellsOfStock)
      .doubleClick(kTables, "public.parts")
      .queue();
  CHECK(addedTables() == "public.parts@" + stock.server());

  // The button leads to the file dialog, and cancelling that leaves the report without a table
  // even though repeat is set.
  DialogScript(kTemplate).press(kDatabaseFile).queue();
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  CHECK(addedTables({.single = true, .repeat = true}) == "");
  DialogScript(kTemplate).press(IDCANCEL).queue();
  CHECK(addedTables() == "");
}

TEST_CASE_FIXTURE(Servers, "A procedure that is called like a table is one when it is selected") {
  stock.execute("CREATE FUNCTION parts() RETURNS SETOF parts LANGUAGE sql AS 'SELECT * FROM parts'");
  logOn(stock);
  // A reference to the shared option itself, so the last line of the test has to put the old value
  // back for the tests that follow.
  bool& listsProcedures = GetDatabaseOptions().IncludeStoredProcedure;
  const bool before = std::exchange(listsProcedures, true);
  LinkedTables report;
  VAddTableController tables(&report.definition);
  // Both rows are called alike, so they are picked by number instead of text. The second one would
  // get an alias that is taken already, which is why a dialog asks for another.
  DialogScript(serverTablesDialog::kTemplate)
      .select(serverTablesDialog::kTables, 0)
      .press(IDOK)
      .select(serverTablesDialog::kTables, 1)
      .press(IDOK)
      .press(IDCANCEL)
      .queue();
  DialogScript(aliasNameDialog::kTemplate).setText(aliasNameDialog::kAlias, "second").press(IDOK).queue();
  CHECK(tables.AddFromServers(nullptr, {}));
  // Two kinds at the same location prove that the procedure was not added as a second copy of the
  // table.
  std::set<TableKind> kinds;
  for (const auto& table : report.database.Connection().Tables()) {
    CHECK(table->location == "public.parts");
    kinds.insert(table->kind);
  }
  CHECK(kinds.size() == 2);
  listsProcedures = before;
}

TEST_CASE_FIXTURE(Servers, "Whoever is not logged on does so first, and the only table is taken at once") {
  DialogScript(logOnServerDialog::kTemplate)
      .select(logOnServerDialog::kTypes, "ODBC - " + stock.server())
      .press(IDOK)
      .queue();
  // A wrong password leaves the dialog open with its user, so only the password is typed again. No
  // script for the table dialog is queued, because it is not expected to open.
  DialogScript(logOnDialog::kTemplate)
      .setText(kUserBox, kPostgresUser)
      .setText(kPasswordBox, "wrong")
      .press(IDOK)
      .setText(kPasswordBox, kPostgresPassword)
      .press(IDOK)
      .queue();
  DialogScript::answer("server succeeded.", IDOK);
  CHECK(addedTables() == "public.parts@" + stock.server());
}

TEST_CASE_FIXTURE(Servers,
                  "Another log-on within the dialog shows its server, and a failed one changes nothing") {
  using enum serverTablesDialog::Id;
  logOn(stock);
  // The first press is answered by a cancelled dialog, and the list stays at one server. After the
  // second, goods can be picked without selecting a server, so the new one must have become the
  // current one.
  DialogScript(kTemplate)
      .press(kLogOn)
      .expect(hasServers(1))
      .press(kLogOn)
      .select(kTables, "goods")
      .press(IDOK)
      .queue();
  DialogScript(logOnServerDialog::kTemplate).press(IDCANCEL).queue();
  DialogScript(logOnServerDialog::kTemplate)
      .select(logOnServerDialog::kTypes, "ODBC - " + stock.server())
      .press(IDOK)
      .queue();
  // The type of stock was chosen, but the server name is overwritten with that of shop, which
  // makes this a second server rather than the same one again.
  DialogScript(logOnDialog::kTemplate).setText(kServerBox, shop.server()).press(IDOK).queue();
  DialogScript::answer("server succeeded.", IDOK);
  CHECK(addedTables() == "goods@" + shop.server());
}

TEST_CASE_FIXTURE(Servers, "Tables are added to a report until the user is done") {
  using enum serverTablesDialog::Id;
  LinkedTables report;
  VAddTableController tables(&report.definition);
  logOn(shop);
  const auto waitsForTheNext = [](CDialog& dialog) {
    return !dialog.GetDlgItem(IDOK)->IsWindowEnabled() && dialog.GetDlgItem(IDOK)->GetWindowText() == "Add" &&
           dialog.GetDlgItem(IDCANCEL)->GetWindowText() == "Done";
  };
  DialogScript(kTemplate)
      .select(kTables, "goods")
      .press(IDOK)
      .expect(waitsForTheNext)
      .step("look", looksRight("serverTablesDialog-adding"))
      .select(kTables, "cheap")
      .press(IDOK)
      .press(IDCANCEL)
      .queue();
  CHECK(tables.AddFromServers(nullptr, {}));
  CHECK(report.definition.GetTableCount() == 2);

  // The same controller is used again. With single set, the double-click adds the table and ends
  // the dialog, so no Cancel is scripted.
  DialogScript(kTemplate).doubleClick(kTables, "Goods2").queue();
  CHECK(tables.AddFromServers(nullptr, {.single = true}));
  CHECK(report.definition.GetTableCount() == 3);
}

TEST_CASE_FIXTURE(Servers, "A server that has gone is told of, and leaves the list") {
  logOn(shop);
  stock.execute("CREATE USER leaving PASSWORD '" + std::string(kPostgresPassword) + "'");
  logOn(stock, "leaving");
  // The login is revoked before the connections are cut, so that a new attempt to connect is
  // refused too. Selecting the row then brings the two messages and drops the server from the
  // list.
  DialogScript(serverTablesDialog::kTemplate)
      .step("the server goes",
            [&](CDialog&) {
              stock.execute("ALTER USER leaving NOLOGIN");
              stock.postgres().killConnections();
              return true;
            })
      .select(serverTablesDialog::kServers, 1)
      .expect(hasServers(1))
      .select(serverTablesDialog::kTables, "goods")
      .press(IDOK)
      .queue();
  DialogScript::answer("Server has not yet been opened.", IDOK);
  DialogScript::answer("is not permitted to log in", IDOK);
  CHECK(addedTables() == "goods@" + shop.server());
}

}  // namespace vr
