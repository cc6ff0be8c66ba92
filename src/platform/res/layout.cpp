// Lays a dialog out in two passes: widths from the innermost part to the dialog and places back down, then
// the same for heights, because a text that wraps knows its height only once its width is settled.
#include "platform/res/layout.h"

#include <algorithm>

#include "platform/base/text.h"
#include "platform/res/columns.h"

namespace vr {
namespace {

// Both passes over widths count this gap: measureRowsAcross adds it and placeAcross takes it off
// again. If the two differed, the rows would run into the side column or stop short of it.
constexpr int kSideGap = 10;
constexpr int kLineHeight = 8;
constexpr int kLowControl = 24;   // controls up to this height stand on one line with each other
constexpr int kNarrowText = 100;  // a text wraps no earlier, in a dialog whose width is given
constexpr int kWideText = 200;    // A text wraps no earlier in a dialog that is as wide as its texts.
constexpr int kLargest = 30'000;

// What the control shows: without the marks of its access key.
std::string shownText(const ControlTemplate& control) {
  // A mark drops out and the character after it is kept whatever it is, so "&Save && quit" gives
  // "Save & quit". A lone "&" at the end is dropped.
  if (control.style & StyleNoPrefix) return control.text;
  std::string shown;
  for (size_t i = 0; i < control.text.size(); ++i) {
    if (control.text[i] == '&' && ++i == control.text.size()) break;
    shown += control.text[i];
  }
  return shown;
}

template <class F>
void forEachLine(std::string_view text, F&& take) {
  // Calls `take` at least once, even for an empty text, and a break at the end yields one more
  // empty line. "\r\n" is one break; a lone "\r" or "\n" is one too.
  while (true) {
    size_t end = text.find_first_of("\r\n");
    take(text.substr(0, end));
    if (end == text.npos) return;
    text.remove_prefix(end + (text.substr(end, 2) == "\r\n" ? 2 : 1));
  }
}
template <class F>
void forEachWord(std::string_view line, F&& take) {
  // The body sets `end` before the loop's step uses it. Runs of spaces yield no words. The words
  // are views into `line`, which linesOf relies on when it compares their addresses.
  for (size_t end; !line.empty(); line.remove_prefix(std::min(end + 1, line.size())))
    if ((end = std::min(line.find(' '), line.size()))) take(line.substr(0, end));
}

template <class Part, class F>
void forEachPart(Part& block, F&& take) {
  // Visits only the parts directly within the block; the callers recurse by themselves, so
  // forEachPartWithin would visit the deeper ones repeatedly.
  for (auto& row : block.rows)
    for (auto& place : row.places)
      for (auto& part : place) take(part);
  for (auto& part : block.side) take(part);
}
// The share of one of several that grow; together they take all of it.
int portion(int room, int number, int count) {
  // Each share is the difference of two running totals that are rounded down, so no unit is lost:
  // a room of 10 for three gives 3, 3 and 4. `count` must not be 0; callers ask only when
  // something grows.
  return room * (number + 1) / count - room * number / count;
}

// Works on the tree of parts in place and leaves its results in each part's `found`. It holds the
// dialog and the measure by reference, so both must outlive it.
class Layout {
 public:
  Layout(const DialogTemplate& dialog, const MeasureText& measure, int narrowest)
      : dialog_(dialog), measure_(measure), narrowest_(narrowest) {}

  // The order matters: fitContent settles the least sizes that measuring starts from, and
  // measureDown needs the widths that placeAcross has set. A size smaller than the content needs
  // is raised to it, so units of 0 give the smallest dialog that fits.
  DialogLayout run(LayoutPart& whole, Size units) {
    forEachPartWithin(whole, [this](LayoutPart& part) { fitContent(part); });
    measureAcross(whole);
    placeAcross(whole, 0, std::max(units.cx, whole.found.least.cx));
    measureDown(whole);
    placeDown(whole, 0, std::max(units.cy, whole.found.least.cy));
    // The rectangles are in the order of the template's controls, not of the tree, and
    // `part.control` is the index.
    DialogLayout layout{whole.found.units.size(), std::vector<Rect>(dialog_.controls.size()),
                        whole.found.growsDown};
    forEachPartWithin(whole, [&](const LayoutPart& part) {
      if (part.control >= 0) layout.controls[size_t(part.control)] = part.found.units;
    });
    return layout;
  }

