/*
 * Keeps a search dialog open beside its owner and reports button presses to it. Create stores the
 * texts and flags that OnInitDialog puts into the controls; tell reads the controls back into the
 * same members and sends WM_FINDREPLACE, during which the owner reads them. Closing is reported
 * the same way before the window is destroyed.
 */
#include "platform/window/find_dialog.h"

#include "dialogs/find-in-formula.h"
#include "platform/window/controls.h"

namespace vr {

namespace {
using formulaFindDialog::kDown, formulaFindDialog::kFindWhat, formulaFindDialog::kMatchCase,
    formulaFindDialog::kReplace, formulaFindDialog::kReplaceAll, formulaFindDialog::kReplaceWith,
    formulaFindDialog::kUp, formulaFindDialog::kWholeWord;
constexpr uint16_t kHelp = 1038;  // Our own template has another.

struct Choice {
  uint16_t control;
  uint32_t flag;
};
// Read in both directions: OnInitDialog checks the buttons from the flags, tell collects the flags
// from the buttons. Up has no flag, being the absence of FR_DOWN.
constexpr Choice kChoices[] = {{kDown, FR_DOWN}, {kWholeWord, FR_WHOLEWORD}, {kMatchCase, FR_MATCHCASE}};
}  // namespace

bool CFindReplaceDialog::Create(CWnd* owner, std::string_view find, std::string_view replace,
                                uint32_t flags) {
  // A handle, looked up again for each message, so an owner that has gone is simply not told.
  owner_ = owner ? owner->handle() : 0;
  find_ = find;
  replace_ = replace;
  flags_ = flags;
  if (!Create(owner)) return false;
  ShowWindow();
  return true;
}

bool CFindReplaceDialog::OnInitDialog() {
  for (auto [control, text] : {std::pair(kFindWhat, &find_), {kReplaceWith, &replace_}})
    if (CWnd* w = GetDlgItem(control)) w->SetWindowText(*text);
  for (auto& c : kChoices)
    if (auto* b = item<CButton>(c.control)) b->SetCheck((flags_ & c.flag) != 0);
  if (auto* b = item<CButton>(kUp)) b->SetCheck(!SearchDown());
  enableButtons();
  return CDialog::OnInitDialog();
}

void CFindReplaceDialog::enableButtons() {  // there must be something to look for
  CWnd* what = GetDlgItem(kFindWhat);
  for (uint16_t b : std::initializer_list<uint16_t>{IDOK, kReplace, kReplaceAll})
    if (CWnd* w = GetDlgItem(b); w && what) w->EnableWindow(!what->GetWindowText().empty());
}

void CFindReplaceDialog::tell(uint32_t what) {
  for (auto [control, text] : {std::pair(kFindWhat, &find_), {kReplaceWith, &replace_}})
    if (CWnd* w = GetDlgItem(control)) *text = w->GetWindowText();
  // Starts afresh, so one action is set at a time: Replace with Down and Match Case gives 0x10 + 1
  // + 4 = 0x15.
  flags_ = what;
  for (auto& c : kChoices)
    if (auto* b = item<CButton>(c.control); b && b->GetCheck()) flags_ |= c.flag;
  if (CWnd* w = windowFrom(owner_)) w->SendMessage(WM_FINDREPLACE, 0, intptr_t(this));
}
void CFindReplaceDialog::OnCancel() {
  // The owner may destroy the window in its answer, which deletes this object, so after tell only
  // this local copy may be used.
  HWND window = handle();
  tell(FR_DIALOGTERM);
  if (CWnd* w = windowFrom(window)) w->DestroyWindow();  // unless the owner has done it
}

intptr_t CFindReplaceDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kFindWhat, EN_CHANGE): enableButtons(); return 0;
    case command(kReplace): tell(FR_REPLACE); return 0;
    case command(kReplaceAll): tell(FR_REPLACEALL); return 0;
    case command(kHelp): SendMessage(WM_COMMANDHELP); return 0;
  }
  return CDialog::OnMessage(m);
}

}  // namespace vr
