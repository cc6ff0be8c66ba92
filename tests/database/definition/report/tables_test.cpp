/*
 * Changes the tables of a report's database and checks both the returned code and the state that
 * is left behind. The cases link, rename, remove, move and verify tables, look up their columns,
 * and follow the sessions that they use. Where data is read, the rows come from real SQLite or
 * PostgreSQL databases, so a change counts as right when the expected rows still arrive. Tables
 * are addressed by position, which shifts when one before them is removed, and several cases
 * depend on the order of their steps for that reason.
 */
#include "database/access/registry/driver_registry.h"
#include "database/definition/log_on_services.h"
#include "database/definition/observers.h"
#include "database/definition/table_list.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "report/definition/verification.h"
#include "shop.h"

using namespace vr;

namespace {

std::string locationOf(const DBDatabaseDefinition& database, uint16_t table) {
  DBTableLocation location;
  must(database.GetTableLocation(table, location));
  return location.location;
}

}  // namespace

TEST_CASE_FIXTURE(Shop, "A link takes the place of the one before, and one that is refused changes nothing") {
  useSqlite();
  using enum SQLJoinType;
  // The first link is the one that is accepted, and each later row breaks one rule: two fields
  // against one, no fields, a field position past the end, an unknown join type, a table linked to
  // itself, and a table position that does not exist. The last has an error code of its own.
  const struct {
    DBLinkInfo link;
    ErrorCode result;
  } cases[] = {
      {{kOrders, kCustomers, {0}, {0}, LeftOuter, DBLookupType::Product, true, 0}, 0},
      {{kOrders, kCustomers, {1, 0}, {0}}, error::fieldsNotLinked},
      {{kOrders, kCustomers, {}, {}}, error::fieldsNotLinked},
      {{kOrders, kCustomers, {4}, {0}}, error::fieldsNotLinked},  // It has four fields.
      {{kOrders, kCustomers, {1}, {0}, SQLJoinType(12)}, error::fieldsNotLinked},
      {{kOrders, kOrders, {1}, {0}}, error::fieldsNotLinked},
      {{kOrders, 2, {1}, {0}}, error::notSupported},
  };
  DBLinkInfo stored;
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    CHECK(database().AddLink(c.link) == c.result);
    // The report already has a link between the two tables, so the count stays at 1 even for the
    // accepted one, which replaces it. After a refusal the stored link must still equal the first
    // row in all its parts.
    CHECK(database().GetLinkCount() == 1);
    CHECK(database().GetLinkInfo(0, stored) == 0);
    CHECK(stored == cases[0].link);
  }
  // A link has a direction. Asking for it the wrong way round returns 0 but leaves it in place, as
  // the count shows.
  CHECK(database().RemoveLink(kCustomers, kOrders) == 0);
  CHECK(database().GetLinkCount() == 1);
  CHECK(database().RemoveLink(kOrders, kCustomers) == 0);
  CHECK(database().GetLinkInfo(0, stored) == error::notSupported);
}

TEST_CASE_FIXTURE(Shop, "A renamed table keeps its fields and links, and takes no other's name") {
  // The expected rows are taken from the database itself before the rename, so they do not depend
  // on the alias.
  const Texts expected = firstColumnOf(useSqlite().query(kShopSelect));
  RDFieldDefinition& name = fieldOf(definition(), "customers.name");
  showField(*definition().GetSection(AreaKind::Detail), name);
  // Names are compared without regard to letter case, so "Orders" clashes with "orders".
  CHECK(database().SetTableAlias(kCustomers, "Orders") == error::aliasExists);
  CHECK(database().SetTableAlias(kCustomers, "") == error::notSupported);
  // A table may take its own name in other letter case, as only the names of other tables stand in
  // the way.
  CHECK(database().SetTableAlias(kCustomers, "Customers") == 0);
  CHECK(database().SetTableAlias(kCustomers, "buyers") == 0);
  CHECK(name.GetFormulaName() == "buyers.name");
  // The rows are read after storing and loading, so the field and the link must have been stored
  // under the new alias.
  reopen();
  CHECK(recordsOf(database(), "orders.id orders.amount buyers.name") == expected);
}

