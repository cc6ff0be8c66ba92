// What a theme draws: its kind decides what becomes of the values.
#pragma once
#include "plugins/map/vrmap/canvas.h"
#include "plugins/map/vrmap/theme.h"

namespace vr::maps {

struct LegendEntry {
  Size mark;  // pixels
  std::function<void(Canvas&, PointF middleOfMark)> draw;
  std::string text;
};

class Look {
 public:
  virtual ~Look() = default;
  // Whether regions with a value can have this colour, or one much like it. Then those without one are
  // hatched.
  virtual bool uses(Color) const { return false; }
  virtual std::optional<Color> colourOf(size_t /*feature*/) const { return {}; }  // none: the layer's own
  virtual void drawOver(Canvas&) const {}                                         // what lies on the map
  virtual std::vector<LegendEntry> legend() const = 0;
};
std::unique_ptr<Look> lookOf(const Theme&);

// A legend is this wide if its texts allow, in pixels. It is printed beside the map, a third as wide as that:
// a mark has its size on the map when it is drawn at this scale.
inline constexpr int32_t kLegendWidth = 240;
double legendScale(const Theme&);

// The colour of a field, in themes with several values.
Color colourOfField(size_t field);

// A number as the regional settings write it, with all digits that it needs.
std::string numberText(double);

}  // namespace vr::maps
