// Breaks a paragraph into lines. A line is made in two passes: the first finds where it ends, and may move
// that end back and forth; the second measures what is on it, and settles its tabs for good.
//
//   segment   a part of an element, from one boundary to the next (paragraph_element.h)
//   place     a boundary, or an offset in the segment behind it (line_record.h)
//   piece     the text between two places of one element (line_runs.h)
//   run       a piece that ends at a tab, at a line break or with its element
//   gap       a segment of spaces, which a justified line widens
#include "framework/base/search.h"
#include "platform/draw/beginnings.h"
#include "platform/draw/letters_together.h"
#include "platform/draw/line_wrap.h"
#include "report/text/line_runs.h"
#include "report/text/paragraph.h"

namespace vr {
namespace {

constexpr int64_t kOneLineInTenths = 12;     // A text with room for less than 1.2 lines is kept on one.
constexpr int64_t kExactAscentInTenths = 8;  // where the baseline lies in a line of exact height

// Moves along one line. The text behind a centre, right or decimal tab is placed as if the tab had no width,
// and shifted when all of it is known.
class LinePen {
 public:
  LinePen(Elements elements, const ParagraphFormat& format, int32_t width, bool afterBreak,
          std::vector<int32_t>* tabs = nullptr)
      : x(int64_t(format.leftIndent) + (afterBreak ? format.firstLineIndent : 0)),
        right(std::max(int64_t(width) - format.rightIndent, x + 1)),
        elements_(elements),
        format_(format),
        afterBreak_(afterBreak),
        tabs_(tabs) {}

  int64_t x;
  const int64_t right;

  void passTab(TextPlace behind) {
    const RDTabStop stop = nextStop();
    if (stop.alignment == TabAlignment::Centre || stop.alignment == TabAlignment::Right ||
        stop.alignment == TabAlignment::Decimal)
      open_ = {stop, x, behind};
    else
      keepTab(x = stop.position);
  }

  // Answers the decimal point at which the line must end, if the decimals would pass its right limit.
  std::optional<TextPlace> settleTab(TextPlace runEnd) {
    if (!open_) return {};
    const OpenTab tab = *std::exchange(open_, std::nullopt);
    const int64_t run = x - tab.x;
    std::optional<TextPlace> point;
    int64_t beforeStop = run;
    if (tab.stop.alignment == TabAlignment::Centre) beforeStop = run / 2;
    if (tab.stop.alignment == TabAlignment::Decimal)
      beforeStop = widthBeforePoint(tab.runStart, runEnd, point);

    int64_t start = std::max(tab.stop.position - beforeStop, tab.x);
    if (tab.stop.alignment == TabAlignment::Centre && start + run > right) start = tab.x;
    keepTab(start);
    x = start + run;
    // Only a text may be cut within a segment. A field stays whole, as in fitPart.
    return x > right && point && elements_[point->element]->IsTextElement() ? point : std::nullopt;
  }

 private:
  struct OpenTab {
    RDTabStop stop;
    int64_t x;
    TextPlace runStart;
  };

  // On a hanging line the left indent is a stop too.
  RDTabStop nextStop() const {
    const RDTabStop stop = format_.GetNextTabStop(x, right);
    const bool hangs = afterBreak_ && x < format_.leftIndent;
    if (hangs && (stop.alignment == TabAlignment::Default || stop.position > format_.leftIndent))
      return {format_.leftIndent};
    return stop;
  }

  // The width before the first ".", which becomes `point`; without one, the whole width.
  int64_t widthBeforePoint(TextPlace from, TextPlace to, std::optional<TextPlace>& point) const {
    int64_t width = 0;
    forEachPiece(elements_, from, to, [&](TextPiece piece) {
      if (point) return;
      if (const size_t found = piece.text().find('.'); found != std::string_view::npos) {
        const auto offset = uint32_t(piece.from.offset + found);
        auto reached = [&](uint32_t i) {
          return piece.element.GetBoundary(i).offset <= offset;
        };
        const uint32_t behind = firstFailing(piece.from.boundary, piece.to.boundary + 1, reached);
        point = piece.to = {piece.from.element, behind - 1, offset};
      }
      width += piece.width();
    });
    return width;
  }

  void keepTab(int64_t position) {
    if (tabs_) tabs_->push_back(toTwips(position));
  }

  Elements elements_;
  const ParagraphFormat& format_;
  bool afterBreak_;
  std::vector<int32_t>* tabs_;
  std::optional<OpenTab> open_;
};

class LineBreaker {
 public:
  LineBreaker(const RDParagraph& paragraph, LineList& lines)
      : paragraph_(paragraph),
        elements_(paragraph.GetElements()),
        format_(paragraph.GetFormat()),
        lines_(lines) {}

