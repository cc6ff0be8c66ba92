#include "database/access/read/data_file.h"

#include "database/access/open_error.h"
#include "database/access/registry/opened_list.h"
#include "database/access/table_driver.h"
#include "framework/base/path.h"

namespace vr {
namespace {

// A place that is given from the report's folder goes wherever the report goes, and so stays as it is.
bool liesInFixedFolder(const DBTableRecord& table) {
  return table.location.starts_with('/') || table.location.starts_with('\\') ||
         !QMSplitPath(table.location).drive.empty();
}

}  // namespace

ErrorCode DBLocalFile::Open(const DBConnectionRecord& connection, DBTableRecord& table,
                            const TableDescription& description, const TableIndexes* indexes,
                            std::unique_ptr<DBLocalFile>& opened) {
  auto file = std::make_unique<DBLocalFile>();
  if (auto e = DBGetTableFileDriver(table, file->driver_)) return e;
  const std::string path = DBResolveTablePath(table, connection.reportFolder);
  const FileLogOn logOn = DBGetTableFileLogOn(table);

  ErrorCode result = 0;
  if (indexes) {
    result = file->driver_->OpenDataFileAndIndexChoice(path, &description, indexes, logOn, file->handle_);
  } else {
    OpenedDataFile plain;
    result = file->driver_->OpenDataFileIfRecognized(path, {.withDefaultIndex = true, .logOn = logOn}, plain);
    if (!result && !plain.recognized) result = QMSetError(error::databaseFileNotFound);
    file->handle_ = plain.handle;
  }
  if (result) {
    DBShowOpenError(result, path, table.name);
    return result;
  }
  file->open_ = true;
  if (liesInFixedFolder(table) && path != table.GetFullPath()) table.SetFullPath(path);
  opened = std::move(file);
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

ErrorCode DBLocalFile::FetchMemo(const std::byte* slot, FieldType type, std::string& contents) {
  if (type == FieldType::TransientMemo) return driver_->FetchMemoField(slot, contents);
  return driver_->FetchPersistentMemoField(handle_, slot, type, contents);
}

DBLocalFile::~DBLocalFile() {
  if (reading) (void)driver_->TermDataFileForReading(handle_);
  if (open_) (void)driver_->CloseDataFile(handle_);
}

ErrorCode DBServerFile::Open(std::shared_ptr<DBSession> session, DBTableRecord& table,
                             std::unique_ptr<DBServerFile>& opened) {
  auto file = std::make_unique<DBServerFile>();
  file->session_ = session;
  const SQLTableToOpen request{table.GetFullPath(), table.physicalName, table.kind, &table.privateData};
  OpenedDataFile answer;
  if (auto e =
          file->driver().SQLOpenDataFileIfRecognized(session->connection, session->state, request, answer))
    return file->watched(e);
  if (!answer.recognized) return QMSetError(error::databaseFileNotFound);
  file->handle_ = answer.handle;
  file->open_ = true;
  opened = std::move(file);
  return 0;
}

ErrorCode DBServerFile::Execute(SQLQueryArguments& query, SQLGeneratedParts& generated,
                                SQLQueryProgress* progress) {
  query.session = session_->connection;
  query.logOn = &session_->state;
  return watched(driver().BuildAndExecute(query, generated, progress));
}

void DBServerFile::SetWantedFields(const std::vector<SQLQueryField>& fields) {
  wanted_.clear();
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
  status_.wantsComputed = true;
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

DBServerFile::~DBServerFile() {
  if (reading) (void)watched(driver().SQLTermDataFileForReading(handle_));
  if (open_) (void)watched(driver().SQLCloseDataFile(session_->connection, handle_));
}

ErrorCode DBServerFile::watched(ErrorCode result) const {
  if (result == error::serverNotOpened) DBDropLostSession(session_->handle);
  return result;
}

}  // namespace vr
