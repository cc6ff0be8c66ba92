// The explorer's dialog over a real data source.
#include <filesystem>

#include "automation/needs/designer.h"
#include "database/access/database_dialogs.h"
#include "database/access/registry/opened_list.h"
#include "designer/database/explorer/kept_sources.h"
#include "designer/database/explorer/window/explorer_dialog.h"
#include "designer/database/explorer/window/run_explorer.h"
#include "designer/database/location/location_command.h"
#include "dialogs/create-data-source.h"
#include "dialogs/data-explorer.h"
#include "dialogs/database-location.h"
#include "dialogs/database-options.h"
#include "dialogs/sql-log-on.h"
#include "engine/servers/server_report.h"
#include "framework/options/options_store.h"
#include "platform/base/text.h"
#include "platform/system/registry.h"
#include "platform/window/application.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/dictionary_maker.h"
#include "support/stage.h"
#include "support/xbase_tables.h"
#include "text_ids.h"

using namespace vr;

namespace {

// ODBC keeps each data source of a user in a key of its own below this path. The fixture deletes
// the whole path under HKEY_CURRENT_USER before each test, so the trees that the tests expect name
// just the sources added here.
constexpr char kSources[] = "Software\\ODBC\\ODBC.INI";

// The data source "Shop", and one that leads nowhere.
struct WindowTest {
  // The names differ in case and are not created in alphabetical order, so the expected "big,
  // Customers, orders" also proves that the explorer sorts without regard to case. Declared before
  // the opened database, this one is destroyed after it.
  SampleDatabase shop{BackEnd::Sqlite,
                      "CREATE TABLE orders(id integer, amount numeric); CREATE TABLE Customers(id integer);"
                      "CREATE VIEW big AS SELECT * FROM orders"};
  // What ExploreForReport adds tables to. It lives as long as the test, so a table that one run of
  // the dialog adds is still in use during the next run.
  DBOpenedDatabase database;

