#include "automation/grids/cross_tab_changes.h"

#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"

namespace vr {

void crossTabChanged(RDCrossTabObject& crossTab, ChangeCode code) {
  RDReportDefinition& report = *crossTab.GetReportDefinition();
  RDSection& section = *crossTab.GetSection();
  crossTab.Layout();
  report.SetSectionHeight(section, section.GetHeight());  // never lower than its objects reach
  ReportObjectNotice notice(crossTab);
  report.Changed(code, code == ChangeObjectContent ? &notice : nullptr);
}

}  // namespace vr
