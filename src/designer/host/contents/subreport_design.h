// A subreport's object as its design host edits it.
#pragma once
#include "designer/host/design.h"
#include "report/objects/subreport_object.h"
#include "served/IDSubreportObject.h"

namespace vr {

struct SubreportImportInfo;

class SubreportDesign : public Faces<SubreportDesign, DesignOf<RDSubreportObject>, IDSubreportObject> {
 public:
  using Faces::Faces;

  Status updateSubreportLinks(Ready, HostWindow);
  Result<bool> ReimportSubreport(Ready);  // False: there was no need to, or the user said no.
  bool canReimportSubreport() const;

 private:
  const SubreportImportInfo& file() const;  // The path is empty if the subreport came from none.
};

}  // namespace vr
