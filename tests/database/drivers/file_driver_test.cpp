/*
 * Runs the operations of a file driver against a puppet and checks which entry is called, in what
 * form the arguments arrive and what comes back. The engine picks entry and layouts by the
 * driver's version, so many cases repeat the same steps for several minor numbers. Arguments are
 * converted on the way in, results are copied out, and blocks that the driver allocated are
 * returned to it at once. Reading the list of calls empties it, so every comparison starts where
 * the last one ended.
 */
#include "database/drivers/file_driver.h"

#include "database/drivers/puppet_fixture.h"
#include "database/drivers/sql_query.h"

using namespace vr;

namespace {

// An arbitrary handle that differs from zero, so it cannot be confused with a handle that was
// never set.
constexpr DriverHandle kPuppetFile = 77;

// Keeps a puppet together with the driver opened on it. Entries have to be defined or omitted
// before open is called, as the cases do.
struct FilePuppet : PuppetDriver {
  explicit FilePuppet(uint16_t minor, uint16_t major = 1) : PuppetDriver("x2btest", {major, minor}) {}
  PhysDbDriver& open() {
    driver = openPuppet<PhysDbDriver>(*this, "XQBTEST.DLL");
    return *driver;
  }
  // A member is destroyed before its base class, so the driver is closed while the puppet's
  // entries still exist.
  std::unique_ptr<PhysDbDriver> driver;
};

// An operation, and the entry that it reaches from each minor version on.
struct FileVariants {
  std::function<ErrorCode(PhysDbDriver&)> call;
  // The key is the first minor version that uses the entry, and an entry applies until the next
  // key. The key 0 must be present, because the search steps back from the first greater key. An
  // empty name means that the engine answers without a call.
  std::map<uint16_t, const char*> entries;
};

}  // namespace

