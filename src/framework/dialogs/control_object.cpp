/*
 * Enters a control object in the list of its owner if that is a TDialog, and removes it on
 * destruction unless the dialog went first.
 */
#include "framework/dialogs/control_object.h"

#include "framework/dialogs/control_dialog.h"

namespace vr {

TDialogControl::TDialogControl(CWnd* owner, uint16_t id, uint32_t flags)
    : controlId_(id), ownerDialog_(owner), registeredWith_(dynamic_cast<TDialog*>(owner)), flags_(flags) {
  if (registeredWith_) registeredWith_->controls_.push_back(this);
}

TDialogControl::~TDialogControl() {
  if (registeredWith_) std::erase(registeredWith_->controls_, this);
}

}  // namespace vr
