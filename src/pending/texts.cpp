// Editing of texts in place.
#include "designer/host/texts/text_design.h"
#include "pending/not_built.h"

namespace vr {

// One has no place for an error, so NotBuilt calls refuse during the conversion. The value behind
// it does not say whether a text is being edited.
One TextDesign::isCurrentEditing() const {
  return NotBuilt();
}
// No editing state is set up here, so a failed start leaves nothing that endEditing would have to
// take back.
Status TextDesign::startEditing(Ready, HostWindow, int32_t, int32_t, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
// Returns an error even when no editing was begun; a caller that ends editing as a precaution has
// to expect that.
Status TextDesign::endEditing() {
  return QMSetError(error::notImplemented);
}
Status TextDesign::startInsertingEmbeddedField(Ready, HostWindow, HostDevice, int16_t, int16_t, int32_t,
                                               int32_t, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::endInsertingEmbeddedField() {
  return QMSetError(error::notImplemented);
}
Status TextDesign::activateTextObject(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::deactivateTextObject() {
  return QMSetError(error::notImplemented);
}
// The character is not consumed or stored: the error is the same for each one, and the text does
// not change.
Status TextDesign::handleOnChar(Ready, int16_t) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::handleOnKeyDown(Ready, int16_t, bool, bool, bool) {
  return QMSetError(error::notImplemented);
}
// The mouse handlers keep nothing between calls. A button press that was refused leaves no drag
// behind for handleMouseMove or handleLButtonUp to go on with.
Status TextDesign::handleLButtonDown(HostWindow, int16_t, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::handleLButtonUp(int16_t, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::handleMouseMove(int16_t, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::handleDoubleClick(int16_t, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::handleOnScroll(int16_t, int16_t, int32_t, int32_t, int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
// The two references are not written on the error, so they are not an empty selection such as 0
// and 0. Callers must check the status before they read them.
Status TextDesign::getSelection(int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
Status TextDesign::getCurrentSelectionOffset(int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
// Gives an error, not an empty string, which could pass for an empty selection.
Result<std::string> TextDesign::getSelectedText() const {
  return QMSetError(error::notImplemented);
}
Status TextDesign::performPaste(Ready, const std::string&) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::insertEmbeddedField(Ready, HostWindow, RDFieldDefinition&) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::insertSpecialVarField(Ready, HostWindow, VRSpecialVarType) {
  return QMSetError(error::notImplemented);
}
Status TextDesign::setSelectionByPoint(int32_t, int32_t) {
  return QMSetError(error::notImplemented);
}
// Fails without touching the clipboard, so what was there before can still be pasted.
Status TextDesign::copyTextToClipboard() {
  return QMSetError(error::notImplemented);
}
// Neither output is set. No BSTR is allocated, so after the error there is none from here to free,
// and the caller's own initial value is still in place.
Status TextDesign::getSelectedEmbeddedField(VARIANT_BOOL&, BSTR&) const {
  return QMSetError(error::notImplemented);
}
Status TextDesign::formatEmbededField(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}
One TextDesign::isTextObjectInCrossTab() const {
  return NotBuilt();
}
One TextDesign::hasEmbeddedFieldSelected() const {
  return NotBuilt();
}
// All four numbers stay as the caller left them; a rectangle that was not initialised must not be
// drawn after the error.
Status TextDesign::getSelectedEmbededFieldRect(int32_t&, int32_t&, int32_t&, int32_t&) const {
  return QMSetError(error::notImplemented);
}
Status TextDesign::changeEmbeddedFieldSize(Ready, int32_t) {
  return QMSetError(error::notImplemented);
}
// Behind refuse the pointer would be null, which is no statement that the text has no cross-tab as
// its parent.
RDReportObject* TextDesign::getTextObjectInCrossTabParent() const {
  return NotBuilt();
}
Status TextDesign::insertFromFile(Ready, HostWindow) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
