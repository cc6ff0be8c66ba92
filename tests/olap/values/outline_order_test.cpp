/*
 * Builds a small cross-tab grid by hand, has OrderByOutline sort one of its sides by a fixed
 * outline of months, and compares the resulting lines as text. The function ordered is the whole
 * path: it sets the sort direction on the report's innermost group, appends nodes and then cells
 * to the grid, calls OrderByOutline and reads names, values and hidden flags back. Months supplies
 * the outline and must know the innermost group before that. The cells hold plain ints, so a total
 * in the result shows which lines were added into it.
 */
#include "olap/values/outline_order.h"

#include <doctest/doctest.h>

#include "engine/value_grids/cross_tab_grid.h"
#include "report/fields/field_data_value.h"
#include "support/cross_tab.h"
#include "support/test_report.h"

using namespace vr;

namespace {

struct AddedUp : DSGridCell {
  using DSGridCell::DSGridCell;
  ErrorCode Merge(DSGridCell& other) override {
    // The cast holds because both CreateCell below and ordered put AddedUp cells into the grid;
    // another type here would be undefined behaviour.
    value += static_cast<AddedUp&>(other).value;
    return 0;
  }
  ErrorCode GetValue(const RDFieldDefinition&, const void*& bytes) const override {
    bytes = &value;
    return 0;
  }
  int value = 0;
};

struct GridOfNumbers : DSCrossTabGrid {
  using DSCrossTabGrid::DSCrossTabGrid;
  std::unique_ptr<DSGridCell> CreateCell(DSGridNode* row, uint32_t column) override {
    return std::make_unique<AddedUp>(row, column);
  }
};

struct Line {
  uint16_t level;
  const char* member;
  int value;
};

// 2024 { Quarter 1 { Jan Feb Mar } Quarter 2 { Apr } }
class Months : public OutlineOfGroups {
 public:
  Months() {
    const uint32_t year = outline_.Add("2024", MemberOutline::kNone), first = outline_.Add("Quarter 1", year);
    for (const char* month : {"Jan", "Feb", "Mar"}) outline_.Add(month, first);
    outline_.Add("Apr", outline_.Add("Quarter 2", year));
  }
  // The outline answers for the innermost group alone. In the last case that is group 1, so Lyon
  // and Bonn in group 0 get null and are not looked up among the months.
  const MemberOutline* Find(Axis, size_t group) override { return group == innermost ? &outline_ : nullptr; }
  size_t innermost = 0;

 private:
  MemberOutline outline_;
};

// All lines with their values; hidden ones in brackets. The other side has one line.
std::string ordered(Axis axis, const std::vector<Line>& lines, VRSortDirection direction) {
  TestReport report;
  RDCrossTabObject& crossTab = addCrossTab(
      report.details(),
      {{"Customers.Country", "Customers.Name"}, {"Customers.Country", "Customers.Name"}, {"Orders.Amount"}});
  Months months;
  // Level 0 is the total and level n belongs to group n - 1, so levels 2, 1 and 0 give groups 1, 0
  // and 0. Subtracting the comparison keeps the total from becoming -1, which as size_t would be
  // the largest index.
  for (const Line& line : lines)
    months.innermost = std::max<size_t>(months.innermost, line.level - (line.level > 0));
  const auto& groups = crossTab.GetDefinition();
  auto& group = static_cast<RDCrossTabGroup&>(*groups.GetGroup(axis, months.innermost));
  RDGroupOptions options(group.GetGroupOptions());
  options.SetSortDirection(direction);
  group.SetGroupOptions(options);

  const auto grid =
      makeRef<GridOfNumbers>(crossTab, makeRef<DSSummaryInfoList>(), makeRef<DSTotallerArena>());
  grid->AppendNode(other(axis), 0, {});
  RDFieldDefinition& field = report.field("Customers.Name");
  for (const Line& line : lines) {
    const Ref<DSDataValue> name = makeRef<DSCachedDataValue>(&field, ValueBytes::OfText(line.member));
    grid->AppendNode(axis, line.level, {line.level ? name : Ref<DSDataValue>()});
  }
  for (uint32_t i = 0; i < lines.size(); ++i) {
    DSGridNode& row = grid->GetNode(Axis::Rows, axis == Axis::Rows ? i : 0);
    auto cell = std::make_unique<AddedUp>(&row, axis == Axis::Rows ? 0 : i);
    cell->value = lines[i].value;
    row.SetCell(std::move(cell));
  }
  must(grid->OrderByOutline(axis, months));

  std::string result;
  for (uint32_t i = 0; i < grid->GetCount(axis); ++i) {
    const DSGridNode& node = grid->GetNode(axis, i);
    const bool isRow = axis == Axis::Rows;
    const auto& cell = static_cast<AddedUp&>(grid->GetCell(isRow ? i : 0, isRow ? 0 : i));
    std::string name = "Total";
    const void* bytes = nullptr;
    if (node.values[0]) must(node.values[0]->GetValuePtr(bytes));
    if (bytes) name = valueText(bytes);
    name += ' ' + std::to_string(cell.value);
    result += (result.empty() ? "" : ", ") + (node.hidden ? '(' + name + ')' : name);
  }
  return result;
}

}  // namespace

