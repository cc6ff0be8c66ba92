// How much room the headings beside and above a grid's cells have on pages. Row labels may get more than the
// design gives them: `wider` says by how much, for each level, or for each dimension if they are indented.
#pragma once
#include <vector>

#include "engine/grids/axis.h"

namespace vr {

class RDGridObject;
class RDGridObjectDefinition;

// Whether pages leave out what the groups of a level are called. The innermost are always named, and indented
// names stand in the rows of their totals.
bool HidesNames(const RDGridObjectDefinition&, Axis, size_t level);
// Whether a level has labels of its own.
bool ShowsLabels(const RDGridObjectDefinition&, Axis, size_t level);
size_t FirstGroupLevel(const RDGridObjectDefinition&, Axis);  // behind the grand total

// The room of headings, by level. Lengths are widths for rows, and heights for columns.
struct HeadingRoom {
  std::vector<int32_t> reach;  // from the beginning of its labels to the cells
  std::vector<int32_t> label;
  std::vector<int32_t> total;  // of the title of its total
};
HeadingRoom MeasureHeadings(const RDGridObject&, Axis, const std::vector<int32_t>& wider);

// Indented row labels share a column for each dimension, and go on to its end.
struct IndentedHeadingRoom : HeadingRoom {
  struct Column {
    int32_t reach = 0, width = 0;
  };
  std::vector<Column> columns;
};
IndentedHeadingRoom MeasureIndentedHeadings(const RDGridObject&, const std::vector<int32_t>& wider);

}  // namespace vr
