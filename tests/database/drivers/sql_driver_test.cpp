#include "database/access/table_info.h"
#include "database/drivers/sql_puppet.h"

using namespace vr;

TEST_CASE_FIXTURE(DriverTest, "Every version of an SQL driver is called through its own entries") {
  SQLServerLogOnBlock logOn;
  SQLLogOnRequest request;
  DBGlobalBuffer connect;
  SQLSession session = 0;
  std::vector<std::string> names;
  std::vector<SQLTableName> tables;
  std::vector<SQLJoinChoice> joins;
  OpenedDataFile opened;
  const struct {
    std::function<ErrorCode(PhysSQLDriver&)> call;
    std::map<uint16_t, std::string> entriesFrom;
  } operations[] = {
      {[&](auto& d) { return d.LogOn(logOn, request, connect, session); },
       {{0, "SQLLogOnSQLServer"}, {6, "SQLLogOnSQLServerVer16"}}},
      {[&](auto& d) { return d.SQLFetchDatabaseName("", names); },
       {{0, "SQLFetchDatabaseName SQLFreeDatabaseName"},
        {7, "SQLFetchDatabaseNameVer17 SQLFreeDatabaseNameVer17"}}},
      {[&](auto& d) { return d.SQLFetchJoinOptionInfo(joins); },
       {{0, ""}, {2, "SQLFetchJoinOptionInfo SQLFreeJoinOptionInfo"}}},
      {[&](auto& d) { return d.SQLFetchTableNameListWithDescriptions(session, logOn, tables); },
       {{0, "SQLFetchTableNameList SQLFreeTableNameList"},
        {9, "SQLFetchTableNameListVer19 SQLFreeTableNameList"}}},
      {[&](auto& d) { return d.SQLOpenDataFileIfRecognized(session, logOn, {"t"}, opened); },
       {{0, "SQLOpenDataFileIfRecognized"}, {9, "SQLOpenDataFileIfRecognizedVer19"}}},
      {[&](auto& d) { return d.IsSortedOrderReadable() ? error::notSupported : 0; },
       {{0, ""}, {17, "SQLCanReadSortedOrder"}}},
  };
  for (const uint16_t minor : {0, 1, 2, 5, 6, 7, 8, 9, 16, 17, 55}) {
    CAPTURE(minor);
    SQLPuppet puppet(minor);
    PhysSQLDriver& driver = puppet.open();
    for (const auto& [call, entriesFrom] : operations) {
      CHECK(call(driver) == 0);
      CHECK(puppet.calls() == std::prev(entriesFrom.upper_bound(minor))->second);
    }
    CHECK(driver.SQLLogOnSQLServerWithPrivateInfo(logOn, nullptr, session) ==
          (minor ? 0 : error::notSupported));
  }
}

TEST_CASE_FIXTURE(DriverTest, "An SQL driver is refused only when it lacks what its version and level need") {
  const struct {
    uint16_t minor;
    int level;
    std::vector<const char*> omitted;
    bool binds;
    std::string box;
  } cases[] = {
      {56, 4, {}, false, "newer version than expected"},
      {5, 1, {"SQLLogOnSQLServer"}, false, "'SQLLogOnSQLServer'"},
      {6, 1, {"SQLLogOnSQLServer"}, true},
      {9, 1, {"SQLFetchTableNameListVer19"}, false, "'SQLFetchTableNameListVer19'"},
      {9, 1, {"SQLOpenDataFileIfRecognizedVer19"}, false},
      {14, 1, {"SQLBuildAndExecSQLQueryVer20"}, true},
      {14, 1, {"SQLBuildAndExecSQLQueryVer60"}, true},
      {14, 1, {"SQLBuildAndExecSQLQueryVer20", "SQLBuildAndExecSQLQueryVer60"}, false},
      {16, 1, {"SQLPromptForTableParams"}, true},
      {17, 1, {"SQLPromptForTableParams"}, false, "'SQLPromptForTableParams'"},
      {55, 1, {"SQLFetchDataFileInfo"}, false, "'SQLFetchDataFileInfo'"},
      {55, 2, {"SQLFetchDataFileInfo"}, true},
      {55, 4, {"SQLFetchDataFileInfo", "SQLFetchStdProcParamInfo"}, true},
      {55, 4, {"SQLFreeStdProcParamInfoEx"}, false, "'SQLFreeStdProcParamInfoEx'"},
      {55, 4, {"SQLReadFlatRecord", "SQLReadNextRecurringRecord20", "SQLInitPhysicalDatabase"}, true},
      {55, 4, {"SQLReadFlatRecord", "SQLReadFlatRecord20"}, false},
      {55, 4, {"SQLFreeTableLinkPathInfo"}, false, "'SQLFreeTableLinkPathInfo'"},
      {55, 4, {"SQLFreeTableLinkPathInfo", "SQLGetTableLinkPathInfo"}, true},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    SQLPuppet puppet(c.minor, c.level);
    for (const char* entry : c.omitted) puppet.omit(entry);
    if (!c.box.empty()) expectBox(c.box);
    PhysSQLDriver driver("XQSTEST.DLL");
    CHECK(driver.Load() == (c.binds ? 0 : error::missingDriverFunction));
    if (c.binds) CHECK(driver.GetDataFileInfoLevel() == c.level);
    if (!c.binds) CHECK(driver.SQLLogOffSQLServer(kPuppetSession) == error::physicalDatabaseNotFound);
  }
}

