// The entries of a file driver, whose name begins with "XQB". Versions up to 1.52 are known.
//
// A file is opened, described (FetchDataFileInfo, FetchDataFileIndexInfo), prepared for reading, read, ended
// (TermDataFileForReading) and closed. A driver of version 1.52 exports the entries down to "Older versions".
#pragma once
#include "database/drivers/driver_api.h"

namespace vr {

struct SQLLink;

inline constexpr size_t kLogOnTextSize = 255;
struct LogOnInfo {
  char server[kLogOnTextSize] = {}, database[kLogOnTextSize] = {};
  char user[kLogOnTextSize] = {}, password[kLogOnTextSize] = {};
};

// The size of the buffer at `*openedName`, in which an open entry may leave the name of the table that it
// opened. When an index file is opened too, `*openedName` is null.
inline constexpr size_t kOpenedNameSize = 256;

namespace file_entry {

using PhysDbVersionNumber = DriverVersionEntry;
using InitPhysicalDatabase = DriverCode(DriverMessage);
using TermPhysicalDatabase = DriverCode(DriverMessage);
using OpenSession = DriverCode(DriverMessage);  // For each thread that begins to use the driver.
using TermSession = DriverCode(DriverMessage);
using FetchDatabaseName = DriverCode(char** name, DriverMessage);
using FreeDatabaseName = DriverCode(char** name, DriverMessage);

// ---- What the driver can do

using Question = DriverCode(DriverFlag* answer, DriverMessage);
using CanRecognizeDataFile = Question;
using CanFetchDataFileInfo = Question;
using CanFetchDataFileIndexInfo = DriverCode(IndexInfoSupport* answer, DriverMessage);
using CanBuildIndex = Question;
using CanFetchNRecurringRecords = Question;
using CanReadSortedOrder = Question;
using CanReadRangeOfValues = Question;
using SQLCompatible = DriverCode(DriverFlag* isSQL, DriverFlag* canBuildQuery, DriverFlag* canExecuteQuery,
                                 DriverMessage);
using CanUseRecordLocking = DriverCode(DriverFlag* possible, DriverFlag* preferred, DriverMessage);
using CanUseFileLocking = DriverCode(DriverFlag* possible, DriverFlag* preferred, DriverMessage);

// ---- Files that lie on a server

using LogOnServer = DriverCode(const LogOnInfo*, DriverHandle* server, const char* password, DriverMessage);
using LogOffServer = DriverCode(DriverHandle* server, DriverMessage);
using ParseLogOnInfo = DriverCode(const char* connectText, uint16_t length, LogOnInfo*, DriverMessage);
using RebuildConnectBuf = DriverCode(const LogOnInfo*, char* connectText, uint16_t size, DriverMessage);

// ---- Opening
//
// On entry `file` holds the bits of open_option; the driver replaces them by its handle. A file that is not
// of the driver's format is no failure: `recognized` stays 0. The four log-on texts may be null. With
// `silent` the driver shows no dialog. `byEngine` says that the engine is the caller, and is always set.

using OpenDataFileIfRecognizedVer113 = DriverCode(const char* path, DriverFlag withDefaultIndex,
                                                  DriverFlag* recognized, DriverHandle* file,
                                                  DriverFlag byEngine, char** openedName, DriverFlag silent,
                                                  const char* server, const char* database, const char* user,
                                                  const char* password, DriverMessage);
using OpenDataAndIndexFileIfRecogV113 = DriverCode(const char* path, const char* indexPath,
                                                   DriverFlag* recognized, DriverHandle* file,
                                                   char** openedName, DriverFlag silent, const char* server,
                                                   const char* database, const char* user,
                                                   const char* password, DriverMessage);
// Opens the file for the chosen index of a stored description. Either block may be null.
using OpenDataFileAndIndexChoiceVer113 = DriverCode(const char* path, const DataFileInfo*, const IndexInfo*,
                                                    DriverHandle* file, DriverFlag silent, const char* server,
                                                    const char* database, const char* user,
                                                    const char* password, DriverMessage);
using CloseDataFile = DriverCode(DriverHandle* file, DriverMessage);

// ---- Describing

// With `given`, `*info` is a description that the engine already has. The driver hands out one of its own, or
// leaves that one in place.
using FetchDataFileInfo = DriverCode(DriverHandle file, DriverFlag given, DataFileInfo** info, DriverMessage);
using FreeDataFileInfo = DriverCode(DataFileInfo** info, DriverMessage);
using FetchDataFileIndexInfo = DriverCode(DriverHandle file, const DataFileInfo*, IndexInfo**, DriverMessage);
using FreeDataFileIndexInfo = DriverCode(IndexInfo**, DriverMessage);

// ---- Reading (driver_api.h describes the record)

// Prepares to read from the first record on, in the order of the chosen index if there is one. The driver may
// leave out what lies outside the ranges, and sets `limitsRanges` if it does.
using InitDataFileForReadingVer17 = DriverCode(DriverHandle file, const DataFileInfo*, const IndexInfo*,
                                               const RangeRecord* const* ranges, uint16_t rangeCount,
                                               DriverFlag* limitsRanges, DriverMessage);
// Prepares look-ups through the chosen index.
using InitDataFileAndIndexForReadV115 = DriverCode(DriverHandle file, const DataFileInfo*, const IndexInfo*,
                                                   const LookupOptions*, DriverMessage);
// Prepares the open files of an SQL-compatible driver for being read as one query. The first five arrays have
// an element for each table; those of the last three may be null.
using BuildAndExecSQLQuery = DriverCode(const DriverHandle* files, const DataFileInfo* const* tables,
                                        const IndexInfo* const* indexes, const LookupOptions* const* lookups,
                                        const OldRangeBounds* const* ranges, uint16_t tableCount,
                                        const SQLLink* const* links, uint16_t linkCount,
                                        DriverFlag drivesRead, DriverMessage);
// May be missing. Somebody looks at the records that have been read, and may want the others much later. The
// driver keeps what other programs may overwrite until then.
using KeepForLater = DriverCode(DriverHandle file, DriverMessage);
using TermDataFileForReading = DriverCode(DriverHandle file, DriverMessage);
using NRecurringRecordsToRead = DriverCode(DriverHandle file, uint32_t* count, DriverMessage);

using ReadFlatRecordVer15 = DriverCode(DriverHandle file, std::byte* values, DriverFlag* nulls,
                                       std::byte* keys, DriverFlag* keyNulls, DriverFlag* gotRecord,
                                       DriverMessage);
// `skipped` counts the records that the driver passed over before this one.
using ReadNextRecurringRecordVer15 = DriverCode(DriverHandle file, std::byte* values, DriverFlag* nulls,
                                                std::byte* keys, DriverFlag* keyNulls, DriverFlag* gotRecord,
                                                uint32_t* skipped, DriverMessage);
// Delivers the first record that matches the key, or without `first` the next one.
using LookupMatchingRecurringRecVer15 = DriverCode(DriverHandle file, const std::byte* key,
                                                   const DriverFlag* partNulls, uint16_t partCount,
                                                   DriverFlag first, std::byte* values, DriverFlag* nulls,
                                                   std::byte* keys, DriverFlag* keyNulls,
                                                   DriverFlag* gotRecord, DriverMessage);

using FetchMemoField = DriverCode(const std::byte* slot, char** memo, DriverMessage);  // A transient memo.
using FreeMemoField = DriverCode(char** memo, DriverMessage);
using FetchPersistentMemoField = DriverCode(DriverHandle file, const std::byte* slot, char** memo,
                                            DriverMessage);
using FreePersistentMemoField = DriverCode(DriverHandle file, char** memo, DriverMessage);

using UseRecordLocking = DriverCode(DriverHandle file, DriverMessage);
using UseFileLocking = DriverCode(DriverHandle file, DriverMessage);

// ---- Older versions. `reserved` is always null.

using OpenDataFileIfRecognized2 = DriverCode(const char* path, DriverFlag withDefaultIndex,
                                             DriverFlag* recognized, DriverHandle* file, DriverMessage);
using OpenDataFileIfRecognizedVer12 = DriverCode(const char* path, DriverFlag withDefaultIndex,
                                                 DriverFlag* recognized, DriverHandle* file,
                                                 DriverFlag byEngine, DriverMessage);
using OpenDataFileIfRecognizedVer14 = DriverCode(const char* path, DriverFlag withDefaultIndex,
                                                 DriverFlag* recognized, DriverHandle* file,
                                                 DriverFlag byEngine, char** openedName, DriverMessage);
using OpenDataFileIfRecognizedVer18 = DriverCode(const char* path, DriverFlag withDefaultIndex,
                                                 DriverFlag* recognized, DriverHandle* file,
                                                 DriverFlag byEngine, const void* reserved, char** openedName,
                                                 DriverMessage);
using OpenDataFileIfRecognizedVer110 = DriverCode(const char* path, DriverFlag withDefaultIndex,
                                                  DriverFlag* recognized, DriverHandle* file,
                                                  DriverFlag byEngine, const void* reserved,
                                                  char** openedName, DriverFlag silent, DriverMessage);

using OpenDataAndIndexFileIfRecognized = DriverCode(const char* path, const char* indexPath,
                                                    DriverFlag* recognized, DriverHandle* file,
                                                    DriverMessage);
using OpenDataAndIndexFileIfRecogVer14 = DriverCode(const char* path, const char* indexPath,
                                                    DriverFlag* recognized, DriverHandle* file,
                                                    char** openedName, DriverMessage);
using OpenDataAndIndexFileIfRecogV110 = DriverCode(const char* path, const char* indexPath,
                                                   DriverFlag* recognized, DriverHandle* file,
                                                   char** openedName, DriverFlag silent, DriverMessage);

using OpenDataFileAndIndexChoice = DriverCode(const char* path, const DataFileInfo*, const IndexInfo*,
                                              DriverHandle* file, DriverMessage);
using OpenDataFileAndIndexChoiceVer18 = DriverCode(const char* path, const DataFileInfo*,
                                                   const void* reserved, const IndexInfo*, DriverHandle* file,
                                                   DriverMessage);
using OpenDataFileAndIndexChoiceVer110 = DriverCode(const char* path, const DataFileInfo*,
                                                    const void* reserved, const IndexInfo*,
                                                    DriverHandle* file, DriverFlag silent, DriverMessage);

using InitDataFileForReading = DriverCode(DriverHandle file, const DataFileInfo*, DriverMessage);
// `range` is null or an OldRangeBounds; in version 1.6 it is an OldRangeRecord. Versions 1.7 to 1.13 export
// InitDataFileForReadingVer17, but its array points to OldRangeRecords.
using InitDataFileForReadingVer11 = DriverCode(DriverHandle file, const DataFileInfo*, const IndexInfo*,
                                               const void* range, DriverFlag* limitsRanges, DriverMessage);
using InitDataFileAndIndexForReading = DriverCode(DriverHandle file, const DataFileInfo*, const IndexInfo*,
                                                  DriverMessage);
using InitDataFileAndIndexForReading2 = DriverCode(DriverHandle file, const DataFileInfo*, const IndexInfo*,
                                                   uint16_t keyLength, DriverMessage);

// Before version 1.5 no value of the record is null.
using ReadFlatRecord = DriverCode(DriverHandle file, std::byte* values, std::byte* keys, DriverFlag* keyNulls,
                                  DriverFlag* gotRecord, DriverMessage);
using ReadNextRecurringRecord = DriverCode(DriverHandle file, std::byte* values, std::byte* keys,
                                           DriverFlag* keyNulls, DriverFlag* gotRecord, uint32_t* skipped,
                                           DriverMessage);
using LookupMatchingRecurringRecord = DriverCode(DriverHandle file, const std::byte* key,
                                                 const DriverFlag* partNulls, uint16_t partCount,
                                                 DriverFlag first, std::byte* values, std::byte* keys,
                                                 DriverFlag* keyNulls, DriverFlag* gotRecord, DriverMessage);

}  // namespace file_entry
}  // namespace vr
