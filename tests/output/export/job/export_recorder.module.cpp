// A format library with all entries.
#include "output/export/job/recorder_entries.h"

extern "C" {
// Fails, so an export succeeds only if the engine prefers the entry with full record information.
int32_t KOMProcessRecord(ExportHandle, uint16_t, int32_t) {
  return kExportFailed;
}
int32_t KOMProcessRecordEx(ExportHandle handle, const ExportRecordInfo* info) {
  // The recorder itself is the handle of the main report; any other handle counts as a subreport.
  // Without a callback the record succeeds.
  auto& onRecord = handle == &recorder ? recorder.onRecord : recorder.onSubreportRecord;
  return onRecord ? onRecord(*info) : 0;
}
// Without a callback each page is needed.
int32_t KOMPageNeeded(ExportHandle, uint32_t page, int32_t* needed) {
  *needed = !recorder.isPageNeeded || recorder.isPageNeeded(page);
  return 0;
}
uint16_t KOMGetNPageRanges(ExportHandle) {
  return uint16_t(recorder.ranges.size());
}
int32_t KOMGetNthPageRange(ExportHandle, uint16_t index, uint32_t* first, uint32_t* last) {
  // The index is not checked, so it must stay below the count given above.
  std::tie(*first, *last) = recorder.ranges[index];
  return 0;
}
int32_t KOMProcessPage(ExportHandle, uint32_t, int16_t, const char*) {
  return kExportFailed;
}
int32_t KOMProcessMemPage(ExportHandle, uint32_t page, int16_t last, const void* bytes, uint32_t length) {
  return recorder.onPage(page, last, {static_cast<const char*>(bytes), length});
}
uint16_t KOMCallerFreesEncodedOptions() {
  return 1;
}
}
