// An OLAP grid with its heading on pages. The heading is that of a star's cube; the values are made by hand.
#include "made_cross_tab.h"
#include "olap/grid/olap_grid_definition.h"
#include "output/formatting/grids/formatted_olap_grid.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// A value grid filled by hand: OlapPages appends its nodes and sets its cells, and MadeOlapGrid
// hands it to the formatter without using the record reader. A cell that CreateCell makes holds 0
// until its value is set.
struct MadeOlapValues : DSValueGrid {
  struct Cell : DSGridCell {
    using DSGridCell::DSGridCell;
    // The bytes point into the cell itself, so they are good only as long as the cell lives. A
    // blank cell answers null, but with the same return code as a filled one.
    ErrorCode GetValue(const RDFieldDefinition&, const void*& bytes) const override {
      bytes = IsBlank() ? nullptr : &value;
      return 0;
    }
    double value = 0;
  };
  using DSValueGrid::DSValueGrid;
  std::unique_ptr<DSGridCell> CreateCell(DSGridNode* row, uint32_t column) override {
    return std::make_unique<Cell>(row, column);
  }
};

struct MadeOlapGrid : PFFormattedOlapGridObject {
  MadeOlapGrid(RDOlapGridObject& grid, Ref<DSValueGrid> values)
      : PFFormattedOlapGridObject(grid), values(std::move(values)) {}
  // Leaves the reader unused and hands out the shared grid. So pagesOf can make a new MadeOlapGrid
  // for each page over the same values.
  ErrorCode FetchValueGrid(DSRecordReader&, Ref<DSValueGrid>& grid) override {
    grid = values;
    return 0;
  }
  Ref<DSValueGrid> values;
};

struct OlapPages : Sheet {
  static constexpr uint32_t kRows = 9, kColumns = 5;
  // The order of these members matters: the grid is made from the star, and the values from the
  // grid.
  Star star;
  RDOlapGridObject& grid =
      addOlapGrid(report.details(), star,
                  {.rows = {{"Region", 2, 2}},
                   .columns = {{"Date", 2, 2}},
                   .slices = {{"Product", "\\\\Product\\\\Toys"}, {"Measures", "\\\\Orders"}},
                   .heading = {"Product", "Measures"}});
  Ref<MadeOlapValues> values = makeRef<MadeOlapValues>(grid);

  // The nodes are appended before the cells, because GetNode finds a row by its index. Both axes
  // use level 0 alone, with the names r0 to r8 and c0 to c4.
  OlapPages() {
    for (Axis axis : kAxes)
      for (uint32_t i = 0; i < (axis == Axis::Rows ? kRows : kColumns); ++i) {
        RDFieldDefinition* field = grid.GetDefinition().GetAt(axis, 0)->GetCondition().GetConditionField();
        const std::string name = (axis == Axis::Rows ? "r" : "c") + std::to_string(i);
        values->AppendNode(axis, 0, {makeRef<DSCachedDataValue>(field, name.c_str())});
      }
    for (uint32_t row = 0; row < kRows; ++row)
      for (uint32_t column = 0; column < kColumns; ++column) {
        auto cell = std::make_unique<MadeOlapValues::Cell>(&values->GetNode(Axis::Rows, row), column);
        // Row 2, column 3 holds 2300. With fewer than ten columns no two cells get the same value.
        cell->value = 100.0 * (10 * row + column);
        values->GetNode(Axis::Rows, row).SetCell(std::move(cell));
      }
    values->BuildTrees();
  }

  RDOlapGridSectionHeadingObject& heading() { return *grid.GetHeading(); }
  void resizeText(size_t i, Size size) { heading().GetElements()[i].text->SetSize(size); }