  void addLine() {
    const TextPlace start = lines_.records.back().start;
    TextPlace end = wrap(start, findEnd(start));
    const bool atBreak = !endsElement(end) && kindAt(end) == SegmentKind::LineBreak;
    const TextPlace next = atBreak ? behindSegment(end) : end;
    lines_.finished = paragraph_.IsAtEnd(next);
    record(start, end, {.start = next, .startsAfterBreak = atBreak}, !atBreak && !lines_.finished);
  }

  // What does not fit is left out: the end, or of a right-aligned text the beginning.
  void addOnlyLine() {
    const RDParagraphElement& element = *elements_[0];
    const uint32_t last = element.GetLastBoundary();
    const int64_t room =
        int64_t(lines_.width) - format_.leftIndent - format_.rightIndent - format_.firstLineIndent;
    TextPlace start, end = endOfElement(elements_, 0);
    lines_.clipped = last && element.SegmentWidth(0, last) > room;
    lines_.finished = !lines_.clipped;
    if (lines_.clipped && format_.alignment == vrRightAlign) {
      const uint32_t kept =
          firstFailing(1, last, [&](uint32_t i) { return element.SegmentWidth(i, last) > room; });
      const TextPlace from = placeAt(elements_, 0, kept - 1);
      start = within(from, element.FitFromEnd(from.offset, behindSegment(from).offset,
                                              room - element.SegmentWidth(kept, last)));
    } else if (lines_.clipped) {
      const uint32_t cut =
          firstFailing(1, last, [&](uint32_t i) { return element.SegmentWidth(0, i) <= room; });
      end = cutSegment(placeAt(elements_, 0, cut - 1), room - element.SegmentWidth(0, cut - 1));
    }
    lines_.records.back().start = start;
    record(start, end, {.start = end}, false);
    if (lines_.clipped) lines_.records.front().splitLength = end.offset - start.offset;
  }

  // ---- What wrapping asks (line_wrap.h)
  bool goesOn(TextPlace at) const { return !endsElement(at) && kindAt(at) != SegmentKind::LineBreak; }
  SegmentKind kindAt(TextPlace at) const { return elementAt(at).GetBoundary(at.boundary + 1).kind; }
  TextPlace behind(TextPlace at) const { return onwards(behindSegment(at)); }
  std::optional<TextPlace> lastSegment(TextPlace from, TextPlace to) const {
    while (!to.offset && to.element > from.element) to = endOfElement(elements_, to.element - 1);
    if (to <= from) return {};
    // A place inside a segment names the boundary before it; one at a boundary has the segment before that.
    return std::max(from, placeAt(elements_, to.element, to.boundary - !isInside(to)));
  }
  bool holdsTogether(TextPlace before, TextPlace next) const {
    return staysTogether(TextPiece{elementAt(before), before, behindSegment(before)}.text(),
                         TextPiece{elementAt(next), next, behindSegment(next)}.text());
  }

 private:
  struct LineEnd {
    TextPlace at;
    bool forced = false;  // a word had to be cut, or a field to be placed whole
  };

  // ---- Places

  const RDParagraphElement& elementAt(TextPlace at) const { return *elements_[at.element]; }
  bool endsElement(TextPlace at) const { return at.boundary == elementAt(at).GetLastBoundary(); }
  bool isInside(TextPlace at) const { return at.offset != elementAt(at).GetBoundary(at.boundary).offset; }
  TextPlace behindSegment(TextPlace at) const { return placeAt(elements_, at.element, at.boundary + 1); }
  TextPlace within(TextPlace segment, uint32_t offset) const {
    return std::min(behindSegment(segment), {segment.element, segment.boundary, offset},
                    [](TextPlace a, TextPlace b) { return a.offset < b.offset; });
  }
  TextPlace cutSegment(TextPlace at, int64_t room) const {
    return within(at, elementAt(at).FitFromStart(at.offset, behindSegment(at).offset, room));
  }

  // The same place, in the element where the text goes on.
  TextPlace onwards(TextPlace at) const {
    while (endsElement(at) && at.element + 1 < elements_.size()) at = {at.element + 1};
    return at;
  }

  LinePen makePen(std::vector<int32_t>* tabs = nullptr) const {
    return {elements_, format_, lines_.width, lines_.records.back().startsAfterBreak, tabs};
  }

  // ---- Where the line ends

