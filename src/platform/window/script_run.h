// What asks the user asks the scripts first.
#pragma once
#include <optional>
#include <string_view>

#include "platform/base/types.h"

namespace vr {

class CWnd;
struct ModalPeer;
struct Peer;

struct ScriptRun {
  static bool waiting();  // scripts or answers are queued: there is somebody to ask
  // The dialog is open: its script runs. Without a script and without a person it is cancelled.
  static void begin(ModalPeer&);
  // A message box with this text: the answer that was queued. None: a person decides, if there is one.
  static std::optional<int> answerTo(std::string_view message);
};

// The control that a step means: one of the dialog's own, or of a bar in it.
CWnd* controlIn(const CWnd&, uint16_t id);

// The mouse and the keys at it, while a test plays them; else nothing.
struct ScriptedMouse {
  Point onScreen;
  uintptr_t keys;  // MK_LBUTTON, MK_SHIFT, MK_CONTROL
  static std::optional<ScriptedMouse> now();
};

// A key that a test's user presses while the program is busy: it waits until the windows are served again.
void pressKeyLater(uint16_t keyCode);

// A click in the middle of a part of the client area. keys: MK_SHIFT, MK_CONTROL; MK_RBUTTON in place of the
// left button. False: the window went meanwhile.
bool clickOn(Peer&, Rect, uintptr_t keys = 0, bool twice = false);

}  // namespace vr
