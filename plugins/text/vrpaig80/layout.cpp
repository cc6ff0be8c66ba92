// Breaks a paragraph into lines, in two passes for each: the first finds where it ends, and may move that end
// back and forth; the second measures what is on it, and settles its tabs.
//
// The page breaks its texts by the same rules, segment by segment (report/text/line_breaker.cpp). What is
// odd here is so there as well: stored reports depend on where their pages break.
#include "plugins/text/vrpaig80/layout.h"

#include <algorithm>
#include <compare>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/beginnings.h"
#include "platform/draw/letters_together.h"
#include "platform/draw/line_wrap.h"
#include "platform/draw/scripts.h"

namespace vr::textEngine {
namespace {

constexpr int32_t kFixedOne = 0x10000;  // 1 in 16.16

int64_t heightOf(const StyleMeasures& style) {
  return int64_t(style.ascent) + style.descent + style.externalLeading;
}

std::vector<Segment> segmentsOf(const Paragraph& paragraph) {
  std::vector<Segment> all;
  Segment next;
  const auto add = [&](uint32_t to, int32_t characters, SegmentKind kind, int64_t width) {
    next.to = to;
    next.kind = kind;
    all.push_back(next);
    next.from = to;
    next.begin += characters;
    next.left += width;
  };
  for (const Run& run : paragraph.runs) {
    next.from = 0;
    if (run.embed) add(0, run.characters, SegmentKind::Word, run.embed->record.width);
    const TextSegments segments(run.text);
    while (next.from < run.text.size()) {
      const auto [kind, end] = segments.from(next.from);
      const std::string_view text = std::string_view(run.text).substr(next.from, end - next.from);
      add(uint32_t(end), int32_t(characterCount(text)), kind,
          widthOf(*run.style, kind == SegmentKind::Tab ? " " : text));
    }
    ++next.run;
  }
  next.from = next.to = 0;
  all.push_back(next);
  return all;
}

class LineBreaker {
 public:
  LineBreaker(const Paragraph& paragraph, Lines& lines)
      : paragraph_(paragraph), format_(*paragraph.format), segments_(lines.segments), lines_(lines) {}

  void addLines() {
    Spot at;
    int32_t offset = 0;
    do {
      const Spot end = wrap(at, findEnd(at));
      addLine(at, offset, end);
      offset = offsetOf(end, at, offset);
      at = end;
    } while (goesOn(at));
    lines_.height = spaced(bottom_, int32_t(lines_.lines.size()));
  }

  // A place in the text. `bytes` are those of the segment that lie before it, where a word is cut.
  struct Spot {
    size_t segment = 0;
    uint32_t bytes = 0;
    auto operator<=>(const Spot&) const = default;
  };
  // ---- What wrapping asks (line_wrap.h)
  bool goesOn(Spot at) const { return at.segment + 1 < segments_.size(); }
  SegmentKind kindAt(Spot at) const { return segments_[at.segment].kind; }
  Spot behind(Spot at) const { return {at.segment + 1}; }
  std::optional<Spot> lastSegment(Spot from, Spot to) const {
    if (to <= from) return {};
    return std::max(from, Spot{to.segment - (to.bytes ? 0 : 1)});
  }
  bool holdsTogether(Spot before, Spot next) const {
    return staysTogether(textBehind(before), textBehind(next));
  }

 private:
  struct LineEnd {
    Spot at;
    bool forced = false;  // a word had to be cut, or an embed to be placed whole
  };
  // Moves along one line. The text behind a centre, right or decimal tab is placed as if the tab had no
  // width, and shifted when all of it is known.
  struct Pen {
    int64_t x, right;
    bool opensParagraph;
    std::vector<int32_t>* tabs;  // takes what is settled; null in the first pass
    struct OpenTab {
      EngineTab stop;
      int64_t x;
      Spot behind;
    };
    std::optional<OpenTab> open;
  };

