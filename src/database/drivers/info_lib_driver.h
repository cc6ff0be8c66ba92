// The library that runs the queries of query documents and keeps their rows. info_lib_api.h says what the
// entries do.
#pragma once
#include "database/drivers/driver_dll.h"
#include "database/drivers/info_lib_api.h"
#include "database/drivers/kept_types_api.h"
#include "database/drivers/whole_numbers_api.h"

namespace vr {

// The info library of an SQL driver: "XQSODBC.DLL" gives "X2LODBC.DLL".
std::string DBInfoLibraryName(std::string_view sqlDriverName);

// A set of saved data. The caller names it; creating or opening it fills in the handle.
struct SavedDataSet {
  std::string name;  // The name of its table file, without folder and extension.
  DriverHandle handle = 0;
};

struct SavedDataField {
  std::string name;
  FieldType type = FieldType::String;
  uint16_t length = 0, offset = 0;
  bool isWhole = false;  // The field holds nothing but whole numbers.
};

// The first field is the library's own, and no column of the query.
struct SavedDataDescription {
  std::vector<SavedDataField> fields;
  uint16_t recordLength = 0;
};

// Room for one record of such a set, and a null flag for each of its fields. A spare zero behind the values
// ends a text that fills its field. With a spare flag too, neither array is ever empty.
struct SavedDataRecord {
  explicit SavedDataRecord(const SavedDataDescription& description)
      : values(description.recordLength + 1), nulls(description.fields.size() + 1) {}
  std::vector<std::byte> values;
  std::vector<DriverFlag> nulls;
};

// Loading a library that is too new answers error::driverVersionTooNew, and shows no message.
class InfoLibDriver : public DriverDLL {
 public:
  explicit InfoLibDriver(std::string_view name);

  ErrorCode Start() override { return InitInfoLib(); }
  ErrorCode End() override { return TermInfoLib(); }
  ErrorCode InitInfoLib() { return init_(); }
  ErrorCode TermInfoLib() { return term_(); }
  ErrorCode CanReadDetailAndTotal(bool& detail, bool& total);

  ErrorCode QueryExecuteSQL(const SQLConnectInfo&, const std::string& text, DriverHandle& query);
  ErrorCode BuildSQLQuery(const SQLConnectInfo&, const DictQueryBlock&, std::string& text);  // Runs nothing.
  ErrorCode BuildAndExecuteSQLQuery(const SQLConnectInfo&, const DictQueryBlock&, DriverHandle& query);
  // The saved data that are made of the query's rows get these types and lengths, where a name is the same.
  // `differ` tells whether some values may not fit them. With `mayChange` they take what the values need.
  ErrorCode KeepFieldTypes(DriverHandle query, const std::vector<SavedDataField>&, bool mayChange,
                           bool& differ);
  ErrorCode ReadNextDynaSetRecord(DriverHandle query, const SavedDataSet&, bool& added);
  ErrorCode CloseSQLQuery(DriverHandle& query);  // The handle is 0 afterwards.

  ErrorCode CreateSavedData(DriverHandle query, SavedDataSet&);
  ErrorCode OpenSavedData(SavedDataSet&);
  ErrorCode CloseSavedData(SavedDataSet&);  // The handle is 0 afterwards.
  ErrorCode HasSavedData(const SavedDataSet&, bool& answer);
  ErrorCode InvalidSavedData(const SavedDataSet&);
  ErrorCode RefreshSavedData(DriverHandle query, const SavedDataSet&);

  // A missing description, or a field that lies outside the record, is error::fileIntegrityError.
  ErrorCode FetchSavedDataInfo(const SavedDataSet&, SavedDataDescription&);
  ErrorCode GetNRecordsInSavedData(const SavedDataSet&, uint32_t& count);
  ErrorCode ReadSavedData(const SavedDataSet&, uint32_t number, SavedDataRecord&, bool& gotRecord);
  // Says what is wrong with a field that has the flag info_lib_entry::kMisfit.
  ErrorCode RefuseMisfit(const SavedDataSet& data, uint16_t field) { return refuse_(data.handle, field); }
  // The text, or for a blob the bytes, that a slot of the record refers to.
  ErrorCode FetchSDPersistentMemoField(const SavedDataSet&, const std::byte* slot, FieldType,
                                       std::string& contents);

  ErrorCode DisconnectDataSource(const SavedDataSet& data) { return disconnect_(data.handle); }
  ErrorCode ReconnectDataSource(const SavedDataSet& data) { return reconnect_(data.handle); }

 private:
  ErrorCode RefuseVersion() override;

  VR_BIND(info_lib_entry, CanReadDetailAndTotal, canReadDetailAndTotal_);
  VR_BIND(info_lib_entry, InitInfoLib, init_, {.startsOrEnds = true});
  VR_BIND(info_lib_entry, TermInfoLib, term_, {.startsOrEnds = true});
  VR_BIND(info_lib_entry, QueryExecuteSQL, executeText_);
  VR_BIND(info_lib_entry, BuildSQLQuery, buildText_);
  VR_BIND(info_lib_entry, FreeSQLQuery, freeText_);
  VR_BIND(info_lib_entry, BuildAndExecuteSQLQuery, execute_);
  VR_BIND(info_lib_entry, KeepFieldTypes, keepTypes_, {.need = Optional, .absent = 0});
  VR_BIND(info_lib_entry, RefuseMisfit, refuse_, {.need = Optional, .absent = 0});
  VR_BIND(info_lib_entry, ReadNextDynaSetRecord, pull_);
  VR_BIND(info_lib_entry, CloseSQLQuery, closeQuery_);
  VR_BIND(info_lib_entry, CreateSavedData, create_);
  VR_BIND(info_lib_entry, OpenSavedData, open_);
  VR_BIND(info_lib_entry, CloseSavedData, close_);
  VR_BIND(info_lib_entry, HasSavedData, hasData_);
  VR_BIND(info_lib_entry, InvalidSavedData, invalidate_);
  VR_BIND(info_lib_entry, RefreshSavedData, refresh_);
  VR_BIND(info_lib_entry, FetchSavedDataInfo, fetchInfo_);
  VR_BIND(info_lib_entry, FreeSavedDataInfo, freeInfo_);
  VR_BIND(info_lib_entry, IsFieldOfWholeNumbers, isWhole_, {.need = Optional, .absent = 0});
  VR_BIND(info_lib_entry, GetNRecordsInSavedData, count_);
  VR_BIND(info_lib_entry, ReadSavedData, read_);
  VR_BIND(info_lib_entry, FetchSDPersistentMemoField, fetchMemo_);
  VR_BIND(info_lib_entry, FreeSDPersistentMemoField, freeMemo_);
  VR_BIND(info_lib_entry, DisconnectDataSource, disconnect_);
  VR_BIND(info_lib_entry, ReconnectDataSource, reconnect_);
};

}  // namespace vr
