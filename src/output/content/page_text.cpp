/*
 * Turns the values and paragraphs of a page into lines of texts, each with its place and width.
 * placeValue sends numbers and the like to ValuePlacer, and texts to LinePlacer, either directly
 * when the text is one simple run or by way of paragraphsOf and placeLine. Since stored lines do
 * not say why they end, seamOf and isWrapped work it out by measuring whether the next piece would
 * have fitted. Positions are summed in 64 bits and brought into 32 when they are stored. In
 * LinePlacer they count from the left edge of the box until TakeLine adds the edge and the
 * alignment.
 */
#include "output/content/page_text.h"

#include <numeric>

#include "model/enums.h"
#include "output/content/page_records.h"
#include "platform/draw/letters_together.h"
#include "platform/draw/line_breaks.h"
#include "platform/draw/line_wrap.h"
#include "report/text/line_runs.h"
#include "report/text/paragraph_element.h"
#include "values/shortened_text.h"

namespace vr {
namespace {

int64_t lineHeightOf(const LogicalFont& font) {
  return int64_t(font.GetMetrics().height) + font.GetMetrics().externalLeading;
}

// How far from its left limit a text begins that leaves so much room.
int64_t shiftOf(int32_t alignment, int64_t spare) {
  // With 100 to spare, a right-aligned text shifts by 100 and a centred one by 50. The room may be
  // negative: at -40 a right-aligned text begins 40 before its limit and still ends at the right
  // one. Justified texts get 0, as their gaps are widened instead.
  return alignment == vrRightAlign ? spare : alignment == vrHorCenterAlign ? spare / 2 : 0;
}

// Places all values but texts.
class ValuePlacer {
 public:
  ValuePlacer(const ValueOnPage& value, const Rect& box, const PageFonts& fonts)
      : value_(value), box_(box), fonts_(fonts) {}

  std::vector<PageLine> place() {
    const LogicalFont& font = *fonts_[value_.font];
    int64_t top = box_.top;
    for (size_t i = 0; i < value_.lines.size() && top < box_.bottom; ++i, top += lineHeightOf(font)) {
      lines_.push_back({placeOnPage(top + font.GetMetrics().ascent), {}});
      placeNumber(value_.lines[i]);
    }
    return std::move(lines_);
  }

 private:
  int64_t width(std::string_view text) const { return fonts_.GetWidth(value_.font, text); }

  void put(int64_t x, std::string_view text) {
    if (!text.empty())
      lines_.back().texts.push_back({placeOnPage(x), placeOnPage(width(text)), value_.font, std::string(text),
                                     directionOf(text) == TextDirection::RightToLeft});
  }
  void putUpTo(int64_t x, std::string_view text) { put(x - width(text), text); }

  // Room is kept for the longest form of each symbol, not for the one shown, so digits line up
  // from one value to the next. Take a box from 0 to 1000, fixed symbols of 50 on both sides, a
  // leading one of 100, a trailing one of 60 and digits of 300. Then x0 is 50, x1 is 950 and 440
  // is left to spare. Aligned right, the digits run from 590 to 890, and the trailing symbol ends
  // at 950.
  void placeNumber(const std::string& text) {
    // The room between the symbols that stand at the edges.
    const int64_t x0 = box_.left + width(value_.leadingFixed.longest);
    const int64_t x1 = box_.right - width(value_.trailingFixed.longest);
    if (value_.leadingFixedInside)
      put(box_.left, value_.leadingFixed.shown);
    else
      putUpTo(x0, value_.leadingFixed.shown);

    const int64_t leading = width(value_.leading.longest), digits = width(text);
    const int64_t spare = x1 - x0 - leading - digits - width(value_.trailing.longest);
    const int32_t alignment =
        value_.alignment == vrDefaultAlign && value_.isNumber ? vrRightAlign : value_.alignment;
    const bool atRight = alignment == vrRightAlign;
    const int64_t start = x0 + leading + shiftOf(alignment, spare);
    const int64_t end = start + digits;
    // Aligned right, the symbol touches the digits. Otherwise it begins where its reserved room
    // begins, which may leave a gap before the digits.
    if (atRight)
      putUpTo(start, value_.leading.shown);
    else
      put(start - leading, value_.leading.shown);
    // The part of the digits that lies between the fixed symbols. If 300 of digits have just 200
    // to show in, a cut number could be misread, so hashes replace it where the value asks for
    // that. A lack of up to kRoundingOfPieces is let pass.
    const int64_t from = std::max(start, x0), to = std::min(end, x1);
    if (value_.neverClipped && to - from < digits - kRoundingOfPieces)
      placeHashes(atRight, from, to, text);
    else
      put(start, text);
    if (atRight)
      putUpTo(x1, value_.trailing.shown);
    else
      put(end, value_.trailing.shown);

    if (value_.trailingFixedInside)
      putUpTo(box_.right, value_.trailingFixed.shown);
    else
      put(x1, value_.trailingFixed.shown);
  }

