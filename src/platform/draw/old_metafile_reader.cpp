// Old metafiles become enhanced ones: their records play on a recorder.
#include <cmath>

#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/metafile_stage.h"
#include "platform/draw/old_metafile.h"

namespace vr {
namespace {

constexpr int kUsualUnits = 1440;  // an inch, where nothing is said
constexpr int kResolution = 1440;  // The resolution of the recording.

// One record without its length and function: index 0 is the first parameter word. `words` still
// counts the whole record, those three leading words included, which is how picture() tells its
// two forms apart.
struct Record {
  uint16_t function = 0;
  Bytes parameters;
  size_t words = 0;

  int16_t word(size_t i) const { return parameters.i16(2 * i); }
  uint16_t count(size_t i) const { return parameters.u16(2 * i); }
  Point point(size_t i) const { return {word(i + 1), word(i)}; }  // stored as y, x
  Size size(size_t i) const { return {word(i + 1), word(i)}; }
  Rect rect(size_t i) const {
    return {word(i + 3), word(i + 2), word(i + 1), word(i)};
  }  // bottom, right, top, left
  // Keeps the low 24 bits, so flags in the upper byte don't get into the colour.
  Color color(size_t i) const { return Color(parameters.u32(2 * i) & 0xFFFFFF); }
};

// Visits the records until the last one or a damaged one.
template <class Visit>
void forEachRecord(std::string_view file, Visit visit) {
  // Six bytes, a length and a function, are the least that a record can have.
  for (size_t at = wmf::kHeaderSize; at + 6 <= file.size();) {
    Bytes r(file.substr(at));
    size_t words = r.u32(0);
    // A length below 3 words could not even cover the record's own start, and 0 would keep the
    // loop at the same place forever. Dividing the size, rather than doubling the length, keeps
    // the comparison free of overflow.
    if (words < 3 || words > r.size() / 2 || r.u16(4) == wmf::EndOfFile) return;
    // The length includes itself and the function: a record of 5 words has 2 * 5 - 6 = 4 bytes of
    // parameters.
    visit(Record{r.u16(4), Bytes(file.substr(at + 6, 2 * words - 6)), words});
    at += 2 * words;
  }
}

// Plays records on a context through a table of handlers. The records must come in file order,
// because the file names objects by the place they got when created, and because saves, restores
// and origins build on earlier ones.
class OldPlayer : MetafileStage {
 public:
  explicit OldPlayer(CDC& dc) : MetafileStage(dc) {}

  void play(const Record& record) {
    // A function without a handler is skipped. Mapping mode and viewport records are among these,
    // so the mapping to the recording that readOldMetafile sets up stays in force while the window
    // may change.
    for (const Handler& handler : kHandlers)
      if (handler.function == record.function) return handler.play(*this, record);
  }

 private:
  struct Handler {
    wmf::Function function;
    void (*play)(OldPlayer&, const Record&);
  };
  // The definition below leaves its size to the initializers, so this number has to change
  // together with the table or the two declarations conflict.
  static const Handler kHandlers[43];

  static std::vector<Point> points(const Record& r, size_t first, size_t count) {
    // Checked before anything is allocated, and the first half guards the unsigned subtraction in
    // the second. With 20 bytes of parameters and first = 1 there is room for (20 - 2) / 4 = 4
    // points; a count of 5 gives an empty list.
    if (r.parameters.size() < 2 * first || count > (r.parameters.size() - 2 * first) / 4) return {};
    std::vector<Point> result(count);
    // Corners are stored as x, y, unlike what Record::point reads.
    for (size_t i = 0; i < count; ++i) result[i] = {r.word(first + 2 * i), r.word(first + 2 * i + 1)};
    return result;
  }
  void polyPolygon(const Record& r) {
    // The number of polygons comes first, then a count for each, then the corners of all of them.
    // With two polygons the corners start at word 3.
    size_t count = r.count(0), first = 1 + count;
    Path path;
    for (size_t i = 0; i < count; ++i) {
      std::vector<Point> polygon = points(r, first, r.count(1 + i));
      // One polygon that is empty or runs past the record drops the whole figure, as nothing has
      // been drawn yet.
      if (polygon.empty()) return;
      path.moveTo({double(polygon[0].x), double(polygon[0].y)});
      for (size_t k = 1; k < polygon.size(); ++k) path.lineTo({double(polygon[k].x), double(polygon[k].y)});
      path.close();
      first += 2 * polygon.size();
    }
    // The polygons go out as one path, so that one lying inside another can leave a hole under the
    // fill mode. Drawn one by one, it would be painted over.
    dc_.DrawPath(path, true);
  }