TEST_CASE_FIXTURE(DriverTest, "The engine answers for what an older SQL driver cannot be asked") {
  SQLPuppet puppet(17);
  auto yes = [](uint32_t* answer, DriverMessage) {
    *answer = 1;
  };
  DEFINE_ENTRY(puppet, sql_entry, SQLCanReadSortedOrder, yes);
  puppet.omit("SQLCanDoServerSideProcess");
  DEFINE_ENTRY(puppet, sql_entry, SQLCanProcessSelection,
               [](uint32_t* answer, DriverMessage) { *answer = 7; });
  PhysSQLDriver& driver = puppet.open();
  const std::pair<SQLCapability, SQLAnswer> answers[] = {
      {SQLCapability::Sorts, SQLAnswer::Yes},  {SQLCapability::Ranges, SQLAnswer::No},
      {SQLCapability::Groups, SQLAnswer::No},  {SQLCapability::Selects, SQLAnswer::Yes},
      {SQLCapability::Loaded, SQLAnswer::Yes},
  };
  SQLAnswer answer;
  for (const auto& [capability, expected] : answers) {
    CHECK(driver.GetServerCapability(&puppet.logOn, kPuppetSession, capability, answer) == 0);
    CHECK(answer == expected);
  }
  CHECK(driver.GetServerCapability(nullptr, 0, SQLCapability::Distinct, answer) ==
        error::sqlFeatureNotSupported);
}

TEST_CASE_FIXTURE(DriverTest, "An SQL driver of version 1.1 has four joins and the short log-on block") {
  SQLPuppet puppet(1);
  DEFINE_ENTRY(puppet, sql_entry, SQLLogOnSQLServer,
               [](SQLServerLogOnBlock* block, SQLSession* session, char* password, DriverMessage) {
                 auto& old = *reinterpret_cast<SQLServerLogOnBlockV1*>(block);
                 CHECK(std::string(old.server) == std::string(79, 's'));
                 CHECK(std::string(old.database) + "/" + password == "database/secret");
                 std::strcpy(old.user, "other");
                 *session = kPuppetSession;
               });
  PhysSQLDriver& driver = puppet.open();
  std::memset(puppet.logOn.server, 's', 100);
  puppet.logOn.serverIsDictionary = 1;
  SQLLogOnRequest request{"secret"};
  SQLSession session = 0;
  REQUIRE(driver.SQLLogOnSQLServer(puppet.logOn, request, session) == 0);
  CHECK(session == kPuppetSession);
  CHECK(std::string(puppet.logOn.user) == "other");
  CHECK(std::strlen(puppet.logOn.server) == 100);
  CHECK(puppet.logOn.serverIsDictionary == 0);

  std::vector<SQLJoinChoice> joins;
  REQUIRE(driver.SQLFetchJoinOptionInfo(joins) == 0);
  REQUIRE(joins.size() == 4);
  CHECK(joins[0] == SQLJoinChoice{SQLJoinType::Equal, "= Equal join"});
  CHECK(joins[3] == SQLJoinChoice{SQLJoinType::FullOuter, "(+) = (+)  Outer join"});
}

