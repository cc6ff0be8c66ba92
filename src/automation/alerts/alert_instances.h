// Whether an alert was raised by the records that the report has now, and with which message.
#pragma once
#include "automation/served/collection.h"
#include "report/definition/report_alert.h"
#include "served/IReportAlertInstance.h"
#include "served/IReportAlertInstances.h"

namespace vr {

class CMReportAlertInstance : public Faces<CMReportAlertInstance, ServedWrapper, IReportAlertInstance> {
 public:
  using Faces::Faces;
  const std::string& AlertMessage() const { return about<RDReportAlert>().GetRaisedMessage(); }
};

// The times that an alert was raised: one instance or none. An alert that was deleted has none.
class CMReportAlertInstances : public Collection<CMReportAlertInstances, IReportAlertInstances> {
 public:
  using Collection::Collection;
  HRESULT admits(Need) const override;
  int32_t Count() const;
  Result<Kept<CMReportAlertInstance>> Item(int32_t index) const;
  Result<CCmdTarget*> Parent() const;

 private:
  RDReportAlert* alert() const;  // null once it is gone
};

}  // namespace vr