  // Adds the hashes even where there is no room for one: exports may want the number.
  void placeHashes(bool atRight, int64_t from, int64_t to, const std::string& number) {
    // There are as many hashes as the visible part holds, and they keep to the side on which the
    // digits are aligned.
    const std::string hashes = HashesFor(to - from, width("#"));
    const int64_t x = atRight ? to - width(hashes) : from;
    lines_.back().texts.push_back(
        {placeOnPage(x), placeOnPage(width(hashes)), value_.font, hashes, false, number});
  }

  const ValueOnPage& value_;
  const Rect& box_;
  const PageFonts& fonts_;
  std::vector<PageLine> lines_;
};

// Moves along one line, whose texts count from the left edge of the box. What follows a centre, right or
// decimal tab is placed as if the tab had no width, and moved when all of it is known. Tabs must do as in
// report/text/line_breaker.cpp, by which the lines were broken.
class LinePlacer {
 public:
  // The right limit lies at least 1 behind the start, even if the indents use up the box. With a
  // width of 1000, a left indent of 300 and a right one of 800, the limit is 301 and not 200.
  LinePlacer(const ParagraphOnPage& paragraph, bool first, int32_t width, const PageFonts& fonts)
      : paragraph_(paragraph),
        fonts_(fonts),
        first_(first),
        x_(int64_t(paragraph.leftIndent) + (first ? paragraph.firstLineIndent : 0)),
        right_(std::max(int64_t(width) - paragraph.rightIndent, x_ + 1)) {}

  void place(const LineOnPage& line, bool justified) {
    for (const RunOnPage& run : inVisualOrder(line)) {
      if (run.text.empty())
        passTab();
      else if (run.cellWidth)
        putInCells(run);
      else
        put(run.font, run.text, run.rightToLeft, run.place);
    }
    // The text behind the last tab is still unsettled here. It is measured without its blanks at
    // the end, so they do not push it away from a right or centre stop. Gaps can be widened only
    // after that, when the places are final.
    settleTab(GetRightEdge());
    if (justified) widenGaps();
  }
  void put(uint16_t font, std::string_view text, bool rightToLeft = false, uint32_t place = 0) {
    if (text.empty()) return;
    const int64_t wide = width(font, text);
    texts_.push_back({placeOnPage(x_), placeOnPage(wide), font, std::string(text), rightToLeft, "", place});
    texts_.back().tabs = tabs_;
    x_ += wide;
  }

  // Aligns what was placed within the box.
  PageLine TakeLine(int32_t alignment, int32_t baseline, const Rect& box) {
    // In a box of 1000 with no right indent, a line that ends at 700 leaves 300. Centred, all its
    // texts move by 150 beyond the left edge of the box. The texts are moved out, so a placer
    // gives one line.
    const int64_t spare = int64_t(box.right) - box.left - paragraph_.rightIndent - GetRightEdge();
    const int64_t left = box.left + shiftOf(alignment, spare);
    for (PageText& text : texts_) text.x = placeOnPage(text.x + left);
    return {placeOnPage(int64_t(box.top) + baseline), std::move(texts_)};
  }
  int64_t GetRoom() const { return right_ - GetRightEdge(); }

  // Goes back over texts of nothing but blanks to the last one with a letter. In a text from right
  // to left the blanks at its end lie on the left, so its full width counts.
  int64_t GetRightEdge() const {  // without blanks at the end
    for (auto text = texts_.rbegin(); text != texts_.rend(); ++text)
      if (const size_t last = text->text.find_last_not_of(' '); last != std::string::npos)
        return text->x + (text->rightToLeft || last + 1 == text->text.size()
                              ? text->width
                              : width(text->font, std::string_view(text->text).substr(0, last + 1)));
    return x_;
  }

