// Where the parts of a cross-tab stand, and which of them a point hits.
#include <doctest/doctest.h>

#include "report/bands/placed_objects.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Each axis gets three groups from this: the grand total at index 0, the outer group at 1 and the
// inner one at 2. That makes nine cells, each with two values.
const CrossTabShape kTwoLevels{.rows = {"Customers.Country", "Customers.Name"},
                               .columns = {"Orders.Date", "Orders.Shipped"},
                               .summaries = {"Orders.Amount", "Orders.Quantity"}};

// The rectangles of all labels and totals, and of all cells.
std::vector<Rect> partsOf(const RDCrossTabObject& grid) {
  std::vector<Rect> parts;
  const RDCrossTabDefinition& definition = grid.GetDefinition();
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition.GetCount(axis); ++i) {
      const RDGridGroup& group = *definition.GetAt(axis, i);
      parts.push_back(group.GetLabelRect());
      // A total whose object has no extent is left out, so that its rectangle is not tested
      // against its neighbours.
      if (!group.GetTotal()->GetContentRect().empty()) parts.push_back(group.GetTotalRect());
    }
  for (size_t i = 0; i < definition.GetCellCount(); ++i) parts.push_back(definition.GetCellAt(i)->GetRect());
  // Parts without area cannot overlap anything, but they could fail the comparison with their
  // intersection in the check for being inside.
  std::erase_if(parts, [](const Rect& part) { return part.empty(); });
  return parts;
}

// Empty if all parts lie within the grid, and none on another.
std::string faultsOf(const RDCrossTabObject& grid) {
  std::string faults;
  const std::vector<Rect> parts = partsOf(grid);
  const auto tell = [&](const Rect& r) {
    for (int32_t side : {r.left, r.top, r.right, r.bottom}) faults += std::to_string(side) + " ";
  };
  for (size_t i = 0; i < parts.size(); ++i) {
    // A part lies inside exactly when cutting it to the grid's content leaves it unchanged.
    if (parts[i].intersected(grid.GetContentRect()) != parts[i]) {
      faults += "outside: ";
      tell(parts[i]);
    }
    for (size_t k = 0; k < i; ++k)
      if (!parts[i].intersected(parts[k]).empty()) {
        faults += "overlap: ";
        tell(parts[i]);
        tell(parts[k]);
      }
  }
  return faults;
}

}  // namespace

// Crosses five shapes with nine styles, from a grid with no fields at all up to two levels on both
// axes. Each combination gets a report of its own, so no style carries over to the next.
TEST_CASE("The parts of a cross-tab lie side by side, whatever its style") {
  struct Case {
    const char* name;
    void (*change)(RDCrossTabStyle&);
  };
  const Case cases[] = {
      {"as it is made",
       [](RDCrossTabStyle&) {
       }},
      {"totals first",
       [](RDCrossTabStyle& style) {
         style.options.totalsFirst = {true, true};
       }},
      {"only row totals first",
       [](RDCrossTabStyle& style) {
         style.options.totalsFirst.rows = true;
       }},
      {"indented",
       [](RDCrossTabStyle& style) {
         style.options.indentRowLabels = true;
       }},
      {"indented, totals first",
       [](RDCrossTabStyle& style) {
         style.options.indentRowLabels = true;
         style.options.totalsFirst = {true, true};
       }},
      {"without lines",
       [](RDCrossTabStyle& style) {
         style.options.showGridLines = false;
       }},
      {"wide lines",
       [](RDCrossTabStyle& style) {
         for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
           style.options.lines.SetLineWidth(GridLineKind(kind), 60);
       }},
      {"wide lines, totals first",
       [](RDCrossTabStyle& style) {
         style.options.totalsFirst = {true, true};
         for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
           style.options.lines.SetLineWidth(GridLineKind(kind), 60);
       }},
      {"without grand totals",
       [](RDCrossTabStyle& style) {
         style.crossTab.hideGrandTotal = {true, true};
       }},
  };
  const CrossTabShape shapes[] = {
      {},
      {.summaries = {"Orders.Amount"}},
      {.rows = {"Customers.Country"}, .summaries = {"Orders.Amount"}},
      {.columns = {"Customers.Country"}, .summaries = {"Orders.Amount"}},
      kTwoLevels,
  };
  for (const CrossTabShape& shape : shapes)
    for (const Case& c : cases) {
      CAPTURE(std::string(c.name));
      // Tells the shape in a failure message: 22 is two groups on each axis, 10 a single row group
      // and 1 a single column group.
      CAPTURE(shape.rows.size() * 10 + shape.columns.size());
      TestReport report;
      RDCrossTabObject& grid = addCrossTab(report.details(), shape, {300, 200});
      c.change(grid.GetStyle());
      // The style was changed in place through a reference, so the parts are laid out again before
      // they are measured.
      grid.Layout();
      CHECK(faultsOf(grid) == "");
      const Rect before = grid.GetContentRect();
      // Asks for a size of 1 by 1 at (700, 500). Only the position may take effect: coming from
      // (300, 200), the content moves by (400, 300) and keeps its extent.
      grid.SetRect(Rect{0, 0, 1, 1}.moved({700, 500}));
      CHECK(grid.GetContentRect() == before.moved({400, 300}));  // The content's size is its own.
      CHECK(faultsOf(grid) == "");
    }
}

