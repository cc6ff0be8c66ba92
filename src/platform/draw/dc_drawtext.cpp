// Text in a box: lines, tabs, underlined characters, and dots for what finds no room.
#include "platform/draw/dc_state.h"
#include "platform/draw/scripts.h"

namespace vr {
namespace {

// Lays out text in a box or along tab stops and draws it piece by piece. DrawText strips the
// marks, a Breaker cuts the text into lines of byte offsets, and each line is then measured,
// shortened if needed, placed and drawn. Measuring and drawing both go through walkTabs with the
// same stops, so the pieces land where the measured width expects them. The selected font must
// stay the same from breaking to drawing.
constexpr int kCharactersPerTab = 8;
constexpr std::string_view kDots = "...";

// Where a tab ends, counted from the origin of the stops.
struct Tabs {
  std::vector<int32_t> stops;
  int32_t every;  // behind the last stop, or without any
  // The stop lies strictly behind x: with every at 64, 63 becomes 64, but 64 becomes 128. With
  // every at 0 a tab has no width.
  int32_t after(int32_t x) const {
    for (int32_t stop : stops)
      if (stop > x) return stop;
    return every > 0 ? (x / every + 1) * every : x;
  }
};

Tabs tabsOf(const CDC& dc, const std::vector<int32_t>& stops) {
  if (stops.size() == 1) return {{}, std::abs(stops[0])};
  Tabs tabs{stops, std::max(1, dc.GetTextMetrics().aveCharWidth * kCharactersPerTab)};
  for (int32_t& stop : tabs.stops) stop = std::abs(stop);  // negative ones stand for aligning to the right
  return tabs;
}

// Calls with each piece between tabs and where it begins; answers where the text ends.
template <class Visit>
int32_t walkTabs(const CDC& dc, std::string_view text, const Tabs* tabs, int32_t x, Visit visit) {
  for (size_t from = 0;;) {
    size_t tab = tabs ? text.find('\t', from) : text.npos;
    std::string_view piece = text.substr(from, tab - from);
    visit(piece, x);
    if (!piece.empty()) x += dc.GetTextExtent(piece).cx;
    if (tab == text.npos) return x;
    x = tabs->after(x);
    from = tab + 1;
  }
}

struct Marked {
  std::string text;
  size_t underlined = std::string::npos;  // the byte where the marked character begins
};
// "&File": the character after "&" is underlined; "&&" is one "&".
Marked withoutMarks(std::string_view text) {
  // "a&&b&c" becomes "a&bc" with 3 as the underlined byte, counted in the result. Of several marks
  // the last wins, and a single "&" at the end is dropped.
  Marked m;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '&' && i + 1 < text.size()) {
      if (text[++i] != '&') m.underlined = m.text.size();
    } else if (text[i] == '&') {
      break;
    }
    m.text += text[i];
  }
  return m;
}

// Answers how many bytes from the beginning find room.
size_t fittingLength(const CDC& dc, std::string_view text, int32_t room) {
  return fittingBeginning(text, [&](std::string_view part) { return dc.GetTextExtent(part).cx <= room; });
}

struct Line {
  size_t from, length;
  bool shortened = false;
};

class Breaker {
 public:
  Breaker(const CDC& dc, std::string_view text, uint32_t format, const Tabs* tabs, int32_t width)
      : dc_(dc), text_(text), format_(format), tabs_(tabs), width_(width) {}

  std::vector<Line> lines() {
    if (format_ & DT_SINGLELINE) return {{0, text_.size()}};
    std::vector<Line> result;
    for (size_t from = 0;;) {
      // A break at the very end adds an empty line, and an empty text is one empty line. So there
      // is at least one entry, which DrawText needs for lines.back().
      size_t end = std::min(text_.find_first_of("\r\n", from), text_.size());
      breakParagraph(from, end, result);
      if (end == text_.size()) return result;
      from = end + (text_.substr(end, 2) == "\r\n" ? 2 : 1);
    }
  }
  int32_t widthOf(std::string_view line) const {
    return walkTabs(dc_, line, tabs_, 0, [](std::string_view, int32_t) {});
  }

 private:
  void breakParagraph(size_t from, size_t end, std::vector<Line>& to) const {
    // With room for five characters of equal width, "aa bb cc" gives {0, 5} and then {6, 2}.
    while (format_ & DT_WORDBREAK && widthOf(text_.substr(from, end - from)) > width_) {
      size_t fits = 0, next = from;  // the end of the last word that fits, the start of the one after it
      for (size_t at = from; at < end;) {
        size_t word = std::min(text_.find_first_not_of(' ', at), end);
        size_t wordEnd = std::min(text_.find_first_of(" \t", word), end);
        if (wordEnd < end && text_[wordEnd] == '\t') ++wordEnd;
        // While fits is 0 no word is taken yet. The first one is accepted at whatever width, so
        // each round moves ahead and the loop ends.
        if (fits && widthOf(text_.substr(from, wordEnd - from)) > width_) break;
        fits = next = wordEnd;
        at = wordEnd;
        if (widthOf(text_.substr(from, wordEnd - from)) > width_) break;  // one word, too long for a line
      }
      if (format_ & DT_EDITCONTROL) cutWord(from, fits, next);
      // The spaces at a break belong to neither line; if only they are left, no empty line
      // follows.
      next = std::min(text_.find_first_not_of(' ', next), end);
      to.push_back({from, fits - from});
      if (next >= end) return;
      from = next;
    }
    to.push_back({from, end - from});
  }
  void cutWord(size_t from, size_t& fits, size_t& next) const {
    const std::string_view word = text_.substr(from, fits - from);
    if (word.empty() || widthOf(word) <= width_) return;
    // At least one cluster stays, or a box narrower than a letter would hold breakParagraph at the
    // same place forever.
    fits = next = from + std::max(fittingLength(dc_, word, width_), clusterEnd(word, 0));
  }

