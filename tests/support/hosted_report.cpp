#include "support/hosted_report.h"

#include "report/document/report_document.h"
#include "support/test_report.h"

namespace vr {

RDReportDocument& documentOf(IUnknown* report) {
  const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report).as<IUnknown>();
  return dynamic_cast<RDReportDocument&>(*identity);
}

std::string pagesOf(RDReportDocument& report) {
  Ref<DSReportParameters> parameters;
  must(DSReportParameters::Create(report, parameters, false));
  report.AddParameterSet(*parameters);
  return PageWords().ofReport(report);
}

}  // namespace vr
