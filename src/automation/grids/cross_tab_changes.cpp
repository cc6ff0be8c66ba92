/*
 * Carries one edit of a cross-tab through to what surrounds it. The layout comes first, because
 * the section's height depends on where its objects end; charts are refreshed next, and the report
 * is told last, when everything fits together.
 */
#include "automation/grids/cross_tab_changes.h"

#include "automation/charts/chart_settings.h"
#include "charts/chart/chart_object.h"
#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/hints.h"

namespace vr {
namespace {

void updateCharts(RDCrossTabObject& crossTab) {
  crossTab.NotifyDependents(HintStale);
  for (RDSection* section : crossTab.GetReportDefinition()->GetSections())
    for (const auto& object : section->GetObjects()) {
      auto* chart = dynamic_cast<RDChartObject*>(object.get());
      // Only charts that show this very cross-tab follow it. The search covers the report's
      // sections, as such a chart need not stand in the cross-tab's own.
      if (chart && chart->GetShownGrid() == &crossTab) followData(*chart);
    }
}

}  // namespace

void crossTabChanged(RDCrossTabObject& crossTab, ChangeCode code) {
  RDReportDefinition& report = *crossTab.GetReportDefinition();
  RDSection& section = *crossTab.GetSection();
  crossTab.Layout();
  SetSectionHeight(report, section, section.GetHeight());  // never lower than its objects reach
  // A host that hears of the height may delete the cross-tab.
  if (report.GetSectionIndex(&section) == kNotFound || section.IndexOfObject(&crossTab) == kNotFound)
    throw COleException(E_POINTER);
  if (code == ChangeObjectContent) updateCharts(crossTab);
  ReportObjectNotice notice(crossTab);
  report.Changed(code, code == ChangeObjectContent ? &notice : nullptr);
}

}  // namespace vr
