// OLAP grids in their report, in files and on the clipboard.
#include <set>

#include "olap/cubes/slice_condition.h"
#include "olap/grid/section_heading.h"
#include "platform/ole/ole.h"
#include "report/objects/object_clipboard.h"
#include "report/objects/object_format.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

const OlapGridShape kShape{.rows = {{"Region", 1, 2}, {"Product", 2, 3}},
                           .columns = {{"Date", 1, 3}},
                           .heading = {"Measures"},
                           .placement = OLAPItemEntry::Left};

// Adds a grid with settings of many kinds: style, line width, alias, colour, cell margins and the
// width of a cell's object, so that checkSame notices when one of them gets lost on the way.
RDOlapGridObject& addStyled(RDSection& section, const Star& star) {
  RDOlapGridObject& grid = addOlapGrid(section, star, kShape, {200, 100});
  RDOlapGridStyle& style = grid.GetStyle();
  style.options.keepColumnsTogether = false;
  style.options.suppressEmpty.rows = true;
  style.options.indentRowLabels = true;
  style.options.rowLabelIndent = 300;
  style.options.lines.SetLineWidth(GridLineKind::CellsBottom, 40);
  grid.GetDefinition().GetAt(Axis::Rows, 1)->SetAlias("Land");
  grid.GetDefinition().GetAt(Axis::Columns, 1)->colour = Color{0xC0FFC0};
  grid.GetDefinition().SetUseAliases(false);
  grid.SetCellMargins(false);
  // The test of copying looks for this width again in the pasted grid.
  grid.GetDefinition().GetCellAt(0)->GetObjectAt(0)->SetWidth(1900);
  // The layout comes first, so that the cells are unified from sizes that already reflect the
  // settings above.
  grid.Layout();
  grid.UnifyCellSizes();
  return grid;
}

// What both forms keep.
void checkSame(const RDOlapGridObject& read, const RDOlapGridObject& grid) {
  const RDOlapGridDefinition &now = read.GetDefinition(), &before = grid.GetDefinition();
  CHECK(read.GetSize() == grid.GetSize());
  // Just the size is compared, since a pasted grid may stand elsewhere.
  CHECK(read.GetBodyRect().size() == grid.GetBodyRect().size());
  CHECK(read.GetStyle().options == grid.GetStyle().options);
  // Compared with the value that addStyled sets, so both grids having aliases in use would not
  // pass.
  CHECK_FALSE(now.GetUseAliases());
  // Each report has its own cube object, so the cubes are matched by content and not by address.
  CHECK(now.GetCubeInfo()->Matches(*before.GetCubeInfo()));
  CHECK(SameSlices(now.GetSlices(), before.GetSlices()));
  for (Axis axis : kAxes) {
    // The counts are required, because the loops below index both grids by the counts of one.
    REQUIRE(now.GetCount(axis) == before.GetCount(axis));
    REQUIRE(now.GetDimensionCount(axis) == before.GetDimensionCount(axis));
    for (size_t i = 0; i < now.GetDimensionCount(axis); ++i)
      CHECK(now.GetDimension(axis, i)->Equals(*before.GetDimension(axis, i)));
    for (size_t i = 0; i < now.GetCount(axis); ++i) {
      CHECK(now.GetAt(axis, i)->GetAlias() == before.GetAt(axis, i)->GetAlias());
      CHECK(now.GetAt(axis, i)->colour == before.GetAt(axis, i)->colour);
      CHECK(now.GetAt(axis, i)->GetRect().size() == before.GetAt(axis, i)->GetRect().size());
    }
  }
  CHECK(read.GetHeading()->GetPlacement() == OLAPItemEntry::Left);
  CHECK(read.GetHeading()->GetElements()[0].text->GetText() ==
        grid.GetHeading()->GetElements()[0].text->GetText());
}

// Returns the bytes as a copy, since the data source ends with this function.
std::string clipboardOf(RDReportObject& object) {
  COleDataSource data;
  must(object.CopyToClipboard(data, {}));
  return *data.data(objectClipboardFormat());
}

// Offers the bytes in the format that copying uses, so a test can pass whole data or data cut
// short.
ErrorCode paste(RDSection& section, std::string bytes, std::unique_ptr<RDReportObject>& object) {
  COleDataSource data;
  data.CacheGlobalData(objectClipboardFormat(), std::move(bytes));
  return RDReportObject::CreateFromDataObject(data, &section, object);
}

}  // namespace

