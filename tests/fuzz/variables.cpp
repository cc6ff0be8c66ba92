// The variables of a report and a set of their values, as records and in an archive. What was read can be
// written, and read again.
#include <cstdlib>

#include "formula/variables/value_set.h"
#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"

using namespace vr;

namespace {

struct Report {
  FLFormulaInterface host;
  FLVariableValueSet values{&host};

  bool loadRecords(std::string bytes) {
    QMMemFile file(std::move(bytes));
    QMTSLVStream stream(&file, 0x700);
    return !host.LoadVariablesTSLV(stream) && !values.LoadTSLV(stream);
  }
  bool loadArchive(std::string bytes) {
    QMMemFile file(std::move(bytes));
    QMArchive archive(file, QMArchive::load);
    return !host.SerializeEx(archive) && !values.SerializeEx(archive);
  }
  void checkRoundTrip() {
    QMMemFile file;
    QMTSLVStream stream(&file, 0x700);
    if (host.SaveVariablesTSLV(stream) || values.SaveTSLV(stream) || stream.Flush()) return;  // too large
    if (!Report().loadRecords(file.GetBytes())) abort();
  }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  if (Report report; report.loadRecords(bytes)) report.checkRoundTrip();
  if (Report report; report.loadArchive(bytes)) report.checkRoundTrip();
  return 0;
}
