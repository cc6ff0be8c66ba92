#include "plugins/export/common/rtf/rtf_pages.h"

#include <algorithm>
#include <numeric>

#include "platform/base/text.h"
#include "platform/draw/scripts.h"
#include "plugins/export/common/safe_link.h"

namespace vr {
namespace {

enum ShapeType : int { kDrawing = 0, kBox = 1, kRoundBox = 2, kLine = 20, kPicture = 75, kTextBox = 202 };

constexpr int64_t kUnitsPerTwip = 635;  // of lengths in properties, which count 914,400 units an inch
constexpr int32_t kHairline = 5;        // twips; no line is thinner
// Texts lie above all other shapes, and pictures come last in the document. Some readers lose their place in
// the numbers at a picture, and hide a text that follows it under the background of its section.
constexpr int kFirstText = 1'000'000;
constexpr uint16_t kBold = 600;     // the least weight that counts as bold
constexpr uint16_t kUpwards = 90;   // a PageObject::rotation
constexpr int32_t kDoubleLine = 2;  // a VRLineStyle

// The dashes of a broken line, as they are on paper, in twips.
struct Dashes {
  int32_t length, gap;
};
std::optional<Dashes> dashesOf(int32_t style) {
  constexpr int32_t kDashed = 3, kDotted = 4;  // each a VRLineStyle
  if (style == kDashed) return Dashes{270, 90};
  if (style == kDotted) return Dashes{45, 45};
  return {};
}

std::string control(std::string_view word, int64_t value) {
  return '\\' + std::string(word) + std::to_string(value);
}

// Hatches become the tint that they have from afar, as if their lines took a sixth of the area.
Color backgroundOf(const PageBorder& border) {
  constexpr int32_t kNoFill = 0, kSolid = 1;
  if (border.background == kTransparent || border.fillStyle == kNoFill) return kTransparent;
  if (border.fillStyle == kSolid) return border.background;
  const auto lighter = [](uint8_t part) {
    return uint8_t(255 - (255 - part) / 6);
  };
  return rgb(lighter(redOf(border.background)), lighter(greenOf(border.background)),
             lighter(blueOf(border.background)));
}

// Room beside a line, in twips. Where another machine has wider letters, the line's end would wrap without
// it, and be lost.
int32_t spareRoom(int64_t width) {
  return int32_t(100 + width / 3);
}

// Programs that read RTF give the letters of some scripts a font and a size of their own. So they do with
// brackets and the like among such letters, which only the run's direction tells.
bool isComplex(const TypedRun& run) {
  constexpr char32_t kHebrew = 0x590;  // All scripts before it are simple.
  for (size_t at = 0; at < run.text.size();)
    if (nextCharacter(run.text, at) >= kHebrew) return true;
  return run.rightToLeft;
}

}  // namespace

std::string rtfText(std::string_view text) {
  std::string safe;
  for (size_t at = 0; at < text.size();) {
    const char32_t c = nextCharacter(text, at);
    if (c == '\\' || c == '{' || c == '}') {
      safe += {'\\', char(c)};
    } else if (c >= ' ' && c < 0x7F) {
      safe += char(c);
    } else if (c == '\t') {
      safe += "\\tab ";
    } else if (c > 0x9F) {
      std::string character;
      appendCharacter(character, c);
      // The numbers are signed. Readers without Unicode show the "?" instead.
      for (const char16_t unit : toUtf16(character)) safe += "\\u" + std::to_string(int16_t(unit)) + '?';
    }
  }
  return safe;
}

std::string RtfPages::GetHead(std::string_view title) const {
  std::string head = "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0\n{\\fonttbl";
  for (const UsedFont& used : fonts_.all()) {
    std::string name = used.font.face;
    std::erase(name, ';');
    head += "{" + control("f", int64_t(used.number)) + control("fcharset", used.font.charSet) + ' ' +
            rtfText(name) + ";}";
  }
  head += "}\n{\\colortbl;";
  for (const Color colour : colours_)
    head += control("red", redOf(colour)) + control("green", greenOf(colour)) +
            control("blue", blueOf(colour)) + ';';
  head += "}\n{\\info{\\title " + rtfText(title) + "}}\n";
  head += control("paperw", paper_.cx) + control("paperh", paper_.cy);
  if (paper_.cx > paper_.cy) head += "\\landscape";
  for (const char* side : {"margl", "margr"}) head += control(side, margin_.x);
  for (const char* side : {"margt", "margb"}) head += control(side, margin_.y);
  return head + "\\viewkind1\n";
}

// A wide page is one wide sheet, as far as paper reaches. Then the rest goes on at the left edge of the next,
// cut where a printer cuts it too.
void RtfPages::Write(const PageContent& page, std::string& to) {
  constexpr int32_t kWidestPaper = 31680;  // twips: 22 inches
  page_ = &page;
  to_ = &to;
  fonts_.TurnTo(page);
  const int32_t width = std::max(page.width, page.printable.cx), margins = page.leftMargin + page.rightMargin;
  int32_t sheetWidth = width;
  if (width > kWidestPaper - margins && page.printable.cx > 0)
    sheetWidth = std::max((kWidestPaper - margins) / page.printable.cx, 1) * page.printable.cx;
  const Size paper{std::min(sheetWidth, kWidestPaper - margins) + margins,
                   page.topMargin + page.printable.cy + page.bottomMargin};
  if (!any_) {
    margin_ = {page.leftMargin, page.topMargin};
    paper_ = lastPaper_ = paper;
  }
  const int32_t lastSheet = sheetWidth > 0 ? (width - 1) / sheetWidth * sheetWidth : 0;
  paperEnd_ = lastSheet + paper.cx - page.leftMargin;
  int64_t left = 0;
  do {
    const int64_t next = left + sheetWidth;
    sheetLeft_ = int32_t(left);
    // The first sheet also has what begins left of the page, the last one what reaches into its margin.
    shown_ = {left ? sheetLeft_ : INT32_MIN, next < width ? int32_t(next) : paperEnd_};
    // Some readers spread the pictures of a paragraph over several pages if it begins with a page break.
    if (std::exchange(any_, true)) to += "\\sect";
    if (std::exchange(lastPaper_, paper) != paper) {
      to += "\\sectd" + control("pgwsxn", paper.cx) + control("pghsxn", paper.cy);
      if (paper.cx > paper.cy) to += "\\lndscpsxn";
    }
    // The paragraph that anchors the sheet's shapes takes the least room: one point.
    to += "\\pard\\plain\\sl-20\\slmult0\\fs2\n";
    writeSheet(page);
    to += std::exchange(pictures_, {}) + "\\par\n";
    left = next;
  } while (left < width);
}

void RtfPages::writeShapes(const std::vector<DrawnShape>& shapes) {
  for (const DrawnShape& shape : shapes)
    writeBorder(shape.border, shape.rect, shape.openTop, shape.openBottom);
}

void RtfPages::writeSheet(const PageSheet& sheet) {
  for (const PageSection& section : sheet.sections)
    if (section.background != kTransparent) fillBox(section.rect, section.background);
  for (auto* shapes : {&sheet.boxes, &sheet.lines}) writeShapes(*shapes);
  for (const PageSection& section : sheet.sections)
    for (const PageObject& object : section.objects)
      if (object.shown) writeObject(object);
  writeShapes(sheet.gridLines);
}

void RtfPages::writeObject(const PageObject& object) {
  writeBorder(object.border, object.rect, object.openTop, object.openBottom);
  if (const std::string file = files_.Of(*page_, object); !file.empty()) writePicture(object, file);
  writeText(object);
  for (const PageSheet& subreport : object.subreport) writeSheet(subreport);
}

// ---- Shapes

// Boxes and lines are cut at the edges of the sheet. Texts and pictures stand where most of them lies, and
// those that no paper reaches nowhere: some readers push them back, over other texts.
Rect RtfPages::beginShape(int type, Rect place, const std::optional<Rect>& text) {
  const Rect whole = text.value_or(place);
  const int32_t middle = std::midpoint(whole.left, std::max(whole.left, std::min(whole.right, paperEnd_)));
  isOnSheet_ = middle >= shown_.first && middle < shown_.end;
  if (type != kPicture && type != kTextBox && place.left < shown_.end && place.right > shown_.first) {
    place.left = std::max(place.left, shown_.first);
    place.right = std::min(place.right, shown_.end);
    isOnSheet_ = true;
  }
  shapeStart_ = to_->size();
  const int64_t left = int64_t(page_->leftMargin) - sheetLeft_;
  *to_ += "{\\shp{\\*\\shpinst" + control("shpleft", left + place.left) +
          control("shptop", int64_t(place.top) + page_->topMargin) + control("shpright", left + place.right) +
          control("shpbottom", int64_t(place.bottom) + page_->topMargin) +
          "\\shpfhdr0\\shpbxpage\\shpbypage\\shpwr3\\shpwrk0\\shpfblwtxt0" +
          control("shpz", (type == kTextBox ? kFirstText : 0) + shapes_++);
  // Some readers lay a shape that is a picture over all texts, whatever its number is. One that stands within
  // a text box keeps its place.
  property("shapeType", type == kPicture ? kTextBox : type);
  return place;
}

void RtfPages::endShape() {
  *to_ += "}}\n";
  if (!isOnSheet_) to_->resize(shapeStart_);
}

void RtfPages::property(std::string_view name, std::string_view value) {
  to_->append("{\\sp{\\sn ").append(name).append("}{\\sv ").append(value).append("}}");
}
void RtfPages::property(std::string_view name, int64_t value) {
  property(name, std::to_string(value));
}

void RtfPages::lineProperties(int32_t width, Color colour) {
  property("lineColor", uint32_t(colour));
  property("lineWidth", std::max(width, kHairline) * kUnitsPerTwip);
}

void RtfPages::writeTextBoxLook() {
  for (const char* none : {"fFilled", "fLine", "dxTextLeft", "dxTextRight", "dyTextTop", "dyTextBottom"})
    property(none, 0);
}

void RtfPages::fillBox(const Rect& place, Color colour) {
  beginShape(kBox, place);
  property("fillColor", uint32_t(colour));
  property("fLine", 0);
  endShape();
}

void RtfPages::writeBorder(int32_t index, const Rect& rect, bool openTop, bool openBottom) {
  if (size_t(index) >= page_->borders.size()) return;
  const PageBorder& border = page_->borders[size_t(index)];
  const PageFrame frame = frameOf(border, rect, openTop, openBottom);
  const Rect& r = frame.rect;
  if (const int32_t shadow = frame.shadow) {
    fillBox({r.right, r.top + shadow, r.right + shadow, r.bottom + shadow}, border.colour);
    fillBox({r.left + shadow, r.bottom, r.right, r.bottom + shadow}, border.colour);
  }
  const int32_t style = frame.left.style;
  const bool isClosed =
      style && style == frame.top.style && style == frame.right.style && style == frame.bottom.style;
  if (isClosed && !dashesOf(style) && std::min(r.width(), r.height()) > 2 * frame.left.width) {
    const int32_t line = style == kDoubleLine ? frame.left.width / 3 : frame.left.width;
    writeFrame(border, r.inflated(-line / 2, -line / 2), line, backgroundOf(border));
    const int32_t inner = frame.left.width - line / 2;
    if (style == kDoubleLine) writeFrame(border, r.inflated(-inner, -inner), line, kTransparent);
    return;
  }
  if (const Color background = backgroundOf(border); background != kTransparent && !r.empty())
    fillBox(r, background);
  writeEdge(frame.left, {r.left, r.top, r.left + frame.left.width, r.bottom}, true, border.colour);
  writeEdge(frame.right, {r.right - frame.right.width, r.top, r.right, r.bottom}, true, border.colour);
  writeEdge(frame.top, {r.left, r.top, r.right, r.top + frame.top.width}, false, border.colour);
  writeEdge(frame.bottom, {r.left, r.bottom - frame.bottom.width, r.right, r.bottom}, false, border.colour);
}

void RtfPages::writeFrame(const PageBorder& border, const Rect& place, int32_t line, Color background) {
  constexpr int64_t kWholeSide = 21600;  // of a box, in the units of its corners
  const bool isRound = border.corner.cx && border.corner.cy;
  beginShape(isRound ? kRoundBox : kBox, place);
  if (isRound) {
    const int32_t shorter = std::max(std::min(place.width(), place.height()), 1);
    property("adjustValue", std::min(border.corner.cx / 2 * kWholeSide / shorter, kWholeSide / 2));
  }
  if (background == kTransparent)
    property("fFilled", 0);
  else
    property("fillColor", uint32_t(background));
  lineProperties(line, border.colour);
  endShape();
}

void RtfPages::writeEdge(const PageFrame::Side& side, const Rect& band, bool isUpright, Color colour) {
  if (!side.style) return;
  if (side.style == kDoubleLine) {
    const int32_t line = std::max(side.width / 3, kHairline);
    fillBox({band.left, band.top, isUpright ? band.left + line : band.right,
             isUpright ? band.bottom : band.top + line},
            colour);
    fillBox({isUpright ? band.right - line : band.left, isUpright ? band.top : band.bottom - line, band.right,
             band.bottom},
            colour);
    return;
  }
  const int32_t x = std::midpoint(band.left, band.right), y = std::midpoint(band.top, band.bottom);
  const Rect line = isUpright ? Rect{x, band.top, x, band.bottom} : Rect{band.left, y, band.right, y};
  if (dashesOf(side.style)) {
    writeDashes(side, line, colour);
    return;
  }
  beginShape(kLine, line);
  lineProperties(side.width, colour);
  endShape();
}

// Each dash is drawn by itself, since not all readers know lines with gaps.
void RtfPages::writeDashes(const PageFrame::Side& side, const Rect& line, Color colour) {
  constexpr std::string_view kMoveThenDraw = ";16384;1";
  constexpr int kPathOfSegments = 4, kEnd = 32768;
  const Dashes dashes = *dashesOf(side.style);
  const Rect shown = beginShape(kDrawing, line);
  const bool isUpright = !line.width();
  const int32_t length = isUpright ? shown.height() : shown.width();
  std::string points, segments;
  int count = 0;
  for (int32_t at = 0; at < length; at += dashes.length + dashes.gap, ++count) {
    for (const int32_t end : {at, std::min(at + dashes.length, length)})
      points += isUpright ? ";(0," + std::to_string(end) + ')' : ";(" + std::to_string(end) + ",0)";
    segments += kMoveThenDraw;
  }
  property("geoRight", isUpright ? 1 : length);
  property("geoBottom", isUpright ? length : 1);
  property("shapePath", kPathOfSegments);
  // Lists begin with the bytes and the number of their items. RTF spells "pVerticies" like this.
  property("pVerticies", "8;" + std::to_string(2 * count) + points);
  property("pSegmentInfo", "2;" + std::to_string(2 * count + 1) + segments + ';' + std::to_string(kEnd));
  property("fFilled", 0);
  lineProperties(side.width, colour);
  endShape();
}

void RtfPages::writePicture(const PageObject& object, const std::string& file) {
  std::string& beforePictures = *std::exchange(to_, &pictures_);
  beginShape(kPicture, object.rect);
  writeTextBoxLook();
  *to_ += std::string("{\\shptxt\\pard\\plain\\fs2{\\pict") + (isJpeg(file) ? "\\jpegblip" : "\\pngblip") +
          control("picwgoal", object.rect.width()) + control("pichgoal", object.rect.height()) + '\n';
  constexpr size_t kBytesInLine = 64;
  for (size_t i = 0; i < file.size(); ++i) {
    for (const int shift : {4, 0}) *to_ += "0123456789abcdef"[uint8_t(file[i]) >> shift & 15];
    if (i % kBytesInLine == kBytesInLine - 1) *to_ += '\n';
  }
  *to_ += "}\\par}";
  endShape();
  to_ = &beforePictures;
}

// ---- Texts

// A line's height is that of its largest letters.
struct RtfPages::Line {
  int32_t baseline, ascent = 0, descent = 0;
  int64_t before = 0;  // the space above it
  Anchor anchor = Anchor::Left;
  std::vector<TypedRun> runs;
};
struct RtfPages::Room {  // in the direction of the lines
  int32_t before, behind;
};

// How much wider a box is made, so that no line is wrapped where letters are wider. It stays on the paper,
// since some readers push back what does not.
RtfPages::Room RtfPages::roomBeside(const std::vector<Line>& lines, const Rect& box,
                                    const PageObject& object) const {
  int64_t before = 0, behind = 0;
  bool isCentered = false;
  for (const Line& line : lines) {
    const int64_t start = line.runs.front().x, end = line.runs.back().end(), spare = spareRoom(end - start);
    before = std::max(before, box.left - start + (line.anchor == Anchor::Left ? 0 : spare));
    behind = std::max(behind, end - box.right + (line.anchor == Anchor::Right ? 0 : spare));
    isCentered |= line.anchor == Anchor::Center;
  }
  const int64_t left = int64_t(object.textBox.left) + page_->leftMargin - sheetLeft_,
                top = int64_t(object.textBox.top) + page_->topMargin,
                right = lastPaper_.cx - left - object.textBox.width(),
                bottom = lastPaper_.cy - top - object.textBox.height();
  const auto [mostBefore, mostBehind] = !object.rotation              ? std::pair(left, right)
                                        : object.rotation == kUpwards ? std::pair(bottom, top)
                                                                      : std::pair(top, bottom);
  before = std::clamp<int64_t>(before, 0, std::max<int64_t>(mostBefore, 0));
  behind = std::clamp<int64_t>(behind, 0, std::max<int64_t>(mostBehind, 0));
  if (isCentered) before = behind = std::min(before, behind);
  return {int32_t(before), int32_t(behind)};
}

void RtfPages::writeText(const PageObject& object) {
  Rect box = uprightBoxOf(object);
  std::vector<Line> lines;
  for (const PageLine& shown : object.lines) {
    Line line{.baseline = shown.baseline, .runs = runsOf(shown, fonts_)};
    // Readers do not count the blanks at the end of a line either, but show a line under them.
    while (!line.runs.empty() && !line.runs.back().rightToLeft && !line.runs.back().font->font.underline) {
      dropBlanksAtEnd(line.runs.back());
      if (!line.runs.back().text.empty()) break;
      line.runs.pop_back();
    }
    if (line.runs.empty()) continue;
    line.anchor = anchorOf(line.runs, box);
    for (const TypedRun& run : line.runs) {
      line.ascent = std::max(line.ascent, run.font->ascent);
      line.descent = std::max(line.descent, run.font->descent);
    }
    if (!lines.empty())
      line.before = int64_t(line.baseline) - line.ascent - lines.back().baseline - lines.back().descent;
    lines.push_back(std::move(line));
  }
  if (lines.empty()) return;

  box.top = lines.front().baseline - lines.front().ascent;
  box.bottom = std::max(box.bottom, lines.back().baseline + lines.back().descent);
  const Room room = roomBeside(lines, box, object);
  box = {box.left - room.before, box.top, box.right + room.behind, box.bottom};
  Rect place = object.rotation ? object.textBox : box;
  if (object.rotation) {
    place.top -= object.rotation == kUpwards ? room.behind : room.before;
    place.bottom += object.rotation == kUpwards ? room.before : room.behind;
  }
  beginShape(kTextBox, place, object.textBox);
  // A text that is turned runs upwards (2) or downwards (3).
  if (object.rotation) property("txflTextFlow", object.rotation == kUpwards ? 2 : 3);
  writeTextBoxLook();
  *to_ += "{\\shptxt\n";
  const std::string_view link = safeLink(object.link);
  for (const Line& line : lines) writeLine(line, box, link);
  *to_ += "}";
  endShape();
}

void RtfPages::writeLine(const Line& line, const Rect& box, std::string_view link) {
  *to_ += "\\pard\\plain";
  const TypedRun& last = line.runs.back();
  // Some readers drop the room behind the last letter of a spaced text, so it is not written for any.
  const int64_t roomBehind = last.cellWidth ? last.cellWidth - last.width : 0;
  const int64_t left = int64_t(line.runs.front().x) - box.left, right = box.right - last.end() + roomBehind;
  switch (line.anchor) {
    case Anchor::Left: *to_ += "\\ql" + control("li", left); break;
    case Anchor::Center: *to_ += "\\qc"; break;
    case Anchor::Right: *to_ += "\\qr" + control("ri", right); break;
  }
  // Lines that stand closer than their letters are high become lower.
  const int64_t height = int64_t(line.ascent) + line.descent + std::min<int64_t>(line.before, 0);
  *to_ += control("sl", -std::max<int64_t>(height, 1)) + "\\slmult0";
  if (line.before > 0) *to_ += control("sb", line.before);
  *to_ += '\n';
  if (!link.empty()) *to_ += "{\\field{\\*\\fldinst{HYPERLINK \"" + encodedLink(link) + "\"}}{\\fldrslt";
  for (size_t i = 0; i < line.runs.size(); ++i) {
    const TypedRun& run = line.runs[i];
    const TypedRun* next = i + 1 < line.runs.size() ? &line.runs[i + 1] : nullptr;
    if (!run.cellWidth) {
      writeRun(run, 0);
    } else {
      // The width of the letter alone. The run's width has the room behind it too, and the cell has as much
      // before it.
      const int64_t letter = 2 * int64_t(run.width) - run.cellWidth;
      const bool goesOn = next && isFollowed(run, *next);
      writeRun(run, !next ? 0 : (goesOn ? next->x : run.end()) - run.x - letter);
      if (goesOn) continue;
    }
    if (next) writeGap(run, *next);
  }
  if (!link.empty()) *to_ += "}}";
  *to_ += "\\par\n";
}

void RtfPages::writeGap(const TypedRun& left, const TypedRun& right) {
  const int64_t gap = right.x - left.end();
  if (gap <= right.font->blank / 2) return;
  beginLook(right);
  writeWideBlank(int32_t(gap - right.font->blank));
  *to_ += '}';
}

// The first of the two blanks only ends the control word.
void RtfPages::writeWideBlank(int32_t wider) {
  *to_ += '{' + control("expndtw", wider) + "  }";
}

// Letters of complex scripts have looks of their own: \af for \f. The direction that is named last counts.
// Sizes are written in half points, of 10 twips.
void RtfPages::beginLook(const TypedRun& run) {
  const PageFont& font = run.font->font;
  const auto look = [&](const std::string& kind) {
    std::string text =
        control(kind + 'f', int64_t(run.font->number)) + control(kind + "fs", (font.size + 5) / 10);
    if (font.weight >= kBold) text += '\\' + kind + 'b';
    if (font.italic) text += '\\' + kind + 'i';
    return text;
  };
  *to_ += '{' + control("cf", int64_t(numberOf(font.colour)));
  if (font.underline) *to_ += "\\ul";
  if (font.strikeout) *to_ += "\\strike";
  if (!isComplex(run))
    *to_ += look("");
  else if (run.rightToLeft)
    *to_ += "\\ltrch\\fcs0" + look("") + "\\rtlch\\fcs1" + look("a");
  else
    *to_ += "\\rtlch\\fcs1" + look("a") + "\\ltrch\\fcs0" + look("");
  *to_ += ' ';
}

void RtfPages::writeRun(const TypedRun& run, int64_t roomBehind) {
  beginLook(run);
  if (roomBehind) *to_ += control("expndtw", roomBehind) + ' ';
  std::string text = run.text;
  if (run.rightToLeft) {  // The runs stand from left to right, also where several are of such scripts.
    const std::string outer(directionMark(TextDirection::LeftToRight));
    const std::string inner(directionMark(TextDirection::RightToLeft));
    text = outer + inner + text + inner + outer;
  }
  for (size_t blank; run.widerBlanks && (blank = text.find(' ')) != std::string::npos;
       text.erase(0, blank + 1)) {
    *to_ += rtfText(std::string_view(text).substr(0, blank));
    writeWideBlank(run.widerBlanks);
  }
  *to_ += rtfText(text) + '}';
}

size_t RtfPages::numberOf(Color colour) {  // Number 0 is the reader's own.
  const auto known = std::ranges::find(colours_, colour);
  const size_t index = size_t(known - colours_.begin());
  if (known == colours_.end()) colours_.push_back(colour);
  return index + 1;
}

}  // namespace vr
