// Draws a formatted value. Fixed decorations keep to the edges of the box; between them lies the area in
// which the text and its floating decorations are aligned:
//
//   | fixed |           leading  text  trailing | fixed |
//           x0                                  x1
//
// Every decoration takes the room of its reserve. Turned text is placed in the turned box, as if it were not.
#include <algorithm>

#include "framework/draw/draw_context.h"
#include "model/enums.h"
#include "platform/base/numbers.h"
#include "platform/draw/scripts.h"
#include "values/format.h"
#include "values/layout.h"
#include "values/object_look.h"
#include "values/shortened_text.h"

namespace vr {
namespace {

using Twips = int64_t;  // places and indents come from files: their sums may not fit 32 bits

constexpr Twips kOverhang = kTwipsPerInch;  // beyond the end of right-aligned text, for slanted letters

bool isLeftAligned(const FLValueFormat& value) {
  return value.Alignment == vrLeftAlign || value.Alignment == vrJustified;
}

// The room that the lines need, with the indents at the edge that they keep to.
Twips widthOfLines(const FLValueFormat& value, const Advances& advances) {
  Twips widest = 0;
  for (size_t i = 0; i < value.Lines.size(); ++i) {
    const Twips indent = value.Alignment == vrRightAlign ? value.RightIndent
                         : !isLeftAligned(value)         ? 0
                         : i                             ? value.LeftIndent
                                                         : value.FirstLineIndent;
    // With a first line of 900 and indent 300, then a second of 1000 and indent 100, left-aligned
    // text needs 1200.
    widest = std::max(widest, advances.width(value.GetLine(i)) + indent);
  }
  return widest;
}

// A box, and the same as its text sees it.
struct Frame {
  Frame(const Rect& onPage, uint16_t angle) : box(onPage) {
    // Any other angle leaves the box as it lies on the page and the rotation unset, so the text is
    // drawn level.
    if (angle != 90 && angle != 270) return;
    rotation.Set(onPage, angle);
    box = rotation.UnrotateRect(onPage);
  }
  const QMRotation* turned() const { return rotation.GetAngle() ? &rotation : nullptr; }
  Rect onPage(const Rect& r) const { return turned() ? rotation.RotateRect(r) : r; }

  QMRotation rotation;
  Rect box;
};

// Where the pieces of a value lie across its box.
struct Placement {
  Placement(const FLValueFormat& value, const Advances& advances, const Rect& box) {
    auto width = [&](const std::string& piece) {
      return piece.empty() ? 0 : advances.width(piece);
    };
    x0 = Twips(box.left) + width(value.ReserveLeadingFixed);
    x1 = Twips(box.right) - width(value.ReserveTrailingFixed);
    const Twips leading = width(value.ReserveLeading);
    const Twips text = value.Lines.empty() ? value.GetTextWidth() : widthOfLines(value, advances);
    // A box from 0 to 2000 with fixed reserves of 100 on each side has x0 = 100 and x1 = 1900.
    // With 50 leading, 1000 of text and 150 trailing, `all` is 1200 and `spare` 600: the pieces
    // start at 100 if left-aligned, 400 if centred, 700 if right-aligned. If the value is too
    // wide, `spare` is negative and right-aligned pieces start before x0.
    const Twips all = leading + text + width(value.ReserveTrailing), spare = x1 - x0 - all;
    start = x0 + (isLeftAligned(value) ? 0 : value.Alignment == vrRightAlign ? spare : spare / 2);
    textStart = start + leading;
    textEnd = textStart + text;
    end = start + all;
  }

  Rect ink(const FLValueFormat& value, Rect box) const {
    if (x0 >= x1) return box;
    // A side with a fixed decoration keeps the edge of the box, as the decoration may reach it; a
    // side without one moves in to the pieces.
    if (value.ReserveLeadingFixed.empty()) box.left = within32Bits(std::max<Twips>(box.left, start));
    if (value.ReserveTrailingFixed.empty()) box.right = within32Bits(std::min<Twips>(box.right, end));
    return box;
  }

  Twips x0, x1;
  Twips start, textStart, textEnd, end;  // with the floating decorations, and without
};

class Painter {
 public:
  Painter(const FLValueFormat& value, QMDrawContext& context, const LogicalFont& font, const Frame& frame)
      : value_(value),
        context_(context),
        font_(font),
        frame_(frame),
        left_(frame.box.left),
        right_(frame.box.right),
        y_(frame.box.top) {}

