// Writes enhanced metafiles.
#include <cmath>
#include <numeric>

#include "platform/base/enum_size.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"
#include "platform/draw/emf_records.h"
#include "platform/draw/metafile.h"
#include "platform/draw/record_writer.h"

namespace vr {
namespace {

constexpr int kFine = 16;  // logical units a device unit, so that fractions survive

// Rounds to the nearest sixteenth of a device unit: 1.53 becomes 24. The clamp comes before the
// cast, because converting a double that does not fit an int32_t is undefined.
int32_t fine(double v) {
  return int32_t(std::clamp(std::floor(v * kFine + 0.5), -2e9, 2e9));
}

// What mixes with the ground below is stored with its colours weakened already. False: every pixel covers.
bool weakenTransparent(Bitmap& bitmap) {
  bool any = false;
  for (int y = 0; y < bitmap.height(); ++y)
    for (uint32_t *c = bitmap.row(y), *end = c + bitmap.width(); c < end; ++c) {
      uint32_t alpha = *c >> 24;
      if (alpha == 0xFF) continue;
      any = true;
      auto weak = [&](int shift) {
        // Adding 127 rounds the division to the nearest value: 200 at alpha 128 is 25727 / 255 =
        // 100. The division happens before the shift back into place.
        return ((*c >> shift & 0xFF) * alpha + 127) / 255 << shift;
      };
      *c = alpha << 24 | weak(16) | weak(8) | weak(0);
    }
  return any;
}

// Builds the file in bytes_ as the calls come in. The constructor writes the header and the
// mapping, each later call appends whole records, and finish() fills in what is known only at the
// end. begin() and end() frame the records and count them, and grow() collects the bounds of what
// is drawn.
class EmfWriter : public RecordingTarget {
 public:
  EmfWriter(Size frame, std::string_view description, int dpi) : frame_(frame) {
    info_.technology = DeviceInfo::Recording;
    info_.dpiX = info_.dpiY = dpi;
    info_.size = {std::max(1, MulDiv(frame.cx, dpi, kHundredthsPerInch)),
                  std::max(1, MulDiv(frame.cy, dpi, kHundredthsPerInch))};
    writeHeader(toUtf16(description));
    constexpr uint32_t kAnisotropic = 8, kBaseline = 24;
    // The extents take effect only in a mapping mode that allows them, so the mode goes first. An
    // inch at 96 dpi then has a window of 1536 logical units on a viewport of 96 device units,
    // which is 16 to 1.
    record(emf::SetMapMode, {kAnisotropic});
    record(emf::SetWindowExt, {uint32_t(info_.size.cx * kFine), uint32_t(info_.size.cy * kFine)});
    record(emf::SetViewportExt, {uint32_t(info_.size.cx), uint32_t(info_.size.cy)});
    record(emf::SetTextAlign, {kBaseline});
  }

  // Must come last and only once, since it moves the bytes out. The sizes are filled in after the
  // closing record because they count it too.
  std::string finish() {
    record(emf::EndOfFile, {0, 16, 20});  // no palette; the record's own length closes the file
    // If nothing was drawn, the bounds are the single pixel 0, 0, 0, 0. drawn_ ends behind its
    // last pixel and the header's bounds on it, hence the - 1.
    Rect b = drawn_.empty() ? Rect{0, 0, 1, 1} : drawn_;
    const int32_t bounds[] = {b.left, b.top, b.right - 1, b.bottom - 1};
    for (size_t i = 0; i < 4; ++i) put(bytes_, emf::Bounds + 4 * i, uint32_t(bounds[i]), 4);
    put(bytes_, emf::Bytes, uint32_t(bytes_.size()), 4);
    put(bytes_, emf::Records, records_, 4);
    return std::move(bytes_);
  }

