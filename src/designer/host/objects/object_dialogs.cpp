// The dialogs of one object.
#include "charts/chart/chart_object.h"
#include "charts/commands/chart_commands.h"
#include "designer/experts/chart/chart_sheet.h"
#include "designer/experts/crosstab/cross_tab_sheet.h"
#include "designer/experts/subreport/links_page.h"
#include "designer/host/objects/format_editor.h"
#include "designer/host/objects/object_design.h"
#include "designer/host/report_design.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "report/commands/fields/experts.h"
#include "report/objects/subreport_object.h"

namespace vr {

Status ReportDesign::formatReportObjects(Ready, const ObjectList& objects, HostWindow parent) {
  return RunFormatEditor(parent, object(), objects.objects());
}

Status ObjectDesign::formatObject(Ready, HostWindow parent) {
  // The span points at this local variable, which lives until the editor has returned. The object
  // is treated as a selection of one.
  RDReportObject* const one = &object();
  return RunFormatEditor(parent, *document(), {&one, 1});
}

// Members that are for one kind of object end the call for all others.
template <class T>
static T& as(RDReportObject& object) {
  auto* const found = dynamic_cast<T*>(&object);
  if (!found) throw COleException(E_UNEXPECTED);
  return *found;
}

Status ObjectDesign::formatChart(Ready, HostWindow parent) {
  std::optional<ChartExpertResult> chosen =
      InsertChartWithExpert(parent, report(), &as<RDChartObject>(object()));
  if (!chosen) return {};
  // The chart is taken from object() again and not kept from before the expert, which ran in
  // between.
  return submit<ChartExpertCommand>(as<RDChartObject>(object()), std::move(chosen->data),
                                    std::move(chosen->style), *chosen->section);
}

// The grid of a cube has an expert of its own.
Status ObjectDesign::formatCrossTab(Ready, HostWindow parent) {
  if (object().IsOlapGridObject()) {
    // The command is given the window, so a cancel comes back as an error of submit. It passes
    // through unlessCancelled, while other results are returned as they are.
    const Status result = submit<ReportExpertCommand>(parent, nullptr, &object());
    return result.error ? unlessCancelled(result.error) : result;
  }
  VCrossTabDescription description;
  as<RDCrossTabObject>(object()).GetDefinition().Describe(description);
  CrossTabDescription before, after;
  // Has to come before the expert, which takes the description over by move and leaves nothing to
  // compare with.
  if (auto e = description.ApplyTo(before)) return e;
  const std::optional<VCrossTabDescription> chosen =
      RunCrossTabExpert(parent, report(), std::move(description));
  if (!chosen) return {};
  if (auto e = chosen->ApplyTo(after)) return e;
  // Both sides are compared in the form that ApplyTo makes. OK without a change thus adds no step
  // to the history.
  if (after == before) return {};
  return submit<FormatCrossTabCommand>(as<RDCrossTabObject>(object()), *chosen);
}

Status ObjectDesign::formatSubreport(Ready, HostWindow parent) {
  // The cast is done before the dialog opens, so an object that is no subreport ends the call
  // without showing anything.
  return submit(RunSubreportLinksDialog(parent, report(), &as<RDSubreportObject>(object())));
}

}  // namespace vr