  // Height, width, y, x from a parameter on.
  static Rect area(const Record& r, size_t i) {
    Point p = r.point(i + 2);
    Size s = r.size(i);
    return {p.x, p.y, p.x + s.cx, p.y + s.cy};
  }

  void textOut(const Record& r) {
    // The bytes are padded to a whole word: 5 of them take 3 words, so the position stands at word
    // 1 + 3 = 4.
    size_t length = r.count(0), after = 1 + (length + 1) / 2;
    drawText(r.point(after), 0, {}, r.parameters.part(2, length), {});
  }
  void extTextOut(const Record& r) {
    // Before the text stand y, x, the length and the options, and the box only if an option needs
    // it. The text therefore starts at word 4 or 8.
    size_t length = r.count(2), first = 4;
    uint32_t options = r.count(3);
    Rect box;
    if (options & (ETO_OPAQUE | ETO_CLIPPED)) {  // here in the usual order
      box = {r.word(4), r.word(5), r.word(6), r.word(7)};
      first = 8;
    }
    std::string_view text = r.parameters.part(2 * first, length);
    // With a box and 5 bytes of text the advances start at word 8 + 3 = 11.
    size_t after = first + (length + 1) / 2;
    std::vector<int32_t> advances;
    // Advances are optional, one for each byte of the text. Without them the list stays empty, and
    // drawText then passes none on.
    if (!text.empty() && !r.parameters.part(2 * after, 2 * length).empty())
      for (size_t i = 0; i < length; ++i) advances.push_back(r.word(after + i));
    drawText(r.point(0), options, box, text, advances);
  }

  // Where things stand in the parameters.
  struct PictureRecord {
    size_t corner, partSize;  // Where the record has the part to draw: y, x; height, width.
    size_t place;             // to draw on: height, width, y, x
    size_t picture;
    // Set where the record counts the part from the picture's lower edge.
    bool fromBelow = false;
  };
  // Draws the four kinds of picture records; they differ in where things stand, which `at` tells.
  // For DibBitBlt, 0x0940 has 9 in its upper byte, so a record of 9 + 3 = 12 words has no picture
  // and fills its area with the brush.
  void picture(const Record& r, const PictureRecord& at) {
    // One form lacks the picture and draws the brush; it has a word more before the place. A function's upper
    // byte counts the words of this form's parameters, and three stand before them.
    if (r.words == size_t(r.function >> 8) + 3) return dc_.PatBlt(area(r, at.place + 1), r.parameters.u32(0));
    // SetDibToDev stores no operation; its first words mean something else, so it is taken as a
    // plain copy.
    uint32_t operation = r.function == wmf::SetDibToDev ? uint32_t(SRCCOPY) : r.parameters.u32(0);
    Point corner = r.point(at.corner);
    Size size = r.size(at.partSize);
    std::string_view dib = r.parameters.from(2 * at.picture);
    // The 32 bits at byte 8 of the picture's header are its height. A negative one marks rows
    // stored from the top down, and then the corner is not counted from below.
    drawPicture(readDib(dib), area(r, at.place), {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy},
                at.fromBelow && Bytes(dib).i32(8) > 0, operation);
  }

