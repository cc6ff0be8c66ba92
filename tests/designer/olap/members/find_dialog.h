// "Find Field Name", which the dialogs about members share.
#pragma once
#include "platform/window/script.h"

namespace vr {

inline void queueSearch(std::string text) {
  DialogScript(16715).setText(17291, std::move(text)).press(IDOK).queue();
}

}  // namespace vr
