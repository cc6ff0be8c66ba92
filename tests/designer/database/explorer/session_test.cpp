// The explorer over real data sources, without a window.
#include "designer/database/explorer/session.h"

#include <filesystem>
#include <iostream>

#include "automation/needs/designer.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/opened_list.h"
#include "database/definition/handle_services.h"
#include "designer/database/explorer/kept_sources.h"
#include "dialogs/database-location.h"
#include "dialogs/sql-log-on.h"
#include "framework/app/module_app.h"
#include "framework/options/options_store.h"
#include "platform/system/program.h"
#include "platform/system/registry.h"
#include "platform/window/file_dialog.h"
#include "platform/window/list_view.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/dictionary_maker.h"
#include "support/sample_database.h"
#include "support/sqlite_rows.h"
#include "support/star.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

constexpr char kSources[] = "Software\\ODBC\\ODBC.INI";
// The one capital in "Customers" shows how names are sorted: it stands between "big" and "orders",
// where a comparison by bytes would put it first.
constexpr char kTables[] =
    "CREATE TABLE orders(id integer, amount numeric); CREATE TABLE Customers(id integer, name text);"
    "CREATE VIEW big AS SELECT * FROM orders";

// The data source "Shop", and another one that leads nowhere.
struct ExploredShop : DataExplorerListener {
  SampleDatabase shop{BackEnd::Sqlite, kTables};
  DBOpenedDatabase database;
  int changes = 0;

  ExploredShop() {
    std::filesystem::remove_all(GetDataSourceFolder());
    removeRegistryKey(HKEY_CURRENT_USER, kSources);
    addSource("Shop", shop.server());
    addSource("Closed", "/none/at/all.db");
  }
  // The explorer's session goes first, then the tables of the report, and the connections last.
  // The check then fails if something still holds on to a connection.
  ~ExploredShop() {
    ReleaseDataExplorerSession();
    database.Connection().RemoveAll();
    CHECK(!DBReleaseThreadSessions({.kept = true}));
  }
  // Writes the two values of a data source for the current user: the driver by its name, and the
  // file that it opens.
  static void addSource(const std::string& name, const std::string& file) {
    setRegistryValue(HKEY_CURRENT_USER, std::string(kSources) + "\\" + name, "Driver", std::string("SQLite"));
    setRegistryValue(HKEY_CURRENT_USER, std::string(kSources) + "\\" + name, "Database", file);
  }
  // Counts the calls, so that a case can tell one notice for several tables from one notice for
  // each.
  void OnTablesChanged(DBOpenedDatabase&) override { ++changes; }

  // By the names from the top, with "/" between them. All but the last are opened.
  static ExplorerNode& node(DataExplorerSession& session, std::string_view path) {
    ExplorerNode* found = &session.GetRoot();
    while (!path.empty()) {
      const size_t end = std::min(path.find('/'), path.size());
      // The root has its folders from the start. Other nodes on the way must be opened before they
      // have children to search.
      if (found->GetKind() != ExplorerNodeKind::Root) REQUIRE(!session.OpenNode(*found));
      found = found->FindChildByName(path.substr(0, end));
      REQUIRE_MESSAGE(found, "no node " << path);
      // For "ODBC/Shop" the first turn removes five characters and leaves "Shop". In the second no
      // "/" is left, so end is 4, and the smaller of 5 and 4 empties the path without going past
      // it.
      path.remove_prefix(std::min(end + 1, path.size()));
    }
    return *found;
  }
  // The names, with "*" behind those in use.
  static std::string children(const ExplorerNode& parent) {
    std::string names;
    for (size_t i = 0; i < parent.GetChildCount(); ++i)
      names += (i ? ", " : "") + parent.GetChild(i).GetName() + (parent.GetChild(i).IsInUse() ? "*" : "");
    return names;
  }
  static std::string opened(DataExplorerSession& session, std::string_view path) {
    // The way to the node is opened by node(), and the node itself here, since node() leaves the
    // last one as it is.
    ExplorerNode& parent = node(session, path);
    CHECK(!session.OpenNode(parent));
    return children(parent);
  }
  std::string aliases() const {
    std::string names;
    for (const auto& table : database.Connection().Tables()) names += table->name + " ";
    return names;
  }
};

