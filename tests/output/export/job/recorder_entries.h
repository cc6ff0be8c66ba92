// The entries that both recorders have.
#include "output/export/job/recorder.h"

using namespace vr;

// The one recorder of the library that includes these entries. A test reaches it through
// GetRecorder, sets the answers that the entries give and reads the log that they keep.
static ExportRecorder recorder;

extern "C" {
ExportRecorder* GetRecorder() {
  return &recorder;
}

int32_t KOMInitialize(uint32_t) {
  return 0;
}
void KOMTerminate() {}
uint16_t KOMGetVersion() {
  return recorder.version;
}
const ExportFormatList* KOMGetExportFormats() {
  return nullptr;
}
int32_t KOMInitExportFormat(void*, const ExportReportInfo* report, uint32_t, const void* options,
                            ExportHandle* handle, const ExportFileList** files) {
  // Both are static because the caller gets pointers to them through files and uses them after the
  // return. The clear keeps a second start of the same library from listing its files twice.
  static std::vector<const ExportFileInfo*> infos;
  static ExportFileList list;
  infos.clear();
  for (const ExportFileInfo& file : recorder.files) infos.push_back(&file);
  list.count = uint32_t(infos.size());
  list.files = infos.data();
  recorder.note(options ? "init:" + std::string(static_cast<const char*>(options)) : "init");
  recorder.report = report;
  *handle = &recorder;
  *files = &list;
  return recorder.initAnswer;
}
int32_t KOMTermExportFormat(ExportHandle, uint32_t abandoned) {
  recorder.note(abandoned ? "abandoned" : "done");
  return 0;
}
int32_t KOMEncodeFormatOptions(ExportHandle, void** options, uint32_t* length) {
  // The length includes the closing zero, so it is 8 for these seven letters.
  static char encoded[] = "encoded";
  *options = encoded;
  *length = sizeof encoded;
  return 0;
}
int32_t KOMDecodeFormatOptions(ExportHandle, void* options) {
  static_cast<char*>(options)[0] = 'E';
  return 0;
}
int32_t KOMFreeFormatOptions(uint32_t, void*) {
  return 0;
}
int32_t KOMStartJob(ExportHandle handle, const ExportJobInfo* job) {
  // The handle decides where the job goes: KOMInitExportFormat gave out &recorder, and any other
  // handle means the job of a subreport.
  recorder.note("start");
  (handle == &recorder ? recorder.job : recorder.subreportJob) = *job;
  return recorder.startAnswer;
}
int32_t KOMEndJob(ExportHandle) {
  recorder.note("end");
  return recorder.endAnswer;
}
uint32_t KOMGetPageN(ExportHandle) {
  return 7;
}
const char* KOMGetErrorText(ExportHandle handle) {
  return handle ? "The recorder fails." : "The recorder refuses.";
}
}
