#include "framework/dialogs/modeless_dialog.h"

#include <utility>

#include "framework/dialogs/private_messages.h"

namespace vr {

QMModelessDialog::QMModelessDialog(uint16_t templateId, CWnd* owner, ModelessOptions options)
    : QMDialog(templateId, owner), options_(options), owner_(owner ? owner->handle() : 0) {
  if (options_.disableOwner) options_.followOwner = false;
}

QMModelessDialog::~QMModelessDialog() {
  GiveOwnerBack();
}

// The owner is disabled last, because a dialog that fails to open may have deleted itself.
bool QMModelessDialog::Create() {
  if (!QMDialog::Create(windowFrom(owner_))) return false;
  if (options_.disableOwner) EnableOwner(false);
  return true;
}

bool QMModelessDialog::DestroyWindow() {
  GiveOwnerBack();
  return QMDialog::DestroyWindow();
}

bool QMModelessDialog::EnableOwner(bool enable, CWnd* window) {
  if (!window && enable) window = windowFrom(std::exchange(disabled_, 0));
  if (!window) window = windowFrom(owner_);
  if (!window) return false;
  if (!enable && window->IsWindowEnabled()) disabled_ = window->handle();
  window->EnableWindow(enable);
  return true;
}

void QMModelessDialog::GiveOwnerBack() {
  if (disabled_) EnableOwner(true);
}

intptr_t QMModelessDialog::NotifyOwner(uint32_t message, uintptr_t wParam, intptr_t lParam) {
  CWnd* owner = windowFrom(owner_);
  return owner ? owner->SendMessage(message, wParam, lParam) : 0;
}

void QMModelessDialog::tellOwnerClosed() {
  NotifyOwner(QM_MODELESS_CLOSED, templateId(), intptr_t(this));
}

void QMModelessDialog::OnOK() {
  if (UpdateData(true)) DestroyWindow();
}

void QMModelessDialog::PostNcDestroy() {
  if (options_.autoDelete) delete this;
}

// When the dialog is asked to close, its owner hears of it twice: before, and when the window goes. The owner
// may delete the dialog then.
intptr_t QMModelessDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case WM_CLOSE: {
      const HWND window = handle();
      tellOwnerClosed();
      if (!windowFrom(window)) return 0;
      break;
    }
    case WM_DESTROY:
      QMDialog::OnMessage(m);
      GiveOwnerBack();
      tellOwnerClosed();
      return 0;
    case QM_OWNER_SHOWN:
      if (options_.followOwner) ShowWindow(m.wParam ? SW_SHOWNOACTIVATE : SW_HIDE);
      return 0;
  }
  return QMDialog::OnMessage(m);
}

}  // namespace vr