// Without names it would keep no history.
struct NamedApp : QMModuleApp {
  NamedApp() {
    registryKey = "Maker";
    profileName = "Designer";
  }
};

// The tables of the server, to which the favorite and then the history have led.
std::string connectAgain(const std::string& server) {
  std::string tables;
  // Both folders are tried for the same server. The names end in "/" so that they can be put
  // before it as a path.
  for (const std::string folder : {"Favorites/", "History/"}) {
    DataExplorerScope explorer({.chooseOnly = true});
    // The log-on dialog is expected in both rounds, and just the password is typed: server and
    // user must come from the kept file.
    DialogScript(logOnDialog::kTemplate)
        .setText(logOnDialog::kPassword, kPostgresPassword)
        .press(IDOK)
        .queue();
    tables += ExploredShop::opened(*explorer, folder + server) + ' ';
    ExplorerNode* const connected[] = {&ExploredShop::node(*explorer, folder + server)};
    // Logs off, so that the second round cannot use the connection of the first and has to ask for
    // the password too.
    CHECK(!explorer->RemoveNodes(connected));
  }
  CHECK(DialogScript::failures() == "");
  return tables;
}

}  // namespace

TEST_CASE_FIXTURE(ExploredShop, "Tables of a data source are listed, added and removed") {
  DataExplorerScope explorer({.database = &database, .listener = this});
  CHECK(children(explorer->GetRoot()) ==
        "Current Connections, Favorites, History, ODBC, Database Files, More Data Sources, "
        "Dictionary and Query Files");
  CHECK(opened(*explorer, "ODBC") == "Create New Data Source, Connect Using File Data Source, Closed, Shop");
  CHECK(opened(*explorer, "ODBC/Shop") == "big, Customers, orders");
  // Listing the tables has made a connection, which therefore stands here as in use, although
  // nothing has been added to the report.
  CHECK(opened(*explorer, "Current Connections") == "Shop*");

  // Picked in another order than the list has. The aliases keep the order of picking, and the
  // choice is the last one picked, "big".
  ExplorerNode* const picked[] = {&node(*explorer, "ODBC/Shop/orders"), &node(*explorer, "ODBC/Shop/big")};
  CHECK(!explorer->AddNodes(picked));
  CHECK(aliases() == "orders big ");
  // Two tables were added by one call, and the listener hears of it once.
  CHECK(changes == 1);
  CHECK(children(node(*explorer, "ODBC/Shop")) == "big*, Customers, orders*");
  CHECK(explorer->GetChoice().tableName == "big");
  CHECK(explorer->GetChoice().driverName == "XQSODBC.DLL");

  // The same table elsewhere in the tree is the same.
  CHECK(opened(*explorer, "Current Connections/Shop") == "big*, Customers, orders*");
  ExplorerNode* const server[] = {&node(*explorer, "ODBC/Shop")};
  // A server with tables in the report cannot be logged off. Further down, once both tables are
  // removed, the same call succeeds.
  CHECK(explorer->RemoveNodes(server) == error::serverInUse);
  CHECK(server[0]->IsInUse());

  CHECK(!explorer->RemoveNodes(std::span(picked)));
  CHECK(aliases() == "");
  // The table has left the report already, so removing it again is an error and not passed over.
  CHECK(explorer->RemoveNodes(std::span(picked).first(1)) == error::databaseFileNotFound);
  CHECK(!explorer->RemoveNodes(server));
  CHECK(children(node(*explorer, "ODBC")) ==
        "Create New Data Source, Connect Using File Data Source, Closed, Shop");
}

