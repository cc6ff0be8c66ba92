// How the control draws its layers, the theme over them and the title.
#include <cmath>

#include "plugins/map/vrmap/control.h"

namespace vr::maps {
namespace {

// Dark enough to show regions that are as light as the sea, and small islands.
constexpr Line kBorder{rgb(0x90, 0x90, 0x90), 0.4};

// The outlines in pixels. Points that lie too close to see are one, the same on both sides of a border.
Path visibleOutlines(const Shape& shape, const View& view, double detail) {
  Path path;
  path.points.reserve(shape.points.size());
  path.verbs.reserve(shape.points.size() + shape.ends.size());
  shape.eachOutline([&](const PointF* points, size_t count) {
    const size_t begin = path.points.size(), verbs = path.verbs.size();
    PointF last{1e300, 1e300};
    for (size_t i = 0; i < count; ++i) {
      const PointF p = view.toPixels(points[i]);
      const PointF seen{std::round(p.x / detail) * detail, std::round(p.y / detail) * detail};
      if (seen == last) continue;
      path.points.size() == begin ? path.moveTo(seen) : path.lineTo(seen);
      last = seen;
    }
    if (path.points.size() - begin > 2) return path.close();
    path.points.resize(begin);
    path.verbs.resize(verbs);
  });
  return path;
}

bool isInWindow(const RectF& metres, const View& view) {
  const PointF a = view.toPixels({metres.left, metres.bottom}), b = view.toPixels({metres.right, metres.top});
  return b.x >= 0 && a.x <= view.window.cx && b.y >= 0 && a.y <= view.window.cy;
}

void drawPoints(Canvas& canvas, const Shape& shape, const View& view, Color colour) {
  constexpr double kRadius = 2;
  Path dots;
  for (PointF point : shape.points) {
    const PointF p = view.toPixels(point);
    dots.addEllipse({p.x - kRadius, p.y - kRadius, p.x + kRadius, p.y + kRadius});
  }
  canvas.draw(dots, colour);
}

// A region that is too small to see gets a mark, if it has data.
Path markOf(const Shape& shape, const View& view) {
  constexpr double kSmallest = 5;
  Path mark;
  if (std::max(shape.bounds.width(), shape.bounds.height()) * view.pixelsAMetre() >= kSmallest) return mark;
  const PointF p = view.toPixels(
      {(shape.bounds.left + shape.bounds.right) / 2, (shape.bounds.top + shape.bounds.bottom) / 2});
  mark.addEllipse({p.x - kSmallest / 2, p.y - kSmallest / 2, p.x + kSmallest / 2, p.y + kSmallest / 2});
  return mark;
}

void drawLayer(Canvas& canvas, const Layer& layer, const Look* look, const View& view) {
  const Color plain = layer.hasOwnStyle ? layer.style.regionColour : kLandColour;
  const bool isPlainTaken = look && look->uses(plain);
  const std::vector<Feature>& features = layer.geography->features;
  for (size_t i = 0; i < features.size(); ++i) {
    const Shape& shape = features[i].shape;
    if (!isInWindow(shape.bounds, view)) continue;
    if (!shape.isArea()) {
      drawPoints(canvas, shape, view, layer.style.symbolColour);
      continue;
    }
    const std::optional<Color> themed = look ? look->colourOf(i) : std::nullopt;
    const Path mark = themed ? markOf(shape, view) : Path();
    const Path region = mark.empty() ? visibleOutlines(shape, view, canvas.detail()) : mark;
    // A region without a value is hatched where its plain colour would look like a range.
    if (themed || !isPlainTaken)
      canvas.draw(region, themed.value_or(plain), kBorder);
    else
      canvas.hatch(region, plain, kBorder);
  }
}

// Above all that is seen of the map, in the middle, and smaller if it is long. What lies on the map may reach
// into its strip.
class MapTitle {
 public:
  MapTitle(const std::string& title, const Font& wanted, const View& view)
      : font_(wanted, scaleOf(title, wanted, view)),
        text_(font_.shortened(title, roomIn(view))),
        window_(view.window),
        top_((view.window.cy - view.seen.cy) / 2.0) {}
  void clearStrip(Canvas& canvas, Color back) const {
    Path strip;
    strip.addRect({0, 0, double(window_.cx), top_ + font_.height});
    if (!text_.empty()) canvas.draw(strip, back);
  }
  void write(Canvas& canvas) const {
    if (!text_.empty()) canvas.write(text_, font_, {(window_.cx - font_.widthOf(text_)) / 2, top_});
  }

 private:
  static double roomIn(const View& view) {
    constexpr double kPart = 0.94;  // The legend stands beside it.
    return view.seen.cx * kPart;
  }
  static double scaleOf(const std::string& title, const Font& wanted, const View& view) {
    constexpr double kSmallest = 0.6, kRounding = 0.98;  // Sizes of fonts are whole numbers.
    return std::clamp(kRounding * roomIn(view) / std::max(TextFont(wanted).widthOf(title), 1.0), kSmallest,
                      1.0);
  }
  TextFont font_;
  std::string text_;
  Size window_;
  double top_;
};

}  // namespace

void Control::drawMap(Canvas& canvas) {
  const View& view = this->view();
  Path back;
  back.addRect({0, 0, double(window.cx), double(window.cy)});
  canvas.draw(back, backColour);
  const Theme* theme = this->theme();
  const std::unique_ptr<Look> look = theme ? lookOf(*theme) : nullptr;
  for (size_t i = layers.items.size(); i-- > 0;) {  // The first layer lies on top.
    const Layer& layer = *layers.items[i];
    if (layer.showsAt(view.zoom))
      drawLayer(canvas, layer, look && theme->data->layer.get() == &layer ? look.get() : nullptr, view);
  }
  const MapTitle heading(titleText, title.textStyle.textFont, view);
  heading.clearStrip(canvas, backColour);
  if (look) look->drawOver(canvas);
  heading.write(canvas);
}

}  // namespace vr::maps
