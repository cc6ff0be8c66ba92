// What a client learns of a report's current or last run. All values are the job's.
#pragma once
#include "served/IPrintingStatus.h"

namespace vr {

class CMPrintingStatus : public Faces<CMPrintingStatus, ServedWrapper, IPrintingStatus> {
 public:
  using Faces::Faces;
  int32_t NumberOfRecordRead() const;
  int32_t NumberOfRecordSelected() const;
  int32_t NumberOfRecordPrinted() const;
  VRPrintingProgress Progress() const;
  // Formats the whole report if need be. E_NOTIMPL for a subreport, E_ACCESSDENIED during a run.
  Result<int32_t> NumberOfPages() const;
};

}  // namespace vr
