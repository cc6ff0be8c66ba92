/*
 * Changes real SQLite, Postgres and xBase tables behind an opened database and checks how
 * verification brings the stored table records back in line. A test adds its tables, marks the
 * fields that the report uses, alters the source and then verifies. Answers in user and the boxes
 * named with expectBox are prepared before the call that needs them. The outcome shows in the
 * error code, in changed and heard, in the records and links, and in rows that are read again. For
 * directories a puppet driver lists files from members of the fixture, so a test changes the
 * listing by changing those members.
 */
#include <filesystem>

#include "database/access/remembered_parameters.h"
#include "database/access/table_comparison.h"
#include "database/access/table_driver.h"
#include "database/access/tables/table_log_ons.h"
#include "database/access/tables/table_parameters.h"
#include "platform/window/application.h"
#include "support/without_display.h"
#include "tables_fixture.h"

using namespace vr;

namespace {

// The columns note and fax come first so that dropping them shifts the places of all the others.
// The one order belongs to customer 2, so a read through the link gives "Bob;" once, while a
// broken link would show in the rows.
constexpr char kShop[] =
    "CREATE TABLE orders(note varchar(9), customer integer, item varchar(10), amount integer);"
    "CREATE TABLE customers(fax varchar(9), id integer, name varchar(10));"
    "INSERT INTO orders VALUES ('x', 2, 'Pen', 5); INSERT INTO customers VALUES ('', 1, 'Ann'), ('', 2, "
    "'Bob')";

// Two linked tables with three used fields. The columns customer and id are used by the link
// alone, while item and fax are not used at all, and the tests rely on this difference.
struct ShopVerification : TablesTest {
  SampleDatabase shop;
  DBFieldHandle note, amount, name;

  explicit ShopVerification(BackEnd backEnd) : shop(backEnd, kShop) {
    addTable(shop, "orders");
    addTable(shop, "customers");
    // Field 1 of orders is customer, counted from 0 after note, and it is matched with id. The
    // link points at the table records, so both tables have to be added before it.
    DBLinkRecord link = {.from = &table(0), .fromFields = {1}, .to = &table(1)};
    link.FindIndexes(std::vector<std::string>{"id"});
    database.Connection().links.push_back(link);
    note = use("orders.note");
    amount = use("orders.amount");
    name = use("customers.name");
  }
  std::string nameOf(DBFieldHandle handle) {
    std::string text;
    // A handle whose field has been dropped makes the call fail, and that failure is turned into
    // "gone".
    return DBDefGetFieldName(database, handle, text) ? "gone" : text;
  }
};

// The directory "x2irxbse" lists two xBase files, in any file that exists.
struct DirectoryVerification : TablesTest {
  // The files are written while the members are initialised, which works because folder belongs to
  // the base and exists by then.
  std::string paths[2] = {writeFileTable("orders.dbf"), writeFileTable("people.dbf")};
  const char* const drivers[1] = {"XQBXBSE.DLL"};
  size_t current = 0, entryCount = 2;
  ListedPuppet puppet{"x2irxbse", {1, 3}};

  DirectoryVerification() {
    // Only the existence of the file decides, so renaming it is enough to make the directory get
    // lost.
    DEFINE_ENTRY(puppet, directory_entry, OpenDirectoryIfRecognizedEx,
                 [](const char* path, DriverFlag* recognized, auto...) {
                   *recognized = std::filesystem::exists(path);
                 });
    DEFINE_ENTRY(puppet, directory_entry, FirstDirectoryEntry,
                 [this](DriverHandle, DriverFlag* found, DriverMessage) {
                   current = 0;
                   *found = 1;
                 });
    // Advances before it compares. With two entries the calls give entry 0, then 1, then none;
    // with entryCount set to 1 the first step already ends the list.
    DEFINE_ENTRY(puppet, directory_entry, NextDirectoryEntry,
                 [this](DriverHandle, DriverFlag* found, DriverMessage) { *found = ++current < entryCount; });
    // The entry points into paths and drivers without copying them, so these must stay unchanged
    // while a caller still uses the entry.
    DEFINE_ENTRY(puppet, directory_entry, FetchDirectoryEntryFileInfo,
                 [this](DriverHandle, DirEntryFileInfo* info, DriverMessage) {
                   *info = {paths[current].c_str(), 1, drivers};
                 });
    // The content does not matter, as the puppet never opens the file.
    writeFile(folder / "shop.dir", "");
  }
};

}  // namespace

