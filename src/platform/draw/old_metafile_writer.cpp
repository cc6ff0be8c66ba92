// Writes old metafiles: an enhanced one plays on a target that records in the old form.
#include <cmath>

#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"
#include "platform/draw/glyph_masks.h"
#include "platform/draw/old_metafile.h"
#include "platform/draw/record_writer.h"
#include "platform/draw/region.h"

namespace vr {
namespace {

constexpr double kLargest = 32000;  // units a side, which 16 bits can hold

uint16_t word(double v) {
  // Halves go up on both sides of zero: 2.5 becomes 3 and -2.5 becomes -2, so a shift by whole
  // units doesn't change the rounding. Clamping comes before the cast, which could not represent
  // larger values. A negative result is stored as two's complement, -1 as 0xFFFF.
  return uint16_t(int16_t(std::clamp(std::floor(v + 0.5), -32767.0, 32767.0)));
}

std::string bytesOf(char32_t c, uint8_t charSet) {
  std::string character;
  appendCharacter(character, c);
  return toCodePage(character, codePageOf(charSet));
}

// A code page answers a question mark for what it lacks, but nothing if that is invisible.
bool isInCharSet(char32_t c, uint8_t charSet) {
  const std::string bytes = bytesOf(c, charSet);
  return !bytes.empty() && bytes != "?";
}

// The present one if it has the character, else one that does.
uint8_t charSetFor(char32_t c, uint8_t present) {
  constexpr uint8_t kWestern = 0, kCentralEuropean = 238, kCyrillic = 204, kGreek = 161, kTurkish = 162,
                    kBaltic = 186, kHebrew = 177, kArabic = 178, kJapanese = 128, kKorean = 129,
                    kChinese = 134, kThai = 222, kVietnamese = 163;
  // ASCII stays in the present set, so digits and spaces between letters of another script don't
  // split a text.
  if (c < 0x80) return present;
  // The present set is tried first, which keeps changes rare; after it the order of the list
  // decides.
  for (uint8_t charSet : {present, kWestern, kCentralEuropean, kCyrillic, kGreek, kTurkish, kBaltic, kHebrew,
                          kArabic, kJapanese, kKorean, kChinese, kThai, kVietnamese})
    if (isInCharSet(c, charSet)) return charSet;
  // No set has the character, so a change would gain nothing.
  return present;
}

// Tests just one set, the one picked for the highest character, as the lower ones, such as ASCII,
// tend to fit in many sets. The run needs at least one character, since the maximum of an empty
// range is undefined.
bool hasOneCharSet(const GlyphRun& run) {
  const uint8_t charSet = charSetFor(std::ranges::max(run.characters), run.font->charSet);
  return std::ranges::all_of(run.characters, [&](char32_t c) { return isInCharSet(c, charSet); });
}

// Receives drawing from RecordingTarget and appends records to bytes_. The constructor writes the
// start and one save, drawing follows, and finish closes the file. Between calls exactly one save
// is open, on which setClip relies.
class OldWriter : public RecordingTarget {
 public:
  // Uses as many units an inch as coordinates of 16 bits allow.
  OldWriter(Size frame, std::optional<int> mostDotsPerInch) : mostDotsPerInch_(mostDotsPerInch) {
    // The 1 keeps the divisor below above zero for an empty frame.
    double inches = std::max({frame.cx, frame.cy, 1}) / double(kHundredthsPerInch);
    info_.technology = DeviceInfo::Recording;
    // A frame of 100000 hundredths of a millimetre is about 39.37 inches, and 32000 / 39.37 gives
    // 812 units an inch. Smaller drawings stop at 1440.
    info_.dpiX = info_.dpiY = std::clamp(int(kLargest / inches), 1, 1440);
    info_.size = {std::max(1, MulDiv(frame.cx, info_.dpiX, kHundredthsPerInch)),
                  std::max(1, MulDiv(frame.cy, info_.dpiY, kHundredthsPerInch))};
    constexpr uint16_t kInMemory = 1, kHeaderWords = 9, kVersion = 0x300, kAnisotropic = 8, kBaseline = 24;
    for (uint16_t w : {kInMemory, kHeaderWords, kVersion}) append(bytes_, w, 2);
    // Leaves zeros for the lengths and the number of objects, which finish fills in once they are
    // known.
    bytes_.resize(wmf::kHeaderSize, '\0');
    record(wmf::SetMapMode, {kAnisotropic});
    record(wmf::SetWindowOrg, {0, 0});
    record(wmf::SetWindowExt, {word(info_.size.cy), word(info_.size.cx)});
    record(wmf::SetTextAlign, {kBaseline});
    // The state that setClip and finish go back to. It is saved after the mapping and the
    // alignment, so a restore keeps those.
    record(wmf::SaveDC, {});
  }