// The totals go in as the plain sum of the lines and must come out without double counting. With
// Jan 1, Feb 2 and Quarter 1 3 the total goes in as 6 and comes out as 3, since the quarter
// already holds its months.
TEST_CASE("Members of a cube stand in the order of its outline, and no total counts one twice") {
  // Descending order works inside each parent: Quarter 2 goes before Quarter 1, which puts Apr
  // first, and then Jan before Feb. One list by name would give Jan, Feb, Apr.
  const struct {
    const char* name;
    std::vector<Line> lines;
    VRSortDirection direction;
    const char* result;
  } cases[] = {
      {"months",
       {{1, "Apr", 4}, {1, "Feb", 2}, {1, "Jan", 1}, {0, "", 7}},
       vrOriginalOrder,
       "Jan 1, Feb 2, Apr 4, Total 7"},
      {"months by name, each quarter for itself",
       {{1, "Apr", 4}, {1, "Feb", 2}, {1, "Jan", 1}, {0, "", 7}},
       vrDescendingOrder,
       "Apr 4, Jan 1, Feb 2, Total 7"},
      {"a quarter and its months",
       {{1, "Feb", 2}, {1, "Jan", 1}, {1, "Quarter 1", 3}, {0, "", 6}},
       vrOriginalOrder,
       "Jan 1, Feb 2, Quarter 1 3, (Total 3)"},
      {"two quarters, one with its months",
       {{1, "Jan", 1}, {1, "Quarter 1", 3}, {1, "Quarter 2", 4}, {0, "", 8}},
       vrOriginalOrder,
       "Jan 1, Quarter 1 3, Quarter 2 4, Total 7"},
      {"one member", {{1, "Jan", 1}, {0, "", 1}}, vrOriginalOrder, "Jan 1, (Total 1)"},
      {"a text that is no member",
       {{1, "Jan", 1}, {1, "Feb", 2}, {1, "Sum", 9}, {0, "", 12}},
       vrOriginalOrder,
       "Jan 1, Feb 2, Sum 9, Total 12"},
      {"groups of another field around them",
       {{2, "Jan", 1}, {2, "Quarter 1", 3}, {1, "Lyon", 4}, {2, "Jan", 5}, {1, "Bonn", 5}, {0, "", 9}},
       vrOriginalOrder,
       "Jan 1, Quarter 1 3, (Lyon 3), Jan 5, Bonn 5, Total 8"},
  };
  for (const auto& test : cases)
    for (Axis axis : kAxes) {
      CAPTURE(std::string(test.name));
      CHECK(ordered(axis, test.lines, test.direction) == test.result);
    }
}
