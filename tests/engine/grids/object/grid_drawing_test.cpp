// Cross-tabs in the design view, as pictures.
#include "engine/grids/object/grid_drawing.h"

#include "framework/draw/draw_context.h"
#include "framework/options/options_store.h"
#include "platform/draw/bitmap.h"
#include "support/cross_tab.h"
#include "support/olap_grid.h"
#include "support/test_report.h"

using namespace vr;

namespace {

constexpr Size kSize{700, 260};
// Pixels of the bitmap are compared whole, with the highest byte at 0xFF for opaque.
constexpr uint32_t kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;
constexpr Color kYellow = rgb(255, 255, 0);

// Of a length in twips, at 96 pixels an inch.
constexpr int32_t pixels(int32_t twips) {
  // Rounds to the nearest pixel of 1440 / 96 = 15 twips: 22 gives 29 / 15 = 1, and 23 gives 30 /
  // 15 = 2. It holds for lengths from 0 up, as the division cuts toward zero.
  return (twips + 7) / 15;
}
constexpr Rect pixels(const Rect& r) {
  return {pixels(r.left), pixels(r.top), pixels(r.right), pixels(r.bottom)};
}

// A report with one cross-tab and the picture last drawn of it. TestReport is the base because it
// must be complete before the initialiser of grid asks for details().
struct DrawnCrossTab : TestReport {
  RDCrossTabObject& grid = addCrossTab(details(),
                                       {.rows = {"Customers.Country", "Customers.Name"},
                                        .columns = {"Orders.Date", "Orders.Shipped"},
                                        .summaries = {"Orders.Amount"}},
                                       {300, 200});
  std::shared_ptr<Bitmap> picture;

  DrawnCrossTab() {
    // Indexes 0 to 2 are the grand total and both groups of an axis. With all of them yellow,
    // white within the grid means a gap.
    for (Axis axis : kAxes)
      for (size_t i = 0; i < 3; ++i) group(axis, i).colour = kYellow;
  }
  RDGridGroup& group(Axis axis, size_t i) const { return *grid.GetDefinition().GetAt(axis, i); }
  GridOptions& options() const { return grid.GetStyle().options; }

  // Hands a fresh bitmap to the given function, so nothing of an earlier picture is counted. It
  // does not lay the grid out; that has to happen before, as in draw.
  template <class F>
  void drawWith(F&& draw) {
    picture = std::make_shared<Bitmap>(kSize.cx, kSize.cy);
    CDC dc = CDC::onBitmap(picture);
    QMDrawContext context(dc);
    draw(context);
  }
  void draw(std::optional<Color> colour = {}) {
    grid.Layout();
    drawWith([&](QMDrawContext& context) { grid.DrawContent(context, {}, colour); });
  }
  // The area has to lie within the bitmap, since rows are indexed without a check. Its right and
  // bottom edges are not counted.
  int countOf(uint32_t colour, const Rect& area) const {
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y)
      for (int x = area.left; x < area.right; ++x) count += picture->row(y)[x] == colour;
    return count;
  }
  // Ink is whatever is not white, which relies on a new bitmap being white.
  int inkIn(const Rect& area) const { return area.width() * area.height() - countOf(kWhite, area); }
  int inkOutside(const Rect& area) const { return inkIn({0, 0, kSize.cx, kSize.cy}) - inkIn(area); }
};

}  // namespace

TEST_CASE("Lines and backgrounds leave no gap in a grid, and nothing lies outside") {
  const struct {
    const char* what;
    void (*change)(GridOptions&);
  } cases[] = {
      {"totals last",
       [](GridOptions&) {
       }},
      {"totals first",
       [](GridOptions& o) {
         o.totalsFirst = {true, true};
       }},
      {"only columns' totals first",
       [](GridOptions& o) {
         o.totalsFirst.columns = true;
       }},
      {"indented labels",
       [](GridOptions& o) {
         o.indentRowLabels = true;
       }},
      {"indented labels, totals first",
       [](GridOptions& o) {
         o.indentRowLabels = true;
         o.totalsFirst = {true, true};
       }},
      {"only the grand total's lines",
       [](GridOptions& o) {
         // Kinds whose band and place have no line for the grand total only are left as they are.
         // Of the others, just that special line stays drawn.
         for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
           if (const GridLineKindRow& row = kGridLineKinds[kind]; findGridLineKind(row.band, row.place, true))
             o.lines.SetDrawLine(GridLineKind(kind), row.totalOnly);
       }},
  };
  // In twips: 20 and 35 are 1.3 and 2.3 pixels and so need rounding, 60 is exactly 4, and 0 is the
  // thinnest line.
  for (int32_t width : {0, 20, 35, 60})
    for (auto& c : cases) {
      CAPTURE(width);
      CAPTURE(c.what);
      DrawnCrossTab report;
      c.change(report.options());
      for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
        report.options().lines.SetLineWidth(GridLineKind(kind), width);
      report.draw();
      const Rect all = pixels(report.grid.GetContentRect());
      // The point where the cells begin. The two checks for white cover everything below it and
      // everything to its right, which leaves out the corner between the row and column labels.
      const Point cells{all.left + pixels(report.grid.GetOrigin().x),
                        all.top + pixels(report.grid.GetOrigin().y)};
      // A border may begin a pixel further inside.
      CHECK(report.countOf(kWhite, {all.left + 1, cells.y, all.right, all.bottom}) == 0);
      CHECK(report.countOf(kWhite, {cells.x, all.top + 1, all.right, cells.y}) == 0);
      // One more pixel is allowed at the right and bottom, because a line of width 0 on the edge
      // covers the pixel that starts there.
      CHECK(report.inkOutside({all.left, all.top, all.right + 1, all.bottom + 1}) == 0);
    }
}