  // Cleans up first and adds afterwards, because the sources are written below the very key that
  // is removed.
  WindowTest() {
    removeRegistryKey(HKEY_CURRENT_USER, kSources);
    // A folder that does not exist is no error for remove_all, so the first run on a machine
    // passes too.
    std::filesystem::remove_all(GetDataSourceFolder());
    addSource("Shop", shop.server());
    // Nothing can be opened at this path. Opening the source therefore brings up the log-on
    // dialog, which a later test answers with another source.
    addSource("Closed", "/none/at/all.db");
  }
  // Puts the shop's database among the files that the explorer lists.
  void listGoods(const TestFolder& folder) const {
    // Without further options copy_file throws if the target exists, so call this once for each
    // folder.
    std::filesystem::copy_file(shop.server(), folder / "goods.db");
    // No report is written under this name. It only makes its folder the one whose files are
    // listed.
    SetReportDirectory(folder / "any.rpt");
  }
  // Members are destroyed only after this body, so the tables have to be removed by hand before
  // the last check, which demands that the sessions can be released without an error. The script's
  // failures are read first, so a step that went wrong is reported even if the test itself noticed
  // nothing.
  ~WindowTest() {
    CHECK(DialogScript::failures() == "");
    ReleaseDataExplorerSession();
    database.Connection().RemoveAll();
    CHECK(!DBReleaseThreadSessions({.kept = true}));
  }
  // Static and independent of the shop, so a test can add further sources after the constructor
  // has run. A second call with the same name overwrites the values of the first.
  static void addSource(const std::string& name, const std::string& file) {
    setRegistryValue(HKEY_CURRENT_USER, std::string(kSources) + "\\" + name, "Driver", std::string("SQLite"));
    setRegistryValue(HKEY_CURRENT_USER, std::string(kSources) + "\\" + name, "Database", file);
  }
  // Puts a space after each name, the last one too: one table gives "big ", and no table gives an
  // empty string.
  std::string aliases() const {
    std::string names;
    for (const auto& table : database.Connection().Tables()) names += table->name + " ";
    return names;
  }
};

// Walks from the given item through its later siblings and calls itself for the children of an
// open one. A closed item shows its name alone, even if it has children, and a null item gives an
// empty string. With ODBC open above a closed Shop, the result is "ODBC (Shop)".
std::string shownFrom(const QMTreeCtrl& tree, HTREEITEM item) {
  std::string text;
  for (; item; item = tree.GetNextSiblingItem(item)) {
    text += (text.empty() ? "" : ", ") + tree.GetItemText(item);
    if (tree.IsItemExpanded(item)) text += " (" + shownFrom(tree, tree.GetChildItem(item)) + ")";
  }
  return text;
}

// Open items have their children in parentheses.
auto shows(std::string expected) {
  // The text is captured by value, because the step runs when the dialog is open, long after the
  // function that made it has returned. A wrong tree is reported by the CHECK alone; the step
  // returns true either way.
  return [=](CDialog& dialog) {
    const auto& tree = dynamic_cast<const QMTreeCtrl&>(*dialog.GetDlgItem(dataExplorer::kTree));
    CHECK(shownFrom(tree, tree.GetRootItem()) == expected);
    return true;
  };
}

// What is below the server that was opened last. Its only table is selected itself.
auto lists(std::string expected) {
  return [=](CDialog& dialog) {
    const auto& tree = dynamic_cast<const QMTreeCtrl&>(*dialog.GetDlgItem(dataExplorer::kTree));
    HTREEITEM server = tree.GetSelectedItem();
    // A selected item without children is taken for a table, and its parent for the server. The
    // server must therefore list at least one table, or the search would end one level too high.
    if (!tree.GetChildItem(server)) server = tree.GetParentItem(server);
    CHECK(shownFrom(tree, tree.GetChildItem(server)) == expected);
    return true;
  };
}

// Unlike the steps that compare trees, this one hands its result back to the script and has no
// CHECK of its own.
auto enables(uint16_t id, bool on) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(id)->IsWindowEnabled() == on;
  };
}

// The command of a menu is posted.
bool commandHasRun(CDialog&) {
  // Handles the waiting message now, so that the next step of the script already finds what the
  // command has changed.
  PumpMessages();
  return true;
}

// Waits for the edit field of the tree to appear. Keys sent earlier would go to the tree and not
// into the name.
bool isEditing(CDialog& dialog) {
  const auto& tree = dynamic_cast<const QMTreeCtrl&>(*dialog.GetDlgItem(dataExplorer::kTree));
  return pumpUntil([&] { return tree.GetEditControl() != nullptr; });
}

}  // namespace

TEST_CASE_FIXTURE(WindowTest, "Tables are added to a report and removed") {
  using enum dataExplorer::Id;
  // A script is queued before the call that opens its dialog, since that call returns only when
  // the dialog has closed. Here orders is added with the button and big by a double click; then
  // orders is removed again, which leaves "big ".
  DialogScript(kTemplate)
      .expand(kTree, "ODBC")
      .expand(kTree, "Shop")
      .step("tree",
            shows("Current Connections, Favorites, History, ODBC (Create New Data Source, Connect Using "
                  "File Data Source, Closed, Shop (big, Customers, orders)), Database Files, More Data "
                  "Sources, Dictionary and Query Files"))
      .expect(enables(kAdd, false))
      .click(kTree, "orders")
      .press(kAdd)
      .expect(enables(kRemove, true))
      .doubleClick(kTree, "big")
      .step("look", looksRight("explorer-tables"))
      .resize({900, 700})
      .step("look", looksRight("explorer-enlarged"))
      .click(kTree, "orders")
      .press(kRemove)
      .press(kClose)
      .queue();
  CHECK(!GetDatabaseDialogs().ExploreForReport(database));
  CHECK(aliases() == "big ");
}

