// What tests do beyond the steps of DialogScript: functions for DialogScript::step, and the mouse in any
// window.
#pragma once
#include <functional>
#include <vector>

#include "platform/window/script.h"

namespace vr {

// Opens the context menu of a control, 0: of the dialog, by the keyboard. DialogScript::answer chooses in it.
std::function<bool(CDialog&)> contextMenu(uint16_t control = 0);

// Chooses in the menu of a frame: "Insert|Text Object". The beginning of an item's text will do. It fails
// when there is no such item, or when it is grey.
std::function<bool(CDialog&)> chooseInMenu(std::string path);

// Works on a page of a sheet or on another dialog within this one; the page is chosen by its tab unless it is
// shown:
//   DialogScript(17006).step("border", onPage(DialogScript(16431).check(16521))).press(IDOK)
std::function<bool(CDialog&)> onPage(DialogScript);

// Presses the left button at the first point, and releases it at the last. Client coordinates.
void dragMouse(CWnd&, const std::vector<Point>& path);
// The same across several windows, with MK_CONTROL or MK_SHIFT held. What has the mouse gets it wherever it
// is. Meanwhile GetCursorPos and GetKeyState tell what this user does. `beforeRelease` runs when all but that
// is done.
struct MousePlace {
  CWnd* window;
  Point at;
};
void dragMouse(const std::vector<MousePlace>& path, uintptr_t keys = 0,
               std::function<void()> beforeRelease = {});
// A click with MK_RBUTTON opens the context menu, as it does for a person; `keys` may have MK_SHIFT and
// MK_CONTROL too.
void clickMouse(CWnd&, Point, uintptr_t keys = 0, bool twice = false);
void clickWithFocus(CWnd&, Point);  // Also brings the keyboard there, where the control takes it.
// Types a text with dead keys or an input method. These may show something else until the text is finished,
// and replace characters before the caret.
void composeText(const std::string&, const std::string& shownBefore = {}, int replaced = 0);
void hoverMouse(CWnd&, Point);  // moves it there with no button held; a popup hears of places outside, too
void turnWheel(CWnd&, int notches);  // with the mouse over its middle; towards the person is negative

// Lets windows look as on a desktop with dark colours, or as they did before.
void useDarkPalette(bool dark);

}  // namespace vr
