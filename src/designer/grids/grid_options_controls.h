// What the pages "Customize Style" of cross-tabs and of OLAP grids share: the controls of a grid's options.
#pragma once
#include "engine/grids/object/grid_options.h"
#include "platform/window/data_exchange.h"
#include "platform/window/window.h"

namespace vr {

// The ids of one template.
struct GridOptionControls {
  uint16_t cellMargins, keepTogether, repeatLabels;
  PerAxis<uint16_t> noEmpty, totalsFirst;
  uint16_t indent, indentWidth, indentUnit;
};
void DDX_GridOptions(CDataExchange&, const GridOptionControls&, GridOptions&, bool& showCellMargins);
// Some of them mean nothing while another one isn't checked.
void EnableGridOptions(const CDialog& page, const GridOptionControls&);

// Whether both agree in the options that a style sets.
bool lookAlike(const GridOptions&, const GridOptions&);

}  // namespace vr