 private:
  // Each word and each blank is measured by itself, as when the lines were made.
  int64_t width(uint16_t font, std::string_view text) const {
    int64_t sum = 0;
    while (!text.empty()) {
      // A blank is a piece of its own even beside another blank, so two words with two blanks
      // between them make four measurements.
      const size_t end = text[0] == ' ' ? 1 : std::min(text.find(' '), text.size());
      sum += fonts_.GetWidth(font, text.substr(0, end));
      text.remove_prefix(end);
    }
    return sum;
  }

  // Where letters run from right to left, the pieces change places between two tabs.
  std::vector<RunOnPage> inVisualOrder(const LineOnPage& line) const {
    const TextDirection ofLine = paragraph_.direction.value_or(TextDirection::LeftToRight);
    if (ofLine == TextDirection::LeftToRight &&
        std::ranges::none_of(line.runs, [](const RunOnPage& run) { return needsShaping(run.text); }))
      return line.runs;
    // Put before each stretch between tabs to give it the direction of the line. The pieces begin
    // behind its bytes, so it is not placed itself.
    const std::string_view mark = directionMark(ofLine);
    std::vector<RunOnPage> ordered;
    size_t before = 0;  // bytes up to the last tab
    for (auto from = line.runs.begin(); from != line.runs.end();) {
      const auto to =
          std::find_if(from, line.runs.end(), [](const RunOnPage& run) { return run.text.empty(); });
      std::string all(mark);
      std::vector<size_t> ends;
      // Where each run ends within the joined text. With a mark of 3 bytes and runs of 4 and 5,
      // the ends are 7 and 12. Byte 7 then belongs to the second run, which upper_bound finds as
      // the first end beyond it.
      for (auto run = from; run != to; ++run) ends.push_back((all += run->text).size());
      // Blanks at the end take no room. In a line from the right they would push the text aside.
      if (to == line.runs.end()) all.resize(all.find_last_not_of(' ') + 1);
      for (const DirectedRun& part : visualRuns(all)) {
        const size_t firstOfPart = ordered.size();
        const bool rightToLeft = part.direction == TextDirection::RightToLeft;
        for (size_t begin = std::max(part.from, mark.size()); begin < part.to;) {
          const auto index = std::ranges::upper_bound(ends, begin) - ends.begin();
          // A piece ends with its run, too, as it can have just one font and one cell width.
          size_t end = std::min(part.to, ends[size_t(index)]);
          if (rightToLeft)  // words and gaps change places too
            end = std::min(end, all[begin] == ' ' ? all.find_first_not_of(' ', begin) : all.find(' ', begin));
          // The list is in drawing order, so place keeps where the piece began in reading order.
          ordered.push_back({from[index].font, all.substr(begin, end - begin), from[index].cellWidth,
                             rightToLeft, uint32_t(before + begin)});
          begin = end;
        }
        // The pieces were gathered in reading order but are placed from the left. Words read as
        // one, two, three have to be placed as three, two, one.
        if (rightToLeft) std::reverse(ordered.begin() + ptrdiff_t(firstOfPart), ordered.end());
      }
      before += all.size();
      from = to;
      // The tab itself keeps its position between the stretches, so text does not change places
      // across it.
      if (from != line.runs.end()) ordered.push_back(*from++);
    }
    return ordered;
  }

  void putInCells(const RunOnPage& run) {
    const std::vector<size_t> ends = clusterEnds(run.text);
    for (size_t place = 0; place < ends.size(); ++place) {
      // Placing goes from left to right, so a run from right to left begins with its last cluster.
      const size_t i = run.rightToLeft ? ends.size() - 1 - place : place, start = i ? ends[i - 1] : 0;
      const int64_t cell = x_;
      const std::string_view cluster = std::string_view(run.text).substr(start, ends[i] - start);
      // Centres the cluster in its cell. A cluster of 40 in a cell of 100 begins 30 behind the
      // start of the cell.
      x_ += (run.cellWidth - width(run.font, cluster)) / 2;
      put(run.font, cluster, run.rightToLeft, run.place + (run.rightToLeft ? uint32_t(start) : 0));
      x_ = cell + run.cellWidth;
      // The width reaches to the end of the cell, here 70 instead of 40, so that GetRightEdge
      // counts whole cells.
      texts_.back().width = placeOnPage(x_ - texts_.back().x);
      texts_.back().cellWidth = run.cellWidth;
    }
  }

