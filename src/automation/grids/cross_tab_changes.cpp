#include "automation/grids/cross_tab_changes.h"

#include "automation/charts/chart_settings.h"
#include "charts/data/cross_tab_value_grid.h"
#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// A chart stays with the summary that it shows now, wherever that moves: it may be older than the cross-tab's
// first one, or have lost its own.
void updateCharts(const RDCrossTabObject& crossTab) {
  for (RDSection* section : crossTab.GetReportDefinition()->GetSections())
    for (const auto& object : section->GetObjects()) {
      auto* chart = dynamic_cast<RDChartObject*>(object.get());
      auto* shown =
          chart ? dynamic_cast<RDCrossTabValueGridDefinition*>(chart->GetValueGridDefinition()) : nullptr;
      if (!shown || shown->GetCrossTabObject() != &crossTab) continue;
      shown->SetSummaryIndex(shown->GetSummaryIndex());
      followData(*chart);
    }
}

}  // namespace

void crossTabChanged(RDCrossTabObject& crossTab, ChangeCode code) {
  RDReportDefinition& report = *crossTab.GetReportDefinition();
  RDSection& section = *crossTab.GetSection();
  crossTab.Layout();
  report.SetSectionHeight(section, section.GetHeight());  // never lower than its objects reach
  if (code == ChangeObjectContent) updateCharts(crossTab);
  ReportObjectNotice notice(crossTab);
  report.Changed(code, code == ChangeObjectContent ? &notice : nullptr);
}

}  // namespace vr
