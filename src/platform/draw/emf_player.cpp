// Plays enhanced metafiles. Records that draw nothing we know are skipped; damaged ones end the picture.
#include "platform/base/text.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/emf_shapes.h"
#include "platform/draw/metafile.h"

namespace vr {
namespace {

class EmfPlayer;
// One row of the table that play() searches. A record shorter than its row's smallest size is
// passed over, and the picture goes on.
struct Handler {
  emf::Type type;
  uint32_t smallest;  // bytes of the record
  void (EmfPlayer::*play)(const Bytes&);
};

// Walks the records in order and hands each to the method that its type has in handlers(). The
// methods change the drawing context through dc_ or its state through s_, so a record acts on
// whatever the earlier ones have set. Objects made by the file wait in objects_ until a record
// selects them by handle.
class EmfPlayer : EmfShapes {
 public:
  EmfPlayer(CDC& dc, CDC::State& state) : EmfShapes(dc, state), firstSaved_(state.saved.size()) {}

  void play(std::string_view file) {
    // The offset never passes the end, since a size beyond the remaining bytes stops the loop; the
    // subtraction therefore cannot wrap. Sizes below 8 stop it too, as a size of 0 would repeat
    // the same record for ever.
    for (size_t at = 0; file.size() - at >= 8;) {
      Bytes head(file.substr(at));
      uint32_t size = head.u32(4);
      if (size < 8 || size > file.size() - at || head.u32(0) == emf::EndOfFile) return;
      for (const Handler& handler : handlers())
        if (handler.type == head.u32(0) && size >= handler.smallest)
          (this->*handler.play)(Bytes(file.substr(at, size)));
      at += size;
    }
  }

 private:
  static std::span<const Handler> handlers();

  // Gives the default transform if one of the six numbers is too large. The comparison is negated
  // so that NaN, which compares false with everything, is refused as well.
  static Transform transformAt(const Bytes& r, size_t at) {
    constexpr float kLargest = 1e6f;
    float n[6];
    for (size_t i = 0; i < 6; ++i) {
      n[i] = r.f32(at + 4 * i);
      if (!(std::abs(n[i]) < kLargest * (i < 4 ? 1 : 256))) return {};  // The last two are distances.
    }
    return {n[0], n[1], n[2], n[3], n[4], n[5]};
  }

  // State

