// The entry points of a format library. Exactly one file of each library includes this: the one that defines
// formatLibrary(). export_api.h says what each entry is for, and what the parameters without a name are.
#pragma once
#include "plugins/export/common/format_library.h"
#include "plugins/export/common/thread_safe.h"

#define VR_EXPORT_ENTRY(name)                                                \
  extern "C" __attribute__((visibility("default"))) vr::komEntry::name name; \
  extern "C"

// All state lies in the handles, and the text of a failure without one belongs to its thread.

VR_EXPORT_ENTRY(KOMInitialize) int32_t KOMInitialize(uint32_t) {
  return vr::kExportDone;
}
VR_EXPORT_ENTRY(KOMTerminate) void KOMTerminate() {}
VR_EXPORT_ENTRY(KOMGetVersion) uint16_t KOMGetVersion() {
  return vr::kExportVersion800;
}
VR_EXPORT_ENTRY(KOMGetExportFormats) const vr::ExportFormatList* KOMGetExportFormats() {
  return &vr::formatLibrary().list();
}
VR_EXPORT_ENTRY(KOMInitExportFormat)
int32_t KOMInitExportFormat(void* parent, const vr::ExportReportInfo* report, uint32_t formatId,
                            const void* options, vr::ExportHandle* handle, const vr::ExportFileList** files) {
  return vr::FormatEntries::init(vr::formatLibrary(), parent, report, formatId, options, handle, files);
}
VR_EXPORT_ENTRY(KOMTermExportFormat)
int32_t KOMTermExportFormat(vr::ExportHandle handle, uint32_t abandoned) {
  return vr::FormatEntries::term(handle, abandoned);
}
VR_EXPORT_ENTRY(KOMEncodeFormatOptions)
int32_t KOMEncodeFormatOptions(vr::ExportHandle handle, void** options, uint32_t* length) {
  return vr::FormatEntries::encodeOptions(handle, options, length);
}
VR_EXPORT_ENTRY(KOMDecodeFormatOptions)
int32_t KOMDecodeFormatOptions(vr::ExportHandle handle, void* options) {
  return vr::FormatEntries::decodeOptions(handle, options);
}
// Encoded options belong to the handle, and the engine copies them. So there is nothing to free.
VR_EXPORT_ENTRY(KOMFreeFormatOptions) int32_t KOMFreeFormatOptions(uint32_t, void*) {
  return vr::kExportDone;
}
// 1: the engine keeps a copy of its own, and gives no block back.
VR_EXPORT_ENTRY(KOMCallerFreesEncodedOptions) uint16_t KOMCallerFreesEncodedOptions() {
  return 1;
}
VR_EXPORT_ENTRY(KOMStartJob) int32_t KOMStartJob(vr::ExportHandle handle, const vr::ExportJobInfo* job) {
  return vr::FormatEntries::start(handle, job);
}
VR_EXPORT_ENTRY(KOMEndJob) int32_t KOMEndJob(vr::ExportHandle handle) {
  return vr::FormatEntries::end(handle);
}
// For an engine that does not know KOMProcessRecordEx.
VR_EXPORT_ENTRY(KOMProcessRecord)
int32_t KOMProcessRecord(vr::ExportHandle handle, uint16_t, int32_t isLast) {
  return vr::FormatEntries::currentRecord(handle, isLast);
}
VR_EXPORT_ENTRY(KOMProcessRecordEx)
int32_t KOMProcessRecordEx(vr::ExportHandle handle, const vr::ExportRecordInfo* info) {
  return vr::FormatEntries::record(handle, *info);
}
VR_EXPORT_ENTRY(KOMGetPageN) uint32_t KOMGetPageN(vr::ExportHandle handle) {
  return vr::FormatEntries::shownPageNumber(handle);
}
VR_EXPORT_ENTRY(KOMPageNeeded)
int32_t KOMPageNeeded(vr::ExportHandle handle, uint32_t page, int32_t* needed) {
  return vr::FormatEntries::needsPage(handle, page, needed);
}
VR_EXPORT_ENTRY(KOMGetNPageRanges) uint16_t KOMGetNPageRanges(vr::ExportHandle handle) {
  return vr::FormatEntries::rangeCount(handle);
}
VR_EXPORT_ENTRY(KOMGetNthPageRange)
int32_t KOMGetNthPageRange(vr::ExportHandle handle, uint16_t index, uint32_t* first, uint32_t* last) {
  return vr::FormatEntries::range(handle, index, first, last);
}
VR_EXPORT_ENTRY(KOMProcessMemPage)
int32_t KOMProcessMemPage(vr::ExportHandle handle, uint32_t page, int16_t isLast, const void* bytes,
                          uint32_t length) {
  return vr::FormatEntries::page(handle, page, isLast != 0, {static_cast<const char*>(bytes), length});
}
VR_EXPORT_ENTRY(KOMGetErrorText) const char* KOMGetErrorText(vr::ExportHandle handle) {
  return vr::FormatEntries::errorText(handle);
}