TEST_CASE_FIXTURE(WindowTest, "One table is chosen, with the button or by a double click or Enter") {
  using enum dataExplorer::Id;
  // The order of the cases matters: only the first opens ODBC and Shop, and the later ones find
  // "big" in the tree without expanding anything. Choosing a table ends the dialog by itself, so
  // only the last case presses Close.
  const struct {
    DialogScript script;
    const char* table;  // empty: nothing was chosen
  } cases[] = {
      {DialogScript(kTemplate)
           .expand(kTree, "ODBC")
           .expand(kTree, "Shop")
           .click(kTree, "Customers")
           .step("look", looksRight("explorer-choosing"))
           .press(kAdd),
       "Customers"},
      {DialogScript(kTemplate).doubleClick(kTree, "big"), "big"},
      {DialogScript(kTemplate).click(kTree, "big").keys("{Enter}"), "big"},
      {DialogScript(kTemplate).click(kTree, "big").press(kClose), ""},
  };
  for (const auto& c : cases) {
    DialogScript(c.script).queue();
    DataExplorerChoice choice;
    // An empty table name stands for a cancelled dialog. The last case thus expects userCancelled,
    // an empty choice and no session, while the others expect success and a session.
    CHECK(RunDataExplorer(nullptr, choice) == (*c.table ? ErrorCode{} : error::userCancelled));
    CHECK(choice.tableName == c.table);
    CHECK((choice.session != kNoSession) == (*c.table != 0));
  }
}

TEST_CASE_FIXTURE(WindowTest, "The user logs on and off") {
  using enum dataExplorer::Id;
  // Without a report, Add logs on to the selected source and Remove logs off. Each button is
  // enabled only when it can act: Remove is off before the log-on, and Add after it.
  DialogScript(kTemplate)
      .expand(kTree, "ODBC")
      .click(kTree, "Shop")
      .expect(enables(kRemove, false))
      .press(kAdd)
      .expect(enables(kAdd, false))
      .step("look", looksRight("explorer-log-on"))
      .press(kRemove)
      .step("tree",
            shows("Current Connections, Favorites, History, ODBC (Create New Data "
                  "Source, Connect Using File Data Source, Closed, Shop), Database Files, More Data Sources, "
                  "Dictionary and Query Files"))
      .press(kClose)
      .queue();
  // Starts as false, so the check after the call proves that the call has set it.
  bool shown = false;
  CHECK(!GetDatabaseDialogs().ExploreLogOns(shown));
  CHECK(shown);

  // What an action has connected is listed at once.
  DialogScript(kTemplate)
      .doubleClick(kTree, "Connect Using File Data Source")
      .expand(kTree, "Current Connections")
      .click(kTree, shop.server())
      .press(kRemove)
      .press(kClose)
      .queue();
  // Answers the dialog that opens from within the explorer. The file's path serves as the server's
  // name and is therefore also the text that the explorer's script clicks below Current
  // Connections.
  DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kServer, shop.server()).press(IDOK).queue();
  CHECK(!GetDatabaseDialogs().ExploreLogOns(shown));

  // A server of which the report has a table stays.
  DialogScript(kTemplate).expand(kTree, "Shop").doubleClick(kTree, "big").press(kClose).queue();
  // Leaves big in the fixture's database, which is what makes the following attempt to log off
  // fail.
  CHECK(!GetDatabaseDialogs().ExploreForReport(database));
  DialogScript(kTemplate)
      .click(kTree, "Shop")
      .press(kRemove)
      .click(kTree, "Shop")
      .expect(enables(kRemove, true))
      .press(kClose)
      .queue();
  // Answers the message that appears when Remove is pressed. The script then finds Remove still
  // enabled, so the connection has survived.
  DialogScript::answer("still in use", IDOK);
  CHECK(!GetDatabaseDialogs().ExploreLogOns(shown));

  const DataExplorerScope explorerOfAnotherWindow({});
  // No script is queued, because no dialog may open while the other scope exists. The variable is
  // still true from the calls before, so the next check proves that this call has cleared it.
  CHECK(!GetDatabaseDialogs().ExploreLogOns(shown));
  CHECK(!shown);
}

