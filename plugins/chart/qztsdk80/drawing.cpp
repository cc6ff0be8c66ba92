#include "plugins/chart/qztsdk80/drawing.h"

#include <cmath>

#include "plugins/chart/qztsdk80/texts.h"

namespace vr::chartEngine {
namespace {

// Contexts take whole numbers for pens, fonts and places of texts. So they get hundredths of a point.
constexpr double kUnits = 100;

int32_t units(double points) {
  return int32_t(std::lround(points * kUnits));
}

Path scaled(const Path& path) {
  Path result = path;
  for (PointF& p : result.points) p = p * kUnits;
  return result;
}

// Draws the shapes in hundredths of a point, which drawLayout brings to the context's units.
class Player {
 public:
  Player(const Layout& layout, CDC& dc) : layout_(layout), dc_(dc) {
    dc_.SetTextAlign(TA_BASELINE);
    dc_.SetBkColor(rgb(255, 255, 255));  // between the lines of a hatch
  }
  void draw(const Shape& shape) {
    if (!shape.isDrawn) return;
    clip(shape.isClipped);
    if (shape.text) drawText(*shape.text);
    if (!shape.path.empty()) drawPath(shape);
  }

 private:
  // The clip stays until a shape needs another one, because clipped shapes mostly follow each other.
  void clip(bool isClipped) {
    if (isClipped == isClipped_) return;
    isClipped_ = isClipped;
    if (!isClipped) {
      dc_.RestoreDC();
      return;
    }
    dc_.SaveDC();
    const RectF& f = layout_.frame;
    dc_.IntersectClipRect({units(f.left), units(f.top), units(f.right), units(f.bottom)});
  }
  void drawPath(const Shape& shape) {
    if (shape.area) {
      Brush brush;
      brush.color = shape.area->colour;
      if (shape.area->hatch >= 0) {
        brush.style = BrushStyle::Hatched;
        brush.hatch = uint8_t(shape.area->hatch);
      }
      dc_.SelectBrush(brush);
      dc_.SetBkOpaque(true);
    }
    if (shape.line) {
      Pen pen{shape.line->dash, units(shape.line->width), shape.line->colour};
      if (shape.area) pen.join = PenJoin::Miter;
      dc_.SelectPen(pen);
    }
    dc_.DrawPath(scaled(shape.path), shape.area.has_value(), shape.line.has_value());
  }
  void drawText(const Text& text) {
    LOGFONT font = logicalFont(text.font, kUnits);
    font.escapement = font.orientation = int32_t(std::lround(text.angle * 10));
    dc_.SelectFont(font);
    dc_.SetTextColor(text.font.colour);
    dc_.SetBkOpaque(false);
    dc_.TextOut({units(text.at.x), units(text.at.y)}, text.text);
  }

  const Layout& layout_;
  CDC& dc_;
  bool isClipped_ = false;
};

}  // namespace

void drawLayout(const Layout& layout, CDC& dc, const Rect& to) {
  if (!(layout.width > 0 && layout.height > 0) || to.empty()) return;
  const int saved = dc.SaveDC();
  const Transform before = dc.SetWorldTransform({});
  const Transform place{to.width() / layout.width / kUnits,
                        0,
                        0,
                        to.height() / layout.height / kUnits,
                        double(to.left),
                        double(to.top)};
  dc.SetWorldTransform(place.then(before));
  Player player(layout, dc);
  for (const Shape& shape : layout.shapes) player.draw(shape);
  dc.RestoreDC(saved);
}

}  // namespace vr::chartEngine
