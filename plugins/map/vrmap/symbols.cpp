#include "plugins/map/vrmap/symbols.h"

#include <cmath>

namespace vr::maps {
namespace {

constexpr double kPi = 3.14159265358979323846;
constexpr int kFirstCharacter = 35;  // a new style's

// Corners lie on a circle of radius 1, or in turn on one of the inner radius.
struct SymbolShape {
  int corners;       // 0: a circle
  double inner = 1;  // below 1: a star
  double turn = 0;   // where the first corner lies: from the top, in parts of a circle
};
constexpr SymbolShape kShapes[] = {
    {0},              // circle
    {4, 1, 1.0 / 8},  // square
    {4},              // diamond
    {3},              // triangle
    {3, 1, 1.0 / 2},  // triangle on its top
    {10, 0.45},       // star
    {6},              // hexagon
    {8, 0.35},        // star with four points
};

Path outlineOf(const Style& style, PointF middle, double radius) {
  const int number = style.symbolCharacter - kFirstCharacter, count = int(std::size(kShapes));
  const SymbolShape& shape = kShapes[(number % count + count) % count];
  Path path;
  if (!shape.corners) {
    path.addEllipse({middle.x - radius, middle.y - radius, middle.x + radius, middle.y + radius});
    return path;
  }
  for (int i = 0; i < shape.corners; ++i) {
    const double angle = 2 * kPi * (double(i) / shape.corners + shape.turn - style.symbolRotation / 360.0);
    const double length = i % 2 ? radius * shape.inner : radius;
    const PointF corner{middle.x + std::sin(angle) * length, middle.y - std::cos(angle) * length};
    i ? path.lineTo(corner) : path.moveTo(corner);
  }
  path.close();
  return path;
}

}  // namespace

void drawSymbol(Canvas& canvas, const Style& style, PointF middle, double size) {
  const double radius = size / 2;
  if (style.hasSymbolBackground) {
    Path box;
    box.addRect({middle.x - radius, middle.y - radius, middle.x + radius, middle.y + radius});
    canvas.draw(box, style.symbolBackColour);
  }
  if (style.hasSymbolShadow) {
    const double offset = std::max(1.0, size / 12);
    canvas.draw(outlineOf(style, middle + PointF{offset, offset}, radius), rgb(0x90, 0x90, 0x90));
  }
  const double rim = style.hasSymbolHalo ? 2.5 : 0.75;
  canvas.draw(outlineOf(style, middle, radius), style.symbolColour, {style.symbolBackColour, rim});
}

}  // namespace vr::maps
