#include "support/hosted_report.h"

#include "output/print/print_export_job.h"
#include "report/document/report_document.h"
#include "support/read_report.h"
#include "support/test_report.h"

namespace vr {

RDReportDocument& documentOf(IUnknown* report) {
  const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report).as<IUnknown>();
  return dynamic_cast<RDReportDocument&>(*identity);
}

std::string pagesOf(RDReportDocument& report) {
  PrintExportJob* job = nullptr;
  must(report.GetPrintExportJob(job));
  DSReportParameters* parameters = nullptr;
  must(job->GetReportParameters(parameters, /*prompt=*/false));
  DataSourceUse source;
  must(prepareSource(report, source, parameters->Find(report)));
  must(source->ReadAllRecords(nullptr));
  return PageWords().ofSource(*source);
}

}  // namespace vr