  // ---- Places
  const Run& runAt(Spot at) const { return paragraph_.runs[segments_[at.segment].run]; }
  std::string_view textBehind(Spot at) const {
    const Segment& segment = segments_[at.segment];
    const uint32_t from = segment.from + at.bytes;
    return std::string_view(runAt(at).text).substr(from, segment.to - from);
  }
  // Counts from a place before it whose offset is known.
  int32_t offsetOf(Spot at, Spot known, int32_t offset) const {
    if (known.segment != at.segment) {
      known = {at.segment};
      offset = segments_[at.segment].begin;
    }
    if (known == at) return offset;
    return offset + int32_t(characterCount(textBehind(known).substr(0, at.bytes - known.bytes)));
  }
  Spot cut(Spot at, size_t bytes) const {
    return bytes < textBehind(at).size() ? Spot{at.segment, uint32_t(at.bytes + bytes)}
                                         : Spot{at.segment + 1};
  }

  int64_t width(Spot from, Spot to) const {
    if (from.segment == to.segment)
      return from == to ? 0 : widthOf(*runAt(from).style, textBehind(from).substr(0, to.bytes - from.bytes));
    const int64_t carried = from.bytes ? widthOf(*runAt(from).style, textBehind(from)) : 0;
    const size_t first = from.segment + (from.bytes ? 1 : 0);
    const int64_t cut =
        to.bytes ? widthOf(*runAt(to).style, textBehind({to.segment}).substr(0, to.bytes)) : 0;
    return carried + segments_[to.segment].left - segments_[first].left + cut;
  }

  bool fits(Spot from, Spot to, int64_t room) const {
    if (!from.bytes) return width(from, to) <= room;
    return !tryBeginnings(textBehind(from), [&](std::string_view beginning) {
      return widthOf(*runAt(from).style, beginning) > room;
    });
  }

  // What must fit as a whole ends behind the next tab, or where the style changes.
  Spot runEnd(Spot at) const {
    if (at.bytes) return {at.segment + 1};
    const uint32_t run = segments_[at.segment].run;
    while (goesOn(at) && segments_[at.segment].run == run)
      if (kindAt(std::exchange(at, {at.segment + 1})) == SegmentKind::Tab) break;
    return at;
  }

  // ---- Tabs
  Pen penAt(std::vector<int32_t>* tabs = nullptr) const {
    const bool opens = lines_.lines.empty();
    const int64_t x = int64_t(format_.leftIndent) + (opens ? format_.firstLineIndent : 0);
    return {x, std::max(int64_t(lines_.room) - format_.rightIndent, x + 1), opens, tabs, {}};
  }

  // Behind all stops there is one every quarter inch. On a hanging line the left indent is a stop too.
  EngineTab nextStop(const Pen& pen) const {
    const auto found = std::ranges::upper_bound(format_.tabs, pen.x, {}, &EngineTab::position);
    const bool isSet = found != format_.tabs.end() && found->position < pen.right;
    const EngineTab stop =
        isSet ? *found : EngineTab{EngineTabKind::Left, within32Bits(nextDefaultTab(pen.x))};
    const bool hangs = pen.opensParagraph && pen.x < format_.leftIndent;
    if (hangs && (!isSet || stop.position > format_.leftIndent))
      return {EngineTabKind::Left, format_.leftIndent};
    return stop;
  }

  void passTab(Pen& pen, Spot behind) const {
    const EngineTab stop = nextStop(pen);
    if (stop.kind != EngineTabKind::Left) {
      pen.open = {stop, pen.x, behind};
      return;
    }
    pen.x = stop.position;
    if (pen.tabs) pen.tabs->push_back(stop.position);
  }

