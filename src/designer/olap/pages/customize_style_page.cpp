// Customize Style: what the gallery of styles sets as a whole, one by one, and the colour and name of each
// row and column.
#include <algorithm>

#include "designer/experts/crosstab/background_colour_list.h"
#include "designer/experts/crosstab/grid_lines_dialog.h"
#include "designer/format/colour_combo.h"
#include "designer/grids/grid_options_controls.h"
#include "designer/olap/expert/expert_page.h"
#include "dialogs/olap-grid-expert.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// Works on grid_, a copy of the expert's options. RefreshPage fills the copy and the two lists
// from the data, and ApplyPage puts the copy back. The colour box and the alias field serve both
// lists and always edit the entry in selected_. A colour is taken at once, but an alias only when
// the user goes to another entry or the page is saved, which is why both ways lead through
// takeAlias.
class VOLAPCustomizeStylePage : public VOLAPExpertPage {
 public:
  VOLAPCustomizeStylePage(CWnd* expert, OLAPGridExpertData& data)
      : VOLAPExpertPage(kTemplate, expert, data) {}
  ErrorCode RefreshPage() override;

 private:
  using enum olapStylePage::Id;
  // Tells the shared functions for grid options which controls of this page to load, save and
  // enable.
  static constexpr GridOptionControls kGridOptions{.cellMargins = kCellMargins,
                                                   .keepTogether = kKeepTogether,
                                                   .repeatLabels = kRepeatLabels,
                                                   // for rows and for columns
                                                   .noEmpty = {kNoEmptyRows, kNoEmptyColumns},
                                                   .totalsFirst = {kRowTotalsFirst, kColumnTotalsFirst},
                                                   .indent = kIndent,
                                                   .indentWidth = kIndentWidth,
                                                   .indentUnit = kIndentUnit};

  // A row of one of the lists: a generation of a dimension.
  struct Entry {
    Axis axis;
    // Counted through all dimensions of the axis, so it is also the position under which grid_
    // keeps the colour and the alias.
    int row;
    bool operator==(const Entry&) const = default;
  };

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  ErrorCode ApplyPage() override;

  void listEntries(Axis);
  void select(Entry);
  void chooseEntry(Axis);
  bool takeAlias();  // False: the user was told what is wrong with it.
  void chooseColour();

  OLAPGridOptions grid_;
  PerAxis<VBackgroundColorListBox> lists_;
  VColorComboBox colour_;
  // One entry for both lists together. It is empty until RefreshPage has made its first selection.
  std::optional<Entry> selected_;
};

// Whether two sets of options look different, also by the colours of their rows and columns.
bool lookDifferent(const OLAPGridOptions& a, const OLAPGridOptions& b) {
  // Aliases are not compared here, so a new name alone does not count as a different look.
  if (a.showCellMargins != b.showCellMargins || !lookAlike(a.style, b.style)) return true;
  return std::ranges::any_of(kAxes, [&](Axis axis) {
    // The two sets may hold different numbers of colours. With 2 and 4, positions 0 to 3 are
    // compared, so GetColour must also answer for positions past the end of the shorter one.
    const size_t count = std::max(a.colours[axis].size(), b.colours[axis].size());
    for (size_t i = 0; i < count; ++i)
      if (a.GetColour(axis, i) != b.GetColour(axis, i)) return true;
    return false;
  });
}

// ---- What is shown

bool VOLAPCustomizeStylePage::OnInitDialog() {
  lists_[Axis::Rows].SubclassDlgItem(kRows, *this);
  lists_[Axis::Columns].SubclassDlgItem(kColumns, *this);
  colour_.SubclassDlgItem(kColour, *this);
  colour_.AddColor(kNoColour, resourceText(textId::noColor));
  colour_.AddStandardColors();
  // The base class comes last, so that the lists and the colour box are ready for whatever it does
  // with the page.
  return VOLAPExpertPage::OnInitDialog();
}

ErrorCode VOLAPCustomizeStylePage::RefreshPage() {
  grid_ = data().choice().options;
  for (Axis axis : kAxes) listEntries(axis);
  UpdateData(false);
  // select is called directly, not by way of chooseEntry: the alias field may still hold the text
  // of an entry from before the refresh, which must not be taken into the refilled lists.
  select({Axis::Columns, 0});
  UpdateControls();
  lists_[Axis::Columns].SetFocus();
  return 0;
}

// A row without an alias offers its name as one.
void VOLAPCustomizeStylePage::listEntries(Axis axis) {
  lists_[axis].DeleteAllEntries();
  // Runs on from one dimension to the next. With dimensions of 2 and 3 generations, the first has
  // positions 0 and 1 and the second 2 to 4, the same as the rows in the list.
  size_t position = 0;
  for (const auto& selection : data().choice().dimensions[axis])
    for (size_t i = 0; i < selection->GetGenerationCount(); ++i, ++position) {
      BackgroundColorEntry entry(selection->dimension, int(selection->firstGeneration + i));
      entry.colour = grid_.GetColour(axis, position);
      if (const std::string alias = grid_.GetAlias(axis, position); !alias.empty()) entry.key = alias;
      lists_[axis].AddEntry(std::move(entry));
    }
}

