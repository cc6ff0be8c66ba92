/*
 * Moves a grid's options between the controls of a dialog and GridOptions, greys out controls that
 * depend on a check box, and compares two sets of options.
 */
#include "designer/grids/grid_options_controls.h"

#include <cstdlib>
#include <tuple>

#include "designer/common/measurement.h"
#include "framework/dialogs/dialog_base.h"

namespace vr {

void DDX_GridOptions(CDataExchange& x, const GridOptionControls& ids, GridOptions& options,
                     bool& showCellMargins) {
  // At 1440 twips an inch this is 16 inches.
  constexpr int32_t kWidestIndent = 23040;  // twips
  DDX_Check(x, ids.cellMargins, showCellMargins);
  DDX_Check(x, ids.keepTogether, options.keepColumnsTogether);
  DDX_Check(x, ids.repeatLabels, options.repeatRowLabels);
  for (Axis axis : kAxes) {
    DDX_Check(x, ids.noEmpty[axis], options.suppressEmpty[axis]);
    DDX_Check(x, ids.totalsFirst[axis], options.totalsFirst[axis]);
  }
  DDX_Check(x, ids.indent, options.indentRowLabels);
  DDX_MeasurementUnit(x, ids.indentUnit);
  // With the box unchecked the width is neither read nor checked on saving, so the grid keeps its
  // former indent.
  if (x.save && !options.indentRowLabels) return;
  int32_t indent = options.rowLabelIndent;
  DDX_Measurement(x, ids.indentWidth, indent);
  if (x.save) DDV_MeasurementRange(x, indent, 0, kWidestIndent);
  options.rowLabelIndent = indent;
}

void EnableGridOptions(const CDialog& page, const GridOptionControls& ids) {
  const auto control = [&](uint16_t id) -> CWnd& {
    return dialog_base::control(page, id);
  };
  control(ids.repeatLabels).EnableWindow(dialog_base::isChecked(control(ids.keepTogether)));
  for (const uint16_t id : {ids.indentWidth, ids.indentUnit})
    control(id).EnableWindow(dialog_base::isChecked(control(ids.indent)));
}

// Margins, suppressed empty rows or columns, repeated labels and columns kept together are left
// out of the comparison. An indent of 432 twips matches 431 to 433, since converting to the user's
// unit and back may round.
bool lookAlike(const GridOptions& a, const GridOptions& b) {
  constexpr int32_t kRounding = 1;  // twips by which a typed indent may differ
  const auto partsOf = [](const GridOptions& o) {
    return std::tie(o.totalsFirst, o.indentRowLabels, o.showGridLines, o.lines);
  };
  return partsOf(a) == partsOf(b) && std::abs(a.rowLabelIndent - b.rowLabelIndent) <= kRounding;
}

}  // namespace vr
