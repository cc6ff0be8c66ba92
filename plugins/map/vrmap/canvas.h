// Draws on a device context as if it were the control's window: in pixels at 96 dpi, with fractions.
#pragma once
#include "platform/draw/dc.h"
#include "plugins/map/vrmap/objects.h"

namespace vr::maps {

inline constexpr double kPixelsAnInch = 96, kPixelsAPoint = kPixelsAnInch / 72;

// A font as it is drawn, and measured without a canvas.
struct TextFont {
  explicit TextFont(const Font&, double scale = 1);
  LOGFONT font;       // in units of the canvas
  double height = 0;  // of a line
  double widthOf(std::string_view) const;
  std::string shortened(std::string_view, double width) const;  // with an ellipsis, if it is too long
};

struct Line {
  Color colour{};
  double width = 0;  // 0: none
};

class Canvas {
 public:
  // The window fits into the box, which is in hundredths of a millimetre on the context's device.
  Canvas(CDC&, const Rect& box, Size window);
  // The arguments of a client's call are the context and the box: (HDC, x, y, width, height).
  Canvas(const Arguments&, Size window);
  ~Canvas();
  Canvas(const Canvas&) = delete;

  void draw(const Path&, std::optional<Color> area, const Line& = {});
  void hatch(const Path&, Color, const Line&);
  void write(std::string_view, const TextFont&, PointF topLeft, Color = {});
  // The finest detail that shows, in pixels.
  double detail() const { return detail_; }

 private:
  void draw(const Path&, const Brush&, const Line&);
  CDC& dc_;
  double detail_;
};

}  // namespace vr::maps