TEST_CASE("Verification follows columns that are added, retyped, renamed and dropped") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(backEnd);
    ShopVerification test(backEnd);
    CHECK(!DBDefHasChanged(test.database));
    test.expectBox("The database is up to date.");
    CHECK(test.verify({.showMessages = true}) == 0);
    CHECK(!test.changed);

    // The column amount is dropped and added again, so it keeps its name but gets another type and
    // another place. The two renames in customers can't be told from a drop and an add without
    // asking the user.
    test.shop.execute(
        "ALTER TABLE orders DROP COLUMN note; ALTER TABLE orders DROP COLUMN amount;"
        "ALTER TABLE orders ADD COLUMN amount varchar(4); ALTER TABLE orders ADD COLUMN due date;"
        "ALTER TABLE customers DROP COLUMN fax; ALTER TABLE customers RENAME COLUMN id TO number;"
        "ALTER TABLE customers RENAME COLUMN name TO title");
    CHECK(DBDefHasChanged(test.database));
    // Asking whether something has changed leaves the stored records alone: the dropped note is
    // still listed.
    CHECK(test.table(0).fields.front().name == "note");

    // There is no pair for note, so it is confirmed as dropped.
    test.user.pairs = MappingDialogs::Pairs{{"id", "number"}, {"name", "title"}};
    test.expectBox("\"orders\" has changed");
    test.expectBox("\"customers\" has changed");
    test.expectBox("The database is now up to date.");
    CHECK(test.verify({.showMessages = true}) == 0);
    CHECK(test.changed);
    // MapFields clears the list on each call, so this is the question about customers, the last
    // table. The dropped fax is missing from it because neither a field nor the link uses it.
    CHECK(test.user.unmapped == "id;name;");
    // Only used fields are reported. The renamed id was mapped for the link but does not appear,
    // and item, which merely moved to another place, does not either.
    CHECK(test.heard == "note>;amount>amount;.name>title;.");
    CHECK(test.nameOf(test.note) == "gone");
    CHECK(test.database.fields.Resolve(test.amount)->record().type == FieldType::String);
    // The link has followed id to number: order 2 still finds its customer, and the renamed field
    // still reads the name.
    CHECK(test.readTexts(test.name) == "Bob;");
    CHECK(!DBDefHasChanged(test.database));
  }
}

TEST_CASE("A dropped column is not taken for one whose name differs in letter case only") {
  ShopVerification test(BackEnd::Postgres);
  // Postgres folds unquoted names to lower case and keeps quoted ones, so name and "Name" are two
  // columns side by side.
  test.shop.execute(
      R"(ALTER TABLE customers ADD COLUMN "Name" varchar(10); UPDATE customers SET "Name" = 'Boss')");
  CHECK(test.verify() == 0);
  const DBFieldHandle twin = test.use("customers.Name");
  CHECK(test.readTexts(twin) == "Boss;");
  test.shop.execute(R"(ALTER TABLE customers DROP COLUMN "Name")");
  // An empty map confirms the loss. With no map the run would end as cancelled, and the twin would
  // not be dropped.
  test.user.pairs = MappingDialogs::Pairs{};
  CHECK(test.verify() == 0);
  // The question shows that the remaining name was not silently taken for "Name".
  CHECK(test.user.unmapped == "Name;");
  CHECK(test.nameOf(twin) == "gone");
  CHECK(test.readTexts(test.name) == "Bob;");

  // Now no twin is left, and a difference in letter case alone is matched without a question. Had
  // the user been asked, the empty map would have made the field "gone".
  test.shop.execute(R"(ALTER TABLE customers RENAME COLUMN name TO "NAME")");
  CHECK(test.verify() == 0);
  CHECK(test.nameOf(test.name) == "customers.NAME");
}