TEST_CASE_FIXTURE(DriverTest, "Every version of a file driver is called through its own entries") {
  // The operations write into these shared variables. Only the returned codes and the calls are
  // checked, so it does not matter that values remain from one operation to the next.
  OpenedDataFile opened;
  DriverHandle file = 0;
  bool answer = false;
  uint32_t skipped = 0;
  FileLogOn logOn;
  SQLCompatibility compatibility;
  const FileVariants operations[] = {
      {[&](auto& d) { return d.OpenDataFileIfRecognized("a", {}, opened); },
       {{0, "OpenDataFileIfRecognized2"},
        {2, "OpenDataFileIfRecognizedVer12"},
        {4, "OpenDataFileIfRecognizedVer14"},
        {8, "OpenDataFileIfRecognizedVer18"},
        {10, "OpenDataFileIfRecognizedVer110"},
        {13, "OpenDataFileIfRecognizedVer113"}}},
      {[&](auto& d) { return d.OpenDataAndIndexFileIfRecognized("a", "b", opened); },
       {{0, "OpenDataAndIndexFileIfRecognized"},
        {4, "OpenDataAndIndexFileIfRecogVer14"},
        {10, "OpenDataAndIndexFileIfRecogV110"},
        {13, "OpenDataAndIndexFileIfRecogV113"}}},
      {[&](auto& d) { return d.OpenDataFileAndIndexChoice("a", nullptr, nullptr, {}, file); },
       {{0, "OpenDataFileAndIndexChoice"},
        {8, "OpenDataFileAndIndexChoiceVer18"},
        {10, "OpenDataFileAndIndexChoiceVer110"},
        {13, "OpenDataFileAndIndexChoiceVer113"}}},
      {[&](auto& d) { return d.InitDataFileForReading(file, {}, nullptr, {}); },
       {{0, "InitDataFileForReading"},
        {1, "InitDataFileForReadingVer11"},
        {7, "InitDataFileForReadingVer17"}}},
      {[&](auto& d) { return d.InitDataFileAndIndexForReading2(file, {}, {}, {}); },
       {{0, "InitDataFileAndIndexForReading2"}, {15, "InitDataFileAndIndexForReadV115"}}},
      {[&](auto& d) { return d.ReadFlatRecord(file, {}, answer); },
       {{0, "ReadFlatRecord"}, {5, "ReadFlatRecordVer15"}}},
      {[&](auto& d) { return d.ReadNextRecurringRecord(file, {}, answer, skipped); },
       {{0, "ReadNextRecurringRecord"}, {5, "ReadNextRecurringRecordVer15"}}},
      {[&](auto& d) { return d.LookupMatchingRecurringRecord(file, {}, {}, answer); },
       {{0, "LookupMatchingRecurringRecord"}, {5, "LookupMatchingRecurringRecVer15"}}},
      {[&](auto& d) { return d.CanReadRangeOfValues(answer); }, {{0, ""}, {1, "CanReadRangeOfValues"}}},
      {[&](auto& d) { return d.CanReadSortedOrder(answer); }, {{0, ""}, {17, "CanReadSortedOrder"}}},
      {[&](auto& d) { return d.SQLCompatible(compatibility); }, {{0, ""}, {7, "SQLCompatible"}}},
      {[&](auto& d) { return d.OpenSession(); }, {{0, ""}, {9, "OpenSession"}}},
      {[&](auto& d) { return d.LogOnServer(logOn, file); }, {{0, ""}, {10, "LogOnServer"}}},
      {[&](auto& d) { return d.ParseLogOnInfo("", logOn); }, {{0, ""}, {12, "ParseLogOnInfo"}}},
  };
  // The second argument chooses the expected entries, which lets one puppet be measured against
  // another version's row.
  auto check = [&](FilePuppet& puppet, uint16_t like) {
    CAPTURE(like);
    PhysDbDriver& driver = puppet.open();
    for (auto& operation : operations) {
      CHECK(operation.call(driver) == 0);
      // For version 9, OpenDataFileIfRecognized has the keys 0, 2, 4, 8, 10 and 13. The first key
      // above 9 is 10, and one step back gives 8, the Ver18 entry.
      CHECK(puppet.calls() == std::prev(operation.entries.upper_bound(like))->second);
    }
  };
  for (uint16_t minor = 0; minor <= 17; ++minor) {
    FilePuppet puppet(minor);
    check(puppet, minor);
  }
  // A driver of version 0.3 is treated like the newest one and not like 1.3: 52 lies beyond the
  // last key, so the last entry of each operation is expected.
  FilePuppet early(3, 0);
  check(early, 52);
}

TEST_CASE_FIXTURE(DriverTest, "A file driver of version 1.0 has neither persistent memos nor queries") {
  FilePuppet puppet(0);
  PhysDbDriver& driver = puppet.open();
  std::string memo;
  // The refusal comes from the engine, and the empty list at the end proves that the driver was
  // not asked.
  CHECK(driver.FetchPersistentMemoField(kPuppetFile, nullptr, FieldType::Blob, memo) == error::notSupported);
  CHECK(driver.BuildAndExecSQLQuery({}, {}, true) == error::notSupported);
  CHECK_FALSE(driver.GetSQLCompatibleFlag());
  CHECK(puppet.calls() == "");
}

