// Colours, and what takes their place in black and white.
#pragma once
#include "plugins/chart/qztsdk80/shapes.h"

namespace vr::chartEngine {

// How a series or a group looks.
struct Look {
  Area area;
  Line line;  // that joins values
  ChartMarker marker = kNoMarker;
};

inline constexpr Color kInk = rgb(64, 64, 64), kPaper = rgb(255, 255, 255), kGridColour = rgb(217, 217, 217),
                       kAxisColour = rgb(140, 140, 140);

Look standardLook(int index, bool isBlackAndWhite);
Color mixed(Color, Color other, double part);  // `part` of the other one
Color edgeOf(const Area&);                     // of an area's thin edge
// The area's colours on a surface that is turned away from the light: 1 is fully lit, 0 black.
Area shaded(const Area&, double light);
Color readableOn(const Area&);  // for a text
inline constexpr double kSideLight = .7, kTopLight = .88;

Path markerPath(ChartMarker, PointF centre, double size);

}  // namespace vr::chartEngine