TEST_CASE("A table is removed with its links and idle fields, but not while it is used or read") {
  TestReport report;
  report.database().linkTables();
  DBDatabaseDefinition& database = report.database().definition();
  // This field is fetched but nothing refers to it. It must not keep the table from being removed,
  // and it must go with the table.
  report.field("Customers.Country");
  // Either way of counting a reference is enough to refuse the removal. The reference ends with
  // each pass, so the two are tried apart and none is left when the table is removed below.
  for (const CountedAs as : {CountedAs::Use, CountedAs::Hold}) {
    const FieldReference name(nullptr, &report.field("Customers.Name"), as);
    CHECK(database.RemoveTable(1) == error::tableInUse);
  }
  // This reference keeps a field of the other table in use. It gives the read something to fetch,
  // and it is the one field expected to survive.
  const FieldReference amount(nullptr, &report.field("Orders.Amount"));
  // No field of Customers is referenced any more, so the refusal here comes from the read alone.
  // EndRead has to come before the removal that succeeds.
  must(database.PrepareRead());
  CHECK(database.RemoveTable(1) == error::databaseAlreadyRead);
  database.EndRead();

  CHECK(database.RemoveTableByName("Nothing") == error::databaseFileNotFound);
  CHECK(database.RemoveTableByName("Customers") == 0);
  CHECK((database.GetTableCount() == 1 && database.GetLinkCount() == 0));
  CHECK(report.fields().GetFields(FieldKind::Database) == std::vector{amount.get()});
  CHECK(report.errors.empty());
}