  // ---- Tabs

  TabStopOnPage nextStop() const {
    // Used unless the paragraph has a stop of its own that lies behind x_ and before the right
    // limit. The search needs the stops in ascending order.
    TabStopOnPage next{placeOnPage(nextDefaultTab(x_)), 0};
    const auto stop = std::ranges::upper_bound(paragraph_.tabStops, x_, {}, &TabStopOnPage::position);
    if (stop != paragraph_.tabStops.end() && stop->position < right_) next = *stop;
    // The left indent is a tab stop for a first line that begins before it.
    const bool hangs = first_ && x_ < paragraph_.leftIndent;
    // With a left indent of 720 and a line that stands at 360, an aligned stop at 500 is kept. One
    // at 900, or any stop with alignment 0, gives way to the indent.
    return hangs && (!next.alignment || next.position > paragraph_.leftIndent)
               ? TabStopOnPage{paragraph_.leftIndent}
               : next;
  }

  void passTab() {
    ++tabs_;
    // The tab before this one has to be settled first, since that may move x_, from which the next
    // stop is sought. Blanks before a tab count as text here.
    settleTab(x_);
    const TabStopOnPage stop = nextStop();
    behindTab_ = texts_.size();
    // These stops need the width of the text behind them, so x_ stays and settleTab does the rest.
    // Any other stop is simply jumped to.
    if (stop.alignment == 2 || stop.alignment == 3 || stop.alignment == 5)
      open_ = {stop, x_};
    else
      x_ = stop.position;
  }

  void settleTab(int64_t end) {
    if (!open_) return;
    const auto [stop, from] = *std::exchange(open_, std::nullopt);
    const int64_t run = std::max(end - from, int64_t(0));
    // How much of the text goes before the stop. With the tab at 400, the stop at 1000 and a text
    // of 300, a centred text begins at 850 and a right-aligned one at 700. With 200 before its
    // decimal point, the text begins at 800 at a decimal stop.
    const int64_t before = stop.alignment == 2   ? run / 2
                           : stop.alignment == 5 ? widthBeforePoint(from, run)
                                                 : run;
    // Never before the tab itself, so the text cannot run into what stands there. A centred text
    // that would pass the right limit begins at the tab as well.
    int64_t start = std::max(stop.position - before, from);
    if (stop.alignment == 2 && start + run > right_) start = from;
    for (size_t i = behindTab_; i < texts_.size(); ++i) texts_[i].x = placeOnPage(texts_[i].x + start - from);
    x_ = start + run;
  }

  // Finds the first point in any text behind the tab. Without one the whole run goes before the
  // stop, as at a right tab.
  int64_t widthBeforePoint(int64_t from, int64_t run) const {
    for (size_t i = behindTab_; i < texts_.size(); ++i)
      if (const size_t point = texts_[i].text.find('.'); point != std::string::npos)
        return texts_[i].x - from + width(texts_[i].font, std::string_view(texts_[i].text).substr(0, point));
    return run;
  }

  // ---- Justified lines. Gaps before a tab stay as they are.