  // "Toys Orders: 0 1 2 | Toys Orders: 3 4": on each page the lines of the heading, and the grid's rows.
  std::string pagesOf(int32_t height, int32_t sheet = INT32_MAX) {
    std::string all;
    Ref<FLVariableSnapshot> state;
    do {
      // Each turn adds at least a ":", so a grid that never comes to its end fails here instead of
      // looping for ever.
      REQUIRE(all.size() < 9999);
      const auto page = formatOn(state, std::make_unique<MadeOlapGrid>(grid, values),
                                 {.reader = *reader,
                                  .measuring = context,
                                  .bottomLimit = height,
                                  .rightLimit = sheet,
                                  .noRetry = true});
      REQUIRE(page);
      CHECK(page->GetOuterRect().bottom <= height);
      if (!all.empty()) all += " | ";
      // A page without a heading adds nothing before its ":", which gives ": 4 5 6 7".
      if (const auto* shown = static_cast<MadeOlapGrid&>(*page).GetHeading())
        for (const PFSectionHeadingRow& row : shown->GetRows())
          for (auto& cell : row.cells)  // The rest of a cut one may be empty.
            if (cell->GetParagraphs()) all += cell->GetParagraphs()->GetText() + " ";
      all += ":";
      for (const PFGridBand& row : page->GetBands(Axis::Rows)) all += " " + std::to_string(row.line);
      // The cells are counted over the whole chain of pieces, not in the first piece alone.
      // Together they must make five for each row on the page, so 15 for three rows.
      size_t cells = 0;
      for (const PFFormattedGridObject* piece = page.get(); piece; piece = piece->GetNextPiece())
        cells += piece->GetCells().size();
      CHECK(cells == page->GetBands(Axis::Rows).size() * kColumns);
    } while (findSplitState(state.get(), grid));
    return all;
  }
};

}  // namespace

// The extra half row is too little for a fifth one, so the nine rows fall into 4, 4 and 1. A
// heading above takes its height from each page, so that height is added to the limit; one at the
// left needs no height of its own here.
TEST_CASE_FIXTURE(OlapPages, "A heading above its grid stands on every page, one beside it on the first") {
  const int32_t row = grid.GetDefinition().GetAt(Axis::Rows, 0)->GetRect().height();
  const int32_t headingHeight = heading().GetFullRect().height();
  const int32_t fourRows = grid.GetColumnLabelBandHeight() + 4 * row + row / 2;
  CHECK(pagesOf(headingHeight + fourRows) ==
        "Toys Orders : 0 1 2 3 | Toys Orders : 4 5 6 7 | Toys Orders : 8");
  showInHeading(grid, {"Product", "Measures"}, OLAPItemEntry::Left);
  CHECK(pagesOf(fourRows) == "Toys Orders : 0 1 2 3 | : 4 5 6 7 | : 8");
  showInHeading(grid, {"Product", "Measures"}, OLAPItemEntry::None);
  CHECK(pagesOf(fourRows) == ": 0 1 2 3 | : 4 5 6 7 | : 8");
}

// Compares the widest row heading without a city and with nine of them. The long name must not get
// narrower or wider by the number of rows that it spans.
TEST_CASE("The indented name of a country is whole, however many cities have rows beside it") {
  const auto widthWith = [](int cities) {
    Sheet sheet;
    const Star star;
    RDOlapGridObject& grid =
        addOlapGrid(sheet.report.details(), star,
                    {.rows = {{"Region", 2, 3}, {"Product", 2, 2}}, .columns = {{"Date", 2, 2}}});
    grid.GetStyle().options.indentRowLabels = true;
    grid.Layout();
    const auto values = makeRef<MadeOlapValues>(grid);
    const auto append = [&](Axis axis, uint16_t level, const char* name, bool isSpanning = false) {
      RDFieldDefinition* field = grid.GetDefinition().GetAt(axis, level)->GetCondition().GetConditionField();
      values->AppendNode(axis, level, {makeRef<DSCachedDataValue>(field, name)}, isSpanning);
    };
    append(Axis::Columns, 0, "2024");
    // What belongs to a node is appended before it: the products come before their city, and the
    // country comes last of all. No city gives 3 rows; nine cities give 9 * 3 + 3 = 30.
    for (int i = 0; i <= cities; ++i) {
      for (const char* product : {"Tools", "Toys"}) append(Axis::Rows, 2, product);
      if (i < cities)
        append(Axis::Rows, 1, "Lyon", true);
      else
        append(Axis::Rows, 0,
               "The northern and southern regions with all of their islands, and with the overseas "
               "departments and "
               "territories that take part in the union",
               true);
    }
    values->BuildTrees();
    Ref<FLVariableSnapshot> state;
    const auto page = formatOn(state, std::make_unique<MadeOlapGrid>(grid, values),
                               {.reader = *sheet.reader, .measuring = sheet.context});
    REQUIRE(page);
    // The maximum is taken over the row headings alone, as the column headings say nothing about
    // the room for the country's name.
    int32_t width = 0;
    for (auto& heading : page->GetHeadings())
      if (heading->GetAxis() == Axis::Rows) width = std::max(width, heading->rect.width());
    return width;
  };
  CHECK(widthWith(0) == widthWith(9));
}