  void setWindowExt(const Bytes& r) { dc_.SetWindowExt({limited(r.i32(8)), limited(r.i32(12))}); }
  void setWindowOrg(const Bytes& r) { dc_.SetWindowOrg(pointAt(r, 8)); }
  void setViewportExt(const Bytes& r) { dc_.SetViewportExt({limited(r.i32(8)), limited(r.i32(12))}); }
  void setViewportOrg(const Bytes& r) { dc_.SetViewportOrg(pointAt(r, 8)); }
  // Multiplies before dividing, in 64 bits, so that small ratios keep their precision: an extent
  // of 300 with 2 over 3 becomes 200. A divisor of 0 leaves that extent as it was.
  static Size scaled(Size size, const Bytes& r) {
    auto times = [&](int32_t v, size_t at) {
      int64_t divisor = r.i32(at + 4);
      return divisor ? limited(v * int64_t(r.i32(at)) / divisor) : v;
    };
    return {times(size.cx, 8), times(size.cy, 16)};
  }
  void scaleViewportExt(const Bytes& r) { dc_.SetViewportExt(scaled(s_.v.viewportExt, r)); }
  void scaleWindowExt(const Bytes& r) { dc_.SetWindowExt(scaled(s_.v.windowExt, r)); }
  void setPixel(const Bytes& r) { dc_.SetPixel(pointAt(r, 8), colorAt(r, 16)); }
  // The origin goes through place alone, without the window, viewport or world transform, because
  // the record gives it in device units of the picture.
  void setBrushOrg(const Bytes& r) {
    PointF p = s_.v.place(exact(pointAt(r, 8)));
    s_.v.brushOrg = {limited(std::llround(p.x)), limited(std::llround(p.y))};
  }
  void setMapMode(const Bytes& r) {
    if (r.u32(8) >= MM_TEXT && r.u32(8) <= MM_ANISOTROPIC) dc_.SetMapMode(int(r.u32(8)));
  }
  void setBkMode(const Bytes& r) { dc_.SetBkOpaque(r.u32(8) != 1); }           // 1: transparent
  void setPolyFillMode(const Bytes& r) { dc_.SetWindingFill(r.u32(8) == 2); }  // 1: even-odd
  // Larger codes count as 16, the last of the binary raster operations.
  void setRop2(const Bytes& r) { dc_.SetROP2(int(std::min(r.u32(8), 16u))); }
  void setTextAlign(const Bytes& r) { dc_.SetTextAlign(r.u32(8)); }
  void setTextColor(const Bytes& r) { dc_.SetTextColor(colorAt(r, 8)); }
  void setBkColor(const Bytes& r) { dc_.SetBkColor(colorAt(r, 8)); }
  void setArcDirection(const Bytes& r) { clockwise_ = r.u32(8) == 2; }
  // The limit keeps a file of endless save records from using up memory. It counts the states that
  // were saved before playing, too.
  void saveDC(const Bytes&) {
    constexpr size_t kDeepest = 1000;
    if (s_.saved.size() < kDeepest) dc_.SaveDC();
  }
  // Takes relative levels only: -2 goes back two saves, while 0 and positive numbers are ignored.
  // The file may undo no more than it has saved itself, so the caller's saved states stay
  // untouched. The number is widened before negation because the lowest 32-bit value has no
  // positive counterpart.
  void restoreDC(const Bytes& r) {
    int64_t levels = -int64_t(r.i32(8));
    if (levels > 0 && levels <= int64_t(s_.saved.size() - firstSaved_)) dc_.RestoreDC(int(-levels));
  }
  void setWorldTransform(const Bytes& r) { dc_.SetWorldTransform(transformAt(r, 8)); }
  // Before applies the given transform ahead of the current one, After behind it. Identity and
  // unknown codes reset the world transform.
  void modifyWorldTransform(const Bytes& r) {
    enum { Identity = 1, Before = 2, After = 3, Set = 4 };
    Transform given = transformAt(r, 8), world = s_.v.world;
    uint32_t how = r.u32(32);
    Transform result = how == Before  ? given.then(world)
                       : how == After ? world.then(given)
                       : how == Set   ? given
                                      : Transform{};
    // Each factor is limited already, but products of many records could still grow without end. A
    // result that is too large, or NaN, leaves the current transform in place.
    constexpr double kLargest = 1e9;
    for (double n : {result.a, result.b, result.c, result.d, result.e, result.f})
      if (!(std::abs(n) < kLargest)) return;
    dc_.SetWorldTransform(result);
  }

  // The offset is a distance, not a place. Subtracting the mapped origin removes the shift of the
  // mapping and keeps its scale: if x maps to 2x + 50, an offset of 10 moves the clip by 70 - 50 =
  // 20.
  void offsetClip(const Bytes& r) {
    PointF by = s_.device(pointAt(r, 8)) - s_.device(Point{});
    Boxes moved;
    for (const Rect& b : s_.boxesOf(s_.v.clip.get()))
      moved.push_back(b.moved({limited(std::llround(by.x)), limited(std::llround(by.y))}));
    s_.clipTo(std::move(moved));
  }
  void excludeClipRect(const Bytes& r) { dc_.ExcludeClipRect(rectAt(r, 8)); }
  void intersectClipRect(const Bytes& r) { dc_.IntersectClipRect(rectAt(r, 8)); }

