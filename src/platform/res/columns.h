// The columns that the rows of a block stand in, and the distances between them.
//
// Rows that line up share their columns. A place takes one column, but for two cases: the last place of a
// short row goes on to the edge, and the place before a picture button reaches to the column of such buttons.
// Widths are in dialog units.
#pragma once
#include <vector>

#include "platform/res/layout.h"

namespace vr {

struct LayoutColumn {
  int gap = 0;  // to the column before it
  int width = 0;
  int button = 0;  // the width of the buttons in it
  bool grows = false;
};
struct ColumnSpan {
  size_t first, last;
};
struct RowColumns {
  std::vector<LayoutColumn> columns;
  std::vector<ColumnSpan> spans;  // one for each place of the row
  int width() const;
  bool grows() const;
};

// The narrowest columns for each row of a block whose parts know their least widths.
std::vector<RowColumns> columnsOf(const LayoutPart& block);
int widthOfColumns(const std::vector<LayoutColumn>&, ColumnSpan);  // with the gaps between them

}  // namespace vr
