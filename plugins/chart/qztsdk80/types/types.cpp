// The types of charts that the engine knows.
#include <span>

#include "plugins/chart/qztsdk80/types/bars.h"

namespace vr::chartEngine {
namespace {

struct TypeRow {
  ChartKind kind;
  int16_t subtype;
  const ChartType& type;
};

std::span<const TypeRow> typeRows() {
  using enum Stacking;
  static const Bars sideBySide{None}, stacked{Stacked}, percent{Percent}, sideBySideApart{None, true},
      stackedApart{Stacked, true};
  constexpr auto of = [](auto subtype) {
    return int16_t(subtype);
  };
  static const TypeRow rows[] = {
      {ChartKind::Bar, of(BarChart::SideBySide), sideBySide},
      {ChartKind::Bar, of(BarChart::SecondSideBySide), sideBySide},
      {ChartKind::Bar, of(BarChart::SecondSideBySideApart), sideBySideApart},
      {ChartKind::Bar, of(BarChart::Stacked), stacked},
      {ChartKind::Bar, of(BarChart::SecondStacked), stacked},
      {ChartKind::Bar, of(BarChart::SecondStackedApart), stackedApart},
      {ChartKind::Bar, of(BarChart::Percent), percent},
  };
  return rows;
}

}  // namespace

const ChartType& typeOf(const ChartGraph& graph) {
  const ChartTypeCode code = graph.get(chartAttribute::Type);
  const auto rows = typeRows();
  for (const TypeRow& row : rows)
    if (row.kind == code.kind && row.subtype == code.subtype) return row.type;
  return rows.front().type;
}

}  // namespace vr::chartEngine
