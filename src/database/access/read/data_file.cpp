/*
 * Passes the reading of an opened table to its driver, with one class for files and one for server
 * tables. The static Open functions get a handle from the driver and make an object only on
 * success; later calls hand that handle back. On the server side, answers go through
 * droppingLostSession, directly or by way of watched, so that a lost connection is noticed
 * wherever it shows. Close ends a reading that is still under way, and the destructor closes what
 * is still open.
 */
#include "database/access/read/data_file.h"

#include "database/access/open_error.h"
#include "database/access/opened_tables.h"
#include "database/access/registry/opened_list.h"
#include "database/access/table_driver.h"
#include "database/access/table_locations.h"
#include "framework/base/path.h"
#include "platform/system/file.h"

namespace vr {
namespace {

// A location that is relative to the report's folder is good wherever the report is moved, so Open leaves it
// as it is.
bool liesInFixedFolder(const DBTableRecord& table) {
  // A drive alone is enough: C:\data\a.db counts as fixed, while data\a.db has neither a drive nor
  // a leading separator and counts as relative.
  return table.location.starts_with('/') || table.location.starts_with('\\') ||
         !QMSplitPath(table.location).drive.empty();
}

// Hands the result back unchanged, so that a driver call can be wrapped in it. Errors other than
// error::serverNotOpened leave the session as it is.
ErrorCode droppingLostSession(const DBSession& session, ErrorCode result) {
  if (result == error::serverNotOpened) DBDropLostSession(session.handle);
  return result;
}

}  // namespace

// Tries until the driver opens the file, the file exists but fails, or DBAskForMissingFile
// declines. `opened` is assigned only on success and otherwise keeps what it held.
ErrorCode DBLocalFile::Open(const DBConnectionRecord& connection, DBTableRecord& table,
                            const TableDescription& description, const TableIndexes* indexes,
                            std::unique_ptr<DBLocalFile>& opened) {
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = DBGetTableFileDriver(table, driver)) return e;
  const std::string path = DBFindTableFile(connection, table);
  const FileLogOn logOn = DBGetTableFileLogOn(table);

  ErrorCode result = 0;
  DriverHandle handle = 0;
  if (indexes) {
    // Only this way uses the description; the other one lets the driver find out the file's
    // structure.
    result = driver->OpenDataFileAndIndexChoice(path, &description, indexes, logOn, handle);
  } else {
    OpenedDataFile plain;
    result = driver->OpenDataFileIfRecognized(path, {.withDefaultIndex = true, .logOn = logOn}, plain);
    // The driver can succeed and still not recognise the file. Making that an error here lets the
    // single test of `result` below cover both cases.
    if (!result && !plain.recognized) result = DBFailFileNotRecognized(path);
    handle = plain.handle;
  }
  // The disk decides whether the file is missing, not the error code, so a failure of another kind
  // also leads to the question when no file is there.
  if (result && !fileExists(path)) {
    if (!DBAskForMissingFile(connection, table, path)) return result;
    // Starts from the beginning, so that driver, path and log-on are found anew from the record.
    // Each round needs another yes, which is what ends the recursion.
    return Open(connection, table, description, indexes, opened);
  }
  if (result) {
    // The file is there, so the user must not read that it was not found.
    DBShowOpenError(result == error::databaseFileNotFound ? error::fileNotOpened : result, path, table.name);
    // The caller gets the original code; only the message above used the replacement.
    return result;
  }
  // From here on the object owns the handle and closes it in its destructor.
  opened = std::make_unique<DBLocalFile>(std::move(driver), handle);
  // The record changes only after the file has opened, so a failed attempt does not leave a wrong
  // place in it.
  if (liesInFixedFolder(table) && path != table.GetFullPath()) table.SetFullPath(path);
  return 0;
}

ErrorCode DBLocalFile::ReadFlat(const RecordBuffers& buffers, bool& got) {
  return driver_->ReadFlatRecord(handle_, buffers, got);
}

ErrorCode DBLocalFile::ReadNext(const RecordBuffers& buffers, bool& got, uint32_t& skipped) {
  return driver_->ReadNextRecurringRecord(handle_, buffers, got, skipped);
}

ErrorCode DBLocalFile::LookUp(const LookupKey& key, const RecordBuffers& buffers, bool& got) {
  return driver_->LookupMatchingRecurringRecord(handle_, key, buffers, got);
}

ErrorCode DBLocalFile::Rewind() {
  return QMSetError(error::notSupported);
}

ErrorCode DBLocalFile::CountRecords(uint32_t& count) {
  return driver_->NRecurringRecordsToRead(handle_, count);
}

ErrorCode DBLocalFile::KeepForLater() {
  return driver_->KeepForLater(handle_);
}

ErrorCode DBLocalFile::FetchMemo(const std::byte* slot, FieldType type, std::string& contents) {
  // A transient memo is fetched by its slot alone, while a persistent one also needs the handle of
  // the open file.
  if (type == FieldType::TransientMemo) return driver_->FetchMemoField(slot, contents);
  return driver_->FetchPersistentMemoField(handle_, slot, type, contents);
}

ErrorCode DBLocalFile::EndReading() {
  // Cleared before the driver is asked, so that a failure here does not make Close or the
  // destructor end the reading again.
  reading = false;
  return driver_->TermDataFileForReading(handle_);
}

// Answers what the closing says and discards the error of ending the reading. Call it at most
// once, for only the destructor looks at `open_`.
ErrorCode DBLocalFile::Close() {
  if (reading) (void)EndReading();
  open_ = false;
  return driver_->CloseDataFile(handle_);
}

