// The entries of an info library, the companion of an SQL driver: "X2LODBC.DLL" belongs to "XQSODBC.DLL".
// Versions up to 1.1 are known, and all entries but the version are required.
//
// It runs the query of a query document and keeps the rows as saved data: an xBase table whose base name the
// engine chooses. The engine pulls the rows into that table one at a time, and reads them from there.
#pragma once
#include "database/drivers/driver_api.h"

namespace vr {

struct SQLConnectInfo;  // The SQL driver fills it for a session.
struct DictQueryBlock;  // The query document builds it, and only the library reads it.

struct SavedDataFieldRecord {
  const char* name = nullptr;
  uint16_t type = uint16_t(FieldType::String);
  uint16_t length = 0;
  uint16_t offset = 0;  // Where its value lies in a record.
};

// The first field is the library's own, and no column of the query.
struct SavedDataInfo {
  const SavedDataFieldRecord* const* fields = nullptr;
  uint16_t fieldCount = 0;
  uint16_t recordLength = 0;
};

namespace info_lib_entry {

using InfoLibVersionNumber = DriverVersionEntry;
// The engine calls neither this entry nor HasSavedData and InvalidSavedData. Libraries must have them all the
// same.
using CanReadDetailAndTotal = DriverCode(DriverFlag* detail, DriverFlag* total, DriverMessage);
using InitInfoLib = DriverCode(DriverMessage);
using TermInfoLib = DriverCode(DriverMessage);

using QueryExecuteSQL = DriverCode(const SQLConnectInfo*, DriverHandle* query, const char* text,
                                   DriverMessage);
using BuildSQLQuery = DriverCode(const SQLConnectInfo*, const DictQueryBlock*, char** text, DriverMessage);
using FreeSQLQuery = DriverCode(char** text, DriverMessage);
using BuildAndExecuteSQLQuery = DriverCode(const SQLConnectInfo*, const DictQueryBlock*, DriverHandle* query,
                                           DriverMessage);
// Appends the query's next row to the saved data; `added` stays 0 when there is none.
using ReadNextDynaSetRecord = DriverCode(DriverHandle query, DriverHandle data, DriverFlag* added,
                                         DriverMessage);
using CloseSQLQuery = DriverCode(DriverHandle* query, DriverMessage);

using CreateSavedData = DriverCode(DriverHandle query, const char* name, DriverHandle* data, DriverMessage);
using OpenSavedData = DriverCode(const char* name, DriverHandle* data, DriverMessage);
using CloseSavedData = DriverCode(const char* name, DriverHandle* data, DriverMessage);
using HasSavedData = DriverCode(const char* name, DriverHandle data, DriverFlag* answer, DriverMessage);
using InvalidSavedData = DriverCode(const char* name, DriverHandle data,
                                    DriverMessage);  // Marks it as stale.
// Empties the saved data for a new run of the query.
using RefreshSavedData = DriverCode(DriverHandle query, const char* name, DriverHandle data, DriverMessage);

using FetchSavedDataInfo = DriverCode(const char* name, DriverHandle data, SavedDataInfo**, DriverMessage);
using FreeSavedDataInfo = DriverCode(DriverHandle data, SavedDataInfo**, DriverMessage);
using GetNRecordsInSavedData = DriverCode(const char* name, DriverHandle data, uint32_t* count,
                                          DriverMessage);
// Records count from 1. Each field has a flag in `nulls`; non-zero means null.
using ReadSavedData = DriverCode(const char* name, DriverHandle data, uint32_t number, std::byte* record,
                                 DriverFlag* nulls, DriverFlag* gotRecord, DriverMessage);
// Hands out a text, or for a blob a DriverBlob.
using FetchSDPersistentMemoField = DriverCode(DriverHandle data, const std::byte* slot, char** memo,
                                              DriverMessage);
using FreeSDPersistentMemoField = DriverCode(DriverHandle data, char** memo, DriverMessage);

// Between the two the library keeps no file of the saved data open, so that the engine can copy them.
using DisconnectDataSource = DriverCode(DriverHandle data, DriverMessage);
using ReconnectDataSource = DriverCode(DriverHandle data, DriverMessage);

}  // namespace info_lib_entry
}  // namespace vr