TEST_CASE_FIXTURE(WindowTest,
                  "Who logs on to another data source than the opened one finds its tables below its name") {
  using enum dataExplorer::Id;
  // The parts of the tree that stay the same around the sources. The text begins at ODBC, because
  // the second half of the test expects something different below Current Connections.
  const std::string before = "ODBC (Create New Data Source, Connect Using File Data Source, ",
                    after = "), Database Files, More Data Sources, Dictionary and Query Files";
  // Answers the log-on dialog that comes up when Closed cannot be opened. It is called once for
  // each run of the explorer.
  const auto logOnToShop = [] {
    DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kServer, "Shop").press(IDOK).queue();
  };
  // Afterwards Shop is there twice: first the server just opened, with its tables, then the data
  // source of that name. Closed keeps its place and stays closed.
  DialogScript(kTemplate)
      .expand(kTree, "ODBC")
      .expand(kTree, "Closed")
      .step("tree", shows("Current Connections, Favorites, History, " + before +
                          "Shop (big, Customers, orders), Shop, Closed" + after))
      .press(kClose)
      .queue();
  logOnToShop();
  CHECK(!GetDatabaseDialogs().ExploreForReport(database));

  // Gives up what the first half has opened, so that the second half has to log on anew.
  ReleaseDataExplorerSession();
  CHECK(!DBReleaseThreadSessions({.kept = true}));
  DialogScript(kTemplate)
      .expand(kTree, "ODBC")
      .click(kTree, "Closed")
      .press(kAdd)
      .step("tree",
            shows("Current Connections (Shop), Favorites, History, " + before + "Shop, Shop, Closed" + after))
      .press(kClose)
      .queue();
  logOnToShop();
  bool shown = false;
  CHECK(!GetDatabaseDialogs().ExploreLogOns(shown));
}

TEST_CASE_FIXTURE(WindowTest, "The dialog leaves room for the window that lists the tables") {
  // The callback does nothing, since only the presence of a listener affects the position.
  struct : DataExplorerListener {
    void OnTablesChanged(DBOpenedDatabase&) override {}
  } listener;
  // Opens the dialog once and returns its upper left corner. The step writes to a local variable
  // by reference, which is sound because DoModal returns before that variable goes out of scope.
  const auto placeWith = [](DataExplorerListener* listener) {
    Point corner;
    const auto note = [&](CDialog& dialog) {
      corner = dialog.GetWindowRect().topLeft();
      return true;
    };
    DialogScript(dataExplorer::kTemplate).step("place", note).press(dataExplorer::kClose).queue();
    VDataExplorerDialog(nullptr, {.listener = listener}).DoModal();
    return corner;
  };
  // To the right there is no room: the screen has 800 x 800 pixels.
  const Point usual = placeWith(nullptr);
  // With a listener the dialog moves 200 to the left, but not beyond the edge, and 150 down. A
  // usual corner of (250, 100) would become (50, 250), and one of (120, 100) would become (0,
  // 250).
  CHECK(placeWith(&listener) == Point{std::max(0, usual.x - 200), usual.y + 150});
}

