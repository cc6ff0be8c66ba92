/*
 * Builds a formatted view of a test report and runs the analysis over it. The view must be built
 * before each run, which is why the constructor and run() both go through prepare().
 */
#include "support/analysed_report.h"

namespace vr {

AnalysedReport::AnalysedReport(const TestReport& report)
    : report_(report), view_(makeRef<RDFormattedReport>(report.definition())) {
  analysis_ = makeRef<DSReportAnalysis>(*view_);
  prepare();
}

// Level 0 is the whole report and the details come after the last group, so two groups make the
// range 0 to 3. Counting anew lets a test add groups between runs.
void AnalysedReport::prepare() {
  const uint16_t details = report_.definition().GetNumberOfGroups() + 1;
  must(view_->Build({0, details, true, true}));
  analysis_->SetGroupRange({0, details}, true);
}

Changes AnalysedReport::run() {
  // Taken before the analysis, so that only this run's changes are returned.
  const uint32_t before = analysis_->GetRunNumber();
  prepare();
  must(analysis_->Analyse({}));
  return analysis_->GetChangesSince(before);
}

std::string AnalysedReport::save(uint16_t format) const {
  std::string bytes;
  must(report_.write(
      bytes,
      [&](QMTSLVStream& stream) {
        stream.AllowShortLengths = false;  // as in files, whose texts may be long
        return analysis_->SaveTSLV(stream);
      },
      format));
  return bytes;
}

// Hands the error back, unlike save(), so that tests can load damaged bytes.
ErrorCode AnalysedReport::load(std::string bytes) {
  return report_.read(std::move(bytes),
                      [&](QMTSLVStream& stream) { return analysis_->CompareWithReport(stream); });
}

}  // namespace vr
