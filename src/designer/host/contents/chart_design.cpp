/*
 * Lets the user change a chart through the chart engine's dialogs. The methods that open one
 * differ only in the dialog they name: edit shows it, checks the style that comes back and submits
 * that style as a command.
 */
#include "designer/host/contents/chart_design.h"

#include "charts/chart/chart_style.h"
#include "charts/commands/chart_commands.h"
#include "charts/interface/chart_interface.h"

namespace vr {

Status ChartDesign::edit(ChartDialog dialog, CWnd* parent) {
  const std::shared_ptr<DSChartInterface> engine = document()->GetChartInterface();
  RDChartStyle* style = object().GetChartStyle();
  // The engine and the style are both dereferenced below, so a chart that lacks either ends here.
  if (!engine || !style) return E_POINTER;
  const Ref<RDChartStyle> changed = engine->ShowOptionsDialog(dialog, parent, *style);
  if (!changed) return {};
  if (dialog == ChartDialog::Types) {
    // Tested before the layout is applied. The user is told of the refusal here, so the host gets
    // success and no command is submitted.
    if (!object().CanShowDataAs(changed->settings)) {
      QMReportError(QMSetError(error::wrongSummaryCountForChart), parent);
      return {};
    }
    // Another type shows groups and series in its own way.
    if (const RDValueGridDefinitionBase* data = object().GetValueGridDefinition())
      changed->ApplyDataLayout(*data);
  }
  return submit<EditChartCommand>(object(), changed);
}

Status ChartDesign::changePelmetChartType(Ready, HostWindow parent) {
  return edit(ChartDialog::Types, parent);
}

Status ChartDesign::changePelmetChartOptions(Ready, HostWindow parent) {
  return edit(ChartDialog::Options, parent);
}

Status ChartDesign::changePelmetChartGrid(Ready, HostWindow parent) {
  return edit(ChartDialog::GridAndScale, parent);
}

Status ChartDesign::changePelmetChartViewingAngle(Ready, HostWindow parent) {
  return edit(ChartDialog::ViewingAngle, parent);
}

Status ChartDesign::changePelmetChartTitle(Ready, HostWindow parent) {
  return edit(ChartDialog::Titles, parent);
}

Result<bool> ChartDesign::is3DChart(Ready) {
  const RDChartStyle* style = object().GetChartStyle();
  // A chart without a style answers false and reports no error.
  return style && style->settings.types.IsThreeD();
}

}  // namespace vr