TEST_CASE("Columns are found after their tables have changed") {
  TestReport report;
  DBDatabaseDefinition& database = report.database().definition();
  // Both calls return an error code, where 0 is success, so the info is asked for only when the
  // handle was found. The answer is built from the column's info and not from the text asked for:
  // "customers:NAME" yields "Customers.Name".
  const auto found = [&](std::string_view name) {
    DBFieldHandle handle = kNoFieldHandle;
    DBColumnInfo info;
    const bool known = !database.FindQualifiedField(name, handle) && !database.GetColumnInfo(handle, info);
    return known ? info.tableAlias + "." + info.name : "none";
  };
  // The one scripted answer belongs to the box that the case opens itself at its end, so the
  // lookups that find nothing are expected to do so without a message.
  DialogScript::answer("the only box", IDOK);
  CHECK(found("Customers.Name") == "Customers.Name");
  CHECK(found("customers:NAME") == "Customers.Name");
  // The column was not looked up before it was dropped, but others of its table were. A lookup
  // must not answer from what was known earlier, and the remaining columns must still be found.
  report.database().dropColumn("Customers.Id");
  CHECK(found("Customers.Id") == "none");
  CHECK(found("Customers.Name") == "Customers.Name");
  // Customers moves from position 1 to 0 when the first table goes, which is why the rename below
  // addresses table 0.
  must(database.RemoveTable(0));
  CHECK(found("Customers.Country") == "Customers.Country");
  must(database.SetTableAlias(0, "People"));
  CHECK(found("Customers.Country") == "none");
  QMMessageBox(nullptr, "the only box", "", MB_OK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Observers forget the tables and fields that go") {
  const auto database = TestDatabase::NewDefinition();
  const DBTableRefs tables = database->CollectTables();
  REQUIRE(tables.size() == 2);
  // The references below point to objects that this list holds, so the list has to live as long as
  // they are used.
  const DBFieldRefs fields = tables[1]->GetFieldRefs();
  REQUIRE(fields.size() == 3);
  const DBFieldRef& name = **std::ranges::find(fields, "Name", &DBFieldRef::GetName);
  const DBFieldRef& country = **std::ranges::find(fields, "Country", &DBFieldRef::GetName);
  CHECK(tables[1]->GetTableText() == "Customers");
  CHECK((name.GetTableName() == "Customers" && name.GetLength() == 41));

  // The observer of the dropped column stays a valid object, but it has no target and answers with
  // empty texts. Its neighbour in the same table is untouched.
  TestDatabase(*database).dropColumn("Customers.Name");
  CHECK((!name.GetTarget() && name.GetQualifiedName() == "" && name.GetTableName() == ""));
  CHECK(country.GetQualifiedName() == "Customers.Country");
  must(database->RemoveTable(1));
  // The observer of the removed table is refreshed by hand, after which it must report no fields.
  // The other table's observer keeps its own.
  tables[1]->Refresh();
  CHECK((!tables[1]->HasFields() && !country.GetTarget() && tables[0]->HasFields()));
}

TEST_CASE_FIXTURE(Shop, "Data files move to another folder, and server tables stay") {
  useXBase();
  CHECK(!database().UsesSeveralDrivers());
  SqliteDatabase(folder / "other.db").execute(kShopTables);
  // The third table lies on a server driver, so the report now uses two drivers and has one
  // location that is a table's name and not a path.
  addServerTable(sqliteLogOn(folder / "other.db"), "orders", "archive");
  CHECK(database().UsesSeveralDrivers());

  // An empty path is accepted with 0.
  CHECK(database().SetLocationFromPath("") == 0);
  // Only the folder of this path counts. The file name "any.dbf" is dropped and each data file
  // keeps its own, so here/orders.dbf becomes there/orders.dbf, though no such folder was made.
  CHECK(database().SetLocationFromPath(folder / "there/any.dbf") == 0);
  CHECK(locationOf(database(), kOrders) == folder / "there/orders.dbf");
  CHECK(locationOf(database(), kCustomers) == folder / "there/customers.dbf");
  CHECK(locationOf(database(), 2) == "orders");
}

TEST_CASE_FIXTURE(Shop, "New locations are passed on to another report") {
  Shop other;
  DBTableList list;
  // The list is filled before the change and its content marked as the stored state, then filled
  // again after it, so it can tell the other report which old location became which new one.
  // Marking after the change would leave nothing to tell.
  const auto passOn = [&](auto change) {
    database().GetTableLocations(list);
    list.KeepCurrentAsStored();
    change();
    database().GetTableLocations(list);
    other.database().ApplyTableLocations(list);
  };
  SUBCASE("files, each moved once") {
    useXBase();
    // The two moves form a chain: orders to customers, and customers to new. The other report's
    // table at orders must end at customers. Were the moves applied one after the other, it would
    // be carried on to new.dbf.
    const std::string orders = folder / "here/orders.dbf", customers = folder / "here/customers.dbf";
    must(other.database().AddTableAtLocation({orders}));
    passOn([&] {
      must(database().SetTableLocation(kOrders, {customers}));
      must(database().SetTableLocation(kCustomers, {folder / "new.dbf"}));
    });
    CHECK(locationOf(other.database(), 0) == customers);
  }
  SUBCASE("a server, also for a table that the first report lacks") {
    // Each of the three databases has a table "notes" with a different word in it, so the row that
    // is read tells which file it came from.
    useSqlite().execute("CREATE TABLE notes(line varchar(9)); INSERT INTO notes VALUES ('old')");
    SqliteDatabase(folder / "new.db")
        .execute("CREATE TABLE notes(line varchar(9)); INSERT INTO notes VALUES ('new')");
    SqliteDatabase(folder / "archive.db")
        .execute("CREATE TABLE notes(line varchar(9)); INSERT INTO notes VALUES ('archived')");
    // The first report has no table "notes". This one has to move because it lies on the same
    // server as orders, whose log-on changes.
    other.addServerTable(sqliteLogOn(folder / "here/shop.db"), "notes");
    // This connect text names no database, so the table still belongs to the server that moves.
    other.database().GetOpenedDatabase().Connection().Tables().back()->connectBuffer =
        std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText("SSLMode=require"));
    // The log-on texts are the same as for the table before, but the connect text names
    // archive.db. The table must therefore stay where it is.
    other.addServerTable(sqliteLogOn(folder / "here/shop.db"), "notes", "led_elsewhere");
    DBTableRecord& archived = *other.database().GetOpenedDatabase().Connection().Tables().back();
    archived.connectBuffer =
        std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText("Database=" + folder / "archive.db"));
    // Without its session the table has to be logged on anew from its texts when it is read.
    archived.session = kNoSession;
    passOn([&] { must(database().SetTableLogOnInfo(kOrders, {.server = folder / "new.db"}, true)); });
    CHECK(recordsOf(other.database(), "notes.line") == Texts{"new"});
    CHECK(recordsOf(other.database(), "led_elsewhere.line") == Texts{"archived"});
  }
  SUBCASE("a server that writes the table's name in other letter case") {
    const PostgresDatabase before = usePostgres();
    PostgresDatabase now;
    // PostgreSQL folds an unquoted name to lower case, so the new table is found only if its name
    // is taken over from the server as "Orders".
    now.execute(kShopTables + std::string("ALTER TABLE orders RENAME TO \"Orders\""));
    now.registerDataSource(now.name());
    other.addServerTable(postgresLogOn(before.name()), "public.orders", "orders");
    passOn([&] {
      must(
          database().SetTableLogOnInfo(kOrders, {.server = now.name(), .password = kPostgresPassword}, true));
    });
    other.givePassword();
    for (DBDatabaseDefinition* moved : {&database(), &other.database()})
      CHECK(recordsOf(*moved, "orders.id") == Texts{"10", "11", "12"});
  }
}