// Expected rows and columns are indices into the definition, with -1 where the point belongs to
// none on that axis. The points are derived from the laid-out rectangles, so the case does not
// depend on default sizes.
TEST_CASE("A point hits what stands there") {
  TestReport report;
  RDCrossTabObject& grid = addCrossTab(report.details(), kTwoLevels, {300, 200});
  const RDCrossTabDefinition& definition = grid.GetDefinition();
  const RDGridGroup& row = *definition.GetAt(Axis::Rows, 2);
  const RDGridGroup& column = *definition.GetAt(Axis::Columns, 1);
  const RDGridCell& cell = *definition.FindCell(row, column);
  const auto centre = [](const Rect& r) {
    return Point{(r.left + r.right) / 2, (r.top + r.bottom) / 2};
  };
  // Five units in from the corner is inside the cell but beside its value objects, so the hit
  // names the cell and has no object.
  const Point inCell = cell.GetRect().topLeft() + Point{5, 5};
  struct Case {
    Point at;
    VRGridObjectCursorHitType type;
    int32_t row, column;
    const RDReportObject* object;
  };
  // The first point is one unit left of the grid, which starts at 300. Points on a row's bottom or
  // a column's right edge hit that border, and a point on both hits the corner. The grand total's
  // label counts as a row label, of row 0.
  const Case cases[] = {
      {{299, 200}, vrHitNothing, -1, -1, nullptr},
      {grid.GetContentRect().topLeft(), vrHitNothing, -1, -1, nullptr},  // the corner between the labels
      {centre(cell.GetObjectAt(1)->GetContentRect()), vrHitField, 2, 1, cell.GetObjectAt(1)},
      {inCell, vrHitCell, 2, 1, nullptr},
      {{inCell.x, row.GetRect().bottom}, vrHitBottomBorder, 2, 1, nullptr},
      {{column.GetRect().right, inCell.y}, vrHitRightBorder, 2, 1, nullptr},
      {{column.GetRect().right, row.GetRect().bottom}, vrHitBottomRightCorner, 2, 1, nullptr},
      {centre(row.GetLabel()->GetContentRect()), vrHitRowLabel, 2, -1, row.GetLabel()},
      {centre(column.GetLabel()->GetContentRect()), vrHitColumnLabel, -1, 1, column.GetLabel()},
      {centre(definition.GetAt(Axis::Rows, 0)->GetTotal()->GetContentRect()), vrHitRowLabel, 0, -1,
       definition.GetAt(Axis::Rows, 0)->GetTotal()},
  };
  for (const Case& c : cases) {
    CAPTURE(c.at.x);
    CAPTURE(c.at.y);
    const RDGridObject::Hit hit = grid.GetCursorHitInfo(c.at);
    CHECK(hit.type == c.type);
    CHECK(hit.row == c.row);
    CHECK(hit.column == c.column);
    CHECK(hit.object == c.object);
  }
}