  void drawPieces(const Placement& at) {
    // Inside, the decoration starts at the edge and any spare room of its reserve lies next to the
    // text; otherwise it ends at x0 and the spare room lies at the edge.
    if (value_.LeadingFixedInside)
      drawFrom(left_, value_.LeadingFixed, left_, right_);
    else
      drawUpTo(at.x0, value_.LeadingFixed, left_, right_);
    // The leading reserve fills the box, so the text and the trailing side would be clipped away.
    if (at.x0 >= right_) return;
    if (value_.TrailingFixedInside)
      drawUpTo(right_, value_.TrailingFixed, at.x0, right_);
    else
      drawFrom(at.x1, value_.TrailingFixed, at.x0, right_);
    if (at.x0 >= at.x1) return;

    if (value_.Alignment == vrRightAlign)
      drawRightAligned(at);
    else
      drawFromStart(at);
  }

  void drawLines() {
    const bool shaped = needsShaping(value_.LinesText);
    std::string directed;
    // A line that starts above the bottom is drawn and clipped there; the first that starts lower
    // ends the loop.
    for (size_t i = 0; i < value_.Lines.size() && y_ < frame_.box.bottom; ++i, y_ += FLLineHeight(font_)) {
      std::string_view line = value_.GetLine(i);
      if (shaped) line = directed.assign(directionMark(directionOfLine(i))).append(line);
      const Twips start = left_ + (i ? value_.LeftIndent : value_.FirstLineIndent);
      const bool justified = value_.Alignment == vrJustified && !value_.Lines[i].hardEnd;
      if (justified && shaped)
        drawJustifiedWhole(start, line);
      else if (justified)
        drawJustified(start, line);
      else if (isLeftAligned(value_))
        drawFrom(start, line, left_, right_);
      else if (value_.Alignment == vrRightAlign)
        drawUpTo(right_ - value_.RightIndent, line, left_, right_);
      else
        draw(left_ + (right_ - left_) / 2, TA_CENTER, line, left_, right_);
    }
  }

 private:
  Twips width(std::string_view text) const { return font_.GetAdvances().width(text); }

  // Every line has the direction of its paragraph.
  TextDirection directionOfLine(size_t line) const {
    while (line && !value_.Lines[line - 1].hardEnd) --line;
    // `line` is now the first of its paragraph. The first line with a direction decides for all of
    // them, and the search stops at the hard end, so the next paragraph has no say.
    for (; line < value_.Lines.size(); ++line) {
      if (const auto direction = directionOf(value_.GetLine(line))) return *direction;
      if (value_.Lines[line].hardEnd) break;
    }
    return TextDirection::LeftToRight;
  }

  void draw(Twips x, uint32_t align, std::string_view text, Twips clipLeft, Twips clipRight,
            std::span<const int32_t> advances = {}) {
    if (text.empty() || clipLeft >= clipRight) return;
    const Rect clip{within32Bits(clipLeft), frame_.box.top, within32Bits(clipRight), frame_.box.bottom};
    context_.PlacedTextOut(
        {{within32Bits(x), within32Bits(y_)}, text, ETO_CLIPPED, align, &clip, frame_.turned()}, advances);
  }
  void drawFrom(Twips x, std::string_view text, Twips clipLeft, Twips clipRight) {
    draw(x, TA_LEFT, text, clipLeft, clipRight);
  }
  void drawUpTo(Twips x, std::string_view text, Twips clipLeft, Twips clipRight) {
    // Text that ends at or before the left edge of the clip is skipped. The clip reaches past its
    // right edge by kOverhang, or slanted last letters would be cut.
    if (x > clipLeft) draw(x, TA_RIGHT, text, clipLeft, clipRight + kOverhang);
  }

  std::string hashesFor(Twips room) const { return HashesFor(room, width("#")); }

  void drawFromStart(const Placement& at) {
    auto piece = [&](Twips x, std::string_view text) {
      drawFrom(x, text, std::max(x, left_), at.x1);
    };
    piece(at.start, value_.Leading);
    // Only the part between x0 and x1 can show. Text from 400 to 1400 with x1 at 1000 has 600 of
    // its 1000; unless kRoundingOfPieces covers the missing 400, hashes take its place, as a cut
    // number would read as another.
    const Twips start = std::max(at.textStart, at.x0), end = std::min(at.textEnd, at.x1);
    if (!value_.AllowFieldClipping && end - start < at.textEnd - at.textStart - kRoundingOfPieces)
      piece(start, hashesFor(end - start));
    else
      piece(at.textStart, value_.Text);
    piece(at.textEnd, value_.Trailing);
  }