TEST_CASE("A dropped table is not taken for one whose name differs in letter case only") {
  // Each case adds a view by its location, runs drop and tells whether the view must still be
  // found. In the first two the dropped one leaves a namesake in other letter case, t or old."B",
  // which must not take its place.
  const struct {
    const char *location, *drop;
    bool stays;
  } cases[] = {
      {"public.T", R"(DROP VIEW "T")", false},  {"Old.b", R"(DROP SCHEMA "Old" CASCADE)", false},
      {"public.t", R"(DROP VIEW "T")", true},   {"PUBLIC.U", R"(DROP VIEW "T")", true},  // It was written so.
      {"public.U", R"(DROP VIEW "T")", true},   {"Sales.orders", R"(DROP VIEW "T")", true},
      {"dbo.orders", R"(DROP VIEW "T")", true},  // It comes from a server with other schemas.
  };
  for (const auto& c : cases) {
    CAPTURE(c.location);
    TablesTest test;
    // The column k tells which view was read: old."B" holds 'other', the views that may be found
    // hold 'it'.
    const SampleDatabase shop(BackEnd::Postgres, R"(
      CREATE VIEW t AS SELECT 'it' AS k; CREATE VIEW "T" AS SELECT 'it' AS k; CREATE VIEW u AS SELECT 'it' AS k;
      CREATE SCHEMA old; CREATE VIEW old."B" AS SELECT 'other' AS k;
      CREATE SCHEMA "Old"; CREATE VIEW "Old".b AS SELECT 'it' AS k;
      CREATE SCHEMA sales; CREATE VIEW sales.orders AS SELECT 'it' AS k)");
    test.addTable(shop, c.location, "one");
    const DBFieldHandle k = test.use("one.k");
    CHECK(test.readTexts(k) == "it;");
    shop.execute(c.drop);
    if (c.stays) {
      CHECK(test.readTexts(k) == "it;");
      CHECK(!DBDefHasChanged(test.database));
      continue;
    }
    // Reading and verifying must agree that the table is missing. If only one of them accepted the
    // namesake, a report could read data that verification rejects.
    CHECK(DBDefPrepareRead(test.database) == error::databaseFileNotFound);
    uint32_t differences = 0;
    CHECK(DBVerifyTable(test.database, 0, differences) == error::databaseFileNotFound);
  }
}

TEST_CASE("A table that moves to another database is found there in other letter case") {
  const SampleDatabase here(BackEnd::Postgres, R"(
    CREATE VIEW "Goods" AS SELECT 'here' AS k; CREATE VIEW parts AS SELECT 'here' AS k;
    CREATE SCHEMA "Sales"; CREATE VIEW "Sales"."Orders" AS SELECT 'here' AS k)");
  // Each name has its capitals the other way round from the first database, so "Goods" has to be
  // found as goods and parts as "Parts". An exact comparison would find none of them.
  const SampleDatabase there(BackEnd::Postgres, R"(
    CREATE VIEW goods AS SELECT 'there' AS k; CREATE VIEW "Parts" AS SELECT 'there' AS k;
    CREATE SCHEMA sales; CREATE VIEW sales.orders AS SELECT 'there' AS k)");
  for (const char* location : {"public.Goods", "public.parts", "Sales.Orders"})
    for (const bool takesSession : {false, true}) {
      CAPTURE(std::string(location));
      CAPTURE(takesSession);
      TablesTest test;
      test.addTable(here, location, "one");
      const DBFieldHandle k = test.use("one.k");
      CHECK(test.readTexts(k) == "here;");
      // A table can move in two ways: to a session that is already logged on, or by a new server
      // name and password in its stored log-on. Both have to find the same table.
      if (takesSession)
        REQUIRE(DBMoveTableToSession(test.table(0), location, TableKind::Recurring, test.logOn(there)) == 0);
      else
        REQUIRE(DBDefSetTableLogOnAll(test.database, 0,
                                      {{.serverName = there.server()}, kPostgresPassword}) == 0);
      CHECK(test.readTexts(k) == "there;");
      // No pairs are set, so a question about k would have been answered with a cancel. The result
      // 0 shows that the move needs no mapping.
      CHECK(test.verify() == 0);
      CHECK(test.readTexts(k) == "there;");
    }
}

