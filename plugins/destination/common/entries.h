// The entry points of a destination library. Exactly one file of each library includes this, after it has
// defined destinationLibrary(). export_api.h says what the parameters without a name are.
#pragma once
#include "plugins/destination/common/destination_library.h"

#define VR_DESTINATION_ENTRY(name)                                           \
  extern "C" __attribute__((visibility("default"))) vr::kotEntry::name name; \
  extern "C"

// All state lies in the handles, and the text of a failure without one belongs to its thread. So any thread
// may call the library, which these three say (framework/app/library.h).
extern "C" int IsThreadSafe() {
  return 1;
}
extern "C" int InitPerThread() {
  return 1;
}
extern "C" void UninitPerThread() {}

VR_DESTINATION_ENTRY(KOTInitialize) int32_t KOTInitialize(uint32_t) {
  return vr::kExportDone;
}
VR_DESTINATION_ENTRY(KOTTerminate) void KOTTerminate() {}
// The newest version of destinations that the engine knows. Formats have a newer one.
VR_DESTINATION_ENTRY(KOTGetVersion) uint16_t KOTGetVersion() {
  return vr::kExportVersion500;
}
VR_DESTINATION_ENTRY(KOTGetExportDestinations)
const vr::ExportDestinationList* KOTGetExportDestinations() {
  return vr::DestinationEntries::list(vr::destinationLibrary());
}
VR_DESTINATION_ENTRY(KOTInitExportDestination)
int32_t KOTInitExportDestination(void* parent, uint32_t destinationId, const void* options,
                                 const vr::ExportFormatOutput* output, vr::ExportHandle* handle,
                                 const vr::ExportDestinationIO** io) {
  return vr::DestinationEntries::init(vr::destinationLibrary(), parent, destinationId, options, output,
                                      handle, io);
}
VR_DESTINATION_ENTRY(KOTTermExportDestination)
int32_t KOTTermExportDestination(vr::ExportHandle handle, uint32_t) {
  return vr::DestinationEntries::term(handle);
}
VR_DESTINATION_ENTRY(KOTEncodeDestinationOptions)
int32_t KOTEncodeDestinationOptions(vr::ExportHandle handle, void** options, uint32_t* length) {
  return vr::DestinationEntries::encodeOptions(handle, options, length);
}
VR_DESTINATION_ENTRY(KOTDecodeDestinationOptions)
int32_t KOTDecodeDestinationOptions(vr::ExportHandle, void* options) {
  return vr::DestinationEntries::decodeOptions(vr::destinationLibrary(), options);
}
// Encoded options belong to the handle, and the engine copies them. So there is nothing to free.
VR_DESTINATION_ENTRY(KOTFreeDestinationOptions) int32_t KOTFreeDestinationOptions(uint32_t, void*) {
  return vr::kExportDone;
}
VR_DESTINATION_ENTRY(KOTExportToDestination)
int32_t KOTExportToDestination(vr::ExportHandle handle, const vr::ExportOutputFiles* files) {
  return vr::DestinationEntries::deliver(vr::destinationLibrary(), handle, files);
}
VR_DESTINATION_ENTRY(KOTGetErrorText) const char* KOTGetErrorText(vr::ExportHandle handle) {
  return vr::DestinationEntries::errorText(handle);
}