TEST_CASE_FIXTURE(DriverTest, "Opening tells the driver the user's options and the log-on") {
  FilePuppet puppet(52);
  DriverHandle bits = 0;
  DEFINE_ENTRY(puppet, file_entry, OpenDataFileIfRecognizedVer113,
               [&](const char* path, DriverFlag withIndex, DriverFlag* recognized, DriverHandle* file,
                   DriverFlag, char** name, DriverFlag, const char* server, const char*, const char*,
                   const char* password, DriverMessage) {
                 // The cell holds the option bits only until the handle is written over them, so
                 // they are saved first.
                 bits = *file;
                 if (path != std::string("orders.dbf")) return;
                 CHECK(withIndex);
                 // An empty server text arrives as a null pointer, while the password that was
                 // given arrives as text.
                 CHECK(server == nullptr);
                 CHECK(password == std::string("secret"));
                 putDriverText(*name, kOpenedNameSize, "Orders");
                 *recognized = 1;
                 *file = kPuppetFile;
               });
  PhysDbDriver& driver = puppet.open();
  OpenedDataFile opened;
  CHECK(driver.OpenDataFileIfRecognized("orders.dbf", {true, {.password = "secret"}}, opened) == 0);
  CHECK(opened.handle == kPuppetFile);
  CHECK(opened.name == "Orders");

  // The bits add up. The date options 0, 1 and 2 give 2, 64 and 32, and 3 and -1 give nothing.
  // Switching DOSString off adds 4 and switching DOSMemo off adds 8, so the second row is 64 + 4 =
  // 68 and the third is 32 + 8 = 40.
  struct {
    int16_t dateTime;
    bool dosString, dosMemo;
    DriverHandle bits;
  } cases[] = {{0, true, true, 2},
               {1, false, true, 68},
               {2, true, false, 40},
               {3, false, false, 12},
               {-1, true, true, 0}};
  for (auto& c : cases) {
    GetDatabaseOptions().ConvertDateTimeOption = c.dateTime;
    GetDatabaseOptions().DOSString = c.dosString;
    GetDatabaseOptions().DOSMemo = c.dosMemo;
    CHECK(driver.OpenDataFileIfRecognized("picture.png", {}, opened) == 0);
    CHECK(bits == c.bits);
    // The same object still held the recognized file from above, so this shows that a call resets
    // it.
    CHECK_FALSE(opened.recognized);
    CHECK(opened.handle == 0);  // The bits are no handle.
  }
}

TEST_CASE_FIXTURE(DriverTest, "A driver that is not thread-safe hears of its first and its last session") {
  FilePuppet puppet(52);
  DriverCode opening = DriverCode::SessionNotOpened;
  DEFINE_ENTRY(puppet, file_entry, OpenSession,
               [&](DriverMessage) { return std::exchange(opening, DriverCode::Ok); });
  PhysDbDriver& driver = puppet.open();
  constexpr auto kOpen = &PhysDbDriver::OpenSession, kTerm = &PhysDbDriver::TermSession;
  // A failed opening is not counted, so the closing after it stays with the engine. Then two
  // openings raise the count to 2 with one call, and only the closing that brings it back to 0
  // reaches the driver. One closing too many is accepted and does nothing.
  struct {
    ErrorCode (PhysDbDriver::*operation)();
    const char* calls;
    ErrorCode result = 0;
  } steps[] = {{kOpen, "OpenSession", error::sessionNotOpened},
               {kTerm, ""},
               {kOpen, "OpenSession"},
               {kOpen, ""},
               {kTerm, ""},
               {kTerm, "TermSession"},
               {kTerm, ""}};
  for (auto& step : steps) {
    CHECK((driver.*step.operation)() == step.result);
    CHECK(puppet.calls() == step.calls);
  }
}

