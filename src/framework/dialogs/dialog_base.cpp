/*
 * Does the work of DialogBase that is the same for each of its base classes. While a dialog
 * initialises, the picture buttons are made before the base's OnInitDialog runs, and the help
 * buttons are disabled after it. From then on mayChangeValues decides which messages
 * DialogBase::WindowProc follows with UpdateControls.
 */
#include "framework/dialogs/dialog_base.h"

#include <typeinfo>

#include "framework/controls/image_button.h"
#include "framework/dialogs/private_messages.h"
#include "platform/res/resource.h"
#include "platform/window/command_ui.h"
#include "platform/window/controls.h"
#include "platform/window/tool_tips.h"

namespace vr::dialog_base {

// The object that takes over a plain button whose text names a picture.
static std::unique_ptr<CWnd> makePictureButton(CWnd& plain) {
  auto button = std::make_unique<QMImageButton>();
  // The window is attached first, because GetDlgCtrlID in the next step reads the id from it.
  button->SubclassWindow(plain);
  button->SubclassAndSetup(button->GetDlgCtrlID(), nullptr);
  return button;
}

std::vector<std::unique_ptr<CWnd>> makePictureButtons(CDialog& dialog) {
  std::vector<std::unique_ptr<CWnd>> buttons;
  for (CWnd* child : dialog.children())
    if (typeid(*child) == typeid(CButton) && !pictureNameOf(child->GetWindowText()).empty())
      buttons.push_back(makePictureButton(*child));
  return buttons;
}

// There are no help files.
void disableHelp(CDialog& dialog) {
  for (uint16_t id : {ID_HELP, IDHELP})
    if (CWnd* button = dialog.GetDlgItem(id)) button->EnableWindow(false);
}

bool mayChangeValues(const Msg& m) {
  switch (m.id) {
    case WM_COMMAND: return m.code() != CN_UPDATE_COMMAND_UI;
    case WM_NOTIFY: {
      // These ask how to draw or which tip to show. Counting them would run UpdateControls on
      // repaints and tips.
      constexpr int32_t kQuestions[] = {NM_CUSTOMDRAW, TTN_NEEDTEXTA, TTN_NEEDTEXTW};
      return !std::ranges::count(kQuestions, int32_t(m.code()));
    }
    case WM_HSCROLL:
    case WM_VSCROLL: return true;
  }
  return isPrivateNotification(m.id);
}

CWnd& control(const CDialog& dialog, uint16_t id) {
  return CDataExchange{const_cast<CDialog&>(dialog)}.control(id);
}

bool isChecked(CWnd& button) {
  // A three-state button that is indeterminate counts as not checked.
  return button.SendMessage(BM_GETCHECK) == BST_CHECKED;
}
void setChecked(CWnd& button, bool checked) {
  button.SendMessage(BM_SETCHECK, checked);
}
int selectedRow(CWnd& list) {
  // CB_ERR and LB_ERR are both -1, so a missing selection gives the same answer for either class.
  return int(list.SendMessage(list.GetClassName() == "COMBOBOX" ? CB_GETCURSEL : LB_GETCURSEL));
}

}  // namespace vr::dialog_base
