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

const BrowsedValues& VFieldBrowseList::GetValues() {
  if (!isRead_ && field_) {
    const CWaitCursor waiting;
    isRead_ = ReadValues(values_);
  }
  return values_;
}

bool VFieldBrowseList::ReadValues(BrowsedValues& values) {
  const ErrorCode failure = ReadFieldValues(*field_,
                                            {.parameters = withParameters_,
                                             .severalValues = kind_ == FieldBrowseKind::SeveralValues,
                                             .userAttributes = kind_ == FieldBrowseKind::UserAttributes},
                                            values);
  return !failure || !field_->IsDatabaseField() || QMIsUserCancelled(failure);  // He is not asked again.
}

void VFieldBrowseList::FillListBox(CListBox& list) {
  list.ResetContent();
  for (const BrowsedValue& value : GetValues()) list.AddString(value.text);
}

void VFieldBrowseList::FillComboBox(CComboBox& combo) {
  combo.ResetContent();
  const BrowsedValues& values = GetValues();
  for (size_t i = 0; i < values.size(); ++i) combo.SetItemData(combo.AddString(values[i].text), i);
}

std::optional<std::string> VFieldBrowseList::GetValueText(int index, bool display) {
  const BrowsedValues& values = GetValues();
  if (index < 0 || size_t(index) >= values.size()) return {};
  const BrowsedValue& value = values[size_t(index)];
  if (value.value.IsNull() || !field_) return value.text;
  return FLValue::ToFormulaText(field_->GetValueType(), value.value.data(), display);
}

void VFieldBrowseListBox::OnDropDown() {
  if (!GetCount()) {
    const std::string typed = GetWindowText();
    values_->FillComboBox(*this);
    if (edit()) SetWindowText(typed);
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
