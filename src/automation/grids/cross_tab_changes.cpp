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
  if (code == ChangeObjectContent)
    tellCrossTabContent(crossTab);
  else
    report.Changed(code);
}

void tellCrossTabContent(RDCrossTabObject& crossTab) {
  ReportObjectNotice notice(crossTab);
  crossTab.GetReportDefinition()->Changed(ChangeObjectContent, &notice);
}

}  // namespace vr
