/*
 * Applies the user's choices for a cross-tab's look to its description: colours, aliases,
 * suppressed subtotals and grid lines while the page is open, the remaining options when it is
 * left. Rows and columns have a list each but share one selection, to which the alias and colour
 * controls belong. A typed alias is checked before another entry is selected and before the page
 * is left. On leaving, the look is compared with the one found when the page was built, and a
 * difference makes the style the custom one.
 */
#include "designer/experts/crosstab/style_page.h"

#include "designer/experts/crosstab/cross_tab_entries.h"
#include "designer/experts/crosstab/grid_lines_dialog.h"
#include "designer/fields/field_list_item.h"
#include "engine/grids/grid_condition.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {

// look() reads grid_ to fill before_, which works because grid_ is declared ahead of it.
VCrossTabLayoutPage::VCrossTabLayoutPage(CWnd* expert, VCrossTabDescription& grid, GridStyleChoice& style)
    : VWizardPageDialog(kTemplate, expert), grid_(grid), style_(style), before_(look()) {}

// ---- The style

VCrossTabLayoutPage::Look VCrossTabLayoutPage::look() const {
  Look look{grid_, {}};
  for (Axis axis : kAxes)
    for (const VCrossTabGroupDescription& group : grid_.groups[axis])
      look.colours[axis].push_back(group.colour);
  return look;
}

// Hidden grand totals and suppressed subtotals are not compared, so they leave the chosen style as
// it is.
bool VCrossTabLayoutPage::hasOtherLook() const {
  const Look now = look();
  const auto partsOf = [](const Look& l) {
    return std::tie(l.settings.showCellMargins, l.settings.grandTotalColour, l.colours);
  };
  return partsOf(now) != partsOf(before_) || !lookAlike(now.settings.options, before_.settings.options);
}

// ---- What is shown

bool VCrossTabLayoutPage::OnInitDialog() {
  lists_[Axis::Rows].SubclassDlgItem(kRows, *this);
  lists_[Axis::Columns].SubclassDlgItem(kColumns, *this);
  for (Axis axis : kAxes) listEntries(axis);
  colour_.SubclassDlgItem(kColour, *this);
  colour_.AddColor(kNoColour, resourceText(textId::noColor));
  colour_.AddStandardColors();
  colour_.SetCurSel(0);
  VWizardPageDialog::OnInitDialog();
  lists_[Axis::Columns].SetFocus();
  // False tells Windows that the focus has already been set.
  return false;
}

// Entries follow the order of the groups, so a row is also the index of its group. With two
// groups, rows 0 and 1 are groups and row 2 is the grand total.
void VCrossTabLayoutPage::listEntries(Axis axis) {
  VBackgroundColorListBox& list = lists_[axis];
  for (const VCrossTabGroupDescription& group : grid_.groups[axis]) {
    const RDFieldDefinition* field = group.options.GetConditionField();
    list.AddEntry({field ? FieldDisplayName(*field, true) : "", group.colour, nameInFormulas(group)});
  }
  const std::string grandTotal = resourceText(textId::grandTotal);
  list.AddEntry({grandTotal, grid_.grandTotalColour[axis], grandTotal});
}

void VCrossTabLayoutPage::DoDataExchange(CDataExchange& x) {
  if (x.save) {
    x.control(kAlias);  // It gets the focus if the alias is refused.
    if (!takeAlias()) x.Fail();
  }
  GridOptions& options = grid_.options;
  DDX_GridOptions(x, kGridOptions, options, grid_.showCellMargins);
  // The totals of the rows stand in a column.
  DDX_Check(x, kNoRowTotals, grid_.crossTab.hideGrandTotal.columns);
  DDX_Check(x, kNoColumnTotals, grid_.crossTab.hideGrandTotal.rows);
  if (!x.save) return;

  // An innermost group has no subtotals.
  for (Axis axis : kAxes)
    if (!grid_.groups[axis].empty()) {
      // canSuppress() is false for this group, so the user could not clear such a flag on this
      // page.
      auto& flags = grid_.groups[axis].back().options.groupFlags;
      flags[kSuppressSubtotalFlag] = flags[kSuppressLabelFlag] = false;
    }
  // A label that is indented from now on stands in the row of its subtotal, and goes with it.
  if (options.indentRowLabels && !before_.settings.options.indentRowLabels)
    for (VCrossTabGroupDescription& row : grid_.groups.rows)
      if (row.options.groupFlags[kSuppressSubtotalFlag]) row.options.groupFlags[kSuppressLabelFlag] = true;
  // Has to come last: look() reads the cross-tab anew, with the options just taken over.
  if (hasOtherLook()) style_.style = kCustomGridStyle;
}

VCrossTabGroupDescription* VCrossTabLayoutPage::group() const {
  if (!selected_) return nullptr;
  auto& groups = grid_.groups[selected_->axis];
  return selected_->row < groups.size() ? &groups[selected_->row] : nullptr;
}

