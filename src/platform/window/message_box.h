#pragma once
#include <string_view>

#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t MB_OK = 0, MB_OKCANCEL = 1, MB_YESNOCANCEL = 3, MB_YESNO = 4, MB_ICONSTOP = 0x10,
                          MB_ICONQUESTION = 0x20, MB_ICONEXCLAMATION = 0x30, MB_ICONINFORMATION = 0x40,
                          MB_DEFBUTTON2 = 0x100, MB_DEFBUTTON3 = 0x200, MB_TASKMODAL = 0x2000;

// Answers the button: IDOK, IDYES ... Without an owner the window in use owns it; all others are disabled
// meanwhile, so MB_TASKMODAL adds nothing. Any thread may ask. Whoever closes it without an answer, or cannot
// be asked, has chosen the last of its buttons.
int MessageBox(CWnd* owner, std::string_view text, std::string_view caption, uint32_t style = MB_OK);

}  // namespace vr