  void widenGaps() {
    int64_t gaps = 0, gapsAtEnd = 0;  // each has one blank or more
    // Blanks are compared within one text only, so a gap that goes on in the next text counts
    // twice. That agrees with the loop below, which widens it in both.
    for (size_t i = behindTab_; i < texts_.size(); ++i)
      for (char before = 0; char c : texts_[i].text) {
        const bool opensGap = c == ' ' && before != ' ';
        gaps += opensGap;
        gapsAtEnd = c == ' ' ? gapsAtEnd + opensGap : 0;
        before = c;
      }
    gaps -= gapsAtEnd;
    const int64_t extra = gaps > 0 ? std::max<int64_t>(right_ - GetRightEdge(), 0) / gaps : 0;
    if (!extra) return;
    // These texts are taken out and put back in pieces, each a word with its blanks, since each
    // piece gets its own place.
    std::vector<PageText> whole(texts_.begin() + ptrdiff_t(behindTab_), texts_.end());
    texts_.resize(behindTab_);
    int64_t shift = 0;
    for (const PageText& text : whole) {
      x_ = text.x + shift;
      // Texts in cells hold one cluster each and keep their width. Just a blank cell moves what
      // follows.
      if (text.cellWidth) {
        texts_.push_back(text);
        texts_.back().x = placeOnPage(x_);
        if (text.text == " ") shift += extra;
        continue;
      }
      for (std::string_view rest = text.text; !rest.empty();) {
        const size_t word = std::min(rest.find(' '), rest.size());
        const size_t end = std::min(rest.find_first_not_of(' ', word), rest.size());
        const bool isLast = end == rest.size() && &text == &whole.back();
        // The last piece of the line goes without its blanks, so the text ends at the edge.
        put(text.font, rest.substr(0, isLast ? word : end), text.rightToLeft, text.place);
        rest.remove_prefix(end);
        // No blank stands behind this word, so the text ends here without a gap to widen.
        if (end == word) break;
        x_ += extra;
        shift += extra;
      }
    }
  }