TEST_CASE_FIXTURE(ExploredShop, "Data sources may be called like their folder or an action") {
  addSource("ODBC", shop.server());
  addSource("Create New Data Source", shop.server());
  DataExplorerScope explorer({.database = &database});
  // The actions come first and the sources follow in sorted order, so the name "Create New Data
  // Source" stands twice, as an action and as a source.
  CHECK(opened(*explorer, "ODBC") ==
        "Create New Data Source, Connect Using File Data Source, Closed, Create New Data Source, ODBC, Shop");
  // The second "ODBC" has to be the source below the folder and not the folder again.
  CHECK(opened(*explorer, "ODBC/ODBC") == "big, Customers, orders");
}

TEST_CASE_FIXTURE(ExploredShop,
                  "The data sources of another driver stand in a group, and open by their names") {
  // The group is named by what its sources have in common before the bracket, with the space at
  // the end, so the path needs that space.
  const std::string group = "More Data Sources/Commands ", source = group + "/Commands (ADO) - Shop";
  DataExplorerScope explorer({.database = &database});
  CHECK(opened(*explorer, group) == "Commands (ADO) - Closed, Commands (ADO) - Shop");
  DialogScript(logOnDialog::kTemplate).press(IDOK).queue();  // The driver suggests the source.
  // A source of this driver has the connections as its children, and the tables come one level
  // below them.
  CHECK(opened(*explorer, source) == "Make New Connection, Shop*");
  CHECK(opened(*explorer, source + "/Shop") == "big, Customers, orders");
  ExplorerNode* const table[] = {&node(*explorer, source + "/Shop/orders")};
  CHECK(!explorer->AddNodes(table));
  // The table remembers the driver through which it was added. That is why "orders" below ODBC,
  // read from the same file, is not marked in the next check.
  CHECK(database.Connection().Tables()[0]->driverName == "XQSADO.DLL");
  // That of the other driver is another table, though both read the same.
  CHECK(opened(*explorer, "ODBC/Shop") == "big, Customers, orders");

  // Nobody logs on to see that there is only one.
  removeRegistryKey(HKEY_CURRENT_USER, std::string(kSources) + "\\Closed");
  // The folders keep the children they have listed. Without this the removed source would still be
  // shown, and the group with it.
  explorer->DiscardTree();
  // A single source needs no group and stands in the folder itself.
  CHECK(opened(*explorer, "More Data Sources") == "Commands (ADO) - Shop");
  CHECK(opened(*explorer, "ODBC") == "Create New Data Source, Connect Using File Data Source, Shop*");
  for (const char* source : {"More Data Sources/Commands (ADO) - Shop", "ODBC/Shop"})
    CHECK(node(*explorer, source).GetChildCount() == 0);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(ExploredShop, "A server is connected wherever it stands in the tree") {
  const NamedApp app;
  // In this mode it is the server that is added, which logs on to it, and not a table.
  DataExplorerScope explorer({.mode = DataExplorerTask::Mode::LogOn});
  ExplorerNode* const source[] = {&node(*explorer, "ODBC/Shop")};
  CHECK(!explorer->AddNodes(source));
  CHECK(AddToFavorites(*source[0]));
  // The folders must be filled anew, as the connection, the favorite and the history entry have
  // come since the tree was made.
  explorer->DiscardTree();
  for (const char* folder : {"Current Connections", "Favorites", "History"}) {
    CAPTURE(std::string(folder));
    CHECK(opened(*explorer, folder) == "Shop*");
  }
  // Through any of them it is logged off, once.
  ExplorerNode* const servers[] = {&node(*explorer, "Favorites/Shop"), &node(*explorer, "ODBC/Shop")};
  CHECK(servers[1]->IsInUse());
  CHECK(!explorer->RemoveNodes(servers));
  CHECK(!servers[1]->IsInUse());
  CHECK(opened(*explorer, "Current Connections") == "...no items found...");
}

TEST_CASE_FIXTURE(ExploredShop, "A stored procedure is not added with the table of its name") {
  DataExplorerScope explorer({.database = &database});
  ExplorerNode* const table[] = {&node(*explorer, "ODBC/Shop/orders")};
  ExplorerNode& procedure =
      table[0]->GetParent()->AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Table, "orders"));
  // The kind is the sole difference from the table: name and table name are the same. A comparison
  // by name alone would mark both as in use.
  procedure.tableKind = TableKind::StoredProcedure;
  procedure.SetProperty(ExplorerProperty::TableName, "orders");
  CHECK(!explorer->AddNodes(table));
  CHECK(table[0]->IsInUse());
  CHECK(!procedure.IsInUse());
}

