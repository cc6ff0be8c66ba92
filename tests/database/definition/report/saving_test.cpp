/*
 * Saves reports with their tables, opens them again and checks that the tables can still be found,
 * read and converted. Most tests build the tables through Shop, save into one of its folders, drop
 * the report and open the file, at times after the folder was renamed. Opening does not log on, so
 * a missing driver or password shows only when data is asked for. Smaller tests write single parts
 * to memory, such as a column's key or a table's description, and read them back.
 */
#include "database/access/opened_database.h"
#include "database/access/registry/driver_registry.h"
#include "database/definition/read_request.h"
#include "framework/files/memory_file.h"
#include "framework/files/tlv_file.h"
#include "report/document/reimport.h"
#include "shop.h"

using namespace vr;

TEST_CASE_FIXTURE(Shop, "A report over linked tables is saved, moved with its files, opened and read") {
  // These rows are for xBase. The two servers replace them with the result of their own query, so
  // that the amounts are written as that server writes them.
  Texts expected = {"10|12.75|O'Brien", "11|0.25|Zoë", "12|99.95|O'Brien"};
  bool needsPassword = false;
  SUBCASE("SQLite") {
    expected = firstColumnOf(useSqlite().query(kShopSelect));
    // The file is named without its folder, so it has to be found beside the report, also after
    // the move.
    for (const uint16_t table : {kOrders, kCustomers})
      must(database().SetTableLogOnInfo(table, {.server = "shop.db"}, false));
  }
  SUBCASE("PostgreSQL") {
    expected = firstColumnOf(usePostgres().query(kShopSelect));
    needsPassword = true;
  }
  SUBCASE("xBase") {
    useXBase();
  }
  // A field that is shown makes its column a used one, which is checked after the report is
  // opened.
  showField(*definition().GetSection(AreaKind::Detail), fieldOf(definition(), "customers.name"));
  must(report->DoSave(folder / "here/shop.rpt", true));
  // The report is closed before its folder is renamed, so that nothing is still open under the old
  // path.
  report = nullptr;
  std::filesystem::rename(folder / "here", folder / "there");

  const std::string path = folder / "there/shop.rpt";
  const auto streamOf = [](const std::string& file) {
    return outputOf({"gsf", "cat", file, "Database (TLV)"});
  };
  CHECK(outputOf({"gsf", "list", path}).find("Database (TLV)") != std::string::npos);
  // The password must be neither in the stream of the tables nor elsewhere in the file.
  CHECK(streamOf(path).find(kPostgresPassword) == std::string::npos);
  CHECK(readFile(path).find(kPostgresPassword) == std::string::npos);

  report = FiledReport::open(path);
  // Opening the report has to leave the list of sessions empty; a log-on waits until data is
  // needed.
  CHECK(DBRegistry().ListSessions().empty());
  CHECK(fieldOf(definition(), "customers.name").IsUsed());
  must(report->DoSave(folder / "there/again.rpt", false));
  // Saving unchanged tables again in the same folder gives the same bytes.
  CHECK(streamOf(folder / "there/again.rpt") == streamOf(path));

  if (needsPassword) givePassword();
  CHECK(recordsOf(database(), kShopColumns) == expected);
}

// Where it goes, other files have the names of its tables.
TEST_CASE_FIXTURE(
    Shop, "A report that has moved with its tables keeps them when it is saved or imported elsewhere") {
  SUBCASE("SQLite") {
    useSqlite();
  }
  SUBCASE("xBase") {
    useXBase();
  }
  const Texts expected = recordsOf(database(), kShopColumns);
  must(report->DoSave(folder / "here/shop.rpt", true));
  report = nullptr;
  std::filesystem::rename(folder / "here", folder / "there");
  std::filesystem::create_directory(folder / "other");
  // These empty files bear the names of the real ones. If a table were looked up beside the new
  // report, the read would find one of them and fail.
  for (const char* name : {"other/shop.db", "other/orders.dbf", "other/customers.dbf"})
    writeFile(folder / name, "");

  report = FiledReport::open(folder / "there/shop.rpt");
  must(report->DoSave(folder / "other/copy.rpt", false));
  // The open report is read first and then the saved copy, as each could lose the way to the files
  // on its own.
  CHECK(recordsOf(database(), kShopColumns) == expected);
  const auto copy = FiledReport::open(folder / "other/copy.rpt");
  CHECK(recordsOf(tablesOf(*copy), kShopColumns) == expected);

  const auto outer = FiledReport::empty();
  // The outer report is saved first, which gives it a folder that differs from the one of the
  // inner report's tables.
  must(outer->DoSave(folder / "other/outer.rpt", true));
  RDReportDocument* inner = nullptr;
  must(OpenAsSubreport(*outer, folder / "there/shop.rpt", inner));
  CHECK(recordsOf(tablesOf(*inner), kShopColumns) == expected);
}