TEST_CASE_FIXTURE(DriverTest, "Descriptions cross in the driver's layout, and its blocks go back at once") {
  // Version 1.8 stands out: it gets Layout1 between neighbours that use Layout2. Version 1.2 also
  // covers the old index record.
  struct {
    uint16_t minor;
    FieldLayout fields;
    IndexLayout indexes;
  } cases[] = {{2, FieldLayout::Layout2, IndexLayout::Old},
               {8, FieldLayout::Layout1, IndexLayout::Current},
               {9, FieldLayout::Layout2, IndexLayout::Current},
               {52, FieldLayout::Layout1, IndexLayout::Current}};
  for (auto& c : cases) {
    CAPTURE(c.minor);
    const TableDescription known =
        c.fields == FieldLayout::Layout1 ? sampleOrdersTable() : sampleOrdersInLayout2();
    FilePuppet puppet(c.minor);
    DEFINE_ENTRY(puppet, file_entry, FetchDataFileInfo,
                 [&](DriverHandle, DriverFlag given, DataFileInfo** info, DriverMessage) {
                   // The flag is set when the engine passes in a description of its own. The
                   // puppet then leaves the block alone and allocates nothing.
                   if (!given) *info = new TableBlock(sampleOrdersTable(), c.fields);
                 });
    DEFINE_ENTRY(puppet, file_entry, FetchDataFileIndexInfo,
                 [&](DriverHandle, const DataFileInfo* table, IndexInfo** info, DriverMessage) {
                   // Only the first field is compared, because the case later calls this entry
                   // with the last field removed.
                   CHECK(describeTable(*table, c.fields).fields[0] == known.fields[0]);
                   *info =
                       new IndexBlock({.indexes = sampleOrdersIndexes().indexes, .chosen = {1}}, c.indexes);
                 });
    // The puppet allocated the block with new, so it must also be the one to release it. The
    // engine calls this entry and never deletes the block itself.
    DEFINE_ENTRY(puppet, file_entry, FreeDataFileInfo,
                 [](DataFileInfo** info, DriverMessage) { freeDriverBlock(info); });
    DEFINE_ENTRY(puppet, file_entry, FreeDataFileIndexInfo,
                 [](IndexInfo** info, DriverMessage) { freeDriverBlock(info); });
    PhysDbDriver& driver = puppet.open();

    TableDescription table, again;
    CHECK(driver.FetchDataFileInfo(kPuppetFile, table) == 0);
    CHECK(table == known);
    CHECK(puppet.calls() == "FetchDataFileInfo FreeDataFileInfo");
    CHECK(driver.FetchDataFileInfo(kPuppetFile, again, &table) == 0);
    CHECK(again == known);
    CHECK(puppet.calls() == "FetchDataFileInfo");  // The engine's own block is not the driver's to free.

    TableIndexes indexes, expected = sampleOrdersIndexes();
    // The old index record does not carry a direction, and is read as ascending.
    expected.indexes[0].ascending = c.indexes == IndexLayout::Old;
    CHECK(driver.FetchDataFileIndexInfo(kPuppetFile, &table, indexes) == 0);
    CHECK(indexes == expected);
    CHECK(puppet.calls() == "FetchDataFileIndexInfo FreeDataFileIndexInfo");
    // An index now names a field that the table no longer has. The result is refused, but the
    // driver's block still goes back.
    table.fields.pop_back();
    CHECK(driver.FetchDataFileIndexInfo(kPuppetFile, &table, indexes) == error::fileIntegrityError);
    CHECK(puppet.calls() == "FetchDataFileIndexInfo FreeDataFileIndexInfo");
  }
}

TEST_CASE_FIXTURE(DriverTest,
                  "A block that comes with a failure is given back, and the failure keeps its text") {
  FilePuppet puppet(52);
  DEFINE_ENTRY(puppet, file_entry, FetchDataFileInfo,
               [&](DriverHandle, DriverFlag, DataFileInfo** info, DriverMessage message) {
                 *info = new TableBlock(sampleOrdersTable(), FieldLayout::Layout1);
                 return driverFailure(message, DriverCode::FileIntegrity, "The header is cut.");
               });
  // Giving the block back fails too, with a different code and no text. The first failure must
  // win, or the caller would lose the reason.
  DEFINE_ENTRY(puppet, file_entry, FreeDataFileInfo, [](DataFileInfo** info, DriverMessage) {
    freeDriverBlock(info);
    return DriverCode::FilePermission;
  });
  TableDescription table;
  CHECK(puppet.open().FetchDataFileInfo(kPuppetFile, table) == error::fileIntegrityError);
  CHECK(describedDriverError() == "The header is cut.");
  // The block that came with the failure was complete, yet none of it may reach the caller.
  CHECK(table.fields.empty());
  CHECK(puppet.calls() == "FetchDataFileInfo FreeDataFileInfo");
}

