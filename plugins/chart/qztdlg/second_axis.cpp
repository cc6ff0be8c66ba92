/*
 * Translates between a chart type and its use of a second data axis by means of one table. A row
 * holds the three subtypes that differ only in that axis, and all three public functions look up
 * the row first. Types without a row count as having no second axis and are handed back unchanged.
 */
#include "plugins/chart/qztdlg/second_axis.h"

#include <algorithm>
#include <array>

namespace vr::chartDialogs {
namespace {

struct AxisRow {
  ChartKind kind;
  std::array<int16_t, 3> subtypes;  // by SecondAxis
};
template <class Subtype>
constexpr AxisRow row(ChartKind kind, Subtype none, Subtype shared, Subtype apart) {
  return {kind, {int16_t(none), int16_t(shared), int16_t(apart)}};
}
// The columns must follow the order of SecondAxis, whose values serve as indices. A subtype should
// stand in one row of its kind only, since the first match is used.
constexpr AxisRow kRows[] = {
    row(ChartKind::Area, AreaChart::Regular, AreaChart::SecondRegular, AreaChart::SecondRegularApart),
    row(ChartKind::Area, AreaChart::Stacked, AreaChart::SecondStacked, AreaChart::SecondStackedApart),
    row(ChartKind::Bar, BarChart::Stacked, BarChart::SecondStacked, BarChart::SecondStackedApart),
    row(ChartKind::Bar, BarChart::SideBySide, BarChart::SecondSideBySide, BarChart::SecondSideBySideApart),
    row(ChartKind::Line, LineChart::Regular, LineChart::SecondRegular, LineChart::SecondRegularApart),
    row(ChartKind::Line, LineChart::Stacked, LineChart::SecondStacked, LineChart::SecondStackedApart),
};

const AxisRow* find(ChartTypeCode type) {
  const auto found = std::ranges::find_if(kRows, [&](const AxisRow& r) {
    // Any column matches, so a type that already has a second axis finds its row too.
    return r.kind == type.kind && std::ranges::count(r.subtypes, type.subtype);
  });
  return found == std::end(kRows) ? nullptr : found;
}

}  // namespace

bool canHaveSecondAxis(ChartTypeCode type) {
  return find(type);
}
SecondAxis secondAxisOf(ChartTypeCode type) {
  const AxisRow* row = find(type);
  // The position is the answer: BarChart::SecondStacked is at 1, which is Shared.
  return row ? SecondAxis(std::ranges::find(row->subtypes, type.subtype) - row->subtypes.begin())
             : SecondAxis::None;
}
ChartTypeCode withSecondAxis(ChartTypeCode type, SecondAxis axis) {
  const AxisRow* row = find(type);
  // BarChart::SecondStackedApart with None takes column 0 and becomes BarChart::Stacked.
  return row ? ChartTypeCode{type.kind, row->subtypes[size_t(axis)]} : type;
}

}  // namespace vr::chartDialogs
