/*
 * Runs a dialog page from rows that tie controls to values. OnMessage finds the row of a changed
 * control, reads the control with chosenValue and writes the result through the row.
 * UpdateData(false) then leads through DoDataExchange to showValue for each row, so the controls
 * follow the stored values. Messages that belong to no row go on to the formula buttons or the
 * base class.
 */
#include "designer/format/format_rows.h"

#include <algorithm>
#include <cmath>

#include "designer/format/colour_combo.h"
#include "framework/base/number_text.h"
#include "framework/dialogs/dialog_helpers.h"
#include "platform/window/controls.h"
#include "report/formats/highlighting.h"
#include "values/characters.h"

namespace vr {
namespace {

// The code with which a control of a row tells that the user has changed it.
uint16_t changeCode(const RowControls& row, uint16_t control) {
  switch (row.kind) {
    case RowControls::Check:
    case RowControls::Radio: return BN_CLICKED;
    // The check box comes first in ids and the combo box second, and they report changes with
    // different codes.
    case RowControls::OptionalColour: return control == row.ids[0] ? BN_CLICKED : CBN_SELCHANGE;
    case RowControls::Choice:
    case RowControls::Colour: return CBN_SELCHANGE;
    case RowControls::Text:
    case RowControls::Number: return EN_CHANGE;
  }
  return 0;
}

std::optional<int32_t> wholeNumber(const std::string& typed, int32_t most) {
  const std::optional<double> number = QMParseNumber(typed);
  // The tests run on the double, so the cast never meets a number out of range. With a most of
  // 100, 12 passes, while 12.5, -1 and 101 give nothing.
  if (!number || *number < 0 || *number > most || *number != std::floor(*number)) return {};
  return int32_t(*number);
}

bool isChangeOf(const RowControls& row, const Msg& m) {
  // Unused places in ids are 0, so without the test for a control of 0 such a message would match
  // rows with fewer than three controls.
  return m.id == WM_COMMAND && m.control() && std::ranges::count(row.ids, m.control()) &&
         m.code() == changeCode(row, m.control());
}

}  // namespace

FormatRowsPage::FormatRowsPage(uint16_t templateId) : QMPropertyPage(templateId) {}
// Defined here because destroying the combo boxes needs the complete VColorComboBox, which the
// header only declares.
FormatRowsPage::~FormatRowsPage() = default;

void FormatRowsPage::ClearRows() {
  rows_.clear();
  formulas_.Clear();
}

bool FormatRowsPage::OnInitDialog() {
  // The combo boxes are made before the base class runs, since showValue relies on these controls
  // being VColorComboBox objects.
  colourCombos_.clear();
  for (const Row& row : rows_) {
    const RowControls::Kind kind = row.controls->kind;
    if (kind != RowControls::Colour && kind != RowControls::OptionalColour) continue;
    auto& combo = *colourCombos_.emplace_back(std::make_unique<VColorComboBox>());
    // The comparison serves as the index: 0 for Colour, 1 for OptionalColour, whose first control
    // is the check box.
    combo.SubclassDlgItem(row.controls->ids[kind == RowControls::OptionalColour], *this);
    combo.AddStandardColors();
  }
  return QMPropertyPage::OnInitDialog();
}

void FormatRowsPage::DoDataExchange(CDataExchange& exchange) {
  for (const Row& row : rows_) {
    if (!exchange.save) {
      showValue(row);
    } else if (row.controls->kind == RowControls::Number) {
      // A temporary copy that is not written back, as OnMessage has stored the value already. The
      // exchange is there to check the typed text against 0 and most.
      int64_t number = std::get<int32_t>(row.get());
      exchangeNumber(exchange, row.controls->ids[0], number, 0, row.controls->most);
    }
  }
}

void FormatRowsPage::UpdateControls() {
  formulas_.Refresh();
}

intptr_t FormatRowsPage::OnMessage(const Msg& m) {
  const auto row = std::ranges::find_if(rows_, [&](const Row& one) { return isChangeOf(*one.controls, m); });
  if (row == rows_.end()) return formulas_.OnMessage(m) ? 0 : QMPropertyPage::OnMessage(m);

  if (row->format && row->controls->formulaButton) OnAttributeChosen(*row->format, row->controls->attribute);
  const RowValue value = chosenValue(*row, m.control());
  // Unreadable numbers end here too, because chosenValue answers the stored value for them.
  if (value == row->get()) return 0;  // such as a click on the radio button that is chosen already
  row->set(value);
  // Comes before UpdateData, so that the check box for the system default is shown in its new
  // state.
  if (row->controls->endsSystemDefault) LeaveSystemDefault();
  OnRowChanged(m.control());
  UpdateData(false);
  return 0;
}

void FormatRowsPage::showValue(const Row& row) {
  const RowControls& controls = *row.controls;
  const uint16_t id = controls.ids[0];
  const RowValue value = row.get();
  // Text goes first, because its value holds a string and std::get<int32_t> below would throw.
  if (controls.kind == RowControls::Text) {
    if (controls.count) control(id).SendMessage(EM_LIMITTEXT, controls.count);
    const auto& shown = std::get<std::string>(value);
    if (text(id) != shown) setText(id, shown);  // The caret stays where the user types.
    return;
  }
  const int32_t number = std::get<int32_t>(value);
  switch (controls.kind) {
    case RowControls::Check: setChecked(id, number); return;
    case RowControls::Choice: {
      auto& list = control<CComboBox>(id);
      if (!list.GetCount()) FillComboFromStrings(list, controls.firstText, controls.count);
      const bool isKnown = number >= 0 && number < list.GetCount();
      // With three texts, 0 to 2 select their rows. A stored 5 selects the first row or, without
      // firstShowsUnknown, none; it is not overwritten in either case.
      list.SetCurSel(isKnown ? number : controls.firstShowsUnknown ? 0 : -1);
      return;
    }
    case RowControls::Radio:
      // Ends at the first unused id. A number without a button clears them all.
      for (int32_t i = 0; i < int32_t(controls.ids.size()) && controls.ids[size_t(i)]; ++i)
        setChecked(controls.ids[size_t(i)], i == number);
      return;
    case RowControls::Colour: control<VColorComboBox>(id).SelectColor(Color(number)); return;
    case RowControls::OptionalColour: {
      const bool isChosen = Color(number) != kNoColour;
      setChecked(id, isChosen);
      show(controls.ids[1], isChosen);
      if (isChosen) control<VColorComboBox>(controls.ids[1]).SelectColor(Color(number));
      return;
    }
    case RowControls::Number:
      // Compares numbers, not texts: if 7 is stored and a typed 07 reads as 7, it stays as typed,
      // while unreadable text gives way to the stored number.
      if (wholeNumber(text(id), controls.most) != number) setText(id, std::to_string(number));
      return;
    case RowControls::Text: return;
  }
}

RowValue FormatRowsPage::chosenValue(const Row& row, uint16_t changed) const {
  const RowControls& controls = *row.controls;
  switch (controls.kind) {
    case RowControls::Check: return int32_t(isChecked(changed));
    case RowControls::Choice: return selectedRow(changed);
    case RowControls::Radio: return int32_t(std::ranges::find(controls.ids, changed) - controls.ids.begin());
    case RowControls::Colour: return int32_t(control<VColorComboBox>(changed).GetColor());
    case RowControls::OptionalColour:
      if (changed == controls.ids[1]) return int32_t(control<VColorComboBox>(changed).GetColor());
      // Checking the box starts with silver, whatever colour was set before it was unchecked, and
      // the combo box then appears with it.
      return int32_t(isChecked(changed) ? kSilver : kNoColour);
    case RowControls::Number: {
      const std::optional<int32_t> typed = wholeNumber(text(changed), controls.most);
      return typed ? RowValue(*typed) : row.get();
    }
    case RowControls::Text: break;
  }
  const std::string typed = text(changed);
  // Cuts the text to the limit once more before it is stored; a count of 0 means no limit.
  return controls.count ? typed.substr(0, LimitTextLength(typed, controls.count)) : typed;
}

}  // namespace vr