  // The rectangles of a region's data, through a transform. Too many of them count as the box around them.
  Boxes regionAt(const Bytes& r, size_t at, const Transform& to) const {
    // The data have a header of 32 bytes, with the count at 8 and the surrounding box at 16, then
    // 16 bytes for each rectangle.
    constexpr uint32_t kMost = 2000, kHeader = 32;
    uint32_t count = r.u32(at + 8);
    // The first test must come first, as the subtraction in the second would wrap for a short
    // record. Dividing the rest by 16 avoids a product that might overflow.
    if (at + kHeader > r.size() || count > (r.size() - at - kHeader) / 16) return {};
    // Mapped corners can change sides when the transform mirrors, so the rectangle is put in order
    // again.
    auto device = [&](const Rect& b) {
      PointF p = s_.onUnit(to(exact(b.topLeft()))), q = s_.onUnit(to({double(b.right), double(b.bottom)}));
      return Rect{limited(std::llround(p.x)), limited(std::llround(p.y)), limited(std::llround(q.x)),
                  limited(std::llround(q.y))}
          .normalized();
    };
    if (count > kMost) return {device(rectAt(r, at + 16))};
    std::vector<Rect> boxes;
    for (uint32_t i = 0; i < count; ++i) boxes.push_back(device(rectAt(r, at + kHeader + 16 * i)));
    return regionOf(boxes);
  }
  // The region is in device units of the picture and so goes through place, whereas painted
  // regions go through the whole mapping. The results are kept within the outer clip, so that a
  // file can't widen what it was given.
  void selectClipRegion(const Bytes& r) {
    uint32_t mode = r.u32(12);
    // Copy starts again from the outer clip; without region data that is all it does. Otherwise
    // the boxes read below as the earlier clip are already the outer ones, and Copy can share the
    // intersection with And.
    if (mode == emf::Copy) s_.v.clip = outerClip_;
    if (mode == emf::Copy && !r.u32(8)) return;
    const Boxes region = regionAt(r, 16, s_.v.place), before = s_.boxesOf(s_.v.clip.get());
    if (mode == emf::Copy || mode == emf::And) return s_.clipTo(intersected(before, region));
    // Starts with the old clip less the region, which is the answer for Without. With an old clip
    // from 0 to 10, a region from 5 to 15 and a wide outer clip, that leaves 0 to 5. Or adds 5 to
    // 15; Xor first takes the old clip out of the addition and adds 10 to 15.
    Boxes boxes = before;
    for (const Rect& b : region) boxes = without(boxes, b);
    if (mode == emf::Or || mode == emf::Xor) {
      Boxes added = intersected(s_.boxesOf(outerClip_.get()), region);
      if (mode == emf::Xor)
        for (const Rect& b : before) added = without(added, b);
      boxes.insert(boxes.end(), added.begin(), added.end());
    }
    s_.clipTo(std::move(boxes));
  }
  // The region's data begin behind the header. A record without a brush of its own takes the selected one.
  template <int Header, bool OwnBrush>
  void paintRegion(const Bytes& r) {
    Brush brush = dc_.GetBrush();
    // If the handle holds a pen or a font, the selected brush stays in use.
    if (OwnBrush)
      if (auto* given = std::get_if<Brush>(&objects_[r.u32(28)])) brush = *given;
    if (brush.style == BrushStyle::Null) return;
    for (const Rect& b : regionAt(r, Header, s_.toDevice)) s_.fill(exact(b), s_.fillOf(brush));
  }
  // R2_NOT inverts what is already there, so the fill needs no colour.
  void invertRegion(const Bytes& r) {
    Fill f;
    f.operation = R2_NOT;
    for (const Rect& b : regionAt(r, 28, s_.toDevice)) s_.fill(exact(b), f);
  }

  // Objects