TEST_CASE("Each object of a cross-tab is found again by its location") {
  TestReport report;
  RDCrossTabObject& grid = addCrossTab(report.details(), kTwoLevels);
  const RDCrossTabDefinition& definition = grid.GetDefinition();
  std::vector<RDReportObject*> objects;
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition.GetCount(axis); ++i) {
      // The grand total's group has no label, so it gives just its total.
      if (RDReportObject* label = definition.GetAt(axis, i)->GetLabel()) objects.push_back(label);
      objects.push_back(definition.GetAt(axis, i)->GetTotal());
    }
  for (size_t i = 0; i < definition.GetCellCount(); ++i)
    for (size_t k = 0; k < 2; ++k) objects.push_back(definition.GetCellAt(i)->GetObjectAt(k));
  // Four labels, a total for each of the six groups, and two values in each of the nine cells. A
  // wrong count would mean that the loops below miss objects.
  REQUIRE(objects.size() == 4 + 6 + 9 * 2);
  std::vector<std::array<uint16_t, 4>> seen;
  for (RDReportObject* object : objects) {
    const ObjectLocation location = GetObjectLocation(report.definition(), *object);
    // Looked up before it is added, so a hit means that two objects share a location and one of
    // them could not be found again.
    CHECK(std::ranges::count(seen, location.cell) == 0);
    seen.push_back(location.cell);
    CHECK(GetObjectAtLocation(report.definition(), location) == object);
    // Objects inside the grid must name the section that holds the grid as their own.
    CHECK(object->GetSection() == &report.details());
  }
}

// Resizes one object per case and checks that the rest of the grid gave way: the object has
// exactly the size asked for, no part overlaps another or leaves the grid, and the cells agree in
// size. A size that is too small must then change nothing.
TEST_CASE("What is resized takes along all that stands in line with it") {
  struct Case {
    const char* name;
    bool indented;
    RDReportObject* (*pick)(const RDCrossTabDefinition&);
    // Added to the size the object has after layout. A negative width shrinks it, and a height of
    // 0 leaves it as tall as it was.
    Size growth;
  };
  // The second value in the cell of the outer row and the inner column. Like the other pickers it
  // works on the definition, because each case has new objects.
  const auto pickCell = [](const RDCrossTabDefinition& d) -> RDReportObject* {
    return d.FindCell(*d.GetAt(Axis::Rows, 1), *d.GetAt(Axis::Columns, 2))->GetObjectAt(1);
  };
  const auto pickRowLabel = [](const RDCrossTabDefinition& d) -> RDReportObject* {
    return d.GetAt(Axis::Rows, 1)->GetLabel();
  };
  const auto pickInnerLabel = [](const RDCrossTabDefinition& d) -> RDReportObject* {
    return d.GetAt(Axis::Rows, 2)->GetLabel();
  };
  const auto pickColumnLabel = [](const RDCrossTabDefinition& d) -> RDReportObject* {
    return d.GetAt(Axis::Columns, 1)->GetLabel();
  };
  const auto pickRowTotal = [](const RDCrossTabDefinition& d) -> RDReportObject* {
    return d.GetAt(Axis::Rows, 0)->GetTotal();
  };
  const Case cases[] = {
      {"a value", false, pickCell, {400, 120}},
      {"an outer row's label", false, pickRowLabel, {400, 240}},
      {"an inner row's label", false, pickInnerLabel, {-200, 60}},
      {"a column's label", false, pickColumnLabel, {600, 120}},
      {"the total of all rows", false, pickRowTotal, {400, 0}},
      {"a value, indented", true, pickCell, {-200, 120}},
      {"a label, indented", true, pickRowLabel, {400, 0}},
      {"the total, indented", true, pickRowTotal, {400, 0}},
  };
  for (const Case& c : cases) {
    CAPTURE(std::string(c.name));
    TestReport report;
    RDCrossTabObject& grid = addCrossTab(report.details(), kTwoLevels, {300, 200});
    grid.GetStyle().options.indentRowLabels = c.indented;
    grid.Layout();
    // Picked only after the layout with the case's indentation, so the size read next is the one
    // the growth is added to.
    RDReportObject& object = *c.pick(grid.GetDefinition());
    const Size before = object.GetSize();
    object.SetSize({before.cx + c.growth.cx, before.cy + c.growth.cy});
    CHECK(object.GetSize().cx == before.cx + c.growth.cx);
    CHECK(object.GetSize().cy == before.cy + c.growth.cy);
    CHECK(faultsOf(grid) == "");
    CHECK_FALSE(grid.UnifyCellSizes());

    const Size grown = object.GetSize();
    const Rect stood = object.GetContentRect();
    // The height of 1000 would be ample, but the width of 60 is not. The request is refused as a
    // whole, so the object also does not move to (0, 0).
    object.SetRect({0, 0, 60, 1000});  // too small
    CHECK(object.GetSize() == grown);
    CHECK(object.GetContentRect() == stood);
  }
}