// Each menu command acts on the item under the mouse.
TEST_CASE_FIXTURE(WindowTest, "Favorites are kept, renamed and deleted, and the properties are shown") {
  using enum dataExplorer::Id;
  // Closed becomes a favorite through the button and is renamed; Shop becomes one through the menu
  // and is deleted. The final tree shows that only the favorites change: ODBC still lists Closed
  // and Shop under their own names.
  DialogScript(kTemplate)
      .expand(kTree, "ODBC")
      .click(kTree, "Closed")
      .press(kAddToFavorites)
      .click(kTree, "Shop", MK_RBUTTON)
      .step("command", commandHasRun)
      .expand(kTree, "Favorites")
      .click(kTree, "Closed", MK_RBUTTON)
      .step("edits", isEditing)
      .keys("Dead end{Enter}")
      .click(kTree, "Shop", MK_RBUTTON)
      .step("command", commandHasRun)
      .press(kDeleteFavorite)
      .expand(kTree, "Favorites", false)
      .expand(kTree, "Favorites")
      .step("tree",
            shows("Current Connections, Favorites (Dead end), History, ODBC (Create New Data Source, Connect "
                  "Using File Data Source, Closed, Shop), Database Files, More Data Sources, Dictionary "
                  "and Query Files"))
      .press(kClose)
      .queue();
  // The three answers belong to the three right clicks of the script, in the same order.
  DialogScript::answer("Add to Favorites", 45472);
  DialogScript::answer("Rename Favorite", 45473);
  DialogScript::answer("Properties", 45468);
  DialogScript(dataSourceProperties::kTemplate).step("look", looksRight()).press(IDOK).queue();
  CHECK(!GetDatabaseDialogs().ExploreForReport(database));
}

