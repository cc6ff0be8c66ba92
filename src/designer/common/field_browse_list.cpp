/*
 * Reads a field's values when they are first needed and keeps them, so that several controls can
 * share one reading. A new owner or another kind makes the list forget them, and the next read()
 * fetches them again. A combo box fills itself from the list when it is opened empty. SetOwner
 * does not touch the rows of such boxes, so its caller has to empty them.
 */
#include "designer/common/field_browse_list.h"

#include "platform/window/wait_cursor.h"
#include "report/fields/field_definition.h"

namespace vr {

void VFieldBrowseList::SetOwner(RDFieldDefinition* field) {
  field_.Set(field);
  forget();
}

bool VFieldBrowseList::SetKind(FieldBrowseKind kind) {
  if (kind == kind_) return false;
  kind_ = kind;
  forget();
  return true;
}

void VFieldBrowseList::forget() {
  values_.clear();
  isRead_ = false;
}

ErrorCode VFieldBrowseList::read() {
  if (isRead_ || !field_) return 0;
  const CWaitCursor waiting;
  const ErrorCode failure = ReadFieldValues(*field_,
                                            {.parameters = withParameters_,
                                             .severalValues = kind_ == FieldBrowseKind::SeveralValues,
                                             .userAttributes = kind_ == FieldBrowseKind::UserAttributes},
                                            values_);
  // Only columns have values. Who has cancelled the log-on is not asked again.
  isRead_ = !failure || !field_->IsDatabaseField() || QMIsUserCancelled(failure);
  // A failure that still counts as read is answered as success: callers see no error after a
  // cancelled log-on or for a formula, whose parameters stay in values_.
  return isRead_ ? ErrorCode() : failure;
}

const BrowsedValues& VFieldBrowseList::GetValues() {
  static_cast<void>(read());  // Without them, the user can type a value.
  return values_;
}

void VFieldBrowseList::FillListBox(CListBox& list) {
  list.ResetContent();
  for (const BrowsedValue& value : GetValues()) list.AddString(value.text);
}

ErrorCode VFieldBrowseList::FillComboBox(CComboBox& combo) {
  combo.ResetContent();
  const ErrorCode failure = read();
  // The row's data is the index into values_, since in a sorted box AddString may put the row at
  // another place than i.
  for (size_t i = 0; i < values_.size(); ++i) combo.SetItemData(combo.AddString(values_[i].text), i);
  return failure;
}

std::optional<std::string> VFieldBrowseList::GetValueText(int index, bool display) {
  const BrowsedValues& values = GetValues();
  if (index < 0 || size_t(index) >= values.size()) return {};
  const BrowsedValue& value = values[size_t(index)];
  // Parameters and cube members have no value, so their text serves as it is, whatever `display`
  // says.
  if (value.value.IsNull() || !field_) return value.text;
  return FLValue::ToFormulaText(field_->GetValueType(), value.value.data(), display);
}

void VFieldBrowseListBox::OnDropDown() {
  if (!GetCount()) {
    // Emptying a combo box clears its edit as well, so the typed text is kept here and put back
    // after the filling.
    const std::string typed = GetWindowText();
    const ErrorCode failure = values_->FillComboBox(*this);
    if (edit()) SetWindowText(typed);
    if (failure) QMReportError(failure, this);
  }
  VFieldComboBox::OnDropDown();
}

void VFieldBrowseListBox::SetKind(FieldBrowseKind kind) {
  if (values_->SetKind(kind)) ResetContent();
}

void VFieldBrowseDragListBox::SetField(RDFieldDefinition* field) {
  own_.SetOwner(field);
  if (*this) ResetContent();
}

}  // namespace vr