DBLocalFile::~DBLocalFile() {
  // The driver is still held here, because members are destroyed after this body. A destructor has
  // no way to answer an error, so it is discarded.
  if (open_) (void)Close();
}

ErrorCode DBServerFile::Open(std::shared_ptr<DBSession> session, DBTableRecord& table,
                             std::unique_ptr<DBServerFile>& opened) {
  // The request refers to the record's own privateData by address, so the record must last for the
  // whole call.
  return Open(std::move(session), {table.GetFullPath(), table.physicalName, table.kind, &table.privateData},
              opened);
}

ErrorCode DBServerFile::Open(std::shared_ptr<DBSession> session, const SQLTableToOpen& request,
                             std::unique_ptr<DBServerFile>& opened) {
  OpenedDataFile answer;
  if (auto e =
          session->driver->SQLOpenDataFileIfRecognized(session->connection, session->state, request, answer))
    return droppingLostSession(*session, e);
  // The server has answered and merely lacks the table, so the session stays.
  if (!answer.recognized) return DBFailTableNotFound(request.location);
  // The session is moved only after its last use here, since the pointer is empty afterwards. The
  // new object then shares in keeping it alive.
  opened = std::make_unique<DBServerFile>(std::move(session), answer.handle);
  return 0;
}

ErrorCode DBServerFile::Open(std::shared_ptr<DBSession> session, const std::string& location,
                             const TableDescription& description, const TableIndexes& indexes,
                             std::unique_ptr<DBServerFile>& opened) {
  SQLDataFile handle = 0;
  if (auto e = session->driver->SQLOpenDataFileAndIndexChoice(session->connection, session->state, location,
                                                              &description, &indexes, handle))
    return droppingLostSession(*session, e);
  opened = std::make_unique<DBServerFile>(std::move(session), handle);
  return 0;
}

// Overwrites the query's session and log-on with those of this table. Unlike the reads, it drops a
// lost session even when somebody relies on it.
ErrorCode DBServerFile::Execute(SQLQueryArguments& query, SQLGeneratedParts& generated,
                                SQLQueryProgress* progress) {
  query.session = session_->connection;
  query.logOn = &session_->state;
  return droppingLostSession(*session_, driver().BuildAndExecute(query, generated, progress));
}

// The entries keep pointers into the strings of `fields`, so these must be neither changed nor
// moved while ReadNext is still called.
void DBServerFile::SetWantedFields(const std::vector<SQLQueryField>& fields) {
  wanted_.clear();
  // A field without a summary carries SQLSummary::Sum as a mere filler; isSummary is false for it.
  for (const SQLQueryField& field : fields)
    wanted_.push_back({.table = field.table.c_str(),
                       .field = field.field.c_str(),
                       .isSummary = field.summary.has_value(),
                       .isExpression = field.isExpression,
                       .summary = field.summary.value_or(SQLSummary::Sum),
                       .type = field.type,
                       .length = field.length});
}

void DBServerFile::DeliverComputed(std::byte* values, DriverFlag* nulls) {
  // The buffers are only remembered here and go to the driver with each ReadNext, so they must
  // last until this is called with null or the reading is over.
  status_.wantsComputed = values != nullptr;
  // Taken once, at this call; a later change of the setting does not reach the reads.
  status_.showErrors = DBShowsErrors();
  status_.computedValues = values;
  status_.computedNulls = nulls;
}

ErrorCode DBServerFile::ReadFlat(const RecordBuffers& buffers, bool& got) {
  return watched(driver().SQLReadFlatRecord(session_->connection, handle_, buffers, got));
}

ErrorCode DBServerFile::ReadNext(const RecordBuffers& buffers, bool& got, uint32_t& skipped) {
  // Without a status the call takes the driver's quicker way.
  const SQLReadStatus* status = status_.wantsComputed ? &status_ : nullptr;
  // The wanted fields go along with or without a status. The list is empty until SetWantedFields
  // is called.
  return watched(driver().SQLReadNextRecurringRecord(session_->connection, handle_, buffers, got, skipped,
                                                     status, wanted_));
}

ErrorCode DBServerFile::LookUp(const LookupKey& key, const RecordBuffers& buffers, bool& got) {
  return watched(driver().SQLLookupMatchingRecurringRecord(session_->connection, handle_, key, buffers, got));
}

ErrorCode DBServerFile::Rewind() {
  return watched(driver().SQLResetRecurringRecord(session_->connection, handle_));
}

ErrorCode DBServerFile::CountRecords(uint32_t& count) {
  return watched(driver().SQLNRecurringRecordsToRead(handle_, count));
}

ErrorCode DBServerFile::FetchMemo(const std::byte* slot, FieldType type, std::string& contents) {
  if (type == FieldType::TransientMemo) return watched(driver().SQLFetchMemoField(slot, contents));
  return watched(driver().SQLFetchPersistentMemoField(handle_, slot, type, contents));
}

ErrorCode DBServerFile::EndReading() {
  // Cleared first for the same reason as in a local file: Close must not end the reading twice.
  reading = false;
  return watched(driver().SQLTermDataFileForReading(handle_));
}

ErrorCode DBServerFile::Close() {
  if (reading) (void)EndReading();
  open_ = false;
  return watched(driver().SQLCloseDataFile(session_->connection, handle_));
}

DBServerFile::~DBServerFile() {
  if (open_) (void)Close();
}

// A session that somebody relies on stays, because only its driver knows the password. The next query
// connects again, or drops it.
ErrorCode DBServerFile::watched(ErrorCode result) const {
  // Dropping leaves this object usable for closing, because `session_` still shares the session
  // and with it the driver.
  return session_->IsReliedOn() ? result : droppingLostSession(*session_, result);
}

}  // namespace vr