TEST_CASE("A cancel leaves that table and the later ones as they were") {
  for (BackEnd backEnd : kBackEnds) {
    ShopVerification test(backEnd);
    // These are copies, taken before the change, to compare with what the cancelled run leaves
    // behind.
    const auto fields = test.table(0).fields;
    const DBLinkList links = test.database.Connection().links;
    test.shop.execute(
        "ALTER TABLE orders RENAME COLUMN customer TO buyer; ALTER TABLE customers DROP COLUMN fax");
    // No field uses customer, but the link does, so its new name has to be asked for. Without
    // pairs the user cancels.
    CHECK(test.verify() == error::userCancelled);
    CHECK(test.user.unmapped == "customer;");
    CHECK(!test.changed);
    CHECK(test.heard == "");
    CHECK(test.table(0).fields == fields);
    // The table customers has really lost fax, but the run stopped at orders before reaching it,
    // so all three old columns are still recorded.
    CHECK(test.table(1).fields.size() == 3);
    CHECK(test.database.Connection().links == links);
  }
}

TEST_CASE("A field that has become a memo is not mapped, and a link without its field goes") {
  ShopVerification test(BackEnd::Postgres);
  test.shop.execute("ALTER TABLE orders ALTER amount TYPE varchar(4000); ALTER TABLE orders DROP customer");
  // The user even maps amount to the column of the same name, and the field goes nevertheless: the
  // wider column has become a memo, which can't replace the string or number that a report uses.
  test.user.pairs = MappingDialogs::Pairs{{"amount", "amount"}};
  // The box appears without showMessages, because losing a link has to be told to the user.
  test.expectBox("orders");
  CHECK(test.verify() == 0);
  CHECK(test.user.unmapped == "customer;amount;");
  CHECK(test.nameOf(test.amount) == "gone");
  // The column customer has no pair and was the only field of the link, so nothing is left to link
  // by.
  CHECK(test.database.Connection().links.empty());
}

TEST_CASE("A string whose texts have become too long is not read until it has more room") {
  // The first number is how many short texts exist before, then comes the length of the text added
  // later, and last the length that is read after verification. A text of 2000 is cut to 1020, one
  // of 300 arrives whole.
  const struct {
    const char* table;
    int rows;  // that are there before
    size_t size, read;
  } cases[] = {
      {"t", 1, 300, 300},      {"t", 1, 2000, 1020},  // It stays a string: the report may group by it.
      {"t", 10'000, 300, 300}, {"t", 10'000, 2000, 1020},
      {"v", 10'000, 300, 300},  // Only the read has told that there is a long text behind the first rows.
  };
  for (BackEnd backEnd : kBackEnds) {
    for (const auto& c : cases) {
      CAPTURE(backEnd);
      CAPTURE(c.table);
      CAPTURE(c.rows);
      CAPTURE(c.size);
      TablesTest test;
      // The recursive query counts from 1 while i is below the number of rows, so it inserts
      // exactly that many short texts, and one row when the number is 1.
      const SampleDatabase shop(backEnd, R"(
        CREATE TABLE t(note text); CREATE VIEW v AS SELECT * FROM t;
        WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < )" +
                                             std::to_string(c.rows) + ") INSERT INTO t SELECT 'x' FROM n");
      test.addTable(shop, c.table);
      const DBFieldHandle note = test.use(std::string(c.table) + ".note");
      // The long text is inserted after the field was set up from the short ones, so the string
      // has too little room for it.
      shop.execute("INSERT INTO t VALUES ('" + std::string(c.size, 'y') + "')");
      test.expectBox("has a text of " + std::to_string(c.size) + " bytes");
      REQUIRE(DBDefPrepareRead(test.database) == 0);
      std::vector<std::byte> record(DBDefGetRecordSize(test.database));
      bool got = true;
      ErrorCode error = 0;
      while (got && !error) error = DBDefReadNextRecord(test.database, record, got);
      CHECK(error == error::databaseDllError);
      // The failed read is ended as well, before the verification that gives the field its new
      // size.
      DBDefEndRead(test.database);

      CHECK(test.verify() == 0);
      CHECK(test.user.unmapped == "");
      // Checks the last two rows only: a short text followed by the long one in its expected
      // length. The empty list of questions above shows that the room grew without asking the
      // user.
      CHECK(test.readTexts(note).ends_with("x;" + std::string(c.read, 'y') + ";"));
      CHECK(!DBDefHasChanged(test.database));
    }
  }
}

