// A grid as the rows of a table, without what its pages leave out. Each group is named once, where it
// begins:
//
//                  2025           Total
//                  May    Total
//   France  Lyon   12     12      12
//           Total  12     12      12
//
// Of an OLAP grid, each row and each column has the names of all members that it is about. Were they named
// once, the rows of a member would look like those of the last one within it. The lines of its heading, which
// names the sliced members, come first.
//
//   for (GridRows rows(job(), grid); rows.next();) write(rows.cells());
#pragma once
#include <string>
#include <unordered_map>
#include <vector>

#include "output/export/export_api.h"
#include "output/export/grid_api.h"

namespace vr {

struct GridCell {
  const ExportReportObjectInfo* object = nullptr;  // null: nothing stands there
  ExportValue value{.isNull = 1};                  // of a heading a text
};

class GridRows {
 public:
  // Has no rows if the grid has no values for the current record, or shows none.
  GridRows(const ExportJobInfo&, const ExportReportObjectInfo& grid);

  bool next();
  // Good until the next row. Values of several summaries stand side by side.
  const std::vector<GridCell>& cells() const { return cells_; }
  bool isAboveValues() const { return isAbove_; }    // the row has nothing but headings
  bool namesSlices() const { return namesSlices_; }  // a line of an OLAP grid's heading, as long as that is
  // Each row begins with these headings: the numbers of their groups, from the outermost.
  const std::vector<uint32_t>& groupsBeside() const { return besideShown_; }

 private:
  using Headings = std::vector<const ExportGridCellEx*>;  // line by line
  template <class Lines>
  static Headings placeHeadings(const Lines&, uint32_t headingCount);
  template <class Lines>
  static Headings nameMembers(const Lines&, uint32_t headingCount);

  bool nextSlices();
  void add(const ExportGridCellEx*, bool isHeading);
  ExportValue textOf(const ExportGridCellEx& heading);

  const ExportJobInfo& job_;
  const ExportGridLayoutEx* layout_ = nullptr;
  uint32_t above_ = 0, beside_ = 0, summaries_ = 0;  // rows and columns of headings, values for each column
  std::vector<uint32_t> besideShown_, columnsShown_;
  Headings aboveColumns_, besideRows_;
  std::unordered_map<const ExportReportObjectInfo*, std::string> titles_;  // of totals

  uint32_t slices_ = 0, row_ = 0;  // the next line of the heading, and the next row
  bool isAbove_ = false, namesSlices_ = false;
  std::vector<GridCell> cells_;
};

}  // namespace vr
