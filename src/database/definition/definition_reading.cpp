// Reading through a definition, and what its server does for a read.
#include "database/access/remembered_parameters.h"
#include "database/access/server/capabilities.h"
#include "database/access/server/push_down.h"
#include "database/access/server/query_text.h"
#include "database/access/server/server_services.h"
#include "database/definition/table_drivers.h"
#include "database/definition/work.h"
#include "database/dictionary/document.h"
#include "database/documents/field_manager.h"
#include "database/documents/info_lib_query.h"
#include "framework/app/message.h"
#include "platform/system/time.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

RDPromptingVarFieldDefinition* findDocumentParameter(const DictDocument& document, std::string_view name) {
  auto* parameter = document.GetFieldManager().FindParameterField(name);
  return parameter && parameter->GetName() == name ? parameter : nullptr;
}

// A server may sort for long before it has a first record. The windows go on meanwhile, as they do between
// the records, also when the report does not have the option for such queries. That takes a thread for each
// query. A subreport may have thousands that are quick, so it does that only once in a while.
bool servesWindows(const RDReportDocument* report, std::optional<uint32_t> quickQueryTick) {
  constexpr uint32_t kWhile = 1000;  // milliseconds
  if (!report || !report->IsMessagePumping() || !hasDisplay()) return false;
  return !report->IsSubreport() || !quickQueryTick || GetTickCount() - *quickQueryTick >= kWhile;
}

}  // namespace

// ---- Parameters of stored procedures, or of the document that the report reads through. A document that
// several reports share keeps the values of each subreport apart.

std::string DBDatabaseDefinition::subreportName() const {
  return owner_ && owner_->IsSubreport() ? owner_->GetReportName() : "";
}

ErrorCode DBDatabaseDefinition::GetParameters(std::vector<DBParameterInfo>& parameters) const {
  parameters = DBDefGetParameters(*database_);
  return 0;
}

void DBDatabaseDefinition::BindParameter(std::string_view parameter,
                                         const RDPromptingVarFieldDefinition& field) {
  UpdateStoredProcParamFields(database_->Connection(), parameter, field);
}

std::optional<std::vector<PhysDbParamValue>> DBDatabaseDefinition::GetParameterValues(
    std::string_view parameter) const {
  if (!database_->HasDocument()) return CheckParamValues(database_->Connection(), parameter);
  const auto* value = database_->document->GetFieldManager().FindPromptValue(parameter, subreportName());
  return value ? std::optional(value->BuildDriverValues()) : std::nullopt;
}

ErrorCode DBDatabaseDefinition::SetParameterValues(std::string_view parameter,
                                                   std::span<const PhysDbParamValue> values, bool& changed) {
  changed = false;
  if (!database_->HasDocument())
    return ApplyParamFieldValues(database_->Connection(), parameter, values, changed);
  // A document's parameter takes one value, and keeps it until there is another. With more, its query would
  // look for the one before.
  auto* field = findDocumentParameter(*database_->document, parameter);
  if (!field || values.empty()) return 0;
  if (values.size() > 1 || values.front().isRange) return QMSetError(error::invalidParameterValues);
  DSPromptingVarValue value(field);
  value.SetFromDriverValues(values);
  const void* bytes = value.GetDiscreteValue(0);
  if (!bytes) return 0;
  DictFieldManager& manager = database_->document->GetFieldManager();
  const FieldType type = field->GetValueType();
  const ValueBytes before = ValueBytes::Copy(type, manager.GetPromptBytes(*field, subreportName()));
  changed = !manager.SetPromptValue(parameter, bytes, subreportName());
  if (before == ValueBytes::Copy(type, bytes)) return 0;
  // What the query has found so far, perhaps when the report was opened, it found for the former value.
  const DictQueryDocument* document = database_->document->AsQuery();
  InfoLibQuery* query = document ? document->GetQuery() : nullptr;
  return query ? query->ForgetResult() : ErrorCode{};
}

// ---- The server

ErrorCode DBDatabaseDefinition::ServerCan(SQLCapability capability, bool& can) {
  return DBDefServerCan(*database_, capability, can);
}

ErrorCode DBDatabaseDefinition::CanGroupOnServer(bool& possible) {
  return DBDefMayGroupOnServer(*database_, possible);
}

bool DBDatabaseDefinition::MustWithdrawGroupingOnServer() {
  bool must = false;
  return !ServerCan(SQLCapability::GroupsOnlyWhenSelecting, must) && must;
}

ErrorCode DBDatabaseDefinition::GetScalarFunctions(std::vector<DBScalarFunction>& functions) {
  return DBDefGetScalarFunctions(*database_, functions);
}

bool DBDatabaseDefinition::CheckSQLExpression(std::string_view text, FieldType& type, uint16_t& length) {
  return DBDefCheckSQLExpression(*database_, text, type, length);
}

ErrorCode DBDatabaseDefinition::GetQueryText(std::string& text) {
  return DBDefGetQueryText(*database_, text);
}

ErrorCode DBDatabaseDefinition::SetQueryText(std::string_view text, SQLQueryChange& change) {
  return DBDefSetQueryText(*database_, text, change);
}

// ---- The report's read

ErrorCode DBDatabaseDefinition::DescribeRead(const ReadRequest& request) {
  if (const auto missing = DBResolveDrivers(database_->Connection())) {
    QMMessageBoxIds(error::databaseErrorCaption.value, textId::databaseLibraryNotFound,
                    MB_OK | MB_ICONEXCLAMATION, *missing);
    return QMSetError(error::physicalDatabaseNotFound);
  }
  return DBDefDescribeRead(*database_, request);
}