 private:
  // An empty answer tells both measuring passes to skip the text. A part with `showsText` must
  // have a control, because its number is used as an index unchecked.
  std::string textOf(const LayoutPart& part) const {
    return part.showsText ? shownText(dialog_.controls[size_t(part.control)]) : std::string();
  }
  void fitContent(LayoutPart& part) const {
    if (part.control < 0) return;
    const ControlTemplate& control = dialog_.controls[size_t(part.control)];
    // A limit on the width turns a growing part into one that keeps that width. This has to come
    // before measureAcross, which takes `growsAcross` from `part.across`.
    if (control.widest && part.across == Across::Grow) {
      part.least.cx = control.widest;
      part.across = Across::Keep;
    }
    part.least = {std::max(part.least.cx, control.content.cx), std::max(part.least.cy, control.content.cy)};
  }

  // ---- widths
  void measureAcross(LayoutPart& part) {
    // Works from the inside out: the width is the largest of the part's own least, its text with
    // the room around it, and its rows with their margins.
    int width = part.least.cx;
    part.found.growsAcross = part.across == Across::Grow;
    if (std::string text = textOf(part); !text.empty()) {
      int widest = 0, longestWord = 0;
      forEachLine(text, [&](std::string_view line) {
        widest = std::max(widest, measure_(line));
        if (part.wraps)
          forEachWord(line,
                      [&](std::string_view word) { longestWord = std::max(longestWord, measure_(word)); });
      });
      // A wrapping text asks for its widest line up to a limit, but never for less than its
      // longest word. With a limit of 100, a line of 260 and a longest word of 45 it asks for 100;
      // with a word of 120, for 120. A part that keeps its width has that width as the limit.
      if (part.wraps)
        widest = std::max(longestWord, std::min(widest, part.across == Across::Keep ? width : narrowest_));
      width = std::max(width, widest + part.textRoom.cx);
    }
    if (part.isBlock)
      width = std::max(width, measureRowsAcross(part) + part.margins.left + part.margins.right);
    part.found.least.cx = width;
  }
  int measureRowsAcross(LayoutPart& block) {
    // Inner parts come first, since the side column's found width is read below. One growing row
    // makes the whole block grow; growth in the side column is not passed up.
    forEachPart(block, [&](LayoutPart& inner) { measureAcross(inner); });
    int width = 0;
    for (const RowColumns& row : columnsOf(block)) {
      width = std::max(width, row.width());
      block.found.growsAcross |= row.grows();
    }
    return block.side.empty() ? width : width + kSideGap + block.side[0].found.least.cx;
  }

  // Goes from the outside in. With a width of 200, side margins of 7 and a side column of 50, the
  // column stands at 143 to 193 and the rows get 126 units from 7 on. The side column gets its
  // least width and no more.
  void placeAcross(LayoutPart& part, int left, int width) {
    part.found.units.left = left;
    part.found.units.right = left + width;
    if (!part.isBlock) return;
    left += part.margins.left;
    width -= part.margins.left + part.margins.right;
    for (auto& side : part.side) {
      placeAcross(side, left + width - side.found.least.cx, side.found.least.cx);
      width -= side.found.least.cx + kSideGap;
    }
    // The columns are made anew here, because placeRowAcross widens them and the row's places are
    // then cut from the widened ones. Entry i belongs to row i.
    std::vector<RowColumns> columns = columnsOf(part);
    for (size_t i = 0; i < part.rows.size(); ++i) placeRowAcross(part.rows[i], columns[i], left, width);
  }
  static void share(int room, std::vector<LayoutColumn>& columns) {
    int growing = 0, number = 0;
    for (auto& column : columns) growing += column.grows;
    for (auto& column : columns)
      if (column.grows) column.width += portion(room, number++, growing);
  }
  // Growing columns share the room that is left. Without any, a row at the left gives it to its
  // last column, and other rows move right by all of it or by half. A row at the left therefore
  // needs at least one column.
  void placeRowAcross(LayoutRow& row, RowColumns& grid, int x, int width) {
    int room = width - grid.width();
    if (grid.grows()) {
      share(room, grid.columns);
    } else if (row.align == Align::Left) {
      grid.columns.back().width += room;
    } else {
      x += row.align == Align::Right ? room : room / 2;
    }
    for (size_t i = 0; i < row.places.size(); ++i) {
      ColumnSpan span = grid.spans[i];
      // Only the first place is indented. Its left edge is counted back from the end of its
      // columns, so that end stays in line with the other rows: with a column of 60 and an indent
      // of 10 it begins at x + 10 and is 50 wide.
      int indent = i ? 0 : row.indent;
      int wide = widthOfColumns(grid.columns, span) - indent;
      int left = x + widthOfColumns(grid.columns, {0, span.last}) - wide;
      // Parts that share a place begin at the same left edge. A button gets its column's button
      // width, cut to the place.
      for (auto& part : row.places[i])
        placeAcross(part, left,
                    part.across == Across::Keep     ? part.found.least.cx
                    : part.across == Across::Button ? std::min(wide, grid.columns[span.first].button)
                                                    : wide);
    }
  }