TEST_CASE("A computed column of numbers stays one when all its values go") {
  TablesTest test;
  // SQLite gives an expression such as i * 2 no declared type, so only the values tell that the
  // column holds numbers.
  const SampleDatabase shop(
      BackEnd::Sqlite,
      "CREATE TABLE t(i int); INSERT INTO t VALUES (1); CREATE VIEW v AS SELECT i * 2 AS n FROM t");
  test.addTable(shop, "v");
  // With no rows left there is nothing to tell the type from, and the recorded one must be kept
  // rather than replaced by a guess.
  shop.execute("DELETE FROM t");
  CHECK(!DBDefHasChanged(test.database));
  CHECK(test.verify() == 0);
  CHECK(test.table(0).fields[0].type == FieldType::Number);
}

TEST_CASE("A memo stays one when its long texts go") {
  for (BackEnd backEnd : kBackEnds) {
    TablesTest test;
    // The text of 300 characters makes the column a memo from the start.
    const SampleDatabase shop(
        backEnd, "CREATE TABLE t(note text); INSERT INTO t VALUES ('" + std::string(300, 'y') + "')");
    test.addTable(shop, "t");
    test.use("t.note");
    // The new column makes sure that verification has a real change to take over. Otherwise the
    // memo might stay one merely because the table was left alone.
    shop.execute("UPDATE t SET note = 'short'; ALTER TABLE t ADD COLUMN id int");
    CHECK(test.verify() == 0);
    CHECK(test.user.unmapped == "");
    CHECK(test.table(0).fields[0].type == FieldType::PersistentMemo);
    CHECK(test.table(0).fields.size() == 2);
  }
}

TEST_CASE("Where nobody can be told, a table does not lose its link") {
  // With a display the test starts itself again in a process without one, and that run goes past
  // this block. The pattern selects the test by the start of its title, so the two have to be
  // changed together.
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("Where nobody can be told*"));
    return;
  }
  ShopVerification test(BackEnd::Sqlite);
  const DBLinkList links = test.database.Connection().links;
  test.shop.execute("ALTER TABLE orders RENAME COLUMN customer TO buyer");
  // The user accepts that customer has no successor, which would remove the link. As no box can
  // say so, the run fails and changes nothing.
  test.user.pairs = MappingDialogs::Pairs{};
  CHECK(test.verify() == error::fieldsNotLinked);
  CHECK(!test.changed);
  CHECK(test.database.Connection().links == links);
  // With a successor for customer the link survives, there is nothing to tell, and the same run
  // succeeds.
  test.user.pairs = MappingDialogs::Pairs{{"customer", "buyer"}};
  CHECK(test.verify() == 0);
  CHECK(test.database.Connection().links.size() == 1);
}

