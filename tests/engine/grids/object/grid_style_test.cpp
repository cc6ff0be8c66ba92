/*
 * Checks a cross-tab's style on its own, with no report or grid around it. A helper builds a style
 * that departs from the defaults, and the cases send it through an archive and back, pivot its
 * axes and fill it from a description; the last case looks up formats by position. Starting from
 * changed values matters, because a setting lost on the way would otherwise still compare equal.
 */
#include "engine/grids/object/grid_style.h"

#include "engine/grids/cross_tab_description.h"
#include "support/stored.h"

using namespace vr;
using namespace stored;

namespace {

// Every switch and number differs from its default.
RDCrossTabStyle changedStyle() {
  RDCrossTabStyle style;
  style.showGrid = false;
  GridOptions& o = style.options;
  o.showGridLines = false;
  o.gridOption = -1;
  o.repeatRowLabels = o.suppressEmpty.rows = o.totalsFirst.columns = o.indentRowLabels = true;
  o.keepColumnsTogether = false;
  o.rowLabelIndent = 360;
  style.crossTab = {.hideGrandTotal = {.rows = false, .columns = true},
                    .totalLabelWidth = 1440,
                    .secondTotalLabelWidth = 900};
  return style;
}

}  // namespace

TEST_CASE("A style is archived without its lines and formats") {
  const RDCrossTabStyle style = changedStyle();
  const std::string bytes = asArchive([&](QMArchive& archive) { return style.StoreToArchive(archive); });
  // Numbers lie low byte first: the indent of 360 is 68 01 00 00, and the total label widths are
  // A0 05 00 00 for 1440 and 84 03 00 00 for 900.
  CHECK(bytes == hex("00 00 00 00 FF FF FF FF 01 00 00 00 01 00 00 00 00 00 01 00 01 00 68 01 00 00"
                     "01 00 00 00 A0 05 00 00 84 03 00 00 00 00 00 00 00 00 00 00"));
  RDCrossTabStyle read;
  CHECK(fromArchive(bytes, [&](QMArchive& archive) { return read.LoadFromArchive(archive); }) == 0);
  CHECK(read.options == style.options);
  CHECK(read.crossTab == style.crossTab);
  CHECK_FALSE(read.showGrid);
  // Thirty bytes end just before the width 1440, so loading runs out of data and must return a
  // code other than 0.
  CHECK(fromArchive(bytes.substr(0, 30), [&](QMArchive& archive) { return read.LoadFromArchive(archive); }) !=
        0);
}

TEST_CASE("A pivot exchanges what belongs to rows and to columns") {
  RDCrossTabStyle style = changedStyle();
  style.options.lines.SetLineWidth(GridLineKind::CellsBottom, 40);
  const GridOptions before = style.options;
  style.Transpose();
  CHECK(style.options.suppressEmpty.columns);
  CHECK(style.options.totalsFirst.rows);
  CHECK(style.options.lines.GetStoredWidth(GridLineKind::CellsRight) == 40);
  CHECK(style.HidesGrandTotal(Axis::Rows));
  CHECK_FALSE(style.HidesGrandTotal(Axis::Columns));
  CHECK(style.GetTotalLabelWidth() == 900);  // since row labels are indented
  // A second pivot must undo the first, line widths included, since the copy to compare with was
  // taken after the width of 40 was set.
  style.Transpose();
  CHECK(style.options == before);
  CHECK(style.GetTotalLabelWidth() == 1440);
}

TEST_CASE("A description gives the style all but the second total label width") {
  CrossTabDescription description;
  static_cast<CrossTabSettings&>(description) = {.options = changedStyle().options,
                                                 .crossTab = changedStyle().crossTab};
  RDCrossTabStyle style;
  style.ApplyDescription(description);
  CHECK(style.options == description.options);
  CHECK_FALSE(style.showGrid);
  CHECK(style.GetTotalLabelWidth() == 1440);
  // The description carries 900 here, which must not reach the style.
  CHECK(style.crossTab.secondTotalLabelWidth == -1);
}

TEST_CASE("Formats are given by class of position") {
  GridFormats formats;
  // Each format has its own index as its alignment, so the checks tell which of the five was
  // picked.
  for (int32_t i = 0; i < 5; ++i) formats.cells.emplace_back().alignment = i;
  formats.headings.rows.resize(2);
  CHECK(formats.GetCell(0, 7)->alignment == 2);
  CHECK(formats.GetCell(1, 1)->alignment == 4);
  CHECK_FALSE(formats.GetCell(5, 0));
  CHECK(formats.GetHeading(Axis::Rows, 1) == &formats.headings.rows[1]);
  CHECK_FALSE(formats.GetHeading(Axis::Rows, 9));
}