TEST_CASE_FIXTURE(Shop, "A session is found while tables use it, and ends with the report") {
  useSqlite();
  const DBLogOnTexts logOn = sqliteLogOn(folder / "here/shop.db");
  // This call looks for a session and opens none, as the next one shows: after the release it
  // finds nothing.
  CHECK(LogOnServerForTables(kSqlDriver, logOn) != kNoSession);
  CHECK(database().ReleaseSessions() == 0);
  CHECK(LogOnServerForTables(kSqlDriver, logOn) == kNoSession);
  CHECK(database().ConnectSessions() == 0);
  CHECK(LogOnServerForTables(kSqlDriver, logOn) != kNoSession);
  // No call releases the sessions here. The end of the report has to do it.
  report = nullptr;
  CHECK(LogOnServerForTables(kSqlDriver, logOn) == kNoSession);
}

TEST_CASE_FIXTURE(Shop, "A connection text gives a session, and a command a table on it") {
  const std::string server = folder / "here/shop.db";
  SqliteDatabase(server).execute(kShopTables);
  const std::string text = "Data Source=" + server + ";User ID=ann;Password=hidden";

  DBSessionHandle session = kNoSession;
  CHECK(LogOnWithConnectString("xqsado", "OLE DB", text, session) == 0);
  // The user is part of what identifies a session: ann's is found on the same server where bob's
  // is not. The password is not needed for the search.
  CHECK(LogOnServerForTables("xqsado", {.serverName = server, .userId = "ann"}) == session);
  CHECK(LogOnServerForTables("xqsado", {.serverName = server, .userId = "bob"}) == kNoSession);
  // The session was opened by this case and not by a report, so it has to be released here.
  must(DBRegistry().ReleaseSession(session));

  CHECK(database().AddActiveDataSource(text, "SELECT 1") == 0);
  std::string alias;
  DBDriverInfo info;
  DBTablePrivateData command;
  must(database().GetTableAlias(0, alias));
  must(database().GetTableDllInfo(0, info));
  must(database().GetTablePrivateData(0, command));
  CHECK((alias == "ado" && info.descriptiveName == "Vivuda Zero (ADO)" && info.onServer));
  // The command is kept in the table's private data with its closing null byte, which therefore
  // counts in the expected text.
  CHECK(command == DBTablePrivateData{4, std::string("SELECT 1") + '\0'});
  must(report->DoSave(folder / "here/shop.rpt", true));
  CHECK(readFile(folder / "here/shop.rpt").find("hidden") == std::string::npos);
  // Closes what the case opened in the registry, so that no session reaches the next one.
  must(DBRegistry().CloseAll());
}

TEST_CASE_FIXTURE(Shop, "Verifying a report follows the columns of a real table") {
  const PostgresDatabase server = usePostgres();
  RDFormulaFieldDefinition* made = nullptr;
  must(definition().GetFieldManager().AddFormulaField("Twice", {}, made));
  made->SetFormulaText("{orders.amount} * 2");
  const FormulaReference twice(nullptr, made);
  // This reference holds a column that is about to be dropped. Verifying must empty it.
  const FieldReference note(nullptr, &fieldOf(definition(), "orders.note"));
  CHECK(!database().HasChanged());
  server.execute(
      "ALTER TABLE orders RENAME amount TO total; ALTER TABLE orders DROP note;"
      "ALTER TABLE orders ALTER id TYPE smallint; ALTER TABLE orders ADD day date");
  // All four changes concern orders: one column renamed, one dropped, one of another type and one
  // added. The customers table is asked as well, to show that its differences stay at 0.
  uint32_t differences = 0;
  CHECK((database().CheckTableDifferences(kOrders, differences) == 0 && differences != 0));
  CHECK((database().CheckTableDifferences(kCustomers, differences) == 0 && differences == 0));

  const MappedColumns mapping = {{"amount", "total"}};
  CHECK(VerifyDatabase(definition(), {.silently = true}) == 0);
  CHECK((twice->GetFormulaText() == "{orders.total} * 2" && twice->IsCompiled()));
  CHECK(!note);
  CHECK(!database().HasChanged());
  CHECK(recordsOf(database(), "orders.id orders.total customers.name") ==
        Texts{"10|12.75|O'Brien", "11|0.25|Zoë", "12|99.95|O'Brien"});
}
