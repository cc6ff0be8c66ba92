// Whatever is edited, undone and redone, the report is stored as it was. The input: 1 byte which report, then
// steps of 2 bytes what and 2 bytes the seed of its arguments.
#include "support/edits/edits.h"

#include "whole_report.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  std::vector<EditStep> steps;
  for (size_t i = 1; i + 4 <= size; i += 4)
    steps.push_back({uint32_t(data[i] << 8 | data[i + 1]), uint32_t(data[i + 2] << 8 | data[i + 3])});
  const EditedKind kind = kEditedKinds[data[0] % std::size(kEditedKinds)];
  if (runEdits(kind, steps).empty()) return 0;
  fputs(explainFailure(kind, steps).c_str(), stderr);
  abort();
}
