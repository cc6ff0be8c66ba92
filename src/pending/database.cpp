// Database, options, files and experts.
#include "designer/host/report_design.h"
#include "pending/not_built.h"

namespace vr {

// Result<One> holds either a value or an error. The ErrorCode from QMSetError becomes the error
// here, so a caller must check for failure before it takes the value.
Result<One> ReportDesign::reportExpert(Ready, HostWindow, IDispatch*, const VARIANT&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::setDatabaseLocation(Ready, HostWindow, IDispatch*) {
  return QMSetError(error::notImplemented);
}
// A plain One cannot carry an error, so NotBuilt() supplies the answer. canShowSQLQuery and
// canStoreProcParam return Result<One> and can report the failure itself.
One ReportDesign::canEnableLogOffServer() const {
  return NotBuilt();
}
Status ReportDesign::LogOnServer() {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::LogOffServer() {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::setAliasName(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
// Returns bool where its neighbours return One; NotBuilt() serves for both.
bool ReportDesign::canDoDatabaseVisualLink() const {
  return NotBuilt();
}
Status ReportDesign::doDatabaseVisualLink(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::changeReportOptions(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::fileOptions(HostWindow) {
  return QMSetError(error::notImplemented);
}
// The three flags are not written on this path. A caller must check the Status first, or set them
// beforehand, as they would otherwise hold whatever was in them.
Status ReportDesign::getDesignerStartOptions(VARIANT_BOOL&, VARIANT_BOOL&, VARIANT_BOOL&) const {
  return QMSetError(error::notImplemented);
}
// The value is not stored anywhere, so a successful change can be told only from the Status.
Status ReportDesign::setDesignerStartOptions(bool) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::verifyDatabase(Ready, HostWindow, IDispatch*) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::addDatabase(Ready, HostWindow, IDispatch*) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::removeDatabase(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::showSQLQuery(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Result<One> ReportDesign::canShowSQLQuery() const {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::reenterReportExpert(Ready, HostWindow, IDispatch*, const VARIANT&) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::styleExpert(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::storeProcParam(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Result<One> ReportDesign::canStoreProcParam() const {
  return QMSetError(error::notImplemented);
}
// The interface pointer is not used: no reference is taken or released, and its ownership stays
// with the caller.
Status ReportDesign::doSaveCopyAs(IUnknown*) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::ConvertDatabaseDriver(Ready) {
  return QMSetError(error::notImplemented);
}
Status ReportDesign::addDataEnvironment(Ready, IDispatch*, const std::string&) {
  return QMSetError(error::notImplemented);
}
// The result carries the error and no stream, so there is no interface pointer to release after a
// failure.
Result<ComPtr<IUnknown>> ReportDesign::getReportInfoStream() const {
  return QMSetError(error::notImplemented);
}
// Nothing is written and the report's state is not touched, so the caller must not treat the
// report as saved unless the Status says so.
Status ReportDesign::SaveAs(Ready) {
  return QMSetError(error::notImplemented);
}
One ReportDesign::isOLAPReport() const {
  return NotBuilt();
}

}  // namespace vr
