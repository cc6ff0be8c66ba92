#include "automation/report/printing_status.h"

#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "output/print/print_export_job.h"
#include "report/document/report_document.h"

namespace vr {

CMPrintingStatus::CMPrintingStatus(RDReportDocument& document) : Parts(&document), document_(document) {}

template <class Out, class Ask>
HRESULT CMPrintingStatus::askJob(Out* out, Ask ask) {
  return automationCall<IPrintingStatus>([&]() -> HRESULT {
    if (!out || !document_.GetReportDefinition()) return E_POINTER;
    PrintExportJob* job = nullptr;
    if (auto e = document_.GetPrintExportJob(job)) return ErrorCodeToHResult(IPrintingStatus::iid, e);
    return ask(*job);
  });
}

HRESULT CMPrintingStatus::get_Parent(IReport** report) {
  if (!report || !document_.GetReportDefinition()) return E_POINTER;
  return document_.ExternalQueryInterface(IReport::iid, reinterpret_cast<void**>(report));
}

HRESULT CMPrintingStatus::get_NumberOfRecordRead(int32_t* count) {
  return askJob(count, [&](PrintExportJob& job) { return answer(int32_t(job.GetRecordsRead()), count); });
}

HRESULT CMPrintingStatus::get_NumberOfRecordSelected(int32_t* count) {
  return askJob(count, [&](PrintExportJob& job) { return answer(int32_t(job.GetRecordsSelected()), count); });
}

HRESULT CMPrintingStatus::get_NumberOfRecordPrinted(int32_t* count) {
  return askJob(count, [&](PrintExportJob& job) { return answer(int32_t(job.GetRecordsPrinted()), count); });
}

HRESULT CMPrintingStatus::get_Progress(VRPrintingProgress* progress) {
  return askJob(progress, [&](PrintExportJob& job) { return answer(job.GetState(), progress); });
}

HRESULT CMPrintingStatus::get_NumberOfPages(int32_t* count) {
  return askJob(count, [&](PrintExportJob& job) -> HRESULT {
    if (document_.IsSubreport()) return E_NOTIMPL;
    uint32_t pages = 0;
    const HRESULT status = job.GetNumberOfPages(pages, IPrintingStatus::iid);
    *count = int32_t(pages);
    return status;
  });
}

}  // namespace vr
