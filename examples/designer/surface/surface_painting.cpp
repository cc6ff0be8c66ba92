// What a surface shows: bands, the grid, the objects, the selection, the gesture, and then the headings over
// all.
#include "designer/surface/surface.h"
#include "designer/surface/user_unit.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"

using namespace vr;
using client::Section;

namespace {

constexpr Color kWhite = rgb(255, 255, 255), kPaperEdge = rgb(160, 160, 160), kMarks = rgb(96, 96, 96),
                kGridDots = rgb(176, 176, 176), kHatch = rgb(200, 200, 200);
constexpr uint8_t kRising = 3;       // the hatch of suppressed sections
constexpr int kLeastGridPixels = 6;  // Dots that are closer show every second one.
constexpr int kTextIndent = 4, kSmallLetters = 11;

// Draws in a part of the window alone, and leaves the context as it was.
class ClippedTo {
 public:
  ClippedTo(CDC& dc, const Rect& area) : dc_(dc), saved_(dc.SaveDC()) { dc.IntersectClipRect(area); }
  ~ClippedTo() { dc_.RestoreDC(saved_); }

 private:
  CDC& dc_;
  const int saved_;
};

void drawBand(CDC& dc, const Band& band, const Rect& paper) {
  dc.FillSolidRect(paper, band.ground);
  if (band.isHidden) {
    dc.SetBkOpaque(false);
    dc.FillRect(paper, {.style = BrushStyle::Hatched, .color = kHatch, .hatch = kRising});
  }
  dc.FillSolidRect({paper.left, paper.bottom - 1, paper.right, paper.bottom}, kPaperEdge);
}

void drawGrid(CDC& dc, const Scale& scale, int32_t grid, const Rect& paper) {
  while (scale.toPixels(grid) < kLeastGridPixels) grid *= 2;
  const Rect area = paper.intersected(dc.GetClipBox());
  const auto dot = [&](int32_t number) {
    return scale.toPixels(number * grid);
  };
  // The number of the first dot to draw. Dot 0, on the section's edge, is never drawn.
  const auto first = [&](int32_t pixels) {
    return std::max(scale.toTwips(pixels) / grid, 1);
  };
  for (int32_t y = first(area.top - paper.top); paper.top + dot(y) < area.bottom; ++y)
    for (int32_t x = first(area.left - paper.left); paper.left + dot(x) < area.right; ++x) {
      const Point at{paper.left + dot(x), paper.top + dot(y)};
      dc.FillSolidRect({at.x, at.y, at.x + 1, at.y + 1}, kGridDots);
    }
}

// Draws a ruler along the longer side of a strip. `start` is the pixel of its zero. The marks of whole units
// have their number.
void drawRuler(CDC& dc, const Scale& scale, const Rect& strip, int start, int32_t length, bool across) {
  const UserUnit ruler = UserUnit::now();
  dc.FillSolidRect(strip, kWhite);
  const int depth = across ? strip.height() : strip.width();
  for (int i = 1; i * ruler.twips / ruler.marks <= length; ++i) {
    const bool isWhole = i % ruler.marks == 0;
    const int at = start + scale.toPixels(i * ruler.twips / ruler.marks),
              mark = isWhole ? depth / 2 : depth / 4;
    const Rect line = across ? Rect{at, strip.bottom - mark, at + 1, strip.bottom}
                             : Rect{strip.right - mark, at, strip.right, at + 1};
    if (!dc.RectVisible(line.inflated(depth, depth))) continue;
    dc.FillSolidRect(line, kMarks);
    if (isWhole)
      dc.TextOut(across ? Point{at + 2, strip.top} : Point{strip.left + 1, at + 1},
                 std::to_string(i / ruler.marks));
  }
}

}  // namespace

// The origin of the context moves an object to its place. A text that is being edited ignores this origin, so
// it gets the same way as an offset in twips.
void Surface::drawObject(CDC& dc, const PlacedObject& placed) {
  const int32_t top = bands().all()[placed.band].top;
  const bool isEdited = text && text->drawnBy() == placed.object;
  const Point offset = isEdited ? scale_.toTwips(origin()) : Point{};
  dc.SetViewportOrg(isEdited ? Point{} : origin());
  placed.design.drawObject(int32_t(dc.handle()), scale_.numerator, scale_.denominator, offset.x,
                           offset.y + top);
  dc.SetViewportOrg({});
}