TEST_CASE_FIXTURE(DriverTest, "A log-on with options brings back the password and the connect buffer") {
  SQLPuppet puppet(6);
  puppet.omit("SQLLogOnSQLServerVer16");
  static char completed[] = "DSN=a;Port=1\0";
  DEFINE_ENTRY(puppet, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [](SQLServerLogOnBlock*, SQLSession*, char* password, DriverFlag noPrompt,
                  SQLLogOnOptions* options, DriverMessage) {
                 CHECK(options->asyncQuery);
                 CHECK(options->mayPrompt == !noPrompt);
                 CHECK(std::string(options->privateInfo->data) == "DSN=a");
                 *options->privateInfo = {.data = completed, .dataSize = sizeof completed, .compareText = 1};
                 std::strcpy(password, "typed");
                 return noPrompt ? DriverCode::IncorrectPassword : DriverCode::Ok;
               });
  PhysSQLDriver& driver = puppet.open();
  GetDatabaseOptions().DoAsyncQuery = true;
  DBGlobalBuffer connect = DBGlobalBuffer::OfText("DSN=a");
  SQLLogOnRequest request{.password = "wrong", .noPrompt = true};
  SQLSession session = 0;
  CHECK(driver.LogOn(puppet.logOn, request, connect, session) == error::incorrectPassword);
  CHECK(connect.Text() == "DSN=a");

  request.noPrompt = false;
  CHECK(driver.LogOn(puppet.logOn, request, connect, session) == 0);
  CHECK(request.password == "typed");
  CHECK(connect.Text() == "DSN=a;Port=1");
  CHECK(connect.compareText);
}

TEST_CASE_FIXTURE(DriverTest,
                  "A list of tables follows the user's fetch options, and goes back to the driver") {
  SQLPuppet puppet(55);
  puppet.omit("SQLFetchTableNameListVer19");
  DEFINE_ENTRY(puppet, sql_entry, SQLFetchTableNameListWithDescriptions,
               [](SQLSession, SQLServerLogOnBlock*, char** names, char** descriptions, TableKind* kinds,
                  uint16_t most, uint32_t* count, const SQLFetchOptions* options, DriverMessage) {
                 CHECK(most == 0xFFFF);
                 CHECK(options->includeStoredProcedure);
                 names[0] = newDriverText(options->tableNameLike);
                 descriptions[0] = newDriverText("Sums");
                 kinds[0] = TableKind::StoredProcedure;
                 *count = 1;
               });
  DEFINE_ENTRY(puppet, sql_entry, SQLFreeTableNameListWithDescriptions,
               [](char** names, char** descriptions, uint32_t, DriverMessage) {
                 freeDriverText(names);
                 freeDriverText(descriptions);
               });
  PhysSQLDriver& driver = puppet.open();
  GetDatabaseOptions().IncludeStoredProcedure = true;
  GetDatabaseOptions().TableNameLike = "sum%";
  GetDatabaseOptions().NTablesMax = 65536;
  std::vector<SQLTableName> tables;
  REQUIRE(driver.SQLFetchTableNameList(kPuppetSession, puppet.logOn, tables) == 0);
  CHECK(tables == std::vector<SQLTableName>{{"sum%", "Sums", TableKind::StoredProcedure}});
  CHECK(puppet.calls() == "SQLFetchTableNameListWithDescriptions SQLFreeTableNameListWithDescriptions");
}