  std::string finish() {
    // -1 undoes the latest save, which closes the one still open.
    record(wmf::RestoreDC, {uint16_t(-1)});
    record(wmf::EndOfFile, {});
    // The header's length, number of objects and longest record.
    put(bytes_, 6, uint32_t(bytes_.size() / 2), 4);
    put(bytes_, 10, kPlaces, 2);
    put(bytes_, 12, longest_, 4);
    // The bytes are moved out, so this can be called once.
    return std::move(bytes_);
  }

  // The clip can only shrink, so every new one starts from the state that was saved at the beginning.
  void setClip(const Clip* clip) override {
    record(wmf::RestoreDC, {uint16_t(-1)});
    record(wmf::SaveDC, {});
    // The restore has also brought back the first pen, brush, font and modes. What the base class
    // remembers as set no longer holds and has to be written again.
    forget();
    if (!clip) return;
    // A clip of several boxes becomes its bounds less the holes. Boxes from 0, 0 to 10, 10 and
    // from 10, 10 to 20, 20 have bounds of 20 by 20, and the two other quarters are excluded.
    Rect bounds = boundsOf(clip->boxes);
    rect(wmf::IntersectClipRect, bounds);
    Boxes holes{bounds};
    for (const Rect& box : clip->boxes) holes = without(holes, box);
    for (const Rect& hole : holes) rect(wmf::ExcludeClipRect, hole);
  }

  // A shaped word cannot be cut into texts. If no character set has all of it, it becomes outlines.
  void text(const GlyphRun& run) override {
    if (run.clusters.empty() || hasOneCharSet(run)) return RecordingTarget::text(run);
    for (size_t i = 0; i < run.glyphs.size(); ++i)
      fill(placedOutline(run, i), {.color = run.color, .evenOdd = false});
  }

  // Texts are bytes in the font's character set: a text in several scripts becomes several.
  void recordCharacters(const GlyphRun& run) override {
    LOGFONT font = *run.font;
    // For a shaped word the set of its highest character is taken from the start. Since text() has
    // checked that this set holds all its characters, the loop below keeps to it and the word
    // stays whole.
    if (!run.clusters.empty()) font.charSet = charSetFor(std::ranges::max(run.characters), font.charSet);
    std::vector<uint8_t> charSets;
    // Each choice is the present set for the next character. In a font of set 0, an "a", a
    // Cyrillic letter and a "1" give 0, 204 and 204, so two parts.
    for (char32_t c : run.characters) charSets.push_back(font.charSet = charSetFor(c, font.charSet));
    for (size_t from = 0, to = 0; from < charSets.size(); from = to) {
      while (to < charSets.size() && charSets[to] == charSets[from]) ++to;
      // A part ends where the next one starts, so the parts together keep the width of the run.
      double start = run.positions[from], end = to < charSets.size() ? run.positions[to] : run.width;
      std::vector<double> positions;
      for (size_t i = from; i < to; ++i) positions.push_back(run.positions[i] - start);
      GlyphRun part = run;
      // Moving along the run's direction places the parts of slanted text correctly too.
      part.origin = run.origin + run.direction * start;
      part.width = end - start;
      part.positions = positions;
      part.characters = run.characters.subspan(from, to - from);
      font.charSet = charSets[from];
      // The part points to the local copy, whose character set must be the part's own before the
      // call below.
      part.font = &font;
      RecordingTarget::recordCharacters(part);
    }
  }

  void picture(const Bitmap& whole, Rect from, const Transform& to, uint32_t operation) override {
    Bitmap bitmap = partOf(whole, from);
    // Only a plain copy is reduced. Other operations combine bits with the background, and
    // averaged pixels would give them other bits.
    if (mostDotsPerInch_ && operation == SRCCOPY) bitmap = reduced(std::move(bitmap), to);
    for (int y = 0; y < bitmap.height(); ++y)  // there is nothing half transparent: mix with white
      for (uint32_t *c = bitmap.row(y), *end = c + bitmap.width(); c < end; ++c) {
        uint32_t alpha = *c >> 24;
        auto mixed = [&](int shift) {
          // A channel of 100 with alpha 128 gives (100 * 128 + 255 * 127) / 255 = 177; alpha 0
          // gives white. The division comes before the shift.
          return ((*c >> shift & 0xFF) * alpha + 255 * (255 - alpha)) / 255 << shift;
        };
        if (alpha != 255) *c = 0xFF000000 | mixed(16) | mixed(8) | mixed(0);
      }
    // The transform takes the unit square to the drawing, so these are two opposite corners of the
    // picture.
    PointF a = to({0, 0}), b = to({1, 1});
    size_t start = begin(wmf::StretchDib);
    uint16_t x = word(a.x), y = word(a.y);
    append(bytes_, operation, 4);
    // Last parameter first: height, width, y, x of the part, then of the place. The size is the
    // difference of rounded edges, so pictures that share an edge still meet. A mirrored picture
    // gets a negative size.
    words({0, uint16_t(bitmap.height()), uint16_t(bitmap.width()), 0, 0, uint16_t(word(b.y) - y),
           uint16_t(word(b.x) - x), y, x});
    bytes_ += writeDib(bitmap);
    end(start);
  }

