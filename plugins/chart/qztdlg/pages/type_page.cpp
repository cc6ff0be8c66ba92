/*
 * Finds the row of chartSubtypes() that describes the chart best, shows it in a list of kinds and
 * a list of variants, and writes a newly chosen row back into the chart's look. The page does not
 * store the present choice: it is worked out from the look whenever the lists are filled. Both
 * lists are backed by vectors of row numbers, through which a selected position leads to its row.
 */
#include "plugins/chart/qztdlg/pages/type_page.h"

#include <algorithm>

#include "charts/chart/chart_types_api.h"
#include "framework/app/message.h"
#include "platform/window/controls.h"
#include "text_ids.h"

namespace vr::chartDialogs {
namespace {

namespace attribute = chartAttribute;

constexpr int16_t kDeepPie = 30;  // degrees, and percent of the radius

bool isDeepened(const ChartSubtypeRow& row) {
  return row.has(DeepTrait | SlantedTrait);
}

// How well a row describes the chart: 0 is not at all. Several rows can have the chart's type and differ only
// in depth, markers or the number of values.
int likeness(const ChartSubtypeRow& row, const GraphLook& look) {
  // Another subtype of the same kind scores 1. The exact type scores 2, and one more for each of
  // depth, markers and extra values that agrees, so a full match has 5.
  const ChartTypeCode type = look.type();
  if (row.code.kind != type.kind) return 0;
  if (row.code != type) return 1;
  const bool isDeep = look.get(IsPie(type) ? attribute::PieTilt : attribute::DepthEffect) > 0;
  const bool isMarked = look.get(attribute::MarkersShown).value != kMarkersHidden;
  // The markers agree when exactly one of "shown" and "hides them" is true, hence the `!=`.
  return 2 + (isDeep == isDeepened(row)) + (isMarked != row.hidesMarkers()) +
         (look.get(attribute::ExtraValues) == row.extraValues());
}

// The row that describes the chart best.
size_t presentType(const GraphLook& look) {
  const auto rows = chartSubtypes();
  // Of equal scores the first row wins, so the order of the table matters. If no row has the
  // chart's kind, all score 0 and row 0 is taken.
  const auto found =
      std::ranges::max_element(rows, {}, [&](const ChartSubtypeRow& row) { return likeness(row, look); });
  return size_t(found - rows.begin());
}

// Sets what likeness() reads, so that the row can be recognised afterwards. Kinds that are neither
// pies nor have axes get no depth and no markers.
void apply(const ChartSubtypeRow& row, const GraphLook& look) {
  look.set(attribute::Type, row.code);
  look.set(attribute::ExtraValues, row.extraValues());
  look.set(attribute::HasExtraValues, row.extraValues() > 0);
  if (IsPie(row.code)) {
    look.set(attribute::PieTilt, isDeepened(row) ? kDeepPie : 0);
    look.set(attribute::PieThickness, isDeepened(row) ? kDeepPie : 0);
  } else if (HasAxes(row.code)) {
    look.set(attribute::DepthEffect, isDeepened(row));
    look.set(attribute::MarkersShown, {.value = row.hidesMarkers() ? kMarkersHidden : kMarkersShown});
  }
}

}  // namespace

TypePage::TypePage(EditedChart& chart, ChartTypesOffered offered)
    : ChartPage(kTemplate, chart), offered_(offered) {
  const GraphLook look = chart.look();
  // The box means the opposite of the attribute, so both directions negate it.
  bindCheck(kHorizontal, {[=] { return !look.get(attribute::IsVertical); },
                          [=](bool lies) {
                            look.set(attribute::IsVertical, !lies);
                          }});
}

void TypePage::DoDataExchange(CDataExchange& x) {
  ChartPage::DoDataExchange(x);
  // Nothing is left to save here: choose() writes a selection to the chart at once.
  if (x.save) return;
  const auto rows = chartSubtypes();
  const ChartType present = rows[presentType(chart_.look())].type;
  auto& list = control<CListBox>(kKinds);
  list.ResetContent();
  kinds_.clear();
  for (size_t row = 0; row < rows.size(); ++row) {
    const ChartType type = rows[row].type;
    // Rows of one type must be neighbours in the table, or the type would be listed twice.
    const bool isFirst = !row || rows[row - 1].type != type;
    if (!isFirst || (offered_ == kTypesOfSameKind && type != present)) continue;
    // Entries must keep the order of the list, as choose() uses the selected position as an index.
    kinds_.push_back(row);
    // The texts must have consecutive ids in the order of ChartType.
    const int place = list.AddString(resourceText(textId::chartTypes + uint32_t(type)));
    if (type == present) list.SetCurSel(place);
  }
  showVariants();
}

void TypePage::showVariants() {
  const auto rows = chartSubtypes();
  const size_t present = presentType(chart_.look());
  auto& list = control<CListBox>(kVariants);
  list.ResetContent();
  variants_.clear();
  for (size_t row = 0; row < rows.size(); ++row) {
    if (rows[row].type != rows[present].type) continue;
    variants_.push_back(row);
    const int place = list.AddString(resourceText(rows[row].name));
    if (row == present) list.SetCurSel(place);
  }
}

void TypePage::UpdateControls() {
  enable(kHorizontal, HasAxes(chart_.type()));
}

intptr_t TypePage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kKinds, LBN_SELCHANGE):
      // This has to come first, because showVariants() reads the new type from the look.
      choose(kinds_, kKinds);
      showVariants();
      return 0;
    case command(kVariants, LBN_SELCHANGE): choose(variants_, kVariants); return 0;
  }
  return ChartPage::OnMessage(m);
}

void TypePage::choose(const std::vector<size_t>& rows, uint16_t list) {
  // A negative row, as for no selection, becomes a huge size_t and is turned away by the next
  // line.
  const size_t selected = size_t(selectedRow(list));
  if (selected >= rows.size()) return;
  apply(chartSubtypes()[rows[selected]], chart_.look());
  chart_.onChanged();
}

}  // namespace vr::chartDialogs