TEST_CASE_FIXTURE(DriverTest, "Foreign keys and functions of a server are copied") {
  static const char *const from[] = {"a", "b"}, *const to[] = {"x", "y"};
  static const SQLLinkPath path{0, "orders", "customers", from, to, 2};
  static const FieldType arguments[] = {FieldType::String, FieldType::Number};
  static const SQLFunction left{"LEFT", 9, FieldType::String, arguments, 2, SQLFunction::kEscaped};
  SQLLinkPathInfo paths{0, &path, 1};
  SQLFunctionInfo info;
  info.lists[DBScalarFunction::String] = {&left, 1};
  SQLPuppet puppet(55);
  DEFINE_ENTRY(puppet, sql_entry, SQLGetTableLinkPathInfo,
               [&](auto, auto, auto, auto, auto, SQLLinkPathInfo** out, auto) { *out = &paths; });
  DEFINE_ENTRY(puppet, sql_entry, SQLGetFunctionInfoFromServer,
               [&](auto, SQLFunctionInfo** out, auto, auto) { *out = &info; });
  PhysSQLDriver& driver = puppet.open();

  std::vector<SQLForeignKey> keys;
  CHECK(driver.SQLGetTableLinkPathInfo(kPuppetSession, "orders", "customers", keys) == 0);
  CHECK(keys == std::vector<SQLForeignKey>{{"orders", "customers", {"a", "b"}, {"x", "y"}}});
  paths.status = 13;
  puppet.calls();
  CHECK(driver.SQLGetTableLinkPathInfo(kPuppetSession, "orders", "customers", keys) == error::notSupported);
  CHECK(puppet.calls() == "SQLGetTableLinkPathInfo SQLFreeTableLinkPathInfo");

  std::vector<DBScalarFunction> functions;
  REQUIRE(driver.SQLGetFunctionInfoFromServer(kPuppetSession, functions) == 0);
  REQUIRE(functions.size() == 1);
  CHECK(functions[0].group == DBScalarFunction::String);
  CHECK(functions[0].arguments == std::vector{FieldType::String, FieldType::Number});
  CHECK(functions[0].escaped);
}

TEST_CASE_FIXTURE(DriverTest, "Opening a server table passes the options, and keeps a copy of private data") {
  SQLPuppet puppet(55);
  char own[] = "new";
  std::function<void(SQLTablePrivateInfo&)> changePrivateData;
  DEFINE_ENTRY(
      puppet, sql_entry, SQLOpenTableEx,
      [&](SQLSession, SQLServerLogOnBlock* logOn, SQLOpenTableDesc* desc, DriverFlag* recognized,
          SQLDataFile* file, SQLOpenRequest* request, SQLTablePrivateInfo* info, DriverMessage message) {
        CHECK(std::string(desc->location) == "main.t");
        CHECK(request->flags == (0x40 | 0x4 | 0x400 | 0x800));
        CHECK(logOn->openOptions->convertDateTime == 0);
        CHECK(std::string(message) == "XTabReport");
        changePrivateData(*info);
        *recognized = 1;
        *file = kPuppetTable;
      });
  PhysSQLDriver& driver = puppet.open();
  GetDatabaseOptions().ConvertDateTimeOption = 1;
  GetDatabaseOptions().DOSString = false;
  GetDatabaseOptions().crossTabReport = true;

  const struct {
    SQLTablePrivateInfo (*change)(SQLTablePrivateInfo, char* own);
    DBTablePrivateData kept;
    std::string calls;
  } cases[] = {
      {[](SQLTablePrivateInfo info, char*) { return info; }, {1, "old"}, "SQLOpenTableEx"},
      {[](SQLTablePrivateInfo, char*) { return SQLTablePrivateInfo{.kind = 2}; }, {}, "SQLOpenTableEx"},
      {[](SQLTablePrivateInfo, char* own) {
         return SQLTablePrivateInfo{.dataSize = 3, .kind = 2, .data = own};
       },
       {2, "new"},
       "SQLOpenTableEx SQLFreeTablePrivateInfo"},
  };
  for (const auto& c : cases) {
    changePrivateData = [&](SQLTablePrivateInfo& info) {
      info = c.change(info, own);
    };
    DBTablePrivateData data{1, "old"};
    OpenedDataFile opened;
    CHECK(driver.SQLOpenDataFileIfRecognized(kPuppetSession, puppet.logOn,
                                             {.location = "main.t", .privateData = &data}, opened) == 0);
    CHECK(opened.handle == kPuppetTable);
    CHECK(data == c.kept);
    CHECK(puppet.calls() == c.calls);
    CHECK(puppet.logOn.openOptions == nullptr);
  }
}

