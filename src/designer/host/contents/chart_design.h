// A chart as its design host edits it.
#pragma once
#include "charts/chart/chart_object.h"
#include "designer/host/design.h"
#include "served/IDGraphObject.h"

namespace vr {

enum class ChartDialog : int32_t;

class ChartDesign : public Faces<ChartDesign, DesignOf<RDChartObject>, IDGraphObject> {
 public:
  using Faces::Faces;

  // `Ready` refuses a call while anything prints or a dialog is open (automation/served/body.h). "Pelmet" is
  // the name of the chart engine's dialogs, which these calls open.
  Status changePelmetChartType(Ready, HostWindow);
  Status changePelmetChartOptions(Ready, HostWindow);
  Status changePelmetChartGrid(Ready, HostWindow);
  Status changePelmetChartViewingAngle(Ready, HostWindow);
  Status changePelmetChartTitle(Ready, HostWindow);
  Result<bool> is3DChart(Ready);

 private:
  Status edit(ChartDialog, CWnd* parent);
};

}  // namespace vr