  LineEnd findEnd(TextPlace start) const {
    LinePen pen = makePen();
    LineEnd end{onwards(start)};
    for (TextPlace& at = end.at; goesOn(at) && pen.x <= pen.right; at = onwards(at)) {
      const RDParagraphElement& element = elementAt(at);
      TextPiece run{
          element, at,
          isInside(at) ? behindSegment(at) : placeAt(elements_, at.element, element.FindRunEnd(at.boundary))};
      if (!fits(run, pen.right - pen.x)) {
        end = fitPart(run, pen);
        pen.x += TextPiece{element, run.from, end.at}.width();
        break;
      }
      at = run.to;
      const bool endsWithTab = element.GetBoundary(at.boundary).kind == SegmentKind::Tab;
      if (endsWithTab) run.to = placeAt(elements_, at.element, at.boundary - 1);
      pen.x += run.width();
      if (!endsWithTab) continue;
      if (auto point = pen.settleTab(run.to)) return {*point, true};
      pen.passTab(at);
    }
    if (auto point = pen.settleTab(end.at)) return {*point, true};
    return end;
  }

  // The rest of a word that was cut is measured only as far as the line reaches.
  bool fits(const TextPiece& run, int64_t room) const {
    if (!isInside(run.from)) return run.width() <= room;
    return !tryBeginnings(run.text(), [&](std::string_view beginning) {
      return run.element.TextWidth(run.from.offset, run.from.offset + uint32_t(beginning.size())) > room;
    });
  }

  // A whole run may reach the limit, a part of one must stay before it. Page breaks depend on the difference.
  LineEnd fitPart(const TextPiece& run, const LinePen& pen) const {
    const uint32_t first = run.from.boundary;
    const uint32_t tooFar = firstFailing(first + 1, run.to.boundary, [&](uint32_t i) {
      return pen.x + run.element.SegmentWidth(first, i) < pen.right;
    });
    if (tooFar > first + 1) return {placeAt(elements_, run.from.element, tooFar - 1)};

    const bool opensParagraph = lines_.records.size() == 1;
    const bool lineIsEmpty =
        pen.x == format_.leftIndent ||
        (opensParagraph && pen.x == int64_t(format_.leftIndent) + format_.firstLineIndent);
    if (!lineIsEmpty) return {run.from};
    if (run.element.IsFieldElement()) return {behindSegment(run.from), true};
    TextPlace cut = cutSegment(run.from, pen.right - pen.x);
    const std::string_view word = std::string_view(run.element.GetText()).substr(run.from.offset);
    cut.offset = run.from.offset + uint32_t(cutBehindHyphen(word, cut.offset - run.from.offset));
    return {cut, true};
  }

  TextPlace wrap(TextPlace start, LineEnd end) const {
    const TextPlace at = onwards(end.at);
    // The word may have begun in the element before, in another font.
    const bool wordGoesOn = !at.offset && !end.forced;
    return startOfNextLine(*this, start, at, wordGoesOn);
  }

  // ---- What is on it

  // Gaps before a tab are not widened: the stop would take back what they gain.
  void measureWidth(TextPlace start, TextPlace end, bool justifiable, RDLineRecord& line) {
    LinePen pen = makePen(&lines_.tabs);
    uint32_t gaps = 0;
    forEachPiece(elements_, start, end, [&](const TextPiece& piece) {
      forEachRun(elements_, piece, [&](const TextPiece& run, bool beforeTab) {
        pen.x += run.width();
        gaps = beforeTab ? 0 : gaps + run.gaps();
        if (!beforeTab) return;
        pen.settleTab(run.to);
        pen.passTab(behindSegment(run.to));
      });
    });
    pen.settleTab(end);
    line.firstTab = uint32_t(lines_.tabs.size());
    line.rightEdge = toTwips(pen.x);
    if (justifiable && gaps) line.spaceExtra = toTwips(std::max<int64_t>(pen.right - pen.x, 0) / gaps);
  }

  void measureHeight(TextPlace start, TextPlace end, RDLineRecord& line) {
    int64_t descent = 0;
    bool hasEmptyValue = false;
    // An element of which only the next line shows something does not count. An empty one does.
    const bool reachesLast = end.element == start.element || end.offset || endsElement(end);
    for (uint32_t i = start.element; i < end.element + reachesLast; ++i) {
      const FontMetrics& font = elements_[i]->GetFontMetrics();
      line.ascent = std::max(line.ascent, font.ascent);
      descent = std::max(descent, lineHeightOf(font) - font.ascent);
      hasEmptyValue |= elements_[i]->emptyValueLine;
    }
    RDLineRecord& before = lines_.records.back();
    before.suppressed = hasEmptyValue && !lastSegment(start, end);
    line.bottom = toTwips(before.bottom + (before.suppressed ? 0 : line.ascent + descent));
    line.shownLines = before.shownLines + !before.suppressed;
  }

