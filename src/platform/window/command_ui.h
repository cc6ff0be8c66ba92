// Whether a command can be run now, and how it is shown. The window that runs commands is asked before a menu
// opens, before a key runs one, and while a frame has nothing else to do:
//
//   case update(kSave): commandUi(m).Enable(IsModified()); return 1;
//
// A command that no window answers for stays as it is.
#pragma once
#include <string>
#include <string_view>

#include "platform/window/window.h"

namespace vr {

inline constexpr uint16_t CN_UPDATE_COMMAND_UI = 0xFFFF;  // the code of a WM_COMMAND whose lParam is a CCmdUI

constexpr uint64_t update(uint16_t commandId) {
  return command(commandId, CN_UPDATE_COMMAND_UI);
}

struct CCmdUI {
  uint16_t id = 0;
  bool enabled = true, checked = false;
  std::string text;

  void Enable(bool on = true) { enabled = on; }
  void SetCheck(bool on = true) { checked = on; }
  void SetText(std::string_view t) { text = t; }
  bool AskWindow(CWnd& w) {  // false: it does not know the command
    return w.SendMessage(WM_COMMAND, id | uintptr_t(CN_UPDATE_COMMAND_UI) << 16, intptr_t(this)) != 0;
  }
};
inline CCmdUI& commandUi(const Msg& m) {
  return *reinterpret_cast<CCmdUI*>(m.lParam);
}

}  // namespace vr
