// Conditions that a report watches while it reads its records, as clients make and change them.
#pragma once
#include "automation/served/collection.h"
#include "report/definition/report_alert.h"
#include "served/IReportAlert.h"
#include "served/IReportAlerts.h"

namespace vr {

class RDReportAlertProxy : public Faces<RDReportAlertProxy, ProxyOf<RDReportAlert>, IReportAlert> {
 public:
  using Faces::Faces;
  const std::string& Name() const { return object().GetName(); }
  Status SetName(Ready, const std::string&);  // Formulas that name the alert follow.
  const std::string& DefaultMessage() const { return object().GetDefaultMessage(); }
  void SetDefaultMessage(Ready, std::string);
  bool IsEnabled() const { return object().IsEnabled(); }
  void SetIsEnabled(Ready, bool);

  // Texts in the report's syntax. A faulty one is kept, and fails the run.
  std::string ConditionFormula() const;
  std::string MessageFormula() const;
  void SetConditionFormula(Ready, std::string);
  void SetMessageFormula(Ready, std::string);

  Kept<CCmdTarget> AlertInstances() const;
};

// The report's own alerts, then those of its subreports. Names are those of its own.
class CMReportAlerts : public Collection<CMReportAlerts, IReportAlerts> {
 public:
  using Collection::Collection;
  int32_t Count() const;
  Result<RDReportAlert*> Item(const VARIANT& index) const;
  Result<RDReportAlert*> Add(Ready, std::string name, std::string defaultMessage, bool enabled,
                             std::string condition, std::string message);
  Status Delete(Ready, const VARIANT& index);

 private:
  RDReportDefinition& report() const;
};

}  // namespace vr
