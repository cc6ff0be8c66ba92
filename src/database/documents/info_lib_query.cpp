#include "database/documents/info_lib_query.h"

#include <utility>

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/first_failure.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/opened_list.h"
#include "database/dictionary/document.h"
#include "database/drivers/sql_turns_api.h"
#include "database/sources/server_source.h"
#include "framework/app/module_app.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "framework/files/file.h"
#include "platform/system/file.h"
#include "platform/system/thread.h"
#include "platform/window/application.h"
#include "values/literal.h"

namespace vr {
namespace {

constexpr uint32_t kRecordsBetweenMessages = 100;
constexpr int32_t kMostMemoCharacters = 255;

std::vector<DBServerTableSource*> serverTablesOf(DictDocument& document) {
  std::vector<DBServerTableSource*> tables;
  for (DBTableSource* table : document.CollectTables())
    if (auto* server = dynamic_cast<DBServerTableSource*>(table)) tables.push_back(server);
  return tables;
}

// The session that a document remembers may be closed, or belong to another thread.
ErrorCode fetchOwnConnectInfo(DictConnectInfo& own, SQLConnectInfo& info) {
  std::shared_ptr<DBSession> session = DBSessionToGoOnWith(own.session);
  if (!session || !own.logOn.Matches(session->logOn, DBLogOnMatch::User)) {
    DBSessionAnswer answer;
    if (auto e = DBRegistryLogOnSession(own.driverName, own.logOn, {}, answer)) return e;
    session = answer.session;
    own.session = session->handle;
    // A password that the user has typed belongs to the server and the user that stood beside it.
    if (!answer.looselyMatched) static_cast<DBLogOnTexts&>(own.logOn) = session->logOn;
  }
  return session->driver->SQLFetchConnectInfo(session->connection, info);
}

// Answers false when the thread is to quit. That message stays for whoever runs the thread.
bool serveWaitingMessage() {
  PumpMessages();
  Msg message;
  if (!PeekMessage(message, /*remove=*/false)) return true;
  if (message.id == WM_QUIT) return false;
  QMModuleApp* application = QMGetModuleApp();
  return !application || application->PumpMessage();
}

}  // namespace

// Closing may fail, which must not replace the error that somebody is about to report.
InfoLibQuery::~InfoLibQuery() {
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  (void)Close();
  (void)CloseSavedData();
  (void)QMSetCurrentError(earlier);
}

ErrorCode InfoLibQuery::requireLibrary() const {
  return driver_ ? ErrorCode{} : QMSetError(error::physicalDatabaseNotFound);
}

// ---- Opening

ErrorCode InfoLibQuery::Open() {
  if (isOpen_) return 0;
  std::string library;
  if (auto e = findLibraryName(library)) return e;
  if (auto e = DBRegistry().GetDriver(library, driver_)) return e;
  // Execute logs on too, but not where saved rows serve. A changed connection must be good for these as well.
  if (document_.IsConnectionChanged() && !connection_)
    if (auto e = LogOnSessions()) return e;
  if (auto e = nameSavedData()) return e;
  isOpen_ = true;
  return 0;
}

ErrorCode InfoLibQuery::findLibraryName(std::string& name) const {
  std::vector<std::string> drivers;
  for (const DBServerTableSource* table : serverTablesOf(document_))
    drivers.push_back(table->GetDriverName());
  if (const DictConnectInfo* own = document_.GetConnectInfo(); own && document_.CollectTables().empty())
    drivers.push_back(own->driverName);
  if (drivers.empty()) return QMSetError(error::notSupported);

  name = DBInfoLibraryName(drivers[0]);
  for (const std::string& driver : drivers)
    if (driver.empty() || !DBDriverNamesMatch(DBInfoLibraryName(driver), name))
      return QMSetError(error::notSupported);
  return 0;
}

ErrorCode InfoLibQuery::nameSavedData() {
  savedDataPath_ = document_.GetDataFilePath();
  if (savedDataPath_.empty()) {
    // The temporary file only gives a free name. The library makes the files.
    QMFile file;
    if (auto e = file.OpenTemp()) return e;
    PathParts parts = QMSplitPath(file.GetPath());
    if (auto e = file.Close()) return e;
    if (auto e = guarded([&] { removeFile(file.GetPath()); })) return e;
    parts.extension = ".dbf";
    savedDataPath_ = QMMakePath(parts);
    document_.SetDataFilePath(savedDataPath_);
  }
  savedData_.name = QMSplitPath(savedDataPath_).name;
  return 0;
}

ErrorCode InfoLibQuery::LogOnSessions() {
  connection_.reset();
  options_ = kQueryOptions;
  SQLConnectInfo info = {.options = options_.data()};
  if (const auto tables = serverTablesOf(document_); !tables.empty()) {
    if (auto e = tables[0]->LogOnSession(DBServerTableSource::Share::Everyone)) return e;
    if (auto e = tables[0]->FetchConnectInfo(info)) return e;
  } else if (DictConnectInfo* own = document_.GetConnectInfo()) {
    if (auto e = fetchOwnConnectInfo(*own, info)) return e;
  } else {
    return QMSetError(error::serverNotOpened);
  }
  connection_ = info;
  return 0;
}

// ---- Running

ErrorCode InfoLibQuery::Execute(QueryTypes types) {
  if (auto e = requireLibrary()) return e;
  if (allRead_ && document_.UsesSavedData()) {
    if (savedData_.handle == 0)
      if (auto e = driver_->OpenSavedData(savedData_)) return e;
    return FetchInfo(Headings::Keep);
  }

  allRead_ = isOutdated_ = false;
  FreeInfo();
  if (auto e = Close()) return e;
  if (auto e = LogOnSessions()) return e;
  if (auto e = runQuery()) return e;

  FirstFailure failure;
  failure.Note(driver_->KeepFieldTypes(query_, document_.GetResultColumns(), types == QueryTypes::New,
                                       hasOtherTypes_));
  if (savedData_.handle != 0 && fileExists(savedDataPath_)) {
    failure.Note(driver_->RefreshSavedData(query_, savedData_));
  } else {
    if (savedData_.handle != 0) (void)driver_->CloseSavedData(savedData_);
    failure.Note(driver_->CreateSavedData(query_, savedData_));
  }
  if (!failure.Raise()) failure.Note(FetchInfo(Headings::Replace));
  if (failure.Raise()) failure.Note(Close());
  return failure.Raise();
}

ErrorCode InfoLibQuery::runQuery() {
  if (document_.GetSQLText().empty()) {
    std::shared_ptr<const DictQueryBlock> block;
    if (auto e = document_.BuildQueryBlock(block)) return e;
    return driver_->BuildAndExecuteSQLQuery(*connection_, *block, query_);
  }
  std::string text;
  if (auto e = document_.GetExpandedSQLText(text)) return e;
  return driver_->QueryExecuteSQL(*connection_, text, query_);
}

// ---- The rows

ErrorCode InfoLibQuery::FetchInfo(Headings headings) {
  if (auto e = requireLibrary()) return e;
  FreeInfo();
  SavedDataDescription fetched;
  if (auto e = driver_->FetchSavedDataInfo(savedData_, fetched)) return e;
  info_ = std::move(fetched);
  record_.emplace(*info_);
  if (headings == Headings::Replace) {
    std::string names;  // without the first column, which belongs to the library
    for (size_t i = 1; i < info_->fields.size(); ++i) names += (i > 1 ? "\n" : "") + info_->fields[i].name;
    document_.SetColumnHeadings(names);
  }
  document_.AttachResultColumns(*info_);
  return 0;
}

void InfoLibQuery::FreeInfo() {
  info_.reset();
  record_.reset();
  currentRecord_ = 0;
}

ErrorCode InfoLibQuery::ReadRecord(uint32_t number, bool& found) {
  found = false;
  if (auto e = requireLibrary()) return e;
  if (!record_) return QMSetError(error::databaseFileNotFound);
  const uint32_t wanted = number + 1;  // The library counts records from 1.
  if (!allRead_)
    if (auto e = readAhead(wanted)) return e;
  if (currentRecord_ != wanted) {
    currentRecord_ = 0;
    bool got = false;
    if (auto e = driver_->ReadSavedData(savedData_, wanted, *record_, got)) return e;
    if (got) currentRecord_ = wanted;
  }
  found = currentRecord_ != 0;
  return 0;
}

// Asks the library on this thread, and so not at all where only the server thread may enter it.
bool InfoLibQuery::IsRecordThere(uint32_t number, uint32_t milliseconds) {
  uint32_t saved = 0;
  if (allRead_ || !HasOpenQuery() || IsDLLServerThreadEnabled() || GetRecordCount(saved) || saved > number)
    return true;
  const auto ask = reinterpret_cast<info_lib_entry::IsNextDynaSetRecordThere*>(
      driver_->FindEntry("IsNextDynaSetRecordThere"));
  char unused[kDriverMessageSize] = {};  // A failure is told by the read of the record.
  DriverFlag isThere = 1;
  return !ask || ask(query_, milliseconds, &isThere, unused) != DriverCode::Ok || isThere;
}

// Pulls rows into the saved data until these have so many, or the query has no more. When the query was
// closed before, missing rows are an error, and not the end of the data.
ErrorCode InfoLibQuery::readAhead(uint32_t count) {
  uint32_t saved = 0;
  if (auto e = driver_->GetNRecordsInSavedData(savedData_, saved)) return e;
  if (saved < count && !HasOpenQuery()) return QMSetError(error::serverNotOpened);
  for (uint32_t pulled = 1; saved < count; ++saved, ++pulled) {
    bool added = false;
    if (auto e = driver_->ReadNextDynaSetRecord(query_, savedData_, added)) return e;
    allRead_ = !added;
    if (allRead_) break;
    if (pulled % kRecordsBetweenMessages == 0 && !serveWaitingMessage())
      return QMSetError(error::userCancelled);
  }
  return 0;
}

const SavedDataRecord* InfoLibQuery::GetCurrentRecord() const {
  return currentRecord_ != 0 ? &*record_ : nullptr;
}

ErrorCode InfoLibQuery::GetRecordCount(uint32_t& count) {
  count = 0;
  return savedData_.handle != 0 ? driver_->GetNRecordsInSavedData(savedData_, count) : ErrorCode{};
}

ErrorCode InfoLibQuery::CheckFits(size_t field) {
  const SavedDataRecord* record = GetCurrentRecord();
  if (!record || record->nulls[field] != info_lib_entry::kMisfit) return 0;
  return driver_->RefuseMisfit(savedData_, uint16_t(field));
}

ErrorCode InfoLibQuery::FetchMemo(const std::byte* slot, FieldType type, std::string& contents) {
  if (savedData_.handle == 0) return QMSetError(error::databaseFileNotFound);
  return driver_->FetchSDPersistentMemoField(savedData_, slot, type, contents);
}

ErrorCode InfoLibQuery::GetFieldText(size_t field, std::string& text) {
  text.clear();
  const SavedDataRecord* record = GetCurrentRecord();
  if (!record || field >= info_->fields.size()) return QMSetError(error::notSupported);
  if (record->nulls[field]) return 0;
  const SavedDataField& column = info_->fields[field];
  const std::byte* value = &record->values[column.offset];
  if (column.type == FieldType::PersistentMemo) {
    if (auto e = FetchMemo(value, column.type, text)) return e;
    text = QMString::Left(text, kMostMemoCharacters);
  } else if (column.type == FieldType::String || FixedSizeOf(column.type) != 0) {
    text = FLValue::ToFormulaText(column.type, value, /*display=*/false);
  }
  return 0;
}

// ---- Ending

ErrorCode InfoLibQuery::ReleaseReader() {
  if (readers_ > 0) --readers_;
  return closeUnlessRead();
}

ErrorCode InfoLibQuery::ForgetResult() {
  isOutdated_ = true;
  return closeUnlessRead();
}

ErrorCode InfoLibQuery::closeUnlessRead() {
  if (readers_ > 0) return 0;
  if (std::exchange(isOutdated_, false)) allRead_ = false;
  return Close();
}

ErrorCode InfoLibQuery::Close() {
  currentRecord_ = 0;
  return HasOpenQuery() ? driver_->CloseSQLQuery(query_) : ErrorCode{};
}

ErrorCode InfoLibQuery::CloseSavedData() {
  FreeInfo();
  connection_.reset();
  allRead_ = isOpen_ = false;
  return savedData_.handle != 0 ? driver_->CloseSavedData(savedData_) : ErrorCode{};
}

ErrorCode InfoLibQuery::Disconnect() {
  return savedData_.handle != 0 ? driver_->DisconnectDataSource(savedData_) : ErrorCode{};
}

ErrorCode InfoLibQuery::Reconnect() {
  return savedData_.handle != 0 ? driver_->ReconnectDataSource(savedData_) : ErrorCode{};
}

}  // namespace vr