TEST_CASE_FIXTURE(DriverTest, "A server table is described in the driver's layout, and a failure stands") {
  const std::pair<uint16_t, FieldLayout> versions[] = {{8, FieldLayout::Layout1},
                                                       {9, FieldLayout::Layout2},
                                                       {54, FieldLayout::Layout1},
                                                       {55, FieldLayout::Current}};
  for (const auto& version : versions) {
    SQLPuppet puppet(version.first);
    DriverCode code = DriverCode::Ok;
    DEFINE_ENTRY(puppet, sql_entry, SQLFetchDataFileInfo, [&](auto, auto, DataFileInfo** info, auto) {
      *info = new TableBlock(sampleOrdersTable(), version.second);
      return code;
    });
    DEFINE_ENTRY(puppet, sql_entry, SQLFreeDataFileInfo,
                 [](DataFileInfo** info, auto) { freeDriverBlock(info); });
    PhysSQLDriver& driver = puppet.open();
    TableDescription table;
    CHECK(driver.SQLFetchDataFileInfo(kPuppetTable, table) == 0);
    CHECK(table == (version.second == FieldLayout::Layout2 ? sampleOrdersInLayout2() : sampleOrdersTable()));

    code = DriverCode::FileIntegrity;
    puppet.calls();
    CHECK(driver.SQLFetchDataFileInfo(kPuppetTable, table) == error::fileIntegrityError);
    CHECK(puppet.calls() == "SQLFetchDataFileInfo SQLFreeDataFileInfo");
  }
}

TEST_CASE_FIXTURE(DriverTest, "The parameters of a stored procedure come through the entries of each level") {
  DBParamList offered = {{.sqlType = SQLDataType::Integer, .name = "year", .valueKind = FieldType::Number}};
  REQUIRE(offered[0].ParseValueText("2024"));
  DriverParamList lists(offered);
  TableBlock procedure({.kind = TableKind::StoredProcedure}, FieldLayout::Current);
  const std::string expectedCalls[] = {
      "SQLFetchDataFileInfoVer2 SQLFreeDataFileInfo SQLFetchTableParamInfo SQLFreeTableParamInfo",
      "SQLFetchStdProcParamInfo SQLFreeStdProcParamInfo",
      "SQLFetchStdProcParamInfoEx SQLFreeStdProcParamInfoEx"};
  for (const int level : {2, 3, 4}) {
    CAPTURE(level);
    SQLPuppet puppet(55, level);
    DBParamList received;
    auto describe = [&](auto, auto, DataFileInfo** info, auto** list, auto) {
      if (*list) received = DBParamList::CopyFrom(**list);
      *info = &procedure;
    };
    if (level == 2) DEFINE_ENTRY(puppet, sql_entry, SQLFetchDataFileInfoVer2, describe);
    if (level == 3) DEFINE_ENTRY(puppet, sql_entry, SQLFetchDataFileInfoVer70, describe);
    if (level == 4) DEFINE_ENTRY(puppet, sql_entry, SQLFetchDataFileInfoVer70Ex, describe);
    DEFINE_ENTRY(puppet, sql_entry, SQLFetchTableParamInfo,
                 [&](auto, auto** list, auto) { *list = lists.as<SQLParamList>(); });
    DEFINE_ENTRY(puppet, sql_entry, SQLFetchStdProcParamInfo,
                 [&](auto, auto, auto** list, auto) { *list = lists.as<SQLParamListA>(); });
    DEFINE_ENTRY(puppet, sql_entry, SQLFetchStdProcParamInfoEx,
                 [&](auto, auto, auto** list, auto) { *list = lists.as<SQLParamListB>(); });
    PhysSQLDriver& driver = puppet.open();

    TableDescription table;
    std::optional<DBParamList> params;
    REQUIRE(driver.FetchDataFileInfoWithParams(kPuppetTable, table, params) == 0);
    CHECK(puppet.calls() == expectedCalls[level - 2]);
    REQUIRE(params);
    CHECK(params->Equals(offered));
    CHECK(driver.SQLFetchDataFileInfo(kPuppetTable, table, &*params) == 0);
    CHECK(received.Equals(offered));
    CHECK(driver.SQLFetchTableParamInfo(kPuppetTable, TableKind::StoredProcedure, params) ==
          (level == 2 ? 0 : error::notSupported));
  }
}