TEST_CASE_FIXTURE(ExploredShop, "What differs between tasks") {
  {
    DataExplorerScope choosing({.chooseOnly = true});
    // The explorer counts as taken as long as a scope lives. The block ends before the next check
    // of it, which must say false.
    CHECK(DataExplorerScope::IsTaken());
    ExplorerNode* const table[] = {&node(*choosing, "ODBC/Shop/orders")};
    CHECK(!choosing->AddNodes(table));
    CHECK(choosing->GetChoice().kind == ExplorerNodeKind::Table);
    CHECK(choosing->GetChoice().tableName == "orders");
    // The choice hands over a session that the registry still knows, so whoever asked for the
    // table can go on with the connection.
    CHECK(DBRegistry().LookupSession(choosing->GetChoice().session));
    // Choosing leaves no table behind, not even in the explorer's own opened database, and so the
    // node is not marked.
    CHECK(choosing->GetOpenedDatabase().Connection().Tables().empty());
    CHECK(!table[0]->IsInUse());
  }
  CHECK(!DataExplorerScope::IsTaken());
  {
    DataExplorerScope adding({.database = &database});
    ExplorerNode* const table[] = {&node(*adding, "ODBC/Shop/orders")};
    // The first of the two calls brings up no dialog. The second finds the alias "orders" taken
    // and asks, and OK accepts the suggested "orders_1".
    DialogScript(aliasNameDialog::kTemplate).press(IDOK).queue();
    CHECK(!adding->AddNodes(table));
    CHECK(!adding->AddNodes(table));
    CHECK(DialogScript::failures() == "");
    CHECK(aliases() == "orders orders_1 ");
    // The node keeps the alias of its first use, though the table is in the report twice.
    CHECK(*table[0]->GetOwnProperty(ExplorerProperty::AliasName) == "orders");
  }
  // The next report has no table yet.
  DBOpenedDatabase next;
  DataExplorerScope again({.database = &next});
  // The data source is the same, but the marks and the alias belong to the previous report and
  // must not be carried over to this one.
  CHECK(!node(*again, "ODBC/Shop/orders").IsInUse());
  CHECK(!node(*again, "ODBC/Shop/orders").GetOwnProperty(ExplorerProperty::AliasName));
}

TEST_CASE_FIXTURE(ExploredShop, "Tables are listed anew when the options or the server have changed") {
  // The quote in the name has to survive both the listing and, further down, a pattern that
  // contains it.
  shop.execute("CREATE TABLE \"it's\"(n int)");
  DataExplorerScope explorer({.database = &database});
  ExplorerNode* const table[] = {&node(*explorer, "ODBC/Shop/orders")};
  CHECK(!explorer->AddNodes(table));

  DatabaseOptionsGroup& options = GetDatabaseOptions();
  const DatabaseOptionsGroup before = options;
  // Changing the option alone has no effect, and "big" is still listed. The lists are compared by
  // changeCount, which has to be raised after a change.
  options.IncludeView = false;
  CHECK(opened(*explorer, "ODBC/Shop") == "big, Customers, it's, orders*");
  ++options.changeCount;
  CHECK(opened(*explorer, "ODBC/Shop") == "Customers, it's, orders*");
  options.TableNameLike = "it's%";
  ++options.changeCount;
  CHECK(opened(*explorer, "ODBC/Shop") == "it's");
  // Nothing matches, and the node gets a placeholder instead of staying empty.
  options.TableNameLike = "none";
  ++options.changeCount;
  CHECK(opened(*explorer, "ODBC/Shop") == "...no items found...");
  options = before;  // A node without tables asks again whenever it is opened.
  CHECK(opened(*explorer, "ODBC/Shop") == "big, Customers, it's, orders*");
}