  // ---- heights
  void measureDown(LayoutPart& part) {
    // Needs the final widths in `found.units`. A block's own text counts for its width in
    // measureAcross but not for its height here.
    int height = part.least.cy;
    part.found.growsDown = part.growsDown;
    if (part.isBlock) {
      height = std::max(height, measureRowsDown(part) + part.margins.top + part.margins.bottom);
    } else if (std::string text = textOf(part); !text.empty()) {
      int lines = linesOf(text, part.wraps ? part.found.units.width() - part.textRoom.cx : 0);
      height = std::max(height, lines * kLineHeight + part.textRoom.cy);
    }
    part.found.least.cy = height;
  }
  // Rows and side column stand beside each other, so the taller one decides.
  int measureRowsDown(LayoutPart& block) {
    forEachPart(block, [&](LayoutPart& inner) { measureDown(inner); });
    for (auto& row : block.rows) block.found.growsDown |= growsDown(row);
    return std::max(heightOf(block.rows), block.side.empty() ? 0 : block.side[0].found.least.cy);
  }
  // Fills each line greedily: `start` is where the current line begins, and a word whose end lies
  // beyond the width starts the next one. If "one two" measures 50 and "one two three" 80, a width
  // of 60 gives two lines. An empty line still counts as one.
  int linesOf(std::string_view text, int width) const {  // width 0: they do not wrap
    int lines = 0;
    forEachLine(text, [&](std::string_view line) {
      ++lines;
      if (!width) return;
      const char* start = line.data();  // Whole lines are measured, because each measure is rounded up.
      forEachWord(line, [&](std::string_view word) {
        if (word.data() == start || measure_({start, word.data() + word.size()}) <= width) return;
        ++lines;
        start = word.data();
      });
    });
    return lines;
  }

  template <class Test>
  static bool anyOf(const LayoutRow& row, Test&& test) {
    return std::any_of(row.places.begin(), row.places.end(),
                       [&](auto& place) { return std::any_of(place.begin(), place.end(), test); });
  }
  static bool growsDown(const LayoutRow& row) {
    return anyOf(row, [](const LayoutPart& part) { return part.found.growsDown; });
  }
  // Tells which parts are centred on the row's common line. A single row without a control of its
  // own counts as a line; a frame does not.
  static bool isLow(const LayoutPart& part) {
    bool isLine = !part.isBlock || (part.control < 0 && part.rows.size() == 1);
    return isLine && !part.found.growsDown && part.found.least.cy <= kLowControl;
  }
  static int heightOf(const LayoutRow& row, bool onlyLow = false) {
    int height = 0;
    for (auto& place : row.places)
      for (auto& part : place)
        if (!onlyLow || isLow(part)) height = std::max(height, part.found.least.cy);
    return height;
  }
  // The distance below the last row does not count, so the sum starts with it taken off: rows of
  // 14 and 8, each with 3 below, give 25.
  static int heightOf(const std::vector<LayoutRow>& rows) {
    int height = rows.empty() ? 0 : -rows.back().below;
    for (auto& row : rows) height += heightOf(row) + row.below;
    return height;
  }

