/*
 * Maps a window measured in pixels onto a box on a client's device context, and draws paths and
 * texts there. The constructor checks the box, saves the context and sets up the scale; drawing
 * then converts pixels to units, 15 to a pixel, and leaves the rest to the context's mapping. The
 * destructor restores the context. TextFont measures in the same units, so that layout agrees with
 * what is drawn.
 */
#include "plugins/map/vrmap/canvas.h"

#include <cmath>

#include "platform/base/units.h"
#include "platform/draw/scripts.h"

namespace vr::maps {
namespace {

constexpr int kUnits = 15;  // a pixel: texts are measured at 1440 units an inch

Path inUnits(const Path& pixels) {
  Path units = pixels;
  for (PointF& p : units.points) p = p * kUnits;
  return units;
}

}  // namespace

// At scale 1, a font of 12 points counts 120000 and gets the height 12 * 96 / 72 * 15 = 240 units.
// It is stored as -240, because Windows takes a negative height as that of the characters, without
// the space above them.
TextFont::TextFont(const Font& source, double scale) {
  const FONTDESC described = source.describe();
  font.faceName = described.name;
  // The client's font counts ten-thousandths of a point.
  font.height = -int32_t(std::lround(double(described.size.value) / 10000 * kPixelsAPoint * kUnits * scale));
  font.weight = described.weight;
  font.italic = described.italic;
  font.underline = described.underline;
  font.strikeOut = described.strikethrough;
  font.charSet = uint8_t(described.charset);
  CDC measuring = CDC::forMeasuring();
  measuring.SelectFont(font);
  height = double(measuring.GetTextMetrics().height) / kUnits;
}

double TextFont::widthOf(std::string_view text) const {
  CDC measuring = CDC::forMeasuring();
  measuring.SelectFont(font);
  return double(measuring.GetTextExtent(text).cx) / kUnits;
}

std::string TextFont::shortened(std::string_view text, double width) const {
  if (widthOf(text) <= width) return std::string(text);
  const std::string ellipsis = "…";
  // The ellipsis is added even if it alone is wider than `width`.
  const double room = width - widthOf(ellipsis);
  const size_t fits = fittingBeginning(text, [&](std::string_view part) { return widthOf(part) <= room; });
  return std::string(text.substr(0, fits)) + ellipsis;
}

static CDC& contextOf(const Arguments& given) {
  CDC* dc = CDC::from(HDC(given.get<int32_t>(0)));
  if (!dc) refuse(E_INVALIDARG);
  return *dc;
}

static Rect boxOf(const Arguments& given) {
  const Point corner{given.get<int32_t>(1), given.get<int32_t>(2)};
  const Size size{given.get<int32_t>(3), given.get<int32_t>(4)};
  // With both limits, a right or bottom edge stays below 20,000,000 and cannot overflow.
  constexpr int32_t kMost = 10'000'000;  // a hundred metres
  const auto isPlace = [](int32_t v) {
    return v > -kMost && v < kMost;
  };
  if (!isPlace(corner.x) || !isPlace(corner.y) || size.cx < 1 || size.cx > kMost || size.cy < 1 ||
      size.cy > kMost)
    refuse(E_INVALIDARG);
  return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
}

Canvas::Canvas(const Arguments& given, Size window) : Canvas(contextOf(given), boxOf(given), window) {}

Canvas::Canvas(CDC& dc, const Rect& box, Size window) : dc_(dc) {
  // The engine prints a map twice as large as it shows the picture, so these are 300 in an inch that is seen.
  constexpr double kDetailsAnInch = 150;
  // Hundredths of a millimetre for a pixel. A window of 400 x 300 in a box of 10000 x 6000 gives
  // 25 and 20; the smaller one fits both ways, so the map takes 8000 x 6000 from the box's top
  // left corner.
  const double scale = std::min(double(box.width()) / window.cx, double(box.height()) / window.cy);
  const double unitsX = dc.GetDeviceCaps(LOGPIXELSX) / double(kHundredthsPerInch);
  const double unitsY = dc.GetDeviceCaps(LOGPIXELSY) / double(kHundredthsPerInch);
  const auto round = [](double v) {
    return int32_t(std::lround(v));
  };
  dc.SaveDC();
  // Must come before the extents, which Windows ignores in the fixed mapping modes.
  dc.SetMapMode(MM_ANISOTROPIC);
  dc.SetWindowOrg({0, 0});
  dc.SetWindowExt({window.cx * kUnits, window.cy * kUnits});
  dc.SetViewportOrg({round(box.left * unitsX), round(box.top * unitsY)});
  dc.SetViewportExt({round(window.cx * scale * unitsX), round(window.cy * scale * unitsY)});
  dc.SetBkOpaque(false);
  dc.SetWindingFill(true);
  dc.SetTextAlign(TA_LEFT | TA_TOP);
  // With the scale 20 from above, 2540 / 150 / 20 is about 0.85 pixels.
  detail_ = kHundredthsPerInch / kDetailsAnInch / scale;
}

Canvas::~Canvas() {
  dc_.RestoreDC();
}

void Canvas::draw(const Path& path, const Brush& brush, const Line& line) {
  const bool hasLine = line.width > 0;
  // At least one unit: 0.01 pixels would round to 0, which Windows draws one device pixel wide at
  // any scale.
  dc_.SelectPen({hasLine ? PenStyle::Solid : PenStyle::Null,
                 std::max(1, int32_t(std::lround(line.width * kUnits))), line.colour});
  dc_.SelectBrush(brush);
  dc_.DrawPath(inUnits(path), brush.style != BrushStyle::Null, hasLine);
}

void Canvas::draw(const Path& path, std::optional<Color> area, const Line& line) {
  draw(path, Brush{area ? BrushStyle::Solid : BrushStyle::Null, area.value_or(Color{})}, line);
}

void Canvas::hatch(const Path& path, Color colour, const Line& line) {
  constexpr uint8_t kRising = 3;  // the lines of the hatching
  draw(path, Brush{BrushStyle::Hatched, colour, kRising}, line);
}

void Canvas::write(std::string_view text, const TextFont& font, PointF topLeft, Color colour) {
  dc_.SelectFont(font.font);
  dc_.SetTextColor(colour);
  dc_.TextOut({int32_t(std::lround(topLeft.x * kUnits)), int32_t(std::lround(topLeft.y * kUnits))}, text);
}

}  // namespace vr::maps
