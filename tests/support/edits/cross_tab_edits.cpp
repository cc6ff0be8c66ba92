/*
 * Builds commands that insert a cross-tab or reformat one that the report has. Both work on a
 * `VCrossTabDescription`: an insertion starts from an empty one, a reformatting from what the
 * chosen cross-tab describes. `changeGroups` and `changeStyle` then alter it by drawn choices, and
 * the command receives the result. `crossTabEdits` hands out the table of both builders.
 */
#include "designer/grids/grid_styles.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "engine/grids/object/cross_tab_object.h"
#include "support/edits/edits.h"

namespace vr {
namespace {

constexpr const char* kGroupFields[] = {"Orders.Id", "Customers.Name", "Orders.Date", "Orders.Shipped"};
constexpr const char* kSummaryFields[] = {"Orders.Amount", "Orders.Quantity", "Customers.Name"};
constexpr VRSummaryType kOperations[] = {vrSTCount, vrSTMaximum, vrSTDistinctCount};

// Leaves an empty list alone, since the range of positions would otherwise be 0 to -1.
template <class List>
void removeAny(List& list, Choices& choices) {
  if (!list.empty()) list.erase(list.begin() + choices.between(0, int32_t(list.size()) - 1));
}

ObjectInGridFmtOptions anyLook(Choices& choices) {
  ObjectInGridFmtOptions look;
  look.alignment = choices.between(vrDefaultAlign, vrRightAlign);
  if (choices.oneIn(2)) look.border.backColour = rgb(200, 220, 240);
  if (choices.oneIn(2)) look.border.SetLineStyles(vrLSSingleLine);
  if (choices.oneIn(2)) look.fontColour = rgb(0, 0, 128);
  // Sizes are in twentieths of a point, so 6 to 24 points become 120 to 480. The mask marks the
  // size as the only font attribute that is set.
  if (choices.oneIn(2)) look.font = {.mask = CFM_SIZE, .size = uint32_t(choices.between(6, 24) * 20)};
  return look;
}

// Works on an empty description too: transposing and removing then do nothing, and only the
// additions count. No minimum is kept, so an axis or the summaries may end up empty.
void changeGroups(EditedReport& report, Choices& choices, VCrossTabDescription& description) {
  if (choices.oneIn(5)) description.groups.Transpose();
  for (Axis axis : kAxes) {
    auto& groups = description.groups[axis];
    if (choices.oneIn(3)) removeAny(groups, choices);
    // The upper bound is the size itself, not size - 1, so a group can also go behind the last
    // one; in an empty list the only position is 0.
    if (choices.oneIn(3))
      groups.insert(groups.begin() + choices.between(0, int32_t(groups.size())),
                    {.options = RDGroupOptions(&report.anyValue(choices, kGroupFields), choices.between(0, 4),
                                               choices.oneIn(2) ? vrAscendingOrder : vrDescendingOrder),
                     .colour = choices.oneIn(2) ? kNoColour : rgb(255, 240, 200),
                     .alias = choices.oneIn(2) ? "Part" : ""});
    if (groups.size() > 1 && choices.oneIn(3)) std::swap(groups.front(), groups.back());
  }
  if (choices.oneIn(3)) removeAny(description.summaries, choices);
  if (choices.oneIn(3))
    description.summaries.emplace_back(&report.anyValue(choices, kSummaryFields), choices.from(kOperations));
}

// Either applies one of the ready grid styles and stops, or draws single options. The two are
// never mixed in one call.
void changeStyle(EditedReport& report, Choices& choices, VCrossTabDescription& description) {
  if (choices.oneIn(3))
    return applyGridStyle(choices.between(0, kGridStyleCount - 1), report.definition().GetFontManager(),
                          description);
  GridOptions& options = description.options;
  options.indentRowLabels = choices.oneIn(3);
  options.totalsFirst = {choices.oneIn(2), choices.oneIn(2)};
  description.showCellMargins = choices.oneIn(2);
  description.crossTab.hideGrandTotal.rows = choices.oneIn(3);
  options.lines.SetLineWidth(GridLineKind::CellsHorizontal, choices.between(0, 3) * 20);
  // These formats are appended, so those of an existing cross-tab stay in front. Their number is
  // drawn without regard to the groups, and there may be fewer or more of them than headings.
  for (Axis axis : kAxes)
    for (int32_t i = choices.between(0, 3); i > 0; --i)
      description.formats.headings[axis].push_back(
          {choices.oneIn(2), choices.oneIn(2), anyLook(choices), anyLook(choices)});
  for (int32_t i = choices.between(0, 9); i > 0; --i) description.formats.cells.push_back(anyLook(choices));
}

std::unique_ptr<QMCommand> insertCrossTab(EditedReport& report, Choices& choices) {
  VCrossTabDescription description;
  changeGroups(report, choices, description);
  changeStyle(report, choices, description);
  return std::make_unique<InsertCrossTabCommand>(report.document(), description, report.anySection(choices),
                                                 EditedReport::anyRect(choices));
}

// Null when the report has no cross-tab. The groups always go through `changeGroups`, the style is
// touched only half the time, and whatever is not drawn keeps the described value.
std::unique_ptr<QMCommand> formatCrossTab(EditedReport& report, Choices& choices) {
  std::vector<RDCrossTabObject*> crossTabs;
  for (RDReportObject* object : report.objects())
    if (auto* one = dynamic_cast<RDCrossTabObject*>(object)) crossTabs.push_back(one);
  if (crossTabs.empty()) return nullptr;
  const RDCrossTabObject& crossTab = *choices.from(crossTabs);
  VCrossTabDescription description;
  // Has to come before the changes, which edit the cross-tab's present state.
  crossTab.GetDefinition().Describe(description);
  changeGroups(report, choices, description);
  if (choices.oneIn(2)) changeStyle(report, choices, description);
  return std::make_unique<FormatCrossTabCommand>(report.document(), crossTab, description);
}

constexpr EditRow kRows[] = {
    {"insert a cross-tab", insertCrossTab},
    {"format a cross-tab", formatCrossTab},
};

}  // namespace

std::span<const EditRow> crossTabEdits() {
  return kRows;
}

}  // namespace vr
