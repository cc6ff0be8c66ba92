// Where the text of a document stands. Its lines lie one below the other, in twips from the upper left corner
// of the text area; only what callers see is rounded to pixels.
#pragma once
#include "plugins/text/vrpaig80/document.h"
#include "plugins/text/vrpaig80/layout.h"

namespace vr::textEngine {

struct Box {
  int64_t left = 0, top = 0, right = 0, bottom = 0;
};

struct TextPoint {
  int64_t x = 0, y = 0;
};

class TextView {
 public:
  explicit TextView(const Document& document) : document_(document), text_(document.text) {}

  struct LinePlace {
    size_t paragraph = 0, line = 0;  // within the paragraph
    int32_t number = 0;              // of the line, from 0 across the text
    int64_t top = 0;                 // of the paragraph
  };
  // Where two lines meet, `asBegin` takes the offset for the beginning of the second one.
  LinePlace lineAt(int32_t offset, bool asBegin = true) const;
  // A number or a height outside of the text finds its first or its last line.
  LinePlace lineByNumber(int32_t number) const;
  LinePlace lineAtHeight(int64_t y) const;

  // The places of the caret on the line: behind the last one follows a break, or the blank or the letter
  // behind which the line was wrapped.
  Range rangeOf(const LinePlace&) const;
  Box boxOf(const LinePlace&) const;  // as wide as its text
  std::vector<Fragment> fragmentsOf(const LinePlace&) const;
  int32_t offsetOn(const LinePlace&, int64_t x) const;  // the nearest place of the caret
  int64_t baselineOf(const LinePlace&) const;
  int64_t height() const;
  int64_t width() const;  // up to the end of the line that reaches furthest

  int64_t caretX(int32_t offset) const;
  Box letterBox(int32_t offset) const;  // where a line ends: the caret's, without a width
  Box embedBox(const LinePlace&, const Fragment&) const;

  // ---- Pixels
  // Whether a box moves with the scrolled text, and grows with the zoom.
  struct Look {
    bool scrolled = true, zoomed = true;
  };
  EngineRect pixelsOf(const Box&, Look) const;
  TextPoint textPoint(const EnginePoint& seen) const;

 private:
  template <class Contains>
  LinePlace findParagraph(Contains) const;
  const Lines& linesOf(const LinePlace& at) const {
    return text_.linesOf(at.paragraph, document_.lineWidth());
  }
  LinePlace lineIn(LinePlace paragraph, size_t line) const;
  std::optional<Fragment> fragmentAt(int32_t offset) const;

  const Document& document_;
  const Text& text_;
};

}  // namespace vr::textEngine