TEST_CASE_FIXTURE(Shop, "A subreport's tables count from the main report's folder") {
  report->addSubreport("Inner");
  DBDatabaseDefinition& inner = tablesOf(*report->GetSubreport(0));
  // The folder ends in a separator, hence the slash here and the empty name below.
  CHECK(inner.GetOpenedDatabase().Connection().reportFolder == folder / "here/");
  // Saving under another folder must move the subreport's base as well, not only that of the main
  // report.
  reopen("elsewhere.rpt");
  CHECK(tablesOf(*report->GetSubreport(0)).GetOpenedDatabase().Connection().reportFolder == folder / "");
}

TEST_CASE_FIXTURE(Shop, "A report whose driver is missing opens, keeps its tables and can be converted") {
  const Texts expected = firstColumnOf(useSqlite().query(kShopSelect));
  // The sessions are released while the tables still name the driver that opened them.
  must(database().ReleaseSessions());
  for (const auto& table : database().GetOpenedDatabase().Connection().Tables())
    table->driverName = "XQSGONE.DLL";
  database().options().morePrintEngineErrorMessages = false;
  reopen();
  // The first round stores the missing driver's name; the second saves a report that was itself
  // opened without the driver.
  reopen();

  // The answer must be in place before the call that shows the box. The empty list of failures
  // then confirms that the script ran as written.
  DialogScript::answer("The library \"XQSGONE.DLL\" cannot be found.", IDOK);
  CHECK(database().DescribeRead({}) == error::physicalDatabaseNotFound);
  CHECK(DialogScript::failures() == "");
  LinkedTables(database()).use("orders.id");
  CHECK(database().PrepareRead() == error::physicalDatabaseNotFound);
  CHECK(database().HasChanged());

  // A target that cannot be found and one that is not supported give different errors. Neither
  // keeps the conversions below from working.
  CHECK(database().ConvertDriver("XQSNONE.DLL", true) == error::physicalDatabaseNotFound);
  CHECK(database().ConvertDriver("XQOESBSE.DLL", true) == error::notSupported);
  bool needed = false;
  SUBCASE("at once") {
    CHECK(database().ConvertDriver(kSqlDriver, true) == 0);
  }
  SUBCASE("before the next read, also after saving") {
    // With false the conversion is only noted, and the note must survive saving. The definition
    // then says that it needs verification.
    CHECK(database().ConvertDriver(kSqlDriver, false) == 0);
    reopen();
    CHECK(database().NeedsVerification(needed) == 0);
    CHECK(needed);
  }
  // Nothing is left to verify after a conversion at once, nor when the question is asked a second
  // time after a noted one.
  CHECK(database().NeedsVerification(needed) == 0);
  CHECK(!needed);
  // The converted table gets the full path of the database file before it is read again.
  must(database().SetTableLogOnInfo(kOrders, {.server = folder / "here/shop.db"}, true));
  CHECK(recordsOf(database(), kShopColumns) == expected);
}

TEST_CASE_FIXTURE(Shop, "The wish to verify before every print is stored, and asking for it opens nothing") {
  useSqlite();
  database().SetVerifyOnEveryPrint(true);
  reopen();
  bool needed = false;
  CHECK(database().NeedsVerification(needed) == 0);
  CHECK(needed);
  // The answer comes from the stored wish alone, so no session is opened for it.
  CHECK(DBRegistry().ListSessions().empty());
}

