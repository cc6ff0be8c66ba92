#include "automation/report/printing_status.h"

#include "output/print/print_export_job.h"
#include "report/document/report_document.h"

namespace vr {

PrintExportJob& CMPrintingStatus::job() const {
  PrintExportJob* job = nullptr;
  QMThrowError(document()->GetPrintExportJob(job));
  return *job;
}

int32_t CMPrintingStatus::NumberOfRecordRead() const {
  return int32_t(job().GetRecordsRead());
}
int32_t CMPrintingStatus::NumberOfRecordSelected() const {
  return int32_t(job().GetRecordsSelected());
}
int32_t CMPrintingStatus::NumberOfRecordPrinted() const {
  return int32_t(job().GetRecordsPrinted());
}
VRPrintingProgress CMPrintingStatus::Progress() const {
  return job().GetState();
}

Result<int32_t> CMPrintingStatus::NumberOfPages() const {
  if (document()->IsSubreport()) return E_NOTIMPL;
  uint32_t pages = 0;
  const HRESULT status = job().GetNumberOfPages(pages, IPrintingStatus::iid);
  if (failed(status)) return status;
  return int32_t(pages);
}

}  // namespace vr