// Above the grid, the heading leaves one row of the page free, which is too little for the column
// labels and a row. It then stands alone on the first page and is not repeated, or the grid would
// never find room.
TEST_CASE_FIXTURE(OlapPages, "A heading that is as high as a page lets the grid go on") {
  const int32_t row = grid.GetDefinition().GetAt(Axis::Rows, 0)->GetRect().height();
  const int32_t labels = grid.GetColumnLabelBandHeight();
  for (size_t i : {0, 1}) resizeText(i, {1440, labels + 4 * row});
  CHECK(pagesOf(labels + 5 * row) == "Toys Orders : | : 0 1 2 3 4 | : 5 6 7 8");
  showInHeading(grid, {"Product", "Measures"}, OLAPItemEntry::Left);
  // At the left the two texts stand below each other, and a page has room for one of them. The
  // second goes on beside the next rows, or on a page of its own if no rows are left, as in the
  // check below.
  CHECK(pagesOf(labels + 5 * row) == "Toys : 0 1 2 3 4 | Orders : 5 6 7 8");
  CHECK(pagesOf(labels + 9 * row + row / 4) == "Toys : 0 1 2 3 4 5 6 7 8 | Orders :");
}

// The heading is 9000 high, and the total height must still follow the bottom line of the cells.
// With a width of 0 the result is 20 higher than with a width of 20.
TEST_CASE_FIXTURE(OlapPages, "A last line without width gets its room also below a higher heading") {
  showInHeading(grid, {"Product"}, OLAPItemEntry::Left);
  resizeText(0, {1440, 9000});
  const auto heightWith = [&](int32_t lineWidth) {
    // This changes the style of the shared grid, so it is set anew before each formatting.
    grid.GetStyle().options.lines.SetLineWidth(GridLineKind::CellsBottom, lineWidth);
    Ref<FLVariableSnapshot> state;
    const auto page =
        formatOn(state, std::make_unique<MadeOlapGrid>(grid, values),
                 {.reader = *reader, .measuring = context, .bottomLimit = 30000, .rightLimit = INT32_MAX});
    return page->GetOuterRect().height();
  };
  CHECK(heightWith(0) == heightWith(20) + 20);
}

// Tries page heights from 1000 to 4960 in steps of 90. The sheet is limited to 3000 in width, and
// pagesOf checks the number of cells on each page as well.
TEST_CASE_FIXTURE(OlapPages, "Every cell prints once, however high the heading and the pages are") {
  for (auto placement : {OLAPItemEntry::Above, OLAPItemEntry::Left})
    for (int32_t textHeight : {240, 1500}) {
      showInHeading(grid, {"Product", "Measures"}, placement);
      // The size is set in each turn, so that a height of 1500 does not stay for the next
      // placement.
      resizeText(1, {1440, textHeight});
      for (int32_t height = 1000; height < 5000; height += 90) {
        CAPTURE(height);
        CAPTURE(textHeight);
        std::string rows;
        // The heading's words have no digits and the rows have one digit each, so the digits left
        // over are the row numbers in the order of printing. A lost, doubled or displaced row
        // changes the string.
        for (char c : pagesOf(height, 3000))
          if (std::isdigit(c)) rows += c;
        CHECK(rows == "012345678");
      }
    }
}
