// What keys do to a field that shows a text by its mask. The caret is a selection of one position, so that
// typing goes over it and never moves what stands behind; literals are skipped.
#pragma once
#include "designer/parameters/values/edit_mask.h"
#include "platform/window/key_modifiers.h"

namespace vr {

enum class KeyEffect {
  Done,
  Default,  // The key is left to the window. FixCaret puts the caret right behind it.
  Refused,  // Nothing has changed; the user hears a beep.
  Cut,      // Copy, and then Clear.
  Copy,
  Paste,  // Insert what the clipboard has.
  Revert,
};

struct MaskedField {
  const EditMask& mask;
  std::string text;
  int32_t start = 0, end = 0;  // the selection
  int32_t anchor = 0;          // the position from which Shift selects
  bool isReadOnly = false;
  std::optional<int32_t> passed = {};  // the first of the literals that typing has gone over by itself

  KeyEffect Press(uint16_t key, KeyModifiers);
  KeyEffect Type(char32_t);
  void Clear();  // empties the selected positions
  void Insert(std::string_view);

  void SetCaret(int32_t position);
  void FixCaret();  // A selection of nothing becomes a caret.

 private:
  void moveForward(int32_t position) { SetCaret(mask.NextInput(position)); }
  void moveBack(int32_t position) { SetCaret(mask.PreviousInput(position - 1)); }
  void selectTo(int32_t position);
  // Whether Shift has extended the selection towards the beginning, so that its start is the end that moves.
  bool isExtendedBack() const { return anchor > start && anchor == end - 1; }
  bool takePassedLiteral(char32_t);
  KeyEffect moveSideways(bool right, bool select);
  KeyEffect moveToEnd(int32_t position, bool select);
  void eraseBack();
};

}  // namespace vr
