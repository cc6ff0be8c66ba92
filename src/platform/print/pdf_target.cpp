/*
 * Turns drawing calls into the operators of PDF pages. Between beginPage and endPage they gather
 * in `content_`, in device units with y going down; endPage puts the matrix to points in front and
 * hands the page to the writer with its resources and links. A drawing method calls `ready` before
 * it writes, which ends an open text if need be and writes a changed clip. The setters compare
 * with `state_`, which mirrors what the page has set, and write only differences. So whatever the
 * page takes back with Q must be forgotten in `state_` too, or not have been set inside the q.
 */
#include "platform/print/pdf_target.h"

#include <cmath>

#include "platform/base/enum_size.h"
#include "platform/draw/bitmap.h"
#include "platform/print/pdf_glyphs.h"

namespace vr {
namespace {

constexpr double kThinnest = 1 / 300.0;  // inches; a thinner line is hard to see on paper

// What a raster operation becomes on a page, which cannot be asked for the colours below. Exact for black and
// white; operations that need the inverse of what is below just paint.
struct Operation {
  enum Paint : uint8_t { Nothing, Own, Inverse, Black, White } paint;
  std::string_view blend = "Normal";
};
// The index is the operation less R2_BLACK, so the order must stay that of the R2 numbers.
// R2_NOTXORPEN shows how an entry works: white ink is inverted to black, whose difference leaves
// the page as it is, while black ink becomes white and inverts it.
constexpr Operation kOperations[] = {
    {Operation::Black},                  // R2_BLACK
    {Operation::Own},                    // R2_NOTMERGEPEN
    {Operation::Inverse, "Multiply"},    // R2_MASKNOTPEN
    {Operation::Inverse},                // R2_NOTCOPYPEN
    {Operation::Own},                    // R2_MASKPENNOT
    {Operation::White, "Difference"},    // R2_NOT
    {Operation::Own, "Difference"},      // R2_XORPEN
    {Operation::Own},                    // R2_NOTMASKPEN
    {Operation::Own, "Multiply"},        // R2_MASKPEN
    {Operation::Inverse, "Difference"},  // R2_NOTXORPEN
    {Operation::Nothing},                // R2_NOP
    {Operation::Inverse, "Screen"},      // R2_MERGENOTPEN
    {Operation::Own},                    // R2_COPYPEN
    {Operation::Own},                    // R2_MERGEPENNOT
    {Operation::Own, "Screen"},          // R2_MERGEPEN
    {Operation::White},                  // R2_WHITE
};
const Operation& operationOf(int r2) {
  // A number outside the table counts as R2_COPYPEN, which just paints.
  return kOperations[r2 >= R2_BLACK && r2 <= R2_WHITE ? r2 - R2_BLACK : R2_COPYPEN - R2_BLACK];
}
Color painted(Operation::Paint paint, Color c) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  // The mask keeps the inverse within 24 bits: 0x0000FF becomes 0xFFFF00.
  return paint == Operation::Own ? c
                                 : Color(paint == Operation::Inverse ? ~uint32_t(c) & kWhite
                                         : paint == Operation::White ? kWhite
                                                                     : 0);
}
std::string_view blendOf(uint32_t rasterOperation) {
  return rasterOperation == SRCAND      ? "Multiply"
         : rasterOperation == SRCPAINT  ? "Screen"
         : rasterOperation == SRCINVERT ? "Difference"
                                        : "Normal";
}

// The lines of each Brush::hatch. They are drawn one by one: tiles of a pattern would show their seams.
enum HatchLines : uint8_t { Across = 1, Down = 2, Falling = 4, Rising = 8 };
// Fill::hatch is the index; the last two entries cross two sets of lines.
constexpr uint8_t kHatches[] = {Across, Down, Falling, Rising, Across | Down, Falling | Rising};
constexpr double kHatchWidth = .5;  // cells

// Ends and joins in the order of Stroke's: as they are, square or cut off, round.
constexpr int kEnds[] = {0, 2, 1};
static_assert(std::size(kEnds) == enumSize<Stroke::End>() && std::size(kEnds) == enumSize<Stroke::Join>());

// The operator for greys is shorter, and most texts are black.
void appendColor(std::string& to, Color color, const char* gray, const char* rgb) {
  constexpr double kFull = 255;
  appendNumber(to, redOf(color) / kFull, 3);
  if (redOf(color) != greenOf(color) || redOf(color) != blueOf(color)) {
    appendNumber(to += ' ', greenOf(color) / kFull, 3);
    appendNumber(to += ' ', blueOf(color) / kFull, 3);
    gray = rgb;
  }
  to += gray;
}

std::string nameOf(std::string_view kind, int object) {
  // Object 12 of kind "Font" becomes "/F12 ". The kinds used here differ in their first letter,
  // and the number makes the name the same on each page.
  return "/" + std::string(kind, 0, 1) + std::to_string(object) + ' ';
}

}  // namespace