  void drawRightAligned(const Placement& at) {
    drawUpTo(at.textStart, value_.Leading, at.x0, at.x1);
    // Right-aligned text runs over at its start only, so one comparison is enough. The hashes are
    // clipped exactly at textEnd, without the overhang that drawUpTo adds.
    if (!value_.AllowFieldClipping && at.textStart < at.x0 - kRoundingOfPieces)
      draw(at.textEnd, TA_RIGHT, hashesFor(at.textEnd - at.x0), at.x0, at.textEnd);
    else
      drawUpTo(at.textEnd, value_.Text, at.x0, at.x1);
    drawUpTo(at.x1, value_.Trailing, at.x0, at.x1);
  }

  void drawJustified(Twips x, std::string_view line) {
    const Twips spare = right_ - value_.RightIndent - x - width(line), spaces = std::ranges::count(line, ' ');
    if (spare > 0 && spaces > 0) {
      // If 300 is spare and the line has 3 blanks, each step is 100 more than a blank. The
      // division drops its remainder, so the line may end short by fewer twips than it has blanks.
      const Twips step = spare / spaces + width(" ");
      for (size_t space; (space = line.find(' ')) != line.npos; line.remove_prefix(space + 1)) {
        const std::string_view word = line.substr(0, space);
        drawFrom(x, word, left_, right_);
        x += width(word) + step;
      }
    }
    drawFrom(x, line, left_, right_);
  }

  // The words of a shaped line may change places, so it is drawn in one piece, with wider blanks.
  void drawJustifiedWhole(Twips x, std::string_view line) {
    const Twips spare = right_ - value_.RightIndent - x - width(line), spaces = std::ranges::count(line, ' ');
    // Returning without blanks also keeps the division below from a zero divisor.
    if (spare <= 0 || !spaces) return drawFrom(x, line, left_, right_);
    std::vector<int32_t> advances;
    context_.GetTextExtentEx(line, advances, /*asDeltas=*/true);
    // Text is UTF-8, where the byte of a blank is never part of another character, so bytes can be
    // compared. `advances` needs an entry for each byte of the line.
    for (size_t i = 0; i < line.size(); ++i)
      if (line[i] == ' ') advances[i] = within32Bits(advances[i] + spare / spaces);
    draw(x, TA_LEFT, line, left_, right_, advances);
  }

  const FLValueFormat& value_;
  QMDrawContext& context_;
  const LogicalFont& font_;
  const Frame& frame_;
  const Twips left_, right_;
  // Moves only in drawLines; a value without lines is drawn at the top of the box.
  Twips y_;
};

}  // namespace

void FLValue::DrawText(const FLValueFormat& value, QMDrawContext& context, const Rect& box, Rect* ink) {
  // `ink` is left untouched here and where no font is found, so the caller must have set it.
  if (!value.HasValue || !context.GetDC()) return;
  const Frame frame(box, value.Rotation);
  // Takes the angle of the frame rather than that of the value, so that font and box agree on
  // which angles are turned.
  const LogicalFont* font = FLSelectFont(value, context, frame.rotation.GetAngle());
  if (!font) return;
  context.GetDC()->SetBkOpaque(false);
  context.GetDC()->SetTextColor(value.FontColour->colour);

  Painter painter(value, context, *font, frame);
  if (!value.Lines.empty()) {
    painter.drawLines();
    if (ink) *ink = box;
    return;
  }
  const Placement placement(value, font->GetAdvances(), frame.box);
  painter.drawPieces(placement);
  if (ink) *ink = frame.onPage(placement.ink(value, frame.box));
}

std::optional<Rect> FLValueFormat::GetInkRect(QMDrawContext& context, const Rect& box,
                                              FLInkDirections directions) const {
  const LogicalFont* font = FLSelectFont(*this, context);
  if (!font) return {};
  const Frame frame(box, Rotation);
  Rect ink = frame.box;
  // Justified text spreads over the width, so it keeps the sides of the box.
  if (directions.horizontal && Alignment != vrJustified)
    ink = Placement(*this, font->GetAdvances(), ink).ink(*this, ink);
  // A value without lines counts as one. Three lines of 240 give 720 from the top, even if the box
  // ends sooner.
  if (directions.vertical)
    ink.bottom = within32Bits(ink.top + FLLineHeight(*font) * std::max<Twips>(std::ssize(Lines), 1));
  return frame.onPage(ink);
}

int32_t FLValueFormat::GetTextWidth() const {
  if (!FontColour || !FontColour->font) return 0;
  const Advances& advances = FontColour->font->GetAdvances();
  if (Lines.empty()) return advances.width(Text);
  int32_t widest = 0;
  // The indents are left out here; widthOfLines adds them.
  for (size_t i = 0; i < Lines.size(); ++i) widest = std::max(widest, advances.width(GetLine(i)));
  return widest;
}

}  // namespace vr