TEST_CASE("The next process connects again" * doctest::skip()) {  // the case below starts it
  // Must come before anything reads a setting, so that this process finds the history and the
  // favorites that the other one has written.
  setenv("XDG_CONFIG_HOME", getenv("VR_KEPT_SETTINGS"), 1);
  const NamedApp app;
  // The brackets set the result apart from what the test program itself prints, and the caller
  // searches for them.
  std::cout << '<' << connectAgain(getenv("VR_KEPT_SERVER")) << '>';
  ReleaseDataExplorerSession();
}

TEST_CASE_FIXTURE(ExploredShop,
                  "Logging on with the user's help, and again from the history and the favorites") {
  // The numbers of two fields in the log-on dialog.
  constexpr uint16_t kServer = 101, kUser = 104;
  const SampleDatabase far(BackEnd::Postgres, "CREATE TABLE far(n int)");
  const NamedApp app;
  std::string path = "ODBC/" + far.server();
  {
    DataExplorerScope explorer({.chooseOnly = true, .mode = DataExplorerTask::Mode::LogOn});
    DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
    CHECK(explorer->OpenNode(node(*explorer, path)) == error::userCancelled);
    // One dialog for two attempts: after the wrong password it stays open, and the second OK uses
    // the right one.
    DialogScript(logOnDialog::kTemplate)
        .setText(kUser, kPostgresUser)
        .setText(logOnDialog::kPassword, "wrong")
        .press(IDOK)
        .setText(logOnDialog::kPassword, kPostgresPassword)
        .press(IDOK)
        .queue();
    CHECK(opened(*explorer, path) == "public.far");
    CHECK(opened(*explorer, "History") == far.server() + "*");
    CHECK(AddToFavorites(node(*explorer, path)));

    far.postgres().killConnections();  // The driver connects again by itself.
    // Makes the list out of date, so that the next opening has to ask the server over the
    // connection that was cut. Otherwise the old list would be shown and prove nothing.
    ++GetDatabaseOptions().changeCount;
    CHECK(opened(*explorer, path) == "public.far");

    // "Connect Using File Data Source"
    DialogScript(logOnDialog::kTemplate).setText(kServer, shop.server()).press(IDOK).queue();
    // This runs the action itself, found by its kind as well as its name, because a data source
    // may have the same name.
    CHECK(!explorer->RunAction(
        *node(*explorer, "ODBC")
             .FindChild(ExplorerNodeKind::ConnectOption, "Connect Using File Data Source")));
    // Searched for directly and not by a path: the name of this server is that of a file, and
    // node() would take a "/" in it as a separator.
    CHECK(children(*node(*explorer, "ODBC").FindChildByName(shop.server())) == "big, Customers, orders");
    CHECK(opened(*explorer, "Current Connections") == far.server() + "*, " + shop.server() + "*");
  }
  // Connections and tree are both given up, so that what follows can rely on nothing but the
  // files.
  CHECK(!DBReleaseThreadSessions({.kept = true}));
  ReleaseDataExplorerSession();

  // Once in this process, and then in a new one, which has nothing in memory and gets the folder
  // of the settings and the server through the environment.
  CHECK(connectAgain(far.server()) == "public.far public.far ");
  setenv("VR_KEPT_SETTINGS", settingsFolder().c_str(), 1);
  setenv("VR_KEPT_SERVER", far.server().c_str(), 1);
  // The program starts itself with this one case. As the case is marked to be skipped, it needs
  // --no-skip to run.
  const std::string said = outputOf({"/proc/self/exe", "--no-skip", "-tc=The next process connects again"});
  CHECK(said.find("<public.far public.far >") != said.npos);
  CHECK(DialogScript::failures() == "");
  // Looks for the password in the files of the settings and expects no file name. In "sh -c" the
  // first argument after the command is $0, so the password is $0 and the folder $1. The "|| true"
  // is there because grep ends with 1 when it finds nothing.
  CHECK(outputOf({"/bin/sh", "-c", "grep -rl \"$0\" \"$1\" || true", kPostgresPassword, settingsFolder()}) ==
        "");
}

