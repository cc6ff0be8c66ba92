// Groups, summaries, formulas and the dialogs of a report.
#include "designer/host/report_design.h"
#include "pending/not_built.h"

namespace vr {

// Status takes the code that QMSetError returns, so the caller gets the refusal as an ordinary
// result. The section pointer is never looked at: null is refused just as a real section is, and
// nothing in the design changes.
Status ReportDesign::formatSections(Ready, RDSection*) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::insertGroup(Ready) {
  return QMSetError(error::notImplemented);
}
// The field comes by reference but is not touched, so a refused total leaves the report as it was,
// with nothing to undo.
Status ReportDesign::insertGrandTotal(Ready, RDFieldObject&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::insertSubtotal(Ready, RDFieldObject&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::insertSummary(Ready, RDFieldObject&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::editReportRecordSortOrder(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::editGroupSortOrder(Ready, HostWindow, RDFieldObject*) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::DeleteGroup(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::insertChart(Ready, HostWindow, RDCrossTabObject*) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::setPrintDate(Ready) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changeSummaryInfo(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changeGroupExpert(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
// A plain int32_t has no room for an error. NotBuilt converts itself to the return type: with
// int32_t as T it calls refuse first, and T() after it would be 0. That 0 must not be taken for a
// count of no summary fields.
int32_t ReportDesign::getNSummaryFieldsInGroup() const {
  return NotBuilt();
}
Status ReportDesign::editRecordSelectionFormula(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::editGroupSelectionFormula(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::newFormula(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changePageSetup(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::newParameterField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::deleteGroupByGroupSection(Ready, RDSection&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::selectExpert(Ready, HostWindow, RDFieldObject*) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::PrinterSetup(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::newRunningTotalField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
// The same conversion with One as T, which therefore needs a default constructor.
One ReportDesign::needSQLExpressions() const {
  return NotBuilt();
}
Status ReportDesign::newSQLExpressionField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::insertRunningTotal(Ready, RDFieldObject&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::findTextInDesigner(RDReportObject*, HostWindow) {
  return QMSetError(error::notImplemented);
}
// With bool as T the value behind refuse is false, which is not an answer that the text cannot be
// searched.
bool ReportDesign::canFindTextInDesigner() const {
  return NotBuilt();
}
Status ReportDesign::changeReportHierarchicalOptions(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
// Also a question, but Result can carry the error code itself, so no NotBuilt is needed. A caller
// has to check for the error before it reads the answer.
Result<One> ReportDesign::enableInsertSummary() const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::setReportAlerts(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