  void selectObject(const Bytes& r) {
    // In the order of the stock brushes from WhiteBrush on, since the distance from it is the
    // index: GreyBrush is two further and gives 0x80.
    constexpr uint8_t kGreys[] = {0xFF, 0xC0, 0x80, 0x40, 0};
    uint32_t handle = r.u32(8);
    // The stock fonts all become the default font, whichever of them is asked for.
    if (handle >= emf::FirstFont && handle <= emf::LastFont) return select(LOGFONT{});
    if (handle >= emf::WhiteBrush && handle <= emf::BlackBrush) {
      uint8_t grey = kGreys[handle - emf::WhiteBrush];
      return select(Brush{BrushStyle::Solid, rgb(grey, grey, grey)});
    }
    switch (handle) {
      case emf::NullBrush: return select(Brush{BrushStyle::Null});
      case emf::WhitePen: return select(Pen{PenStyle::Solid, 0, rgb(255, 255, 255)});
      case emf::BlackPen: return select(Pen{PenStyle::Solid, 0});
      case emf::NullPen: return select(Pen{PenStyle::Null});
    }
    // An unknown handle changes nothing; the object selected before stays.
    if (auto found = objects_.find(handle); found != objects_.end()) select(found->second);
  }
  void deleteObject(const Bytes& r) { objects_.erase(r.u32(8)); }
  void createPen(const Bytes& r) {
    objects_[r.u32(8)] = penOf(r.u32(12) & emf::PenStyleMask, r.i32(16), colorAt(r, 24));
  }
  // Style, ends and joins share one number. 0x12201 is a geometric pen of style 1 with flat ends
  // (2) and mitred joins (2). The width counts for geometric pens alone; others get 0.
  void extCreatePen(const Bytes& r) {
    // The fourth entry is there because two bits can also give 3, which would otherwise read
    // beyond the table.
    constexpr PenEnd kEnds[] = {PenEnd::Round, PenEnd::Square, PenEnd::Flat, PenEnd::Round};
    constexpr PenJoin kJoins[] = {PenJoin::Round, PenJoin::Bevel, PenJoin::Miter, PenJoin::Round};
    uint32_t style = r.u32(28);
    Pen pen = penOf(style & emf::PenStyleMask, style & emf::GeometricPen ? r.i32(32) : 0, colorAt(r, 40));
    pen.end = kEnds[(style & emf::PenEndMask) >> 8 & 3];
    pen.join = kJoins[(style & emf::PenJoinMask) >> 12 & 3];
    objects_[r.u32(8)] = pen;
  }
  void createBrush(const Bytes& r) { objects_[r.u32(8)] = brushOf(r.u32(12), colorAt(r, 16), r.u32(20)); }
  // Two pairs of offset and length lead to the header with its colours and to the rows, which need
  // not be adjacent.
  void createPatternBrush(const Bytes& r) {
    objects_[r.u32(8)] = brushOf(readDib(blockAt(r, 16), blockAt(r, 24)));
  }
  void createFont(const Bytes& r) {
    // The face name starts at byte 40 and takes 32 units of 16 bits, so it ends at 104, the
    // smallest size that the table accepts for this record.
    constexpr size_t kFont = 12, kFace = kFont + 28, kFaceUnits = 32;
    LOGFONT f;
    f.height = limited(r.i32(kFont));
    f.width = limited(r.i32(kFont + 4));
    // Angles are tenths of a degree, so 3600 is a full turn. The remainder keeps the sign: -4500
    // becomes -900.
    f.escapement = r.i32(kFont + 8) % 3600;
    f.orientation = r.i32(kFont + 12) % 3600;
    f.weight = std::clamp(r.i32(kFont + 16), 0, 1000);
    f.italic = r.u8(kFont + 20);
    f.underline = r.u8(kFont + 21);
    f.strikeOut = r.u8(kFont + 22);
    f.charSet = r.u8(kFont + 23);
    f.pitchAndFamily = r.u8(kFont + 27);
    std::u16string face;
    // A name that fills all 32 units has no terminating zero, so the count ends the loop as well.
    for (size_t i = 0; i < kFaceUnits && r.u16(kFace + 2 * i); ++i) face += char16_t(r.u16(kFace + 2 * i));
    f.faceName = fromUtf16(face);
    objects_[r.u32(8)] = f;
  }

  // Text

