/*
 * Moves tables to another server or file by calling MoveToChoice and ChangePlace directly. A copy
 * of the table's record takes its new place from an explorer choice, then ChangePlace brings that
 * into the connection and may ask whether the other tables shall follow. One choice is read from
 * the explorer's tree after a log-on, and the others are filled in by the tests. Where data is
 * read after a move, DBDefVerify runs in between.
 */
#include "designer/database/location/relocation.h"

#include <filesystem>

#include "database/access/registry/log_on.h"
#include "database/access/tables/choose_tables.h"
#include "engine/servers/server_report.h"
#include "framework/base/text.h"
#include "platform/window/script.h"
#include "support/xbase_tables.h"

namespace vr {
namespace {

constexpr char kAboutServers[] = "Propagate server and database changes across tables",
               kAboutLocations[] = "Propagate location changes across tables";

// The new connection becomes the last one in the explorer, where chooseInExplorer looks for it, so
// this has to be called first.
DBSessionHandle logOnTo(const SampleDatabase& sample) {
  DBClientLogOn client = {
      .driverName = kSqlDriver,
      .logOn = sample.isSqlite() ? sqliteLogOn(sample.server()) : postgresLogOn(sample.server())};
  DBSessionHandle session = kNoSession;
  must(DBLogOnServerByName(client, session));
  return session;
}

// What the explorer answers for a table of the server that was logged on last.
DataExplorerChoice chooseInExplorer(std::string_view table) {
  // Goes from the root's first child, the connections, to the last server below it. Each node is
  // opened before its children are asked for.
  DataExplorerScope explorer({.chooseOnly = true});
  explorer->DiscardTree();
  ExplorerNode& connections = explorer->GetRoot().GetChild(0);
  must(explorer->OpenNode(connections));
  ExplorerNode& server = connections.GetChild(connections.GetChildCount() - 1);
  must(explorer->OpenNode(server));
  ExplorerNode* const chosen = server.FindChildByName(table);
  // A null pointer stops the test here, before AddNodes would be given it.
  REQUIRE(chosen);
  must(explorer->AddNodes({&chosen, 1}));
  return explorer->GetChoice();
}

std::string pathsOf(const LinkedTables& tables) {
  std::string paths;
  for (const auto& table : tables.database.Connection().Tables()) paths += table->GetFullPath() + " ";
  return paths;
}

}  // namespace

TEST_CASE("All tables of a server move to another one, where a column has another name") {
  // The INSERT statements name no columns, so the same text fills both databases although the
  // second column is pieces in one and quantity in the other.
  const std::string rows =
      "INSERT INTO orders VALUES (1, 2), (2, 3), (2, 5); INSERT INTO items VALUES (1, 'Tea'), (2, 'Ham')";
  const SampleDatabase here(BackEnd::Sqlite,
                            "CREATE TABLE orders(item int, pieces int); "
                            "CREATE TABLE items(id int, name varchar(9)); " +
                                rows),
      there(BackEnd::Postgres,
            "CREATE TABLE orders(item int, quantity int); "
            "CREATE TABLE items(id int, name varchar(9)); " +
                rows);
  LinkedReport report;
  for (const char* name : {"orders", "items"}) addTable(report.tables, here, name);
  report.tables.link({"orders.item", "items.id"});
  report.show("orders.pieces");
  report.show("items.name");
  RDFieldDefinition& total = report.show(report.summary(report.field("orders.pieces")), &report.footer(0));
  // The three orders join to Tea, Ham and Ham, and the grand total 2 + 3 + 5 = 10 is read as 1000
  // beside each of them.
  const std::string before = report.read({&report.field("items.name"), &total});
  CHECK(before == "Tea 1000 Ham 1000 Ham 1000 ");  // in hundredths

  DBOpenedDatabase& database = report.tables.database;
  DBTableRecord& orders = report.tables.table("orders");
  DBTableRecord copy = orders;
  logOnTo(there);
  must(MoveToChoice(copy, chooseInExplorer("public.orders")));
  bool othersFollow = false;
  DialogScript::answer(kAboutServers, IDYES);
  // Only orders was chosen in the explorer. The yes brings items along, and its path shows that it
  // was found on the new server as "public.items".
  CHECK(ChangePlace(nullptr, database.Connection(), orders, copy, SharingQuestion::AboutServers,
                    othersFollow) == 0);
  CHECK(othersFollow);
  CHECK(pathsOf(report.tables) == "public.orders public.items ");
  {
    // The mapping must be alive while DBDefVerify runs, hence the block around both. It pairs the
    // report's pieces with the new column quantity.
    const MappedColumns mapped = {{"pieces", "quantity"}};
    must(DBDefVerify(database, {.silently = true}));
  }
  // Once the old tables are dropped, equal figures can only have come from the new server.
  here.execute("DROP TABLE orders; DROP TABLE items");
  CHECK(report.read({&report.field("items.name"), &total}) == before);
  CHECK(DialogScript::failures() == "");
}

// Three folders with the same tables, and a catalogue in each.
struct MovedFiles {
  // Both places get the same files, so a table can be found in the other one by the same relative
  // path. The catalogues name their files relative to the folder in which they lie.
  MovedFiles() {
    for (const char* place : {"old", "new"}) {
      std::filesystem::create_directories(folder / place + "/more");
      for (const char* name : {"orders", "more/items"})
        writeXBaseTable(folder / place + "/" + name + ".dbf", {"ID N(4,0)", {"1"}});
      writeFile(folder / place + "/all.ddf", "[xBase tables]\nOrders = orders.dbf\nItems = more/items.dbf\n");
    }
  }
  // Moves the first table to what is chosen, with this answer to the question about the others.
  std::string move(const DataExplorerChoice& choice, int answer) {
    // MoveToChoice changes the copy alone, so when it fails the table in the connection is as it
    // was and ChangePlace is not reached.
    DBTableRecord& table = *tables.database.Connection().Tables()[0];
    DBTableRecord copy = table;
    if (auto e = MoveToChoice(copy, choice)) return "error " + std::to_string(e.value);
    // An answer of 0 stands for a move that asks nothing: none is queued, the move must succeed,
    // and no other table may follow.
    if (answer) DialogScript::answer(kAboutLocations, answer);
    bool othersFollow = false;
    const ErrorCode result = ChangePlace(nullptr, tables.database.Connection(), table, copy,
                                         SharingQuestion::AboutLocations, othersFollow);
    CHECK(result == (answer == IDCANCEL ? error::userCancelled : ErrorCode()));
    CHECK(othersFollow == (answer == IDYES));
    std::string paths = pathsOf(tables);
    // The test folder's own path is cut out, which leaves texts such as "/old/orders.dbf" that are
    // the same wherever the folder lies.
    QMString::Replace(paths, folder.path, "");
    return paths;
  }

