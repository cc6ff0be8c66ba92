// Old metafiles become enhanced ones: their records play on a recorder.
#include <cmath>

#include "platform/base/text.h"
#include "platform/draw/metafile_stage.h"
#include "platform/draw/old_metafile.h"

namespace vr {
namespace {

constexpr int kPerInch = 2540;       // hundredths of a millimetre
constexpr int kUsualUnits = 1440;    // an inch, where nothing is said
constexpr int kResolution = 1440;    // of the recording

struct Record {
  uint16_t function = 0;
  Bytes parameters;
  size_t words = 0;

  int16_t word(size_t i) const { return parameters.i16(2 * i); }
  Point point(size_t i) const { return {word(i + 1), word(i)}; }  // stored as y, x
  Size size(size_t i) const { return {word(i + 1), word(i)}; }
  Rect rect(size_t i) const { return {word(i + 3), word(i + 2), word(i + 1), word(i)}; }  // bottom, right, top, left
  Color color(size_t i) const { return Color(parameters.u32(2 * i) & 0xFFFFFF); }
};

// Visits the records until the last one or a damaged one.
template <class Visit>
void forEachRecord(std::string_view file, Visit visit) {
  for (size_t at = wmf::kHeaderSize; at + 6 <= file.size();) {
    Bytes r(file.substr(at));
    size_t words = r.u32(0);
    if (words < 3 || words > r.size() / 2 || r.u16(4) == wmf::EndOfFile) return;
    visit(Record{r.u16(4), Bytes(file.substr(at + 6, 2 * words - 6)), words});
    at += 2 * words;
  }
}

class OldPlayer : MetafileStage {
 public:
  explicit OldPlayer(CDC& dc) : MetafileStage(dc) {}

  void play(const Record& r) {
    switch (r.function) {
      case wmf::SetBkMode: dc_.SetBkOpaque(r.word(0) != 1); break;
      case wmf::SetRop2: dc_.SetROP2(r.word(0)); break;
      case wmf::SetPolyFillMode: dc_.SetWindingFill(r.word(0) == 2); break;
      case wmf::SetTextAlign: dc_.SetTextAlign(uint16_t(r.word(0))); break;
      case wmf::SetTextCharExtra: dc_.SetTextCharacterExtra(r.word(0)); break;
      case wmf::SetTextJustification: dc_.SetTextJustification(r.word(1), r.word(0)); break;
      case wmf::SetBkColor: dc_.SetBkColor(r.color(0)); break;
      case wmf::SetTextColor: dc_.SetTextColor(r.color(0)); break;
      case wmf::SetWindowOrg: dc_.SetWindowOrg(origin_ = r.point(0)); break;
      case wmf::OffsetWindowOrg: dc_.SetWindowOrg(origin_ = origin_ + r.point(0)); break;
      case wmf::SetWindowExt: dc_.SetWindowExt(r.size(0)); break;
      case wmf::SaveDC: save(); break;
      case wmf::RestoreDC: restore(r.word(0)); break;
      case wmf::ExcludeClipRect: dc_.ExcludeClipRect(r.rect(0)); break;
      case wmf::IntersectClipRect: dc_.IntersectClipRect(r.rect(0)); break;
      case wmf::MoveTo: dc_.MoveTo(r.point(0)); break;
      case wmf::LineTo: dc_.LineTo(r.point(0)); break;
      case wmf::Rectangle: dc_.Rectangle(r.rect(0)); break;
      case wmf::Ellipse: dc_.Ellipse(r.rect(0)); break;
      case wmf::RoundRect: dc_.RoundRect(r.rect(2), r.size(0)); break;
      case wmf::Arc: dc_.Arc(r.rect(4), r.point(2), r.point(0)); break;
      case wmf::Pie: dc_.Pie(r.rect(4), r.point(2), r.point(0)); break;
      case wmf::Chord: dc_.Chord(r.rect(4), r.point(2), r.point(0)); break;
      case wmf::SetPixel: dc_.SetPixel(r.point(2), r.color(0)); break;
      case wmf::Polygon: dc_.Polygon(points(r, 1, uint16_t(r.word(0)))); break;
      case wmf::Polyline: dc_.Polyline(points(r, 1, uint16_t(r.word(0)))); break;
      case wmf::PolyPolygon: polyPolygon(r); break;
      case wmf::TextOut: textOut(r); break;
      case wmf::ExtTextOut: extTextOut(r); break;
      case wmf::PatBlt: dc_.PatBlt(area(r, 2), r.parameters.u32(0)); break;
      case wmf::DibBitBlt: picture(r, {.corner = 2, .partSize = 4, .place = 4, .picture = 8}); break;
      case wmf::DibStretchBlt: picture(r, {.corner = 4, .partSize = 2, .place = 6, .picture = 10}); break;
      case wmf::StretchDib: picture(r, {.corner = 5, .partSize = 3, .place = 7, .picture = 11, .fromBelow = true}); break;
      case wmf::SetDibToDev: picture(r, {.corner = 3, .partSize = 5, .place = 5, .picture = 9, .fromBelow = true}); break;
      case wmf::SelectObject: selectObject(uint16_t(r.word(0))); break;
      case wmf::DeleteObject: deleteObject(uint16_t(r.word(0))); break;
      case wmf::CreatePen: add(penOf(uint16_t(r.word(0)), r.word(1), r.color(3))); break;
      case wmf::CreateBrush: add(brushOf(uint16_t(r.word(0)), r.color(1), uint16_t(r.word(3)))); break;
      case wmf::CreateFont: add(font(r)); break;
      case wmf::DibCreatePatternBrush: add(patternBrush(r)); break;
      case wmf::CreatePatternBrush: add(Brush{BrushStyle::Null}); break;
      case wmf::CreateRegion:
      case wmf::CreatePalette: add({}); break;  // they take a place among the objects
    }
  }

