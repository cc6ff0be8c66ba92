/*
 * Tests how a grid of cells keeps its order, sizes and records. The fixture builds a grid of three
 * columns below one field object, and picture writes the widths of the cells row by row, so a
 * check can read the whole arrangement as a short text. The tests move cells about, lay them out,
 * read the grid back from whole and halved records, and paste one grid over another.
 */
#include "report/objects/field_grid.h"

#include <doctest/doctest.h>

#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// The cells are told apart by their widths: 1, 2, 3 ...
struct Grid {
  // Owner and cells refer to the report, so it is declared first: it is built before them and
  // destroyed after them.
  TestReport report;
  RDFieldObject owner{&report.details(), &report.field("Orders.Id"),
                      GetNewObjectFont(*report.definition().GetFontManager(), NewObjectFontSlot::Field)};
  RDFieldGrid grid{{10, 5}, 3};

  std::unique_ptr<RDFieldGrid::Cell> cell(int32_t width) {
    auto made = std::make_unique<RDFieldGrid::Cell>(owner, &report.field("Orders.Amount"), owner.GetFont());
    made->SetWidth(width);
    made->SetHeight(200);
    return made;
  }
  // Each call to Resize appends one cell; five of them give "123/45/".
  void fill(int32_t count) {
    for (int32_t i = 1; i <= count; ++i) must(grid.Resize(cell(i)));
  }
  // A row ends where GetCell finds no cell, which also ends a short last row. Widths stand without
  // a separator, so they should stay below 10 to be told apart.
  static std::string picture(const RDFieldGrid& of) {
    std::string text;
    for (uint16_t row = 0; row < of.GetRowCount(); ++row, text += '/')
      for (uint16_t column = 0; auto* one = of.GetCell({row, column}); ++column)
        text += std::to_string(one->GetWidth());
    return text;
  }
};

}  // namespace

TEST_CASE_FIXTURE(Grid, "Cells move on and back across the ends of rows") {
  fill(7);
  CHECK(picture(grid) == "123/456/7/");
  // The new cell pushes each later one on by a place, so 3 leaves the first row and 6 the second.
  must(grid.InsertCell({0, 1}, cell(9)));
  CHECK(picture(grid) == "192/345/67/");
  // Column 50 lies beyond the end of the row, and the cell goes behind the last one.
  must(grid.InsertCell({2, 50}, cell(8)));
  CHECK(picture(grid) == "192/345/678/");
  CHECK(grid.RemoveCell({0, 0})->GetWidth() == 1);
  CHECK(picture(grid) == "923/456/78/");
  // Column 3 is outside a row of three and is not taken for the first cell of the next row.
  CHECK_FALSE(grid.RemoveCell({0, 3}));
  CHECK_FALSE(grid.RemoveObject(owner));
  // The order is now 8 2 3 4 5 6 7 9. Taking away index 7 and then 6 empties the third row, which
  // goes too.
  grid.SwapCells(0, 7);
  CHECK(grid.RemoveObject(*grid.GetCellByIndex(7))->GetWidth() == 9);
  CHECK(grid.RemoveCellByIndex(6));
  CHECK(picture(grid) == "823/456/");
}

TEST_CASE_FIXTURE(Grid, "Columns take the width of their widest cell and lie between their margins") {
  fill(5);
  owner.SetPosition({1000, 2000});
  // The columns are as wide as the larger of 1 and 4, the larger of 2 and 5, and 3, each with 10
  // on both sides. A row is 200 high with 5 above and below, thus 210.
  CHECK(grid.GetTotalWidth() == Size{4 + 5 + 3 + 6 * 10, 2 * 210});
  CHECK(picture(grid) == "453/45/");
  // Index 3 is the first cell of the second row. The size 7 by 300 passed here counts in the
  // layout below.
  CHECK(grid.FindCell(*grid.GetCellByIndex(3), {0, 0, 7, 300}) == RDFieldGrid::Place{1, 0});
  grid.LayoutColumns(100);
  grid.LayoutRows(50);
  // Left: 1000 + 100 + (10 + 7 + 10) + 10 = 1137, and the width 5 gives 1142. Top: 2000 + 50 + (5
  // + 200 + 5) + 5 = 2265, and the height 300 gives 2565.
  CHECK(grid.GetCell({1, 1})->GetContentRect() == Rect{1137, 2265, 1142, 2565});
}

TEST_CASE_FIXTURE(Grid, "A grid whose last row is short comes back from its records, or stays as it was") {
  fill(5);
  std::string bytes;
  must(report.write(bytes, [&](QMTSLVStream& stream) { return grid.SaveTSLV(stream); }));
  RDFieldGrid read;
  auto load = [&](QMTSLVStream& stream) {
    return read.LoadFromStream(stream, owner);
  };
  CHECK(report.read(bytes.substr(0, bytes.size() / 2), load) != 0);
  // The failed attempt leaves no cells behind, so the same grid can be loaded again below.
  CHECK(read.GetCellCount() == 0);
  must(report.read(bytes, load));
  CHECK(picture(read) == "123/45/");
  CHECK(read.margins == grid.margins);
  CHECK(read.GetCellByIndex(4)->GetOwningGridObject() == &owner);
}

TEST_CASE_FIXTURE(Grid, "A pasted grid gives its looks and places to the cells that are there") {
  fill(2);
  must(grid.GetCellByIndex(1)->SetTextColour(Color{0x0000FF}));
  QMMemFile file;
  QMArchive storing(file, CArchive::store);
  must(grid.StoreToArchive(storing));
  // Closing writes out what the archive still buffers, so it has to come before GetBytes.
  must(storing.Close());

  RDFieldGrid pasted({}, 3);
  // These cells are 9 wide; afterwards they have the widths 1 and 2 and the text colour of the
  // stored grid, yet remain the cells that were there.
  for (int i = 0; i < 2; ++i) must(pasted.Resize(cell(9)));
  QMMemFile copy(file.GetBytes());
  QMArchive loading(copy, CArchive::load);
  must(pasted.LoadFromArchive(loading, nullptr, &report.details()));
  CHECK(picture(pasted) == "12/");
  CHECK((*pasted.GetCellByIndex(1)->GetFontColour())->colour == Color{0x0000FF});
}