  void setClip(const Clip* clip) override {
    // A copy with no region data removes the clip.
    if (!clip) return record(emf::ExtSelectClipRgn, {0, emf::Copy});
    Rect bounds = std::accumulate(clip->boxes.begin(), clip->boxes.end(), Rect{},
                                  [](const Rect& a, const Rect& b) { return a.united(b); });
    size_t start = begin(emf::ExtSelectClipRgn);
    uint32_t count = uint32_t(clip->boxes.size());
    // The region data is a header of 32 bytes and 16 for each box, so two boxes make 64. The boxes
    // stay in device units, as clip regions do, whereas the paths below go through fine() into
    // logical units.
    numbers({32 + 16 * count, emf::Copy, 32, 1, count, 16 * count});
    rect(bounds);
    for (const Rect& box : clip->boxes) rect(box);
    end(start);
    // The boxes have replaced the old clip, so they must come first; each path then narrows what
    // is left.
    for (const Path& path : clip->paths) {
      record(emf::BeginPath, {});
      for (auto& outline : outlinesOf(path, 0.1)) {
        record(emf::MoveTo, {uint32_t(fine(outline.points[0].x)), uint32_t(fine(outline.points[0].y))});
        // poly() reads the first point that it is given, so an outline needs at least two.
        poly(emf::PolylineTo, {outline.points.begin() + 1, outline.points.end()});
        record(emf::CloseFigure, {});
      }
      record(emf::EndPath, {});
      record(emf::SelectClipPath, {emf::And});
    }
  }

  void picture(const Bitmap& whole, Rect from, const Transform& to, uint32_t operation) override {
    Bitmap bitmap = partOf(whole, from);
    // Only a plain copy can be stored as a blend. With another operation the alpha is not looked
    // at and the colours stay as they are.
    bool mixes = operation == SRCCOPY && weakenTransparent(bitmap);
    constexpr int32_t kSide = 4096;  // the square that a turned picture is drawn in
    bool upright = to.b == 0 && to.c == 0;
    int32_t x = 0, y = 0, width = kSide, height = kSide;
    if (upright) {
      x = fine(to.e);
      y = fine(to.f);
      // The difference of two rounded edges, not a rounded width, so that pictures side by side
      // meet without a gap. It is negative if the picture is mirrored.
      width = fine(to.e + to.a) - x;
      height = fine(to.f + to.d) - y;
    } else {
      // The world transform shrinks the square to the picture. With to.a = 100 the factor is 100 *
      // 16 / 4096 = 0.390625, and 4096 times that is 1600 logical or 100 device units. The offsets
      // are not part of the square, so they are only multiplied by kFine.
      double side = double(kFine) / kSide;
      size_t start = begin(emf::SetWorldTransform);
      for (double v : {to.a * side, to.b * side, to.c * side, to.d * side, to.e * kFine, to.f * kFine})
        append(bytes_, std::bit_cast<uint32_t>(float(v)), 4);
      end(start);
    }
    std::string dib = writeDib(bitmap, mixes ? 32 : 24);
    constexpr uint32_t kHeader = 40;
    // This holds because neither 24 nor 32 bits a pixel need a colour table: the rows follow the
    // 40 bytes of the header directly.
    uint32_t rows = uint32_t(dib.size()) - kHeader, w = uint32_t(bitmap.width()),
             h = uint32_t(bitmap.height());
    Path square;
    square.addRect({0, 0, 1, 1});
    Path area;
    area.add(square, to);
    RectF around = area.bounds();
    size_t start = begin(mixes ? emf::AlphaBlend : emf::StretchDIBits);
    rect(grow(around));
    if (mixes) {
      // The picture as a whole is opaque, and each pixel has its own alpha. kOne is 1 as a float.
      constexpr uint32_t kAllWithAlpha = 0x01FF0000, kOne = 0x3F800000, kWhite = 0xFFFFFF, kData = 108;
      numbers({uint32_t(x), uint32_t(y), uint32_t(width), uint32_t(height), kAllWithAlpha, 0, 0});
      // kData counts from the start of the record: 8 bytes of type and length, 16 of bounds, then
      // 7 and 14 numbers make 108. A number more or less here must change it.
      numbers({kOne, 0, 0, kOne, 0, 0, kWhite, 0, kData, kHeader, kData + kHeader, rows, w, h});
    } else {
      constexpr uint32_t kData = 80;
      // Here it is 8 + 16 + 12 * 4 + 2 * 4 = 80, with the two numbers of the next line.
      numbers({uint32_t(x), uint32_t(y), 0, 0, w, h, kData, kHeader, kData + kHeader, rows, 0, operation});
      numbers({uint32_t(width), uint32_t(height)});
    }
    bytes_ += dib;
    end(start);
    constexpr uint32_t kIdentity = 1;
    // Without this, what is drawn next would be turned as well.
    if (!upright) record(emf::ModifyWorldTransform, {0, 0, 0, 0, 0, 0, kIdentity});
  }

