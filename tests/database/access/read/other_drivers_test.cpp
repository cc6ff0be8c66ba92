// What a read does for drivers that are not like ours, played by a puppet.
#include "database/access/read/driver_ranges.h"
#include "database/access/read/shop.h"
#include "database/access/registry/physical_manager.h"
#include "database/access/server/capabilities.h"
#include "database/access/server/push_down.h"
#include "support/puppet_driver.h"

using namespace vr;

namespace {

struct PuppetTables : LinkedTables {
  PuppetDriver puppet;
  PuppetTables(const char* library, DriverVersion version) : puppet(library, version) {}
  // The body runs before the puppet is destroyed, so the read ends and the manager stops while the
  // entries that they may call still exist.
  ~PuppetTables() {
    DBDefEndRead(database);
    CHECK(DBPhysicalManager::Stop() == 0);
  }

  // The table has the 16-bit fields "a" and "b", and an index on each.
  DBTableRecord& add(const char* name, const char* driver, TableKind kind = TableKind::Recurring) {
    DBTableRecord table;
    table.name = table.fileName = name;
    table.driverName = driver;
    table.kind = kind;
    for (const char* field : {"a", "b"}) table.fields.push_back({field, FieldType::Int16s, 2});
    // The position in this list is what a driver is told: index 0 is the one on "a", index 1 the
    // one on "b".
    table.indexes = {{.keyFields = {0}}, {.keyFields = {1}}};
    return database.Connection().Append(std::move(table));
  }
  // The fields and indexes are those of a file; the flag and the logon make it a table of a
  // server. The result is the stored record, which a test can still change before the read.
  DBTableRecord& addOfServer(const char* name, const char* driver) {
    DBTableRecord& table = add(name, driver);
    table.isServerTable = true;
    table.logOn = {{.serverType = "Puppet", .serverName = "here"}};
    return table;
  }
  // The handle of a file is the last letter of its path, so an entry that gets only a handle can
  // tell the tables "x" and "y" apart.
  void recogniseEveryFile() {
    DEFINE_ENTRY(puppet, file_entry, OpenDataFileIfRecognizedVer113,
                 [](const char* path, DriverFlag, DriverFlag* recognized, DriverHandle* file, auto...) {
                   *recognized = true;
                   *file = std::string_view(path).back();
                 });
  }
};

// Copies bytes, because a value in a record may lie at an address that does not suit an int16_t.
void putShort(std::byte* at, int16_t value) {
  std::memcpy(at, &value, sizeof value);
}

}  // namespace

TEST_CASE("a flat table is read once into the flat record, with its nulls") {
  PuppetTables tables("x2bflat", {1, 52});
  tables.recogniseEveryFile();
  // Gives 7 for "a" and null for "b", which show up in each row as "7" and an empty column.
  DEFINE_ENTRY(tables.puppet, file_entry, ReadFlatRecordVer15,
               [](DriverHandle, std::byte* values, DriverFlag* nulls, std::byte*, DriverFlag*,
                  DriverFlag* got, DriverMessage) {
                 putShort(values, 7);
                 nulls[1] = true;
                 *got = true;
               });
  tables.add("flat", "XQBFLAT.DLL", TableKind::Flat);
  tables.use("flat.a flat.b");
  CHECK(guarded([&] { tables.rows(); }) == error::notSupported);  // Nothing could drive the read.

  // A file with four records, read by its own driver, now drives the read, and the flat values
  // stand beside each of them.
  tables.addFile("customers", shopFolder() / "customers.dbf");
  tables.use("customers.id");
  tables.puppet.calls();
  CHECK(tables.rows() == Rows{"7||1", "7||2", "7||3", "7||4"});
  // The flat record is read before the file is ended and closed, in that order.
  CHECK(tables.puppet.calls().ends_with("ReadFlatRecordVer15 TermDataFileForReading CloseDataFile"));
}

TEST_CASE("a file driver that builds queries joins its tables itself") {
  PuppetTables tables("x2bquery", {1, 52});
  tables.recogniseEveryFile();
  DEFINE_ENTRY(tables.puppet, file_entry, SQLCompatible,
               [](DriverFlag* isSQL, DriverFlag* builds, DriverFlag* executes, DriverMessage) {
                 *isSQL = *builds = *executes = true;
               });
  std::string join;
  // Notes the one link that the driver is given, as the names of both tables and the letter of the
  // target field. For x.a to y.b the field number is 1, and 'a' + 1 makes "xyb". Although y was
  // added first, the query begins at x, where the link starts.
  DEFINE_ENTRY(tables.puppet, file_entry, BuildAndExecSQLQuery,
               [&](auto, auto, auto, auto, auto, uint16_t, const SQLLink* const* links, uint16_t linkCount,
                   DriverFlag drives, DriverMessage) {
                 REQUIRE((linkCount == 1 && drives));
                 join = std::string(links[0]->from->name) + links[0]->to->name +
                        char('a' + links[0]->toFields[0]);
               });
  // Counts the calls for both tables together. The values are written before the count goes up: x
  // gets 0, y gets -1, x gets 2 and y gets -3, which gives two rows. The fifth call finds no
  // record and ends the read. The signs prove that each table is read through its own handle, x
  // before y.
  int reads = 0;
  DEFINE_ENTRY(tables.puppet, file_entry, ReadNextRecurringRecordVer15,
               [&](DriverHandle file, std::byte* values, DriverFlag*, std::byte*, DriverFlag*,
                   DriverFlag* got, uint32_t*, DriverMessage) {
                 putShort(values, int16_t(file == 'x' ? reads : -reads));
                 *got = ++reads <= 4;
               });
  tables.add("y", "XQBQUERY.DLL");
  tables.add("x", "XQBQUERY.DLL");
  tables.link({"x.a", "y.b"});
  tables.use("y.a x.a");
  CHECK(tables.rows() == Rows{"-1|0", "-3|2"});
  CHECK(join == "xyb");
}

