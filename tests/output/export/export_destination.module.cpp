#include "output/export/puppets.h"

using namespace vr;

namespace {
ExportPuppet puppet;
}

extern "C" {
ExportPuppet* GetPuppet() {
  return &puppet;
}

int32_t KOTInitialize(uint32_t) {
  return puppet.initialize;
}
void KOTTerminate() {
  puppet.note("end");
}
uint16_t KOTGetVersion() {
  return puppet.version;
}
const ExportDestinationList* KOTGetExportDestinations() {
  static std::vector<const ExportDestinationInfo*> destinations;
  static ExportDestinationList list;
  destinations.clear();
  for (const ExportDestinationInfo& info : puppet.destinations) destinations.push_back(&info);
  list.count = uint32_t(destinations.size());
  list.destinations = destinations.data();
  return &list;
}
int32_t KOTInitExportDestination(void*, uint32_t, const void*, const ExportFormatOutput*, ExportHandle*,
                                 const ExportDestinationIO**) {
  return kExportFailed;
}
int32_t KOTTermExportDestination(ExportHandle, uint32_t) {
  return 0;
}
int32_t KOTEncodeDestinationOptions(ExportHandle, void**, uint32_t*) {
  return kExportFailed;
}
int32_t KOTDecodeDestinationOptions(ExportHandle, void*) {
  return kExportFailed;
}
int32_t KOTFreeDestinationOptions(uint32_t, void*) {
  return 0;
}
int32_t KOTExportToDestination(ExportHandle, const ExportOutputFiles*) {
  return kExportFailed;
}
const char* KOTGetErrorText(ExportHandle) {
  return "It cannot.";
}
}
