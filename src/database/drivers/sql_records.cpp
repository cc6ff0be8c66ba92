// Reading records and memos through an SQL driver.
#include "database/drivers/sql_driver.h"

namespace vr {
namespace {

// Calls an entry that reads a record. `got` is the flag among its arguments.
template <class Entry, class... Arguments>
ErrorCode readSQLRecord(bool& gotRecord, const DriverFlag& got, const Entry& entry,
                        const CallOptions& options, Arguments... arguments) {
  // The plain call is the quicker one, and nearly every record can take it.
  const bool isPlain = !options.onCallingThread && !options.show;
  const ErrorCode e = isPlain ? entry(arguments...) : entry.With(options, arguments...);
  gotRecord = !e && got;
  return e;
}

}  // namespace

ErrorCode PhysSQLDriver::SQLReadFlatRecord(SQLSession session, SQLDataFile file, const RecordBuffers& to,
                                           bool& gotRecord, const SQLReadStatus* status,
                                           std::span<const SQLWantedField> wanted) {
  DriverFlag got = 0;
  auto read = [&](const auto& entry, auto... more) {
    return readSQLRecord(gotRecord, got, entry, ForSession(session), session, file, to.values, to.nulls,
                         to.keys, to.keyNulls, &got, more...);
  };
  return readFlat20_ ? read(readFlat20_, wanted.data(), uint16_t(wanted.size()), status) : read(readFlat_);
}

ErrorCode PhysSQLDriver::SQLReadNextRecurringRecord(SQLSession session, SQLDataFile file,
                                                    const RecordBuffers& to, bool& gotRecord,
                                                    uint32_t& skipped, const SQLReadStatus* status,
                                                    std::span<const SQLWantedField> wanted) {
  skipped = 0;
  DriverFlag got = 0;
  CallOptions options = ForSession(session);
  if (status && readNext20_) options.show = status->showErrors != 0;
  auto read = [&](const auto& entry, auto... more) {
    return readSQLRecord(gotRecord, got, entry, options, session, file, to.values, to.nulls, to.keys,
                         to.keyNulls, &got, &skipped, more...);
  };
  return readNext20_ ? read(readNext20_, wanted.data(), uint16_t(wanted.size()), status) : read(readNext_);
}

ErrorCode PhysSQLDriver::SQLLookupMatchingRecurringRecord(SQLSession session, SQLDataFile file,
                                                          const LookupKey& key, const RecordBuffers& to,
                                                          bool& gotRecord) {
  DriverFlag got = 0;
  return readSQLRecord(gotRecord, got, lookUp_, ForSession(session), session, file, key.bytes, key.partNulls,
                       key.partCount, key.first, to.values, to.nulls, to.keys, to.keyNulls, &got);
}

ErrorCode PhysSQLDriver::SQLResetRecurringRecord(SQLSession session, SQLDataFile file) {
  return reset_.With(ForSession(session), session, file);
}

ErrorCode PhysSQLDriver::SQLNRecurringRecordsToRead(SQLDataFile file, uint32_t& count) {
  count = 0;
  return count_.With(ForFile(file), file, &count);
}

ErrorCode PhysSQLDriver::SQLTermDataFileForReading(SQLDataFile file) {
  return termRead_.With(ForFile(file), file);
}

ErrorCode PhysSQLDriver::SQLFetchMemoField(const std::byte* slot, std::string& text) {
  return takeDriverText(
      text, [&](char** memo) { return fetchMemo_(slot, memo); }, freeMemo_);
}

ErrorCode PhysSQLDriver::SQLFetchPersistentMemoField(SQLDataFile file, const std::byte* slot, FieldType type,
                                                     std::string& contents) {
  return takeDriverText(
      contents, [&](char** memo) { return fetchPersistentMemo_.With(ForFile(file), file, slot, memo); },
      [&](char** memo) { return freePersistentMemo_.With(ForFile(file), file, memo); }, type);
}

}  // namespace vr
