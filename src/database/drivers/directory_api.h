// The entries of a directory driver, whose name begins with "XQIR". Versions up to 1.3 are known.
//
// A directory is a source that holds several data files. The engine walks its entries, opens their files
// through file drivers, and asks how they link. Field records are FieldRecordLayout1 in version 1.3, and
// FieldRecordLayout2 before.
#pragma once
#include "database/drivers/driver_api.h"

namespace vr {

// The engine owns the block, the driver its texts. Each text may be null.
struct DirEntryFileInfo {
  const char* path = nullptr;  // The data file.
  uint16_t driverCount = 0;
  const char* const* driverNames = nullptr;  // The drivers that may read it, in the order in which to try.
  const char* tableName = nullptr;
  const char* directoryPath = nullptr;  // What those drivers need to reach the file.
  const char* connectText = nullptr;
  // Members that drivers have from version 1.2 on.
  DriverFlag hasLogOn = 0;
  const char *server = nullptr, *database = nullptr, *user = nullptr, *password = nullptr;
};

// The tables among which links are sought, and that of the current entry.
struct FileLinksRequest {
  uint16_t tableCount = 0;
  const DataFileInfo* const* tables = nullptr;  // An element may be null.
  const char* const* paths = nullptr;
  const DataFileInfo* table = nullptr;  // May be null.
  const char* path = nullptr;
  const IndexInfo* indexes = nullptr;  // May be null.
};

// Leads from fields of one file to an index of another. The files are named as in the request.
struct DirFileLink {
  const char *fromFile = nullptr, *toFile = nullptr;
  uint16_t fromFieldCount = 0;
  const char* const* fromFields = nullptr;
  uint16_t toIndex = 0;
  DriverFlag partialMatch = 0;
};

struct DirFileLinks {
  uint16_t linkCount = 0;
  const DirFileLink* links = nullptr;
};

namespace directory_entry {

using PhysDirVersionNumber = DriverVersionEntry;
using InitPhysicalDirectory = DriverCode(DriverMessage);
using TermPhysicalDirectory = DriverCode(DriverMessage);
using FetchDirectoryName = DriverCode(char** name, DriverMessage);
using FreeDirectoryName = DriverCode(char** name, DriverMessage);

using CanFetchFileLinksInfo = DriverCode(DriverFlag* answer, DriverMessage);
// The type is 0 for parallel look-ups, 1 for their product, 2 for a series.
using DefaultFileLinkLookupType = DriverCode(uint16_t* lookupType, DriverFlag* userMayChange, DriverMessage);

// A driver of any version exports at least one of the three; the first that it has is used. On entry
// `directory` holds bits of open_option; the driver replaces them by its handle. A path that is no directory
// of its kind is no failure: `recognized` stays 0. The password and the user may be null.
using OpenDirectoryIfRecognizedEx = DriverCode(const char* path, DriverFlag* recognized,
                                               DriverHandle* directory, const char* password,
                                               uint16_t callerValue, const char* user, DriverMessage);
using OpenDirectoryIfRecognizedVer8 = DriverCode(const char* path, DriverFlag* recognized,
                                                 DriverHandle* directory, const char* password,
                                                 uint16_t callerValue, DriverMessage);
using OpenDirectoryIfRecognized = DriverCode(const char* path, DriverFlag* recognized,
                                             DriverHandle* directory, const char* password, DriverMessage);
using CloseDirectory = DriverCode(DriverHandle directory, DriverMessage);

using FirstDirectoryEntry = DriverCode(DriverHandle directory, DriverFlag* found, DriverMessage);
using NextDirectoryEntry = DriverCode(DriverHandle directory, DriverFlag* found, DriverMessage);
using SeekDirectoryEntry = DriverCode(DriverHandle directory, const char* name, DriverFlag* found,
                                      DriverMessage);

// The following calls are about the current entry.
using FetchDirectoryEntryFileInfo = DriverCode(DriverHandle directory, DirEntryFileInfo*, DriverMessage);
using FreeDirectoryEntryFileInfo = DriverCode(DirEntryFileInfo*, DriverMessage);
using FetchDirectoryEntryFileLinks = DriverCode(DriverHandle directory, const FileLinksRequest*,
                                                DirFileLinks**, DriverMessage);
using FreeDirectoryEntryFileLinks = DriverCode(DirFileLinks**, DriverMessage);

}  // namespace directory_entry
}  // namespace vr