  // Members are destroyed in reverse order, so the tables go before the folder that holds their
  // files.
  TestFolder folder;
  LinkedTables tables;
};

TEST_CASE_FIXTURE(MovedFiles, "Files of one folder move together") {
  tables.addFile("a", folder / "old/orders.dbf");
  tables.addFile("b", folder / "old/orders.dbf");
  tables.addFile("c", folder / "old/more/items.dbf");
  // This table has a file name of its own for which no file was written. It must follow to
  // "/new/letters.dbf" all the same, because its folder is the shared one.
  tables.addFile("d", folder / "old/orders.dbf").fileName = "letters.dbf";
  const std::string unmoved = "/old/orders.dbf /old/more/items.dbf /old/letters.dbf ";
  const DataExplorerChoice choice = {.tableName = "orders", .directory = folder / "new/orders.dbf"};
  CHECK(move(choice, IDCANCEL) == "/old/orders.dbf " + unmoved);
  // The tables b and d lie in /old like the first one and follow it, while c lies in /old/more and
  // stays.
  CHECK(move(choice, IDYES) == "/new/orders.dbf /new/orders.dbf /old/more/items.dbf /new/letters.dbf ");
  CHECK(move({.directory = folder / "old/more/items.dbf"}, IDNO) ==
        "/old/more/items.dbf /new/orders.dbf /old/more/items.dbf /new/letters.dbf ");
  // The choice gives a catalogue but no table in it, so MoveToChoice fails and the paths of the
  // last move remain.
  CHECK(move({.directory = folder / "new/all.ddf"}, 0) ==
        "error " + std::to_string(error::databaseFileNotFound.value));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(MovedFiles, "The tables of a catalogue are found in another") {
  must(DBChooseTableForAlias(tables.database, {.path = folder / "old/all.ddf"}));
  // The catalogue brought in both tables. The yes looks up the second one in the new catalogue
  // too, and both then refer to that as their dictionary file.
  CHECK(move({.tableName = "Orders", .directory = folder / "new/all.ddf"}, IDYES) ==
        "/new/orders.dbf /new/more/items.dbf ");
  for (const auto& table : tables.database.Connection().Tables())
    CHECK(table->dictionaryFile == folder / "new/all.ddf");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(MovedFiles, "No other table takes the place of one that the new catalogue lacks") {
  must(DBChooseTableForAlias(tables.database, {.path = folder / "old/all.ddf"}));
  writeFile(folder / "new/few.ddf", "[xBase tables]\nOrders = orders.dbf\n");
  // The new catalogue lists Orders alone. Items has no counterpart there, so no question comes up
  // and it stays in its old place.
  CHECK(move({.tableName = "Orders", .directory = folder / "new/few.ddf"}, 0) ==
        "/new/orders.dbf /old/more/items.dbf ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(MovedFiles, "A file's table can move to a server, and back") {
  // The file holds 1 and the server 7, so the rows that are read tell which place is in use.
  const SampleDatabase server(BackEnd::Sqlite, "CREATE TABLE orders(id int); INSERT INTO orders VALUES (7)");
  tables.addFile("orders", folder / "old/orders.dbf");
  tables.use("orders.ID");
  CHECK(tables.rows() == std::vector<std::string>{"1"});
  CHECK(move({.kind = ExplorerNodeKind::Server, .session = logOnTo(server)}, 0) == "orders ");
  must(DBDefVerify(tables.database, {.silently = true}));
  CHECK(tables.rows() == std::vector<std::string>{"7"});
  CHECK(move({.directory = folder / "new/orders.dbf"}, 0) == "/new/orders.dbf ");
  must(DBDefVerify(tables.database, {.silently = true}));
  CHECK(tables.rows() == std::vector<std::string>{"1"});
}

TEST_CASE_FIXTURE(MovedFiles, "A server's table takes its other aliases along to a file") {
  const SampleDatabase server(BackEnd::Sqlite, "CREATE TABLE orders(id int); CREATE TABLE items(id int)");
  for (const char* name : {"orders", "items"}) addTable(tables, server, name);
  DBConnectionRecord& connection = tables.database.Connection();
  DBTableRecord again = *connection.Tables()[0];
  again.name = "again";
  connection.Append(again);
  // The record is appended once more with the same location but another kind, to show that the
  // location alone does not make a table follow.
  again.name = "procedure of that name";
  again.kind = TableKind::StoredProcedure;
  connection.Append(again);
  const DataExplorerChoice choice = {.directory = folder / "new/orders.dbf"};
  CHECK(move(choice, IDCANCEL) == "orders items orders orders ");
  // The yes moves the first table and "again", which is the same server table under another alias.
  // The table items has another location and the procedure another kind, so both stay.
  CHECK(move(choice, IDYES) == "/new/orders.dbf items /new/orders.dbf orders ");
  CHECK(connection.Tables()[2]->name == "again");
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr
