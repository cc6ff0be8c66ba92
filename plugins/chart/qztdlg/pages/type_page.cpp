#include "plugins/chart/qztdlg/pages/type_page.h"

#include <algorithm>

#include "framework/app/message.h"
#include "platform/window/controls.h"
#include "text_ids.h"

namespace vr::chartDialogs {
namespace {

namespace attribute = chartAttribute;

enum Depth : bool { Flat, Deep };
enum Markers : bool { Plain, Marked };

struct TypeRow {
  uint16_t kind;  // 0 is the first of the texts `chartTypes`
  uint32_t variantText;
  ChartTypeCode code;
  Depth depth = Flat;
  Markers markers = Marked;
  int16_t extraValues = 0;
};

enum : uint16_t { Bar, Line, Area, Pie, Doughnut, Riser, Surface, Scatter, Radar, Bubble, Stock };

template <class Subtype>
constexpr ChartTypeCode code(ChartKind kind, Subtype subtype) {
  return {kind, int16_t(subtype)};
}

constexpr TypeRow kTypes[] = {
    {Bar, textId::variantSideBySide, code(ChartKind::Bar, BarChart::SideBySide)},
    {Bar, textId::variantStacked, code(ChartKind::Bar, BarChart::Stacked)},
    {Bar, textId::variantPercent, code(ChartKind::Bar, BarChart::Percent)},
    {Bar, textId::variantDeepSideBySide, code(ChartKind::Bar, BarChart::SideBySide), Deep},
    {Bar, textId::variantDeepStacked, code(ChartKind::Bar, BarChart::Stacked), Deep},
    {Bar, textId::variantDeepPercent, code(ChartKind::Bar, BarChart::Percent), Deep},
    {Line, textId::variantRegular, code(ChartKind::Line, LineChart::Regular), Flat, Plain},
    {Line, textId::variantStacked, code(ChartKind::Line, LineChart::Stacked), Flat, Plain},
    {Line, textId::variantPercent, code(ChartKind::Line, LineChart::Percent), Flat, Plain},
    {Line, textId::variantMarked, code(ChartKind::Line, LineChart::Regular)},
    {Line, textId::variantMarkedStacked, code(ChartKind::Line, LineChart::Stacked)},
    {Line, textId::variantMarkedPercent, code(ChartKind::Line, LineChart::Percent)},
    {Area, textId::variantStacked, code(ChartKind::Area, AreaChart::Stacked)},
    {Area, textId::variantPercent, code(ChartKind::Area, AreaChart::Percent)},
    {Area, textId::variantDeepStacked, code(ChartKind::Area, AreaChart::Stacked), Deep},
    {Area, textId::variantDeepPercent, code(ChartKind::Area, AreaChart::Percent), Deep},
    {Pie, textId::variantRegular, code(ChartKind::Pie, PieChart::Pie)},
    {Pie, textId::variantDeep, code(ChartKind::Pie, PieChart::Pie), Deep},
    {Pie, textId::variantSeveral, code(ChartKind::Pie, PieChart::Pies), Deep},
    {Pie, textId::variantProportional, code(ChartKind::Pie, PieChart::ProportionalPies), Deep},
    {Doughnut, textId::variantRegular, code(ChartKind::Pie, PieChart::Doughnut), Deep},
    {Doughnut, textId::variantSeveral, code(ChartKind::Pie, PieChart::Doughnuts), Deep},
    {Doughnut, textId::variantProportional, code(ChartKind::Pie, PieChart::ProportionalDoughnuts), Deep},
    {Riser, textId::variantBars, code(ChartKind::ThreeD, ThreeDChart::Bars)},
    {Riser, textId::variantPyramids, code(ChartKind::ThreeD, ThreeDChart::Pyramids)},
    {Riser, textId::variantOctagons, code(ChartKind::ThreeD, ThreeDChart::Octagons)},
    {Riser, textId::variantCutCorners, code(ChartKind::ThreeD, ThreeDChart::CutCorners)},
    {Surface, textId::variantRegular, code(ChartKind::ThreeD, ThreeDChart::Surface)},
    {Surface, textId::variantWithSides, code(ChartKind::ThreeD, ThreeDChart::SurfaceWithSides)},
    {Surface, textId::variantHoneycomb, code(ChartKind::ThreeD, ThreeDChart::Honeycomb)},
    {Scatter, textId::variantRegular, code(ChartKind::Special, SpecialChart::Scatter), Flat, Marked, 1},
    {Radar, textId::variantRegular, code(ChartKind::Special, SpecialChart::Radar)},
    {Radar, textId::variantStacked, code(ChartKind::Special, SpecialChart::StackedRadar)},
    {Bubble, textId::variantRegular, code(ChartKind::Special, SpecialChart::Bubble), Flat, Marked, 2},
    {Stock, textId::variantHighLow, code(ChartKind::Special, SpecialChart::Stock), Flat, Marked, 1},
    {Stock, textId::variantOpenClose, code(ChartKind::Special, SpecialChart::Stock), Flat, Marked, 3},
};

constexpr int16_t kDeepPie = 30;  // degrees, and percent of the radius

// How well a row describes the chart: 0 is not at all.
int likeness(const TypeRow& row, const GraphLook& look) {
  const ChartTypeCode type = look.type();
  if (row.code.kind != type.kind) return 0;
  if (row.code != type) return 1;
  const bool isDeep = look.get(IsPie(type) ? attribute::PieTilt : attribute::DepthEffect) > 0;
  const bool isMarked = look.get(attribute::MarkersShown).value != kMarkersHidden;
  return 2 + (isDeep == row.depth) + (isMarked == row.markers) +
         (look.get(attribute::ExtraValues) == row.extraValues);
}

size_t presentType(const GraphLook& look) {
  const auto found =
      std::ranges::max_element(kTypes, {}, [&](const TypeRow& row) { return likeness(row, look); });
  return size_t(found - kTypes);
}

void apply(const TypeRow& row, const GraphLook& look) {
  look.set(attribute::Type, row.code);
  look.set(attribute::ExtraValues, row.extraValues);
  look.set(attribute::HasExtraValues, row.extraValues > 0);
  if (IsPie(row.code)) {
    look.set(attribute::PieTilt, row.depth ? kDeepPie : 0);
    look.set(attribute::PieThickness, row.depth ? kDeepPie : 0);
  } else if (HasAxes(row.code)) {
    look.set(attribute::DepthEffect, row.depth);
    look.set(attribute::MarkersShown, {.value = row.markers ? kMarkersShown : kMarkersHidden});
  }
}

}  // namespace

TypePage::TypePage(EditedChart& chart, ChartTypesOffered offered)
    : ChartPage(kTemplate, chart), offered_(offered) {
  const GraphLook look = chart.look();
  bindCheck(kHorizontal, {[=] { return !look.get(attribute::IsVertical); },
                          [=](bool lies) {
                            look.set(attribute::IsVertical, !lies);
                          }});
}

void TypePage::DoDataExchange(CDataExchange& x) {
  ChartPage::DoDataExchange(x);
  if (x.save) return;
  const uint16_t present = kTypes[presentType(chart_.look())].kind;
  auto& list = control<CListBox>(kKinds);
  list.ResetContent();
  kinds_.clear();
  for (size_t row = 0; row < std::size(kTypes); ++row) {
    const uint16_t kind = kTypes[row].kind;
    const bool isFirst = !row || kTypes[row - 1].kind != kind;
    if (!isFirst || (offered_ == kTypesOfSameKind && kind != present)) continue;
    kinds_.push_back(row);
    const int place = list.AddString(resourceText(textId::chartTypes + kind));
    if (kind == present) list.SetCurSel(place);
  }
  showVariants();
}

void TypePage::showVariants() {
  const size_t present = presentType(chart_.look());
  auto& list = control<CListBox>(kVariants);
  list.ResetContent();
  variants_.clear();
  for (size_t row = 0; row < std::size(kTypes); ++row) {
    if (kTypes[row].kind != kTypes[present].kind) continue;
    variants_.push_back(row);
    const int place = list.AddString(resourceText(kTypes[row].variantText));
    if (row == present) list.SetCurSel(place);
  }
}

void TypePage::UpdateControls() {
  enable(kHorizontal, HasAxes(chart_.type()));
}

intptr_t TypePage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kKinds, LBN_SELCHANGE):
      choose(kinds_, kKinds);
      showVariants();
      return 0;
    case command(kVariants, LBN_SELCHANGE): choose(variants_, kVariants); return 0;
  }
  return ChartPage::OnMessage(m);
}

void TypePage::choose(const std::vector<size_t>& rows, uint16_t list) {
  const size_t selected = size_t(selectedRow(list));
  if (selected >= rows.size()) return;
  apply(kTypes[rows[selected]], chart_.look());
  chart_.onChanged();
}

}  // namespace vr::chartDialogs
