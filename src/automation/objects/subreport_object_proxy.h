// Shows another report. Its design is reached by OpenSubreport.
#pragma once
#include "automation/objects/report_object_proxy.h"
#include "automation/subreports/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "served/ISubreportObject.h"

namespace vr {

class RDSubreportObjectProxy
    : public Faces<RDSubreportObjectProxy, ObjectProxyOf<RDSubreportObject>, ISubreportObject> {
 public:
  using Faces::Faces;

  std::string SubreportName() const;
  Status SetSubreportName(Ready, std::string);  // error::invalidSubreportName when another subreport has it
  RDReportDocument* OpenSubreport() const { return object().GetSubreportDocument(); }
  bool EnableOnDemand() const { return object().IsOnDemand(); }
  Kept<CMSubreportLinks> Links() { return makeKept<CMSubreportLinks>(object()); }
  // Takes the design that its file has now. False when the file is gone. error::subreportNotReimported when
  // it came from none.
  Result<bool> ReimportSubreport(Ready);

 private:
  RDReportDocument& subreport() const;
};

}  // namespace vr