 private:
  // Slot 0 of the handle table stands for the metafile itself, so the objects start at 1 and
  // HandleCount includes that slot. One slot for each kind is enough, because replace() frees it
  // before it is used again.
  enum Handle : uint32_t { PenHandle = 1, BrushHandle, FontHandle, HandleCount };

  // Records

  size_t begin(emf::Type type) {
    // The length is written as 0 until end() knows it. Whatever is appended between the two
    // belongs to this record.
    ++records_;
    size_t start = bytes_.size();
    numbers({type, 0});
    return start;
  }
  void end(size_t start) {
    while (bytes_.size() % 4) bytes_ += '\0';
    // The length includes the padding: three UTF-16 units at the end of a record take 8 bytes, not
    // 6.
    put(bytes_, start + 4, uint32_t(bytes_.size() - start), 4);
  }
  void numbers(std::initializer_list<uint32_t> values) {
    for (uint32_t v : values) append(bytes_, v, 4);
  }
  void record(emf::Type type, std::initializer_list<uint32_t> values) {
    size_t start = begin(type);
    numbers(values);
    end(start);
  }
  void rect(const Rect& r) {
    numbers({uint32_t(r.left), uint32_t(r.top), uint32_t(r.right), uint32_t(r.bottom)});
  }
  void point(PointF p) { numbers({uint32_t(fine(p.x)), uint32_t(fine(p.y))}); }

  // Notes where something is drawn; answers it in whole units, right and bottom inside.
  Rect grow(const RectF& r) {
    // The limit of 1e9 keeps the + 1 and - 1 below from overflowing.
    auto whole = [](double v) {
      return int32_t(std::clamp(v, -1e9, 1e9));
    };
    Rect box{whole(std::floor(r.left)), whole(std::floor(r.top)), whole(std::ceil(r.right)),
             whole(std::ceil(r.bottom))};
    // Even a line without width covers a pixel. An upright line at x = 5 takes 5 to 6 and is
    // answered as 5 to 5; a shape from 2.3 to 7.1 takes 2 to 8 and is answered as 2 to 7.
    box.right = std::max(box.right, box.left + 1);
    box.bottom = std::max(box.bottom, box.top + 1);
    drawn_ = drawn_.united(box);
    return {box.left, box.top, box.right - 1, box.bottom - 1};
  }
  // Widens r to take in the points. The callers start it at a first point, not at an empty box,
  // which would draw the origin into the bounds.
  static RectF around(const Points& points, RectF r) {
    for (PointF p : points)
      r = {std::min(r.left, p.x), std::min(r.top, p.y), std::max(r.right, p.x), std::max(r.bottom, p.y)};
    return r;
  }

  void writeHeader(std::u16string description) {
    if (!description.empty())
      description += std::u16string(2, u'\0');  // program and title, each ends with a zero
    size_t start = begin(emf::Header);
    rect({});  // finish() writes these bounds, and the numbers of bytes and records below
    rect({0, 0, frame_.cx, frame_.cy});
    // The text follows the fixed part of the header, and its length includes both zeros. Without a
    // text, length and offset are 0.
    numbers({emf::kSignature, emf::kVersion, 0, 0, HandleCount, uint32_t(description.size()),
             description.empty() ? 0u : uint32_t(emf::HeaderSize), 0});
    // The device that it is made for is a hundred inches wide and high, so that its resolution comes out
    // exactly.
    constexpr uint32_t kInches = 100, kMillimetres = kHundredthsPerInch;
    // At 96 dpi this is 9600 units on 2540 mm, from which MetafileFrame gets 96 again.
    numbers({uint32_t(info_.dpiX) * kInches, uint32_t(info_.dpiY) * kInches, kMillimetres, kMillimetres});
    numbers({0, 0, 0, kMillimetres * 1000, kMillimetres * 1000});
    for (char16_t c : description) append(bytes_, c, 2);
    end(start);
  }

  void replace(uint32_t handle, uint32_t stock, bool& exists) {
    if (!exists) return;
    // A selected object cannot be deleted properly, so a stock object takes its place first. After
    // that the handle is free for the next one.
    record(emf::SelectObject, {stock});
    record(emf::DeleteObject, {handle});
    exists = false;
  }