TEST_CASE_FIXTURE(DriverTest, "Ranges reach each version in the form that it knows") {
  const RangeDescription ranges[] = {{.fieldName = "A", .pairs = {{.lower = {'x', 0}}}},
                                     {.fieldName = "B", .pairs = {{.lower = {'y', 0}}}}};
  // Version 1.5 gets the bounds of the first range without a field name, and 1.6 gets the same
  // range with its name. Version 1.13 gets the list in old records and 1.14 in new ones, so both
  // ranges are seen.
  const std::pair<uint16_t, const char*> cases[] = {
      {5, "x "}, {6, "A:x "}, {13, "A:x B:y "}, {14, "A:x B:y "}};
  for (const auto& [minor, expected] : cases) {
    CAPTURE(minor);
    std::string seen;
    auto see = [&](const char* field, const RangeValuePair& pair) {
      seen += (field ? field + std::string(":") : "") + std::string(valueText(pair.lower)) + " ";
    };
    // The entry passes an untyped pointer, because the record behind it depends on the version.
    // Reading it as the wrong type would give garbage instead of an error.
    auto seeOld = [&](const void* range) {
      const auto* old = static_cast<const OldRangeRecord*>(range);
      see(old->fieldName, old->bounds.pair);
    };
    FilePuppet puppet(minor);
    DEFINE_ENTRY(puppet, file_entry, InitDataFileForReadingVer11,
                 [&](DriverHandle, auto*, auto*, const void* range, DriverFlag* limits, DriverMessage) {
                   *limits = 1;
                   if (range && minor == 6) seeOld(range);
                   if (range && minor < 6) see(nullptr, static_cast<const OldRangeBounds*>(range)->pair);
                 });
    // The entry's signature is the same before and after 1.14, but the list then points to
    // different records, so the version decides how each one is read.
    DEFINE_ENTRY(puppet, file_entry, InitDataFileForReadingVer17,
                 [&](DriverHandle, auto*, auto*, const RangeRecord* const* list, uint16_t count,
                     DriverFlag* limits, DriverMessage) {
                   for (const RangeRecord* range : std::span(list, count))
                     minor < 14 ? seeOld(range) : see(range->fieldName, range->pairs[0]);
                   *limits = 1;
                 });
    PhysDbDriver& driver = puppet.open();
    bool limits = false;
    // Without ranges nothing may be added to the text, so the comparison below covers the second
    // call alone.
    CHECK(driver.InitDataFileForReading(kPuppetFile, sampleOrdersTable(), nullptr, {}) == 0);
    CHECK(driver.InitDataFileForReading(kPuppetFile, sampleOrdersTable(), nullptr, ranges, &limits) == 0);
    CHECK(seen == expected);
    CHECK(limits == (minor >= 7));  // An older one has heard only of the first range.
    // Two pairs cannot be said in an old record. The puppet still claims that it limits the
    // records, so below 1.14 the engine must turn that answer into no and do the limiting itself.
    RangeDescription twoPairs = ranges[0];
    twoPairs.pairs.push_back(twoPairs.pairs[0]);
    CHECK(driver.InitDataFileForReading(kPuppetFile, sampleOrdersTable(), nullptr, {&twoPairs, 1}, &limits) ==
          0);
    CHECK(limits == (minor >= 14));
  }
}

TEST_CASE_FIXTURE(DriverTest, "A driver without null flags gets the other three buffers") {
  std::byte values[1], keys[1], key[1];
  DriverFlag nulls[1], keyNulls[1], partNulls[1] = {};
  // The flags for the values have no place in the entry of version 1.4, so they are left out, and
  // the other three buffers must arrive as the very same pointers.
  const RecordBuffers buffers{values, nulls, keys, keyNulls};
  FilePuppet puppet(4);
  DEFINE_ENTRY(
      puppet, file_entry, LookupMatchingRecurringRecord,
      [&](DriverHandle, const std::byte* sought, const DriverFlag*, uint16_t partCount, DriverFlag first,
          std::byte* toValues, std::byte* toKeys, DriverFlag* toKeyNulls, DriverFlag* got, DriverMessage) {
        // The second pair of parentheses is needed because the macro cannot take apart an
        // expression joined with &&.
        CHECK((sought == key && partCount == 1 && toValues == values && toKeys == keys &&
               toKeyNulls == keyNulls));
        *got = 1;
        // The puppet reports a record even when it fails, so the last check shows that a failure
        // overrides the flag.
        return first ? DriverCode::Ok : DriverCode::FileIntegrity;
      });
  PhysDbDriver& driver = puppet.open();
  bool got = false;
  LookupKey lookup{key, partNulls, 1};
  CHECK(driver.LookupMatchingRecurringRecord(kPuppetFile, lookup, buffers, got) == 0);
  CHECK(got);
  lookup.first = false;
  CHECK(driver.LookupMatchingRecurringRecord(kPuppetFile, lookup, buffers, got) == error::fileIntegrityError);
  CHECK_FALSE(got);
}

