/*
 * Fills the controls of one condition from a SelectionEditor, follows the user's changes, and
 * reads them back as an entry. ShowCurrent comes first: it leaves behind the loaded entry, the
 * offered operators and the owner, on which the later calls depend. Which controls are shown, read
 * and checked for completeness follows from the operands of the chosen operator. A browsed value,
 * whether from Browse or from another window, passes through putValue, which places it by the
 * value control that had the focus last.
 */
#include "designer/selection/condition_controls.h"

#include "designer/common/browse_field.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog_items.h"
#include "report/fields/summary_field.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

constexpr uint32_t kOperatorClosed = 2542;  // posted to the dialog itself, after the list has closed

// The field from whose values people choose: for a summary, the summarized field. Null for a summary that
// counts.
RDFieldDefinition* browsedFieldOf(RDFieldDefinition& field) {
  auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(&field);
  if (!summary) return &field;
  // The result of a count is no value of the summarized field, so browsing that field would offer
  // the wrong values.
  const bool counts = summaryKindOf(summary->GetSummaryOperation()).result == SummaryResult::Count;
  return counts ? nullptr : static_cast<RDFieldDefinition*>(summary->GetSummarizedField());
}

// Values stay in their controls while the operator changes within such a group.
bool takeTheSameValues(Operands a, Operands b) {
  // Patterns are treated as List, so a change between these two keeps the rows. A change from One
  // to Two differs, and clears the values.
  auto groupOf = [](Operands one) {
    return one == Operands::Patterns ? Operands::List : one;
  };
  return groupOf(a) == groupOf(b);
}

FieldBrowseKind browseKindFor(RangeKind kind) {
  // Not `kind` itself: some higher kinds are no operators that a user chooses. OperatorOf makes them Formula.
  if (OperatorOf(kind).kind >= RangeKind::Attribute) return FieldBrowseKind::UserAttributes;
  return kind == RangeKind::Equal || kind == RangeKind::NotEqual ? FieldBrowseKind::SeveralValues
                                                                 : FieldBrowseKind::SingleValues;
}

}  // namespace

void ShownText::Show(CWnd& edit, std::string text) {
  text_ = std::move(text);
  edit.SetWindowText(text_);
  // Read back from the control instead of copied from text_, because the edit may already have
  // changed the line ends.
  shown_ = edit.GetWindowText();
}

std::string ShownText::Read(const CWnd& edit) const {
  // If "a\nb" was loaded and the edit gives "a\r\nb", the same "a\r\nb" later means untouched, and
  // "a\nb" is returned. After a change the whole text comes back as the edit has it.
  const std::string now = edit.GetWindowText();
  return now == shown_ ? text_ : now;
}

// Both value boxes get the same values_, so one SetOwner call changes the field for both.
ConditionControls::ConditionControls(CWnd& dialog)
    : dialog_(dialog),
      first_(&dialog, kFirst, &values_),
      second_(&dialog, kSecond, &values_),
      list_(&dialog, kList),
      add_(&dialog, kAdd),
      remove_(&dialog, kRemove) {}

void ConditionControls::Setup() {
  for (TDialogControl* control :
       std::initializer_list<TDialogControl*>{&first_, &second_, &list_, &add_, &remove_})
    control->Setup();
}

void ConditionControls::show(uint16_t id, bool on) const {
  // SW_SHOWNA shows the control without activating it. A dialog may lack the control, and then
  // nothing happens.
  if (CWnd* control = find(id)) control->ShowWindow(on ? SW_SHOWNA : SW_HIDE);
}

std::string ConditionControls::textOf(uint16_t id) const {
  const CWnd* control = find(id);
  return control ? control->GetWindowText() : "";
}

RangeKind ConditionControls::chosenKind() const {
  // Rows of the box are indexes into offered_, so the box must keep the order in which
  // fillOperators added them. Without a chosen row the loaded operator still holds, so a condition
  // whose operator is not offered keeps it until the user chooses another.
  const int row = operators().GetCurSel();
  return row >= 0 && size_t(row) < offered_.size() ? offered_[size_t(row)].kind : loaded_.kind;
}

// ---- Showing

void ConditionControls::ShowCurrent(const SelectionEditor& editor, ConditionsOf owner) {
  owner_ = owner;
  if (!editor.GetCurrent()) return hide();
  RDFieldDefinition& field = editor.GetField(*editor.GetCurrent());
  // The order matters from here on. operands() gives None until isShown_ is set, isOfText needs
  // the owner of values_, fillOperators looks for the loaded kind, and fillValues needs the row
  // that fillOperators has chosen.
  isShown_ = true;
  isEditable_ = editor.IsEditable();
  target_ = 0;
  values_.SetOwner(browsedFieldOf(field));
  for (VFieldBrowseListBox* box : {&first_, &second_}) box->ResetContent();
  list_.caseSensitive = isOfText();
  loaded_ = editor.GetEntry();
  fillOperators(field);
  fillPeriods();
  fillValues();
  showControls();
}

