// An edit for program text. The program colours its lines, and a margin shows which of them are marked.
//
//   CCodeEdit edit;
//   edit.Create(this, box, kText);
//   edit.SetColouring([](std::string_view line, int before, std::vector<ColouredSpan>& spans) {
//     ...                     // fills in the spans, in the order of the line
//     return stateAtItsEnd;   // which the next line gets as `before`; the first one gets 0
//   });
//
// A line is coloured when it is first shown, and again when it or the state before it has changed.
// Everything else is as in an edit of several lines, but that the Tab key writes a tab, and that long lines
// are scrolled, not wrapped.
#pragma once
#include <functional>
#include <string_view>
#include <vector>

#include "platform/window/controls.h"

namespace vr {

struct ColouredSpan {
  size_t start, length;  // bytes of the line
  Color text, background;
};
using LineColouring = std::function<int(std::string_view line, int before, std::vector<ColouredSpan>&)>;

enum class CaretMove : uint8_t {
  Left,
  Right,
  Up,
  Down,
  WordLeft,
  WordRight,
  LineStart,
  LineEnd,
  PageUp,
  PageDown,
  TextStart,
  TextEnd
};

struct CodeSearch {
  std::string_view text;  // within one line
  bool matchCase = false;
  bool down = true;
};

class CCodeEdit : public CEdit {
 public:
  struct Colours {
    Color text, background, selection, selectionBackground;
  };

  std::string_view windowClass() const override { return "CODEEDIT"; }
  void SetColours(const Colours&);
  void SetColouring(LineColouring);  // Colours all lines anew. An empty function leaves them plain.
  void SetTabSize(int characters);

  bool CanUndo() const;
  bool CanRedo() const;
  bool CanPaste() const;
  void Redo();

  int GetCaretLine() const;  // from 0; the caret may stand at either end of the selection
  void MoveCaret(CaretMove, bool extendSelection = false);
  // Selects the next match behind the selection, or before it. False: there is none, and nothing changes.
  bool Find(const CodeSearch&);
  bool IsSelected(const CodeSearch&) const;  // whether the selection is a match
  // Replaces all matches in one step, and answers how many there were. The caret stays where it was.
  int ReplaceAll(CodeSearch, std::string_view with);
  std::vector<int> FindLines(CodeSearch) const;  // all that have a match, from 0

  std::vector<int> GetBookmarks() const;  // the lines that have one
  void SetBookmark(int line, bool on = true);
};

}  // namespace vr
