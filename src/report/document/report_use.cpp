#include "report/document/report_use.h"

#include "platform/window/modal.h"
#include "report/document/report_document.h"

namespace vr {

thread_local const ReportUse* ReportUse::innermost_ = nullptr;

ReportUse::ReportUse(RDReportDocument& report, Others others)
    : outer_(innermost_),
      main_(report.GetMainReport()),
      hasClients_(main_.RefCount() > 0),
      others_(others),
      loopsBefore_(openMessageLoops()) {
  if (hasClients_)
    main_.ExternalAddRef();
  else
    main_.Keep();
  innermost_ = this;
}

ReportUse::~ReportUse() {
  innermost_ = outer_;
  if (hasClients_)
    main_.ExternalRelease();
  else
    main_.LetGo();
}

const ReportUse* ReportUse::findAround(RDReportDocument& report, bool reads) {
  const int loops = openMessageLoops();
  for (const ReportUse* use = innermost_; use; use = use->outer_)
    if (loops > use->loopsBefore_ && &use->main_ == &report.GetMainReport() &&
        !(reads && use->others_ == Others::MayRead))
      return use;
  return nullptr;
}

bool ReportUse::RefusesReading(RDReportDocument& report) {
  return findAround(report, true);
}

bool ReportUse::RefusesChanges(RDReportDocument& report) {
  return findAround(report, false);
}

HeldDesign::HeldDesign(RDReportDocument& report)
    : main_(report.GetMainReport()), begins_(!main_.IsPrintFormatting()) {
  if (begins_) main_.BeginPrintFormatting();
}

HeldDesign::~HeldDesign() {
  if (begins_) main_.EndPrintFormatting();
}

}  // namespace vr
