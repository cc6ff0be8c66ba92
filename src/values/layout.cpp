#include "values/layout.h"

#include <algorithm>

#include "framework/base/error.h"
#include "framework/base/text.h"
#include "framework/draw/draw_context.h"
#include "platform/base/text.h"
#include "platform/draw/letters_together.h"
#include "platform/draw/line_breaks.h"
#include "platform/draw/scripts.h"
#include "values/format_values.h"
#include "values/object_look.h"
#include "values/shortened_text.h"

namespace vr {
namespace {

constexpr uint8_t kEastAsianCharSets[] = {128, 129, 130, 134, 136};  // Shift-JIS, Hangul, Johab, GB2312, Big5

bool isLineEnd(char32_t c) {
  return c == '\r' || c == '\n';
}

// Cuts a text into lines. These are made of tokens: runs of white space, words, and in East Asian fonts
// single wide characters. A text that needs shaping is measured word by word, and cut between clusters.
class LineBreaker {
 public:
  LineBreaker(std::string_view text, size_t start, const LogicalFont& font)
      : text_(text),
        at_(characterStart(text, std::min(start, text.size()))),
        advances_(font.GetAdvances()),
        eastAsian_(std::ranges::count(kEastAsianCharSets, font.GetCharSet())),
        shaped_(needsShaping(text.substr(at_))) {
    if (at_ && !isLineEnd(char32_t(text_[at_ - 1]))) skipBlanks();
  }

  size_t position() const { return at_; }
  bool atEnd() const { return at_ == text_.size(); }

  // A word is cut when it fills the line alone, or when the line is to be as full as can be.
  FLValueText next(int64_t room, bool fill) {
    const size_t start = at_;
    Advances::Sum sum;
    size_t token = at_, inkEnd = at_, inkEndBeforeToken = at_;  // ink: all that is no white space
    for (Kind last = Kind::LineEnd; !atEnd();) {
      const Character c = shaped_ ? peekShaped() : peek();
      if (c.kind == Kind::LineEnd) {
        const size_t end = std::exchange(at_, at_ + QMLineBreakLength(text_.substr(at_)));
        return line(start, end, true);
      }
      if ((c.kind != last || c.kind == Kind::Wide) && !staysWithText(start)) {
        token = at_;
        inkEndBeforeToken = inkEnd;
      }
      last = c.kind;
      const Advances::Sum before = sum;
      if (shaped_ && c.kind != Kind::Blank)
        sum = sumWith(sum, text_.substr(at_, c.end - at_));
      else
        advances_.add(sum, c.code);
      if (advances_.width(sum) > room) {
        if (token != start && !fill) return wrap(start, inkEndBeforeToken, token);
        if (c.kind == Kind::Blank) return wrap(start, inkEnd, at_);
        size_t cut = shaped_ ? cutShaped(c.end, before, room) : at_;
        if (cut == token) cut = clusterEnd(text_, token);
        if (!fill)
          cut = token + cutBehindHyphen(text_.substr(token), beforeWhatStaysTogether(token, cut) - token);
        return wrap(start, cut, cut);
      }
      at_ = c.end;
      if (c.kind != Kind::Blank) inkEnd = at_;
    }
    return line(start, at_, true);
  }

 private:
  enum class Kind { LineEnd, Blank, Wide, Other };
  struct Character {
    char32_t code;
    Kind kind;
    size_t end;
  };

  Character peek() const { return characterAt(at_); }
  Character characterAt(size_t at) const {
    if (const auto byte = uint8_t(text_[at]); byte > ' ' && byte < 0x80) return {byte, Kind::Other, at + 1};
    size_t end = at;
    const char32_t c = nextCharacter(text_, end);
    if (isLineEnd(c)) return {c, Kind::LineEnd, end};
    if (eastAsian_ && breaksAnywhere(c)) return {c, Kind::Wide, end};
    return {QMIsTab(c) ? U' ' : c, QMIsWhiteSpace(c) ? Kind::Blank : Kind::Other, end};
  }