void VOLAPCustomizeStylePage::DoDataExchange(CDataExchange& x) {
  if (x.save) {
    x.control(kAlias);  // Fail leads the user there.
    // The alias being typed has not been stored yet, since that otherwise happens only on a change
    // of entry. Without this step the last one would be lost.
    if (!takeAlias()) x.Fail();
  }
  DDX_GridOptions(x, kGridOptions, grid_.style, grid_.showCellMargins);
}

void VOLAPCustomizeStylePage::UpdateControls() {
  enable({kColour, kAlias}, selected_.has_value());
  EnableGridOptions(*this, kGridOptions);
}

// ---- What the user does

intptr_t VOLAPCustomizeStylePage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kRows, LBN_SELCHANGE): chooseEntry(Axis::Rows); return 0;
    case command(kColumns, LBN_SELCHANGE): chooseEntry(Axis::Columns); return 0;
    case command(kColour, CBN_SELCHANGE): chooseColour(); return 0;
    // The grid lines are changed in the page's copy, so they reach the expert's options only
    // through ApplyPage.
    case command(kGridLines): askForGridLines(this, grid_.style); return 0;
  }
  return VOLAPExpertPage::OnMessage(m);
}

void VOLAPCustomizeStylePage::chooseEntry(Axis axis) {
  // The list has already moved its mark, while selected_ still names the entry that the alias
  // field belongs to. That alias is taken first; if it is refused, takeAlias has itself selected
  // the entry to show, and the user's choice is dropped.
  const int row = lists_[axis].GetCurSel();
  if (row >= 0 && takeAlias()) select({axis, row});
}

void VOLAPCustomizeStylePage::select(Entry entry) {
  selected_ = entry;
  // A row of -1 clears the mark in the other list, so only one entry is marked in both. Setting
  // the mark from code sends no LBN_SELCHANGE, so this does not lead back into chooseEntry.
  for (Axis axis : kAxes) lists_[axis].SetCurSel(axis == entry.axis ? entry.row : -1);
  colour_.SelectColor(lists_[entry.axis].GetItemColor(entry.row));
  setText(kAlias, lists_[entry.axis].GetItemKey(entry.row));
}

// An alias that another row has already leads there.
bool VOLAPCustomizeStylePage::takeAlias() {
  if (!selected_) return true;
  const std::string alias = text(kAlias);
  const Entry named = *selected_;
  // The key is the plain name if the entry has no alias. Leaving the text alone therefore stores
  // no alias that merely repeats the name.
  if (alias == lists_[named.axis].GetItemKey(named.row)) return true;
  if (alias.empty()) {
    applicationMessageBox(resourceText(textId::aliasMissing), MB_OK, this);
    // Puts the former key back into the field and marks its entry again.
    select(named);
    return false;
  }
  // An alias must be unique over both lists. The entry's own row is left out of the search, and -1
  // leaves out none. If row 2 of the rows gets a name that column 0 has, column 0 is selected and
  // the typed text is replaced by its key.
  for (Axis axis : kAxes)
    if (const int row = lists_[axis].FindUsedName(alias, axis == named.axis ? named.row : -1); row >= 0) {
      select({axis, row});
      return false;
    }
  // Both places must be kept in step: the list is what later aliases are checked against, and
  // grid_ is what ApplyPage stores.
  lists_[named.axis].SetItemKey(named.row, alias);
  grid_.SetAlias(named.axis, size_t(named.row), alias);
  return true;
}

// Needs a selected entry. UpdateControls keeps the colour box disabled while there is none.
void VOLAPCustomizeStylePage::chooseColour() {
  const Color colour = colour_.GetColor();
  lists_[selected_->axis].SetItemColor(selected_->row, colour);
  grid_.SetColour(selected_->axis, size_t(selected_->row), colour);
}

ErrorCode VOLAPCustomizeStylePage::ApplyPage() {
  OLAPGridOptions& kept = data().choice().options;
  // Must come before the copy is stored, since afterwards the two would be equal. The style
  // becomes the custom one only if the look changed.
  if (lookDifferent(grid_, kept)) data().style().style = kCustomGridStyle;
  kept = grid_;
  return 0;
}

}  // namespace

VWizardPageDialog* makeOlapCustomizeStylePage(CWnd* expert, OLAPGridExpertData& data) {
  return new VOLAPCustomizeStylePage(expert, data);
}

}  // namespace vr
