// The entries of a dictionary driver, whose name begins with "XQCT". Versions up to 1.7 are known.
//
// A dictionary is a catalogue of data files with their fields and indexes; file drivers read their records.
// Field records are FieldRecordLayout1 in version 1.7, and FieldRecordLayout2 before.
#pragma once
#include "database/drivers/driver_api.h"

namespace vr {

// Each member may be null.
struct DictFileEntry {
  const char* path = nullptr;        // The data file.
  const char* driverName = nullptr;  // The file driver that reads it.
  const DataFileInfo* table = nullptr;
  const IndexInfo* indexes = nullptr;
};

struct DictionaryInfo {
  uint16_t fileCount = 0;
  const DictFileEntry* files = nullptr;
};

namespace dictionary_entry {

using PhysDictVersionNumber = DriverVersionEntry;
using InitPhysicalDictionary = DriverCode(DriverMessage);
using TermPhysicalDictionary = DriverCode(DriverMessage);
using FetchDictionaryName = DriverCode(char** name, DriverMessage);
using FreeDictionaryName = DriverCode(char** name, DriverMessage);

using CanFetchSingleDataFileInfo = DriverCode(DriverFlag* answer, DriverMessage);
using CanFetchDataFileIndexInfo = DriverCode(DriverFlag* answer, DriverMessage);
using CanBuildIndex = DriverCode(DriverFlag* answer, DriverMessage);
using CanFetchDataFileLinksInfo = DriverCode(DriverFlag* answer, DriverMessage);

// On entry `dictionary` holds bits of open_option; the driver replaces them by its handle. A file that is no
// dictionary of its kind is no failure: `recognized` stays 0. The texts after the path may be null.
using OpenDictionaryIfRecognizedVer16 = DriverCode(const char* path, DriverFlag* recognized,
                                                   DriverHandle* dictionary, const char* location,
                                                   const char* connectText, const char* password,
                                                   DriverMessage);
using CloseDictionary = DriverCode(DriverHandle dictionary, DriverMessage);

// Optional. From now on the dictionary lists only what that user may see.
using FetchLimitedDictInfo = DriverCode(DriverHandle dictionary, const char* user, const char* password,
                                        const char* connectText, DriverMessage);
// With `namesOnly` the tables need no fields and indexes: the engine asks for each one when it needs it.
using FetchDictionaryInfo2 = DriverCode(DriverHandle dictionary, DictionaryInfo**, DriverFlag namesOnly,
                                        DriverMessage);
using FreeDictionaryInfo = DriverCode(DictionaryInfo**, DriverMessage);
using FetchDictFileInfoVer16 = DriverCode(DriverHandle dictionary, const char* tableName, DictFileEntry**,
                                          DriverFlag withoutPrompt, const char* location,
                                          const char* connectText, DriverMessage);
using FreeDictFileInfo = DriverCode(DictFileEntry**, DriverMessage);

// ---- Older versions

using OpenDictionaryIfRecognized = DriverCode(const char* path, DriverFlag* recognized,
                                              DriverHandle* dictionary, DriverMessage);
using FetchDictionaryInfo = DriverCode(DriverHandle dictionary, DictionaryInfo**, DriverMessage);
using FetchDictFileInfo = DriverCode(DriverHandle dictionary, const char* tableName, DictFileEntry**,
                                     DriverMessage);

}  // namespace dictionary_entry
}  // namespace vr
