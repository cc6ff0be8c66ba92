#include "designer/parameters/values/masked_field.h"

#include <algorithm>

#include "framework/base/text.h"
#include "platform/window/message.h"

namespace vr {

// ---- Caret and selection

void MaskedField::SetCaret(int32_t position) {
  start = anchor = std::clamp(position, 0, mask.GetPositionCount());
  end = std::min(start + 1, mask.GetPositionCount());
}

void MaskedField::FixCaret() {
  if (start == end) SetCaret(start);
}

// Selects from the anchor to the position, with both.
void MaskedField::selectTo(int32_t position) {
  position = std::clamp(position, 0, std::max(mask.GetPositionCount() - 1, 0));
  start = std::min(anchor, position);
  end = std::min(std::max(anchor, position) + 1, mask.GetPositionCount());
}

KeyEffect MaskedField::moveSideways(bool right, bool select) {
  const bool isBack = isExtendedBack();
  if (select) {
    if (!isBack) anchor = start;
    selectTo((isBack || start == end ? start : end - 1) + (right ? 1 : -1));
  } else if (end - start > 1) {
    SetCaret(isBack ? start : end);
  } else if (right) {
    moveForward(start + 1);
  } else {
    moveBack(start);
  }
  return KeyEffect::Done;
}

KeyEffect MaskedField::moveToEnd(int32_t position, bool select) {
  if (!select) {
    SetCaret(position);
  } else {
    if (!isExtendedBack()) anchor = start;
    selectTo(position);
  }
  return KeyEffect::Done;
}

// ---- Changes

void MaskedField::Clear() {
  if (isReadOnly || start == end) return;
  const int32_t count = end - start;
  text = mask.ClearPositions(text, start, count);
  count == 1 ? moveBack(end) : moveForward(start);  // A caret stays, unless it is on a literal.
}

void MaskedField::eraseBack() {
  if (isReadOnly) return;
  if (end - start <= 1) {
    const int32_t before = start;
    moveBack(start);
    if (start >= before) return;  // There is no position before the first one.
  }
  Clear();
}

void MaskedField::Insert(std::string_view pasted) {
  if (isReadOnly) return;
  text = mask.ClearPositions(text, start, end - start);
  int32_t behind = start;
  text = mask.InsertText(text, pasted, behind);
  moveForward(behind);
}

// ---- Keys

KeyEffect MaskedField::Press(uint16_t key, KeyModifiers held) {
  if (!key || held.alt) return KeyEffect::Default;
  switch (key) {
    case VK_LEFT:
    case VK_RIGHT: return held.ctrl ? KeyEffect::Default : moveSideways(key == VK_RIGHT, held.shift);
    case VK_UP:
    case VK_DOWN: return KeyEffect::Done;
    case VK_HOME: return moveToEnd(0, held.shift);
    case VK_END: return moveToEnd(mask.GetPositionCount(), held.shift);
    case VK_DELETE:
      if (held.shift) return KeyEffect::Cut;
      Clear();
      return KeyEffect::Done;
    case VK_BACK: eraseBack(); return KeyEffect::Done;
    case VK_INSERT: return held.ctrl ? KeyEffect::Copy : held.shift ? KeyEffect::Paste : KeyEffect::Default;
    case VK_ESCAPE: return KeyEffect::Revert;
  }
  if (!held.ctrl) return KeyEffect::Default;
  switch (key) {
    case 'X': return KeyEffect::Cut;
    case 'C': return KeyEffect::Copy;
    case 'V': return KeyEffect::Paste;
    case 'Z': return KeyEffect::Done;  // Nothing is undone.
  }
  return KeyEffect::Default;
}

// Many people type the literals too. Behind "12" in "00/00/00" the caret stands behind the slash already, and
// their slash must neither lead on to the last part nor count as a character of the next.
bool MaskedField::takePassedLiteral(char32_t c) {
  if (!passed || start != mask.NextInput(*passed)) return false;
  for (int32_t literal = *passed; literal < start; ++literal)
    if (mask.FindLiteral(literal, c) == literal) {
      passed = literal + 1;
      return true;
    }
  return false;
}

KeyEffect MaskedField::Type(char32_t c) {
  if (isReadOnly) return KeyEffect::Done;
  if (end - start > 1) {
    text = mask.ClearPositions(text, start, end - start);
    passed = start;
    moveForward(start);
  }
  if (takePassedLiteral(c)) return KeyEffect::Done;
  // Home and the mouse can lead to a literal: typing it goes on behind it, as typing anything else does.
  if (mask.FindLiteral(start, c) == start) {
    moveForward(start);
    return KeyEffect::Done;
  }
  const int32_t place = mask.NextInput(start);
  if (const auto typed = mask.Typed(place, c)) {
    QMString::SetCharAt(text, place, *typed);
    passed = place + 1;
    moveForward(place + 1);
    return KeyEffect::Done;
  }
  const int32_t literal = mask.FindLiteral(place, c);
  if (literal == kNotFound) return KeyEffect::Refused;
  moveForward(literal + 1);
  return KeyEffect::Done;
}

}  // namespace vr