// `point_` is the size of a device unit in points: .12 at 600 dpi.
PdfTarget::PdfTarget(PdfWriter& to, const DeviceInfo& device)
    : to_(to), device_(device), point_(72.0 / device.dpiX) {}

// The clip itself stays from the page before; as it counts as not written, the first drawing
// writes it again.
void PdfTarget::beginPage() {
  open_ = true;
  content_.clear();
  links_.clear();
  used_.clear();
  state_ = {};
  clipWritten_ = blended_ = inText_ = false;
}

// A link is no part of the page's content, so the matrix of endPage does not move it. Its corners
// are therefore worked out here in points from the lower left of the paper, in the order left,
// bottom, right, top.
void PdfTarget::link(const Rect& place, std::string_view address) {
  const double top = (device_.paper.cy - device_.margin.y) * point_;
  links_ += "<</Type/Annot/Subtype/Link/Border[0 0 0]/Rect[";
  for (double edge : {(place.left + device_.margin.x) * point_, top - place.bottom * point_,
                      (place.right + device_.margin.x) * point_, top - place.top * point_}) {
    appendNumber(links_, edge);
    links_ += ' ';
  }
  links_ += "]/A<</S/URI/URI(";
  for (char c : address) {
    // A percent sign passes unchanged, so an address that already holds "%20" is not escaped
    // twice.
    if (c <= ' ' || c > '~') {  // also the bytes of other letters, which are negative here
      links_ += '%';
      appendHex(links_, uint8_t(c), 2);
      continue;
    }
    // Unescaped, these would end the PDF string early or change its meaning.
    if (c == '(' || c == ')' || c == '\\') links_ += '\\';
    links_ += c;
  }
  links_ += ")>>>>";
}

void PdfTarget::endPage() {
  if (inText_) content_ += "ET ";
  double width = device_.paper.cx * point_, height = device_.paper.cy * point_;
  content_.swap(body_);  // Both keep their memory for the next page.
  content_.clear();
  // Turns y around: the drawing's origin lands at the margins from the upper left corner of the
  // paper.
  matrix({point_, 0, 0, -point_, device_.margin.x * point_, height - device_.margin.y * point_});
  content_ += "cm ";
  if (blended_) {  // paper is white only where something is painted
    // The matrix is in force already, so the paper is given in device units. Afterwards "0 g"
    // brings back the black a page starts with, on which the body may rely.
    content_ += "1 g ";
    numbers(-device_.margin.x, -device_.margin.y);
    numbers(device_.paper.cx, device_.paper.cy);
    content_ += "re f 0 g ";
  }
  // This q is the partner of the first Q that `ready` writes when the clip changes, and the last Q
  // closes the pair that is then open.
  content_ += "q ";
  content_ += body_;
  content_ += 'Q';
  std::string resources;
  std::string_view kind;
  for (auto& [of, object] : used_) {
    // A new kind closes the dictionary of the one before. This needs `used_` to have equal kinds
    // side by side, or a kind would get two dictionaries.
    if (of != kind) resources.append(kind.empty() ? "/" : ">>/").append(kind = of).append("<<");
    resources.append(nameOf(of, object)).append(reference(object));
  }
  to_.addPage(width, height, resources + (kind.empty() ? "" : ">>"), content_,
              links_.empty() ? "" : "/Annots[" + links_ + ']');
  open_ = false;
}