  // Answers a whole word, or else one cluster. A text without blanks comes in parts that are longer than a
  // line, or all of it would be shaped again for each line.
  Character peekShaped() const {
    constexpr size_t kLongestWord = 1024;  // bytes
    Character piece = clusterAt(at_);
    while (piece.kind == Kind::Other && piece.end < std::min(text_.size(), at_ + kLongestWord)) {
      const Character next = clusterAt(piece.end);
      if (next.kind != Kind::Other) break;
      piece.end = next.end;
    }
    return piece;
  }
  // A blank that carries a mark is no white space.
  Character clusterAt(size_t at) const {
    const Character base = characterAt(at);
    const size_t end = clusterEnd(text_, at);
    return {base.code, base.kind == Kind::Blank && end != base.end ? Kind::Other : base.kind, end};
  }

  Advances::Sum sumWith(Advances::Sum before, std::string_view word) const {
    const Advances::Sum own = advances_.sumOf(word);
    return {before.units + own.units, before.ems + own.ems};
  }

  // Answers where the word that begins here is cut.
  size_t cutShaped(size_t end, Advances::Sum before, int64_t room) const {
    return at_ + fittingBeginning(text_.substr(at_, end - at_), [&](std::string_view part) {
             return advances_.width(sumWith(before, part)) <= room;
           });
  }

  // Tells whether the line that began at `start` must not end before the next character.
  bool staysWithText(size_t start) const {
    return at_ > start && staysTogether(text_.substr(start, at_ - start), text_.substr(at_));
  }

  // A word of wide characters is cut before one that may begin a line.
  size_t beforeWhatStaysTogether(size_t token, size_t cut) const {
    for (size_t at = cut; at > token && at < text_.size(); at = characterStart(text_, at - 1)) {
      size_t before = characterStart(text_, at - 1), behind = at;
      if (!staysTogether(nextCharacter(text_, before), nextCharacter(text_, behind))) return at;
    }
    return cut;
  }

  void skipBlanks() {
    while (!atEnd() && (shaped_ ? clusterAt(at_) : peek()).kind == Kind::Blank) at_ = peek().end;
  }

  static FLValueText line(size_t start, size_t end, bool hardEnd) {
    return {uint32_t(start), uint32_t(end - start), hardEnd};
  }

  FLValueText wrap(size_t start, size_t end, size_t rest) {
    at_ = rest;
    skipBlanks();
    return line(start, end, atEnd());
  }

