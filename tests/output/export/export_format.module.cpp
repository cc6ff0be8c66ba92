// A format whose options are those of a text with pages. It lacks the entries that have to do with pages.
#include "output/export/puppets.h"

using namespace vr;

namespace {

// Shared by the test and the entries: the test sets what to answer and reads the log of calls.
ExportPuppet puppet;
// One set of options serves the whole library, so an initialisation replaces those of the one
// before.
ExportPaginatedTextOptions options;
ExportJobInfo job;
int records = 0;

}  // namespace

extern "C" {
ExportPuppet* GetPuppet() {
  return &puppet;
}

int32_t KOMInitialize(uint32_t engineVersion) {
  // The version has its two parts in the upper and lower 16 bits: 0x000A0005 is noted as
  // "begin10.5".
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
  // Rebuilt at each call from what the test has set; the pointers lead into the puppet's vector.
  formats.clear();
  for (const ExportFormatInfo& info : puppet.formats) formats.push_back(&info);
  list.count = uint32_t(formats.size());
  list.formats = formats.data();
  return &list;
}
int32_t KOMInitExportFormat(void*, const ExportReportInfo*, uint32_t, const void* given, ExportHandle* handle,
                            const ExportFileList** files) {
  // The list is static because the caller keeps a pointer to it after this entry returns.
  static const ExportFileInfo file{.extension = "txt"};
  static const ExportFileInfo* const all[] = {&file};
  static const ExportFileList list{.count = 1, .files = all};
  // "ask" in the log means that the user would have seen a dialog. An answer other than zero ends
  // the call before the options, the handle or the files are set.
  if (!given) {
    puppet.note("ask");
    if (puppet.answer) return puppet.answer;
  }
  options.linesPerPage =
      given ? static_cast<const ExportPaginatedTextOptions*>(given)->linesPerPage : puppet.linesPerPage;
  *handle = &puppet;
  *files = &list;
  return 0;
}
int32_t KOMTermExportFormat(ExportHandle, uint32_t abandoned) {
  if (abandoned) puppet.note("abandoned");
  return 0;
}
int32_t KOMEncodeFormatOptions(ExportHandle, void** encoded, uint32_t* length) {
  *encoded = &options;
  *length = sizeof options;
  return 0;
}
int32_t KOMDecodeFormatOptions(ExportHandle, void*) {
  return 0;  // There are no texts.
}
int32_t KOMFreeFormatOptions(uint32_t formatId, void*) {
  // The options are static, so nothing is released; the log just shows that the caller asked for
  // it.
  puppet.note("free" + std::to_string(formatId));
  return 0;
}
int32_t KOMStartJob(ExportHandle, const ExportJobInfo* info) {
  // The job is copied, because KOMEndJob still needs its WriteOutput and context after this call.
  job = *info;
  records = 0;
  return 0;
}
int32_t KOMEndJob(ExportHandle) {
  // The whole output is one line, such as "60 lines, 3 records", which tells a test both which
  // options arrived and how many records were passed.
  const std::string text =
      std::to_string(options.linesPerPage) + " lines, " + std::to_string(records) + " records";
  uint32_t written = 0;
  // The result of the write is the result of the job, so a write that fails makes the export fail.
  return job.WriteOutput(job.context, 0, text.data(), uint32_t(text.size()), &written);
}
int32_t KOMProcessRecord(ExportHandle, uint16_t, int32_t) {
  ++records;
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
