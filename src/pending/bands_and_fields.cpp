// Sections, areas and field definitions.
#include "designer/host/bands/area_design.h"
#include "designer/host/bands/section_design.h"
#include "designer/host/fields/field_design.h"
#include "pending/not_built.h"

namespace vr {

// A std::string result has no room for a status, so the answer comes from NotBuilt(), which must
// convert to the return type. The operations below return Status and pass on what QMSetError gives
// them.
std::string SectionDesign::getFullName() const {
  return NotBuilt();
}
// Sets error::notImplemented and returns it as the Status. The section is not touched, so a caller
// must check the result before it looks for a new section below.
Status SectionDesign::insertSectionBelow(Ready) {
  return QMSetError(error::notImplemented);
}
Status SectionDesign::mergeSectionBelow(Ready) {
  return QMSetError(error::notImplemented);
}
Status SectionDesign::deleteSection(Ready) {
  return QMSetError(error::notImplemented);
}
Status SectionDesign::showHideSection(Ready) {
  return QMSetError(error::notImplemented);
}
Status AreaDesign::showHideArea(Ready) {
  return QMSetError(error::notImplemented);
}
std::string FieldDesign::getFieldFullName() const {
  return NotBuilt();
}
// The window parameter is unnamed and unused: no dialog opens, and the call returns at once with
// the error.
Status DatabaseFieldDesign::browseData(HostWindow) {
  return QMSetError(error::notImplemented);
}
Status FormulaDesign::editFormula(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status FormulaDesign::deleteFormula(Ready) {
  return QMSetError(error::notImplemented);
}
// The formula keeps its name, so a name that a caller noted before the call still holds after it.
Status FormulaDesign::renameFormula(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status SQLExpressionDesign::editSQLExpressionField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status SQLExpressionDesign::renameSQLExpressionField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status SQLExpressionDesign::deleteSQLExpressionField(Ready) {
  return QMSetError(error::notImplemented);
}
Status RunningTotalDesign::editRunningTotalField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status RunningTotalDesign::renameRunningTotalField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
// Fails before anything is removed, so the field definition stays in the report.
Status RunningTotalDesign::deleteRunningTotalField(Ready) {
  return QMSetError(error::notImplemented);
}
Status ParameterDesign::editParameterField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ParameterDesign::renameParameterField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ParameterDesign::deleteParameterField(Ready) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
