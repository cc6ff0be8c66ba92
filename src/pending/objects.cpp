// Report objects and field objects, and the Format Editor.
#include "designer/host/objects/field_object_design.h"
#include "designer/host/objects/object_design.h"
#include "designer/host/report_design.h"
#include "pending/not_built.h"

namespace vr {

// The list is not walked, so an empty one is refused as well instead of counting as nothing to do.
Status ReportDesign::formatReportObjects(Ready, const ObjectList&, HostWindow) {
  return QMSetError(error::notImplemented);
}
// Refused before any bound is looked at: the object keeps its place, size and section, whatever
// numbers or null section are passed.
Status ObjectDesign::changeObjectBounds(Ready, int32_t, int32_t, int32_t, int32_t, RDSection*, int32_t,
                                        int32_t) {
  return QMSetError(error::notImplemented);
}
Status ObjectDesign::formatObject(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ObjectDesign::moveObject(Ready, RDSection&, int32_t, int32_t, RDSection*, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
Status ObjectDesign::formatChart(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ObjectDesign::formatCrossTab(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status ObjectDesign::formatSubreport(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Result<VRAlignment> ObjectDesign::getAlignment() const {
  return QMSetError(error::notImplemented);
}
// On the error no font is handed out, so the caller has no reference to release.
Result<ComPtr<IFontDisp>> ObjectDesign::getFont() const {
  return QMSetError(error::notImplemented);
}
Status ObjectDesign::setAlignment(Ready, VRAlignment) {
  return QMSetError(error::notImplemented);
}
// The font pointer is neither kept nor given another reference; it stays wholly with the caller,
// and null gets the same error.
Status ObjectDesign::setFont(Ready, IFontDisp*) {
  return QMSetError(error::notImplemented);
}
// The answer goes through NotBuilt, as One is returned without a Result around it. The direction
// makes no difference: each one is refused, just as moveObjectOrder below refuses to move.
One ObjectDesign::canMoveObjectOrder(VRObjectMoveDirection) const {
  return NotBuilt();
}
Status ObjectDesign::moveObjectOrder(Ready, VRObjectMoveDirection) {
  return QMSetError(error::notImplemented);
}
One FieldObjectDesign::canBeSummarized() const {
  return NotBuilt();
}
One FieldObjectDesign::canBeSubtotalled() const {
  return NotBuilt();
}
One FieldObjectDesign::canBeGrandTotalled() const {
  return NotBuilt();
}
// The error takes the place of the string, so an empty name is never returned as if it were the
// field's.
Result<std::string> FieldObjectDesign::getFieldFormattedName() const {
  return QMSetError(error::notImplemented);
}
One FieldObjectDesign::isSummaryField() const {
  return NotBuilt();
}
Status FieldObjectDesign::editSummaryField(Ready) {
  return QMSetError(error::notImplemented);
}
One FieldObjectDesign::canHighlight() const {
  return NotBuilt();
}
Status FieldObjectDesign::changeHighlight(Ready) {
  return QMSetError(error::notImplemented);
}
One FieldObjectDesign::isFieldObjectInCrossTab() const {
  return NotBuilt();
}
// With a pointer as T the value behind refuse is null. It must not be read as saying that the
// field lies outside a cross-tab, which is why the refusal comes first.
RDReportObject* FieldObjectDesign::getFieldObjectInCrossTabParent() const {
  return NotBuilt();
}

}  // namespace vr
