/*
 * Calls the C entries of a file driver's library and turns their results into the engine's
 * strings, flags and descriptions. Where versions differ, a method calls the first form of the
 * entry that is present, from the oldest to the newest, so callers see one signature. Descriptions
 * and ranges go in as blocks lent for one call; descriptions and memos that the driver hands out
 * are copied and given back through its own free entries. The handle from an open method is what
 * describing, reading and closing work on. The only member assigned here is sessionCount_.
 */
#include "database/drivers/file_driver.h"

#include <deque>

#include "database/drivers/lent_blocks.h"
#include "database/drivers/sql_query.h"

namespace vr {

constexpr DriverTraits kFileDriverTraits{DriverKind::File, "PhysDbVersionNumber",
                                         /*newestMinor=*/52, /*exemptedMinor=*/8};

// The engine always says that it is the caller, and shows errors itself.
constexpr DriverFlag kOpenedByEngine = 1, kOpenSilently = 1;

PhysDbDriver::PhysDbDriver(std::string_view name) : DriverDLL(name, kFileDriverTraits) {}

ErrorCode PhysDbDriver::InitPhysicalDatabase() {
  return init_();
}

ErrorCode PhysDbDriver::TermPhysicalDatabase() {
  return term_();
}

// A thread-safe driver hears of each call. For another one the calls are counted inside Route, and
// only the first reaches the driver: three calls give one openSession_ and a count of 3.
ErrorCode PhysDbDriver::OpenSession() {
  if (IsThreadSafe()) return openSession_();
  return Route([this]() -> ErrorCode {
    // The count rises only after the entry has succeeded, so a failed first call leaves it at 0
    // and the next caller tries again.
    if (sessionCount_ == 0)
      if (auto e = openSession_()) return e;
    ++sessionCount_;
    return 0;
  });
}

ErrorCode PhysDbDriver::TermSession() {
  if (IsThreadSafe()) return termSession_();
  return Route([this]() -> ErrorCode {
    // A call without an open session succeeds and does nothing, which keeps the count from going
    // below 0.
    if (sessionCount_ == 0) return 0;
    // Counted down before the entry is called: even if termSession_ fails, the count is 0 and the
    // next OpenSession opens a new session.
    --sessionCount_;
    return sessionCount_ == 0 ? termSession_() : 0;
  });
}

ErrorCode PhysDbDriver::FetchDatabaseName(std::string& name) {
  return takeDriverText(name, fetchName_, freeName_);
}

// ---- What the driver can do

ErrorCode PhysDbDriver::CanRecognizeDataFile(bool& answer) {
  return askDriver(answer, canRecognize_);
}

ErrorCode PhysDbDriver::CanFetchDataFileInfo(bool& answer) {
  return askDriver(answer, canFetchInfo_);
}

// The driver writes the enum itself and not a DriverFlag, so askDriver does not fit. Never is set
// first, for a driver that fails without writing an answer.
ErrorCode PhysDbDriver::CanFetchDataFileIndexInfo(IndexInfoSupport& answer) {
  answer = IndexInfoSupport::Never;
  return canFetchIndexes_(&answer);
}

ErrorCode PhysDbDriver::CanBuildIndex(bool& answer) {
  return askDriver(answer, canBuildIndex_);
}

ErrorCode PhysDbDriver::CanFetchNRecurringRecords(bool& answer) {
  return askDriver(answer, canCount_);
}

ErrorCode PhysDbDriver::CanReadSortedOrder(bool& answer) {
  if (GetVersion().reaches(17)) return askDriver(answer, canSort_);
  answer = false;  // Earlier versions have the entry, but no engine relies on it, as with SQL drivers.
  // No entry is called on this path, so the check for the library has to supply the result.
  return RequireLoaded();
}

ErrorCode PhysDbDriver::CanReadRangeOfValues(bool& answer) {
  return askDriver(answer, canReadRanges_);
}

template <class Entry>
static ErrorCode askAboutLocking(LockingSupport& answer, const Entry& entry) {
  DriverFlag possible = 0;
  // The entry writes two flags. The first is passed as an ordinary argument; askDriver adds its
  // own flag behind it, which becomes `preferred`.
  const ErrorCode e = askDriver(answer.preferred, entry, &possible);
  answer.possible = !e && possible;
  return e;
}

ErrorCode PhysDbDriver::CanUseRecordLocking(LockingSupport& answer) {
  return askAboutLocking(answer, canLockRecords_);
}

ErrorCode PhysDbDriver::CanUseFileLocking(LockingSupport& answer) {
  return askAboutLocking(answer, canLockFiles_);
}

// The answer is cleared first and filled only on success, so flags written by a failing driver
// never reach the caller.
ErrorCode PhysDbDriver::SQLCompatible(SQLCompatibility& answer) {
  answer = {};
  DriverFlag isSQL = 0, canBuild = 0, canExecute = 0;
  if (auto e = sqlCompatible_(&isSQL, &canBuild, &canExecute)) return e;
  answer = {.isSQL = isSQL != 0, .canBuildQuery = canBuild != 0, .canExecuteQuery = canExecute != 0};
  return 0;
}

// A failed question counts as no. What decides is whether the driver can execute a query: one that
// answers isSQL = 1 but canExecute = 0 gives false.
bool PhysDbDriver::GetSQLCompatibleFlag() {
  SQLCompatibility answer;
  return !SQLCompatible(answer) && answer.canExecuteQuery;
}

// ---- Logging on

// A text that was cut might name another server, database or user.
static ErrorCode fillLogOnInfo(const FileLogOn& logOn, LogOnInfo& info) {
  // The closing zero needs a place in the array of 255, so a text of 254 bytes passes and one of
  // 255 is refused. The four sizes are checked before anything is copied.
  for (const std::string* text : {&logOn.server, &logOn.database, &logOn.user, &logOn.password})
    if (text->size() >= kLogOnTextSize) return QMSetError(error::sessionNotOpened);
  putDriverText(info.server, kLogOnTextSize, logOn.server);
  putDriverText(info.database, kLogOnTextSize, logOn.database);
  putDriverText(info.user, kLogOnTextSize, logOn.user);
  putDriverText(info.password, kLogOnTextSize, logOn.password);
  return 0;
}

ErrorCode PhysDbDriver::LogOnServer(const FileLogOn& logOn, DriverHandle& server) {
  server = 0;
  LogOnInfo info;
  if (auto e = fillLogOnInfo(logOn, info)) return e;
  // The password goes in twice, inside the block and as an argument of its own, because the entry
  // asks for both.
  return logOn_(&info, &server, logOn.password.c_str());
}

ErrorCode PhysDbDriver::LogOffServer(DriverHandle& server) {
  const ErrorCode e = logOff_(&server);
  // The handle is cleared even when the entry fails, so the caller cannot use it a second time.
  server = 0;
  return e;
}

ErrorCode PhysDbDriver::ParseLogOnInfo(const std::string& connectText, FileLogOn& logOn) {
  // The entry takes the length as 16 bits: 65535 bytes pass, while 65536 would arrive as 0.
  if (connectText.size() > UINT16_MAX) return QMSetError(error::notSupported);
  LogOnInfo info;
  if (auto e = parseLogOn_(connectText.c_str(), uint16_t(connectText.size()), &info)) return e;
  logOn = {bufferText(info.server), bufferText(info.database), bufferText(info.user),
           bufferText(info.password)};
  return 0;
}

ErrorCode PhysDbDriver::RebuildConnectBuf(const FileLogOn& logOn, std::string& connectText) {
  LogOnInfo info;
  if (auto e = fillLogOnInfo(logOn, info)) return e;
  // The old text stays at the front, where the driver can read it. The block has 4 * 255 = 1020
  // bytes, so 2040 zeros are added, and a connect text of more than 63495 bytes is refused below.
  std::string buffer = connectText + std::string(2 * sizeof info, 0);  // Has room for each text and its key.
  if (buffer.size() > UINT16_MAX) return QMSetError(error::notSupported);
  if (auto e = rebuildConnect_(&info, buffer.data(), uint16_t(buffer.size()))) return e;
  // Taken only up to the first zero, which drops the unused rest of the buffer. On a failure the
  // caller's text is unchanged.
  connectText = buffer.c_str();
  return 0;
}

// ---- Opening

namespace {

// What the entries that recognise a file write into.
struct FileOpenCells {
  DriverFlag recognized = 0;
  DriverHandle file = DBOpenOptionBits();
  char buffer[kOpenedNameSize] = {};
  // Points into this same object, so a copy of the struct would still lead the driver to the
  // buffer of the first one. Use it where it was made.
  char* name = buffer;