void ConditionControls::hide() {
  // With isShown_ off, operands() is None. So fillValues empties the value controls and
  // showControls hides them, though the operator box keeps its old rows.
  isShown_ = false;
  loaded_ = {};
  values_.SetOwner(nullptr);
  fillValues();
  showControls();
}

bool ConditionControls::SaveTo(SelectionEditor& editor) {
  const ErrorCode failure = editor.Save(Read());
  if (!failure) return true;
  QMReportError(failure, &dialog_);
  // After the message, since its box takes the focus while it is open.
  FocusValue();
  return false;
}

void ConditionControls::fillOperators(const RDFieldDefinition& field) {
  offered_ = OperatorsFor(field, /*forSelection=*/owner_ == ConditionsOf::Selection);
  CComboBox& box = operators();
  box.ResetContent();
  for (const OfferedOperator& one : offered_) box.AddString(resourceText(one.text));
  const auto row = std::ranges::find(offered_, loaded_.kind, &OfferedOperator::kind);
  box.SetCurSel(row == offered_.end() ? -1 : int(row - offered_.begin()));
}

void ConditionControls::fillPeriods() {
  // The periods do not depend on the field, so a filled box is left as it is.
  if (!find(kPeriod) || periods().GetCount()) return;
  for (const char* name : SelectionPeriods()) periods().AddString(name);
}

void ConditionControls::fillValues() {
  shownOperands_ = operands();
  // The values of a list go into its rows, and the first box stays empty for typing. Otherwise
  // they go into the two boxes, and a value that the entry lacks becomes an empty text.
  const bool inList = hasList();
  auto value = [&](size_t index) {
    return !inList && index < loaded_.values.size() ? loaded_.values[index] : "";
  };
  first_.SetWindowText(value(0));
  second_.SetWindowText(value(1));
  list_.ResetContent();
  if (inList)
    for (const std::string& one : loaded_.values) list_.AddString(one);
  // A text that is no period gives -1, which becomes row 0. So the box has a choice ready when the
  // user changes to an operator with a period.
  if (find(kPeriod)) periods().SetCurSel(std::max(periods().FindStringExact(-1, value(0)), 0));
  if (CWnd* edit = find(kText)) text_.Show(*edit, loaded_.text);
}

void ConditionControls::showControls() {
  // A condition that cannot be edited shows no value controls, only its disabled operator and
  // kComposite.
  const Operands now = isEditable_ ? operands() : Operands::None;
  const bool list = now == Operands::List || now == Operands::Patterns;
  // The first box serves a single value as well as a list. It is tied to the list and its buttons
  // only while the operator takes a list.
  if (first_.GetList() != (list ? &list_ : nullptr)) {
    first_.SetList(list ? &list_ : nullptr);
    first_.SetAddButton(list ? &add_ : nullptr);
    first_.SetRemoveButton(list ? &remove_ : nullptr);
  }
  // After hide() the operator box may still have an old row, so chosenKind is not asked then.
  first_.SetKind(browseKindFor(isShown_ ? chosenKind() : RangeKind::Any));

  const bool two = now == Operands::Two;
  show(kOperator, isShown_);
  show(kFirst, two || list || now == Operands::One);
  for (uint16_t id : {kAnd, kSecond}) show(id, two);
  for (uint16_t id : {kList, kAdd, kRemove}) show(id, list);
  // Also for "not like", which has the same text.
  show(kWildcards,
       list && std::string_view(OperatorOf(chosenKind()).text) == OperatorOf(RangeKind::Like).text);
  show(kPeriod, now == Operands::Period);
  show(kText, now == Operands::Text);
  show(kComposite, isShown_ && !isEditable_);
  operators().EnableWindow(isEditable_);
}

// ---- What the user does

void ConditionControls::chooseOperator() {
  // The box already has its new row here, so operands() describes the new operator, and the
  // exchange yields the one for which the controls were filled.
  const Operands before = std::exchange(shownOperands_, operands());
  if (!takeTheSameValues(before, shownOperands_)) {
    first_.SetWindowText("");
    second_.SetWindowText("");
    list_.ResetContent();
    if (find(kPeriod)) periods().SetCurSel(0);
  }
  // The remembered control may be hidden for the new operator.
  target_ = 0;
  showControls();
}

// The user may want another value that is almost the same.
void ConditionControls::copyRow() {
  const std::optional<std::string> row = ListBoxGetSelText(list_);
  if (!row) return;
  ComboBoxSetText(first_, *row);
  add_.EnableWindow(false);  // It is in the list.
}