ErrorCode DBDatabaseDefinition::PrepareRead() {
  if (IsReading()) return QMSetError(error::databaseAlreadyRead);
  DBResolveDrivers(database_->Connection());  // A driver that is missing matters only if its table is read.
  if (database_->HasDocument()) database_->document->subreportName = subreportName();
  work_->cancel.Reset();
  const bool isServing = options().asyncQuery || servesWindows(owner_, database_->quickQueryTick);
  database_->queryProgress = work_->callersProgress.value_or(isServing ? &work_->cancel : nullptr);
  const uint32_t begun = GetTickCount(), number = ++work_->readNumber;
  ErrorCode result = DBDefPrepareRead(*database_);
  // Windows may have had another read while the server was working. Its request has taken the place of this
  // one.
  if (!result && number != work_->readNumber) {
    DBDefEndRead(*database_);
    result = QMSetError(error::databaseAlreadyRead);
  }
  if (result) database_->queryProgress = nullptr;
  if (!isServing) return result;
  constexpr uint32_t kQuick = 50;  // milliseconds
  const uint32_t now = GetTickCount();
  database_->quickQueryTick = now - begun < kQuick ? std::optional(now) : std::nullopt;
  return result;
}

ErrorCode DBDatabaseDefinition::LayOutRead() {
  if (IsReading()) return QMSetError(error::databaseAlreadyRead);
  DBResolveDrivers(database_->Connection());
  return DBDefPrepareRead(*database_, {.readRequired = false});
}

void DBDatabaseDefinition::EndRead() {
  DBDefEndRead(*database_);
  database_->queryProgress = nullptr;
}

bool DBDatabaseDefinition::IsReading() const {
  return database_->read != nullptr;
}

uint16_t DBDatabaseDefinition::GetRecordSize() const {
  return DBDefGetRecordSize(*database_);
}

uint16_t DBDatabaseDefinition::GetFlatRecordSize() const {
  return DBDefGetFlatRecordSize(*database_);
}

ErrorCode DBDatabaseDefinition::GetReadFieldPosition(DBFieldHandle handle, DBFieldPosition& position) const {
  return DBDefGetFieldPosition(*database_, handle, position);
}

ErrorCode DBDatabaseDefinition::FindReadField(std::string_view table, std::string_view name,
                                              DBFieldPosition& position) {
  return DBDefFindReadField(*database_, {std::string(table), std::string(name)}, position);
}

ErrorCode DBDatabaseDefinition::FindReadSummary(size_t summary, DBFieldPosition& position) const {
  return DBDefFindReadSummary(*database_, summary, position);
}

bool DBDatabaseDefinition::DeliversGroups() const {
  return DBDefDeliversGroups(*database_);
}

ErrorCode DBDatabaseDefinition::GetRecordsToRead(uint32_t& count) {
  return DBDefGetRecordCount(*database_, count);
}

ErrorCode DBDatabaseDefinition::GetFlatRecord(std::span<std::byte> record) const {
  return DBDefGetFlatRecord(*database_, record);
}

ErrorCode DBDatabaseDefinition::ReadNextRecord(std::span<std::byte> record, bool& got) {
  return DBDefReadNextRecord(*database_, record, got);
}

uint32_t DBDatabaseDefinition::GetRecordCounter() const {
  return DBDefGetRecordCounter(*database_);
}

ErrorCode DBDatabaseDefinition::ReadMemoValue(DBFieldHandle handle, const std::byte* slot,
                                              std::string& contents) {
  return DBDefGetMemoField(*database_, handle, slot, contents);
}

void DBDatabaseDefinition::RequestCancel() {
  work_->cancel.Request();
}

bool DBDatabaseDefinition::IsWaitingForQuery() const {
  return work_->cancel.IsWaiting();
}

void DBDatabaseDefinition::SetCancelCallback(SQLQueryProgress* progress) {
  work_->callersProgress = progress;
}

// ---- The read of a subset

ErrorCode DBDatabaseDefinition::BeginSubsetRead(std::span<const DBFieldHandle> columns) {
  if (HasSubsetRead()) return QMSetError(error::databaseAlreadyRead);
  DBResolveDrivers(database_->Connection());
  return DBSubsetRead::Begin(*database_, columns, work_->subset);
}

void DBDatabaseDefinition::EndSubsetRead() {
  work_->subset.reset();
}

bool DBDatabaseDefinition::HasSubsetRead() const {
  return work_->subset != nullptr;
}

ErrorCode DBDatabaseDefinition::ReadNextSubsetRecord(bool& got) {
  got = false;
  return HasSubsetRead() ? work_->subset->ReadNext(got) : QMSetError(error::notSupported);
}

ErrorCode DBDatabaseDefinition::GetSubsetValue(size_t column, ValueBytes& value) {
  return HasSubsetRead() ? work_->subset->GetValue(column, value) : QMSetError(error::notSupported);
}

ErrorCode DBDatabaseDefinition::BrowseValues(DBFieldHandle handle, uint32_t mostRecords,
                                             const std::function<bool(const ValueBytes&)>& visit) {
  bool sawAll = false;
  return DBBrowseValues(*database_, handle, mostRecords, visit, sawAll);
}

}  // namespace vr
