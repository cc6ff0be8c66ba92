// A query document against an info library that the test plays.
#include "database/access/access_fixture.h"
#include "database/access/read/field_services.h"
#include "database/access/registry/opened_list.h"
#include "database/access/tables/table_log_ons.h"
#include "database/dictionary/query/stored_query.h"
#include "database/documents/document_fields.h"
#include "database/documents/info_lib_query.h"
#include "database/sources/server_source.h"
#include "framework/files/memory_file.h"
#include "support/linked_tables.h"
#include "support/test_catalog.h"

using namespace vr;

namespace {

using Texts = std::vector<std::string>;

// Row n has the id n, which is null in row 2, and a story of 150 n letters.
struct QueryTest : AccessTest {
  // SQLFetchConnectInfo hands this out and QueryExecuteSQL expects it, which shows that the query
  // runs on the connection of the session that was logged on.
  static constexpr uintptr_t kConnection = 77;
  // Each field has a name, a type, a length and an offset. The lengths 1, 4 and 4 follow each
  // other from offset 0, which gives the row size of 9 in info. The first field has no name and is
  // not among the column headings, but it still counts, so id is field 1 and story is field 2.
  SavedDataFieldRecord own{"", uint16_t(FieldType::Int8u), 1, 0}, id{"id", uint16_t(FieldType::Int32s), 4, 1},
      story{"story", uint16_t(FieldType::PersistentMemo), 4, 5};
  const SavedDataFieldRecord* fields[3] = {&own, &id, &story};
  SavedDataInfo info{fields, 3, 9};
  // The number of rows pulled so far is kept in saved. Rows count from 1, so a failingRow of 0
  // means that none fails.
  uint32_t rowCount = 3, saved = 0, failingRow = 0;
  Texts executed;
  DriverCode creating = DriverCode::Ok;
  ServerPuppet puppet;
  const std::shared_ptr<DictStoredCatalog> catalog = emptyCatalog();
  // This initializer calls addQuery before the constructor's body has defined any entry, so
  // addQuery may set up a query but not run it. The catalog has to be declared earlier.
  DictStoredQuery& document = addQuery();

  DictStoredQuery& addQuery() {
    auto query = std::make_unique<DictStoredQuery>(*catalog, 0);
    query->SetConnectInfo(DictConnectInfo{ServerPuppet::kName, logOnOf("shop", "ann")});
    query->SetSQLText("SELECT id, story FROM t WHERE n = {?n}");
    // The default 7 is what the tests find in place of {?n}. A second query in the same catalog
    // shares this parameter.
    catalog->GetFieldManager().GetOrCreateParameterField("n", FieldType::String,
                                                         {.defaults = {{ValueBytes::OfText("7"), ""}}});
    // The reference is taken before the move, since the catalog owns the query afterwards.
    DictStoredQuery& added = *query;
    catalog->AddView(std::move(query));
    return added;
  }
  // The pointer is not checked, so tests call this only after the document has been run or a read
  // has been prepared.
  InfoLibQuery& run() { return *document.GetQuery(); }