  void writePen(const PenRecord& pen) override {
    replace(PenHandle, emf::NullPen, hasPen_);
    if (pen.style == PenStyle::Null) return record(emf::SelectObject, {emf::NullPen});
    constexpr uint32_t kEnds[] = {0, 0x100, 0x200}, kJoins[] = {0, 0x1000, 0x2000};
    // The tables are indexed by the enums; a new end or join without an entry stops the build.
    static_assert(std::size(kEnds) == enumSize<PenEnd>() && std::size(kJoins) == enumSize<PenJoin>());
    uint32_t style = uint32_t(pen.style) | kEnds[int(pen.end)] | kJoins[int(pen.join)] | emf::GeometricPen;
    // Width 0 means one device pixel at any scale. A wider pen gets at least one logical unit,
    // because fine() makes 0 of anything below 1/32.
    if (pen.width <= 0)
      record(emf::CreatePen, {PenHandle, uint32_t(pen.style), 0, 0, uint32_t(pen.color)});
    else
      // 52, 0, 52, 0: the pen has no bitmap, which would lie behind these 52 bytes.
      record(emf::ExtCreatePen, {PenHandle, 52, 0, 52, 0, style, uint32_t(std::max(1, fine(pen.width))), 0,
                                 uint32_t(pen.color), 0, 0});
    record(emf::SelectObject, {PenHandle});
    hasPen_ = true;
  }

  void writeBrush(const Brush& brush) override {
    replace(BrushHandle, emf::NullBrush, hasBrush_);
    if (brush.style == BrushStyle::Null) return record(emf::SelectObject, {emf::NullBrush});
    constexpr uint32_t kHatched = 2;
    if (brush.style == BrushStyle::Pattern) {
      std::string dib = patternDib(brush);
      // 48 is a bitmap header of 40 bytes with two colours of 4. The data starts at 32, behind
      // type, length and the six numbers.
      constexpr uint32_t kHeader = 48, kData = 32;
      size_t start = begin(emf::CreateMonoBrush);
      numbers({BrushHandle, 0, kData, kHeader, kData + kHeader, uint32_t(dib.size()) - kHeader});
      bytes_ += dib;
      end(start);
    } else {
      bool hatched = brush.style == BrushStyle::Hatched;
      // Any style other than null, pattern and hatched ends up here as a solid brush.
      record(emf::CreateBrush, {BrushHandle, hatched ? kHatched : 0, uint32_t(brush.color), brush.hatch});
    }
    record(emf::SelectObject, {BrushHandle});
    hasBrush_ = true;
  }

  void writeFont(const FontRecord& f) override {
    replace(FontHandle, emf::SystemFont, hasFont_);
    constexpr size_t kRecordSize = 332, kFaceUnits = 32;
    size_t start = begin(emf::ExtCreateFont);
    // A negative height asks for the em and not the cell: 12 units become -192. It must not be 0,
    // which would mean a default size. The escapement appears twice because the second one is the
    // orientation of the letters.
    numbers({FontHandle, uint32_t(-std::max(1, fine(f.em))), uint32_t(fine(f.width)), uint32_t(f.escapement),
             uint32_t(f.escapement), uint32_t(f.font.weight)});
    bytes_ += fontBytes(f.font);
    // One of the 32 units is kept for the closing zero, which the resize below supplies along with
    // the rest of the record.
    std::u16string face = toUtf16(f.font.faceName).substr(0, kFaceUnits - 1);
    for (char16_t c : face) append(bytes_, c, 2);
    bytes_.resize(start + kRecordSize, '\0');
    end(start);
    record(emf::SelectObject, {FontHandle});
    hasFont_ = true;
  }

  void writeMode(Mode mode, uint32_t value) override {
    constexpr emf::Type kTypes[] = {emf::SetRop2, emf::SetPolyFillMode, emf::SetBkMode, emf::SetTextColor,
                                    emf::SetBkColor};
    // This checks only the count. The entries must also stand in the order of Mode.
    static_assert(std::size(kTypes) == ModeCount);
    record(kTypes[mode], {value});
  }

