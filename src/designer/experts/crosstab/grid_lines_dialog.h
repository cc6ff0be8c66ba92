// The dialog for the lines of a cross-tab or an OLAP grid.
#pragma once
#include "engine/grids/object/grid_options.h"

namespace vr {

class CWnd;

// Changes the lines, and whether they are shown at all. An OLAP grid's lines say `withoutGrandTotal`. False:
// the user has cancelled or changed nothing.
bool askForGridLines(CWnd* parent, GridOptions&);

}  // namespace vr