TEST_CASE_FIXTURE(ExploredShop, "Sources that do not open say why, and leave the report as it was") {
  TestFolder folder;
  writeFile(folder / "letter.db", "Dear customer");
  std::filesystem::create_directories(GetDataSourceFolder());
  // Two favorites that are read without trouble and fail when they are opened: one breaks off
  // within a key and so has no driver, the other names a driver that does not exist.
  for (const std::string name : {"Cut off", "Other driver"})
    writeFile(GetDataSourceFolder() + name + ".sds",
              "[BrenlowSoftwareDataSource]\n;\n" + name + "\n\nDatasource Type=SQL;Server=Shop" +
                  (name == "Cut off" ? ";Server Ty" : ";Server Type=Mail;Database DLL Name=XQSNONE.DLL"));
  GetDatabaseOptions().DataDirectory = folder.path;
  DataExplorerScope explorer({.database = &database});
  struct {
    const char* path;
    ErrorCode result;
  } constexpr kRows[] = {
      {"ODBC/Closed", error::userCancelled},
      {"Database Files/letter.db", error::unknownDatabaseType},
      {"Favorites/Cut off", error::physicalDatabaseNotFound},
      {"Favorites/Other driver", error::serverNotOpened},
  };
  for (const auto& row : kRows) {
    // Just the source that cannot be reached brings up the log-on dialog, which is cancelled here.
    // For the other rows a dialog would be unexpected.
    if (row.result == error::userCancelled) DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
    ExplorerNode& source = node(*explorer, row.path);
    CHECK(explorer->OpenNode(source) == row.result);
    // A source that did not open has the same placeholder as an empty one, whatever the error.
    CHECK(children(source) == "...no items found...");
  }
  CHECK(aliases() == "");
  CHECK(DialogScript::failures() == "");
  // The options are shared by the whole program, so the folder must not stay set for the next
  // case.
  GetDatabaseOptions().DataDirectory.clear();
}

