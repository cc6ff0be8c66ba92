// Menus as the toolkit shows them.
#pragma once
#include <functional>

#include "platform/window/menu.h"

class QMenu;

namespace vr {

// Keeps the view like the menu: before it opens, the owner may change the menu by WM_INITMENUPOPUP.
// `position` is that in the menu around it.
void showPopup(QMenu& view, CMenu&, int position, HWND owner, std::function<void(uint16_t command)> chosen);

}  // namespace vr