TEST_CASE("a file driver that builds queries selects by one range only") {
  PuppetTables tables("x2branges", {1, 52});
  DEFINE_ENTRY(tables.puppet, file_entry, SQLCompatible,
               [](DriverFlag* isSQL, DriverFlag* builds, DriverFlag* executes, DriverMessage) {
                 *isSQL = *builds = *executes = true;
               });
  // One index covers both fields, so it is the number of ranges that makes the difference below.
  tables.add("t", "XQBRANGES.DLL").indexes = {{.keyFields = {0, 1}}};
  tables.use("t.a t.b");
  // Each range begins and ends at the same value, so it selects "a" equal to 1 or "b" equal to 2.
  const std::vector<ColumnRanges> both = {
      {tables.field("t.a"), {{ValueBytes::Of<int16_t>(1), ValueBytes::Of<int16_t>(1), true, true}}},
      {tables.field("t.b"), {{ValueBytes::Of<int16_t>(2), ValueBytes::Of<int16_t>(2), true, true}}}};
  for (const size_t count : {1, 2}) {
    // First only the range on "a" is set, then both. The driver counts as selecting with one range
    // and no longer with two, and the report has to select by itself.
    DBDefSetRangeFields(tables.database, {both.begin(), both.begin() + count});
    tables.database.pushDown.wholeSelection = true;
    bool selects = false;
    CHECK(DBDefServerCan(tables.database, SQLCapability::Selects, selects) == 0);
    CHECK(selects == (count == 1));
  }
}

TEST_CASE("a report selects by itself where the driver of a file leaves a range to it") {
  for (const bool applies : {true, false}) {
    CAPTURE(applies);
    PuppetTables tables("x2bleaves", {1, 52});
    tables.recogniseEveryFile();
    // In both rounds the driver says that it can read ranges. Only its later answer, when the file
    // is made ready for reading, tells whether it applies this one.
    DEFINE_ENTRY(tables.puppet, file_entry, CanReadRangeOfValues,
                 [](DriverFlag* answer, DriverMessage) { *answer = true; });
    DEFINE_ENTRY(tables.puppet, file_entry, InitDataFileForReadingVer17,
                 [&](auto, auto, const IndexInfo* indexes, auto, uint16_t rangeCount, DriverFlag* limitsRanges,
                     DriverMessage) {
                   CHECK(rangeCount == 1);
                   // The range is on "b", so the driver must be pointed to the index of "b", not
                   // to the first one.
                   CHECK((indexes && indexes->rangeIndex == 1));
                   *limitsRanges = applies;
                 });
    tables.add("t", "XQBLEAVES.DLL");
    tables.use("t.a t.b");
    const ValueBytes two = ValueBytes::Of<int16_t>(2);
    DBDefSetRangeFields(tables.database, {{tables.field("t.b"), {{two, two, true, true}}}});
    tables.database.pushDown.wholeSelection = true;
    // The question below must come after this step, in which the driver gives its answer about the
    // range.
    REQUIRE(DBDefPrepareRead(tables.database) == 0);
    // Starts with the wrong answer, so a call that leaves the flag alone is noticed.
    bool selects = !applies;
    CHECK(DBDefServerCan(tables.database, SQLCapability::Selects, selects) == 0);
    CHECK(selects == applies);
  }
}

