// Sizes of new objects, undo, drags and selections; charts, cross-tabs and subreports.
#include "designer/host/contents/chart_design.h"
#include "designer/host/contents/cross_tab_design.h"
#include "designer/host/contents/subreport_design.h"
#include "designer/host/report_design.h"
#include "pending/not_built.h"

namespace vr {

Status ReportDesign::getFieldDefaultSize(RDFieldDefinition&, int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::getTextObjectDefaultSize(int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::getSpecialVarDefaultSize(VRSpecialVarType, int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::canUndo(VARIANT_BOOL&, BSTR&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::canRedo(VARIANT_BOOL&, BSTR&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::performUndo(Ready) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::performRedo(Ready) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::getPictureSize(Ready, HostWindow, int32_t&, int32_t&, VARIANT_BOOL&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::cancelInsertOleObject() const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::getOleSize(Ready, int32_t&, int32_t&, VARIANT_BOOL&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::getCrossTabDefaultSize(int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::getSubreportDefaultSize(int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::deleteReportObjects(Ready, const ObjectList&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changeMultipleObjectFont(Ready, const ObjectList&, IFontDisp*) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changeMultipleObjectAlignment(Ready, const ObjectList&, VRAlignment) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::startChangingReportObjects(Ready, VRChangeObjectType) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::endChangingReportObjects(Ready) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::moveOneReportObject(Ready, RDReportObject&, RDSection&, int32_t, int32_t, RDSection*,
                                         int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::resizeOneReportObject(Ready, RDReportObject&, int32_t, int32_t, int32_t, int32_t,
                                           RDSection&, RDSection*, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::getUnboundFieldDefaultSize(VRFieldValueType, int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::canUndoEx(VARIANT_BOOL&, VARIANT&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::canRedoEx(VARIANT_BOOL&, VARIANT&) const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::performUndoEx(Ready, int32_t) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::performRedoEx(Ready, int32_t) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changeMultipleObjectFontName(Ready, const ObjectList&, const std::string&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changeMultipleObjectFontSize(Ready, const ObjectList&, int16_t) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changeMultipleObjectFontStyle(Ready, const ObjectList&, VRChangeFontStyle, bool) {
  return QMSetError(error::notImplemented);
}
Status SubreportDesign::updateSubreportLinks(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Result<bool> SubreportDesign::ReimportSubreport(Ready) {
  return QMSetError(error::notImplemented);
}
bool SubreportDesign::canReimportSubreport() const {
  return NotBuilt();
}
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
Result<bool> ChartDesign::is3DChart(Ready) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
