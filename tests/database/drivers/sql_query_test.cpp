#include "database/drivers/sql_puppet.h"

using namespace vr;

namespace {

// Orders joined to themselves as "Earlier", with two ranges on the second table.
struct SQLQueryTest : DriverTest {
  TableDescription orders = sampleOrdersTable(), earlier = orders;
  SQLServerLogOnBlock logOn;
  SQLQueryArguments query{.session = kPuppetSession, .logOn = &logOn};
  SQLGeneratedParts parts;

  SQLQueryTest() {
    earlier.name = "Earlier";
    query.tables = {{.file = 1, .table = &orders}, {.file = 2, .table = &earlier}};
    query.links = {{.from = 0, .to = 1, .fromFields = {0}, .toFields = {0}, .join = SQLJoinType::Greater}};
    query.ranges = {
        {"Earlier", {.fieldName = "ID", .type = FieldType::Int32s, .pairs = {{.lower = {7, 0, 0, 0}}}}},
        {"Earlier", {.fieldName = "Größe", .pairs = {{.lower = {'a', 0}}}}}};
  }
};

// The argument at a position among those of an entry.
template <size_t position>
auto queryArgument(auto... arguments) {
  return std::get<position>(std::tuple(arguments...));
}

struct CountedProgress : SQLQueryProgress {
  int waitsBeforeCancel = 0;
  bool fails = false;
  std::string log;
  bool IsEnabled() const override { return true; }
  uint32_t GetTimeout() const override { return 250; }
  void SetWaiting(bool waiting) override { log += waiting ? '(' : ')'; }
  bool WaitForCancel() override {
    log += '.';
    if (fails) throw std::bad_alloc();
    return waitsBeforeCancel-- == 0;
  }
};

}  // namespace

TEST_CASE_FIXTURE(SQLQueryTest, "A query reaches the entry of the driver's version and level") {
  const struct {
    uint16_t minor;
    int level;
    const char* omitted;
    std::string calls;
  } cases[] = {
      {3, 1, "", "SQLBuildAndExecSQLQuery"},
      {4, 1, "", "SQLBuildAndExecSQLQueryVer14"},
      {9, 1, "", "SQLBuildAndExecSQLQueryVer15"},
      {9, 1, "SQLBuildAndExecSQLQueryVer15", ""},  // The newer entry lets it bind, but is not called.
      {12, 4, "", "SQLBuildAndExecSQLQueryVer110 SQLFreeSQLQueryVer110"},
      {12, 1, "SQLBuildAndExecSQLQueryVer110", "SQLBuildAndExecSQLQueryVer60 SQLFreeSQLQueryVer110"},
      {14, 1, "SQLBuildAndExecSQLQueryVer60", "SQLBuildAndExecSQLQueryVer20 SQLFreeSQLQueryVer110"},
      {14, 3, "", "SQLBuildAndExecSQLQueryVer70 SQLFreeSQLQueryVer110"},
      {55, 4, "", "SQLBuildAndExecSQLQueryVer70Ex SQLFreeSQLQueryVer110"},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    SQLPuppet puppet(c.minor, c.level);
    puppet.omit(c.omitted);
    CHECK(puppet.open().BuildAndExecute(query, parts) == (c.calls.empty() ? error::notSupported : 0));
    CHECK(puppet.calls() == c.calls);
    CHECK(parts.structured == (c.minor >= 10));
  }
}

TEST_CASE_FIXTURE(SQLQueryTest, "A query with what the driver's version cannot be told is refused") {
  SQLQueryArguments computing = query, edited = query, grouped = query;
  computing.expressions = {{"Twice", "2 * ID"}};
  edited.userParts.where.after = " AND ID > 7";
  grouped.groupOnServer = true;
  const struct {
    uint16_t minor;
    int level;
    const char* omitted;
    bool computes, takesEdits, groups;
  } cases[] = {
      {3, 1, "", false, false, false},
      {9, 1, "", false, false, false},
      {12, 1, "", false, true, false},
      {14, 1, "SQLBuildAndExecSQLQueryVer60", false, true, false},
      {14, 1, "", true, true, true},
      {55, 4, "SQLReadNextRecurringRecord20", false, true, false},  // Nothing brings a computed value.
      {55, 4, "", true, true, true},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    SQLPuppet puppet(c.minor, c.level);
    puppet.omit(c.omitted);
    PhysSQLDriver& driver = puppet.open();
    CHECK(driver.BuildAndExecute(computing, parts) == (c.computes ? 0 : error::sqlFeatureNotSupported));
    CHECK(driver.BuildAndExecute(edited, parts) == (c.takesEdits ? 0 : error::sqlFeatureNotSupported));
    CHECK(driver.BuildAndExecute(grouped, parts) == 0);
    CHECK(parts.omitted.groups == !c.groups);
  }
}

