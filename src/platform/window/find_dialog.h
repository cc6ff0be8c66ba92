// Find and replace: a dialog that stays open while its owner searches. Its template is the owner's, with the
// ids that formulaFindDialog has (res/dialogs/find-in-formula.res).
//
// A press of a button comes to the owner as WM_FINDREPLACE with the dialog in lParam:
//
//   auto& d = *reinterpret_cast<CFindReplaceDialog*>(m.lParam);
//   if (d.IsTerminating()) find_ = nullptr;
//   if (d.FindNext()) search(d.GetFindString(), d.SearchDown(), d.MatchCase());
//
// Made by new; it deletes itself when its window is gone.
#pragma once
#include <string>
#include <string_view>

#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t WM_FINDREPLACE = 0xC000;
inline constexpr uint32_t FR_DOWN = 1, FR_WHOLEWORD = 2, FR_MATCHCASE = 4, FR_FINDNEXT = 8, FR_REPLACE = 0x10,
                          FR_REPLACEALL = 0x20, FR_DIALOGTERM = 0x40;

class CFindReplaceDialog : public CDialog {
 public:
  explicit CFindReplaceDialog(uint16_t templateId) : CDialog(templateId) {}
  using CDialog::Create;
  bool Create(CWnd* owner, std::string_view find, std::string_view replace = {}, uint32_t flags = FR_DOWN);

  // What the owner reads, as it was when the button was pressed.
  const std::string& GetFindString() const { return find_; }
  const std::string& GetReplaceString() const { return replace_; }
  bool SearchDown() const { return flags_ & FR_DOWN; }
  bool MatchCase() const { return flags_ & FR_MATCHCASE; }
  bool FindNext() const { return flags_ & FR_FINDNEXT; }
  bool ReplaceCurrent() const { return flags_ & FR_REPLACE; }
  bool ReplaceAll() const { return flags_ & FR_REPLACEALL; }
  bool IsTerminating() const { return flags_ & FR_DIALOGTERM; }

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void OnOK() override { tell(FR_FINDNEXT); }
  void OnCancel() override;
  void PostNcDestroy() override { delete this; }

 private:
  void tell(uint32_t what);
  void enableButtons();
  HWND owner_ = 0;
  std::string find_, replace_;
  uint32_t flags_ = 0;
};

}  // namespace vr