  // Answers the decimal point at which the line must end, if the decimals would pass its right limit.
  std::optional<Spot> settleTab(Pen& pen, Spot runEnd) const {
    if (!pen.open) return {};
    const auto [stop, tabX, behind] = *std::exchange(pen.open, std::nullopt);
    const int64_t run = pen.x - tabX;
    std::optional<Spot> point;
    int64_t beforeStop = run;
    if (stop.kind == EngineTabKind::Centre) beforeStop = run / 2;
    if (stop.kind == EngineTabKind::Decimal && (point = findPoint(behind, runEnd)))
      beforeStop = width(behind, *point);

    int64_t start = std::max(stop.position - beforeStop, tabX);
    if (stop.kind == EngineTabKind::Centre && start + run > pen.right) start = tabX;
    if (pen.tabs) pen.tabs->push_back(within32Bits(start));
    pen.x = start + run;
    return pen.x > pen.right ? point : std::nullopt;
  }

  std::optional<Spot> findPoint(Spot from, Spot to) const {
    for (Spot at = from; at < to; at = {at.segment + 1})
      if (const size_t found = textBehind(at).find('.'); found != std::string_view::npos) {
        const Spot point{at.segment, uint32_t(at.bytes + found)};
        return point < to ? std::optional(point) : std::nullopt;
      }
    return {};
  }

  // ---- Where the line ends
  LineEnd findEnd(Spot start) const {
    Pen pen = penAt();
    LineEnd end{start};
    while (goesOn(end.at) && pen.x <= pen.right) {
      const Spot from = end.at;
      Spot to = runEnd(from);
      if (!fits(from, to, pen.right - pen.x)) {
        end = fitPart(from, to, pen);
        pen.x += width(from, end.at);
        break;
      }
      end.at = to;
      const bool endsWithTab = kindAt({to.segment - 1}) == SegmentKind::Tab;
      if (endsWithTab) to = {to.segment - 1};
      pen.x += width(from, to);
      if (!endsWithTab) continue;
      if (auto point = settleTab(pen, to)) return {*point, true};
      passTab(pen, end.at);
    }
    if (auto point = settleTab(pen, end.at)) return {*point, true};
    return end;
  }

  // A whole run may reach the limit, a part of one must stay before it.
  LineEnd fitPart(Spot from, Spot to, const Pen& pen) const {
    Spot fitting{from.segment + 1};
    while (fitting < to && pen.x + width(from, fitting) < pen.right) ++fitting.segment;
    if (fitting.segment > from.segment + 1) return {{fitting.segment - 1}};

    const bool lineIsEmpty =
        pen.x == format_.leftIndent ||
        (pen.opensParagraph && pen.x == int64_t(format_.leftIndent) + format_.firstLineIndent);
    if (!lineIsEmpty) return {from};
    if (runAt(from).embed) return {{from.segment + 1}, true};
    const std::string_view word = textBehind(from);
    size_t length = 0;
    tryBeginnings(word, [&](std::string_view beginning) {
      length = fittingBeginning(beginning, [&](std::string_view part) {
        return widthOf(*runAt(from).style, part) <= pen.right - pen.x;
      });
      return length < beginning.size() / 2;  // far from where the beginning was cut
    });
    return {cut(from, cutBehindHyphen(word, length ? length : clusterEnd(word, 0))), true};
  }

  Spot wrap(Spot start, LineEnd end) const {
    const bool opensRun = !end.at.bytes && !segments_[end.at.segment].from;
    return startOfNextLine(*this, start, end.at, opensRun && !end.forced);
  }

  // ---- What is on it
  void addLine(Spot start, int32_t offset, Spot end) {
    Line line{.begin = offset};
    Pen pen = penAt(&line.tabs);
    line.left = within32Bits(pen.x);
    const Spot textEnd = withoutTrailingSpace(*this, start, end);
    line.textEnd = offsetOf(textEnd, start, offset);

    int64_t gaps = 0;
    for (Spot at = start; at < textEnd;) {
      const Spot from = std::exchange(at, std::min(textEnd, Spot{at.segment + 1}));
      if (kindAt(from) == SegmentKind::Tab) {
        settleTab(pen, from);
        passTab(pen, at);
        gaps = 0;
      } else {
        pen.x += width(from, at);
        gaps += kindAt(from) == SegmentKind::Space;
      }
    }
    settleTab(pen, textEnd);
    line.right = within32Bits(pen.x);
    align(line, pen, start.bytes || end.bytes, goesOn(end) ? gaps : 0);
    placeTabsBehind(textEnd, end, pen);
    measureHeight(line, start, end);
    lines_.lines.push_back(std::move(line));
  }