TEST_CASE_FIXTURE(SQLQueryTest, "The newest entry gets the whole query, and its clauses are copied") {
  const DBParamList params = {{.name = "year"}};
  query.tables[1].params = &params;
  query.selection = {SQLSelectionNode::Or,
                     {{SQLSelectionNode::Range, {}, 1}, {SQLSelectionNode::Range, {}, 0}}};
  query.sorts = {{"Orders", "ID", true}};
  query.groups = {{"", "Expression"}};
  query.wantedFields = {{.table = "Orders", .field = "ID", .summary = SQLSummary::Count}};
  query.expressions = {{"Expression", "1 + 1"}};
  query.userParts.where.after = " AND 1 = 1";
  query.distinct = true;

  SQLPuppet puppet(55, 4);
  DEFINE_ENTRY(
      puppet, sql_entry, SQLBuildAndExecSQLQueryVer70Ex,
      [](auto, auto logOn, auto files, auto tables, auto lists, auto sorts, auto indexes, auto,
         auto tableCount, auto ranges, auto rangeCount, auto links, auto, auto, auto, auto user,
         auto generated, auto, auto wanted, auto, auto groups, auto expressions, auto, auto options, auto) {
        CHECK(logOn->openOptions->recordsThreshold == 500);
        REQUIRE(tableCount == 2);
        CHECK(files[1] == 2);
        CHECK((!lists[0] && lists[1]->count == 1 && !indexes[0]));
        CHECK((links[0]->from == tables[0] && links[0]->to == tables[1]));
        CHECK(links[0]->join == SQLJoinType::Greater);
        REQUIRE(rangeCount == 2);
        REQUIRE(options->selection->childCount == 2);
        CHECK(driverText(ranges[options->selection->children[0].range]->range.fieldName) == "Größe");
        CHECK((options->distinct && options->building && sorts->fields[0].descending));
        CHECK((wanted[0].isSummary && wanted[0].summary == SQLSummary::Count));
        CHECK(groups->fields[0].table == nullptr);
        CHECK(driverText(expressions[0].text) + user->where.after == "1 + 1 AND 1 = 1");
        generated->where.body = newDriverText("ID > 7");
      });
  DEFINE_ENTRY(puppet, sql_entry, SQLFreeSQLQueryVer110,
               [](SQLGeneratedClauses* generated, DriverMessage message) {
                 CHECK(std::string(message) == "GROUPBY");
                 freeDriverText(&generated->where.body);
               });
  PhysSQLDriver& driver = puppet.open();
  CHECK(driver.BuildAndExecute(query, parts) == 0);
  CHECK(parts.where.body == "ID > 7");

  puppet.calls();
  query.links[0].to = 2;
  CHECK(driver.BuildAndExecute(query, parts) == error::notSupported);
  CHECK(puppet.calls() == "");
}

TEST_CASE_FIXTURE(SQLQueryTest, "Older drivers get the ranges in their own forms") {
  SUBCASE("The first range of each table") {
    SQLPuppet puppet(2);
    DEFINE_ENTRY(puppet, sql_entry, SQLBuildAndExecSQLQuery, [](auto... arguments) {
      const OldRangeRecord* const* ranges = queryArgument<6>(arguments...);
      CHECK(ranges[0] == nullptr);
      CHECK(driverText(ranges[1]->fieldName) == "ID");
      CHECK(describeTable(*queryArgument<3>(arguments...)[0], FieldLayout::Layout2) ==
            sampleOrdersInLayout2());
    });
    CHECK(puppet.open().BuildAndExecute(query, parts) == 0);
  }
  SUBCASE("Records of one pair before 1.8, and a plain text") {
    for (const uint16_t minor : {7, 8}) {
      SQLPuppet puppet(minor);
      DEFINE_ENTRY(puppet, sql_entry, SQLBuildAndExecSQLQueryVer15, [&](auto... arguments) {
        const void* range = queryArgument<7>(arguments...)[0];
        const RangeValuePair& pair = minor < 8
                                         ? static_cast<const SQLQueryTableRecordV1*>(range)->range.bounds.pair
                                         : static_cast<const SQLQueryTableRecord*>(range)->range.pairs[0];
        CHECK(valueAs<int32_t>(pair.lower) == 7);
        *queryArgument<13>(arguments...) = newDriverText("SELECT 1");
      });
      DEFINE_ENTRY(puppet, sql_entry, SQLFreeSQLQuery,
                   [](char** text, DriverMessage) { freeDriverText(text); });
      CHECK(puppet.open().BuildAndExecute(query, parts) == 0);
      CHECK(parts.fullText == "SELECT 1");
      CHECK(puppet.calls() == "SQLBuildAndExecSQLQueryVer15 SQLFreeSQLQuery");
    }
  }
  SUBCASE("None, when they cannot be told how the ranges are combined") {
    query.selection = {SQLSelectionNode::Or,
                       {{SQLSelectionNode::Range, {}, 0}, {SQLSelectionNode::Range, {}, 1}}};
    SQLPuppet puppet(10);
    DEFINE_ENTRY(puppet, sql_entry, SQLBuildAndExecSQLQueryVer110,
                 [](auto... arguments) { CHECK(queryArgument<8>(arguments...) == 0); });
    CHECK(puppet.open().BuildAndExecute(query, parts) == 0);
  }
  SUBCASE("Before 1.5 the text alone cannot be had") {
    query.textOnly = true;
    SQLPuppet puppet(4);
    expectBox("Feature not supported by SQL DLL");
    CHECK(puppet.open().BuildAndExecute(query, parts) == 0);
    CHECK(puppet.calls() == "");
  }
}