void PdfTarget::setClip(const Clip* clip) {
  // Only boxes are compared; a clip with paths counts as new each time. Nothing is written yet, so
  // clips that are replaced before anything is drawn leave no trace on the page.
  bool onlyBoxes = clip && clip_ && clip->paths.empty() && clip_->paths.empty();
  if (onlyBoxes ? clip->boxes == clip_->boxes : !clip && !clip_) return;
  clip_ = clip ? std::optional(*clip) : std::nullopt;
  clipWritten_ = false;
}

// Must come before the setters, because a new clip resets `state_`. Answers false when nothing
// could be seen: no page is open, or the clip has neither boxes nor paths.
bool PdfTarget::ready(bool forText) {
  if (!open_) return false;
  if (clip_ && clip_->boxes.empty() && clip_->paths.empty()) return false;
  // Paths and clips may not stand between BT and ET. A text may go on in the open one as long as
  // the clip is unchanged.
  if (inText_ && (!forText || !clipWritten_)) {
    content_ += "ET ";
    inText_ = false;
  }
  if (clipWritten_) return true;
  clipWritten_ = true;
  // On an empty page the q from endPage is still fresh, so the first clip needs no new one.
  if (!content_.empty()) content_ += "Q q ";  // takes back the old clip, and all colours and fonts with it
  state_ = {};
  if (!clip_) return true;
  for (Rect box : clip_->boxes) {
    numbers(box.left, box.top);
    numbers(box.width(), box.height());
    content_ += "re ";
  }
  // All boxes form one path, so what lies in at least one of them shows. Each path below has a W
  // of its own and narrows the clip further.
  if (!clip_->boxes.empty()) content_ += "W n ";
  for (auto& path : clip_->paths) {
    outline(path);
    content_ += "W n ";
  }
  return true;
}

void PdfTarget::use(const char* kind, int object) {
  // Noted for each page, even if the object was written long ago, because each page lists its own
  // resources.
  used_.emplace(kind, object);
  content_ += nameOf(kind, object);
}

// Writes only the shape; the caller adds the operator that paints it or clips to it.
void PdfTarget::outline(const Path& path) {
  RectF box;
  if (path.isRect(box)) {
    numbers(box.left, box.top);
    numbers(box.width(), box.height());
    content_ += "re ";
    return;
  }
  const PointF* next = path.points.data();
  for (Path::Verb verb : path.verbs) {
    constexpr struct {
      int points;
      const char* name;
    } kOperators[] = {{1, "m "}, {1, "l "}, {3, "c "}, {0, "h "}};  // by Path::Verb
    static_assert(std::size(kOperators) == enumSize<Path::Verb>());
    // Each verb takes its own number of points, so `points` must hold as many as the verbs ask for
    // together.
    for (int i = 0; i < kOperators[verb].points; ++i) {
      numbers(next->x, next->y);
      ++next;
    }
    content_ += kOperators[verb].name;
  }
}

void PdfTarget::matrix(const Transform& t) {
  // These factors are multiplied by coordinates, so they need more decimals: an error of .000005
  // grows to .035 points over 7000 units.
  for (double value : {t.a, t.b, t.c, t.d}) number(value, 5);
  number(t.e, 3);
  number(t.f, 3);
}

