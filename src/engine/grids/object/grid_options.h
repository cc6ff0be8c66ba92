// The settings of a grid that belong to no single row, column or cell. Styles hold them, and descriptions.
#pragma once
#include "engine/grids/object/grid_lines.h"

namespace vr {

struct GridOptions {
  bool showGridLines = true;
  // Stored beside showGridLines; -1 once somebody has edited the lines. Nothing here heeds it, but files keep
  // the number that they came with.
  int32_t gridOption = 0;
  bool repeatRowLabels = false, keepColumnsTogether = true;
  PerAxis<bool> suppressEmpty;
  PerAxis<bool> totalsFirst;  // on top, or on the left
  bool indentRowLabels = false;
  int32_t rowLabelIndent = 720;  // twips for each level
  RDGridLines lines;

  void Transpose() {
    suppressEmpty.Transpose();
    totalsFirst.Transpose();
    lines.Transpose();
  }
  bool operator==(const GridOptions&) const = default;
};

// What only cross-tabs have. A user who suppresses the "row grand totals" hides the column in which they
// stand, and the colour of the row grand totals is that column's.
struct CrossTabOptions {
  PerAxis<bool> hideGrandTotal;        // [Axis::Columns]: the grand-total column
  int32_t totalLabelWidth = -1;        // while row labels are indented; -1: not set yet
  int32_t secondTotalLabelWidth = -1;  // is only stored, and exchanged with the other one
  bool operator==(const CrossTabOptions&) const = default;
};

}  // namespace vr
