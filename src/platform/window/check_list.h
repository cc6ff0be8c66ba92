// List boxes with a check box before each text.
#pragma once
#include "platform/window/controls.h"

namespace vr {

// CLBN_CHKCHANGE tells that the user has changed a check box.
inline constexpr uint16_t CLBN_CHKCHANGE = 40;
inline constexpr uint32_t CLB_GETCHECK = 0x0401, CLB_SETCHECK = 0x0402, CLB_ISENABLED = 0x0403,
                          CLB_ENABLE = 0x0404;

class CCheckListBox : public CListBox {
 public:
  std::string_view windowClass() const override { return "CHECKLISTBOX"; }
  int GetCheck(int row) const { return ask(CLB_GETCHECK, uintptr_t(row)); }  // BST_
  void SetCheck(int row, int state) { SendMessage(CLB_SETCHECK, uintptr_t(row), state); }
  bool IsEnabled(int row) const { return ask(CLB_ISENABLED, uintptr_t(row)); }
  void Enable(int row, bool on = true) { SendMessage(CLB_ENABLE, uintptr_t(row), on); }
};

}  // namespace vr