void PdfTarget::setFill(Color color) {
  // After a pattern even the same colour is written again, since the page still fills with the
  // pattern.
  if (color == state_.fill && !state_.pattern) return;
  state_.fill = color;
  state_.pattern = 0;
  appendColor(content_, color, " g ", " rg ");
}

void PdfTarget::setStroke(Color color, double width) {
  if (color != state_.stroke) appendColor(content_, state_.stroke = color, " G ", " RG ");
  if (width != state_.width) {
    number(state_.width = width);
    content_ += "w ";
  }
}

void PdfTarget::setLine(const Stroke& line) {
  if (line.end != state_.end) {
    number(kEnds[state_.end = line.end], 0);
    content_ += "J ";
  }
  if (line.join != state_.join) {
    number(kEnds[state_.join = line.join], 0);
    content_ += "j ";
  }
  std::string dashes = "[";
  // Without dashes this gives "[]0 d ", a line without gaps.
  for (double length : line.dashes) appendNumber(dashes += ' ', length, 1);
  dashes += "]0 d ";
  if (dashes != state_.dashes) content_ += state_.dashes = dashes;
}

void PdfTarget::setBlend(std::string_view mode) {
  if (state_.blend == mode) return;
  state_.blend = mode;
  // Tells endPage to lay white under the whole page, for the colours to mix with.
  blended_ = true;
  int& object = to_.known(mode);
  // The object is shared by the whole document; `known` gives 0 until it is written.
  if (!object) to_.writeObject(object = to_.newNumber(), "<</Type/ExtGState/BM/" + std::string(mode) + ">>");
  use("ExtGState", object);
  content_ += "gs ";
}

// Patterns are placed on the page, not in the units of the drawing. All that repeat alike are one object.
void PdfTarget::setPattern(const Fill& fill) {
  double side = 8 * fill.cell, cell = fill.cell * point_;
  auto offset = [&](double origin, int margin) {
    // The second fmod makes negative offsets positive: with a side of 64, origins of -10 and 54
    // both give 54. Fills that are whole tiles apart thus get the same text and share one object.
    return std::fmod(std::fmod(origin + margin, side) + side, side) * point_;
  };
  std::string content,
      entries =
          "/Type/Pattern/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 8 8]/XStep 8/YStep 8"
          "/Resources<<>>/Matrix[";
  appendNumber(entries, cell, 5);
  // The negative height makes the tile run down the page, so its first row lies on top.
  appendNumber(entries += " 0 0 ", -cell, 5);
  appendNumber(entries += ' ', offset(fill.origin.x, device_.margin.x), 3);
  appendNumber(entries += ' ', device_.paper.cy * point_ - offset(fill.origin.y, device_.margin.y), 3);
  entries += ']';
  appendColor(content, fill.color, " g ", " rg ");
  // A picture within the operators: 8 x 8 bits, of which those that are set take the colour.
  content += "8 0 0 -8 0 8 cm BI/IM true/W 8/H 8/BPC 1/D[1 0]/F/AHx ID ";
  for (uint8_t row : fill.pattern) appendHex(content, row, 2);
  content += "> EI";
  // The whole text is the key, so colour, cell size and offset each tell patterns apart.
  int& object = to_.known(entries + content);
  if (!object) to_.writeStream(object = to_.newNumber(), entries, content);
  if (object == state_.pattern) return;
  state_.pattern = object;
  content_ += "/Pattern cs ";
  use("Pattern", object);
  content_ += "scn ";
}

