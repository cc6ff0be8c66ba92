/*
 * Each setter hands change() whether the value differs, a code for the hosts and the step that
 * writes it, so a put with the present value records and announces nothing.
 */
#include "automation/grids/cross_tab_proxy.h"

#include "report/fields/field_definition.h"

namespace vr {

void RDCrossTabObjectProxy::SetEnableShowGrid(Ready, bool show) {
  RDCrossTabStyle& style = object().GetStyle();
  // EnableShowGrid() reads only showGrid; both copies are written together to stay equal.
  change(show != style.showGrid, ChangePageMargins,
         [&] { style.showGrid = style.options.showGridLines = show; });
}

void RDCrossTabObjectProxy::SetEnableShowCellMargins(Ready, bool show) {
  change(show != object().HasCellMargins(), ChangePageMargins, [&] { object().SetCellMargins(show); });
}

void RDCrossTabObjectProxy::setGrandTotalColour(Axis axis, uint32_t colour) {
  change(colour != grandTotalColour(axis), ChangeObjectFont,
         [&] { object().SetGrandTotalColour(axis, Color(colour)); });
}

}  // namespace vr