  QueryTest() {
    puppet.addLibrary("x2ltest");
    puppet.define<DriverVersionEntry>("InfoLibVersionNumber",
                                      [](uint16_t* major, uint16_t* minor, DriverMessage) {
                                        *major = 1;
                                        *minor = 1;
                                      });
    DEFINE_ENTRY(
        puppet, sql_entry, SQLFetchConnectInfo,
        [](SQLSession, SQLConnectInfo* connection, DriverMessage) { connection->words[0] = kConnection; });
    DEFINE_ENTRY(
        puppet, info_lib_entry, QueryExecuteSQL,
        [this](const SQLConnectInfo* connection, DriverHandle* query, const char* text, DriverMessage) {
          CHECK((connection->words[0] == kConnection && connection->options[1] == 2));
          executed.push_back(text);
          // Each execution starts again without pulled rows. The handles 3 and 4, for the query
          // and its saved data, only have to differ from 0.
          saved = 0;
          *query = 3;
        });
    DEFINE_ENTRY(puppet, info_lib_entry, CreateSavedData,
                 [this](DriverHandle, const char*, DriverHandle* data, DriverMessage) {
                   *data = creating == DriverCode::Ok ? 4 : 0;
                   return creating;
                 });
    DEFINE_ENTRY(puppet, info_lib_entry, FetchSavedDataInfo,
                 [this](const char*, DriverHandle, SavedDataInfo** out, DriverMessage) { *out = &info; });
    DEFINE_ENTRY(puppet, info_lib_entry, GetNRecordsInSavedData,
                 [this](const char*, DriverHandle, uint32_t* count, DriverMessage) { *count = saved; });
    DEFINE_ENTRY(puppet, info_lib_entry, ReadNextDynaSetRecord,
                 [this](DriverHandle, DriverHandle, DriverFlag* added, DriverMessage) {
                   // The failure is tested before the row is counted, so with failingRow 2 the
                   // first row still arrives and saved stays at 1.
                   if (saved + 1 == failingRow) return DriverCode::Failed;
                   *added = saved < rowCount;
                   saved += *added;
                   return DriverCode::Ok;
                 });
    DEFINE_ENTRY(puppet, info_lib_entry, ReadSavedData,
                 [this](const char*, DriverHandle, uint32_t number, std::byte* record, DriverFlag* nulls,
                        DriverFlag* got, DriverMessage) {
                   *got = number <= saved;
                   // The flags are indexed by field, so this one belongs to id. It is written for
                   // each row, which clears it again after row 2.
                   nulls[1] = number == 2;
                   // The row's number serves twice: as the value of id, and in story's slot as the
                   // key from which the memo entry builds its text. The offsets 1 and 5 are not
                   // aligned for a 32-bit number, hence the copy by bytes.
                   for (const uint16_t offset : {id.offset, story.offset})
                     std::memcpy(record + offset, &number, sizeof number);
                 });
    DEFINE_ENTRY(puppet, info_lib_entry, FetchSDPersistentMemoField,
                 [](DriverHandle, const std::byte* slot, char** memo, DriverMessage) {
                   *memo = newDriverText(storyOf(valueAs<uint32_t>(slot)));
                 });
    DEFINE_ENTRY(puppet, info_lib_entry, FreeSDPersistentMemoField,
                 [](DriverHandle, char** memo, DriverMessage) { freeDriverText(memo); });
    GetDatabaseOptions().morePrintEngineErrorMessages = false;
  }
  // Rows 1, 2 and 3 get 150, 300 and 450 letters, so from row 2 on a story is longer than the 255
  // letters that GetFieldText gives.
  static std::string storyOf(uint32_t row) { return std::string(150 * row, 'x'); }
};

}  // namespace

TEST_CASE_FIXTURE(QueryTest, "A report reads a query's rows, and runs it again unless its saved data serve") {
  LinkedTables report;
  REQUIRE(report.database.SetDocument(&document) == 0);
  REQUIRE(document.Run(true) == 0);
  CHECK(document.GetDataFilePath().ends_with(".dbf"));
  CHECK(document.GetColumnHeadings() == "id\nstory");
  report.use("Query.id Query.story");

  // Row 2 begins with the bar because its null id comes out as an empty text.
  const Texts rows = {"1|" + storyOf(1), "|" + storyOf(2), "3|" + storyOf(3)};
  CHECK(report.rows() == rows);
  // There is one execution although the document was run and then read: the first read takes over
  // the query that Run left open. The parameter is a string, so its value stands in quotes.
  CHECK(executed == Texts{"SELECT id, story FROM t WHERE n = '7'"});
  // Reading to the end closes the query, so the next reading has to execute it again.
  CHECK_FALSE(run().HasOpenQuery());
  CHECK(report.rows() == rows);
  CHECK(executed.size() == 2);
  CHECK(document.FindFieldByQualifiedName("Query.id")->IsInUse());

  // From here on the count stays at 2, because both the reading and Execute make do with the rows
  // saved by the second run.
  document.SetUsesSavedData(true);
  CHECK(report.rows() == rows);
  CHECK(run().Execute() == 0);
  CHECK(executed.size() == 2);
  CHECK(puppet.logOns == 1);
}