TEST_CASE_FIXTURE(ExploredShop,
                  "A server that stops while its node is open says so, and the report has what it had") {
  // The case needs a user of its own, whose right to log on can be taken away while the owner of
  // the database goes on working.
  const SampleDatabase far(BackEnd::Postgres,
                           "CREATE TABLE far(n int); CREATE TABLE near(n int);"
                           "CREATE USER visitor PASSWORD 'guest'; GRANT SELECT ON far, near TO visitor");
  DataExplorerScope explorer({.database = &database});
  const std::string path = "ODBC/" + far.server();
  DialogScript(logOnDialog::kTemplate)
      .setText(logOnDialog::kUser, "visitor")
      .setText(logOnDialog::kPassword, "guest")
      .press(IDOK)
      .queue();
  CHECK(opened(*explorer, path) == "public.far, public.near");
  ExplorerNode* const tables[] = {&node(*explorer, path + "/public.far"),
                                  &node(*explorer, path + "/public.near")};
  CHECK(!explorer->AddNodes(std::span(tables).first(1)));

  // NOLOGIN stops new connections but leaves open ones alone. Both steps are needed: the first
  // keeps the driver from connecting again by itself, the second ends the connection it has.
  far.execute("ALTER USER visitor NOLOGIN");
  far.postgres().killConnections();
  CHECK(explorer->AddNodes(std::span(tables).last(1)) == error::serverNotOpened);
  // The failed call has changed nothing: the second table is not marked, and the report still has
  // the first.
  CHECK(!tables[1]->IsInUse());
  CHECK(aliases() == "far ");
  ++GetDatabaseOptions().changeCount;
  // The server is reached through a table, so this has to come before it is opened, when the
  // placeholder takes the place of the tables.
  ExplorerNode& server = *tables[0]->GetParent();
  // The list is out of date and the old log-on no longer works, so the user is asked, and refuses.
  DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
  CHECK(explorer->OpenNode(server) == error::userCancelled);
  CHECK(children(server) == "...no items found...");
  CHECK(aliases() == "far ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(ExploredShop, "Database files, found in the data folder or by the user") {
  TestFolder folder, elsewhere;
  writeXBaseTable(folder / "ORDERS.DBF", {"ID N(4,0)", {"1"}});
  writeXBaseTable(elsewhere / "clients.dbf", {"ID N(4,0)", {"1"}});
  // Two names for one file in a catalog, out of order, with the file given relative to the
  // catalog.
  writeFile(elsewhere / "shop.ddf", "[xBase tables]\r\nOld clients=clients.dbf\r\nClients=clients.dbf\r\n");
  writeFile(folder / "letter.txt", "");
  // The ending is none of a database, yet the file is listed below. The text file is not.
  SqliteDatabase(folder / "shop.2026").execute("CREATE TABLE sales(id INTEGER)");
  GetDatabaseOptions().DataDirectory = folder.path;
  DataExplorerScope explorer({.database = &database});
  CHECK(opened(*explorer, "Database Files") == "Find Database File, ORDERS.DBF, shop.2026");
  CHECK(opened(*explorer, "Database Files/ORDERS.DBF") == "ORDERS");
  CHECK(opened(*explorer, "Database Files/shop.2026") == "sales");

  // The user finds what can be opened here, and no kinds of files that cannot.
  SetReportDirectory(folder / "shop.2026");
  DialogScript(kFileDialog)
      .step("offers",
            [&](CDialog& files) {
              const auto& types = *files.item<CComboBox>(CFileDialog::kType);
              std::string offered;
              for (int row = 0; row < types.GetCount(); ++row) offered += types.GetLBText(row) + "|";
              CHECK(offered ==
                    "Database Files|SQLite Databases|OLAP Cube|xBase Files (*.dbf)|"
                    "Catalogs of xBase Files (*.ddf)|All Files|");
              const auto& list = *files.item<CListCtrl>(CFileDialog::kList);
              CHECK(list.GetItemCount() == 2);
              CHECK((list.GetItemText(0, 0) == "ORDERS.DBF" && list.GetItemText(1, 0) == "shop.2026"));
              return true;
            })
      .press(IDCANCEL)
      .queue();
  // Child 0 is the action "Find Database File".
  CHECK(explorer->RunAction(node(*explorer, "Database Files").GetChild(0)) == error::userCancelled);

  // Types the names into the file dialog and runs the action again. It takes one name or several
  // in quotes, as such a dialog does.
  const auto find = [&](const std::string& names) {
    DialogScript(kFileDialog).setText(CFileDialog::kName, names).press(IDOK).queue();
    CHECK(!explorer->RunAction(node(*explorer, "Database Files").GetChild(0)));
    CHECK(DialogScript::failures() == "");
  };
  find(elsewhere / "shop.ddf");
  // The children are there without another call to open it: a single file that the user finds is
  // opened at once.
  CHECK(children(node(*explorer, "Database Files/shop.ddf")) == "Clients, Old clients");
  find("\"" + elsewhere / "clients.dbf" + "\" \"" + folder / "ORDERS.DBF" + "\"");
  // There were three children at first and shop.ddf made four. This search adds two, ORDERS.DBF
  // among them, although the folder had listed it already.
  CHECK(node(*explorer, "Database Files").GetChildCount() == 6);
  CHECK(node(*explorer, "Database Files/clients.dbf").GetChildCount() == 0);  // Only a single one is opened.
  find(shop.server());
  // The new file stands last, behind the six that were there. It is taken by its place because its
  // name is a path.
  CHECK(children(node(*explorer, "Database Files").GetChild(6)) == "big, Customers, orders");
  const Star star;
  find(star.definition);
  CHECK(children(node(*explorer, "Database Files/shop.cube")) == "shop.Sales");

  ExplorerNode* const picked[] = {&node(*explorer, "Database Files/ORDERS.DBF/ORDERS"),
                                  &node(*explorer, "Database Files/shop.ddf/Old clients"),
                                  &node(*explorer, "Database Files/shop.cube/shop.Sales")};
  CHECK(!explorer->AddNodes(picked));
  // An alias may contain a space but no dot, so "shop.Sales" becomes "shop_Sales" while "Old
  // clients" stays as it is.
  CHECK(aliases() == "ORDERS Old clients shop_Sales ");
  CHECK(!explorer->RemoveNodes(picked));
  CHECK(aliases() == "");
  GetDatabaseOptions().DataDirectory.clear();
}

TEST_CASE_FIXTURE(ExploredShop,
                  "Of a catalogue's tables only the picked one is added, and only it gets an alias") {
  TestFolder folder;
  for (const char* name : {"orders", "items"}) writeXBaseTable(folder / name + ".dbf", {"ID N(4,0)", {"1"}});
  // Spaces around "=" do not belong to the names. "No.1" is listed as "No_1", and "Lost" leads to
  // a file that does not exist.
  writeFile(folder / "all.ddf", "[xBase tables]\nOrders = orders.dbf\nNo.1 = items.dbf\nLost = lost.dbf\n");
  GetDatabaseOptions().DataDirectory = folder.path;
  DataExplorerScope explorer({.database = &database});
  CHECK(opened(*explorer, "Database Files/all.ddf") == "Lost, No_1, Orders");
  ExplorerNode* const orders[] = {&node(*explorer, "Database Files/all.ddf/Orders")};
  ExplorerNode* const items[] = {&node(*explorer, "Database Files/all.ddf/No_1")};
  CHECK(!explorer->AddNodes(orders));
  // "Orders" is in the report already, so adding it again asks for an alias. Cancelling gives up
  // the call and leaves the report with the one table.
  DialogScript(aliasNameDialog::kTemplate).press(IDCANCEL).queue();
  CHECK(explorer->AddNodes(orders) == error::userCancelled);
  CHECK(aliases() == "Orders ");
  CHECK(!explorer->AddNodes(items));
  ExplorerNode* const lost[] = {&node(*explorer, "Database Files/all.ddf/Lost")};
  // The list shows what the catalogue names without looking for the files, so the missing one
  // comes to light when it is added.
  CHECK(explorer->AddNodes(lost) == error::databaseFileNotFound);
  CHECK(aliases() == "Orders No_1 ");
  CHECK(DialogScript::failures() == "");
  GetDatabaseOptions().DataDirectory.clear();
}

TEST_CASE_FIXTURE(ExploredShop, "A dictionary is added as a whole, and only one") {
  ShopDictionary dictionary;
  dictionary.write();
  DataExplorerScope explorer({.database = &database});
  const std::string finder = "Dictionary and Query Files/Find Dictionary File";
  // Queued before the path is opened, because opening the finder is what brings up the file
  // dialog.
  DialogScript(kFileDialog).setText(CFileDialog::kName, dictionary.path).press(IDOK).queue();
  CHECK(opened(*explorer, finder) == "Find Another File, shop.dc5");
  // The way leads through the finder again with no dialog queued. Now that it has found a file,
  // opening it does not ask once more.
  ExplorerNode* const document[] = {&node(*explorer, finder + "/shop.dc5")};
  CHECK(!explorer->AddNodes(document));
  CHECK(database.document);
  CHECK(document[0]->IsInUse());
  // A report has room for one dictionary. The second attempt is refused, even for the same file.
  CHECK(explorer->AddNodes(document) == error::notSupported);
  CHECK(DialogScript::failures() == "");
  // The fixture removes the tables of the connection at its end but not these two, so the case
  // lets go of the document and then of the catalog.
  CHECK(!database.SetDocument(nullptr));
  database.catalog.reset();
}