  // Five words come first, then single bytes from byte 10 on, and the face name from byte 18.
  static LOGFONT font(const Record& r) {
    LOGFONT f;
    f.height = r.word(0);
    f.width = r.word(1);
    f.escapement = r.word(2);
    f.orientation = r.word(3);
    f.weight = std::clamp<int>(r.word(4), 0, 1000);
    f.italic = r.parameters.u8(10);
    f.underline = r.parameters.u8(11);
    f.strikeOut = r.parameters.u8(12);
    f.charSet = r.parameters.u8(13);
    f.pitchAndFamily = r.parameters.u8(17);
    std::string_view face = r.parameters.from(18).substr(0, 32);
    // A name that fills its 32 bytes has no zero; find then gives npos and substr keeps
    // everything.
    f.faceName = fromCodePage(face.substr(0, face.find('\0')));
    return f;
  }

  // The file doesn't state an object's number, so this rule has to match the one by which it was
  // written. With 0, 1 and 2 taken and 1 deleted, the next object becomes 1. A wrong place here
  // would make later selections pick other objects.
  void add(Object object) {  // takes the first free place
    size_t place = 0;
    while (place < objects_.size() && objects_[place]) ++place;
    if (place == objects_.size()) objects_.emplace_back();
    objects_[place] = std::move(object);
  }
  void selectObject(size_t i) {
    // A number that is out of range or was deleted leaves the present selection alone.
    if (i < objects_.size() && objects_[i]) select(*objects_[i]);
  }
  void deleteObject(size_t i) {
    // The place is emptied but not erased, as erasing would shift the numbers of the objects after
    // it.
    if (i < objects_.size()) objects_[i].reset();
  }

  void save() {
    constexpr int kDeepest = 1000;
    // A save beyond the limit is neither made nor counted, so depth_ stays equal to the saves that
    // this player has open on the context.
    if (depth_ < kDeepest) {
      dc_.SaveDC();
      ++depth_;
    }
  }
  void restore(int saved) {
    // A negative number says how many levels to go back, a positive one names a level counted from
    // 1. At depth 3, -2 undoes two levels, 3 undoes one and 1 undoes all three. A 0 gives 4, which
    // the next line refuses.
    int levels = saved < 0 ? -saved : depth_ - saved + 1;
    // Refusing more levels than are open keeps the context from going back past what the player
    // itself has saved.
    if (levels <= 0 || levels > depth_) return;
    dc_.RestoreDC(-levels);
    depth_ -= levels;
  }

