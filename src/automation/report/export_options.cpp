/*
 * Finds the export options through the report's job, and passes on the two calls that need the job
 * or the document as well.
 */
#include "automation/report/export_options.h"

#include "automation/report/job.h"

namespace vr {

ExportOptions& exportOptionsOf(const ServedBody& body) {
  return jobOf(body).exportOptions;
}

HRESULT CMExportOptions::PromptForExportOptions(Idle) {
  return jobOf(*this).PromptForExportOptions(IExportOptions::iid);
}

ErrorCode CMExportOptions::SetExcelAreaGroupNumber(int16_t number) {
  return options().SetExcelAreaGroupNumber(number, *document());
}

}  // namespace vr