TEST_CASE_FIXTURE(SQLQueryTest, "What an older entry has no room for counts as left out") {
  query.sorts = {{"Earlier", "ID"}};
  query.groupOnServer = true;
  const struct {
    uint16_t minor;
    bool hasSelection, hasTwoPairs;
    std::string omitted;
  } cases[] = {
      {3, false, false, "ranges sorts groups"},  // It takes one range for each table.
      {7, false, false, "sorts groups"},        {7, false, true, "ranges sorts groups"},
      {8, false, true, "sorts groups"},         {14, false, true, "groups"},
      {14, true, false, "ranges groups"},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    SQLPuppet puppet(c.minor);
    puppet.omit("SQLBuildAndExecSQLQueryVer60");
    SQLQueryArguments asked = query;
    if (c.hasSelection) asked.selection = {SQLSelectionNode::Range};
    if (c.hasTwoPairs) asked.ranges[0].range.pairs.push_back({.upper = {3, 0, 0, 0}});
    REQUIRE(puppet.open().BuildAndExecute(asked, parts) == 0);
    const auto [ranges, sorts, groups] = parts.omitted;
    CHECK(std::string(ranges ? "ranges " : "") + (sorts ? "sorts " : "") + (groups ? "groups" : "") ==
          c.omitted);
  }
}

TEST_CASE_FIXTURE(SQLQueryTest, "A quiet query does not show the driver's failure") {
  SQLPuppet puppet(55, 4);
  DriverCode code = DriverCode::Failed;
  DEFINE_ENTRY(puppet, sql_entry, SQLBuildAndExecSQLQueryVer70Ex, [&](auto... arguments) {
    return driverFailure(queryArgument<24>(arguments...), code, "no such column");
  });
  PhysSQLDriver& driver = puppet.open();
  expectBox("no such column");
  CHECK(driver.BuildAndExecute(query, parts) == error::databaseDllError);
  query.quiet = true;
  CHECK(driver.BuildAndExecute(query, parts) == error::databaseDllError);
  CHECK(describedDriverError() == "no such column");

  code = DriverCode::ServerError;  // The server's own failure is shown all the same.
  expectBox("no such column");
  CHECK(driver.BuildAndExecute(query, parts) == error::sqlServerError);
}

TEST_CASE_FIXTURE(SQLQueryTest,
                  "A query that is still executing is asked again until it ends or is cancelled") {
  SQLPuppet puppet(55, 4);
  int callsLeft = 0;
  uint32_t wait = 0;
  DEFINE_ENTRY(puppet, sql_entry, SQLBuildAndExecSQLQueryVer70Ex, [&](auto... arguments) {
    wait = queryArgument<23>(arguments...)->waitMilliseconds;
    return callsLeft-- ? DriverCode::StillExecuting : DriverCode::Ok;
  });
  PhysSQLDriver& driver = puppet.open();
  const struct {
    int waitsBeforeCancel;  // Below 0: there is no progress object.
    ErrorCode result;
    std::string log;
  } cases[] = {{9, 0, "(..)"}, {1, error::userCancelled, "(..)"}, {-1, error::notSupported, ""}};
  for (const auto& c : cases) {
    callsLeft = 2;
    CountedProgress progress;
    progress.waitsBeforeCancel = c.waitsBeforeCancel;
    CHECK(driver.BuildAndExecute(query, parts, c.waitsBeforeCancel < 0 ? nullptr : &progress) == c.result);
    CHECK(progress.log == c.log);
    CHECK(wait == (c.waitsBeforeCancel < 0 ? 0xFFFFFFFF : 250));
    CHECK(puppet.calls().ends_with("SQLCancelExecution") == (c.result != 0));
  }

  callsLeft = 2;
  CountedProgress progress;
  progress.fails = true;  // as a window that works meanwhile may
  CHECK(driver.BuildAndExecute(query, parts, &progress) == error::memoryFull);
  CHECK(progress.log == "(.)");
  CHECK(puppet.calls().ends_with("SQLCancelExecution"));
}
