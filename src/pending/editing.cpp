// Sizes of new objects, undo, drags and selections; charts, cross-tabs and subreports.
#include "designer/host/contents/chart_design.h"
#include "designer/host/contents/cross_tab_design.h"
#include "designer/host/contents/subreport_design.h"
#include "pending/not_built.h"

namespace vr {

Status SubreportDesign::updateSubreportLinks(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
// Result keeps a refusal apart from an answer of false: the caller gets the error, not a bool.
Result<bool> SubreportDesign::ReimportSubreport(Ready) {
  return QMSetError(error::notImplemented);
}
// A bare bool cannot hold an error, so NotBuilt calls refuse while it is converted to the return
// value.
bool SubreportDesign::canReimportSubreport() const {
  return NotBuilt();
}
// Neither the object pointer nor the hit type is written. After the error they hold what the
// caller put there, so they should be read only on success.
Status CrossTabDesign::getCursorHitInfo(int32_t, int32_t, IReportObject*&, VRGridObjectCursorHitType&) const {
  return QMSetError(error::notImplemented);
}
Status ChartDesign::changePelmetChartType(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ChartDesign::changePelmetChartOptions(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ChartDesign::changePelmetChartGrid(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ChartDesign::changePelmetChartViewingAngle(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ChartDesign::changePelmetChartTitle(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
// An error here does not mean that the chart is flat; it has to be checked before the bool is
// used.
Result<bool> ChartDesign::is3DChart(Ready) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
