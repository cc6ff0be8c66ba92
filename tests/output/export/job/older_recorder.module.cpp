// A format library that gets plain records, and pages in files.
#include <fstream>
#include <iterator>

#include "output/export/job/recorder_entries.h"

extern "C" {
int32_t KOMProcessRecord(ExportHandle, uint16_t groupCount, int32_t isLast) {
  // Notes the group count, with "!" at the last record: 2 groups give "2", or "2!" at the end.
  recorder.note(std::to_string(groupCount) + (isLast ? "!" : ""));
  return recorder.onRecord ? recorder.onRecord({.isLast = isLast}) : 0;
}
int32_t KOMPageNeeded(ExportHandle, uint32_t, int32_t* needed) {
  *needed = 1;
  return 0;
}
int32_t KOMProcessPage(ExportHandle, uint32_t page, int16_t last, const char* path) {
  // Reads the whole file, so that `onPage` gets the same content as from a library that takes
  // memory.
  std::ifstream file(path, std::ios::binary);
  return recorder.onPage(page, last, std::string(std::istreambuf_iterator<char>(file), {}));
}
}