 private:
  static std::vector<Point> points(const Record& r, size_t first, size_t count) {
    if (r.parameters.size() < 2 * first || count > (r.parameters.size() - 2 * first) / 4) return {};
    std::vector<Point> result(count);
    for (size_t i = 0; i < count; ++i) result[i] = {r.word(first + 2 * i), r.word(first + 2 * i + 1)};
    return result;
  }
  void polyPolygon(const Record& r) {
    size_t count = uint16_t(r.word(0)), first = 1 + count;
    Path path;
    for (size_t i = 0; i < count; ++i) {
      std::vector<Point> polygon = points(r, first, uint16_t(r.word(1 + i)));
      if (polygon.empty()) return;
      path.moveTo({double(polygon[0].x), double(polygon[0].y)});
      for (size_t k = 1; k < polygon.size(); ++k) path.lineTo({double(polygon[k].x), double(polygon[k].y)});
      path.close();
      first += 2 * polygon.size();
    }
    dc_.DrawPath(path, true);
  }

  // Height, width, y, x from a parameter on.
  static Rect area(const Record& r, size_t i) {
    Point p = r.point(i + 2);
    Size s = r.size(i);
    return {p.x, p.y, p.x + s.cx, p.y + s.cy};
  }

  void textOut(const Record& r) {
    size_t length = uint16_t(r.word(0)), after = 1 + (length + 1) / 2;
    drawText(r.point(after), 0, {}, r.parameters.part(2, length), {});
  }
  void extTextOut(const Record& r) {
    size_t length = uint16_t(r.word(2)), first = 4;
    uint32_t options = uint16_t(r.word(3));
    Rect box;
    if (options & (ETO_OPAQUE | ETO_CLIPPED)) {  // here in the usual order
      box = {r.word(4), r.word(5), r.word(6), r.word(7)};
      first = 8;
    }
    std::string_view text = r.parameters.part(2 * first, length);
    size_t after = first + (length + 1) / 2;
    std::vector<int32_t> advances;
    if (!text.empty() && !r.parameters.part(2 * after, 2 * length).empty())
      for (size_t i = 0; i < length; ++i) advances.push_back(r.word(after + i));
    drawText(r.point(0), options, box, text, advances);
  }

  // Where things stand in the parameters.
  struct PictureRecord {
    size_t corner, partSize;  // of the part to draw: y, x; height, width
    size_t place;             // to draw on: height, width, y, x
    size_t picture;
    bool fromBelow = false;
  };
  void picture(const Record& r, const PictureRecord& at) {
    // One form lacks the picture and draws the brush; it has a word more before the place.
    if (r.words == size_t(r.function >> 8) + 3) return dc_.PatBlt(area(r, at.place + 1), r.parameters.u32(0));
    uint32_t operation = r.function == wmf::SetDibToDev ? uint32_t(SRCCOPY) : r.parameters.u32(0);
    Point corner = r.point(at.corner);
    Size size = r.size(at.partSize);
    std::string_view dib = r.parameters.from(2 * at.picture);
    drawPicture(readDib(dib), area(r, at.place), {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy},
                at.fromBelow && Bytes(dib).i32(8) > 0, operation);
  }
  static Brush patternBrush(const Record& r) { return brushOf(readDib(r.parameters.from(4))); }