  void placeDown(LayoutPart& part, int top, int height) {
    part.found.units.top = top;
    part.found.units.bottom = top + height;
    if (!part.isBlock) return;
    top += part.margins.top;
    height -= part.margins.top + part.margins.bottom;
    for (auto& side : part.side) placeDown(side, top, height);
    // Growing rows share the spare height in order, which `number` counts. If none grows, the
    // spare height goes above a last row aligned right, or else stays empty at the bottom.
    int room = height - heightOf(part.rows), number = 0;
    int growing = int(std::count_if(part.rows.begin(), part.rows.end(), growsDown));
    for (auto& row : part.rows) {
      int high = heightOf(row);
      if (growsDown(row)) {
        high += portion(room, number++, growing);
      } else if (!growing && &row == &part.rows.back() && row.align == Align::Right) {
        top += room;  // the buttons at the end stand at the bottom
      }
      placeRowDown(row, top, high);
      top += high + row.below;
    }
  }
  // Low parts are centred on a line as tall as the tallest of them: beside an input of 14, a label
  // of 8 starts 3 lower. Taller blocks and growing parts fill the row; the others keep their
  // height at its top.
  void placeRowDown(LayoutRow& row, int top, int height) {
    int line = heightOf(row, true);
    for (auto& place : row.places)
      for (auto& part : place) {
        bool low = isLow(part);
        int high = !low && (part.isBlock || part.found.growsDown) ? height : part.found.least.cy;
        placeDown(part, low ? top + (line - high) / 2 : top, high);
      }
  }

  const DialogTemplate& dialog_;
  const MeasureText& measure_;
  int narrowest_;
};

}  // namespace

DialogLayout layoutDialog(const DialogTemplate& dialog, Size units, const MeasureText& measure) {
  if (dialog.rules) {
    // A copy, because the layout alters the parts and writes into them, while the template must
    // stay fit for the next call.
    LayoutPart whole = dialog.rules->dialog;
    return Layout(dialog, measure, units.cx ? kNarrowText : kWideText)
        .run(whole, {std::min(units.cx, kLargest), std::min(units.cy, kLargest)});
  }
  // Without rules the controls stay where the template puts them, and the dialog is never smaller
  // than the template's size.
  DialogLayout layout{{std::max(units.cx, dialog.units.cx), std::max(units.cy, dialog.units.cy)}, {}};
  for (auto& control : dialog.controls) layout.controls.push_back(control.units);
  return layout;
}

// Tenths of a unit for " " to "~", in the face of the dialogs.
constexpr uint8_t kWidths[] = {19, 19, 24, 38, 38, 61, 46, 13, 23, 23, 27, 40, 19, 23, 19, 19, 38, 38, 38,
                               38, 38, 38, 38, 38, 38, 38, 19, 19, 40, 40, 40, 38, 70, 46, 46, 50, 50, 46,
                               42, 53, 50, 19, 34, 46, 38, 57, 50, 53, 46, 53, 50, 46, 42, 50, 46, 65, 46,
                               46, 42, 19, 19, 19, 32, 38, 23, 38, 38, 34, 38, 38, 19, 38, 38, 15, 15, 34,
                               15, 57, 38, 38, 38, 38, 23, 34, 19, 38, 34, 50, 34, 34, 34, 23, 18, 23, 40};

// Other letters count as wide ones, and those of East Asia (from 0x2E80 on) as wider still. The sum gets 7
// per cent more and is rounded up, so that a text has room in a slightly wider font.
int32_t estimatedTextWidth(std::string_view text) {
  // Dividing by 1000 covers both the tenths and the per cent, and adding 999 rounds up: 100 tenths
  // become 10.7 and so 11. The sum has 64 bits and is cut to kLargest before it is narrowed.
  int64_t tenths = 0;
  for (size_t i = 0; i < text.size();) {
    char32_t c = nextCharacter(text, i);
    // The table is read only for the characters it holds. nextCharacter moves `i` on, so the loop
    // has no step of its own.
    tenths += c >= ' ' && c <= '~' ? kWidths[c - ' '] : c == '\t' ? 320 : c < 0x2E80 ? 52 : 80;
  }
  return int32_t(std::min<int64_t>((tenths * 107 + 999) / 1000, kLargest));
}

}  // namespace vr
