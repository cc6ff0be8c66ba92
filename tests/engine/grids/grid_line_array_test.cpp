/*
 * Takes a small table of pointers through insertions and deletions of whole lines and compares its
 * printed form.
 */
#include "engine/grids/grid_line_array.h"

using namespace vr;

namespace {

// Each row ends in a slash, and a null cell prints as a dot.
std::string cellsOf(const GridLineArray<const char>& table) {
  std::string text;
  for (uint16_t row = 0; row < table.GetRowCount(); ++row, text += '/')
    for (uint16_t column = 0; column < table.GetColumnCount(); ++column)
      text += table.GetCell(row, column) ? table.GetCell(row, column) : ".";
  return text;
}

}  // namespace

TEST_CASE("A table of pointers grows and shrinks by whole lines") {
  GridLineArray<const char> table(1, 1);
  table.SetCell("a", 0, 0);
  table.InsertColumn(1);
  // Row 9 lies past the end, so the row is appended.
  table.InsertRow(9);
  CHECK(cellsOf(table) == "a./../");
  table.SetCell("b", 1, 1);
  table.InsertRow(1);
  table.InsertColumn(0);
  CHECK(cellsOf(table) == ".a./.../..b/");
  table.DeleteColumn(1);
  table.DeleteRow(0);
  CHECK(cellsOf(table) == "../.b/");
  table.DeleteRow(0);
  table.DeleteRow(0);
  CHECK(table.GetColumnCount() == 0);
  table.InsertRow(0);
  CHECK(cellsOf(table) == "/");
  CHECK(cellsOf({2, 3}) == ".../.../");
}

TEST_CASE("A table of pointers has no more lines than it can count") {
  // One more line than 65535 would wrap a uint16_t count to 0, so the insertion must be refused.
  CHECK(!GridLineArray<int>(65535, 0).InsertRow(0));
  CHECK(!GridLineArray<int>(1, 65535).InsertColumn(0));
}
