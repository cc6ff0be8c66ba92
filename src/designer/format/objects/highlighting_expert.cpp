/*
 * Edits a copy of the object's highlight conditions, one selected row at a time. A message from a
 * control goes through OnMessage to changeEdited, which writes a single member of the selected
 * condition; DoDataExchange and UpdateControls bring the controls, list and sample into line with
 * it. The index selected_ runs from 0 to conditions_.size(), and that last value means "new item",
 * which has no element in the vector. Values are kept with a decimal point and converted to the
 * user's format for display, and OnOK lets the dialog close only when each condition is complete.
 */
#include "designer/format/objects/highlighting_expert.h"

#include "dialogs/highlighting.h"
#include "framework/app/message.h"
#include "framework/base/number_text.h"
#include "framework/dialogs/dialog_helpers.h"
#include "framework/dialogs/private_messages.h"
#include "platform/base/enum_size.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "report/fields/field_definition.h"
#include "report/formats/highlight_lines.h"
#include "text_ids.h"
#include "values/typed_text.h"

namespace vr {

namespace highlighting_expert {

using enum highlightingExpert::Id;

// Ties a value of the condition to the two controls that can show it, so that both values go
// through the same loops.
struct ValueRow {
  uint16_t edit, combo;
  std::string HighlightCondition::*value;
};
// The order counts: the first row is the value that each comparison uses, which the code tests by
// `&one == kValues`, and the index also selects the element of fields_.
constexpr ValueRow kValues[] = {{kFirstEdit, kFirstCombo, &HighlightCondition::value1},
                                {kSecondEdit, kSecondCombo, &HighlightCondition::value2}};

// Texts, in the order of HighlightComparison.
constexpr uint16_t kComparisons[] = {17347, 17348, 17368, 17349, 17350, 17351, 17352, 17353};
// The row chosen in the combo box is cast to the enum and back, so there must be one text for each
// comparison.
static_assert(std::size(kComparisons) == enumSize<HighlightComparison>());
constexpr uint16_t kBorderCount = 1 + std::size(kHighlightLines);  // the default comes first
constexpr uint16_t kDeleteKey = 46;

bool isRange(HighlightComparison comparison) {
  return comparison == HighlightComparison::Between || comparison == HighlightComparison::NotBetween;
}

// Takes the last character that is no digit, blank or minus as the decimal sign, whichever it is,
// and counts what follows: "5.56" has 4 characters with the sign at index 1, so 4 - 1 - 1 = 2. A
// text without such a character has 0 decimals.
int decimalsOf(std::string_view number) {
  const size_t point = number.find_last_not_of(" -0123456789");
  return point == number.npos ? 0 : int(number.size() - point - 1);
}
// Conditions hold numbers with a point, people write them with their own sign. What is no number stays.
std::string storedValue(const std::string& typed) {
  // Passing on the number of decimals keeps trailing zeros: with a decimal comma, "2,50" becomes
  // "2.50" and not "2.5".
  const std::optional<double> number = QMParseNumberLocale(typed);
  return number ? formatNumber(*number, decimalsOf(typed), /*fixed=*/true) : typed;
}
// The way back from storedValue, with the same care for decimals and for texts that are no
// numbers.
std::string shownValue(const std::string& stored) {
  const std::optional<double> number = QMParseNumber(stored);
  return number ? QMFormatNumber(*number, decimalsOf(stored), /*fixed=*/true) : stored;
}

// The first row stands for the object's own colour, also where that has changed since the condition was made.
void showColour(VColorComboBox& combo, Color colour) {
  if (uint32_t(colour) & kKeepsDefaultColour)
    combo.SetCurSel(0);
  else if (uint32_t(colour) & kHasNoColour)
    combo.SetCurSel(1);
  else
    combo.SelectColor(colour);
}

}  // namespace highlighting_expert

// The dialog opens on "new item", because selected_ starts as the number of conditions. That and
// the copy from before_ depend on the order in which the class declares these members.
VHighlightingExpertDialog::VHighlightingExpertDialog(const RDFieldObject& object, CWnd* parent)
    : QMDialog(highlighting_expert::kTemplate, parent),
      own_(HighlightLook::Of(object)),
      before_(object.GetHighlightingConditions()),
      conditions_(before_),
      sample_(MakeObjectSample(object)) {
  values_.SetOwner(object.GetFieldDefinition());
}

bool VHighlightingExpertDialog::OnInitDialog() {
  using namespace highlighting_expert;
  auto& comparisons = control<CComboBox>(kComparison);
  // The combo boxes need their rows before DoDataExchange can select one, so filling them comes
  // ahead of the base class.
  for (uint16_t one : kComparisons) comparisons.AddString(resourceText(one));
  FillComboFromStrings(control<CComboBox>(kBorder), textId::borderStyles, kBorderCount);
  offerColours();
  offerValues();
  list_.Open(*this, kList);
  sampleView_.Open(*this, sample_);
  QMDialog::OnInitDialog();
  list_.SetFocus();
  // False tells Windows to leave the focus on the list instead of giving it to the first control.
  return false;
}

void VHighlightingExpertDialog::offerColours() {
  using namespace highlighting_expert;
  fontColours_.SubclassDlgItem(kFontColour, *this);
  backColours_.SubclassDlgItem(kBackColour, *this);
  // Its colours carry the flag for the default. They must be added first and "no background"
  // second, because showColour selects rows 0 and 1 by number.
  const HighlightCondition plain = newCondition();
  fontColours_.AddColor(plain.fontColour, resourceText(textId::defaultColor));
  backColours_.AddColor(plain.backColour, resourceText(textId::defaultColor));
  // The flag travels with the colour of this row, so GetColor returns a value that both showColour
  // and HighlightLook::When take as no background.
  backColours_.AddColor(Color(uint32_t(GetSysColor(COLOR_WINDOW)) | kHasNoColour),
                        resourceText(textId::noBackground));
  fontColours_.AddStandardColors();
  backColours_.AddStandardColors();
}

void VHighlightingExpertDialog::offerValues() {
  using namespace highlighting_expert;
  const bool isCurrency = values_.GetField() && values_.GetField()->GetValueType() == FieldType::Currency;
  const BrowsedValues& values = values_.GetValues();
  // One known value is enough to switch both values from edits to combo boxes. Both kinds are
  // attached below all the same, and UpdateControls shows the right one.
  choosesValues_ = !values.empty();
  for (size_t i = 0; i < std::size(kValues); ++i) {
    fields_[i].edit.SubclassDlgItem(kValues[i].edit, *this);
    fields_[i].combo.SubclassDlgItem(kValues[i].combo, *this);
    fields_[i].combo.SubclassEdit();
    // The rows are in the user's format, as changeEdited passes a chosen row through storedValue
    // just like typed text.
    for (const BrowsedValue& value : values)
      fields_[i].combo.AddString(
          shownValue(FLValue::CleanNumberText(value.text, /*allowSign=*/true, isCurrency)));
  }
}

// ---- What is selected

HighlightCondition VHighlightingExpertDialog::newCondition() const {
  // The flag makes the condition follow the object's colours, and the rest of the value holds the
  // colour itself. An object without a background has none to hold, so the window colour stands
  // in.
  const Color back = own_.border.backColour;
  return {.fontColour = Color(uint32_t(own_.font) | kKeepsDefaultColour),
          .backColour =
              Color(uint32_t(back == kNoColour ? GetSysColor(COLOR_WINDOW) : back) | kKeepsDefaultColour)};
}

// Returns a copy, so that merely showing "new item" adds nothing to the vector.
HighlightCondition VHighlightingExpertDialog::selectedCondition() const {
  return isNewSelected() ? newCondition() : conditions_[selected_];
}

// The first change to "new item" makes it a condition.
HighlightCondition& VHighlightingExpertDialog::edited() {
  // With 3 conditions and selected_ at 3, the new element lands at index 3, so selected_ needs no
  // change. The push may move the vector: use the returned reference before anything else alters
  // it.
  if (isNewSelected()) conditions_.push_back(newCondition());
  return conditions_[selected_];
}

// Also called with the same row when another condition has come to stand there. The row may be at
// most conditions_.size().
void VHighlightingExpertDialog::select(size_t row) {
  selected_ = row;
  UpdateData(false);
}

void VHighlightingExpertDialog::DoDataExchange(CDataExchange& x) {
  using namespace highlighting_expert;
  // Nothing to collect when saving, since changeEdited has stored each change as it came.
  if (x.save) return;
  const HighlightCondition shown = selectedCondition();
  control<CComboBox>(kComparison).SetCurSel(int(shown.comparison));
  control<CComboBox>(kBorder).SetCurSel(shown.border);
  showColour(fontColours_, shown.fontColour);
  showColour(backColours_, shown.backColour);
  for (const ValueRow& one : kValues)
    setText(choosesValues_ ? one.combo : one.edit, shownValue(shown.*one.value));
}

void VHighlightingExpertDialog::UpdateControls() {
  using namespace highlighting_expert;
  const HighlightCondition shown = selectedCondition();
  const bool hasSecond = isRange(shown.comparison);
  for (const ValueRow& one : kValues) {
    const bool isUsed = hasSecond || &one == kValues;
    show(one.edit, isUsed && !choosesValues_);
    show(one.combo, isUsed && choosesValues_);
  }
  show(kAnd, hasSecond);

  enable(kRemove, !isNewSelected());
  enable(kRemoveAll, !conditions_.empty());
  enable(kUp, !isNewSelected() && selected_ > 0);
  // False for the last condition and for "new item": with 3 conditions, row 1 can go down, rows 2
  // and 3 cannot.
  enable(kDown, selected_ + 1 < conditions_.size());

  list_.ShowConditions(int(selected_));
  // The sample takes the same path as the rows of the list, so both show the same look.
  const HighlightLook look = own_.When(shown);
  sample_.border.SetValues(look.border);
  sample_.fontColour.SetColour(look.font);
  sampleView_.Invalidate();
}

// ---- What the user does

intptr_t VHighlightingExpertDialog::OnMessage(const Msg& m) {
  using namespace highlighting_expert;
  switch (m.key()) {
    case command(kOK): OnOK(); return 0;  // The button has an id of its own, not IDOK.
    case command(kRemove): remove(); return 0;
    case command(kRemoveAll): removeAll(); return 0;
    case command(kUp): move(-1); return 0;
    case command(kDown): move(1); return 0;
    // Without a selection GetCurSel gives -1, which as a size_t would be far outside the vector.
    case command(kList, LBN_SELCHANGE): select(size_t(std::max(list_.GetCurSel(), 0))); return 0;
  }
  switch (m.id) {
    case WM_VKEYTOITEM:
      // The low word holds the key. "New item" has no element to erase, so it is left out.
      if (uint16_t(m.wParam) == kDeleteKey && !isNewSelected()) remove();
      return -1;  // The list also does what it always does with the key.
    case VM_FIELD_DRAG: return intptr_t(rowAt(dragIn(m).current) < 0 ? DragAnswer::None : DragAnswer::Move);
    case VM_FIELD_DROP: drop(dragIn(m)); return 0;
  }
  return changeEdited(m) ? 0 : QMDialog::OnMessage(m);
}

// Each control changes its part of the condition alone, so that what another one cannot show stays.
bool VHighlightingExpertDialog::changeEdited(const Msg& m) {
  using namespace highlighting_expert;
  for (const ValueRow& one : kValues) {
    if (m.key() == command(one.combo, CBN_SELCHANGE)) {
      const auto& combo = control<CComboBox>(one.combo);
      // At this notification the edit part of the combo box still has its old text, so the value
      // is read from the chosen row.
      edited().*one.value = storedValue(combo.GetLBText(combo.GetCurSel()));
      return true;
    }
    if (m.key() != command(one.edit, EN_CHANGE) && m.key() != command(one.combo, CBN_EDITCHANGE)) continue;
    // Runs at each keystroke, so half-typed texts such as "-" are stored as they are; complete
    // deals with them on OK.
    edited().*one.value = storedValue(text(m.control()));
    return true;
  }
  switch (m.key()) {
    case command(kComparison, CBN_SELCHANGE):
      edited().comparison = HighlightComparison(selectedRow(kComparison));
      return true;
    case command(kBorder, CBN_SELCHANGE): edited().border = selectedRow(kBorder); return true;
    case command(kFontColour, CBN_SELCHANGE): edited().fontColour = fontColours_.GetColor(); return true;
    case command(kBackColour, CBN_SELCHANGE): edited().backColour = backColours_.GetColor(); return true;
  }
  return false;
}

void VHighlightingExpertDialog::remove() {
  // Needs a real condition to be selected. The index stays and so selects the next condition, or
  // "new item" if the last one went.
  conditions_.erase(conditions_.begin() + ptrdiff_t(selected_));
  select(selected_);
}

void VHighlightingExpertDialog::removeAll() {
  conditions_.clear();
  // In an empty vector row 0 is "new item".
  select(0);
}

// The step is 1 or -1. As a size_t, -1 wraps around and the sum comes out right: 2 + size_t(-1) is
// 1. Both rows must exist, which the enabling of the buttons in UpdateControls sees to.
void VHighlightingExpertDialog::move(int step) {
  std::swap(conditions_[selected_], conditions_[selected_ + size_t(step)]);
  select(selected_ + size_t(step));
}

int VHighlightingExpertDialog::rowAt(Point onScreen) const {
  return ListBoxItemFromPoint(list_, list_.ScreenToClient(onScreen));
}

// The row goes below the one that it is dropped on.
void VHighlightingExpertDialog::drop(const VFieldDrag& drag) {
  const int from = rowAt(drag.start), onto = rowAt(drag.current), count = int(conditions_.size());
  // An index of count is "new item", which can neither be dragged nor take a drop.
  if (from < 0 || onto < 0 || from == onto || from >= count || onto >= count) return;
  // Rotating moves one row and keeps the order of the rest. In A B C D, dropping A on C gives B C
  // A D with A at index 2, the index of C before. Dropping D on A gives A D B C with D at index 1,
  // one below A.
  const auto row = conditions_.begin();
  if (from < onto)
    std::rotate(row + from, row + from + 1, row + onto + 1);
  else
    std::rotate(row + onto + 1, row + from, row + from + 1);
  select(size_t(from < onto ? onto : onto + 1));
}

// Values become parts of formulas, so only numbers are accepted.
bool VHighlightingExpertDialog::complete(size_t row) {
  using namespace highlighting_expert;
  HighlightCondition& condition = conditions_[row];
  // Compares by content, so an original condition also passes after it was moved, even with a
  // value that the test below would refuse.
  if (std::ranges::count(before_, condition)) return true;  // Nobody has touched it.
  for (const ValueRow& one : kValues) {
    std::string& value = condition.*one.value;
    const bool isUsed = isRange(condition.comparison) || &one == kValues;
    // Empty and barely begun entries count as 0, and must be replaced before the number test,
    // which would stop at them.
    if (value.empty() || value == "." || value == "-") value = "0";
    if (QMParseNumber(value)) continue;
    // The second value of a plain comparison is hidden, so the user could not correct it; it
    // becomes 0 without a message.
    if (!isUsed) {
      value = "0";
      continue;
    }
    // Selecting comes first, so that the control that gets the focus is visible and shows the
    // value at fault.
    select(row);
    applicationMessageBox(resourceText(textId::invalidNumber), MB_ICONEXCLAMATION, this);
    control(choosesValues_ ? one.combo : one.edit).SetFocus();
    return false;
  }
  return true;
}

void VHighlightingExpertDialog::OnOK() {
  // Stops at the first condition that needs the user and leaves the dialog open. Zeros filled in
  // before that stay.
  for (size_t row = 0; row < conditions_.size(); ++row)
    if (!complete(row)) return;
  QMDialog::OnOK();
}

}  // namespace vr