bool VCrossTabLayoutPage::canSuppress() const {
  // With two groups only row 0 passes, since row 1 is the innermost group and row 2 the grand
  // total.
  return group() && selected_->row + 1 < grid_.groups[selected_->axis].size();
}

void VCrossTabLayoutPage::UpdateControls() {
  const bool isSuppressed = canSuppress() && group()->options.groupFlags[kSuppressSubtotalFlag];
  // An indented label stands in the row of its subtotal.
  const bool losesLabel = isSuppressed && selected_->axis == Axis::Rows && isChecked(kGridOptions.indent);
  setChecked(kSuppressSubtotal, isSuppressed);
  // With indented row labels the box shows checked whatever the flag says. Only the display is set
  // here, not the flag.
  setChecked(kSuppressLabel, losesLabel || (isSuppressed && group()->options.groupFlags[kSuppressLabelFlag]));
  enable(kSuppressSubtotal, canSuppress());
  enable(kSuppressLabel, isSuppressed && !losesLabel);
  enable(kAlias, group());
  enable(kColour, selected_.has_value());
  EnableGridOptions(*this, kGridOptions);
}

// ---- What the user does

intptr_t VCrossTabLayoutPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kRows, LBN_SELCHANGE): chooseEntry(Axis::Rows); return 0;
    case command(kColumns, LBN_SELCHANGE): chooseEntry(Axis::Columns); return 0;
    case command(kColour, CBN_SELCHANGE): chooseColour(); return 0;
    case command(kSuppressSubtotal): suppress(kSuppressSubtotalFlag, isChecked(kSuppressSubtotal)); return 0;
    case command(kSuppressLabel): suppress(kSuppressLabelFlag, isChecked(kSuppressLabel)); return 0;
    case command(kGridLines): editGridLines(); return 0;
  }
  return VWizardPageDialog::OnMessage(m);
}

void VCrossTabLayoutPage::chooseEntry(Axis axis) {
  const int row = lists_[axis].GetCurSel();
  if (row < 0) return;
  // The list already shows the new row, but the alias box still belongs to the old entry, so its
  // text is judged first. If it is refused, the mark goes back, and select() leaves the text in
  // place for correction because the entry is not new.
  if (takeAlias()) {
    select(Entry{axis, size_t(row)});
  } else {
    select(selected_);
    control(kAlias).SetFocus();
  }
}

void VCrossTabLayoutPage::select(std::optional<Entry> entry) {
  const bool isNew = entry != selected_;
  selected_ = entry;
  for (Axis axis : kAxes)
    lists_[axis].SetCurSel(selected_ && selected_->axis == axis ? int(selected_->row) : -1);
  // Past this point selected_ holds an entry: callers pass either a real one or the current
  // selection, which is not new.
  if (!isNew) return;
  colour_.SelectColor(lists_[selected_->axis].GetItemColor(int(selected_->row)));
  setText(kAlias, lists_[selected_->axis].GetItemKey(int(selected_->row)));
}

bool VCrossTabLayoutPage::takeAlias() {
  VCrossTabGroupDescription* named = group();
  const std::string alias = text(kAlias);
  if (!named || alias == lists_[selected_->axis].GetItemKey(int(selected_->row))) return true;
  if (alias.empty()) {
    applicationMessageBox(resourceText(textId::aliasMissing), MB_OK, this);
    return false;
  }
  // The alias must not be in use in either list. The selected row is passed for its own list, so
  // that it does not count against itself.
  for (Axis axis : kAxes)
    if (lists_[axis].FindUsedName(alias, axis == selected_->axis ? int(selected_->row) : -1) >= 0)
      return false;
  named->alias = alias;
  // The list's copy is kept in step, since later calls compare the alias box with it.
  lists_[selected_->axis].SetItemKey(int(selected_->row), alias);
  return true;
}

void VCrossTabLayoutPage::chooseColour() {
  if (!selected_) return;
  const Color colour = colour_.GetColor();
  lists_[selected_->axis].SetItemColor(int(selected_->row), colour);
  (group() ? group()->colour : grid_.grandTotalColour[selected_->axis]) = colour;
}

// Needs a selected group; UpdateControls disables both boxes when there is none.
void VCrossTabLayoutPage::suppress(size_t flag, bool on) {
  auto& flags = group()->options.groupFlags;
  flags[flag] = on;
  if (flag == kSuppressLabelFlag) return;
  // Showing the subtotal again brings back the label too. Suppressing it keeps the label's flag as
  // it was, except that an indented row label goes with its subtotal.
  flags[kSuppressLabelFlag] =
      on && (flags[kSuppressLabelFlag] || (selected_->axis == Axis::Rows && isChecked(kGridOptions.indent)));
}

void VCrossTabLayoutPage::editGridLines() {
  constexpr int32_t kEditedByHand = -1;
  // Cancel, or OK without a change, leaves gridOption alone.
  if (askForGridLines(this, grid_.options)) grid_.options.gridOption = kEditedByHand;
}

}  // namespace vr