  void record(TextPlace start, TextPlace end, RDLineRecord line, bool justifiable) {
    measureWidth(start, withoutTrailingSpace(*this, start, end), justifiable, line);
    measureHeight(start, end, line);
    if (isInside(end))
      lines_.records.back().splitLength = end.offset - lastSegment(start, end).value_or(end).offset;
    else if (isInside(start))
      lines_.records.back().splitLength = behindSegment(start).offset - start.offset;
    lines_.records.push_back(line);
  }

  const RDParagraph& paragraph_;
  Elements elements_;
  const ParagraphFormat& format_;
  LineList& lines_;
};

bool isKeptOnOneLine(Elements elements, LineRoom room) {
  if (room.fillAll || elements.size() != 1) return false;
  const RDParagraphElement& only = *elements[0];
  return !only.HasTabsOrBreaks() && !only.emptyValueLine &&
         int64_t(room.height) * 10 / lineHeightOf(only.GetFontMetrics()) < kOneLineInTenths;
}

}  // namespace

// What a field shows in the design view may have changed without a notice, with the user's options.
void RDParagraph::prepareElements() {
  for (const Ref<RDParagraphElement>& element : elements_) {
    if (element->IsFieldElement()) {
      const std::string before = element->GetText();
      if (!element->Analyse() && element->GetText() != before) DiscardLines();
    }
    element->Measure();
  }
}

bool RDParagraph::BreakIntoLines(LineRoom room) {
  if (elements_.empty() || lineHeightOf(elements_[0]->GetFontMetrics()) <= 0) return true;
  prepareElements();
  if (room.fillAll) room.height = 0;
  const bool oneLine = isKeptOnOneLine(elements_, room);
  if (lines_ && (lines_->width != room.width || !GetLineCount() || (lines_->clipped && !oneLine)))
    lines_ = nullptr;
  // Paragraphs of several records may share their elements, and with them the lines that were made last.
  if (!lines_ && lastLines_ && lastLines_->room == room) lines_ = lastLines_->lines;
  auto needsLine = [&] {
    return !lines_->finished && !lines_->clipped &&
           (room.fillAll || lines_->records.back().bottom < room.height);
  };

  // Lines that another paragraph has too are copied before they are continued.
  const bool isNew = !lines_;
  if (isNew)
    lines_ =
        std::make_shared<LineList>(LineList{.records = {{.startsAfterBreak = true}}, .width = room.width});
  else if (needsLine() && lines_.use_count() > 1)
    lines_ = std::make_shared<LineList>(*lines_);
  LineBreaker breaker(*this, *lines_);
  if (isNew && oneLine) breaker.addOnlyLine();
  while (needsLine()) breaker.addLine();
  if (isNew && lastLines_) *lastLines_ = {room, lines_};
  return lines_->finished;
}

void RDParagraph::DiscardLines() {
  lines_ = nullptr;
  lastLines_ = nullptr;
}

void RDParagraph::InvalidateLines() {
  DiscardLines();
  for (const Ref<RDParagraphElement>& element : elements_) element->ResetMeasures();
}

void RDParagraph::InvalidateAnalysis() {
  DiscardLines();
  for (const Ref<RDParagraphElement>& element : elements_) element->ResetAnalysis();
}

// ---- Measures of lines

int32_t RDParagraph::GetLineTop(uint32_t line) const {
  if (!lines_) return 0;
  const RDLineRecord& before = GetLineStart(line);
  if (format_.lineSpacingType == vrExactSpacing)
    return toTwips(int64_t(format_.lineSpacing) * before.shownLines);
  if (!format_.lineSpacing) return before.bottom;
  return toTwips(int64_t(format_.lineSpacing) * before.bottom / ParagraphFormat::kSingleSpacing);
}

Size RDParagraph::GetSpacedLineExtent(uint32_t line) const {
  return {GetLineStart(line + 1).rightEdge, GetLineTop(line + 1)};
}

int32_t RDParagraph::GetLineAscent(uint32_t line) const {
  if (format_.lineSpacingType == vrExactSpacing)
    return int32_t(format_.lineSpacing * kExactAscentInTenths / 10);
  return GetLineStart(line + 1).ascent;
}

int32_t RDParagraph::GetMaxLineWidth() const {
  return lines_ ? std::ranges::max(lines_->records, {}, &RDLineRecord::rightEdge).rightEdge : 0;
}

bool RDParagraph::IsAtEnd(TextPlace at) const {
  return at.element + 1 == elements_.size() && at.offset == elements_.back()->GetText().size();
}

}  // namespace vr
