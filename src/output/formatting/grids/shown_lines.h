// Which rows and columns of a grid's values are shown. The rest are totals that the design suppresses, what
// has no data, if the design leaves that out, and members of outer dimensions: they span the rows of others.
#pragma once
#include "engine/value_grids/value_grid.h"

namespace vr {

// Decides once, and keeps the answer in the row or column. Also called IsRowHidden and IsColumnHidden.
bool IsLineHidden(DSGridNode&);
// Call it before a grid is shown from its beginning: its values may be older than its style.
void ForgetHiddenLines(DSValueGrid&);

}  // namespace vr