TEST_CASE("A stream that cannot be read leaves the tables as they were") {
  const auto database = TestDatabase::NewDefinition();
  // The text holds no records, so loading fails at once. The two tables of the test database must
  // still be there.
  QMTLVDiskFile damaged(std::make_unique<QMMemFile>("no records"));
  CHECK(database->LoadFromStream(damaged) == error::databaseDefinitionNotCreated);
  CHECK(database->GetTableCount() == 2);
}

TEST_CASE("A column's key names it again, whatever its letters") {
  TestReport report;
  DBDatabaseDefinition& database = report.database().definition();
  // The last name has a dot, which also parts table and column in a qualified name. FindField
  // takes the two separately, so it is not split.
  for (const std::string name : {"Größe", "数量", "a.b"}) {
    CAPTURE(name);
    report.database().add("Orders", name, FieldType::Number, {});
    DBFieldHandle handle = kNoFieldHandle, fromRecords = kNoFieldHandle, fromArchive = kNoFieldHandle;
    must(database.FindField("Orders", name, handle));

    std::string bytes;
    must(report.write(bytes, [&](QMTSLVStream& stream) {
      // The key is written inside a record, so the reader must take the record's header before it
      // asks for the key.
      must(stream.BeginRecord(1, 0x700, 2));
      must(database.WriteColumnReference(handle, stream));
      return stream.EndRecord();
    }));
    must(report.read(bytes, [&](QMTSLVStream& stream) {
      uint16_t tag, version;
      uint32_t length;
      must(stream.ReadRecordHeader(tag, version, length));
      return database.ReadColumnReference(fromRecords, stream);
    }));
    CHECK(fromRecords == handle);

    QMMemFile file;
    QMArchive out(file, CArchive::store, &report.document());
    must(database.WriteArchivedColumnReference(handle, out));
    // Closing the archive writes out what it still buffers; the bytes may be copied only after
    // that.
    must(out.Close());
    QMMemFile written(file.GetBytes());
    QMArchive in(written, CArchive::load, &report.document());
    must(database.ReadArchivedColumnReference(fromArchive, in));
    CHECK(fromArchive == handle);
  }
}

TEST_CASE("Tables of the two newest kinds of driver keep a report from the older format") {
  const std::pair<const char*, bool> cases[] = {
      {"XQSODBC.DLL", true}, {"XQSOLEDB.DLL", false}, {"xqsado.dll", false}};
  for (const auto& [driver, possible] : cases) {
    const auto database = TestDatabase::NewDefinition();
    // Only the second of the two tables changes its driver, and one such table is enough to refuse
    // the format. The name in small letters counts too.
    database->GetOpenedDatabase().Connection().Tables()[1]->driverName = driver;
    std::string message;
    CHECK(database->CanSaveInOlderFormat(message) == possible);
    // The message is expected exactly when saving is refused.
    CHECK(message.starts_with("Report cannot be saved as version 7.") == !possible);
  }
}

TEST_CASE_FIXTURE(Shop, "The report's information names its tables without a password") {
  useSqlite();
  // A password is put into each connect text, so that the description has something to leave out.
  for (const auto& table : database().GetOpenedDatabase().Connection().Tables())
    table->connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText("UID=me;PWD=hidden"));
  TestReport writer;
  std::string bytes;
  must(writer.write(bytes, [&](QMTSLVStream& stream) {
    must(stream.BeginRecord(1, 0x700, 2));
    must(database().DescribeTables().at(kCustomers)->SaveTSLV(stream));
    return stream.EndRecord();
  }));
  // A table's description begins with eight texts, which are read in the order in which they were
  // saved. Those checked are the first two, the server's file, the table and the connect text.
  Texts texts(8);
  must(writer.read(bytes, [&](QMTSLVStream& stream) {
    uint16_t tag, version;
    uint32_t length;
    must(stream.ReadRecordHeader(tag, version, length));
    for (std::string& text : texts) must(stream.ReadString(text));
    return ErrorCode();
  }));
  CHECK(texts[0] + " " + texts[1] == "SQL XQSODBC.DLL");
  CHECK(texts[3] == folder / "here/shop.db");
  CHECK(texts[5] == "customers");
  // The connect text keeps the user but loses the value of PWD.
  CHECK((texts[7].starts_with("UID=me") && texts[7].find("hidden") == std::string::npos));
}