  const CDC& dc_;
  std::string_view text_;
  uint32_t format_;
  const Tabs* tabs_;
  int32_t width_;
};

// The beginning of the text that leaves room for the dots; with a path its last part stays whole.
std::string shortened(const CDC& dc, std::string_view text, int32_t width, uint32_t format) {
  size_t tail = format & DT_PATH_ELLIPSIS ? text.find_last_of("/\\") : text.npos;
  std::string end(kDots);
  if (tail != text.npos)
    end += text.substr(tail);
  else
    tail = text.size();
  // The dots and the kept last part are measured first and the beginning gets the rest:
  // C:\docs\a.txt may become C:\d...\a.txt.
  size_t count = fittingLength(dc, text.substr(0, tail), width - dc.GetTextExtent(end).cx);
  // A single letter stays, however narrow the box.
  if (!count && tail == text.size() && !text.empty()) count = clusterEnd(text, 0);
  return std::string(text.substr(0, count)) + end;
}

}  // namespace

int CDC::DrawText(std::string_view given, Rect& box, uint32_t format) {
  Marked marked = format & DT_NOPREFIX ? Marked{std::string(given)} : withoutMarks(given);
  std::string_view text = marked.text;
  TEXTMETRIC metrics = GetTextMetrics();
  int32_t lineHeight = metrics.height + (format & DT_EXTERNALLEADING ? metrics.externalLeading : 0);
  int32_t down = s_->toDevice.d < 0 ? -1 : 1;
  int32_t perTab = format & DT_TABSTOP ? int32_t(format >> 8 & 0xFF) : kCharactersPerTab;
  // The tests below read the same bits as flags: a tab of 4 characters is 0x400, which is also
  // DT_CALCRECT.
  if (format & DT_TABSTOP) format &= ~0xFF00u;
  Tabs tabs{{}, metrics.aveCharWidth * perTab};
  const Tabs* usedTabs = format & DT_EXPANDTABS ? &tabs : nullptr;
  Breaker breaker(*this, text, format, usedTabs, box.width());
  std::vector<Line> lines = breaker.lines();
  int32_t height = lineHeight * int32_t(lines.size());

  if (format & DT_CALCRECT) {
    int32_t width = 0;
    for (const Line& line : lines)
      width = std::max(width, breaker.widthOf(text.substr(line.from, line.length)));
    box.right = box.left + width;
    box.bottom = box.top + height * down;
    return height;
  }

  int32_t top = box.top, free = std::abs(box.height()) - height;
  if (format & DT_SINGLELINE) top += (format & DT_VCENTER ? free / 2 : format & DT_BOTTOM ? free : 0) * down;
  // The positions below are the left top corner of each piece, so the caller's alignment is set
  // aside until the end.
  uint32_t align = SetTextAlign(TA_LEFT | TA_TOP);
  uint32_t options = format & DT_NOCLIP ? 0u : uint32_t(ETO_CLIPPED);
  int32_t y = top;
  for (const Line& line : lines) {
    std::string_view shown = text.substr(line.from, line.length);
    int32_t width = breaker.widthOf(shown);
    std::string cut;
    bool last = &line == &lines.back();
    if (width > box.width() &&
        (format & (DT_WORD_ELLIPSIS | DT_PATH_ELLIPSIS) || (format & DT_END_ELLIPSIS && last))) {
      // shown is only a view; cut owns the shortened text until the line is drawn.
      shown = cut = shortened(*this, shown, box.width(), format);
      width = breaker.widthOf(shown);
    }
    int32_t x = box.left;
    if (format & DT_CENTER)
      x += (box.width() - width) / 2;
    else if (format & DT_RIGHT)
      x += box.width() - width;
    walkTabs(*this, shown, usedTabs, 0, [&](std::string_view piece, int32_t at) {
      if (!piece.empty()) ExtTextOut({x + at, y}, options, &box, piece);
    });
    // Without a mark, underlined is npos and the difference stays beyond shown.size().
    size_t mark = marked.underlined - line.from;
    if (marked.underlined >= line.from && mark < shown.size() && !(format & DT_HIDEPREFIX)) {
      size_t end = clusterEnd(shown, mark);
      int32_t from = x + breaker.widthOf(shown.substr(0, mark)),
              to = x + breaker.widthOf(shown.substr(0, end));
      int32_t thick = std::max(1, int32_t(s_->cell() / s_->scaleY));
      int32_t under = y + (metrics.ascent + thick) * down;
      FillSolidRect({from, under, to, under + thick * down}, s_->v.textColor);
    }
    y += lineHeight * down;
  }
  SetTextAlign(align);
  return std::abs(top - box.top) + height;
}

Size CDC::TabbedTextOut(Point at, std::string_view text, const std::vector<int32_t>& stops, int32_t origin) {
  Tabs tabs = tabsOf(*this, stops);
  // Stops count from origin, not from at.x. With origin 10, at.x 30 and a single stop of 50, a
  // piece 15 wide runs from 20 to 35; the tab leads to 50, drawn at 60.
  int32_t end = walkTabs(*this, text, &tabs, at.x - origin, [&](std::string_view piece, int32_t x) {
    if (!piece.empty()) TextOut({origin + x, at.y}, piece);
  });
  return {end - (at.x - origin), GetTextMetrics().height};
}

}  // namespace vr