 private:
  static constexpr uint16_t kPlaces = 4;  // for a pen, a brush, a font, and the next one of them
  enum Kind { PenKind, BrushKind, FontKind, Kinds };

  // Needs mostDotsPerInch_ to be set, which picture() checks before calling.
  Bitmap reduced(Bitmap bitmap, const Transform& to) const {
    const auto most = [&](double units) {
      // At 1440 units an inch and 150 dots, a side of 2880 units gets 300 pixels.
      return int(std::clamp(std::ceil(units * *mostDotsPerInch_ / info_.dpiX), 1.0, kLargest));
    };
    const Rect all{0, 0, bitmap.width(), bitmap.height()};
    // hypot measures the sides along their own direction, so a turned picture counts in full. The
    // minimum means that a picture is not enlarged.
    const Rect room{0, 0, std::min(all.right, most(std::hypot(to.a, to.b))),
                    std::min(all.bottom, most(std::hypot(to.c, to.d)))};
    if (room == all) return bitmap;
    const auto small = std::make_shared<Bitmap>(room.right, room.bottom);
    CDC::onBitmap(small).DrawBitmap(bitmap, room, all);
    return std::move(*small);
  }

  // Writes a zero length that end() replaces. Since end() measures up to the end of bytes_, one
  // record must be closed before the next begins.
  size_t begin(wmf::Function function) {
    size_t start = bytes_.size();
    append(bytes_, 0, 4);
    append(bytes_, function, 2);
    return start;
  }
  void end(size_t start) {
    // The header has 18 bytes and records are padded here, so each starts at an even offset and
    // the total shows whether this one is odd.
    if (bytes_.size() % 2) bytes_ += '\0';
    uint32_t length = uint32_t((bytes_.size() - start) / 2);
    put(bytes_, start, length, 4);
    longest_ = std::max(longest_, length);
  }
  void words(std::initializer_list<uint16_t> values) {
    for (uint16_t v : values) append(bytes_, v, 2);
  }
  void record(wmf::Function function, std::initializer_list<uint16_t> values) {
    size_t start = begin(function);
    words(values);
    end(start);
  }
  void rect(wmf::Function function, const Rect& r) {
    record(function, {word(r.bottom), word(r.right), word(r.top), word(r.left)});
  }

  // A new object takes the first free place. The one that it replaces goes when it is not selected any more.
  void selectNew(Kind kind) {
    // At most three places are in use on entry, one for each kind, so the search ends within the
    // four. A player numbers objects by the same rule, so used_ has to follow the creations and
    // deletions exactly. With 0, 1 and 2 taken, a new object gets 3 and frees its forerunner's
    // place for the next.
    uint16_t place = 0;
    while (used_[place]) ++place;
    used_[place] = true;
    record(wmf::SelectObject, {place});
    if (place_[kind]) {
      record(wmf::DeleteObject, {*place_[kind]});
      used_[*place_[kind]] = false;
    }
    place_[kind] = place;
  }

