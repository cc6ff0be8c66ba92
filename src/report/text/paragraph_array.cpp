/*
 * Treats the lines of several paragraphs as one list. Counting, measuring, drawing and saving go
 * through forEachPart, which turns a range of the whole text into line numbers of each paragraph
 * and adds up the heights of the parts. BreakAllParagraphs has to make the lines before the others
 * can find them.
 */
#include "report/text/paragraph_array.h"

#include "framework/draw/scale.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

std::string withLineFeeds(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    result += text[i];
    // A pair of both characters stays as it is: "a\rb\r\n" becomes "a\r\nb\r\n". A carriage return
    // at the very end gets its line feed too.
    if (text[i] == '\r' && !text.substr(i + 1).starts_with('\n')) result += '\n';
  }
  return result;
}

}  // namespace

std::string RDParagraphArray::GetText(bool lineFeeds) const {
  std::string text;
  for (auto& paragraph : *this)
    for (auto& element : paragraph->GetElements())
      text += element->IsFieldElement() ? std::string_view("[]") : element->GetText();
  // Done on the joined text, so that a pair split between two elements still counts as one break.
  return lineFeeds ? withLineFeeds(text) : text;
}

bool RDParagraphArray::BreakAllParagraphs(LineRoom room) {
  for (auto& paragraph : *this) {
    // The paragraphs behind the one that ran out of height are not broken in this call.
    if (!paragraph->BreakIntoLines(room)) return false;
    room.height = toTwips(int64_t(room.height) - paragraph->GetHeight());
  }
  return true;
}

// visit(paragraph, its own lines that lie in the range, how far they are below the range's first line) for
// each that has some there, until it answers false.
template <class Visit>
void RDParagraphArray::forEachPart(LineRange range, Visit visit) const {
  const uint32_t limit = range.limit ? range.limit : UINT32_MAX;
  uint32_t before = 0;
  int64_t top = 0;
  for (auto& paragraph : *this) {
    const uint32_t count = paragraph->GetLineCount();
    if (!count || before >= limit) return;
    // For the range 3 to 8 and paragraphs of 4 and 6 lines, the first gives {3, 4} and the second
    // {0, 4}. The inner minimum keeps the unsigned difference from wrapping once the range has
    // begun.
    const LineRange own{range.first - std::min(range.first, before), std::min(limit - before, count)};
    before += count;
    if (own.first >= own.limit) continue;
    if (!visit(*paragraph, own, top)) return;
    // Only visited parts add to the height, so it counts from the first line of the range, not of
    // the text.
    top += int64_t(paragraph->GetLineTop(own.limit)) - paragraph->GetLineTop(own.first);
  }
}

uint32_t RDParagraphArray::GetTotalLineCount() const {
  uint32_t count = 0;
  forEachPart({}, [&](const RDParagraph&, LineRange own, int64_t) {
    count += own.limit;
    return true;
  });
  return count;
}

int32_t RDParagraphArray::GetLinesHeight(LineRange range) const {
  int64_t height = 0;
  forEachPart(range, [&](const RDParagraph& paragraph, LineRange own, int64_t top) {
    // Replaces the sum instead of adding to it, as `top` already holds the parts before.
    height = top + paragraph.GetLineTop(own.limit) - paragraph.GetLineTop(own.first);
    return true;
  });
  return toTwips(height);
}

LinesThatFit RDParagraphArray::GetLinesThatFit(int32_t available, LineRange range, int32_t printed) const {
  // What was printed of the first line, if the pieces before did not end between two lines.
  const int64_t above = int64_t(printed) - (range.first ? GetLinesHeight({0, range.first}) : 0);
  LinesThatFit fit;
  forEachPart(range, [&](const RDParagraph& paragraph, LineRange own, int64_t top) {
    for (uint32_t line = own.first; line < own.limit; ++line) {
      const int64_t bottom = top + paragraph.GetLineTop(line + 1) - paragraph.GetLineTop(own.first) - above;
      // Ends the walk over all paragraphs, so a smaller line further down is not counted.
      if (bottom > available) return false;
      fit = {fit.lines + 1, toTwips(bottom)};
    }
    return true;
  });
  return fit;
}

void RDParagraphArray::DrawLines(QMDrawContext& context, const Rect& box, const TextDrawing& drawing,
                                 uint16_t rotation) const {
  const bool turned = isTurned(rotation);
  QMRotation frame;
  frame.Set(box, rotation);
  // Lines are laid out in the upright box, and the frame goes along to turn them back onto the
  // page.
  const Rect upright = turned ? frame.UnrotateRect(box) : box;
  forEachPart(drawing.lines, [&](const RDParagraph& paragraph, LineRange own, int64_t top) {
    Rect rest = upright;
    rest.top = toTwips(rest.top + top);
    if (rest.top >= rest.bottom) return false;
    paragraph.DrawLines(context, rest, {own, drawing.alignment, drawing.colour}, turned ? &frame : nullptr);
    return true;
  });
}

ErrorCode RDParagraphArray::SaveFormattedLines(QMTSLVStream& stream, LineRange range,
                                               std::optional<int32_t> alignment, bool goesOn) const {
  ErrorCode failure = 0;
  const RDParagraph* ended = nullptr;
  uint32_t end = 0;
  forEachPart(range, [&](const RDParagraph& paragraph, LineRange own, int64_t top) {
    bool last = false;
    // The offset plus the top of a line in its paragraph gives its distance from the range's first
    // line. It is negative when the paragraph's earlier lines are left out and nothing stands
    // above.
    failure = paragraph.SaveFormattedLines(stream, last, toTwips(top - paragraph.GetLineTop(own.first)), own,
                                           alignment);
    end = own.limit;
    // Set anew for each part, so after the walk it tells only whether the last one ended at a
    // paragraph's end or a line break.
    ended =
        last || (end < paragraph.GetLineCount() && paragraph.StartsAfterBreak(end)) ? &paragraph : nullptr;
    return !failure;
  });
  if (failure || !ended || !goesOn) return failure;
  bool last = false;
  // The range {end, end} holds no lines, which makes the empty paragraph.
  return ended->SaveFormattedLines(stream, last, 0, {end, end}, alignment);
}

}  // namespace vr