TEST_CASE("A table that cannot be opened fails the run, after the others have been verified") {
  ShopVerification test(BackEnd::Sqlite);
  test.shop.execute("DROP TABLE orders; ALTER TABLE customers DROP COLUMN fax");
  uint32_t differences = 0;
  // Checks one table by its place: 0 is orders, which is gone, and 1 is customers, whose count of
  // columns fell from three to two.
  CHECK(DBVerifyTable(test.database, 0, differences) == error::databaseFileNotFound);
  CHECK(differences == table_status::kServerTableNotOpened);
  CHECK(DBVerifyTable(test.database, 1, differences) == 0);
  CHECK(differences == table_change::kFieldCount);

  test.expectBox("File could not be found: \"orders\"");
  // The error of orders is returned although customers was brought up to date. That changed is set
  // also shows that the single checks above had not taken the change over themselves.
  CHECK(test.verify() == error::databaseFileNotFound);
  CHECK(test.changed);
  CHECK(test.table(1).fields.size() == 2);
}

TEST_CASE("A session that was lost is no change, and a refused log-on is one") {
  ShopVerification test(BackEnd::Postgres);
  // The server ends the sessions while the database still holds them. The check has to log on
  // again instead of reporting a change.
  test.shop.postgres().killConnections();
  CHECK(!DBDefHasChanged(test.database));

  // Ends the sessions of this thread, so that the next check logs on anew and meets the wrong
  // password.
  REQUIRE(DBPhysicalManager::ThreadEnd() == 0);
  test.table(0).logOn->password = "wrong";
  uint32_t differences = 0;
  CHECK(DBVerifyTable(test.database, 0, differences) == error::serverNotOpened);
  CHECK(differences == table_status::kServerNotOpened);
}

TEST_CASE_FIXTURE(TablesTest,
                  "A procedure keeps its values through verification, also when that is cancelled") {
  const SampleDatabase shop(BackEnd::Postgres,
                            "CREATE TABLE t(a integer);"
                            "CREATE FUNCTION twice(n integer) RETURNS TABLE(word varchar) LANGUAGE sql "
                            "AS 'SELECT (2 * n)::varchar'");
  addTable(shop, "t");
  const DBParamList noValues;
  // The value list is given but empty: the parameter n gets its value only by the next call.
  REQUIRE(DBChooseTableEx(database, {.session = logOn(shop),
                                     .location = "public.twice",
                                     .kind = TableKind::StoredProcedure,
                                     .alias = "twice",
                                     .parameterValues = &noValues}) == 0);
  CHECK(DBDefSetParamValueText(database, {}, 0, "21") == 0);
  // Table 1 is the procedure. It refuses a text that is no integer and a second parameter that it
  // lacks, while table 0 has no parameters at all. None of these calls may disturb the 21.
  CHECK(DBDefSetParamValueText(database, 1, 0, "abc") == 28816);
  CHECK(DBDefSetParamValueText(database, 1, 1, "1") == error::invalidParameterValues);
  CHECK(DBDefSetParamValueText(database, 0, 0, "1") == error::badNumberOfFiles);
  CHECK(!DBDefHasChanged(database));

  // From here on the report uses a, so its rename has to be answered. The first run is cancelled,
  // the second gets the pair.
  use("t.a");
  shop.execute("ALTER TABLE t RENAME a TO b");
  CHECK(verify() == error::userCancelled);
  CHECK(database.Connection().parameterSets.size() == 1);
  user.pairs = MappingDialogs::Pairs{{"a", "b"}};
  CHECK(verify({.quiet = true}) == 0);
  std::string text;
  CHECK(DBDefParamValueText(database, {}, 0, text) == 0);
  CHECK(text == "21");

  REQUIRE(DBDefRemoveTable(database, "twice") == 0);
  // The procedure's table is gone, and after this run no parameter set may remain for it.
  CHECK(verify() == 0);
  CHECK(database.Connection().parameterSets.empty());
}

