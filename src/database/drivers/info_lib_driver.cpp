/*
 * Runs a query through the entries bound in the driver class and turns what the library hands out
 * into the engine's own strings, descriptions and flags. A query handle comes from executing a
 * text or a query document. CreateSavedData turns that handle into a saved data handle, and
 * ReadNextDynaSetRecord then moves one row per call until `added` is false. Reading back starts
 * with FetchSavedDataInfo, whose description gives SavedDataRecord the sizes that ReadSavedData
 * relies on. Blocks and texts that the library allocated are copied first and then given back
 * through its own free entries.
 */
#include "database/drivers/info_lib_driver.h"

#include "database/drivers/description_api.h"
#include "database/drivers/driver_library.h"

namespace vr {

constexpr DriverTraits kInfoLibTraits{.kind = DriverKind::InfoLib,
                                      .versionEntry = "InfoLibVersionNumber",
                                      .newestMinor = 1,
                                      .limitsMajorZero = false};

std::string DBInfoLibraryName(std::string_view sqlDriverName) {
  std::string name = DBCompanionName(sqlDriverName);
  // Only the third character is set here, the L of "X2LODBC.DLL"; the rest comes from
  // DBCompanionName. A name of two characters or fewer stays as it is.
  if (name.size() > 2) name[2] = 'L';
  return name;
}

InfoLibDriver::InfoLibDriver(std::string_view name) : DriverDLL(name, kInfoLibTraits) {}

ErrorCode InfoLibDriver::RefuseVersion() {
  return QMSetError(error::driverVersionTooNew, 0, GetDriverName());
}

ErrorCode InfoLibDriver::CanReadDetailAndTotal(bool& detail, bool& total) {
  DriverFlag readsDetail = 0;
  // askDriver supplies the last flag of the entry, here `total`, so the detail flag has to go in
  // as an ordinary argument. After a failure `detail` is false, whatever the library wrote.
  const ErrorCode e = askDriver(total, canReadDetailAndTotal_, &readsDetail);
  detail = !e && readsDetail;
  return e;
}

// ---- Queries

ErrorCode InfoLibDriver::QueryExecuteSQL(const SQLConnectInfo& connection, const std::string& text,
                                         DriverHandle& query) {
  // Cleared first, so that a failed call does not leave the handle of an earlier query in the
  // caller's variable.
  query = 0;
  return executeText_(&connection, &query, text.c_str());
}

ErrorCode InfoLibDriver::BuildSQLQuery(const SQLConnectInfo& connection, const DictQueryBlock& block,
                                       std::string& text) {
  return takeDriverText(
      text, [&](char** built) { return buildText_(&connection, &block, built); }, freeText_);
}

ErrorCode InfoLibDriver::BuildAndExecuteSQLQuery(const SQLConnectInfo& connection,
                                                 const DictQueryBlock& block, DriverHandle& query) {
  query = 0;
  return execute_(&connection, &block, &query);
}

ErrorCode InfoLibDriver::KeepFieldTypes(DriverHandle query, const std::vector<SavedDataField>& fields,
                                        bool mayChange, bool& differ) {
  // The records borrow the names from `fields`, which must stay unchanged during the call. Their
  // offset is 0, since only names, types and lengths matter here.
  std::vector<SavedDataFieldRecord> records;
  for (const SavedDataField& field : fields)
    records.push_back({field.name.c_str(), uint16_t(field.type), field.length, 0});
  // Pointers are taken only once all records are in place, because a growing vector moves its
  // elements and would leave earlier pointers dangling.
  std::vector<const SavedDataFieldRecord*> pointers;
  for (const SavedDataFieldRecord& record : records) pointers.push_back(&record);
  return askDriver(differ, keepTypes_, query, pointers.data(), uint16_t(pointers.size()),
                   DriverFlag(mayChange));
}

ErrorCode InfoLibDriver::ReadNextDynaSetRecord(DriverHandle query, const SavedDataSet& data, bool& added) {
  return askDriver(added, pull_, query, data.handle);
}

ErrorCode InfoLibDriver::CloseSQLQuery(DriverHandle& query) {
  const ErrorCode e = closeQuery_(&query);
  // Cleared even when closing fails, so the caller cannot use or close the same handle again.
  query = 0;
  return e;
}

// ---- Saved data

ErrorCode InfoLibDriver::CreateSavedData(DriverHandle query, SavedDataSet& data) {
  data.handle = 0;
  return create_(query, data.name.c_str(), &data.handle);
}

ErrorCode InfoLibDriver::OpenSavedData(SavedDataSet& data) {
  data.handle = 0;
  return open_(data.name.c_str(), &data.handle);
}

ErrorCode InfoLibDriver::CloseSavedData(SavedDataSet& data) {
  const ErrorCode e = close_(data.name.c_str(), &data.handle);
  data.handle = 0;
  return e;
}

ErrorCode InfoLibDriver::HasSavedData(const SavedDataSet& data, bool& answer) {
  return askDriver(answer, hasData_, data.name.c_str(), data.handle);
}

ErrorCode InfoLibDriver::InvalidSavedData(const SavedDataSet& data) {
  return invalidate_(data.name.c_str(), data.handle);
}

ErrorCode InfoLibDriver::RefreshSavedData(DriverHandle query, const SavedDataSet& data) {
  return refresh_(query, data.name.c_str(), data.handle);
}

static ErrorCode describeSavedData(const SavedDataInfo& info, SavedDataDescription& description) {
  // Filled apart from the caller's description, which is assigned only after every field has
  // passed.
  SavedDataDescription described{.recordLength = info.recordLength};
  for (const SavedDataFieldRecord* field : driverArray(info.fields, info.fieldCount)) {
    if (!field) return QMSetError(error::fileIntegrityError);
    const auto type = FieldType(field->type);
    // The larger of the stated length and the type's fixed size must fit. In a record of 20 bytes,
    // a field that needs 4 may start at 16 (16 + 4 = 20) but not at 17. The sum is computed as
    // int, so large 16-bit offsets do not wrap round.
    if (field->offset + std::max(field->length, FixedSizeOf(type)) > info.recordLength)
      return QMSetError(error::fileIntegrityError);
    described.fields.push_back({driverText(field->name), type, field->length, field->offset});
  }
  description = std::move(described);
  return 0;
}

ErrorCode InfoLibDriver::FetchSavedDataInfo(const SavedDataSet& data, SavedDataDescription& description) {
  description = {};
  SavedDataInfo* info = nullptr;
  if (auto e = fetchInfo_(data.name.c_str(), data.handle, &info)) return e;
  if (!info) return QMSetError(error::fileIntegrityError);
  // The description owns copies of the names, so it outlives the library's block.
  if (auto e = copyAndFree([&] { return describeSavedData(*info, description); },
                           [&] { return freeInfo_(data.handle, &info); }))
    return e;
  // The position in the description serves as the library's field number, which holds because
  // describeSavedData keeps the order and skips no field. An error here leaves the fields filled
  // in, with the later flags still false.
  for (size_t i = 0; i < description.fields.size(); ++i)
    if (auto e = askDriver(description.fields[i].isWhole, isWhole_, data.handle, uint16_t(i))) return e;
  return 0;
}

ErrorCode InfoLibDriver::GetNRecordsInSavedData(const SavedDataSet& data, uint32_t& count) {
  count = 0;
  return count_(data.name.c_str(), data.handle, &count);
}

ErrorCode InfoLibDriver::ReadSavedData(const SavedDataSet& data, uint32_t number, SavedDataRecord& record,
                                       bool& gotRecord) {
  // The library is told no buffer sizes, so `record` must have been built from the description of
  // this same set.
  return askDriver(gotRecord, read_, data.name.c_str(), data.handle, number, record.values.data(),
                   record.nulls.data());
}

ErrorCode InfoLibDriver::FetchSDPersistentMemoField(const SavedDataSet& data, const std::byte* slot,
                                                    FieldType type, std::string& contents) {
  // takeDriverText passes only the address of the memo, so both lambdas add the data handle that
  // these entries also want. The type decides whether the result is read as a text or as a blob.
  auto fetch = [&](char** memo) {
    return fetchMemo_(data.handle, slot, memo);
  };
  auto free = [&](char** memo) {
    return freeMemo_(data.handle, memo);
  };
  return takeDriverText(contents, fetch, free, type);
}

}  // namespace vr