  static LOGFONT font(const Record& r) {
    LOGFONT f;
    f.height = r.word(0), f.width = r.word(1), f.escapement = r.word(2), f.orientation = r.word(3);
    f.weight = std::clamp<int>(r.word(4), 0, 1000);
    f.italic = r.parameters.u8(10), f.underline = r.parameters.u8(11), f.strikeOut = r.parameters.u8(12);
    f.charSet = r.parameters.u8(13), f.pitchAndFamily = r.parameters.u8(17);
    std::string_view face = r.parameters.from(18).substr(0, 32);
    f.faceName = fromCodePage(face.substr(0, face.find('\0')));
    return f;
  }

  void add(Object object) {  // takes the first free place
    size_t place = 0;
    while (place < objects_.size() && objects_[place]) ++place;
    if (place == objects_.size()) objects_.emplace_back();
    objects_[place] = std::move(object);
  }
  void selectObject(size_t i) {
    if (i < objects_.size() && objects_[i]) select(*objects_[i]);
  }
  void deleteObject(size_t i) {
    if (i < objects_.size()) objects_[i].reset();
  }

  void save() {
    constexpr int kDeepest = 1000;
    if (depth_ < kDeepest) dc_.SaveDC(), ++depth_;
  }
  void restore(int saved) {
    int levels = saved < 0 ? -saved : depth_ - saved + 1;
    if (levels <= 0 || levels > depth_) return;
    dc_.RestoreDC(-levels);
    depth_ -= levels;
  }

  std::vector<std::optional<Object>> objects_;
  Point origin_;
  int depth_ = 0;
};

}  // namespace

std::optional<Metafile> readOldMetafile(std::string_view bytes, Size size) {
  Bytes all(bytes);
  Rect window;
  if (all.u32(0) == wmf::kPlaceable) {
    window = {all.i16(6), all.i16(8), all.i16(10), all.i16(12)};
    int units = all.u16(14) ? all.u16(14) : kUsualUnits;
    if (!size.cx || !size.cy)
      size = {MulDiv(std::abs(window.width()), kPerInch, units), MulDiv(std::abs(window.height()), kPerInch, units)};
    bytes = all.from(wmf::kPlaceableSize);
  }
  Bytes file(bytes);
  if (file.size() < wmf::kHeaderSize || file.u16(0) < 1 || file.u16(0) > 2 || file.u16(2) != 9) return {};
  if (!window.width() || !window.height()) {  // the first window that the records set
    Point origin;
    forEachRecord(bytes, [&](const Record& r) {
      if (window.width()) return;
      if (r.function == wmf::SetWindowOrg) origin = r.point(0);
      if (r.function == wmf::SetWindowExt) window = {origin.x, origin.y, origin.x + r.size(0).cx, origin.y + r.size(0).cy};
    });
    if (!window.width() || !window.height()) window = {0, 0, kUsualUnits, kUsualUnits};
  }
  if (!size.cx || !size.cy)
    size = {MulDiv(std::abs(window.width()), kPerInch, kUsualUnits), MulDiv(std::abs(window.height()), kPerInch, kUsualUnits)};
  constexpr int32_t kLargest = 1000000;  // ten metres
  size = {std::clamp(std::abs(size.cx), 1, kLargest), std::clamp(std::abs(size.cy), 1, kLargest)};

  MetafileRecorder recorder(size, {}, kResolution);
  CDC& dc = recorder.dc();
  dc.SetMapMode(MM_ANISOTROPIC);
  dc.SetWindowOrg(window.topLeft());
  dc.SetWindowExt(window.size());
  dc.SetViewportExt({dc.GetDeviceCaps(HORZRES), dc.GetDeviceCaps(VERTRES)});
  OldPlayer player(dc);
  forEachRecord(bytes, [&](const Record& r) { player.play(r); });
  return recorder.finish();
}

}  // namespace vr