TEST_CASE_FIXTURE(TablesTest, "A data file is verified beside its moved report, whose read then ends") {
  REQUIRE(DBChooseTableForAlias(database, {.path = writeFileTable("people.dbf")}) == 0);
  use("people.NAME");
  // The stored path leads nowhere and differs from the real file in letter case too. Once
  // reportFolder is set, the file is found there by its name.
  table(0).SetFullPath("C:\\DATA\\PEOPLE.DBF");
  uint32_t differences = 0;
  CHECK(DBVerifyTable(database, 0, differences) == error::databaseFileNotFound);
  CHECK(differences == table_status::kFileNotOpened);
  database.Connection().reportFolder = folder / "";
  CHECK(!DBDefHasChanged(database));

  // Drops ID and widens NAME from 20 to 30. Nothing uses ID, so there is no question, and only
  // NAME is heard of.
  writeFileTable("people.dbf", "NAME C(30)");
  REQUIRE(DBDefPrepareRead(database, {.readRequired = false}) == 0);
  CHECK(verify() == 0);
  CHECK(heard == "NAME>NAME;.");
  // The read was prepared before the fields changed, so verification ends it; its record would no
  // longer match them.
  CHECK(!database.read);
  // The place where the file was found is not written back: the table keeps the path it was stored
  // with.
  CHECK(table(0).GetFullPath() == "C:\\DATA\\PEOPLE.DBF");
}

TEST_CASE_FIXTURE(TablesTest, "The tables of a dictionary that has moved ask for it once") {
  writeFileTable("orders.dbf");
  writeFileTable("returns.dbf");
  writeFile(folder / "old.ddf", "[xBase tables]\nOrders = orders.dbf\nReturns = returns.dbf\n");
  REQUIRE(DBChooseTableForAlias(database, {.path = folder / "old.ddf"}) == 0);
  CHECK(!DBDefHasChanged(database));

  std::filesystem::rename(folder / "old.ddf", folder / "new.ddf");
  uint32_t differences = 0;
  CHECK(DBVerifyTable(database, 1, differences) == error::databaseFileNotFound);
  CHECK(differences == table_status::kDictionaryNotOpened);
  // One answer and one box for two tables. The place given for the first has to serve the second
  // as well, or a second question would find no answer.
  user.answers = {folder / "new.ddf"};
  expectBox("Please give the location");
  CHECK(verify() == 0);
  CHECK(user.shown.size() == 1);
  CHECK(table(1).dictionaryFile == folder / "new.ddf");
}

TEST_CASE_FIXTURE(TablesTest, "A table keeps its own file when the dictionary names one that is missing") {
  writeFileTable("orders.dbf");
  writeFile(folder / "shop.ddf", "[xBase tables]\nOrders = orders.dbf\n");
  REQUIRE(DBChooseTableForAlias(database, {.path = folder / "shop.ddf"}) == 0);
  // The dictionary now names a file that does not exist, but the table still knows orders.dbf and
  // goes on with it.
  writeFile(folder / "shop.ddf", "[xBase tables]\nOrders = lost.dbf\n");
  CHECK(verify() == 0);
  std::filesystem::remove(folder / "orders.dbf");
  // With its own file gone too, the table has nothing to fall back on, and the box names the file
  // that the dictionary asks for.
  expectBox("File could not be found: \"lost.dbf\"");
  CHECK(verify() == error::databaseFileNotFound);
}

TEST_CASE_FIXTURE(DirectoryVerification,
                  "The tables of a directory follow it, and one that it has lost is sought") {
  REQUIRE(DBChooseTableForAlias(database, {.path = folder / "shop.dir"}) == 0);
  CHECK(!DBDefHasChanged(database));

  std::filesystem::rename(folder / "shop.dir", folder / "moved.dir");
  expectBox("Please give the location");
  // No answer is prepared yet, so the question about the lost directory ends in a cancel. The next
  // run asks again and succeeds.
  CHECK(verify() == error::userCancelled);
  user.answers = {folder / "moved.dir"};
  expectBox("Please give the location");
  CHECK(verify() == 0);
  CHECK(table(1).databaseFile->path == folder / "moved.dir");

  // The directory itself is still found but no longer lists people.dbf. The missing entry is named
  // first, then another directory is asked for.
  entryCount = 1;
  expectBox("File could not be found: \"people\"");
  expectBox("Please give the location");
  CHECK(verify() == error::userCancelled);
}

