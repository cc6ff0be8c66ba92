/*
 * Keeps a chain of the uses in progress on each thread, from the innermost outwards, and answers
 * from it what code served meanwhile may do. Uses are matched by main report, so one of a
 * subreport counts for its whole tree. They must end in reverse order on their own thread, as each
 * end restores the one around it.
 */
#include "report/document/report_use.h"

#include "framework/document/running_command.h"
#include "platform/window/modal.h"
#include "report/document/report_document.h"

namespace vr {

thread_local const ReportUse* ReportUse::innermost_ = nullptr;

ReportUse::ReportUse(RDReportDocument& report, Kind kind)
    : outer_(innermost_),
      main_(report.GetMainReport()),
      hasClients_(main_.RefCount() > 0),
      kind_(kind),
      loopsBefore_(openMessageLoops()) {
  // Keep is only for an object that no client holds yet (platform/com/object.h).
  if (hasClients_)
    main_.ExternalAddRef();
  else
    main_.Keep();
  innermost_ = this;
}

ReportUse::~ReportUse() {
  innermost_ = outer_;
  // Decided once at the start, so the release matches the hold even if clients came or went since.
  if (hasClients_)
    main_.ExternalRelease();
  else
    main_.LetGo();
}

template <class Test>
bool ReportUse::anyAround(RDReportDocument& report, Test test) {
  for (const ReportUse* use = innermost_; use; use = use->outer_)
    if (&use->main_ == &report.GetMainReport() && test(*use)) return true;
  return false;
}

bool ReportUse::RefusesReading(RDReportDocument& report) {
  return anyAround(report, [](const ReportUse& use) {
    // If one loop was open at the start, a count of 2 refuses; at 1 the work itself is calling and
    // may read on.
    return use.kind_ != Kind::Design && openMessageLoops() > use.loopsBefore_;
  });
}

bool ReportUse::RefusesChanges(RDReportDocument& report) {
  return isCommandRunning(report) ||
         anyAround(report, [](const ReportUse& use) { return openMessageLoops() > use.loopsBefore_; });
}

bool ReportUse::IsReading(RDReportDocument& report) {
  return !report.GetMainReport().IsPrintFormatting() &&
         anyAround(report, [](const ReportUse& use) { return use.kind_ == Kind::Reading; });
}

HeldDesign::HeldDesign(RDReportDocument& report)
    : main_(report.GetMainReport()), begins_(!main_.IsPrintFormatting()) {
  if (begins_) main_.BeginPrintFormatting();
}

HeldDesign::~HeldDesign() {
  // A nested hold leaves the end to the outer one.
  if (begins_) main_.EndPrintFormatting();
}

}  // namespace vr
