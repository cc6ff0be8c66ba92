/*
 * Edits a copy of a specified order's named groups, together with the list box that shows them.
 * Each operation changes groups_ first and then calls listGroups, which rebuilds the list and sets
 * the selection, so row numbers and indices in groups_ always agree. Show has to come first, as it
 * supplies the groups and the field; without a field nothing can be added. The options themselves
 * stay as they are until the dialog takes GetGroups.
 */
#include "designer/grouping/named_group_controls.h"

#include "designer/grouping/group_choices.h"
#include "designer/grouping/named_group_dialog.h"
#include "framework/app/message.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"
#include "values/literal.h"
#include "values/typed_condition.h"

namespace vr {

void NamedGroupControls::Show(const RDGroupOptions& options, int selected) {
  groups_ = options.GetSpecifiedGroups() ? *options.GetSpecifiedGroups() : RDValueRangeList{};
  field_ = options.GetConditionField();
  value_.SetField(field_);
  listGroups(selected);
}

void NamedGroupControls::listGroups(int selected) {
  list().ResetContent();
  for (const RDValueRange& group : groups_.ranges) list().AddString(group.name);
  // The limit keeps a selection after a deletion: with three rows and the last one deleted, 2
  // becomes 1. An empty list gives -1, which selects nothing.
  list().SetCurSel(std::min(selected, GetCount() - 1));
}

// ---- Groups of one value

void NamedGroupControls::AddChosenValue() {
  const int row = value_.GetCurSel();
  if (row < 0) return;
  const int value = int(value_.GetItemData(row));
  VFieldBrowseList& values = value_.GetBrowseList();
  // The displayed text becomes the group's name, and the other form the literal in its condition.
  // The box may go on showing the former, so AddRemainingValue compares with it to avoid adding
  // the value again.
  taken_ = values.GetValueText(value, /*display=*/true).value_or("");
  addValue(values.GetValueText(value, /*display=*/false).value_or(""), taken_);
  value_.SetCurSel(-1);
}

bool NamedGroupControls::IsTyping() const {
  const CWnd* edit = value_ ? value_.edit() : nullptr;
  return edit && CWnd::GetFocus() == edit && !edit->GetWindowText().empty();
}

void NamedGroupControls::AddTypedValue() {
  const std::string typed = value_.GetWindowText();
  value_.SetWindowText("");
  if (!field_) return;
  // Text needs no parsing and is its own literal. Other types must be understood as a value first;
  // what cannot be read adds no group.
  if (IsStringOrMemoType(field_->GetValueType())) return addValue(typed, typed);
  const FieldType type = TypeOfConditionText(field_->GetValueType(), typed);
  bool understood = false;
  const ValueBytes value = FLValue::FromText(type, typed, &understood);
  if (understood) addValue(FLValue::ToFormulaText(type, value.data(), /*display=*/false), typed);
}

bool NamedGroupControls::AddRemainingValue() {
  const std::string shown = value_ ? value_.GetWindowText() : std::string();
  if (shown.empty() || shown == taken_) return false;
  AddValue();
  return true;
}

void NamedGroupControls::addValue(std::string_view literal, const std::string& name) {
  if (literal.empty() || !field_) return;
  // Groups are matched by name, and a known one is only selected. The row is worked out before
  // push_back, which can invalidate the iterator. For a new name it is the old size, which is the
  // index of the added group.
  const auto known = std::ranges::find(groups_.ranges, name, &RDValueRange::name);
  const auto row = int(known - groups_.ranges.begin());
  if (known == groups_.ranges.end()) groups_.ranges.push_back(namedGroupOf(*field_, literal, name));
  listGroups(row);
}

// ---- Groups by conditions

void NamedGroupControls::DefineNew(RDReportDefinition& report) {
  if (!field_) return;
  const std::string typed = value_.GetWindowText();
  RDValueRange group = namedGroupOf(*field_, {}, typed.empty() ? resourceText(textId::untitled) : typed);
  if (!RunDefineNamedGroup(&dialog_, report, *field_, group)) return;
  // The typed text has served as the suggested name, so it no longer counts as a value still to be
  // added, even if the user then changed the name.
  taken_ = typed;
  groups_.ranges.push_back(std::move(group));
  listGroups(GetCount() - 1);
}

void NamedGroupControls::EditSelected(RDReportDefinition& report) {
  const int selected = GetSelected();
  if (!field_ || selected < 0) return;
  if (RunDefineNamedGroup(&dialog_, report, *field_, groups_.ranges[size_t(selected)])) listGroups(selected);
}

// ---- Their order

void NamedGroupControls::DeleteSelected() {
  const int selected = GetSelected();
  if (selected < 0) return;
  groups_.ranges.erase(groups_.ranges.begin() + selected);
  listGroups(selected);
}

void NamedGroupControls::MoveSelectedTo(int place) {
  const int selected = GetSelected();
  if (selected < 0 || place < 0 || place >= GetCount()) return;
  const auto from = groups_.ranges.begin() + selected, to = groups_.ranges.begin() + place;
  // The groups in between shift by one and keep their order. In A B C D, moving row 0 to 2 gives B
  // C A D, and moving row 3 to 1 gives A D B C.
  if (from < to)
    std::rotate(from, from + 1, to + 1);
  else
    std::rotate(to, from, from + 1);
  listGroups(place);
}

}  // namespace vr