TEST_CASE_FIXTURE(DirectoryVerification, "One entry of a directory is added under an alias") {
  DBFileTableRequest request = {.path = folder / "shop.dir", .tableName = "people.dbf", .alias = "Staff"};
  CHECK(DBChooseTableForAlias(database, request) == 0);
  CHECK(DBFirstTableName(database) == "Staff");
  CHECK(table(0).fileName == "people.dbf");
  // The same request again fails on its alias, not on the file.
  CHECK(DBChooseTableForAlias(database, request) == error::aliasExists);
  // The failed additions leave no half-added table behind, as the count below shows.
  request = {.path = request.path, .tableName = "nobody"};
  CHECK(DBChooseTableForAlias(database, request) == error::databaseFileNotFound);
  CHECK(database.Connection().Tables().size() == 1);
}

TEST_CASE_FIXTURE(DirectoryVerification, "A further entry of a directory brings only the links of its own") {
  const char* const fromFields[] = {"NAME"};
  // The driver reports one link, from NAME in orders.dbf to people.dbf. The callback hands out the
  // address of links, so these locals have to outlive each addition.
  DirFileLink link = {paths[0].c_str(), paths[1].c_str(), 1, fromFields};
  DirFileLinks links = {1, &link};
  DEFINE_ENTRY(
      puppet, directory_entry, FetchDirectoryEntryFileLinks,
      [&](DriverHandle, const FileLinksRequest*, DirFileLinks** out, DriverMessage) { *out = &links; });
  DBLinkList& present = database.Connection().links;
  auto add = [&](const char* name, const char* alias) {
    return DBChooseTableForAlias(database, {.path = folder / "shop.dir", .tableName = name, .alias = alias});
  };
  CHECK(add("orders.dbf", "Orders") == 0);
  // The other end of the link is not in the database yet, so there is nothing to connect.
  CHECK(present.empty());
  CHECK(add("people.dbf", "People") == 0);
  REQUIRE(present.size() == 1);
  // Marks the first link with a join type of its own, so that a later addition that rebuilt it
  // would be noticed.
  present[0].joinType = SQLJoinType::LeftOuter;
  // The same file under a second alias gets its own link, and the first one stays.
  CHECK(add("people.dbf", "Bosses") == 0);
  REQUIRE(present.size() == 2);
  CHECK(present[1].to->name == "Bosses");

  // The old path is moved into people, which keeps the text alive that toFile points to, while the
  // directory now lists notes.dbf in its place.
  const std::string people = std::exchange(paths[1], writeFileTable("notes.dbf"));
  link.toFile = people.c_str();
  CHECK(add("notes.dbf", "Notes") == 0);
  // The reported link still joins orders and people. Neither of them is the table being added, so
  // it must not be added again.
  CHECK(present.size() == 2);
  CHECK(present[0].joinType == SQLJoinType::LeftOuter);
}

TEST_CASE_FIXTURE(DirectoryVerification,
                  "Among entries that differ in letter case, the one that is named is taken") {
  // The directory now lists People.dbf before people.dbf. An exact name has to win although the
  // other entry comes first, and a full path counts like a name.
  paths[0] = writeFileTable("People.dbf");
  const struct {
    std::string name, taken;
  } cases[] = {{"people.dbf", "people.dbf"},
               {"People.dbf", "People.dbf"},
               {folder / "people.dbf", "people.dbf"},
               {"PEOPLE.DBF", "People.dbf"}};  // the first that is like it
  for (const auto& c : cases) {
    CAPTURE(c.name);
    // The place of the case in the array makes the aliases t0 to t3, as a repeated alias would be
    // refused.
    const DBFileTableRequest request = {
        .path = folder / "shop.dir", .tableName = c.name, .alias = "t" + std::to_string(&c - cases)};
    REQUIRE(DBChooseTableForAlias(database, request) == 0);
    CHECK(database.Connection().Tables().back()->fileName == c.taken);
  }
  expectBox("The database is up to date.");
  CHECK(verify({.showMessages = true}) == 0);
  // Verification has to find the exact entry as well: the first table must not slip to People.dbf,
  // which is listed first.
  CHECK(table(0).fileName == "people.dbf");
}