  // Text that stands in a path is left out.
  void text(const Bytes& r, size_t at, bool wide) {  // at: the fields from the point on
    // Both offsets count from the start of the record, not from these fields, so several texts in
    // one record can share this method.
    uint32_t count = r.u32(at + 8), offset = r.u32(at + 12), options = r.u32(at + 16),
             advancesAt = r.u32(at + 36);
    // Even narrow text needs a byte for each character, so a larger count is damage. Testing it
    // here also bounds the list of advances.
    if (collecting_ || count > r.size()) return;
    std::string_view bytes = r.part(offset, size_t(count) * (wide ? 2 : 1));
    std::vector<int32_t> advances;
    // With UpAndAcross each character has two distances of 4 bytes. The step of 8 takes the first
    // and passes over the second.
    size_t step = options & emf::UpAndAcross ? 8 : 4;
    // If the advances are absent or their part comes back empty, the list stays empty and the text
    // is drawn without them.
    if (advancesAt && !r.part(advancesAt, count * step).empty())
      for (uint32_t i = 0; i < count; ++i) advances.push_back(limited(r.i32(advancesAt + i * step)));
    show(pointAt(r, at), options, rectAt(r, at + 20), bytes, wide, advances);
  }
  void show(Point at, uint32_t options, const Rect& box, std::string_view bytes, bool wide,
            const std::vector<int32_t>& advances) {
    // Narrow text is passed on as bytes; wide text is put together from pairs of bytes first.
    if (!wide) return drawText(at, options, box, bytes, advances);
    std::u16string units;
    for (size_t i = 0; i < bytes.size(); i += 2) {
      uint16_t unit = Bytes(bytes).u16(i);
      // The usual fonts number the glyphs of ASCII in its order, from the blank on as 3.
      if (options & emf::GlyphNumbers) unit = unit >= 3 && unit < 98 ? uint16_t(unit + 29) : u' ';
      units += char16_t(unit);
    }
    drawText(at, options, box, units, advances);
  }
  template <bool Wide>
  void extTextOut(const Bytes& r) {
    text(r, 36, Wide);
  }
  template <bool Wide>
  void polyTextOut(const Bytes& r) {
    constexpr size_t kFirst = 40, kSize = 40;
    // Takes no more texts than the record has room for. The table demands at least 40 bytes, so
    // the subtraction can't wrap.
    uint32_t count = std::min(r.u32(36), uint32_t((r.size() - kFirst) / kSize));
    for (uint32_t i = 0; i < count; ++i) text(r, kFirst + i * kSize, Wide);
  }
  void smallTextOut(const Bytes& r) {
    uint32_t count = r.u32(16), options = r.u32(20);
    // The text follows the fixed fields at 36, or at 52 if a box of 16 bytes comes between. This
    // record carries no advances.
    size_t at = options & emf::NoBox ? 36 : 52;
    bool wide = !(options & emf::SmallCharacters);
    if (collecting_ || count > r.size()) return;
    show(pointAt(r, 8), options, options & emf::NoBox ? Rect{} : rectAt(r, 36),
         r.part(at, size_t(count) * (wide ? 2 : 1)), wide, {});
  }

  // Pictures

  static Rect area(const Bytes& r, size_t at, size_t sizeAt) {
    // Position and size are added in 64 bits, since their sum may not fit into 32.
    return limitedRect(r.i32(at), r.i32(at + 4), int64_t(r.i32(at)) + r.i32(sizeAt),
                       int64_t(r.i32(at + 4)) + r.i32(sizeAt + 4));
  }
  static std::string_view blockAt(const Bytes& r, size_t at) { return r.part(r.u32(at), r.u32(at + 4)); }