TEST_CASE_FIXTURE(
    QueryTest, "A query logs on again to the server and as the user that were typed in the driver's dialog") {
  std::string asked;
  DEFINE_ENTRY(puppet, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [&](SQLServerLogOnBlock* block, SQLSession* session, char* password, DriverFlag,
                   SQLLogOnOptions*, DriverMessage) {
                 asked += std::string(block->server) + "/" + block->user + ":" + password + " ";
                 // Plays the user who corrects the log-on in the dialog: the new server, user and
                 // password are written back into the buffers that the caller passed.
                 if (password == std::string("guess")) {
                   putDriverText(block->server, sizeof block->server, "Second");
                   putDriverText(block->user, sizeof block->user, "bob");
                   putDriverText(password, kSQLLogOnTextSize, "secret");
                 }
                 *session = ++puppet.connections;
               });
  document.SetConnectInfo(DictConnectInfo{ServerPuppet::kName, logOnOf("shop", "ann", "guess")});
  REQUIRE(document.Run(true) == 0);
  // Sessions in use are released too, so that Execute cannot go on with the open one and has to
  // log on anew. It must then use the typed values, not those of the document.
  CHECK(DBReleaseThreadSessions({.used = true}) == 0);
  CHECK(run().Execute() == 0);
  CHECK(asked == "Main/ann:guess Second/bob:secret ");
}

TEST_CASE_FIXTURE(QueryTest,
                  "A test of a query's log-on hears that the password is wrong, whichever session is open") {
  LinkedTables report;
  REQUIRE(report.database.SetDocument(&document) == 0);
  REQUIRE(document.Run(true) == 0);
  CHECK(DBDefLogOnTableServer(report.database, 0) == 0);
  // Only the password changes, while the session opened with the right one is still there. Finding
  // that session must not make the test succeed.
  document.SetConnectInfo(DictConnectInfo{ServerPuppet::kName, logOnOf("shop", "ann", "guess")});
  CHECK(DBDefLogOnTableServer(report.database, 0) == error::serverNotOpened);
}

TEST_CASE_FIXTURE(QueryTest, "A query's columns have the same places, whichever was used first") {
  REQUIRE(document.Run(true) == 0);
  DBFieldPosition places[2];
  // The flag also serves as the index: places[0] is for id used first, places[1] for story used
  // first.
  for (const bool reversed : {false, true}) {
    LinkedTables report;
    REQUIRE(report.database.SetDocument(&document) == 0);
    report.use(reversed ? "Query.story Query.id" : "Query.id Query.story");
    REQUIRE(DBDefPrepareRead(report.database) == 0);
    REQUIRE(DBDefGetFieldPosition(report.database, report.field("Query.id"), places[reversed]) == 0);
  }
  CHECK(places[0] == places[1]);
}

TEST_CASE_FIXTURE(QueryTest, "Browsing a query leaves it open for the report that is reading it") {
  LinkedTables report;
  REQUIRE(report.database.SetDocument(&document) == 0);
  REQUIRE(document.Run(true) == 0);
  report.use("Query.id");
  REQUIRE(report.definition.PrepareRead() == 0);
  // The browse comes between preparing the read and its first row. If it closed or moved the
  // report's query, the rows below would be missing or incomplete.
  CHECK(report.definition.BrowseValues(report.field("Query.id"), 1, [](const ValueBytes&) { return true; }) ==
        0);

  Texts rows;
  std::string row;
  // The value of got is tested before the row is stored, so the call that reports the end adds
  // nothing.
  for (bool got = true; report.next(row, got) == 0 && got;) rows.push_back(row);
  CHECK(rows == Texts{"1", "", "3"});
  report.definition.EndRead();
  CHECK_FALSE(run().HasOpenQuery());
}

