// The values of a cross-tab, as a person would write them down.
#pragma once
#include "engine/value_grids/cross_tab_grid.h"

namespace vr {

// What heads a row or column: "Chile", "1/1/2000", "Total"; "none" for no value.
std::string labelOf(const DSGridNode&);
// A value that heads a row, or that a formula gets; "none" for an empty one.
std::string textOf(const DSDataValue*);
// The first summary by default, with numbers in hundredths.
std::string valueOf(const DSGridCell&, size_t summary = 0);
// The columns, then each row: "2000 2001 Total, Chile 1 - 1, Total 1 - 1". "-" stands where there are no
// data.
std::string textOf(DSValueGrid& crossTab, const char* between = ", ");

}  // namespace vr