  void poly(emf::Type type, const Points& points) {
    size_t start = begin(type);
    // Needs at least one point. The bounds are written in device units and the points in logical
    // ones.
    RectF box{points[0].x, points[0].y, points[0].x, points[0].y};
    rect(grow(around(points, box)));
    numbers({uint32_t(points.size())});
    for (PointF p : points) point(p);
    end(start);
  }
  void writePolygons(const std::vector<Points>& polygons) override {
    if (polygons.size() == 1) return poly(emf::Polygon, polygons[0]);
    // The first polygon must have a point. The record wants the box and the total before the
    // points, so a first pass collects them; then come the sizes of all polygons and after them
    // their points.
    size_t start = begin(emf::PolyPolygon), total = 0;
    RectF box{polygons[0][0].x, polygons[0][0].y, polygons[0][0].x, polygons[0][0].y};
    for (auto& p : polygons) {
      box = around(p, box);
      total += p.size();
    }
    rect(grow(box));
    numbers({uint32_t(polygons.size()), uint32_t(total)});
    for (auto& p : polygons) numbers({uint32_t(p.size())});
    for (auto& p : polygons)
      for (PointF corner : p) point(corner);
    end(start);
  }
  void writeLine(const Points& points) override { poly(emf::Polyline, points); }

  void writeText(const GlyphRun& run) override {
    std::u16string text;
    std::vector<uint32_t> advances;
    for (size_t i = 0; i < run.characters.size(); ++i) {
      std::string character;
      appendCharacter(character, run.characters[i]);
      std::u16string units = toUtf16(character);
      double next = i + 1 < run.positions.size() ? run.positions[i + 1] : run.width;
      // The difference of rounded places keeps errors from adding up: places 0, 5.03 and 10.06
      // become 0, 80 and 161, so the advances are 80 and 81.
      advances.push_back(uint32_t(fine(next) - fine(run.positions[i])));
      advances.resize(advances.size() + units.size() - 1);  // the second half of a pair takes no room
      text += units;
    }
    constexpr uint32_t kCompatible = 1, kText = 76;
    // In this mode the record says how many hundredths of a millimetre a logical unit has: 2540 /
    // 1536, about 1.65, at 96 dpi.
    float scale = float(kHundredthsPerInch) / float(info_.dpiX * kFine);
    // Rounded up to whole fours, so that the advances behind the text are aligned: 3 units take 8
    // bytes and the advances start at 76 + 8 = 84.
    uint32_t length = uint32_t(text.size()), textBytes = (length * 2 + 3) / 4 * 4;
    PointF last = run.origin + run.direction * run.width;
    size_t start = begin(emf::ExtTextOutW);
    // Only the ends of the baseline are known here, so the size of the font is added on every
    // side, whichever way the text runs.
    rect(grow({std::min(run.origin.x, last.x) - run.size, std::min(run.origin.y, last.y) - run.size,
               std::max(run.origin.x, last.x) + run.size, std::max(run.origin.y, last.y) + run.size}));
    numbers({kCompatible, std::bit_cast<uint32_t>(scale), std::bit_cast<uint32_t>(scale)});
    point(run.origin);
    // No options, and an empty box: 0, 0, -1, -1.
    numbers({length, kText, 0, 0, 0, uint32_t(-1), uint32_t(-1), kText + textBytes});
    for (char16_t c : text) append(bytes_, c, 2);
    bytes_.resize(start + kText + textBytes, '\0');
    for (uint32_t advance : advances) append(bytes_, advance, 4);
    end(start);
  }

  Size frame_;
  // In device units, with right and bottom outside.
  Rect drawn_;
  std::string bytes_;
  uint32_t records_ = 0;
  // Whether the handle holds an object that must be deleted before the slot is filled again.
  bool hasPen_ = false, hasBrush_ = false, hasFont_ = false;
};

}  // namespace

struct MetafileRecorder::State {
  // Shared with the context, which draws into it; finish() takes the file from here.
  std::shared_ptr<EmfWriter> target;
  CDC dc;
};

MetafileRecorder::MetafileRecorder(Size frame, std::string_view description, int dpi) {
  auto target = std::make_shared<EmfWriter>(frame, description, dpi);
  s_.reset(new State{target, CDC(target)});
}
MetafileRecorder::~MetafileRecorder() = default;
CDC& MetafileRecorder::dc() {
  return s_->dc;
}
// Call it once, when the drawing is done: it empties the writer that dc() still draws into.
Metafile MetafileRecorder::finish() {
  Metafile result;
  result.bytes_ = s_->target->finish();
  return result;
}

}  // namespace vr