  OpenedDataFile result() const {
    // Without recognition `file` may still hold the option bits, so it must not be passed on as a
    // handle.
    if (!recognized) return {};
    // The driver may fill the buffer or put a pointer to a text of its own in `name`; comparing
    // the pointers tells which. With an index file `name` starts as null, so driverText must
    // accept null too.
    return {file, true, name == buffer ? bufferText(buffer) : driverText(name)};
  }
};

}  // namespace

ErrorCode PhysDbDriver::OpenDataFileIfRecognized(const std::string& path, const FileOpenOptions& options,
                                                 OpenedDataFile& opened) {
  FileOpenCells cells;
  // The first four arguments are the same in each form of the entry; `more` holds what later
  // versions added behind them.
  auto open = [&](const auto& entry, auto... more) {
    return entry(path.c_str(), options.withDefaultIndex, &cells.recognized, &cells.file, more...);
  };
  auto openByVersion = [&] {
    if (open_) return open(open_);
    if (open12_) return open(open12_, kOpenedByEngine);
    if (open14_) return open(open14_, kOpenedByEngine, &cells.name);
    if (open18_) return open(open18_, kOpenedByEngine, nullptr, &cells.name);
    if (open110_) return open(open110_, kOpenedByEngine, nullptr, &cells.name, kOpenSilently);
    // Only this newest form takes log-on texts. With an older entry options.logOn is not passed to
    // the driver.
    const auto& [server, database, user, password] = options.logOn;
    return open(open113_, kOpenedByEngine, &cells.name, kOpenSilently, textOrNull(server),
                textOrNull(database), textOrNull(user), textOrNull(password));
  };
  // Cleared before the call, so it is empty after a failure. It is also empty when the driver does
  // not know the format, although the result is then 0: callers must look at both.
  opened = {};
  if (auto e = openByVersion()) return e;
  opened = cells.result();
  return 0;
}

ErrorCode PhysDbDriver::OpenDataAndIndexFileIfRecognized(const std::string& path,
                                                         const std::string& indexPath,
                                                         OpenedDataFile& opened) {
  FileOpenCells cells;
  cells.name = nullptr;  // With an index file, the driver gives the table no name.
  auto open = [&](const auto& entry, auto... more) {
    return entry(path.c_str(), indexPath.c_str(), &cells.recognized, &cells.file, more...);
  };
  auto openByVersion = [&] {
    if (openWithIndex_) return open(openWithIndex_);
    if (openWithIndex14_) return open(openWithIndex14_, &cells.name);
    if (openWithIndex110_) return open(openWithIndex110_, &cells.name, kOpenSilently);
    return open(openWithIndex113_, &cells.name, kOpenSilently, nullptr, nullptr, nullptr, nullptr);
  };
  opened = {};
  if (auto e = openByVersion()) return e;
  opened = cells.result();
  return 0;
}

ErrorCode PhysDbDriver::OpenDataFileAndIndexChoice(const std::string& path, const TableDescription* table,
                                                   const TableIndexes* indexes, const FileLogOn& logOn,
                                                   DriverHandle& file) {
  DriverHandle cell = DBOpenOptionBits();
  const ErrorCode e = guarded([&] {
    // The blocks belong to this object and must last until the entry returns, so the call has to
    // stay inside the lambda.
    LentBlocks blocks(GetFieldLayout(), GetIndexLayout());
    const DataFileInfo* info = blocks.lend(table);
    const IndexInfo* choice = blocks.lend(indexes);
    if (openChoice_) return openChoice_(path.c_str(), info, choice, &cell);
    if (openChoice18_) return openChoice18_(path.c_str(), info, nullptr, choice, &cell);
    if (openChoice110_) return openChoice110_(path.c_str(), info, nullptr, choice, &cell, kOpenSilently);
    return openChoice113_(path.c_str(), info, choice, &cell, kOpenSilently, textOrNull(logOn.server),
                          textOrNull(logOn.database), textOrNull(logOn.user), textOrNull(logOn.password));
  });
  // After a failure the cell may still hold the option bits, so the caller gets 0 instead.
  file = e ? 0 : cell;
  return e;
}

ErrorCode PhysDbDriver::CloseDataFile(DriverHandle& file) {
  const ErrorCode e = close_(&file);
  file = 0;
  return e;
}

// ---- Describing

ErrorCode PhysDbDriver::FetchDataFileInfo(DriverHandle file, TableDescription& table,
                                          const TableDescription* given) {
  return guarded([&]() -> ErrorCode {
    LentBlocks blocks(GetFieldLayout(), GetIndexLayout());
    DataFileInfo* const lent = blocks.lend(given);
    // The entry may leave this pointer alone, replace it by a block of the driver's, or leave null
    // when nothing was given. The three cases are told apart below.
    DataFileInfo* info = lent;
    table = {};
    const ErrorCode fetched = fetchInfo_(file, lent != nullptr, &info);
    if (!info) return fetched;
    // A block can be there even after a failed fetch. The failure is therefore returned from the
    // copying step, so that the block is still given back.
    return copyAndFree(
        [&] {
          if (!fetched) table = describeTable(*info, GetFieldLayout());
          return fetched;
        },
        [&] { return info == lent ? 0 : freeInfo_(&info); });
  });
}

ErrorCode PhysDbDriver::FetchDataFileIndexInfo(DriverHandle file, const TableDescription* table,
                                               TableIndexes& indexes) {
  indexes = {};
  return guarded([&]() -> ErrorCode {
    LentBlocks blocks(GetFieldLayout(), GetIndexLayout());
    IndexInfo* info = nullptr;
    const ErrorCode fetched = fetchIndexes_(file, blocks.lend(table), &info);
    if (!info) return fetched;
    auto copy = [&]() -> ErrorCode {
      if (fetched) return fetched;
      TableIndexes described{describeIndexes(*info, GetIndexLayout()).indexes};
      // Keys must refer to fields of the table, or later use would reach outside it. The check
      // works on a local copy, so `indexes` stays empty when it fails. Without a table there is
      // nothing to check against.
      if (table && !keysLieIn(described, *table)) return QMSetError(error::fileIntegrityError);
      indexes = std::move(described);
      return 0;
    };
    return copyAndFree(copy, [&] { return freeIndexes_(&info); });
  });
}

// ---- Reading

// Before version 1.7 a driver gets only the first range, and before 1.14 only one pair of each.
static bool hearsWholeRanges(DriverVersion version, std::span<const RangeDescription> ranges) {
  // The numbers are minor versions. A driver of 1.6 with two ranges gives false, since the second
  // is never sent; one of 1.10 gives true if both fit the old form. Without ranges the answer is
  // true.
  if (version.reaches(14)) return true;
  if (!version.reaches(7) && ranges.size() > 1) return false;
  return std::ranges::all_of(ranges,
                             [](const RangeDescription& range) { return fitsOldRange(RangeBlock(range)); });
}

ErrorCode PhysDbDriver::InitDataFileForReading(DriverHandle file, const TableDescription& table,
                                               const TableIndexes* indexes,
                                               std::span<const RangeDescription> ranges, bool* limitsRanges) {
  bool limits = false;
  const ErrorCode e = guarded([&] {
    LentBlocks blocks(GetFieldLayout(), GetIndexLayout());
    const DataFileInfo* info = blocks.lend(&table);
    // This oldest form takes neither index nor ranges, so `limits` stays false and the caller has
    // to test the records itself.
    if (initRead_) return initRead_(file, info);

    const IndexInfo* choice = blocks.lend(indexes);
    if (initRead11_) {
      const OldRangeRecord* first = ranges.empty() ? nullptr : blocks.lendOld(ranges.front());
      const void* range = first;
      // The parameter is an untyped pointer, so the compiler cannot catch a mix-up: a driver of
      // 1.5 gets the bounds inside the record, one of 1.6 the record itself.
      if (first && !GetVersion().reaches(6)) range = &first->bounds;
      return askDriver(limits, initRead11_, file, info, choice, range);
    }

    std::vector<const RangeRecord*> records;
    for (const RangeDescription& range : ranges) {
      if (GetVersion().reaches(14))
        records.push_back(blocks.lend(range));
      else
        // These versions take old records through the same pointers (file_api.h).
        records.push_back(reinterpret_cast<const RangeRecord*>(blocks.lendOld(range)));
    }
    return askDriver(limits, initRead17_, file, info, choice, records.data(), driverCount(records.size()));
  });
  // A driver may limit by the part of the ranges that it was told. Its yes counts only if it heard
  // them whole; otherwise records outside the ranges could pass unnoticed.
  if (limitsRanges) *limitsRanges = limits && hearsWholeRanges(GetVersion(), ranges);
  return e;
}

ErrorCode PhysDbDriver::InitDataFileAndIndexForReading2(DriverHandle file, const TableDescription& table,
                                                        const TableIndexes& indexes, LookupOptions options) {
  return guarded([&] {
    LentBlocks blocks(GetFieldLayout(), GetIndexLayout());
    const DataFileInfo* info = blocks.lend(&table);
    const IndexInfo* choice = blocks.lend(&indexes);
    // What the options can say depends on the version: nothing here, only the key length in the
    // second form, the whole block in the third. That block is this method's own copy and ends
    // with the call.
    if (initLookup_) return initLookup_(file, info, choice);
    if (initLookup2_) return initLookup2_(file, info, choice, options.keyLength);
    return initLookup115_(file, info, choice, &options);
  });
}

ErrorCode PhysDbDriver::BuildAndExecSQLQuery(std::span<const FileQueryTable> tables,
                                             std::span<const SQLQueryLink> links, bool drivesRead) {
  return guarded([&]() -> ErrorCode {
    LentBlocks blocks(GetFieldLayout(), GetIndexLayout());
    std::vector<DriverHandle> files;
    std::vector<const DataFileInfo*> infos;
    std::vector<const IndexInfo*> choices;
    std::vector<const LookupOptions*> lookups;
    std::vector<const OldRangeBounds*> ranges;
    // The five arrays run in step, with one element for each table. A table without a range still
    // adds a null, or the ranges of later tables would move to the wrong place.
    for (const FileQueryTable& table : tables) {
      files.push_back(table.file);
      infos.push_back(blocks.lend(table.table));
      choices.push_back(blocks.lend(table.indexes));
      lookups.push_back(table.lookup);
      ranges.push_back(table.range ? &blocks.lendOld(*table.range)->bounds : nullptr);
    }

    // A deque keeps its elements in place while it grows. In a vector, a later push_back could
    // move the blocks and leave the pointers in `joins` dangling.
    std::deque<SQLLink> linkBlocks;
    std::vector<const SQLLink*> joins;
    for (const SQLQueryLink& link : links) {
      // Checked before infos is indexed: with two tables, a link from 0 to 2 is refused. The field
      // lists must be equally long because the block has one count for both.
      if (std::max(link.from, link.to) >= tables.size() || link.fromFields.size() != link.toFields.size())
        return QMSetError(error::notSupported);
      linkBlocks.push_back({.from = infos[link.from],
                            .to = infos[link.to],
                            .fieldCount = driverCount(link.fromFields.size()),
                            .fromFields = link.fromFields.data(),
                            .toFields = link.toFields.data(),
                            .join = link.join,
                            .partialMatch = link.partialMatch});
      joins.push_back(&linkBlocks.back());
    }
    return query_(files.data(), infos.data(), choices.data(), lookups.data(), ranges.data(),
                  driverCount(tables.size()), joins.data(), driverCount(joins.size()), drivesRead);
  });
}

ErrorCode PhysDbDriver::KeepForLater(DriverHandle file) {
  return keep_(file);
}

ErrorCode PhysDbDriver::TermDataFileForReading(DriverHandle file) {
  return termRead_(file);
}

ErrorCode PhysDbDriver::NRecurringRecordsToRead(DriverHandle file, uint32_t& count) {
  count = 0;
  return count_(file, &count);
}

ErrorCode PhysDbDriver::ReadFlatRecord(DriverHandle file, const RecordBuffers& to, bool& gotRecord) {
  // The older entry has no argument for to.nulls, which stays as the caller left it. Clear it
  // before reading if it is looked at afterwards.
  if (readFlat_) return askDriver(gotRecord, readFlat_, file, to.values, to.keys, to.keyNulls);
  return askDriver(gotRecord, readFlat15_, file, to.values, to.nulls, to.keys, to.keyNulls);
}

ErrorCode PhysDbDriver::ReadNextRecurringRecord(DriverHandle file, const RecordBuffers& to, bool& gotRecord,
                                                uint32_t& skipped) {
  // Here the record flag is not the last result, as `skipped` follows it, so the call is written
  // out instead of going through askDriver. A flag set by a failing driver is ignored.
  DriverFlag got = 0;
  skipped = 0;
  const ErrorCode e = readNext_
                          ? readNext_(file, to.values, to.keys, to.keyNulls, &got, &skipped)
                          : readNext15_(file, to.values, to.nulls, to.keys, to.keyNulls, &got, &skipped);
  gotRecord = !e && got;
  return e;
}

ErrorCode PhysDbDriver::LookupMatchingRecurringRecord(DriverHandle file, const LookupKey& key,
                                                      const RecordBuffers& to, bool& gotRecord) {
  // Both forms take the same key arguments; only the buffers differ, as the older one has no place
  // for to.nulls.
  auto lookUp = [&](const auto& entry, auto... buffers) {
    return askDriver(gotRecord, entry, file, key.bytes, key.partNulls, key.partCount, key.first, buffers...);
  };
  if (lookUp_) return lookUp(lookUp_, to.values, to.keys, to.keyNulls);
  return lookUp(lookUp15_, to.values, to.nulls, to.keys, to.keyNulls);
}

ErrorCode PhysDbDriver::FetchMemoField(const std::byte* slot, std::string& text) {
  return takeDriverText(
      text, [&](char** memo) { return fetchMemo_(slot, memo); }, freeMemo_);
}

ErrorCode PhysDbDriver::FetchPersistentMemoField(DriverHandle file, const std::byte* slot, FieldType type,
                                                 std::string& contents) {
  // Unlike the transient entries, these need the file's handle for fetching and for freeing, so
  // both are wrapped to fit the one-argument form that takeDriverText calls.
  auto fetch = [&](char** memo) {
    return fetchPersistentMemo_(file, slot, memo);
  };
  auto free = [&](char** memo) {
    return freePersistentMemo_(file, memo);
  };
  return takeDriverText(contents, fetch, free, type);
}

ErrorCode PhysDbDriver::UseRecordLocking(DriverHandle file) {
  return lockRecords_(file);
}

ErrorCode PhysDbDriver::UseFileLocking(DriverHandle file) {
  return lockFiles_(file);
}

}  // namespace vr