bool ConditionControls::OnMessage(const Msg& m) {
  switch (m.key()) {
    case vr::command(kOperator, CBN_SELCHANGE): chooseOperator(); return true;
    // Posted, so that the focus moves only after the box has finished closing. If the user has
    // gone elsewhere by then, the focus stays there.
    case vr::command(kOperator, CBN_CLOSEUP): dialog_.PostMessage(kOperatorClosed); return false;
    case kOperatorClosed:
      if (CWnd::GetFocus() == &operators()) FocusValue();
      return false;
    case vr::command(kFirst, CBN_SETFOCUS):
    case vr::command(kSecond, CBN_SETFOCUS):
    // The low word of wParam is the id of the control, the high word the notification.
    case vr::command(kList, LBN_SETFOCUS): target_ = uint16_t(m.wParam); return false;
    case vr::command(kList, LBN_SELCHANGE):
      // Not for a selection: there Read adds the text of the first box to the list, so a
      // half-changed copy would become a value.
      if (owner_ == ConditionsOf::NamedGroup) copyRow();
      return false;
    case vr::command(kBrowse): Browse(); return true;
    case VM_VALUE_CHOSEN:
      // Without a field to browse the value is dropped. The text is read during this call, so the
      // sender must keep it alive until then.
      if (values_.GetField()) putValue(*reinterpret_cast<const std::string*>(m.lParam));
      return true;
  }
  return false;
}

ConditionEntry ConditionControls::Read() {
  ConditionEntry entry{chosenKind()};
  CWnd* edit = find(kText);
  // A dialog without the text control must not lose the formula text of the loaded entry.
  entry.text = edit ? text_.Read(*edit) : loaded_.text;
  switch (operands()) {
    case Operands::One: entry.values = {first_.GetWindowText()}; break;
    case Operands::Two: entry.values = {first_.GetWindowText(), second_.GetWindowText()}; break;
    case Operands::List:
    case Operands::Patterns:
      // This changes the list itself, so Read is not const.
      if (owner_ == ConditionsOf::Selection) first_.AddEditText();
      for (int row = 0; row < list_.GetCount(); ++row) entry.values.push_back(list_.GetText(row));
      break;
    case Operands::Period: entry.values = {periods().GetWindowText()}; break;
    case Operands::None:
    case Operands::Text: break;
  }
  return entry;
}

bool ConditionControls::isOfText() const {
  return values_.GetField() && values_.GetField()->GetValueType() == FieldType::String;
}

bool ConditionControls::IsComplete() const {
  if (!isEditable_) return true;
  const bool isSelection = owner_ == ConditionsOf::Selection;
  switch (operands()) {
    // An empty box is a value for a string, but not for other types.
    case Operands::One: return !textOf(kFirst).empty() || isOfText();
    case Operands::Two: {
      // A named group accepts an empty end for strings. In a selection, a loaded range from "" to
      // "M" is complete while untouched; if "M" becomes "N", it is incomplete until the first box
      // is filled.
      const std::vector<std::string> ends = {textOf(kFirst), textOf(kSecond)};
      if (!ends[0].empty() && !ends[1].empty()) return true;
      // A selection that begins with the empty text was typed as a formula, and can stay.
      return isOfText() && (!isSelection || (chosenKind() == loaded_.kind && ends == loaded_.values));
    }
    case Operands::List:
    // Typed text suffices for a selection because Read will add it. A named group needs a row.
    case Operands::Patterns: return list_.GetCount() || (isSelection && !textOf(kFirst).empty());
    case Operands::Period: return periods().GetCurSel() >= 0;
    case Operands::Text: return !textOf(kText).empty();
    case Operands::None: break;
  }
  return true;
}

void ConditionControls::FocusValue() {
  const Operands now = operands();
  const uint16_t id = now == Operands::None     ? kOperator
                      : now == Operands::Period ? kPeriod
                      : now == Operands::Text   ? kText
                                                : kFirst;
  if (CWnd* control = isEditable_ ? find(id) : nullptr) control->SetFocus();
}

// ---- Browsing

bool ConditionControls::CanBrowse() const {
  return isShown_ && values_.GetField() && CanBrowseField(*values_.GetField());
}

void ConditionControls::Browse() {
  if (!CanBrowse()) return;
  RDFieldDefinition& field = *values_.GetField();
  ValueBytes chosen;
  if (!BrowseFieldData(&dialog_, field, &chosen, hasList() || operands() == Operands::Two)) return;
  // The bytes belong to the browsed field, which for a summary is the summarized one, so its type
  // converts them.
  putValue(FLValue::ToFormulaText(field.GetValueType(), chosen.data(), /*display=*/true));
}

void ConditionControls::putValue(std::string_view text) {
  // The target counts once. With two operands and no target, the first value goes to first_ and
  // makes second_ the target, the next one goes to second_. With a list, a value goes to the top
  // row unless a box had the focus.
  const uint16_t target = std::exchange(target_, 0);
  if (target == kList || (!target && hasList())) {
    list_.InsertString(0, text);
    return;
  }
  (target == kSecond ? second_ : first_).SetWindowText(text);
  if (operands() == Operands::Two && target != kSecond) {
    second_.SetFocus();
    // Set here too, because no focus notification comes when second_ already has the focus.
    target_ = kSecond;
  }
}

}  // namespace vr
