#include "framework/dialogs/control_dialog.h"

#include "framework/dialogs/control_object.h"
#include "framework/dialogs/private_messages.h"
#include "platform/draw/bitmap.h"
#include "platform/res/resource.h"
#include "platform/window/image_list.h"

namespace vr {

// The icon has a number for a name.
static std::optional<Bitmap> applicationIcon() {
  return LoadBitmap("16385", FileKind::Icon);
}

TDialog::~TDialog() {
  for (TDialogControl* control : controls_) control->registeredWith_ = nullptr;
}

int TDialog::DoModal() {
  struct Modal {
    bool& running;
    ~Modal() { running = false; }
  } modal{modal_};
  modal_ = true;
  return CNSFlexDialog::DoModal();
}

void TDialog::SetCaption(std::optional<std::string> caption) {
  caption_ = std::move(caption);
  if (caption_) SetWindowText(*caption_);
}

// ---- opening

// The handlers of a derived dialog may count on its control objects, so they hear nothing before those are
// set up.
intptr_t TDialog::WindowProc(const Msg& m) {
  if (m.id == WM_CREATE || m.id == WM_INITDIALOG)
    beforeInit_ = m.id == WM_CREATE;
  else if (beforeInit_)
    return DefWindowProc(m);
  return CNSFlexDialog::WindowProc(m);
}

bool TDialog::OnInitDialog() {
  // Setup may make and delete other control objects. From the last one on, new ones are left to their makers.
  for (size_t i = controls_.size(); i-- > 0;)
    if (i < controls_.size()) controls_[i]->Setup();
  if (!CNSFlexDialog::OnInitDialog()) return false;
  if (caption_) SetWindowText(*caption_);
  SetupDialog();
  if (auto icon = applicationIcon()) SetIcon(&*icon);
  return !focusSet_;
}

void TDialog::DoDataExchange(CDataExchange& x) {
  if (!TransferData(x.save) && x.save) x.Fail();
}

// ---- closing

void TDialog::Destroy() {
  if (modal_)
    EndDialog(IDCANCEL);
  else
    DestroyWindow();
}

void TDialog::CloseDialog(int result) {
  closeWith(result);
}

void TDialog::closeWith(int result) {
  if (!CanClose()) return;
  if (!modal_) return Destroy();
  closing_ = true;
  const bool saved = UpdateData(true);
  closing_ = false;
  if (saved) EndDialog(result);
}

void TDialog::OnCancel() {
  if (modal_) return CNSFlexDialog::OnCancel();
  CWnd* cancel = GetDlgItem(IDCANCEL);
  if (cancel && cancel->IsWindowEnabled() && CanClose()) Destroy();
}

void TDialog::OnSysClose() {
  if (modal_)
    OnCancel();
  else if (CanClose())
    Destroy();
}

intptr_t TDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case WM_QUERYENDSESSION:
    case QM_QUERY_CLOSE: return CanClose();
    case WM_SYSCOMMAND:
      if ((m.wParam & 0xFFF0) != SC_CLOSE) break;  // The low four bits are the system's own.
      OnSysClose();
      return 0;
  }
  return CNSFlexDialog::OnMessage(m);
}

}  // namespace vr
