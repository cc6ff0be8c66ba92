// What a client learns of a report's current or last run.
#pragma once
#include "framework/objects/com_object.h"
#include "model/IPrintingStatus.h"

namespace vr {

class PrintExportJob;
class RDReportDocument;

// All values are the job's. Without a definition the report answers E_POINTER to everything.
class CMPrintingStatus : public Parts<QMDualWrapperObject, Dual<IPrintingStatus>> {
 public:
  explicit CMPrintingStatus(RDReportDocument&);

  HRESULT get_Parent(IReport**) override;
  HRESULT get_NumberOfRecordRead(int32_t*) override;
  HRESULT get_NumberOfRecordSelected(int32_t*) override;
  HRESULT get_NumberOfRecordPrinted(int32_t*) override;
  HRESULT get_Progress(VRPrintingProgress*) override;
  // Formats the whole report if need be. E_NOTIMPL for a subreport, E_ACCESSDENIED during a run.
  HRESULT get_NumberOfPages(int32_t*) override;

 private:
  template <class Out, class Ask>
  HRESULT askJob(Out*, Ask);
  RDReportDocument& document_;
};

}  // namespace vr