TEST_CASE_FIXTURE(QueryTest, "Rows are pulled only as far as they are asked for, and come as texts") {
  rowCount = 250;
  REQUIRE(document.Run(true) == 0);
  InfoLibQuery& query = run();
  bool found = false;
  std::string text;
  // Records count from 0 here, so 219 is row 220. Exactly 220 of the 250 rows have been pulled by
  // then.
  REQUIRE(query.ReadRecord(219, found) == 0);
  CHECK((found && saved == 220 && !query.IsAllRead()));
  CHECK((query.GetFieldText(1, text) == 0 && text == "220"));
  // Going back to row 2 needs no further pull. Its null id gives an empty text, and its story of
  // 300 letters is cut to 255.
  REQUIRE(query.ReadRecord(1, found) == 0);
  CHECK((query.GetFieldText(1, text) == 0 && text == ""));
  CHECK((query.GetFieldText(2, text) == 0 && text == std::string(255, 'x')));
  // The last record is 249. Asking for 250 is no error: it pulls the remaining rows, finds nothing
  // and leaves no current record.
  REQUIRE(query.ReadRecord(250, found) == 0);
  CHECK((!found && query.IsAllRead() && !query.GetCurrentRecord()));

  // Fetching the list of calls empties it, so the check below sees only what follows. Removing the
  // view destroys the document, which closes the query before its saved data.
  puppet.calls();
  CHECK((query.Disconnect() == 0 && query.Reconnect() == 0));
  catalog->RemoveView(document);
  CHECK(puppet.calls() == "DisconnectDataSource ReconnectDataSource CloseSQLQuery CloseSavedData");
}

TEST_CASE_FIXTURE(QueryTest, "A query that fails is closed, and its failure is no end of the data") {
  LinkedTables report;
  REQUIRE(report.database.SetDocument(&document) == 0);
  // The SQL has already been executed when creating the saved data fails, so the open query must
  // be closed on the way out.
  creating = DriverCode::Failed;
  CHECK(DBDefPrepareRead(report.database) == error::serverNotOpened);
  CHECK_FALSE(run().HasOpenQuery());

  creating = DriverCode::Ok;
  failingRow = 2;
  REQUIRE(DBDefPrepareRead(report.database) == 0);
  std::string row;
  bool got = false;
  CHECK((report.next(row, got) == 0 && got));
  const ErrorCode failure = report.next(row, got);
  // The library would deliver row 2 from now on, yet the read has to repeat its first failure
  // instead of going on or reporting an end.
  failingRow = 0;
  CHECK((failure != 0 && report.next(row, got) == failure));
}

TEST_CASE_FIXTURE(QueryTest, "A read that is only planned runs a query only for the sake of its parameters") {
  REQUIRE(document.Run(true) == 0);
  auto memory = std::make_unique<QMMemFile>();
  // The file takes over the memory below, so this reference is kept to read the bytes afterwards.
  // It holds as long as records lives.
  const QMMemFile& columns = *memory;
  QMTLVDiskFile records(std::move(memory));
  REQUIRE(document.SaveColumnDescriptions(records) == 0);
  executed.clear();

  // Each query gets its columns from the saved descriptions, so none has to run to learn them.
  // What remains is the parameter, which causes one run, except with modeValue 2.
  const struct {
    const char* text;
    uint32_t mode;
    size_t runs;
  } cases[] = {{"SELECT 1", 0, 0}, {"SELECT {?n}", 0, 1}, {"SELECT {?n}", 2, 0}};
  for (const auto& c : cases) {
    DictStoredQuery& query = addQuery();
    QMTLVDiskFile known(std::make_unique<QMMemFile>(columns.GetBytes()));
    REQUIRE(query.LoadColumnDescriptions(known) == 0);
    query.SetSQLText(c.text);
    DBOpenedDatabase database;
    REQUIRE(database.SetDocument(&query) == 0);
    database.modeValue = c.mode;
    CHECK(DBDefPrepareRead(database, {.readRequired = false}) == 0);
    // The exchange also empties the list, so each case counts only its own runs.
    CHECK(std::exchange(executed, {}).size() == c.runs);
  }
}