TEST_CASE("A report takes 255 OLAP grids, each with a number of its own") {
  const Star star;
  TestReport report;
  // Keeps the grids alive while more are made, so that their numbers stay taken.
  std::vector<std::unique_ptr<RDOlapGridObject>> made;
  std::set<uint8_t> numbers;
  // The loop ends when CreateNew returns nothing, which is how a full report answers.
  while (auto grid = RDOlapGridObject::CreateNew(report.details(), starCube(star),
                                                 std::make_unique<RDOlapGridStyle>())) {
    numbers.insert(grid->GetGridNumber());
    made.push_back(std::move(grid));
  }
  CHECK(made.size() == 255);
  CHECK(numbers.size() == 255);
  // 255 different values of a byte without 0 are exactly the numbers 1 to 255.
  CHECK(!numbers.contains(0));
  CHECK(made[0]->GetToolTipText() == "OLAP Grid");
  CHECK(made[0]->GetName() == "OlapGrid1");
  made.clear();
  // The report lists its grids without owning them: destroying the grids empties the list.
  CHECK(report.definition().GetOlapGrids().empty());
}

TEST_CASE("An OLAP grid goes into a report's records and back, without its cube") {
  TestReport report;
  // Declared outside the block, so that it outlives the star. What follows has to work when the
  // cube is gone.
  std::unique_ptr<TestReport> opened;
  {
    const Star star;
    addStyled(report.details(), star);
    opened = report.reread();
  }
  auto& grid = static_cast<RDOlapGridObject&>(*report.definition().GetOlapGrids().at(0));
  REQUIRE(opened->definition().GetOlapGrids().size() == 1);
  auto& read = static_cast<RDOlapGridObject&>(*opened->definition().GetOlapGrids()[0]);
  // The inner parentheses reduce the comparison to a bool, so a failure does not print both byte
  // strings.
  CHECK((opened->save() == report.save()));
  // The number and the place are checked here and not in checkSame, because a copy on the
  // clipboard need not keep them.
  CHECK(read.GetGridNumber() == grid.GetGridNumber());
  CHECK(read.GetContentRect() == grid.GetContentRect());
  checkSame(read, grid);
}

TEST_CASE("An OLAP grid is copied into another report") {
  const Star star;
  TestReport report, other;
  RDOlapGridObject& grid = addStyled(report.details(), star);
  const std::string copied = clipboardOf(grid);
  std::unique_ptr<RDReportObject> pasted;
  REQUIRE_FALSE(paste(other.details(), copied, pasted));
  auto& copy = dynamic_cast<RDOlapGridObject&>(*pasted);
  checkSame(copy, grid);
  // The other report knew no cube before, and pasting registers the grid's cube there once.
  CHECK(other.definition().GetCubeManager().GetCubeInfos().size() == 1);
  CHECK(copy.GetDefinition().GetCellAt(0)->GetObjectAt(0)->GetWidth() == 1900);

  // Wherever the data end, or a count is another one, the clipboard gives nothing or a whole grid.
  for (size_t length = copied.size(); length > 0; length -= std::min<size_t>(length, 97)) {
    std::unique_ptr<RDReportObject> cut;
    // Cut data may give an error or no object, and both are accepted; an object that does come
    // back must at least have its heading.
    if (!paste(other.details(), copied.substr(0, length), cut) && cut)
      CHECK(static_cast<RDOlapGridObject&>(*cut).GetHeading());
  }
  // The grids from cut data went at the end of their turns, so after this one the other report
  // must list none.
  pasted = nullptr;
  CHECK(other.definition().GetOlapGrids().empty());
}

TEST_CASE("The objects of a grid and of its heading are found where they stand") {
  const Star star;
  TestReport report;
  RDOlapGridObject& grid = addOlapGrid(report.details(), star, kShape, {200, 100});
  RDOlapGridDefinition& definition = grid.GetDefinition();
  // One object of each kind: the heading, its text, the labels of Product.3 and Date.2, and what
  // the fifth cell holds.
  RDReportObject* objects[] = {grid.GetHeading(), grid.GetHeading()->GetElements()[0].text.get(),
                               definition.GetAt(Axis::Rows, 3)->GetLabel(),
                               definition.GetAt(Axis::Columns, 1)->GetLabel(),
                               definition.GetCellAt(4)->GetObjectAt(0)};
  for (RDReportObject* object : objects) {
    // A location must lead back to the same object, so finding and resolving are checked against
    // each other.
    ObjectLocation location;
    CHECK(grid.ContainsObject(*object));
    CHECK(grid.GetObjectLocation(*object, location));
    CHECK(grid.GetObjectAtLocation(location) == object);
  }
  // Aims at the middle of the object, clear of its borders and neighbours.
  const auto hit = [&](const RDReportObject& object) {
    return grid.GetCursorHitInfo(object.GetPosition() + Point{object.GetWidth() / 2, object.GetHeight() / 2});
  };
  CHECK(hit(*objects[1]).type == RDOlapGridObject::kHitHeadingText);
  CHECK(hit(*objects[1]).object == objects[1]);
  // 20 units from the corner is still the margin of the heading, before its text begins.
  CHECK(grid.GetCursorHitInfo(grid.GetHeading()->GetPosition() + Point{20, 20}).type ==
        RDOlapGridObject::kHitHeading);
  CHECK(hit(*objects[2]).type == vrHitRowLabel);
  CHECK(hit(*objects[3]).type == vrHitColumnLabel);
  CHECK(hit(*objects[4]).object == objects[4]);
}