  struct OpenTab {
    TabStopOnPage stop;
    int64_t from;
  };
  const ParagraphOnPage& paragraph_;
  const PageFonts& fonts_;
  const bool first_;
  // Has to be declared before right_, whose first value is computed from it.
  int64_t x_;
  const int64_t right_;
  std::vector<PageText> texts_;
  // The index of the first text behind the last tab. Settling and widening leave the texts before
  // it alone.
  size_t behindTab_ = 0;
  uint32_t tabs_ = 0;
  std::optional<OpenTab> open_;
};

// A tab becomes a run without text: "a", tab, "b" gives three runs with the second empty. An empty
// text gives no runs at all, which seamOf takes for a break.
LineOnPage lineOf(std::string_view text, uint16_t font) {
  LineOnPage line;
  for (size_t tab; (tab = text.find('\t')) != text.npos; text.remove_prefix(tab + 1)) {
    if (tab) line.runs.push_back({font, std::string(text.substr(0, tab))});
    line.runs.push_back({font, ""});
  }
  if (!text.empty()) line.runs.push_back({font, std::string(text)});
  return line;
}

// Where a line ends, the text goes on behind a break, or was wrapped. A word is cut only where it fills the
// line alone, or where its decimals would pass the edge behind a tab.
enum class Seam { Break, BetweenSegments, WithinWord, AtDecimalPoint };

Seam seamOf(const LineOnPage& line, const LineOnPage& next) {
  if (line.runs.empty() || next.runs.empty()) return Seam::Break;
  std::string_view last;  // none behind a tab
  bool isOneWord = true, hasTab = false;
  for (const RunOnPage& run : line.runs) {
    if (run.text.empty()) last = {};
    hasTab |= run.text.empty();
    const TextSegments segments(run.text);
    for (size_t at = 0; at < run.text.size();) {
      const TextSegment segment = segments.from(at);
      const std::string_view text = std::string_view(run.text).substr(at, segment.end - at);
      // Stays true while the line, or each part of it between tabs, is one word that may not be
      // broken.
      isOneWord &= segment.kind == SegmentKind::Word && (last.empty() || staysTogether(last, text));
      last = text;
      at = segment.end;
    }
  }
  const std::string& begin = next.runs.front().text;
  // A tab on either side of the seam, or a place where wrapping is allowed, could be either a wrap
  // or a break. isWrapped decides that by measuring.
  if (last.empty() || begin.empty() || !staysTogether(last, begin)) return Seam::BetweenSegments;
  if (hasTab && begin.starts_with('.')) return Seam::AtDecimalPoint;
  // With several words on the line, wrapping would have moved the last one down whole instead of
  // cutting it. So the text has a break of its own here.
  return isOneWord ? Seam::WithinWord : Seam::Break;
}

// What would have come next on a line that ends within this word (see cutBehindHyphen).
size_t nextPartOfWord(const LineOnPage& line, std::string_view rest) {
  constexpr std::string_view kHyphens = "-/";
  const std::string& before = line.runs.back().text;
  if (before.empty() || kHyphens.find(before.back()) == kHyphens.npos) return clusterEnd(rest, 0);
  return std::min(rest.find_first_of(kHyphens), TextSegments(rest).from(0).end - 1) + 1;
}

// The stream does not tell the breaks. Where a text may be wrapped, it was if the next piece had no room.
bool isWrapped(const ParagraphOnPage& paragraph, size_t index, const LineOnPage& next, Seam seam,
               int32_t width, const PageFonts& fonts) {
  if (seam == Seam::Break || seam == Seam::AtDecimalPoint) return false;
  // A copy gets the first piece of the next line, along with the tabs before it, and is placed as
  // if it had never been broken. In a width of 1000, a line that reaches 900 with the next word
  // has 100 left, so the text must have a break there. At 1000 or beyond it was wrapped.
  LineOnPage line = paragraph.lines[index];
  for (const RunOnPage& run : next.runs) {
    line.runs.push_back(run);
    if (run.text.empty()) continue;  // A tab goes with its text.
    line.runs.back().text.resize(seam == Seam::WithinWord ? nextPartOfWord(paragraph.lines[index], run.text)
                                                          : TextSegments(run.text).from(0).end);
    break;
  }
  LinePlacer placer(paragraph, index == 0, width, fonts);
  placer.place(line, false);
  return placer.GetRoom() <= 0;
}

// Stands for the next line where that is on another page: the rest of a word, which is long.
LineOnPage unseenLineAfter(const LineOnPage& line) {
  if (line.runs.empty()) return {};
  return {.runs = {{line.runs.back().font, std::string(99, 'x')}}};
}

// The format of the paragraph that begins with this line. It has no lines yet.
ParagraphOnPage paragraphAt(const ValueOnPage& value, size_t line) {
  // The first line loses its indent if the text began on an earlier page. Later paragraphs have
  // one too, except in a transient memo. There the indent counts from the edge of the box, so the
  // left indent is taken off: 500 with a left indent of 300 gives 200, and the line begins at 500.
  const bool isIndented = line ? !value.isTransientMemo : !value.resumed;
  const int64_t indent = int64_t(value.firstLineIndent) - (value.isTransientMemo ? value.leftIndent : 0);
  return {.alignment = value.alignment,
          .firstLineIndent = isIndented ? placeOnPage(indent) : 0,
          .leftIndent = value.leftIndent,
          .rightIndent = value.rightIndent};
}

std::vector<ParagraphOnPage> paragraphsOf(const ValueOnPage& value, int32_t width, const PageFonts& fonts) {
  const LogicalFont& font = *fonts[value.font];
  std::vector<ParagraphOnPage> paragraphs;
  for (size_t i = 0; i < value.lines.size(); ++i) {
    std::string text = value.lines[i] + (value.isTransientMemo ? " " : "");
    if (i == 0) DropDirectionMark(text);
    LineOnPage line = lineOf(text, value.font);
    line.baseline = placeOnPage(font.GetMetrics().ascent + int64_t(i) * lineHeightOf(font));
    const auto goesOn = [&](const ParagraphOnPage& before) {
      return isWrapped(before, before.lines.size() - 1, line, seamOf(before.lines.back(), line), width,
                       fonts);
    };
    // A line joins the paragraph before it only if it was wrapped; otherwise it opens a new one.
    // The test for the first line must come first, as there is no paragraph to look at yet.
    if (i == 0 || !goesOn(paragraphs.back())) paragraphs.push_back(paragraphAt(value, i));
    ParagraphOnPage& paragraph = paragraphs.back();
    // Asks the line as stored, since the mark that was dropped above may be what tells the
    // direction.
    if (!paragraph.direction) paragraph.direction = directionOf(value.lines[i]);
    paragraph.lines.push_back(std::move(line));
  }
  return paragraphs;
}

// Most texts of fields: one line, of which no part needs a place of its own.
bool isOneRun(const ValueOnPage& value) {
  if (value.lines.size() != 1 || value.goesOn) return false;
  const std::string& text = value.lines[0];
  return !text.ends_with(' ') && text.find('\t') == text.npos && !needsShaping(text);
}
PageLine placeRun(const ValueOnPage& value, const Rect& box, const PageFonts& fonts) {
  const ParagraphOnPage paragraph = paragraphAt(value, 0);
  LinePlacer placer(paragraph, true, placeOnPage(int64_t(box.right) - box.left), fonts);
  placer.put(value.font, value.lines[0]);
  return placer.TakeLine(value.alignment, fonts[value.font]->GetMetrics().ascent, box);
}

}  // namespace

std::vector<PageLine> placeValue(const ValueOnPage& value, const Rect& box, const PageFonts& fonts) {
  // Everything below uses the font without a check of its own, so a value whose font is not in the
  // list gets no lines.
  if (!fonts[value.font]) return {};
  if (!value.isText) return ValuePlacer(value, box, fonts).place();
  std::vector<PageLine> lines;
  if (box.top < box.bottom && isOneRun(value)) {
    lines.push_back(placeRun(value, box, fonts));
    return lines;
  }
  const std::vector<ParagraphOnPage> paragraphs =
      paragraphsOf(value, placeOnPage(int64_t(box.right) - box.left), fonts);
  for (const ParagraphOnPage& paragraph : paragraphs)
    for (size_t i = 0; i < paragraph.lines.size(); ++i) {
      // The lines are counted across paragraphs. As in ValuePlacer, the last may stick out of the
      // box, but none begins below it.
      if (int64_t(lines.size()) * lineHeightOf(*fonts[value.font]) >= int64_t(box.bottom) - box.top)
        return lines;
      // Blanks stay at the end of a line that was wrapped. So a word there is its paragraph's last, unless it
      // fills the line alone.
      const bool goesOn = value.goesOn && &paragraph == &paragraphs.back() &&
                          seamOf(paragraph.lines[i], unseenLineAfter(paragraph.lines[i])) != Seam::Break;
      lines.push_back(
          placeLine(paragraph, i, {i == 0, i + 1 == paragraph.lines.size() && !goesOn}, box, fonts));
    }
  return lines;
}

std::vector<std::string> breakIntoLines(std::string_view text, uint16_t font, int32_t width,
                                        const PageFonts& fonts) {
  // Without a font nothing can be measured, so the text stays one line.
  if (!fonts[font]) return {std::string(text)};
  RDParagraph paragraph;
  paragraph.AddElement(makeRef<RDTextElement>(std::string(text), fonts[font], Color()));
  paragraph.BreakIntoLines({.width = width});
  std::vector<std::string> lines(paragraph.GetLineCount());
  for (uint32_t line = 0; line < lines.size(); ++line)
    forEachPieceOfLine(paragraph, line, [&](const TextPiece& piece) { lines[line] += piece.text(); });
  return lines;
}

// Drops one mark at most and leaves any behind it.
void DropDirectionMark(std::string& text) {
  for (const auto direction : {TextDirection::LeftToRight, TextDirection::RightToLeft})
    if (const std::string_view mark = directionMark(direction); text.starts_with(mark))
      return void(text.erase(0, mark.size()));
}

PageLine placeLine(const ParagraphOnPage& paragraph, size_t index, LinePlace place, const Rect& box,
                   const PageFonts& fonts) {
  const std::vector<LineOnPage>& lines = paragraph.lines;
  const int32_t width = placeOnPage(int64_t(box.right) - box.left);
  const auto isCutBefore = [&](const LineOnPage& next, size_t i) {
    const Seam seam = seamOf(lines[i], next);
    return seam == Seam::AtDecimalPoint ||
           (seam == Seam::WithinWord && isWrapped(paragraph, i, next, seam, width, fonts));
  };
  const auto endsWithinWord = [&](size_t i) {
    if (i + 1 < lines.size()) return isCutBefore(lines[i + 1], i);
    // The paragraph goes on where its next line cannot be seen, so a long word takes the place of
    // that line.
    return !place.last && isCutBefore(unseenLineAfter(lines[i]), i);
  };
  const bool keepsLeft =
      paragraph.alignment <= vrLeftAlign || endsWithinWord(index) || (index && endsWithinWord(index - 1));
  const int32_t alignment = keepsLeft ? int32_t(vrLeftAlign) : paragraph.alignment;
  LinePlacer placer(paragraph, place.first, width, fonts);
  // The last line of a paragraph keeps its gaps, and so does a line with a cut word, whose
  // alignment is now left.
  placer.place(lines[index], alignment == vrJustified && !place.last);
  return placer.TakeLine(alignment, lines[index].baseline, box);
}

}  // namespace vr
