// A format library with the entries that it must have, and the one about its options.
#include "output/export/puppets.h"

using namespace vr;

namespace {
ExportPuppet puppet;
}

extern "C" {
ExportPuppet* GetPuppet() {
  return &puppet;
}

int32_t KOMInitialize(uint32_t engineVersion) {
  puppet.note("begin" + std::to_string(engineVersion >> 16) + "." + std::to_string(engineVersion & 0xFFFF));
  return puppet.initialize;
}
void KOMTerminate() {
  puppet.note("end");
}
uint16_t KOMGetVersion() {
  return puppet.version;
}
const ExportFormatList* KOMGetExportFormats() {
  static std::vector<const ExportFormatInfo*> formats;
  static ExportFormatList list;
  formats.clear();
  for (const ExportFormatInfo& info : puppet.formats) formats.push_back(&info);
  list.count = uint32_t(formats.size());
  list.formats = formats.data();
  return &list;
}
int32_t KOMInitExportFormat(void*, const ExportReportInfo*, uint32_t, const void*, ExportHandle*,
                            const ExportFileList**) {
  return kExportFailed;
}
int32_t KOMTermExportFormat(ExportHandle, uint32_t) {
  return 0;
}
int32_t KOMEncodeFormatOptions(ExportHandle, void**, uint32_t*) {
  return kExportFailed;
}
int32_t KOMDecodeFormatOptions(ExportHandle, void*) {
  return kExportFailed;
}
int32_t KOMFreeFormatOptions(uint32_t formatId, void*) {
  puppet.note("free" + std::to_string(formatId));
  return 0;
}
int32_t KOMStartJob(ExportHandle, const ExportJobInfo*) {
  return kExportFailed;
}
int32_t KOMEndJob(ExportHandle) {
  return 0;
}
int32_t KOMProcessRecord(ExportHandle, uint16_t, int32_t) {
  return 0;
}
uint32_t KOMGetPageN(ExportHandle) {
  return 1;
}
const char* KOMGetErrorText(ExportHandle) {
  return "It cannot.";
}
uint16_t KOMCallerFreesEncodedOptions() {
  return puppet.callerFreesOptions;
}
}