  // A copy from another context: the part counts from the upper left corner.
  template <bool Stretches>
  void bitBlt(const Bytes& r) {
    // Only the stretching record has a source size of its own, at 100; otherwise the source is as
    // large as the target.
    Rect to = area(r, 24, 32), from = area(r, 44, Stretches ? 100 : 32);
    // A header length of 0 means that there is no picture, as when an area is just filled with the
    // brush.
    if (!r.u32(88)) return dc_.PatBlt(to, r.u32(40));
    if (auto bitmap = readDib(blockAt(r, 84), blockAt(r, 92))) dc_.DrawBitmap(*bitmap, to, from, r.u32(40));
  }
  // Combines the alpha of each pixel with the constant one and brings the colours back to full
  // strength. With alpha 128, a stored 64 becomes 64 * 255 / 128 = 127, and a constant of 128
  // lowers the alpha to 64.
  void alphaBlend(const Bytes& r) {
    bool perPixel = r.u8(43) & 1;
    uint32_t constant = r.u8(42);
    auto bitmap = readDib(blockAt(r, 84), blockAt(r, 92), perPixel);
    if (!bitmap) return;
    for (int y = 0; y < bitmap->height(); ++y)
      for (uint32_t *c = bitmap->row(y), *end = c + bitmap->width(); c < end; ++c) {
        uint32_t alpha = *c >> 24;  // the colours were weakened by it
        auto full = [&](int shift) {
          // Alpha 0 has no colour to recover and would divide by zero. The limit of 255 keeps a
          // colour brighter than its alpha from spilling into the next channel.
          return alpha ? std::min((*c >> shift & 0xFF) * 255 / alpha, 255u) << shift : 0;
        };
        *c = alpha * constant / 255 << 24 | full(16) | full(8) | full(0);
      }
    dc_.DrawBitmap(*bitmap, area(r, 24, 32), area(r, 44, 100));
  }
  void transparentBlt(const Bytes& r) {
    auto bitmap = readDib(blockAt(r, 84), blockAt(r, 92));
    if (!bitmap) return;
    Color hole = colorAt(r, 40);
    // The pixels hold alpha, red, green and blue from the highest byte down, so the colour is
    // rearranged and made opaque to compare equal. Only exact matches become transparent.
    uint32_t skipped = 0xFF000000 | uint32_t(redOf(hole)) << 16 | uint32_t(greenOf(hole)) << 8 | blueOf(hole);
    for (int y = 0; y < bitmap->height(); ++y)
      std::replace(bitmap->row(y), bitmap->row(y) + bitmap->width(), skipped, 0u);
    dc_.DrawBitmap(*bitmap, area(r, 24, 32), area(r, 44, 100));
  }
  void stretchDIBits(const Bytes& r) { drawDib(r, area(r, 24, 72), area(r, 32, 40), r.u32(68)); }
  // The picture is as large as its pixels are on the device that the metafile was made for.
  void setDIBitsToDevice(const Bytes& r) {
    // Turns device pixels into logical units. With a window of 2000 over a viewport of 1000 the
    // factor is 2, and 50 pixels span 100 units, which the mapping brings back to 50.
    double x = double(s_.v.windowExt.cx) / s_.v.viewportExt.cx,
           y = double(s_.v.windowExt.cy) / s_.v.viewportExt.cy;
    Rect from = area(r, 32, 40);
    Point at = pointAt(r, 24);
    Rect to = limitedRect(at.x, at.y, at.x + std::llround(from.width() * x),
                          at.y + std::llround(from.height() * y));
    drawDib(r, to, from, SRCCOPY);
  }
  void drawDib(const Bytes& r, Rect to, Rect part, uint32_t operation) {
    std::string_view header = blockAt(r, 48);
    // A positive height means that the rows run from the bottom. In the short header these bytes
    // are planes and depth: 1 and 24 read as 0x180001, also positive, which fits since such
    // bitmaps are never stored from the top.
    drawPicture(readDib(header, blockAt(r, 56)), to, part, Bytes(header).i32(8) > 0, operation);
  }

  void gradientFill(const Bytes& r) {
    enum { Across, Down, Triangles };
    constexpr int kSteps = 64;
    uint32_t corners = r.u32(24), count = r.u32(28), mode = r.u32(32);
    // The index pairs lie behind the corners, which take 16 bytes each: a point, then four colour
    // values of 16 bits. With two corners the pairs begin at 68.
    size_t first = 36 + size_t(std::min<uint32_t>(corners, uint32_t(r.size() / 16))) * 16;
    auto corner = [&](uint32_t i) {
      return 36 + 16 * size_t(std::min(i, corners));
    };
    auto level = [&](uint32_t i, int color) {  // the upper byte of a colour's 16 bits
      return r.u8(corner(i) + 9 + 2 * size_t(color));
    };
    // Triangles are left out.
    if (!corners || mode >= Triangles || count > r.size() / 8) return;
    // Each pair names two opposite corners of a rectangle, which is painted as 64 bands of one
    // colour each.
    for (uint32_t i = 0; i < count; ++i) {
      uint32_t a = r.u32(first + 8 * i), b = r.u32(first + 8 * i + 4);
      Point p = pointAt(r, corner(a)), q = pointAt(r, corner(b));
      for (int step = 0; step < kSteps; ++step) {
        auto between = [&](int32_t from, int32_t to, int n) {
          // The difference is taken in 64 bits, as two far corners can be more than 32 bits apart.
          // From 0 to 640, step 1 begins at 10 and ends at 20, where step 2 begins, so the bands
          // leave no gaps.
          return int32_t(from + (int64_t(to) - from) * n / kSteps);
        };
        auto mixed = [&](int color) {
          return uint8_t(between(level(a, color), level(b, color), step));
        };
        Rect band = mode == Across ? Rect{between(p.x, q.x, step), p.y, between(p.x, q.x, step + 1), q.y}
                                   : Rect{p.x, between(p.y, q.y, step), q.x, between(p.y, q.y, step + 1)};
        dc_.FillSolidRect(band, rgb(mixed(0), mixed(1), mixed(2)));
      }
    }
  }