TEST_CASE("A line parts each total of a cube's rows from the name beside it") {
  const Star star;
  for (const bool totalsFirst : {false, true}) {
    CAPTURE(totalsFirst);
    TestReport report;
    RDOlapGridObject& grid =
        addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 3}}, .columns = {{"Date", 2, 2}}});
    grid.GetStyle().options.totalsFirst.rows = totalsFirst;
    grid.Layout();
    std::vector<GridLine> lines;
    // The lines are listed and not drawn, so they can be compared exactly, without any rounding to
    // pixels.
    listGroupLines(grid, lines);
    for (size_t row = 0; row < 2; ++row) {
      CAPTURE(row);
      const Rect total = grid.GetDefinition().GetAt(Axis::Rows, row)->GetTotalRect();
      // One vertical line has to end just where the total begins and run along its full height,
      // whether totals come first or last.
      CHECK(std::ranges::any_of(lines, [&](const GridLine& line) {
        return line.kind == GridLineKind::RowLabelsVertical && line.rect.right == total.left &&
               line.rect.top <= total.top && line.rect.bottom >= total.bottom;
      }));
    }
  }
}

TEST_CASE("A line that alone is wide does not reach beyond the grid") {
  for (size_t kind = 0; kind < kGridLineKindCount; ++kind) {
    CAPTURE(kind);
    DrawnCrossTab report;
    // 60 twips are 4 pixels. Partners of the kind widen with it while the other lines keep their
    // width, so wide and thin lines meet at the grid's edges.
    report.options().lines.SetLineWidth(GridLineKind(kind), 60);
    report.draw();
    const Rect all = pixels(report.grid.GetContentRect());
    CHECK(report.inkOutside({all.left, all.top, all.right + 1, all.bottom + 1}) == 0);
  }
}

TEST_CASE("The design view mutes lines that the grid does not show") {
  const struct {
    const char* what;
    bool shown, drawn, replaced;
    bool muted;
  } cases[] = {
      {"shown", true, true, false, false},
      {"not drawn", true, false, false, true},
      {"not shown", false, true, false, true},
      {"in another colour", true, true, true, true},
  };
  const Color colour = GetNewReportOptions().SuppressedFieldTextColour;
  // The pixel value is put together from the colour's parts, with red in bits 16 to 23, to match
  // what the bitmap holds.
  const uint32_t muted = 0xFF000000 | redOf(colour) << 16 | greenOf(colour) << 8 | blueOf(colour);
  for (auto& c : cases) {
    CAPTURE(c.what);
    DrawnCrossTab report;
    report.options().showGridLines = c.shown;
    report.options().lines.SetDrawLine(GridLineKind::CellsVertical, c.drawn);
    report.draw(c.replaced ? std::optional(kYellow) : std::nullopt);
    // A strip across the lines between columns, where no text stands.
    Rect strip = pixels(report.group(Axis::Rows, 0).GetRect());
    // Two pixels high and two in from the corner of the grand total's row, so that its top and
    // left borders are not counted.
    strip = {strip.left + 2, strip.top + 2, strip.right, strip.top + 4};
    // Each case must show one of the two colours and none of the other. When a replacement colour
    // is given, the lines turn to the muted colour as well.
    CHECK((report.countOf(kBlack, strip) > 0) != c.muted);
    CHECK((report.countOf(muted, strip) > 0) == c.muted);
  }
}

TEST_CASE("Suppressed totals are hatched, and colours go when texts are replaced") {
  DrawnCrossTab report;
  report.grid.GetStyle().SetHidesGrandTotal(Axis::Rows, true);
  const uint32_t yellow = 0xFFFFFF00;
  report.draw();
  const Rect total = pixels(report.group(Axis::Rows, 0).GetRect());
  const Rect other = pixels(report.group(Axis::Rows, 1).GetRect());
  CHECK(report.countOf(yellow, other) > 1000);
  // This draws backgrounds alone, so ink in the total's row can come only from its hatching. The
  // replacement is itself yellow, and a count of 0 shows that it does not fill the groups either.
  report.drawWith([&](QMDrawContext& context) { drawGridBackgrounds(context, report.grid, {}, kYellow); });
  CHECK(report.countOf(yellow, other) == 0);
  CHECK(report.inkIn(other) == 0);
  CHECK(report.inkIn(total) > 0);
}

TEST_CASE("A marker runs along the edge of a label") {
  DrawnCrossTab report;
  report.grid.Layout();
  const Rect label = pixels(report.group(Axis::Rows, 1).GetLabelRect());
  for (bool farSide : {false, true}) {
    report.drawWith([&](QMDrawContext& context) {
      drawLabelEdgeMarker(context, report.group(Axis::Rows, 0), {}, farSide);  // It has no label.
      drawLabelEdgeMarker(context, report.group(Axis::Rows, 1), {}, farSide);
    });
    // label.right is the first pixel past the label, so the marker on the far side stands just
    // beyond it.
    const int32_t x = farSide ? label.right : label.left;
    const Rect line{x, label.top, x + 1, label.bottom};
    CHECK(report.countOf(kBlack, line) >= label.height() - 1);
    // This also proves that the group without a label drew nothing.
    CHECK(report.inkOutside(line) == 0);
  }
}
