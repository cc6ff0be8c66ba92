// Picks a row of a drop-down list as a user does: opens the list, goes to the row and presses Enter.
// DialogScript::select leaves the list closed.
#pragma once
#include "platform/window/controls.h"
#include "platform/window/script.h"

namespace vr {

inline std::function<bool(CDialog&)> picks(uint16_t control, const std::string& text) {
  return [=](CDialog& dialog) {
    auto& box = *dialog.item<CComboBox>(control);
    const auto press = [&](const std::string& keys) {
      DialogScript(dialog.templateId()).keys(keys).run(dialog);
    };
    box.SetFocus();
    press("{F4}");  // Some lists are only filled now.
    const int row = box.FindStringExact(-1, text);
    std::string keys = "{Home}";
    for (int i = 0; i < row; ++i) keys += "{Down}";
    press(keys + "{Enter}");
    return row >= 0 && !box.GetDroppedState();
  };
}

}  // namespace vr
