// The entries of the info library (info_lib_api.h), which runs queries and keeps their rows as saved data.
// Both are its handles.
#include "database/drivers/description_api.h"
#include "database/drivers/info_lib_api.h"
#include "database/drivers/kept_types_api.h"
#include "database/drivers/sql_turns_api.h"
#include "database/drivers/whole_numbers_api.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/x2lodbc/query.h"
#include "plugins/export/common/thread_safe.h"  // defines entries of the library

namespace vr::info {
namespace {

using cells::answer;
using cells::takeBack;

RunningQuery& queryOf(DriverHandle handle) {
  return *reinterpret_cast<RunningQuery*>(handle);
}

SavedTable& tableOf(DriverHandle handle) {
  return *reinterpret_cast<SavedTable*>(handle);
}

// Answers Ok and an empty handle for one that is empty already.
template <class T>
DriverCode close(DriverHandle* handle) {
  delete reinterpret_cast<T*>(std::exchange(*handle, 0));
  return DriverCode::Ok;
}

template <class Make>
DriverCode run(const SQLConnectInfo* connection, DriverHandle* query, DriverMessage message,
               Make makeStatement) {
  *query = 0;
  return answer(message, [&] {
    const sql::LentSession session(*connection);
    std::unique_ptr<sql::Transaction> transaction = session.begin();
    sql::Statement statement = makeStatement(**transaction, session.isSqlite());
    *query = reinterpret_cast<DriverHandle>(new RunningQuery(std::move(transaction), std::move(statement)));
  });
}

// The description with the records that it points to.
struct InfoBlock : SavedDataInfo {
  explicit InfoBlock(const SavedTable& table) {
    for (const SavedField& field : table.fields()) {
      names.push_back(field.name);
      records.push_back({nullptr, uint16_t(field.type), field.length, field.offset});
    }
    for (size_t i = 0; i < records.size(); ++i) {
      records[i].name = names[i].c_str();
      pointers.push_back(&records[i]);
    }
    fields = pointers.data();
    fieldCount = uint16_t(records.size());
    recordLength = table.recordLength();
  }
  std::vector<std::string> names;
  std::vector<SavedDataFieldRecord> records;
  std::vector<const SavedDataFieldRecord*> pointers;
};

}  // namespace

VR_DRIVER_ENTRY(info_lib_entry, InfoLibVersionNumber)(uint16_t* major, uint16_t* minor, DriverMessage) {
  *major = 1;
  *minor = 1;
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(info_lib_entry, InitInfoLib)(DriverMessage) {
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(info_lib_entry, TermInfoLib)(DriverMessage) {
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(info_lib_entry, CanReadDetailAndTotal)(DriverFlag* detail, DriverFlag* total, DriverMessage) {
  *detail = 1;
  *total = 1;
  return DriverCode::Ok;
}

// ---- Queries

VR_DRIVER_ENTRY(info_lib_entry, QueryExecuteSQL)
(const SQLConnectInfo* connection, DriverHandle* query, const char* text, DriverMessage message) {
  return run(connection, query, message,
             [&](sql::Connection&, bool) { return sql::statementOfText(driverText(text)); });
}

VR_DRIVER_ENTRY(info_lib_entry, BuildAndExecuteSQLQuery)
(const SQLConnectInfo* connection, const DictQueryBlock* block, DriverHandle* query, DriverMessage message) {
  return run(connection, query, message, [&](sql::Connection& database, bool isSqlite) {
    return sql::buildStatement(database, isSqlite, *block, sql::FilterValues::AsParameters);
  });
}

VR_DRIVER_ENTRY(info_lib_entry, BuildSQLQuery)
(const SQLConnectInfo* connection, const DictQueryBlock* block, char** text, DriverMessage message) {
  *text = nullptr;
  return answer(message, [&] {
    const sql::LentSession session(*connection);
    const std::unique_ptr<sql::Transaction> transaction = session.begin();
    *text = newDriverText(
        sql::buildStatement(**transaction, session.isSqlite(), *block, sql::FilterValues::AsLiterals).text);
  });
}

VR_DRIVER_ENTRY(info_lib_entry, FreeSQLQuery)(char** text, DriverMessage) {
  freeDriverText(text);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(info_lib_entry, KeepFieldTypes)
(DriverHandle query, const SavedDataFieldRecord* const* fields, uint16_t fieldCount, DriverFlag mayChange,
 DriverFlag* differ, DriverMessage message) {
  *differ = 0;
  return answer(message, [&] { *differ = queryOf(query).keepTypes({fields, fieldCount}, mayChange); });
}

VR_DRIVER_ENTRY(info_lib_entry, RefuseMisfit)
(DriverHandle data, uint16_t field, DriverMessage message) {
  return answer(message, [&] { tableOf(data).refuseMisfit(field); });
}

VR_DRIVER_ENTRY(info_lib_entry, ReadNextDynaSetRecord)
(DriverHandle query, DriverHandle data, DriverFlag* added, DriverMessage message) {
  *added = 0;
  return answer(message, [&] { *added = queryOf(query).appendNext(tableOf(data)); });
}

VR_DRIVER_ENTRY(info_lib_entry, IsNextDynaSetRecordThere)
(DriverHandle query, uint32_t milliseconds, DriverFlag* isThere, DriverMessage message) {
  *isThere = 1;  // so a failure comes with the record
  return answer(
      message, [&] { *isThere = queryOf(query).isNextThereWithin(std::chrono::milliseconds(milliseconds)); });
}

VR_DRIVER_ENTRY(info_lib_entry, CloseSQLQuery)(DriverHandle* query, DriverMessage) {
  return close<RunningQuery>(query);
}

// ---- Saved data

VR_DRIVER_ENTRY(info_lib_entry, CreateSavedData)
(DriverHandle query, const char* name, DriverHandle* data, DriverMessage message) {
  *data = 0;
  return answer(message, [&] {
    *data = reinterpret_cast<DriverHandle>(
        new SavedTable(SavedTable::pathOf(driverText(name)), queryOf(query).fields()));
  });
}

VR_DRIVER_ENTRY(info_lib_entry, OpenSavedData)(const char* name, DriverHandle* data, DriverMessage message) {
  *data = 0;
  return answer(message, [&] {
    *data = reinterpret_cast<DriverHandle>(new SavedTable(SavedTable::pathOf(driverText(name))));
  });
}

VR_DRIVER_ENTRY(info_lib_entry, CloseSavedData)(const char*, DriverHandle* data, DriverMessage) {
  return close<SavedTable>(data);
}

VR_DRIVER_ENTRY(info_lib_entry, HasSavedData)
(const char* name, DriverHandle, DriverFlag* has, DriverMessage message) {
  return answer(message, [&] { *has = fileExists(SavedTable::pathOf(driverText(name))); });
}

// Stale rows are gone.
VR_DRIVER_ENTRY(info_lib_entry, InvalidSavedData)(const char*, DriverHandle data, DriverMessage message) {
  return answer(message, [&] { tableOf(data).clear(); });
}

// The columns may have changed with the query.
VR_DRIVER_ENTRY(info_lib_entry, RefreshSavedData)
(DriverHandle query, const char*, DriverHandle data, DriverMessage message) {
  return answer(message, [&] { tableOf(data).restart(queryOf(query).fields()); });
}

VR_DRIVER_ENTRY(info_lib_entry, FetchSavedDataInfo)
(const char*, DriverHandle data, SavedDataInfo** info, DriverMessage message) {
  *info = nullptr;
  return answer(message, [&] { *info = new InfoBlock(tableOf(data)); });
}

VR_DRIVER_ENTRY(info_lib_entry, FreeSavedDataInfo)(DriverHandle, SavedDataInfo** info, DriverMessage) {
  takeBack<InfoBlock>(*info);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(info_lib_entry, IsFieldOfWholeNumbers)
(DriverHandle data, uint16_t field, DriverFlag* isWhole, DriverMessage) {
  *isWhole = tableOf(data).fields()[field].isWhole;
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(info_lib_entry, GetNRecordsInSavedData)
(const char*, DriverHandle data, uint32_t* count, DriverMessage) {
  *count = tableOf(data).count();
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(info_lib_entry, ReadSavedData)
(const char*, DriverHandle data, uint32_t number, std::byte* record, DriverFlag* nulls, DriverFlag* got,
 DriverMessage message) {
  *got = 0;
  return answer(message, [&] { *got = tableOf(data).read(number, record, nulls); });
}

VR_DRIVER_ENTRY(info_lib_entry, FetchSDPersistentMemoField)
(DriverHandle data, const std::byte* slot, char** memo, DriverMessage message) {
  *memo = nullptr;
  return answer(message, [&] { *memo = tableOf(data).newMemo(slot); });
}

VR_DRIVER_ENTRY(info_lib_entry, FreeSDPersistentMemoField)(DriverHandle, char** memo, DriverMessage) {
  freeDriverText(memo);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(info_lib_entry, DisconnectDataSource)(DriverHandle data, DriverMessage message) {
  return answer(message, [&] {
    SavedTable& table = tableOf(data);
    // A copy of the files would have nulls in the place of values that do not fit.
    for (size_t i = 0; i < table.fields().size(); ++i) table.refuseMisfit(i);
    table.disconnect();
  });
}

// Files open again when they are needed.
VR_DRIVER_ENTRY(info_lib_entry, ReconnectDataSource)(DriverHandle, DriverMessage) {
  return DriverCode::Ok;
}

}  // namespace vr::info