void PdfTarget::drawHatch(const Path& path, const Fill& fill) {
  // Line and colour are set before the q. Inside it, the Q at the end would take them back while
  // `state_` still held them.
  setStroke(fill.color, fill.cell * kHatchWidth);
  setLine({});
  content_ += "q ";
  outline(path);
  content_ += fill.evenOdd ? "W* n " : "W n ";
  RectF area = path.bounds();
  // Limits the lines to the paper, however far the path reaches beyond it.
  area = {std::max(area.left, -double(device_.margin.x)), std::max(area.top, -double(device_.margin.y)),
          std::min(area.right, double(device_.paper.cx)), std::min(area.bottom, double(device_.paper.cy))};
  // The minimum of 1 keeps the loops below moving when the cell is tiny or 0.
  double side = std::max(8 * fill.cell, 1.0), height = area.height();
  // The lines lie `side` apart, and one goes through `any`. Answers the first that is not before `least`.
  auto firstFrom = [&](double least, double any) {
    // With `least` 100, `any` 10 and a side of 32, 90 / 32 is rounded up to 3, and the answer is
    // 106.
    return any + std::ceil((least - any) / side) * side;
  };
  auto line = [&](double x1, double y1, double x2, double y2) {
    numbers(x1, y1);
    content_ += "m ";
    numbers(x2, y2);
    content_ += "l ";
  };
  uint8_t lines = kHatches[fill.hatch];
  if (lines & Across)
    for (double y = firstFrom(area.top, fill.origin.y + side / 2); y < area.bottom; y += side)
      line(area.left, y, area.right, y);
  // `lean` is how far a line goes to the right for each unit down.
  for (auto [kind, lean] : {std::pair(Down, 0), {Falling, 1}, {Rising, -1}}) {
    if (!(lines & kind)) continue;
    // Where the line through the pattern's origin crosses the top of the area. As all areas count
    // from the origin, hatches of neighbouring shapes meet. Upright lines run through the middle
    // of a tile instead.
    double any = fill.origin.x + lean * (area.top - fill.origin.y) + (lean ? 0 : side / 2);
    // Leaning lines may start beside the area and still cross it: at a height of 50, falling ones
    // start up to 50 further left, and rising ones up to 50 further right.
    for (double x = firstFrom(area.left - std::max(lean * height, 0.0), any);
         x < area.right + std::max(-lean * height, 0.0); x += side)
      line(x, area.top, x + lean * height, area.bottom);
  }
  // All lines are stroked as one path, so a blend mode does not count their crossings twice.
  content_ += "S Q ";
}

void PdfTarget::fill(const Path& path, const Fill& fill) {
  auto& operation = operationOf(fill.operation);
  if (path.empty() || operation.paint == Operation::Nothing || !ready()) return;
  setBlend(operation.blend);
  auto paint = [&] {
    outline(path);
    content_ += fill.evenOdd ? "f* " : "f ";
  };
  // An operation that does not use the fill's own colour ignores its pattern too and paints
  // evenly.
  if (fill.solid || operation.paint != Operation::Own) {
    setFill(painted(operation.paint, fill.color));
    return paint();
  }
  // The background goes first, under the lines or the set bits, which leave their gaps unpainted.
  if (fill.opaque) {
    setFill(fill.back);
    paint();
  }
  if (fill.hatch >= 0 && fill.hatch < int(std::size(kHatches))) return drawHatch(path, fill);
  setPattern(fill);
  paint();
}

void PdfTarget::stroke(const Path& path, const Stroke& line) {
  auto& operation = operationOf(line.operation);
  if (path.empty() || operation.paint == Operation::Nothing || !ready()) return;
  setBlend(operation.blend);
  // At 600 dpi the thinnest line is 2 units wide, so a width of 0 becomes 2.
  setStroke(painted(operation.paint, line.color), std::max(line.width, device_.dpiX * kThinnest));
  setLine(line);
  outline(path);
  content_ += "S ";
}

void PdfTarget::picture(const Bitmap& pixels, Rect from, const Transform& to, uint32_t operation) {
  if (!ready()) return;
  int object = 0;
  // The JPEG holds the whole picture, so it serves only when no part is cut out. If addJpeg
  // answers 0, the pixels are written instead.
  if (pixels.jpeg && from == Rect{0, 0, pixels.width(), pixels.height()}) object = addJpeg(to_, *pixels.jpeg);
  if (!object) object = addPicture(to_, pixels, from);
  if (!object) return;
  // Stands before the q, so that the Q takes back only the matrix and `state_` stays true.
  setBlend(blendOf(operation));
  content_ += "q ";
  matrix(Transform{1, 0, 0, -1, 0, 1}.then(to));  // here a picture's first row lies at 1
  content_ += "cm ";
  use("XObject", object);
  content_ += "Do Q ";
}

