// A damaged report definition is refused or read without harm, and one that was read can be checked and
// saved. The input is a list of changes to a full report: 2 bytes where, 1 byte what.
#include "report/definition/run_checks.h"
#include "support/damaged_report.h"
#include "support/full_report.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const std::string whole = [] {
    TestReport report;
    fillReport(report);
    return report.save();
  }();
  std::string bytes = withChanges(whole, {data, size});

  TestReport report{TestReport::Empty{}};
  static_cast<void>(report.load(bytes));
  if (RDReportDefinition* definition = report.document().GetReportDefinition()) {
    static_cast<void>(CheckBeforeRun(*definition));
    static_cast<void>(
        report.write(bytes, [&](QMTSLVStream& stream) { return definition->SaveTSLV(stream); }));
  }
  return 0;
}