void Surface::drawHeadings(CDC& dc) {
  const Rect inside = GetClientRect();
  const Size heading = scroller_.heading;
  const int ruler = bands().options().showsRuler ? heading.cy : 0;
  dc.SelectFont({.height = -kSmallLetters, .faceName = GetFont().faceName});
  dc.SetBkOpaque(false);
  dc.SetTextColor(GetSysColor(COLOR_BTNTEXT));
  dc.FillSolidRect({0, 0, heading.cx, inside.bottom}, GetSysColor(COLOR_BTNFACE));
  const int lineHeight = dc.GetTextExtent("Details").cy;
  const Section marked = section();
  for (const Band& band : bands().all()) {
    const Rect paper = pixelsOf({0, band.top, 0, band.bottom()});
    const Rect description{0, paper.top, heading.cx - ruler, paper.bottom};
    if (!dc.RectVisible({0, paper.top, heading.cx, paper.bottom})) continue;
    const ClippedTo part(dc, {0, paper.top, heading.cx, paper.bottom});
    if (band.section == marked) dc.FillSolidRect(description, GetSysColor(COLOR_BTNHIGHLIGHT));
    Rect text = description.inflated(-kTextIndent, -1);
    uint32_t layout = DT_NOPREFIX | DT_WORDBREAK;
    if (text.height() < 2 * lineHeight) layout = DT_NOPREFIX | DT_SINGLELINE | DT_END_ELLIPSIS;
    if (text.height() < lineHeight) layout |= DT_BOTTOM;  // It lacks the room above the letters.
    dc.DrawText(band.shortDescription, text, layout);
    if (ruler)
      drawRuler(dc, scale_, {description.right, paper.top, heading.cx, paper.bottom}, paper.top, band.height,
                false);
    dc.FillSolidRect({0, paper.bottom - 1, heading.cx, paper.bottom}, kPaperEdge);
    dc.FillSolidRect({heading.cx - 1, paper.top, heading.cx, paper.bottom}, kPaperEdge);
  }
  if (!ruler) return;
  drawRuler(dc, scale_, {heading.cx, 0, inside.right, ruler}, origin().x, bands().size().cx, true);
  dc.FillSolidRect({heading.cx, ruler - 1, inside.right, ruler}, kPaperEdge);
  dc.FillSolidRect({0, 0, heading.cx, ruler}, GetSysColor(COLOR_BTNFACE));
}

void Surface::drawContent(CDC& dc) {
  const Rect inside = GetClientRect();
  const int32_t width = bands().size().cx;
  dc.FillSolidRect(inside, GetSysColor(COLOR_APPWORKSPACE));
  dc.SetBrushOrg(origin());  // Hatches scroll with the rest.
  for (const Band& band : bands().all()) {
    const Rect paper = pixelsOf({0, band.top, width, band.bottom()});
    if (!dc.RectVisible(paper)) continue;
    const ClippedTo part(dc, paper);
    drawBand(dc, band, paper);
    if (bands().options().showsGrid) drawGrid(dc, scale_, bands().options().gridSize, paper);
  }

  std::vector<Rect> areas;
  for (const Rect& pixels : dc.GetClipRects())
    areas.push_back(scale_.toTwips(pixels.moved(Point{} - origin()).inflated(1, 1)));
  for (const PlacedObject* placed : bands().objectsIn(areas)) drawObject(dc, *placed);
  for (const client::ReportObject& object : selection.all()) {
    const CRectTracker frame = frameOf(object);
    if (dc.RectVisible(frame.GetTrueRect())) frame.Draw(dc);
  }
  if (gesture_) gesture_->draw(dc);
}

void Surface::OnPaint(CDC& dc) try {
  const int saved = dc.SaveDC();
  drawContent(dc);
  dc.RestoreDC(saved);
  drawHeadings(dc);
  scroller_.EndView();
} catch (const client::Failure&) {
  // The report is in the middle of a change, and tells when it is done.
}
