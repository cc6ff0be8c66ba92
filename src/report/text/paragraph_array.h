// The paragraphs of one text: those of a design, of a text formatted for a record, or of a field's value. The
// pieces of a text that goes on over several pages share it. Also called RDParagraphElementArray and
// RDParagraphLinesArray, since a formatted paragraph holds its own elements and lines.
//
// Lines are numbered through the whole text. A paragraph that has no lines yet ends every walk over them.
#pragma once
#include "report/text/paragraph.h"

namespace vr {

constexpr bool isTurned(uint16_t rotation) {  // its lines run up or down the page
  return rotation == 90 || rotation == 270;
}

struct LinesThatFit {
  uint32_t lines = 0;
  int32_t height = 0;
  bool operator==(const LinesThatFit&) const = default;
};

class RDParagraphArray : public QMOwnerArray<RDParagraph>, public RefCounted {
 public:
  void Assign(RDParagraphArray&& other) { QMOwnerArray::operator=(std::move(other)); }
  RDParagraph& Last() const { return *GetAt(GetSize() - 1); }
  std::string GetText(bool lineFeeds = false) const;  // "[]" stands for a field

  // Each paragraph has the height that those before it leave. Answers false if the height ran out.
  bool BreakAllParagraphs(LineRoom);
  uint32_t GetTotalLineCount() const;
  int32_t GetLinesHeight(LineRange = {}) const;
  // Counts the lines of the range that fit. `printed` is the height of the lines before the range.
  LinesThatFit GetLinesThatFit(int32_t available, LineRange, int32_t printed) const;

  // Draws the lines that have been made. The rotation is 0, 90 or 270 degrees; the box is as it stands on the
  // page.
  void DrawLines(QMDrawContext&, const Rect& box, const TextDrawing& = {}, uint16_t rotation = 0) const;
  // Heights count from the top of the range's first line.
  // Who reads a page takes the last paragraph of what goes on at the next one for a part of a longer one. So
  // an empty one follows if it ends with the page.
  ErrorCode SaveFormattedLines(QMTSLVStream&, LineRange = {}, std::optional<int32_t> alignment = {},
                               bool goesOn = false) const;

 private:
  template <class Visit>
  void forEachPart(LineRange, Visit) const;
};

}  // namespace vr