TEST_CASE_FIXTURE(QueryTest, "A query runs once to learn its columns") {
  document.SetSQLText("SELECT 1");
  // The first opening runs the query and the second already knows the columns. Preparing a read
  // without needing rows adds no run either, so the count is still 1 until the rows are really
  // read.
  for (int opening = 0; opening < 2; ++opening) REQUIRE(document.Run(false) == 0);
  LinkedTables report;
  REQUIRE(report.database.SetDocument(&document) == 0);
  report.use("Query.id");
  CHECK(DBDefPrepareRead(report.database, {.readRequired = false}) == 0);
  DBDefEndRead(report.database);
  CHECK(executed.size() == 1);
  CHECK(report.rows() == Texts{"1", "", "3"});
  CHECK(executed.size() == 2);
}

TEST_CASE_FIXTURE(QueryTest, "A query's tables bring its server, and must agree on the library") {
  DBTableSourceList& tables = catalog->GetPhysicalTables();
  // The two tables belong to different drivers, so the query cannot tell which library should run
  // it. Once the second is removed, the remaining one decides.
  for (const char* name : {ServerPuppet::kName, kSqlDriver}) {
    std::shared_ptr<PhysSQLDriver> driver;
    REQUIRE(DBRegistry().GetDriver(name, driver) == 0);
    const DBSession session(driver, logOnOf("other", "bob"));
    tables.Add(std::make_unique<DBServerTableSource>(tables, "t", TableKind::Recurring, session));
  }
  CHECK(document.Run(true) == error::notSupported);
  tables.Remove(tables.GetAt(1));
  CHECK(document.Run(true) == 0);
  // The session has the database of the table's log-on, not "shop" from the document's own connect
  // info.
  CHECK(DBRegistry().ListSessions().at(0).logOn.database == "other");
}

TEST_CASE_FIXTURE(QueryTest, "A column's name leads through its heading to the field") {
  DBOpenedDatabase database;
  REQUIRE(database.SetDocument(&document) == 0);
  REQUIRE(document.Run(true) == 0);
  // The headings stand in the order of the columns, one on each line, so the second line is the
  // heading of story.
  document.SetColumnHeadings("Query.id\nQuery.story");
  CHECK(DBFindDocumentField(database, "t.story") == document.FindFieldByQualifiedName("Query.story"));
  // A name needs something before the dot and a column after it, and the letter case of the column
  // counts.
  for (const char* name : {"story", "t.", "t.STORY"})
    CHECK(DBFindDocumentFieldByName(database, name) == nullptr);
  // Without a second line story has no heading, so its name leads nowhere although the field still
  // exists.
  document.SetColumnHeadings("Query.id");
  CHECK(DBFindDocumentFieldByName(database, "t.story") == nullptr);
}

TEST_CASE_FIXTURE(QueryTest, "A result's value needs room, and lies within its row") {
  REQUIRE(document.Run(true) == 0);
  bool found = false;
  REQUIRE(run().ReadRecord(0, found) == 0);
  auto& id = dynamic_cast<DictResultField&>(*document.FindFieldByQualifiedName("Query.id"));
  std::byte value[4];
  uint16_t length = 0;
  CHECK(id.CopyValue(value, length) == 0);
  CHECK(valueAs<int32_t>(value) == 1);
  // The value takes 4 bytes, so room for 3 is refused rather than filled with a part of it.
  CHECK(id.CopyValue(std::span(value).first(3), length) == error::notSupported);
  SavedDataField column = id.GetColumn();
  // A row has 9 bytes. A value of 4 bytes at offset 9 would end at 13, outside the row.
  column.offset = 9;
  id.SetColumn(column);
  CHECK(id.CopyValue(value, length) == error::fileIntegrityError);
}