TEST_CASE("a server gets texts to select and to group only if its driver knows whether letter case counts") {
  for (const bool isTold : {true, false})
    for (const bool caseCounts : {true, false}) {
      CAPTURE(isTold);
      CAPTURE(caseCounts);
      PuppetTables tables("x2scase", {1, 55});
      // Without this entry the driver has no way to tell whether letter case counts.
      if (!isTold) tables.puppet.omit("SQLOpenTableEx");
      DEFINE_ENTRY(tables.puppet, sql_entry, SQLGetCapability,
                   [](auto, auto, auto, SQLAnswer* answer, DriverMessage) { *answer = SQLAnswer::Yes; });
      DBTableRecord& table = tables.addOfServer("t", "XQSCASE.DLL");
      table.fields[0].type = FieldType::String;
      DBReportOptions& options = tables.database.options;
      options.useIndexForSpeed = true;
      options.sqlDataCaseSensitive = caseCounts;

      const ValueBytes name("Bo", 3);
      const NamedFieldRanges range{"t", "a", FieldType::String, 0, true, {{name, name, true, true}}};
      REQUIRE(DBDefDescribeRead(tables.database, {.ranges = {range}}) == 0);
      // The range is dropped in just one of the four combinations: the driver does not tell, and
      // the option does not say that case counts. Then the server might take "Bo" and "BO" for
      // different texts where the report does not, or the other way round.
      CHECK(tables.database.serverRequest.ranges.empty() == !(isTold || caseCounts));
      // Groups are checked only in that last combination, where they must be refused for the same
      // reason.
      if (isTold || caseCounts) continue;
      REQUIRE(DBDefDescribeRead(tables.database, {.groups = {{"t", "a"}}}) == 0);
      CHECK_FALSE(DBDefDeliversGroups(tables.database));
    }
}

TEST_CASE("only a server that takes any selection forms groups, whatever this run selects") {
  for (const bool takesAlternatives : {true, false})
    for (const bool selects : {true, false}) {
      CAPTURE(takesAlternatives);
      CAPTURE(selects);
      PuppetTables tables("x2sgroups", {1, 55});
      // Every capability but OrConditions is granted, so this one alone can decide the result.
      DEFINE_ENTRY(tables.puppet, sql_entry, SQLGetCapability,
                   [&](auto, auto, SQLCapability which, SQLAnswer* answer, DriverMessage) {
                     const bool can = which != SQLCapability::OrConditions || takesAlternatives;
                     *answer = can ? SQLAnswer::Yes : SQLAnswer::No;
                   });
      DEFINE_ENTRY(tables.puppet, sql_entry, SQLOpenTableEx,
                   [](SQLSession, auto, auto, DriverFlag* recognized, auto...) { *recognized = true; });
      tables.addOfServer("t", "XQSGROUPS.DLL");
      tables.database.options.useIndexForSpeed = true;

      const ValueBytes seven = ValueBytes::Of<int16_t>(7);
      ReadRequest request{.groups = {{"t", "a"}}, .isWholeSelection = true};
      // A single value needs no OR, and without a range nothing is selected at all. The answer
      // about groups must still be the same in both cases, so that it does not change from one run
      // to the next.
      if (selects) request.ranges = {{"t", "a", FieldType::Int16s, 2, true, {{seven, seven, true, true}}}};
      REQUIRE(DBDefDescribeRead(tables.database, request) == 0);
      CHECK(DBDefDeliversGroups(tables.database) == takesAlternatives);
    }
}

TEST_CASE("what a server computes lies behind the tables' fields") {
  PuppetTables tables("x2scompute", {1, 55});
  DEFINE_ENTRY(tables.puppet, sql_entry, SQLOpenTableEx,
               [](SQLSession, auto, auto, DriverFlag* recognized, auto...) { *recognized = true; });
  DEFINE_ENTRY(
      tables.puppet, sql_entry, SQLReadNextRecurringRecord20,
      [](SQLSession, SQLDataFile, std::byte*, DriverFlag*, std::byte*, DriverFlag*, DriverFlag* got,
         uint32_t*, const SQLWantedField*, uint16_t wantedCount, const SQLReadStatus* status, DriverMessage) {
        // Three fields are asked for, but the values of only two are computed: the sum, in the
        // first 8 bytes of computedValues, and Twice behind it.
        REQUIRE((wantedCount == 3 && status->wantsComputed));
        status->computedNulls[0] = true;
        putShort(status->computedValues + 8, 42);
        *got = true;
      });
  tables.addOfServer("t", "XQSCOMPUTE.DLL");
  tables.database.serverRequest.wantedFields = {
      {.table = "t", .field = "a", .summary = SQLSummary::Sum, .type = FieldType::Number, .length = 8},
      {.table = "t", .field = "b"},
      {.field = "Twice", .isExpression = true, .type = FieldType::Int16s, .length = 2}};

  REQUIRE(DBDefPrepareRead(tables.database) == 0);
  DBFieldPosition position;
  // The number counts all wanted fields from 0. Field 1 is the plain "b", which is not computed
  // and has no such position.
  CHECK(DBDefGetComputedPosition(tables.database, 1, position) == error::notSupported);
  REQUIRE(DBDefGetComputedPosition(tables.database, 2, position) == 0);
  // Twice lies behind the 8 bytes of the sum, so its offset is 12.
  CHECK(position == DBFieldPosition{.number = 2, .offset = 1 + 3 + 8});
  std::string row;
  bool got = false;
  REQUIRE(tables.next(row, got) == 0);
  // A set bit stands for a value: bit 2 is set for Twice, and bit 1 is clear for the sum, which
  // came as null.
  CHECK(tables.record[0] == std::byte(0b101));
  CHECK(valueAs<int16_t>(&tables.record[position.offset]) == 42);
}