TEST_CASE_FIXTURE(DriverTest, "The links of a query point at the descriptions that the driver gets") {
  FilePuppet puppet(9);
  DEFINE_ENTRY(
      puppet, file_entry, BuildAndExecSQLQuery,
      [](const DriverHandle* files, const DataFileInfo* const* tables, auto*, auto*, auto*, uint16_t count,
         const SQLLink* const* links, uint16_t linkCount, DriverFlag, DriverMessage) {
        // The handles keep the order of the tables that were given, so the second is 2.
        CHECK((count == 2 && linkCount == 1 && files[1] == 2));
        // A link names its tables by position on the engine's side and by pointer on the driver's
        // side. The pointers must be the ones in the list itself, since a driver may compare
        // addresses: from = 1 has to become tables[1].
        CHECK((links[0]->from == tables[1] && links[0]->to == tables[0] && links[0]->toFields[0] == 1));
        CHECK(describeTable(*tables[1], FieldLayout::Layout2) == sampleOrdersInLayout2());
      });
  PhysDbDriver& driver = puppet.open();
  const TableDescription table = sampleOrdersTable();
  const FileQueryTable tables[] = {{1, &table}, {2, &table}};
  SQLQueryLink links[] = {{.from = 1, .to = 0, .fromFields = {0}, .toFields = {1}}};
  CHECK(driver.BuildAndExecSQLQuery(tables, links, true) == 0);
  // There are two tables, so position 2 lies just past the end. The query is refused before any
  // call, and the list therefore holds only the first one.
  links[0].to = 2;
  CHECK(driver.BuildAndExecSQLQuery(tables, links, true) == error::notSupported);
  CHECK(puppet.calls() == "BuildAndExecSQLQuery");
}

TEST_CASE_FIXTURE(DriverTest,
                  "Connect texts are parsed and rebuilt, and a log-off gets the server's handle") {
  FilePuppet puppet(52);
  DEFINE_ENTRY(puppet, file_entry, ParseLogOnInfo,
               [](const char* text, uint16_t length, LogOnInfo* info, DriverMessage) {
                 // The text is passed with its length, and only that many characters are taken.
                 putDriverText(info->server, kLogOnTextSize, {text, length});
                 // The whole field is filled, so the engine must stop at kLogOnTextSize. The
                 // fields that the puppet leaves alone have to come out empty.
                 std::ranges::fill(info->user, 'u');  // It has no zero.
               });
  DEFINE_ENTRY(puppet, file_entry, RebuildConnectBuf,
               [](const LogOnInfo* info, char* text, uint16_t size, DriverMessage) {
                 // The buffer holds the old connect text on entry and the new one on return. The
                 // new text is put together completely before it is written over the old.
                 putDriverText(text, size, text + std::string(";DATABASE=") + info->database);
               });
  DEFINE_ENTRY(puppet, file_entry, LogOffServer,
               [](DriverHandle* server, DriverMessage) { CHECK(*server == 5); });
  PhysDbDriver& driver = puppet.open();
  FileLogOn logOn;
  std::string text = "north";
  CHECK(driver.ParseLogOnInfo(text, logOn) == 0);
  CHECK(logOn == FileLogOn{.server = "north", .user = std::string(kLogOnTextSize, 'u')});
  CHECK(driver.RebuildConnectBuf({.database = "sales"}, text) == 0);
  CHECK(text == "north;DATABASE=sales");
  // The user from above is kLogOnTextSize characters long, which leaves no room for the zero. The
  // log-on is refused, not cut.
  CHECK(driver.RebuildConnectBuf(logOn, text) == error::sessionNotOpened);  // The user does not fit.
  DriverHandle server = 5;
  CHECK(driver.LogOffServer(server) == 0);
  // The puppet does not change the handle, so it is the engine that clears it after a successful
  // log-off.
  CHECK(server == 0);
}
