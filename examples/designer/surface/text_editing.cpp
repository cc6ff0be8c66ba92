/*
 * Stands between the surface and the report's text editor for as long as one text is edited:
 * construction starts the session, destruction ends it. Keys, mouse messages, pastes and fields
 * are turned into calls on the text object, in pixels of the surface's window. Since the editor
 * keeps its own idea of position and zoom, followView() brings it up to date first. handle()
 * returns false for whatever is not the text's, which leaves the message to the caller.
 */
#include "designer/surface/text_editing.h"

#include "designer/surface/inserting.h"
#include "designer/surface/surface.h"
#include "platform/base/text.h"
#include "platform/ole/ole.h"
#include "platform/window/key_modifiers.h"

using namespace vr;
using client::ReportObject;

TextEditing::TextEditing(Surface& surface, const ReportObject& text, Point pixel)
    : surface_(surface),
      object_(text),
      text_(text.as<client::DTextObject>()),
      drawnBy_(surface.bands().drawerOf(text)) {
  const Rect area = surface_.pixelsOf(surface_.bands().contentOf(object_));
  // This passes the rectangle but not the zoom, so followView() must come before the click is
  // placed.
  text_.startEditing(int32_t(surface_.handle()), area.left, area.top, area.right, area.bottom);
  followView();
  // A press and a release at one pixel make a click, which sets the caret.
  text_.handleLButtonDown(int32_t(surface_.handle()), MK_LBUTTON, pixel.x, pixel.y);
  text_.handleLButtonUp(0, pixel.x, pixel.y);
}

TextEditing::~TextEditing() {
  try {
    // A failure that left a destructor would end the program, so it stops here.
    text_.endEditing();
  } catch (const client::Failure&) {
    // The object is gone.
  }
}

bool TextEditing::contains(Point pixel) const {
  // The paper is asked too, because a text scrolled under the headings still has its rectangle
  // there.
  return surface_.isOnPaper(pixel) &&
         surface_.pixelsOf(surface_.bands().contentOf(object_)).inflated(1, 1).contains(pixel);
}

// The surface may have scrolled, and the text may have grown, since the editor was told where it is.
void TextEditing::followView() {
  const Rect area = surface_.pixelsOf(surface_.bands().contentOf(object_));
  const Scale& scale = surface_.scale();
  // Nothing is sent while both are unchanged, so calling this for every key is cheap.
  if (area == shown_ && scale.percent() == scale_.percent()) return;
  shown_ = area;
  scale_ = scale;
  text_.handleOnScroll(scale.numerator, scale.denominator, area.left, area.top, area.right, area.bottom);
}

// ---- Keys

void TextEditing::press(uint16_t key, bool shift, bool control) {
  followView();
  text_.handleOnKeyDown(int16_t(key), shift, control, /*altDown=*/false);
}

void TextEditing::type(char32_t character) {
  followView();
  std::string typed;
  appendCharacter(typed, character);
  // The editor takes UTF-16 units, so U+1F600 goes as two calls, 0xD83D and 0xDE00. The cast keeps
  // the bits, though the number turns negative.
  for (const char16_t unit : toUtf16(typed)) text_.handleOnChar(int16_t(unit));
}

// ---- The mouse

// A click elsewhere ends the editing, and is the surface's.
bool TextEditing::onPress(const Msg& m) {
  if (!contains(m.point())) return false;
  surface_.SetFocus();
  followView();
  // From here moves and the release go to the editor even outside the text, so a selection can be
  // dragged past its edge.
  isPressed_ = true;
  if (m.id == WM_LBUTTONDBLCLK)
    text_.handleDoubleClick(int16_t(m.wParam), m.point().x, m.point().y);
  else
    text_.handleLButtonDown(int32_t(surface_.handle()), int16_t(m.wParam), m.point().x, m.point().y);
  return true;
}

bool TextEditing::handle(const Msg& m) {
  const KeyModifiers held = GetHeldModifiers();
  switch (m.key()) {
    case WM_KEYDOWN:
      // Escape is refused, so that the caller can act on it.
      if (m.wParam == VK_ESCAPE) return false;
      press(uint16_t(m.wParam), held.shift, held.ctrl);
      return true;
    case WM_CHAR: type(char32_t(m.wParam)); return true;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: return onPress(m);
    case WM_MOUSEMOVE:
      if (!isPressed_ && !contains(m.point())) return false;
      text_.handleMouseMove(int16_t(m.wParam), m.point().x, m.point().y);
      return true;
    case WM_LBUTTONUP:
      // A release counts only after a press that onPress() took; the exchange also ends the drag.
      if (!std::exchange(isPressed_, false)) return false;
      text_.handleLButtonUp(int16_t(m.wParam), m.point().x, m.point().y);
      return true;
  }
  return false;
}

// ---- The clipboard

bool TextEditing::hasSelection() const {
  int32_t begin = 0, end = 0;
  text_.getSelection(begin, end);
  // Equal ends are a mere caret.
  return begin != end;
}
void TextEditing::copy() {
  text_.copyTextToClipboard();
}
void TextEditing::paste() {
  followView();
  if (const std::optional<std::string> copied = clipboard()->data(CF_UNICODETEXT))
    text_.performPaste(*copied);
}
void TextEditing::remove() {
  press(VK_DELETE);
}
void TextEditing::selectAll() {
  // Ctrl+Home drops the old selection and goes to the start; Ctrl+Shift+End then extends from
  // there to the end.
  press(VK_HOME, /*shift=*/false, /*control=*/true);
  press(VK_END, /*shift=*/true, /*control=*/true);
}

// ---- Fields

void TextEditing::insert(const DraggedField& dragged) {
  followView();
  const auto window = int32_t(surface_.handle());
  if (dragged.special)
    text_.insertSpecialVarField(window, *dragged.special);
  else
    text_.insertEmbeddedField(window, dragged.field);
  surface_.SetFocus();  // Whoever was typing goes on.
}

void TextEditing::aim(Point pixel) {
  followView();
  text_.setSelectionByPoint(pixel.x, pixel.y);
  // followView() has just renewed shown_, so this covers the text where it is now.
  surface_.InvalidateRect(shown_);
}