  void writePen(const PenRecord& pen) override {
    size_t start = begin(wmf::CreatePen);
    // The width is stored as a point, of which y is unused and stays 0.
    words({uint16_t(pen.style), word(pen.width), 0});
    append(bytes_, uint32_t(pen.color), 4);
    end(start);
    selectNew(PenKind);
  }
  void writeBrush(const Brush& brush) override {
    constexpr uint16_t kStyles[] = {0, 1, 2}, kPatternStyle = 3;
    // Patterns go first because kStyles has no entry for them. Two words precede the picture,
    // which is why the reader looks for it at byte 4.
    if (brush.style == BrushStyle::Pattern) {
      size_t start = begin(wmf::DibCreatePatternBrush);
      words({kPatternStyle, 0});
      bytes_ += patternDib(brush);
      end(start);
    } else {
      size_t start = begin(wmf::CreateBrush);
      words({kStyles[int(brush.style)]});
      append(bytes_, uint32_t(brush.color), 4);
      words({brush.hatch});
      end(start);
    }
    selectNew(BrushKind);
  }
  void writeFont(const FontRecord& f) override {
    constexpr size_t kMostFace = 31;
    size_t start = begin(wmf::CreateFont);
    // A negative height asks for the size of the letters without the inner leading. At least 1 is
    // written, as 0 would mean a default height.
    words({word(-std::max(1.0, f.em)), word(f.width), word(f.escapement), word(f.escapement),
           word(f.font.weight)});
    bytes_ += fontBytes(f.font);
    // 31 bytes and the closing zero fill the 32 that a face name may take.
    bytes_ += toCodePage(f.font.faceName).substr(0, kMostFace) + '\0';
    end(start);
    selectNew(FontKind);
  }
  void writeMode(Mode mode, uint32_t value) override {
    // Indexed by Mode, so the order must follow that enum; the assertion below notices a different
    // count but not a different order.
    constexpr wmf::Function kFunctions[] = {wmf::SetRop2, wmf::SetPolyFillMode, wmf::SetBkMode,
                                            wmf::SetTextColor, wmf::SetBkColor};
    static_assert(std::size(kFunctions) == ModeCount);
    size_t start = begin(kFunctions[mode]);
    // Colours take 32 bits and the other modes 16, which relies on the colours standing last in
    // Mode.
    append(bytes_, value, mode >= TextColor ? 4 : 2);
    end(start);
  }

  static uint16_t countOf(const Points& points) {
    return uint16_t(std::min<size_t>(points.size(), UINT16_MAX));
  }
  void corners(const Points& points) {  // Corners that the count has no room for are left out.
    for (size_t i = 0; i < countOf(points); ++i) words({word(points[i].x), word(points[i].y)});
  }
  void writePolygons(const std::vector<Points>& polygons) override {
    size_t start = begin(polygons.size() == 1 ? wmf::Polygon : wmf::PolyPolygon);
    if (polygons.size() > 1) words({uint16_t(polygons.size())});
    // The counts stand together before the first corner, hence two loops. A single polygon has
    // just its own count.
    for (auto& p : polygons) words({countOf(p)});
    for (auto& p : polygons) corners(p);
    end(start);
  }
  void writeLine(const Points& points) override {
    size_t start = begin(wmf::Polyline);
    words({countOf(points)});
    corners(points);
    end(start);
  }

  void writeText(const GlyphRun& run) override {
    std::string text;
    std::vector<uint16_t> advances;
    for (size_t i = 0; i < run.characters.size(); ++i) {
      text += bytesOf(run.characters[i], run.font->charSet);
      double next = i + 1 < run.positions.size() ? run.positions[i + 1] : run.width;
      // There is one advance for each byte: a character of two bytes has its advance on the first
      // and 0 on the second. Subtracting rounded positions keeps errors from adding up: 0, 3.4,
      // 6.8 and 10.2 give 3, 4 and 3, while rounding each advance would lose a unit.
      if (advances.size() < text.size()) advances.push_back(uint16_t(word(next) - word(run.positions[i])));
      advances.resize(text.size());
    }
    size_t start = begin(wmf::ExtTextOut);
    words({word(run.origin.y), word(run.origin.x), uint16_t(text.size()), 0});
    bytes_ += text;
    // The advances start at a whole word, which is where extTextOut looks for them.
    if (text.size() % 2) bytes_ += '\0';
    for (uint16_t advance : advances) append(bytes_, advance, 2);
    end(start);
  }

  const std::optional<int> mostDotsPerInch_;
  std::string bytes_;
  uint32_t longest_ = 0;
  bool used_[kPlaces] = {};
  // Where the latest object of each kind is; empty until the first one is made, so there is
  // nothing to delete then.
  std::optional<uint16_t> place_[Kinds];
};

}  // namespace

std::string writeOldMetafile(const Metafile& metafile, std::optional<int> mostDotsPerInch) {
  auto target = std::make_shared<OldWriter>(metafile.size(), mostDotsPerInch);
  CDC dc(target);
  // Playing over the full size of the target fills the window that the constructor wrote.
  dc.PlayMetafile(metafile, {0, 0, dc.GetDeviceCaps(HORZRES), dc.GetDeviceCaps(VERTRES)});
  return target->finish();
}

}  // namespace vr