// Of the same goods on either server. PostgreSQL asks for a password until it is right.
TEST_CASE_FIXTURE(WindowTest, "From a new data source, tables and a view are added and printed") {
  using enum dataExplorer::Id;
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase goods(backEnd,
                               "CREATE TABLE goods(id int, name varchar(9)); CREATE TABLE stores(id int);"
                               "CREATE VIEW names AS SELECT name FROM goods;"
                               "INSERT INTO goods VALUES (1, 'Tea'), (2, 'Ham')");
    const std::string source = goods.isSqlite() ? "Goods" : "Goods of all";
    const std::string schema = goods.isSqlite() ? "" : "public.";
    // The expected list is asked of the server itself, since PostgreSQL puts the schema before
    // each name. It is "goods, names, stores" for SQLite and "public.goods, public.names,
    // public.stores" for PostgreSQL.
    std::string listed;
    for (const TextRow& row : goods.query(
             goods.isSqlite() ? "SELECT name FROM sqlite_master ORDER BY name"
                              : "SELECT 'public.' || relname FROM pg_class"
                                " WHERE relnamespace = 'public'::regnamespace AND relkind IN ('r', 'v')"
                                " ORDER BY relname"))
      listed += (listed.empty() ? "" : ", ") + row[0];
    // The click with Shift selects everything from goods to stores. The view names lies between
    // the two and is added with them, and the report below depends on it.
    DialogScript(kTemplate)
        .keys("{F5}")
        .expand(kTree, "ODBC")
        .doubleClick(kTree, "Create New Data Source")
        .click(kTree, source)  // It is open already.
        .step("tables", lists(listed))
        .click(kTree, schema + "goods")
        .click(kTree, schema + "stores", MK_SHIFT)
        .press(kAdd)
        .press(kClose)
        .queue();
    DialogScript create(createDataSourceDialog::kTemplate);
    create.setText(createDataSourceDialog::kName, source);
    if (goods.isSqlite())
      create.setText(createDataSourceDialog::kFile, goods.server());
    else
      create.press(createDataSourceDialog::kIsServer)
          .setText(createDataSourceDialog::kHost, kPostgresHost)
          .setText(createDataSourceDialog::kPort, std::to_string(postgresPort()))
          .setText(createDataSourceDialog::kDatabase, goods.postgres().name());
    create.press(IDOK).queue();
    // Only the server asks for a log-on. The dialog stays open after the wrong password and keeps
    // the user's name, so the second attempt enters just the password.
    if (!goods.isSqlite())
      DialogScript(logOnDialog::kTemplate)
          .setText(logOnDialog::kUser, kPostgresUser)
          .setText(logOnDialog::kPassword, "wrong")
          .press(IDOK)
          .setText(logOnDialog::kPassword, kPostgresPassword)
          .press(IDOK)
          .queue();
    LinkedReport report;
    CHECK(!GetDatabaseDialogs().ExploreForReport(report.tables.database));
    RDFieldDefinition& name = report.show("names.name");
    std::string expected;
    for (const TextRow& row : goods.query("SELECT name FROM names")) expected += row[0] + " ";
    CHECK(report.read({&name}) == expected);
    // The words of the report have no space at the end, while the expected text has one after each
    // name, as in "Tea Ham ".
    CHECK(report.words.ofReport(report.document()) + " " == expected);
    // Checked in each round, so that a failure is reported with the back end that caused it and
    // not only at the end of the test.
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE_FIXTURE(WindowTest, "A table file is found in the data folder and added") {
  using enum dataExplorer::Id;
  const TestFolder folder;
  writeXBaseTable(folder / "PEOPLE.DBF", {"ID N(4,0); NAME C(9)", {"1|Ana", "2|Bo"}});
  // Has the right extension but no table inside. Expanding it brings up the message that is
  // answered below, and the dialog remains usable.
  writeFile(folder / "broken.dbf", "no table");
  SetReportDirectory(folder / "any.rpt");
  DialogScript(kTemplate)
      .expand(kTree, "Database Files")
      .expand(kTree, "PEOPLE.DBF")
      .doubleClick(kTree, "PEOPLE")
      .expand(kTree, "broken.dbf")
      .press(kClose)
      .queue();
  DialogScript::answer("is not a known database type", IDOK);
  LinkedReport report;
  CHECK(!GetDatabaseDialogs().ExploreForReport(report.tables.database));
  report.show("PEOPLE.NAME");
  CHECK(report.words.ofReport(report.document()) == "Ana Bo");
}

TEST_CASE_FIXTURE(WindowTest, "A database file is still listed after logging off") {
  using enum dataExplorer::Id;
  const TestFolder folder;
  listGoods(folder);
  // After logging off, the file can still be clicked and Add is enabled, so it can be opened
  // again.
  DialogScript(kTemplate)
      .expand(kTree, "Database Files")
      .expand(kTree, "goods.db")
      .click(kTree, "goods.db")
      .press(kRemove)
      .click(kTree, "goods.db")
      .expect(enables(kAdd, true))
      .press(kClose)
      .queue();
  bool shown = false;
  CHECK(!GetDatabaseDialogs().ExploreLogOns(shown));
}

TEST_CASE_FIXTURE(WindowTest, "A listed file that has gone gives way to the one that the user finds") {
  using enum dataExplorer::Id;
  const TestFolder folder;
  listGoods(folder);
  DialogScript(kTemplate)
      .expand(kTree, "Database Files")
      .step("rename",
            [&](CDialog&) {
              // Runs when the files are already listed but goods.db has not been opened. The tree
              // therefore still offers a name that no longer exists.
              std::filesystem::rename(folder / "goods.db", folder / "wares.db");
              return true;
            })
      .expand(kTree, "goods.db")
      .click(kTree, "wares.db")
      .expect(enables(kRemove, true))
      .press(kClose)
      .queue();
  // Opening the vanished file leads to the log-on dialog. The path given here is opened instead,
  // and its name is the one that the explorer's script clicks next.
  DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kServer, folder / "wares.db").press(IDOK).queue();
  bool shown = false;
  CHECK(!GetDatabaseDialogs().ExploreLogOns(shown));
}

TEST_CASE_FIXTURE(WindowTest, "A report is based on the view of a dictionary") {
  using enum dataExplorer::Id;
  ShopDictionary dictionary;
  dictionary.write();
  DialogScript(kTemplate)
      .expand(kTree, "Dictionary and Query Files")
      .expand(kTree, "Find Dictionary File")
      .doubleClick(kTree, "shop.dc5")
      .press(kClose)
      .queue();
  // The file dialog opens when the script of the explorer expands "Find Dictionary File". The file
  // chosen here then appears in the tree as shop.dc5.
  DialogScript(kFileDialog)
      .expect([](CDialog& dialog) { return dialog.GetWindowText() == "Choose New Location"; })
      .setText(CFileDialog::kName, dictionary.path)
      .press(IDOK)
      .queue();
  LinkedReport report;
  CHECK(!GetDatabaseDialogs().ExploreForReport(report.tables.database));
  report.show("Kunden.Name");
  report.show("Bookings.Total");
  // The words of the report are in the code page, so the expected text with its umlaut is
  // converted before the comparison. The last total, 7.00, has no name before it.
  CHECK(report.words.ofReport(report.document()) == toCodePage("Dürr 5.50 Abel 20.00 Dürr 0.25 7.00"));
}

