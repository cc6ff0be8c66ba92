/*
 * Binds check boxes, numbers and formats to the scales and grid lines of the edited graph.
 * ScalePage sets up what flat and 3-D charts have in common; the derived pages tell it which
 * attributes to use and how to read and write the divisions, then add their own grid lines. The
 * bindings work on the graph through GraphLook and keep no values of their own. Divisions and grid
 * lines of a flat axis share one record, so a change to one must carry the others along.
 */
#include "plugins/chart/qztdlg/pages/axis_pages.h"

namespace vr::chartDialogs {
namespace {

namespace attribute = chartAttribute;

constexpr int32_t kMostDivisions = 100;
// Each of these holds a switch per axis, indexed by the number of the axis.
constexpr ChartAttribute<ChartIndexedValue> kWalls[] = {attribute::FloorLines3D, attribute::LeftLines3D,
                                                        attribute::RightLines3D};

constexpr ChartAttribute<ChartAxisLines> linesOf(DataAxis axis) {
  return axis == DataAxis::First ? attribute::DataLines : attribute::SecondDataLines;
}
ScaleAttributes scaleOf(DataAxis axis) {
  if (axis == DataAxis::First)
    return {attribute::DataNeedsNoZero, attribute::DataRange, {attribute::DataFormat}};
  return {attribute::SecondDataNeedsNoZero, attribute::SecondDataRange, {attribute::SecondDataFormat}};
}

}  // namespace

// ---- Any scale

ScalePage::ScalePage(uint16_t templateId, EditedChart& chart, const ScaleAttributes& scale,
                     Bound<ChartDivision> divisions)
    : ChartPage(templateId, chart) {
  bindCheck(kNeedsNoZero, flag(scale.needsNoZero));
  // The manual flag, the minimum and the maximum are fields of one record. Each control changes
  // its own field, so the limits outlast switching the manual range off.
  bindCheck(kManualRange, fieldOf<ChartValueRange, bool>(
                              scale.range, [](const ChartValueRange& r) { return r.manual != 0; },
                              [](ChartValueRange& r, bool on) { r.manual = on; }));
  bindDecimal(kMinimum, fieldOf<ChartValueRange, double>(
                            scale.range, [](const ChartValueRange& r) { return r.minimum; },
                            [](ChartValueRange& r, double value) { r.minimum = value; }));
  bindDecimal(kMaximum, fieldOf<ChartValueRange, double>(
                            scale.range, [](const ChartValueRange& r) { return r.maximum; },
                            [](ChartValueRange& r, double value) { r.maximum = value; }));
  // Method 0 leaves the divisions to the engine. The number is written back unchanged, so {1, 8}
  // becomes {0, 8} when the box is cleared, and 8 returns when it is checked again.
  bindCheck(kManualDivisions, {[=] { return divisions.get().method != 0; },
                               [=](bool on) {
                                 divisions.set({on, divisions.get().number});
                               }});
  bindNumber(kDivisions, 0, kMostDivisions,
             Bound<int32_t>{[=]() -> int32_t { return divisions.get().number; },
                            [=](int32_t number) {
                              // The method is kept here, as the number is above. The cast loses
                              // nothing for numbers from 0 to kMostDivisions.
                              divisions.set({divisions.get().method, int16_t(number)});
                            }});
  // One control serves the whole list: a flat axis gives one format, the 3-D page gives those of
  // both data axes.
  bindFormat(kFormat, scale.formats);
}

void ScalePage::UpdateControls() {
  enable({kMinimum, kMaximum}, isChecked(kManualRange));
  enable(kDivisions, isChecked(kManualDivisions));
}

// ---- A data axis of a flat chart

DataAxisPage::DataAxisPage(EditedChart& chart, DataAxis axis)
    : ScalePage(axis == DataAxis::First ? kFirst : kSecond, chart, scaleOf(axis),
                {[look = chart.look(), axis]() -> ChartDivision {
                   // These functions are built before the base class exists, so they hold a
                   // GraphLook of their own instead of using chart_.
                   const ChartAxisLines lines = look.get(linesOf(axis));
                   return {lines.divisionMethod, lines.divisionNumber};
                 },
                 [look = chart.look(), axis](const ChartDivision& division) {
                   // The record also has the grid lines of the axis. It is read afresh and written
                   // back whole, or setting the divisions would reset them.
                   ChartAxisLines lines = look.get(linesOf(axis));
                   lines.divisionMethod = division.method;
                   lines.divisionNumber = division.number;
                   look.set(linesOf(axis), lines);
                 }}) {
  bindCheck(kMajorLines, fieldOf<ChartAxisLines, bool>(
                             linesOf(axis), [](const ChartAxisLines& l) { return l.majorGridlines != 0; },
                             [](ChartAxisLines& l, bool on) { l.majorGridlines = on; }));
  bindCheck(kMinorLines, fieldOf<ChartAxisLines, bool>(
                             linesOf(axis), [](const ChartAxisLines& l) { return l.minorGridlines != 0; },
                             [](ChartAxisLines& l, bool on) { l.minorGridlines = on; }));
}

void DataAxisPage::UpdateControls() {
  if (HasAxes(chart_.type())) return ScalePage::UpdateControls();
  // The base version is skipped here, since it would enable the limits and the divisions again
  // wherever their boxes are checked.
  for (CWnd* control : children()) control->EnableWindow(false);  // A pie has no scale.
}

// ---- The axes of a 3-D chart

SolidAxesPage::SolidAxesPage(EditedChart& chart)
    : ScalePage(kTemplate, chart,
                {attribute::DataNeedsNoZero,
                 attribute::DataRange3D,
                 {attribute::DataFormat, attribute::SecondDataFormat}},
                {[look = chart.look()] { return look.get(attribute::DataDivision3D); },
                 [look = chart.look()](const ChartDivision& division) {
                   look.set(attribute::DataDivision3D, division);
                 }}) {
  const GraphLook look = chart.look();
  // The lines of an axis run over several walls, and are switched on all together: -1 shows them, 0 hides
  // them.
  auto linesOf = [=](ChartAxis axis) {
    const auto index = int16_t(axis);
    return Bound<bool>{[=] {
                         // The box is checked when at least one wall shows the lines. With 0, -1,
                         // 0 on the three walls it is checked, and clearing it writes 0 to all
                         // three.
                         return std::ranges::any_of(
                             kWalls, [&](const auto& wall) { return look.getIndexed(wall, index) != 0; });
                       },
                       [=](bool on) {
                         for (const auto& wall : kWalls) look.set(wall, {index, int16_t(on ? -1 : 0)});
                       }};
  };
  bindCheck(kGroupLines, linesOf(ChartAxis::Groups));
  bindCheck(kDataLines, linesOf(ChartAxis::Data));
  bindCheck(kSeriesLines, linesOf(ChartAxis::Series));
}

}  // namespace vr::chartDialogs