  // No value means a free place. A region or palette is a value holding monostate: the place is
  // taken, though selecting it does nothing.
  std::vector<std::optional<Object>> objects_;
  Point origin_;
  int depth_ = 0;
};

// Regions and palettes do nothing here, but they take a place among the objects.
const OldPlayer::Handler OldPlayer::kHandlers[] = {
    {wmf::SetBkMode, [](OldPlayer& p, const Record& r) { p.dc_.SetBkOpaque(r.word(0) != 1); }},
    {wmf::SetRop2, [](OldPlayer& p, const Record& r) { p.dc_.SetROP2(r.word(0)); }},
    {wmf::SetPolyFillMode, [](OldPlayer& p, const Record& r) { p.dc_.SetWindingFill(r.word(0) == 2); }},
    {wmf::SetTextAlign, [](OldPlayer& p, const Record& r) { p.dc_.SetTextAlign(r.count(0)); }},
    {wmf::SetTextCharExtra, [](OldPlayer& p, const Record& r) { p.dc_.SetTextCharacterExtra(r.word(0)); }},
    {wmf::SetTextJustification, [](OldPlayer& p, const Record& r) { p.dc_.SetTextJustification(r.word(1), r.word(0)); }},
    {wmf::SetBkColor, [](OldPlayer& p, const Record& r) { p.dc_.SetBkColor(r.color(0)); }},
    {wmf::SetTextColor, [](OldPlayer& p, const Record& r) { p.dc_.SetTextColor(r.color(0)); }},
    {wmf::SetWindowOrg, [](OldPlayer& p, const Record& r) { p.dc_.SetWindowOrg(p.origin_ = r.point(0)); }},
    {wmf::OffsetWindowOrg, [](OldPlayer& p, const Record& r) { p.dc_.SetWindowOrg(p.origin_ = p.origin_ + r.point(0)); }},
    {wmf::SetWindowExt, [](OldPlayer& p, const Record& r) { p.dc_.SetWindowExt(r.size(0)); }},
    {wmf::SaveDC, [](OldPlayer& p, const Record& r) { p.save(); }},
    {wmf::RestoreDC, [](OldPlayer& p, const Record& r) { p.restore(r.word(0)); }},
    {wmf::ExcludeClipRect, [](OldPlayer& p, const Record& r) { p.dc_.ExcludeClipRect(r.rect(0)); }},
    {wmf::IntersectClipRect, [](OldPlayer& p, const Record& r) { p.dc_.IntersectClipRect(r.rect(0)); }},
    {wmf::MoveTo, [](OldPlayer& p, const Record& r) { p.dc_.MoveTo(r.point(0)); }},
    {wmf::LineTo, [](OldPlayer& p, const Record& r) { p.dc_.LineTo(r.point(0)); }},
    {wmf::Rectangle, [](OldPlayer& p, const Record& r) { p.dc_.Rectangle(r.rect(0)); }},
    {wmf::Ellipse, [](OldPlayer& p, const Record& r) { p.dc_.Ellipse(r.rect(0)); }},
    {wmf::RoundRect, [](OldPlayer& p, const Record& r) { p.dc_.RoundRect(r.rect(2), r.size(0)); }},
    {wmf::Arc, [](OldPlayer& p, const Record& r) { p.dc_.Arc(r.rect(4), r.point(2), r.point(0)); }},
    {wmf::Pie, [](OldPlayer& p, const Record& r) { p.dc_.Pie(r.rect(4), r.point(2), r.point(0)); }},
    {wmf::Chord, [](OldPlayer& p, const Record& r) { p.dc_.Chord(r.rect(4), r.point(2), r.point(0)); }},
    {wmf::SetPixel, [](OldPlayer& p, const Record& r) { p.dc_.SetPixel(r.point(2), r.color(0)); }},
    {wmf::Polygon, [](OldPlayer& p, const Record& r) { p.dc_.Polygon(points(r, 1, r.count(0))); }},
    {wmf::Polyline, [](OldPlayer& p, const Record& r) { p.dc_.Polyline(points(r, 1, r.count(0))); }},
    {wmf::PolyPolygon, [](OldPlayer& p, const Record& r) { p.polyPolygon(r); }},
    {wmf::TextOut, [](OldPlayer& p, const Record& r) { p.textOut(r); }},
    {wmf::ExtTextOut, [](OldPlayer& p, const Record& r) { p.extTextOut(r); }},
    {wmf::PatBlt, [](OldPlayer& p, const Record& r) { p.dc_.PatBlt(area(r, 2), r.parameters.u32(0)); }},
    {wmf::DibBitBlt, [](OldPlayer& p, const Record& r) { p.picture(r, {.corner = 2, .partSize = 4, .place = 4, .picture = 8}); }},
    {wmf::DibStretchBlt, [](OldPlayer& p, const Record& r) { p.picture(r, {.corner = 4, .partSize = 2, .place = 6, .picture = 10}); }},
    {wmf::StretchDib, [](OldPlayer& p, const Record& r) { p.picture(r, {.corner = 5, .partSize = 3, .place = 7, .picture = 11, .fromBelow = true}); }},
    {wmf::SetDibToDev, [](OldPlayer& p, const Record& r) { p.picture(r, {.corner = 3, .partSize = 5, .place = 5, .picture = 9, .fromBelow = true}); }},
    {wmf::SelectObject, [](OldPlayer& p, const Record& r) { p.selectObject(r.count(0)); }},
    {wmf::DeleteObject, [](OldPlayer& p, const Record& r) { p.deleteObject(r.count(0)); }},
    {wmf::CreatePen, [](OldPlayer& p, const Record& r) { p.add(penOf(r.count(0), r.word(1), r.color(3))); }},
    {wmf::CreateBrush, [](OldPlayer& p, const Record& r) { p.add(brushOf(r.count(0), r.color(1), r.count(3))); }},
    {wmf::CreateFont, [](OldPlayer& p, const Record& r) { p.add(font(r)); }},
    {wmf::DibCreatePatternBrush, [](OldPlayer& p, const Record& r) { p.add(brushOf(readDib(r.parameters.from(4)))); }},
    {wmf::CreatePatternBrush, [](OldPlayer& p, const Record& r) { p.add(Brush{BrushStyle::Null}); }},
    {wmf::CreateRegion, [](OldPlayer& p, const Record& r) { p.add({}); }},
    {wmf::CreatePalette, [](OldPlayer& p, const Record& r) { p.add({}); }},
};

}  // namespace

// Settles the drawing's window and its real size, then plays the records on a recorder of that
// size. The caller's size wins if both sides are given; otherwise it comes from the placeable
// header, or from the window at 1440 units an inch. A header of the wrong kind or length gives no
// metafile.
std::optional<Metafile> readOldMetafile(std::string_view bytes, Size size) {
  Bytes all(bytes);
  Rect window;
  if (all.u32(0) == wmf::kPlaceable) {
    window = {all.i16(6), all.i16(8), all.i16(10), all.i16(12)};
    // Zero units would make the division below fail, so the usual number stands in.
    int units = all.u16(14) ? all.u16(14) : kUsualUnits;
    if (!size.cx || !size.cy)
      size = {MulDiv(std::abs(window.width()), kHundredthsPerInch, units),
              MulDiv(std::abs(window.height()), kHundredthsPerInch, units)};
    // From here on both forms look alike: the data begins with the 18 byte header.
    bytes = all.from(wmf::kPlaceableSize);
  }
  Bytes file(bytes);
  if (file.size() < wmf::kHeaderSize || file.u16(0) < 1 || file.u16(0) > 2 || file.u16(2) != 9) return {};
  if (!window.width() || !window.height()) {  // the first window that the records set
    Point origin;
    forEachRecord(bytes, [&](const Record& r) {
      // The visitor cannot stop the walk, so once a window is found it ignores the rest. An origin
      // counts only if it comes before that extent; one that comes later belongs to another
      // window.
      if (window.width()) return;
      if (r.function == wmf::SetWindowOrg) origin = r.point(0);
      if (r.function == wmf::SetWindowExt)
        window = {origin.x, origin.y, origin.x + r.size(0).cx, origin.y + r.size(0).cy};
    });
    // Without a usable window the drawing is taken to be one inch square.
    if (!window.width() || !window.height()) window = {0, 0, kUsualUnits, kUsualUnits};
  }
  // A window 720 units wide is half an inch, so 1270 hundredths of a millimetre. abs is needed
  // since a mirrored window has a negative extent.
  if (!size.cx || !size.cy)
    size = {MulDiv(std::abs(window.width()), kHundredthsPerInch, kUsualUnits),
            MulDiv(std::abs(window.height()), kHundredthsPerInch, kUsualUnits)};
  constexpr int32_t kLargest = 1000000;  // ten metres
  // Both sides end up at 1 or more, so the recorder doesn't get an empty frame.
  size = {std::clamp(std::abs(size.cx), 1, kLargest), std::clamp(std::abs(size.cy), 1, kLargest)};

  MetafileRecorder recorder(size, {}, kResolution);
  CDC& dc = recorder.dc();
  // In fixed mapping modes the extents have no effect, so the mode is set before them.
  dc.SetMapMode(MM_ANISOTROPIC);
  dc.SetWindowOrg(window.topLeft());
  dc.SetWindowExt(window.size());
  // The window is stretched over the whole recording, whatever units the file uses.
  dc.SetViewportExt({dc.GetDeviceCaps(HORZRES), dc.GetDeviceCaps(VERTRES)});
  OldPlayer player(dc);
  // A second walk from the first record: the search for a window above has only looked and played
  // nothing.
  forEachRecord(bytes, [&](const Record& r) { player.play(r); });
  return recorder.finish();
}

}  // namespace vr