TEST_CASE_FIXTURE(WindowTest, "The options change what a server lists") {
  using enum databaseOptionsPage::Id;
  // The apostrophe in the name tests that names and patterns are quoted correctly on their way
  // into SQL.
  shop.execute("CREATE TABLE \"it's\"(id int)");
  // Changes the options first, then closes and reopens Shop, so that its tables are listed anew
  // under these options. The tree may still have Shop open from the call before.
  const auto listedWith = [&](DialogScript options, std::string tables) {
    DialogScript(dataExplorer::kTemplate)
        .press(dataExplorer::kOptions)
        .expand(dataExplorer::kTree, "ODBC")
        .expand(dataExplorer::kTree, "Shop", false)
        .expand(dataExplorer::kTree, "Shop")
        .step("tables", lists(tables))
        .press(dataExplorer::kClose)
        .queue();
    DialogScript(textId::defaultSettings).step("page", onPage(std::move(options))).press(IDOK).queue();
    CHECK(!GetDatabaseDialogs().ExploreForReport(database));
    CHECK(DialogScript::failures() == "");
  };
  // The options last from one call to the next, so each call states only what changes. The order
  // of the calls therefore matters.
  listedWith(DialogScript(kTemplate), "big, Customers, it's, orders");
  listedWith(DialogScript(kTemplate).check(kIncludeView, false), "Customers, it's, orders");
  // In a LIKE pattern % stands for any run of characters, so only names that contain an apostrophe
  // match.
  listedWith(DialogScript(kTemplate).setText(kTableNameLike, "%'%"), "it's");
  // Clears the pattern of the call before. The view big is still missing, because views were
  // switched off two calls earlier.
  listedWith(DialogScript(kTemplate).setText(kTableNameLike, "").check(kIncludeSystemTable),
             "Customers, it's, orders, sqlite_schema");
  // Brings back the list of the first call, with views and without system tables.
  listedWith(DialogScript(kTemplate).check(kIncludeSystemTable, false).check(kIncludeView),
             "big, Customers, it's, orders");
}

TEST_CASE_FIXTURE(WindowTest, "A report's table moves to the database that is chosen for it") {
  using enum dataExplorer::Id;
  // Has the same columns as the shop's orders, so the report's field still fits after the move.
  // Unlike the shop's table, it has a row.
  const SampleDatabase other(
      BackEnd::Sqlite, "CREATE TABLE orders(id integer, amount numeric); INSERT INTO orders VALUES (7, 1)");
  addSource("Other", other.server());
  LinkedReport report;
  addTable(report.tables, shop, "orders");
  report.show("orders.id");
  LocationCommand command;
  // The button in the location dialog opens the explorer, whose script chooses orders below Other.
  // Add ends the explorer, and OK then confirms the new location.
  CHECK(command.run(report.tables.database, DatabaseLocationRequest::Operation::SetLocation,
                    DialogScript(setLocationDialog::kTemplate).press(setLocationDialog::kAction).press(IDOK),
                    {DialogScript(kTemplate)
                         .expand(kTree, "ODBC")
                         .expand(kTree, "Other")
                         .click(kTree, "orders")
                         .press(kAdd)}) == 0);
  // The id 7 reads as 700. The shop's orders is empty, so the value can only come from the other
  // database.
  CHECK(report.read({&report.field("orders.id")}) == "700 ");  // in hundredths
}
