/*
 * Edits the tab stops of a paragraph directly in the caller's list, so each button takes effect
 * there at once. The combo box shows that list row by row, and a row number serves as an index
 * into it; every change therefore fills the box anew and then selects a row or clears the entry.
 * Typed positions are matched with stops in hundredths of the user's unit, as they are shown.
 * Leaving the page with a position in the box sets it like the Set button.
 */
#include "designer/format/text/tabs_page.h"

#include <cmath>

#include "designer/common/measurement.h"
#include "framework/app/message.h"
#include "framework/base/number_text.h"
#include "framework/dialogs/number_fields.h"
#include "platform/window/controls.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr ChoiceOf<TabAlignment> kTabAlignments[] = {{tabsPage::kLeft, TabAlignment::Left},
                                                     {tabsPage::kRight, TabAlignment::Right},
                                                     {tabsPage::kCentre, TabAlignment::Centre},
                                                     {tabsPage::kDecimal, TabAlignment::Decimal}};

// Positions are shown, typed and compared in hundredths of the user's unit.
constexpr int32_t kHundred = 100, kFarthest = 500 * kHundred;  // 500 inches or centimetres

// Rounding lets a stop be found by what the user sees. In inches, a stop at 476 twips is shown as
// 0.33; typing 0.33 finds it, although 0.33 itself converts to about 475.
int32_t hundredthsOf(int32_t twips) {
  return int32_t(std::lround(TwipsToUnits(twips, GetMeasurementSystem()) * kHundred));
}

std::optional<int32_t> typedHundredths(std::string_view text) {
  const std::optional<double> number = QMParseNumberLocale(text);
  // The condition is put as a negation so that a value which is not a number fails as well.
  if (!number || !(*number > 0 && *number <= kFarthest / kHundred)) return {};
  const auto hundredths = int32_t(std::lround(*number * kHundred));
  // Checked again after rounding: 0.004 is above 0 but becomes 0 hundredths, and would be shown as
  // 0.00.
  return hundredths ? std::optional(hundredths) : std::nullopt;
}

}  // namespace

bool VTabsPage::OnInitDialog() {
  const std::string unit =
      resourceText(GetMeasurementSystem() == kUnitInches ? textId::inches : textId::centimeters);
  setText(kPositionUnit, "(" + unit + ")");
  listStops();
  clearEntry();
  QMPropertyPage::OnInitDialog();
  // False keeps the dialog from moving the focus, which clearEntry has put on the position.
  return false;
}

// The position that is shown is set when the user goes on, too.
void VTabsPage::DoDataExchange(CDataExchange& x) {
  QMPropertyPage::DoDataExchange(x);
  if (!x.save || text(kPosition).empty()) return;
  x.control(kPosition);
  // The user has already had setStop's message, so the exchange only has to fail to keep him on
  // the page.
  if (!setStop()) x.Fail();
}

void VTabsPage::UpdateControls() {
  enable({kSet, kDelete}, !text(kPosition).empty());
  enable(kDeleteAll, !stops_.empty());
}

intptr_t VTabsPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kPosition, CBN_EDITCHANGE): typed_ = text(kPosition); return 0;
    // Opening the list forgets the typed text, so that a row picked there is taken over even if it
    // reads the same.
    case command(kPosition, CBN_DROPDOWN): typed_.clear(); return 0;
    case command(kPosition, CBN_SELCHANGE): onSelection(selectedRow(kPosition)); return 0;
    case command(kSet): setStop(); return 0;
    case command(kDelete): deleteStop(); return 0;
    case command(kDeleteAll): deleteAll(); return 0;
  }
  return QMPropertyPage::OnMessage(m);
}

int VTabsPage::typedRow() const {
  const std::optional<int32_t> typed = typedHundredths(text(kPosition));
  const auto stop = std::ranges::find_if(
      stops_, [&](const RDTabStop& one) { return typed && hundredthsOf(one.position) == *typed; });
  return stop == stops_.end() ? -1 : int(stop - stops_.begin());
}

void VTabsPage::listStops() {
  auto& positions = control<CComboBox>(kPosition);
  // This empties the edit as well as the list. Callers must read the typed position before, and
  // call select or clearEntry afterwards.
  positions.ResetContent();
  for (const RDTabStop& stop : stops_)
    positions.AddString(QMFormatNumber(double(hundredthsOf(stop.position)) / kHundred, 2, /*fixed=*/true));
}

// When the user goes on, the list selects the typed position by itself. That must not bring back the stop's
// old alignment, since he may have chosen another one meanwhile.
void VTabsPage::onSelection(int row) {
  // If 1.00 was typed and the list selects its row 1.00, nothing happens. Any other row brings its
  // stop's alignment to the radio buttons.
  if (control<CComboBox>(kPosition).GetLBText(row) != typed_) select(row);
}

void VTabsPage::select(int row) {
  control<CComboBox>(kPosition).SetCurSel(row);
  const RDTabStop& stop = stops_[size_t(row)];
  for (const auto& one : kTabAlignments) setChecked(one.id, one.value == stop.alignment);
}

void VTabsPage::clearEntry() {
  control<CComboBox>(kPosition).SetCurSel(-1);
  setText(kPosition, "");
  for (const auto& one : kTabAlignments) setChecked(one.id, one.value == TabAlignment::Left);
  control(kPosition).SetFocus();
}

bool VTabsPage::setStop() {
  const std::optional<int32_t> typed = typedHundredths(text(kPosition));
  if (!typed) {
    applicationMessageBox(resourceText(textId::invalidTabStop), MB_ICONEXCLAMATION, this);
    control(kPosition).SetFocus();
    return false;
  }
  // A position that is already in the list only gets the checked alignment, so no two stops are
  // shown at the same position.
  int row = typedRow();
  if (row < 0) {
    const int32_t position = UnitsToTwips(double(*typed) / kHundred, GetMeasurementSystem());
    // Inserting before the first stop farther away keeps the list sorted. The row is worked out
    // before the insertion, which makes the iterator invalid.
    const auto next = std::ranges::upper_bound(stops_, position, {}, &RDTabStop::position);
    row = int(next - stops_.begin());
    stops_.insert(next, RDTabStop{.position = position});
  }
  for (const auto& one : kTabAlignments)
    if (isChecked(one.id)) stops_[size_t(row)].alignment = one.value;
  listStops();
  select(row);
  return true;
}

void VTabsPage::deleteStop() {
  const int row = typedRow();
  // A position without a stop, or one that can't be read, deletes nothing and only empties the
  // entry.
  if (row < 0) return clearEntry();
  stops_.erase(stops_.begin() + row);
  listStops();
  if (stops_.empty()) return clearEntry();
  // Selects the stop that moved up, or the last one: of three stops, deleting row 0 selects the
  // new row 0, and deleting row 2 selects row 1.
  select(std::min(row, int(stops_.size()) - 1));
}

void VTabsPage::deleteAll() {
  stops_.clear();
  listStops();
  clearEntry();
}

}  // namespace vr