  std::string_view text_;
  size_t at_;
  const Advances& advances_;
  const bool eastAsian_, shaped_;
};

void keepTextOfLines(FLValueFormat& out, std::string_view text) {
  if (out.Lines.empty()) return;
  const FLValueText &first = out.Lines.front(), &last = out.Lines.back();
  out.LinesText = text.substr(first.offset, last.offset + last.length - first.offset);
  std::ranges::replace(out.LinesText, '\t', ' ');
}

// The edge of a box that cannot grow may cut its last line. The end of a page cuts none: what has no room
// there continues. But every page gets a line, or the text would never end.
void breakIntoLines(FLValueFormat& out, std::string_view text, uint32_t mostLines, const LogicalFont& font,
                    FLValueBox& box) {
  const int64_t lineHeight = FLLineHeight(font), rightEdge = int64_t(box.size.cx) - out.RightIndent;
  int64_t height = box.size.cy;
  if (out.StartOffset) {
    height = std::max<int64_t>(height - out.HeightBefore, 0);
    out.FirstLineIndent = out.LeftIndent;
  }
  const bool usedUp = out.StartOffset && !out.CanGrow && height == 0;

  LineBreaker breaker(text, out.StartOffset, font);
  int64_t total = 0;
  out.Continues = false;
  while (!usedUp && !breaker.atEnd()) {
    total += lineHeight;
    const bool boxFull = !out.CanGrow && total >= height;
    const int32_t indent = out.Lines.empty() ? out.FirstLineIndent : out.LeftIndent;
    out.Lines.push_back(breaker.next(rightEdge - indent, boxFull));
    if (breaker.atEnd() || (out.CanGrow && mostLines && out.LinesBefore + out.Lines.size() >= mostLines))
      break;
    if (boxFull || total + lineHeight > box.availableHeight) {
      out.Continues = !boxFull || height > box.availableHeight;
      break;
    }
  }
  out.StartOffset = uint32_t(breaker.position());

  if (out.CanGrow) height = std::max(height, total);
  if (out.Continues) height = std::min(height, total);
  box.size.cy = int32_t(std::min<int64_t>(height, INT32_MAX));
}

}  // namespace

ErrorCode FLLayOutString(FLValueFormat& out, std::string_view text, const RDStringFieldFormatInstance& format,
                         FLValueBox& box) {
  out.Lines.clear();
  if (box.size.cx == 0 || (box.size.cy == 0 && !out.CanGrow) || !box.context) {
    out.Text = text;
    return 0;
  }
  const LogicalFont* font = FLSelectFont(out, *box.context);
  if (!font) return QMSetError(error::systemResourcesLow);
  out.FirstLineIndent = format.firstLineIndent;
  out.LeftIndent = format.leftIndent;
  out.RightIndent = format.rightIndent;

  if (!out.CanGrow && box.size.cy <= 1.5 * FLLineHeight(*font)) {  // a box of one line
    const auto end = std::ranges::find_if(text, isLineEnd);
    out.Lines.push_back({0, uint32_t(end - text.begin()), true});
  } else {
    breakIntoLines(out, text, format.maxNumberOfLines, *font, box);
  }
  keepTextOfLines(out, text);
  return 0;
}

void FLMarkIfCut(FLValueFormat& out, std::string_view text, const LogicalFont& font, Size room) {
  if (out.Continues || out.Lines.empty()) return;
  std::vector<FLValueText>& lines = out.Lines;
  const auto endOf = [](const FLValueText& line) {
    return size_t(line.offset) + line.length;
  };
  const size_t end = endOf(lines.back());
  const int64_t lineHeight = FLLineHeight(font), height = int64_t(lines.size()) * lineHeight;
  if (!out.CanGrow && lines.size() > 1 && height - lineHeight / 4 > room.cy) lines.pop_back();

  const int64_t width =
      int64_t(room.cx) - out.RightIndent - (lines.size() > 1 ? out.LeftIndent : out.FirstLineIndent);
  const auto fits = [&](std::string_view part) {
    return font.GetAdvances().width(part.substr(0, part.find_last_not_of(' ') + 1)) <= width;
  };
  if (!HasLetters(text.substr(endOf(lines.back()))) &&
      fits(text.substr(lines.back().offset, lines.back().length)))
    return;
  while (lines.size() > 1 && !lines.back().length) lines.pop_back();
  FLValueText& last = lines.back();
  const size_t limit = last.hardEnd ? endOf(last) : end;
  std::string shown = ShortenText(text.substr(last.offset, limit - last.offset), fits);
  std::ranges::replace(shown, '\t', ' ');
  out.LinesText.replace(last.offset - lines.front().offset, std::string::npos, shown);
  last.length = uint32_t(shown.size());
  last.hardEnd = true;
}

const LogicalFont* FLSelectFont(const FLValueFormat& value, QMDrawContext& context, uint16_t rotation) {
  LogicalFont* font = value.FontColour ? value.FontColour->font.get() : nullptr;
  return font && context.SelectFont(font, rotation) ? font : nullptr;
}

int32_t FLLineHeight(const LogicalFont& font) {
  return font.GetMetrics().height + font.GetMetrics().externalLeading;
}

}  // namespace vr