TEST_CASE("A label without values to resize keeps the height of its row") {
  TestReport report;
  // Without summaries the cells have no value objects that could pass a new size on. The label
  // must take its new width all the same, with the parts still fitting together.
  RDCrossTabObject& grid = addCrossTab(report.details(), {.rows = {"Customers.Country"}});
  RDReportObject& label = *grid.GetDefinition().GetAt(Axis::Rows, 1)->GetLabel();
  label.SetSize({2000, 500});
  CHECK(label.GetWidth() == 2000);
  CHECK(faultsOf(grid) == "");
}

TEST_CASE("The cells of a new row are as wide as those of their columns") {
  TestReport report;
  RDCrossTabObject& grid = addCrossTab(report.details(), kTwoLevels);
  RDReportObject& value = *grid.GetDefinition().GetCellAt(0)->GetObjectAt(0);
  // Widened by 1000 before the row is added. With default widths everywhere, new cells would match
  // their columns even if nobody adjusted them.
  value.SetSize({value.GetWidth() + 1000, value.GetHeight()});
  CHECK(grid.GetDefinition().AddGroup(Axis::Rows, report.field("Orders.Id")) == 0);
  CHECK(faultsOf(grid) == "");
  CHECK_FALSE(grid.UnifyCellSizes());
}

TEST_CASE("Suppressed parts take no room in the bands that pages have") {
  TestReport report;
  RDCrossTabObject& grid = addCrossTab(report.details(), kTwoLevels);
  // Both are read before anything is suppressed, as the measure for the checks at the end.
  const int32_t width = grid.GetRowLabelBandWidth(), height = grid.GetColumnLabelBandHeight();
  CHECK(width == grid.GetOrigin().x);
  CHECK(height == grid.GetOrigin().y);
  for (Axis axis : kAxes) {
    // Index 1 is the outer group of the axis. Index 0 would be the grand total.
    auto& outer = static_cast<RDCrossTabGroup&>(*grid.GetDefinition().GetAt(axis, 1));
    // The options are a copy, so setting the flag has no effect until they are handed back.
    RDGroupOptions options = outer.GetGroupOptions();
    options.groupFlags[kSuppressLabelFlag] = true;
    outer.SetGroupOptions(options);
  }
  const RDCrossTabDefinition& definition = grid.GetDefinition();
  // Only the extent across the band counts: the width of a row label, but the height of a column
  // label.
  CHECK(grid.GetRowLabelBandWidth() == width - definition.GetAt(Axis::Rows, 1)->GetLabelSize().cx);
  CHECK(grid.GetColumnLabelBandHeight() == height - definition.GetAt(Axis::Columns, 1)->GetLabelSize().cy);
}

// Follows the room kept for one kind of line while the style changes: 40, 0, 40 and 0 again. The
// style is a reference into the grid, so each query sees the change made just before it.
TEST_CASE("A line beside a grand total that is hidden takes no room") {
  TestReport report;
  RDCrossTabObject& grid = addCrossTab(report.details(), kTwoLevels);
  RDCrossTabStyle& style = grid.GetStyle();
  style.options.lines.SetLineWidth(GridLineKind::CellsVertical, 40);
  for (GridLineKind kind : {GridLineKind::ColumnLabelsVertical, GridLineKind::CellsVertical})
    style.options.lines.SetDrawLine(kind, false);
  // The cells' own vertical line is not drawn now, but the one beside the total is. That alone
  // must keep the width of 40.
  style.options.lines.SetDrawLine(GridLineKind::CellsTotalVertical, true);
  CHECK(grid.GetGridLineWidth(GridLineKind::CellsVertical) == 40);
  style.crossTab.hideGrandTotal.columns = true;
  CHECK(grid.GetGridLineWidth(GridLineKind::CellsVertical) == 0);
  // Once the cells' own line is drawn, it needs its room whether or not the grand total is hidden.
  style.options.lines.SetDrawLine(GridLineKind::CellsVertical, true);
  CHECK(grid.GetGridLineWidth(GridLineKind::CellsVertical) == 40);
  // This switch overrides the individual ones: the line is still set to be drawn, yet takes no
  // room.
  style.options.showGridLines = false;
  CHECK(grid.GetGridLineWidth(GridLineKind::CellsVertical) == 0);
}