  void align(Line& line, const Pen& pen, bool isCut, int64_t gaps) const {
    const int64_t spare = int64_t(lines_.room) - format_.rightIndent - line.right;
    if (isCut) return;
    if (format_.justification == EngineJustification::Right) line.shift = within32Bits(spare);
    if (format_.justification == EngineJustification::Centre) line.shift = within32Bits(spare / 2);
    if (format_.justification == EngineJustification::Justified && gaps)
      line.gapExtra = within32Bits(std::max<int64_t>(pen.right - pen.x, 0) / gaps);
  }

  // Tabs behind the text have no width on the page, but a caret stands behind them.
  void placeTabsBehind(Spot from, Spot end, Pen& pen) const {
    for (Spot at = from; at < end;) {
      const Spot segment = std::exchange(at, std::min(end, Spot{at.segment + 1}));
      if (kindAt(segment) != SegmentKind::Tab) {
        pen.x += width(segment, at);
        continue;
      }
      passTab(pen, at);
      settleTab(pen, at);
    }
  }

  void measureHeight(Line& line, Spot start, Spot end) {
    int64_t ascent = 0, descent = 0;
    const auto add = [&](const Style& style, int64_t embedHeight) {
      const StyleMeasures& measures = measuresOf(style);
      const int64_t behindBaseline = heightOf(measures) - measures.ascent;
      ascent = std::max({ascent, int64_t(measures.ascent), embedHeight - behindBaseline});
      descent = std::max(descent, behindBaseline);
    };
    const std::optional<Spot> last = lastSegment(start, end);
    if (!last) add(*paragraph_.end, 0);
    for (size_t i = segments_[start.segment].run; last && i <= segments_[last->segment].run; ++i)
      add(*paragraph_.runs[i].style, paragraph_.runs[i].embed ? paragraph_.runs[i].embed->record.height : 0);

    const auto index = int32_t(lines_.lines.size());
    line.top = spaced(bottom_, index);
    // The baseline of a line with an exact height lies at eight tenths of it.
    line.ascent = within32Bits(format_.exactSpacing ? int64_t(format_.exactSpacing) * 8 / 10 : ascent);
    bottom_ += ascent + descent;
  }

  int32_t spaced(int64_t bottom, int32_t lines) const {
    if (format_.exactSpacing) return within32Bits(int64_t(format_.exactSpacing) * lines);
    return within32Bits(format_.lineSpacing ? int64_t(format_.lineSpacing) * bottom / kFixedOne : bottom);
  }

  const Paragraph& paragraph_;
  const ParagraphStyle& format_;
  const std::vector<Segment>& segments_;
  Lines& lines_;
  int64_t bottom_ = 0;  // without the line spacing
};

}  // namespace

int32_t pitchOf(const Style& style) {
  return std::max(MulDiv(style.look.characterSpacing, kTwipsPerPoint, kFixedOne), 0);
}

int64_t widthOf(const Style& style, std::string_view text) {
  const int64_t pitch = pitchOf(style);
  if (!pitch) return measuresOf(style).advances.width(text);
  return pitch * int64_t(needsShaping(text) ? clusterEnds(text).size() : characterCount(text));
}

Lines breakIntoLines(const Paragraph& paragraph, int32_t width) {
  Lines lines{.room = width, .segments = segmentsOf(paragraph)};
  lines.shaped = std::ranges::any_of(paragraph.runs, [](const Run& run) { return needsShaping(run.text); });
  LineBreaker(paragraph, lines).addLines();
  return lines;
}

const Lines& Text::linesOf(size_t paragraph, int32_t width) const {
  Lines& lines = lines_[paragraph];
  if (lines.room != width) lines = breakIntoLines(paragraphs_[paragraph], width);
  return lines;
}

}  // namespace vr::textEngine
