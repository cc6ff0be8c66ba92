/*
 * Translates between the toolkit's keys and VK_ codes and tells which keys are held. Both
 * directions search the same two tables and take the first row that matches, so the order of the
 * rows matters. Held keys come from the scripted mouse while one is playing, otherwise from the
 * application's latest input event.
 */
#include "platform/window/keys.h"

#include <QGuiApplication>
#include <QKeyEvent>

#include "platform/window/internal.h"
#include "platform/window/key_modifiers.h"
#include "platform/window/script_run.h"

namespace vr {

namespace {
struct Key {
  uint16_t code;
  int toolkit;
};
// The first row of a code is the key that a script presses. Letters and digits are the same in both. The
// codes from 0xBA on are the punctuation keys of an American keyboard.
constexpr Key kKeys[] = {
    {VK_BACK, Qt::Key_Backspace},   {VK_TAB, Qt::Key_Tab},        {VK_TAB, Qt::Key_Backtab},
    {VK_RETURN, Qt::Key_Return},    {VK_RETURN, Qt::Key_Enter},   {VK_SHIFT, Qt::Key_Shift},
    {VK_CONTROL, Qt::Key_Control},  {VK_MENU, Qt::Key_Alt},       {VK_PAUSE, Qt::Key_Pause},
    {VK_CAPITAL, Qt::Key_CapsLock}, {VK_ESCAPE, Qt::Key_Escape},  {VK_SPACE, Qt::Key_Space},
    {VK_PRIOR, Qt::Key_PageUp},     {VK_NEXT, Qt::Key_PageDown},  {VK_END, Qt::Key_End},
    {VK_HOME, Qt::Key_Home},        {VK_LEFT, Qt::Key_Left},      {VK_UP, Qt::Key_Up},
    {VK_RIGHT, Qt::Key_Right},      {VK_DOWN, Qt::Key_Down},      {VK_INSERT, Qt::Key_Insert},
    {VK_DELETE, Qt::Key_Delete},    {0xBA, Qt::Key_Semicolon},    {0xBB, Qt::Key_Plus},
    {0xBB, Qt::Key_Equal},          {0xBC, Qt::Key_Comma},        {0xBD, Qt::Key_Minus},
    {0xBE, Qt::Key_Period},         {0xBF, Qt::Key_Slash},        {0xDB, Qt::Key_BracketLeft},
    {0xDC, Qt::Key_Backslash},      {0xDD, Qt::Key_BracketRight}, {0xDE, Qt::Key_Apostrophe},
};
// Kept apart because the same toolkit keys mean other codes on the main keyboard: Key_Plus is
// VK_ADD here but 0xBB in kKeys.
constexpr Key kNumberPad[] = {
    {VK_MULTIPLY, Qt::Key_Asterisk}, {VK_ADD, Qt::Key_Plus},      {VK_SUBTRACT, Qt::Key_Minus},
    {VK_DECIMAL, Qt::Key_Period},    {VK_DECIMAL, Qt::Key_Comma}, {VK_DIVIDE, Qt::Key_Slash},
};
}  // namespace

// The number pad is tried first: Key_5 gives VK_NUMPAD0 + 5 with the keypad modifier and plain '5'
// without it. Keypad keys that are not found there, such as Enter, go on to kKeys.
uint16_t keyCode(const QKeyEvent& e) {
  int key = e.key();
  if (e.modifiers() & Qt::KeypadModifier) {
    if (key >= Qt::Key_0 && key <= Qt::Key_9) return uint16_t(VK_NUMPAD0 + key - Qt::Key_0);
    for (auto& k : kNumberPad)
      if (k.toolkit == key) return k.code;
  }
  if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z)) return uint16_t(key);
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return uint16_t(VK_F1 + key - Qt::Key_F1);
  for (auto& k : kKeys)
    if (k.toolkit == key) return k.code;
  return 0;
}

// The way back loses detail: VK_RETURN gives Key_Return and not Key_Enter, and VK_NUMPAD0 + 3
// gives a plain Key_3. A code found nowhere is returned as it is, which suits letters and digits.
int toolkitKey(uint16_t code) {
  if (code >= VK_F1 && code < VK_F1 + 24) return Qt::Key_F1 + code - VK_F1;
  if (code >= VK_NUMPAD0 && code < VK_NUMPAD0 + 10) return Qt::Key_0 + code - VK_NUMPAD0;
  for (auto& k : kKeys)
    if (k.code == code) return k.toolkit;
  for (auto& k : kNumberPad)
    if (k.code == code) return k.toolkit;
  return code;
}

bool isDialogKey(uint16_t code) {
  // The arrows have consecutive codes, in the order left, up, right, down.
  return code == VK_TAB || code == VK_RETURN || code == VK_ESCAPE || (code >= VK_LEFT && code <= VK_DOWN);
}

// Other keys have no bit here, so GetKeyState() reports Alt and the right button as up while a
// scripted mouse is playing.
static uintptr_t mouseKeyOf(int key) {
  return key == VK_SHIFT ? MK_SHIFT : key == VK_CONTROL ? MK_CONTROL : key == VK_LBUTTON ? MK_LBUTTON : 0;
}

// The answer is negative while the key is held.
int16_t GetKeyState(int key) {
  if (const auto played = ScriptedMouse::now()) return played->keys & mouseKeyOf(key) ? -128 : 0;
  if (!needApplication()) return 0;
  auto modifiers = QGuiApplication::keyboardModifiers();  // They are those of the latest event, not of now.
  auto buttons = QGuiApplication::mouseButtons();
  // Keys beyond these five count as up.
  bool down = (key == VK_SHIFT && modifiers & Qt::ShiftModifier) ||
              (key == VK_CONTROL && modifiers & Qt::ControlModifier) ||
              (key == VK_MENU && modifiers & Qt::AltModifier) ||
              (key == VK_LBUTTON && buttons & Qt::LeftButton) ||
              (key == VK_RBUTTON && buttons & Qt::RightButton);
  // As 16 bits, -128 is 0xFF80, so a test with 0x8000 sees a held key as well as a test for less
  // than zero.
  return down ? -128 : 0;
}

KeyModifiers GetHeldModifiers() {
  return {GetKeyState(VK_SHIFT) < 0, GetKeyState(VK_CONTROL) < 0, GetKeyState(VK_MENU) < 0};
}

}  // namespace vr
