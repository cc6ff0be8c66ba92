// What the xBase driver says about itself. Reports name it "XQBXBSE.DLL" (see driver_dll.h). It keeps nothing
// outside its open files, so any thread may enter it, and there is nothing to start or to end.
#include "database/drivers/file_api.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/export/common/thread_safe.h"  // defines entries of the library

using namespace vr;

namespace {

// The layout constant in files.cpp belongs to this version, so the two have to change together.
constexpr uint16_t kMajorVersion = 1, kMinorVersion = 52;

// Such an answer cannot fail, so the code is Ok whether the answer is yes or no.
DriverCode say(DriverFlag* answer, bool yes) {
  *answer = yes;
  return DriverCode::Ok;
}

// Shared by the questions about record and file locks, so that both are denied alike.
DriverCode sayNoLocking(DriverFlag* possible, DriverFlag* preferred) {
  *possible = 0;
  *preferred = 0;
  return DriverCode::Ok;
}

}  // namespace

// The two halves are separate numbers, read together as 1.52.
VR_DRIVER_ENTRY(file_entry, PhysDbVersionNumber)(uint16_t* major, uint16_t* minor, DriverMessage) {
  *major = kMajorVersion;
  *minor = kMinorVersion;
  return DriverCode::Ok;
}

// Succeeds without doing anything, as do the three entries after it, so a caller may go through
// its usual start and end.
VR_DRIVER_ENTRY(file_entry, InitPhysicalDatabase)(DriverMessage) {
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(file_entry, TermPhysicalDatabase)(DriverMessage) {
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(file_entry, OpenSession)(DriverMessage) {
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(file_entry, TermSession)(DriverMessage) {
  return DriverCode::Ok;
}

// The name is a new text that the caller owns until FreeDatabaseName. Making it can fail, so it
// runs within answer, unlike the fixed answers below.
VR_DRIVER_ENTRY(file_entry, FetchDatabaseName)(char** name, DriverMessage message) {
  return cells::answer(message, [&] { *name = newDriverText(resourceText(textId::xbaseName)); });
}

VR_DRIVER_ENTRY(file_entry, FreeDatabaseName)(char** name, DriverMessage) {
  freeDriverText(name);
  return DriverCode::Ok;
}

// ---- What it can do

VR_DRIVER_ENTRY(file_entry, CanRecognizeDataFile)(DriverFlag* answer, DriverMessage) {
  // Kept by OpenDataFileIfRecognizedVer113, which reports a foreign file without an error.
  return say(answer, true);
}

VR_DRIVER_ENTRY(file_entry, CanFetchDataFileInfo)(DriverFlag* answer, DriverMessage) {
  // Kept by FetchDataFileInfo.
  return say(answer, true);
}

VR_DRIVER_ENTRY(file_entry, CanBuildIndex)(DriverFlag* answer, DriverMessage) {
  // Index files are read here, but not made for a report.
  return say(answer, false);
}

VR_DRIVER_ENTRY(file_entry, CanFetchNRecurringRecords)(DriverFlag* answer, DriverMessage) {
  // Kept by NRecurringRecordsToRead, which counts the live rows only.
  return say(answer, true);
}

VR_DRIVER_ENTRY(file_entry, CanReadSortedOrder)(DriverFlag* answer, DriverMessage) {
  // The order comes from the indexes that the caller passes when reading begins.
  return say(answer, true);
}

VR_DRIVER_ENTRY(file_entry, CanReadRangeOfValues)(DriverFlag* answer, DriverMessage) {
  // Whether every range of one read is applied is told separately, by the limitsRanges flag of
  // InitDataFileForReadingVer17.
  return say(answer, true);
}

// The driver cannot know which .ndx and .ntx files belong to a table; the user attaches those.
VR_DRIVER_ENTRY(file_entry, CanFetchDataFileIndexInfo)(IndexInfoSupport* answer, DriverMessage) {
  *answer = IndexInfoSupport::SomeKnown;
  return DriverCode::Ok;
}

// ---- It knows no SQL, takes no locks and has no server.

VR_DRIVER_ENTRY(file_entry, SQLCompatible)
(DriverFlag* isSQL, DriverFlag* canBuildQuery, DriverFlag* canExecuteQuery, DriverMessage) {
  *isSQL = 0;
  *canBuildQuery = 0;
  *canExecuteQuery = 0;
  return DriverCode::Ok;
}

// Refuses, in keeping with the three zeros of SQLCompatible.
VR_DRIVER_ENTRY(file_entry, BuildAndExecSQLQuery)
(const DriverHandle*, const DataFileInfo* const*, const IndexInfo* const*, const LookupOptions* const*,
 const OldRangeBounds* const*, uint16_t, const SQLLink* const*, uint16_t, DriverFlag, DriverMessage) {
  return DriverCode::NotSupported;
}

VR_DRIVER_ENTRY(file_entry, CanUseRecordLocking)(DriverFlag* possible, DriverFlag* preferred, DriverMessage) {
  return sayNoLocking(possible, preferred);
}

VR_DRIVER_ENTRY(file_entry, CanUseFileLocking)(DriverFlag* possible, DriverFlag* preferred, DriverMessage) {
  return sayNoLocking(possible, preferred);
}

// CanUseRecordLocking has already said no, so a caller that asks all the same gets a refusal
// instead of a lock that does not exist.
VR_DRIVER_ENTRY(file_entry, UseRecordLocking)(DriverHandle, DriverMessage) {
  return DriverCode::NotSupported;
}

VR_DRIVER_ENTRY(file_entry, UseFileLocking)(DriverHandle, DriverMessage) {
  return DriverCode::NotSupported;
}

// Logging on succeeds with the server handle 0, so a caller that does so for every driver can go
// on.
VR_DRIVER_ENTRY(file_entry, LogOnServer)(const LogOnInfo*, DriverHandle* server, const char*, DriverMessage) {
  *server = 0;
  return DriverCode::Ok;
}

// LogOnServer gives out no real handle, so there is nothing to release.
VR_DRIVER_ENTRY(file_entry, LogOffServer)(DriverHandle*, DriverMessage) {
  return DriverCode::Ok;
}

// The record is left as the caller has filled it.
VR_DRIVER_ENTRY(file_entry, ParseLogOnInfo)(const char*, uint16_t, LogOnInfo*, DriverMessage) {
  return DriverCode::Ok;
}

// Nothing is written to the buffer, so its content is the caller's own even though the answer is
// Ok.
VR_DRIVER_ENTRY(file_entry, RebuildConnectBuf)(const LogOnInfo*, char*, uint16_t, DriverMessage) {
  return DriverCode::Ok;
}