TEST_CASE_FIXTURE(DriverTest, "A driver's prompt replaces the parameters unless the user cancels") {
  const int32_t typed = 7;
  const SQLParamRecord record{.type = SQLDataType::Integer, .value = &typed, .name = "n", .valueLength = 4};
  SQLParamList answer{.records = &record, .count = 1};
  DriverCode code = DriverCode::UserCancelled;
  SQLPuppet puppet(17);
  DEFINE_ENTRY(puppet, sql_entry, SQLPromptForTableParams, [&](auto, SQLParamList** out, auto) {
    *out = &answer;
    return code;
  });
  PhysSQLDriver& driver = puppet.open();
  DBParamList params = {{.sqlType = SQLDataType::Integer, .name = "n"}};
  CHECK(driver.SQLPromptForTableParams(params) == error::userCancelled);
  CHECK(params[0].values.empty());
  code = DriverCode::Ok;
  CHECK(driver.SQLPromptForTableParams(params) == 0);
  CHECK(params[0].FormatValueText() == "7");
}

TEST_CASE_FIXTURE(DriverTest, "The status of a read decides whether its failure is shown") {
  SQLPuppet puppet(55);
  DEFINE_ENTRY(puppet, sql_entry, SQLReadNextRecurringRecord20,
               [](auto, auto, auto, auto, auto, auto, DriverFlag* got, auto, auto, auto, auto, auto message) {
                 *got = 1;
                 return driverFailure(message, DriverCode::Failed, "bad row");
               });
  PhysSQLDriver& driver = puppet.open();
  bool got = true;
  uint32_t skipped = 0;
  const SQLReadStatus silent{.showErrors = 0};
  CHECK(driver.SQLReadNextRecurringRecord(kPuppetSession, kPuppetTable, {}, got, skipped, &silent) ==
        error::databaseDllError);
  CHECK(describedDriverError() == "bad row");
  CHECK_FALSE(got);
  expectBox("bad row");
  CHECK(driver.SQLReadNextRecurringRecord(kPuppetSession, kPuppetTable, {}, got, skipped) ==
        error::databaseDllError);
}

TEST_CASE_FIXTURE(ThreadSafeDriverTest, "An SQL driver can allow single connections on the caller's thread") {
  SQLPuppet puppet(55);
  std::map<SQLSession, uint16_t> modes;
  std::string threads;
  auto noteThread = [&] {
    threads += IsDLLServerThread() ? "S" : "c";
  };
  DEFINE_ENTRY(
      puppet, sql_entry, SQLCheckThreadSafeModeForDriver,
      [](const SQLServerLogOnBlock* logOn, uint16_t* mode, auto) { *mode = logOn->user[0] ? 3 : 0; });
  DEFINE_ENTRY(puppet, sql_entry, SQLSetThreadSafeModeForDriver,
               [&](SQLSession session, uint16_t mode, auto) { modes[session] = mode; });
  DEFINE_ENTRY(puppet, sql_entry, SQLGetThreadSafeModeForDriver,
               [&](SQLSession session, auto, uint16_t* mode, auto) { *mode = modes.at(session); });
  DEFINE_ENTRY(puppet, sql_entry, SQLLogOnSQLServerVer16, [&](auto, SQLSession* session, auto, auto, auto) {
    noteThread();
    *session = modes.size() + 1;
  });
  DEFINE_ENTRY(puppet, sql_entry, SQLLogOffSQLServer, [&](auto, auto) { noteThread(); });
  PhysSQLDriver& driver = puppet.open();

  SQLServerLogOnBlock anonymous;
  SQLLogOnRequest request;
  SQLSession allowed = 0, other = 0;
  CHECK(driver.SQLLogOnSQLServer(puppet.logOn, request, allowed) == 0);
  CHECK(driver.SQLLogOnSQLServer(anonymous, request, other) == 0);
  CHECK(driver.SQLLogOffSQLServer(allowed) == 0);
  CHECK(driver.SQLLogOffSQLServer(other) == 0);
  CHECK(threads == "cScS");
  CHECK(modes[allowed] == 3);
}