// A search would find a text that the clip hides. Glyphs reach at most an em beside the baseline, and a
// quarter beyond its ends.
bool PdfTarget::isHidden(const GlyphRun& run) const {
  // Judges only a clip of a single box; with others the text counts as visible.
  if (!clip_ || clip_->boxes.size() != 1 || !clip_->paths.empty()) return false;
  const Rect& box = clip_->boxes[0];
  const double across = std::abs(run.direction.x), down = std::abs(run.direction.y);
  // A level text of size 40 may reach 10 units to each side and 40 up and down.
  const double besideX = run.size * (across / 4 + down), besideY = run.size * (down / 4 + across);
  const PointF end{run.origin.x + run.direction.x * run.width, run.origin.y + run.direction.y * run.width};
  return std::max(run.origin.x, end.x) + besideX < box.left ||
         std::min(run.origin.x, end.x) - besideX > box.right ||
         std::max(run.origin.y, end.y) + besideY < box.top ||
         std::min(run.origin.y, end.y) - besideY > box.bottom;
}

void PdfTarget::text(const GlyphRun& run) {
  // The order matters: a hidden text returns before `ready` can write anything.
  if (run.glyphs.empty() || isHidden(run) || !ready(true)) return;
  if (!inText_) {
    content_ += "BT ";
    inText_ = true;
    // BT resets the text's position, so the first text needs a full matrix.
    upright_ = false;
  }
  PdfFont& font = to_.font(*run.face);
  setBlend("Normal");
  setFill(run.color);
  setFont(font, run);
  placeText(run);
  appendGlyphs(content_, font, run, device_.dpiX);
}

void PdfTarget::setFont(const PdfFont& font, const GlyphRun& run) {
  // Fonts are told apart by address, so the writer must give the same object for the same face.
  if (&font != state_.font || run.size != state_.fontSize) {
    state_.font = &font;
    state_.fontSize = run.size;
    use("Font", font.number);
    number(run.size, 2);
    content_ += "Tf ";
  }
  bool bold = run.embolden > 0;
  // Bold letters are filled and also outlined in their own colour. The stroke is set for each bold
  // run, since lines drawn in between may have changed it.
  if (bold) setStroke(run.color, run.embolden);
  if (bold != state_.bold) content_ += bold ? "2 Tr " : "0 Tr ";
  state_.bold = bold;
}

// Upright texts follow each other by the distance between their beginnings. These are rounded as they are
// written, so that no error adds up.
void PdfTarget::placeText(const GlyphRun& run) {
  PointF at{std::round(run.origin.x * 10) / 10, std::round(run.origin.y * 10) / 10}, along = run.direction;
  bool upright = along == PointF{1, 0} && run.stretch == 1 && !run.slant;
  if (upright && upright_) {
    // Td counts from the beginning of the last text, with y going up: from (100, 200) to (100,
    // 250) it is "0 -50 Td".
    numbers(at.x - line_.x, line_.y - at.y);
    content_ += "Td ";
  } else {
    // For level text `up` is (0, -1), as y goes down in device units; a slant of .2 makes it (.2,
    // -1).
    PointF up{along.y, -along.x}, lean = up + along * run.slant;
    matrix({along.x * run.stretch, along.y * run.stretch, lean.x, lean.y, at.x, at.y});
    content_ += "Tm ";
  }
  // After a turned, stretched or slanted text Td would move along its axes, so the next one gets a
  // matrix again.
  upright_ = upright;
  line_ = at;
}

}  // namespace vr