  // How many states were saved before playing began; restoreDC() never goes below it.
  size_t firstSaved_;
  // By the handle that the file chose. Creating an object under a used handle replaces the old
  // one.
  std::unordered_map<uint32_t, Object> objects_;
};

std::span<const Handler> EmfPlayer::handlers() {
  using P = EmfPlayer;
  // The smallest sizes cover the fixed fields: StretchBlt needs 108 because its source size lies
  // at 100, while BitBlt ends there. Types without a row, such as FrameRgn and PlgBlt, are passed
  // over.
  static constexpr Handler kHandlers[] = {
      // type, smallest size in bytes
      {emf::PolyBezier, 28, &P::poly<Curves>},
      {emf::Polygon, 28, &P::poly<Closed>},
      {emf::Polyline, 28, &P::poly<0>},
      {emf::PolyBezierTo, 28, &P::poly<Curves | Continues>},
      {emf::PolylineTo, 28, &P::poly<Continues>},
      {emf::PolyPolyline, 32, &P::polyPoly<0>},
      {emf::PolyPolygon, 32, &P::polyPoly<Closed>},
      {emf::PolyBezier16, 28, &P::poly<Curves | Small>},
      {emf::Polygon16, 28, &P::poly<Closed | Small>},
      {emf::Polyline16, 28, &P::poly<Small>},
      {emf::PolyBezierTo16, 28, &P::poly<Curves | Continues | Small>},
      {emf::PolylineTo16, 28, &P::poly<Continues | Small>},
      {emf::PolyPolyline16, 32, &P::polyPoly<Small>},
      {emf::PolyPolygon16, 32, &P::polyPoly<Closed | Small>},
      {emf::PolyDraw, 28, &P::polyDraw<false>},
      {emf::PolyDraw16, 28, &P::polyDraw<true>},
      {emf::SetWindowExt, 16, &P::setWindowExt},
      {emf::SetWindowOrg, 16, &P::setWindowOrg},
      {emf::SetViewportExt, 16, &P::setViewportExt},
      {emf::SetViewportOrg, 16, &P::setViewportOrg},
      {emf::SetBrushOrg, 16, &P::setBrushOrg},
      {emf::SetPixel, 20, &P::setPixel},
      {emf::SetMapMode, 12, &P::setMapMode},
      {emf::SetBkMode, 12, &P::setBkMode},
      {emf::SetPolyFillMode, 12, &P::setPolyFillMode},
      {emf::SetRop2, 12, &P::setRop2},
      {emf::SetTextAlign, 12, &P::setTextAlign},
      {emf::SetTextColor, 12, &P::setTextColor},
      {emf::SetBkColor, 12, &P::setBkColor},
      {emf::OffsetClipRgn, 16, &P::offsetClip},
      {emf::MoveTo, 16, &P::moveTo},
      {emf::ExcludeClipRect, 24, &P::excludeClipRect},
      {emf::IntersectClipRect, 24, &P::intersectClipRect},
      {emf::ScaleViewportExt, 24, &P::scaleViewportExt},
      {emf::ScaleWindowExt, 24, &P::scaleWindowExt},
      {emf::SaveDC, 8, &P::saveDC},
      {emf::RestoreDC, 12, &P::restoreDC},
      {emf::SetWorldTransform, 32, &P::setWorldTransform},
      {emf::ModifyWorldTransform, 36, &P::modifyWorldTransform},
      {emf::SelectObject, 12, &P::selectObject},
      {emf::CreatePen, 28, &P::createPen},
      {emf::CreateBrush, 24, &P::createBrush},
      {emf::DeleteObject, 12, &P::deleteObject},
      {emf::AngleArc, 28, &P::angleArc},
      {emf::Ellipse, 24, &P::ellipse},
      {emf::Rectangle, 24, &P::rectangle},
      {emf::RoundRect, 32, &P::roundRect},
      {emf::Arc, 40, &P::arc<OpenArc>},
      {emf::Chord, 40, &P::arc<ChordArc>},
      {emf::Pie, 40, &P::arc<PieArc>},
      {emf::LineTo, 16, &P::lineTo},
      {emf::ArcTo, 40, &P::arc<ArcFromLine>},
      {emf::SetArcDirection, 12, &P::setArcDirection},
      {emf::BeginPath, 8, &P::beginPath},
      {emf::EndPath, 8, &P::endPath},
      {emf::CloseFigure, 8, &P::closeFigure},
      {emf::FillPath, 8, &P::drawPath<true, false>},
      {emf::StrokeAndFillPath, 8, &P::drawPath<true, true>},
      {emf::StrokePath, 8, &P::drawPath<false, true>},
      {emf::SelectClipPath, 12, &P::selectClipPath},
      {emf::AbortPath, 8, &P::endPath},
      {emf::FillRgn, 64, &P::paintRegion<32, true>},
      {emf::InvertRgn, 60, &P::invertRegion},
      {emf::PaintRgn, 60, &P::paintRegion<28, false>},
      {emf::ExtSelectClipRgn, 16, &P::selectClipRegion},
      {emf::BitBlt, 100, &P::bitBlt<false>},
      {emf::StretchBlt, 108, &P::bitBlt<true>},
      {emf::MaskBlt, 100, &P::bitBlt<false>},  // drawn without its mask
      {emf::SetDIBitsToDevice, 76, &P::setDIBitsToDevice},
      {emf::StretchDIBits, 80, &P::stretchDIBits},
      {emf::ExtCreateFont, 104, &P::createFont},
      {emf::ExtTextOutA, 76, &P::extTextOut<false>},
      {emf::ExtTextOutW, 76, &P::extTextOut<true>},
      {emf::CreateMonoBrush, 32, &P::createPatternBrush},
      {emf::CreateDibPatternBrush, 32, &P::createPatternBrush},
      {emf::ExtCreatePen, 52, &P::extCreatePen},
      {emf::PolyTextOutA, 40, &P::polyTextOut<false>},
      {emf::PolyTextOutW, 40, &P::polyTextOut<true>},
      {emf::SmallTextOut, 36, &P::smallTextOut},
      {emf::AlphaBlend, 108, &P::alphaBlend},
      {emf::TransparentBlt, 108, &P::transparentBlt},
      {emf::GradientFill, 36, &P::gradientFill},
  };
  return kHandlers;
}

}  // namespace

// The picture's frame comes to lie on the box. Whatever the records set is undone afterwards.
void CDC::PlayMetafile(const Metafile& metafile, Rect to) {
  Bytes file(metafile.bytes());
  MetafileFrame frame(file);
  // The scale below divides by both.
  if (!frame.width() || !frame.height()) return;
  State& s = *s_;
  // Kept as a copy, because the records write straight into the state.
  const State::Values before = s.v;
  const size_t saved = s.saved.size();
  // Scales first, then shifts. A frame from 100 to 300 on a box from 10 to 410 gives a factor of 2
  // and a shift of 10 - 200 = -190, so 100 lands on 10 and 300 on 410.
  Transform onBox{to.width() / frame.width(), 0, 0, to.height() / frame.height(), 0, 0};
  onBox.e = to.left - frame.left * onBox.a;
  onBox.f = to.top - frame.top * onBox.d;
  State::Values v;
  // Must be worked out while the caller's mapping is still in force, since the box is in the
  // caller's units. The picture then begins with default values, apart from the clip, the
  // resolution and the brush origin.
  v.place = onBox.then(s.toDevice);
  v.clip = before.clip;
  v.dpiX = frame.dpiX;
  v.dpiY = frame.dpiY;
  PointF origin = v.place({0, 0});
  // Limited before the conversion, as a double outside the range of int32_t has no defined result
  // there.
  v.brushOrg = {int32_t(std::clamp(origin.x, -1e9, 1e9)), int32_t(std::clamp(origin.y, -1e9, 1e9))};
  s.v = std::move(v);
  s.mappingChanged();
  EmfPlayer(*this, s).play(metafile.bytes());
  // Drops the saves that the file left open. restoreDC() never goes below this count, so the list
  // can only shrink here.
  s.saved.resize(saved);
  s.v = before;
  // The values were replaced directly, not through the setters, so the mapping has to be told
  // again.
  s.mappingChanged();
}

}  // namespace vr
