/*
 * Chooses the colours, hatches, dashes and markers of series by their index, and derives from an
 * area the colours of its edge, its shaded sides and a text on it. standardLook is the starting
 * point, and the other functions work on whatever area they are given. They keep no state, so the
 * same index gives the same look each time.
 */
#include "plugins/chart/qztsdk80/looks.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace vr::chartEngine {
namespace {

constexpr Color kColours[] = {
    rgb(0x3B, 0x76, 0xB0), rgb(0xE0, 0x8A, 0x3C), rgb(0x5F, 0xA3, 0x5A), rgb(0xC6, 0x55, 0x51),
    rgb(0x8A, 0x6F, 0xB0), rgb(0x4F, 0xA8, 0xA6), rgb(0xD4, 0xA9, 0x2F), rgb(0x8C, 0x6A, 0x56),
    rgb(0xD6, 0x87, 0xA8), rgb(0x6E, 0x7B, 0x87), rgb(0x9D, 0xBF, 0x5A), rgb(0x7F, 0xB2, 0xDC),
};
constexpr int kColourCount = std::size(kColours);

constexpr Color grey(uint8_t light) {
  return rgb(light, light, light);
}
// What series look like in black and white: a grey, or the number of a hatch. Neighbours are as unlike as
// they can be.
constexpr Area kHatches[] = {
    {grey(90)},  {kPaper},     {grey(0), 3}, {grey(190)},  {grey(0), 5}, {grey(0)},
    {grey(225)}, {grey(0), 2}, {grey(130)},  {grey(0), 4}, {grey(0), 0}, {grey(0), 1},
};
constexpr PenStyle kDashes[] = {PenStyle::Solid, PenStyle::Dash, PenStyle::Dot, PenStyle::DashDot,
                                PenStyle::DashDotDot};
constexpr ChartMarker kMarkers[] = {kSquareMarker, kCircleMarker, kDiamondMarker, kTriangleMarker};
constexpr double kLineWidth = 1.5;

}  // namespace

// A part outside 0 to 1 is clamped, so a channel can't leave its byte. From 200 towards 0 with a
// part of .25 gives 150.
Color mixed(Color a, Color b, double part) {
  auto channel = [&](uint8_t x, uint8_t y) {
    return uint8_t(std::lround(x + (y - x) * std::clamp(part, 0., 1.)));
  };
  return rgb(channel(redOf(a), redOf(b)), channel(greenOf(a), greenOf(b)), channel(blueOf(a), blueOf(b)));
}

// Hatches, dashes and markers repeat at different lengths, 12, 5 and 4, so a whole black and white
// look returns only after 60. A negative index counts as 0.
Look standardLook(int index, bool isBlackAndWhite) {
  const size_t i = size_t(std::max(index, 0));
  if (isBlackAndWhite)
    return {kHatches[i % std::size(kHatches)],
            {grey(0), kLineWidth, kDashes[i % std::size(kDashes)]},
            kMarkers[i % std::size(kMarkers)]};
  // After the last colour come lighter ones, then darker ones.
  Color colour = kColours[i % kColourCount];
  // Index 14 is colour 2 in round 1, so lighter; index 25 is colour 1 in round 2, so darker; index
  // 36 looks like index 0 again.
  if (const size_t round = i / kColourCount % 3) colour = mixed(colour, round == 1 ? kPaper : grey(0), .35);
  return {{colour}, {colour, kLineWidth}, kSquareMarker};
}

// Grey and hatched areas get a black edge, others their own colour darkened by a quarter.
Color edgeOf(const Area& area) {
  const bool isGrey =
      redOf(area.colour) == greenOf(area.colour) && greenOf(area.colour) == blueOf(area.colour);
  return area.hatch >= 0 || isGrey ? grey(0) : mixed(area.colour, grey(0), .25);
}

// A hatched area stays as it is. In a plain one, a channel of 200 at a light of .7 becomes 140.
Area shaded(const Area& area, double light) {
  return area.hatch >= 0 ? area : Area{mixed(grey(0), area.colour, light)};
}

// The weights add up to 1, so light runs from 0 to 255. The first colour of kColours has about 107
// and gets white text, the seventh about 168 and gets dark text.
Color readableOn(const Area& area) {
  const double light = .3 * redOf(area.colour) + .59 * greenOf(area.colour) + .11 * blueOf(area.colour);
  return area.hatch < 0 && light < 140 ? kPaper : kInk;
}

// No marker gives an empty path, and an unknown value a square. A diamond of size 10 reaches 6
// from the centre, so a shape can be larger than its size.
Path markerPath(ChartMarker marker, PointF c, double size) {
  Path path;
  const double r = size / 2;
  auto polygon = [&](std::initializer_list<PointF> corners) {
    for (const PointF& p : corners) path.empty() ? path.moveTo(c + p * r) : path.lineTo(c + p * r);
    path.close();
  };
  // The factors make shapes of one size look equally large.
  switch (marker) {
    case kNoMarker: break;
    case kCircleMarker: path.addEllipse({c.x - r, c.y - r, c.x + r, c.y + r}); break;
    case kDiamondMarker: polygon({{0, -1.2}, {1.2, 0}, {0, 1.2}, {-1.2, 0}}); break;
    case kTriangleMarker: polygon({{0, -1.1}, {1.1, .8}, {-1.1, .8}}); break;
    default: polygon({{-.9, -.9}, {.9, -.9}, {.9, .9}, {-.9, .9}});
  }
  return path;
}

}  // namespace vr::chartEngine
