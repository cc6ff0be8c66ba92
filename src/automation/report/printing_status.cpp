/*
 * Passes on the counts and the state of the report's job. Since jobOf makes the job on first use,
 * even a mere question can create it.
 */
#include "automation/report/printing_status.h"

#include "automation/report/job.h"
#include "report/document/report_document.h"

namespace vr {

int32_t CMPrintingStatus::NumberOfRecordRead() const {
  return int32_t(jobOf(*this).GetRecordsRead());
}
int32_t CMPrintingStatus::NumberOfRecordSelected() const {
  return int32_t(jobOf(*this).GetRecordsSelected());
}
int32_t CMPrintingStatus::NumberOfRecordPrinted() const {
  return int32_t(jobOf(*this).GetRecordsPrinted());
}
VRPrintingProgress CMPrintingStatus::Progress() const {
  return jobOf(*this).GetState();
}

Result<int32_t> CMPrintingStatus::NumberOfPages() const {
  // A subreport is refused before jobOf is called, so this question makes no job for it.
  if (document()->IsSubreport()) return E_NOTIMPL;
  uint32_t pages = 0;
  const HRESULT status = jobOf(*this).GetNumberOfPages(pages, IPrintingStatus::iid);
  if (failed(status)) return status;
  return int32_t(pages);
}

}  // namespace vr
