#include "designer/grouping/specified_order_pages.h"

#include "designer/grouping/grouping_sheet.h"
#include "designer/grouping/named_group_dialog.h"
#include "framework/app/message.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"
#include "values/literal.h"
#include "values/typed_text.h"

namespace vr {

// ---- The named groups

bool SpecifiedOrderPage::OnInitDialog() {
  const bool focusFree = QMPropertyPage::OnInitDialog();
  value_.Setup();
  load();
  return focusFree;
}

// The field may be another one than when the page was shown last.
bool SpecifiedOrderPage::OnSetActive() {
  load();
  return QMPropertyPage::OnSetActive();
}

void SpecifiedOrderPage::load() {
  const RDValueRangeList* groups = sheet_.options().GetSpecifiedGroups();
  groups_ = groups ? *groups : RDValueRangeList{};
  value_.SetField(sheet_.options().GetConditionField());
  showGroups(selectedRow(kGroups));
}

void SpecifiedOrderPage::UpdateControls() {
  const int selected = selectedRow(kGroups);
  enable({kEdit, kDelete}, selected >= 0);
  enable(kUp, selected > 0);
  enable(kDown, selected >= 0 && selected + 1 < int(groups_.ranges.size()));
  sheet_.SetNamedGroups(groups_);
}

intptr_t SpecifiedOrderPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kValue, CBN_SELCHANGE): addChosenValue(); return 0;
    case command(kNew): defineNew(); return 0;
    case command(kEdit):
    case command(kGroups, LBN_DBLCLK): editGroup(); return 0;
    case command(kDelete): deleteGroup(); return 0;
    case command(kUp): move(-1); return 0;
    case command(kDown): move(1); return 0;
  }
  return QMPropertyPage::OnMessage(m);
}

// Enter adds the value that was typed. Everywhere else it means OK.
bool SpecifiedOrderPage::PreTranslateMessage(const Msg& m) {
  const CWnd* edit = m.id == WM_KEYDOWN && m.wParam == VK_RETURN && value_ ? value_.edit() : nullptr;
  if (!edit || GetFocus() != edit || edit->GetWindowText().empty())
    return QMPropertyPage::PreTranslateMessage(m);
  addTypedValue();
  UpdateControls();
  return true;
}

void SpecifiedOrderPage::showGroups(int selected) {
  auto& list = control<CListBox>(kGroups);
  list.ResetContent();
  for (const RDValueRange& group : groups_.ranges) list.AddString(group.name);
  list.SetCurSel(std::min(selected, int(groups_.ranges.size()) - 1));
}

void SpecifiedOrderPage::addChosenValue() {
  const int row = value_.GetCurSel();
  if (row < 0) return;
  const int value = int(value_.GetItemData(row));
  VFieldBrowseList& values = value_.GetBrowseList();
  addValue(values.GetValueText(value, false).value_or(""), values.GetValueText(value, true).value_or(""));
  value_.SetCurSel(-1);
}

void SpecifiedOrderPage::addTypedValue() {
  const std::string typed = value_.GetWindowText();
  value_.SetWindowText("");
  FieldType type = sheet_.fieldType();
  if (IsStringOrMemoType(type)) return addValue(typed, typed);
  if (IsIntegerType(type)) type = FieldType::Number;
  bool understood = false;
  const ValueBytes value = FLValue::FromText(type, typed, &understood);
  if (understood) addValue(FLValue::ToFormulaText(type, value.data(), false), typed);
}

void SpecifiedOrderPage::addValue(std::string_view literal, const std::string& name) {
  const RDFieldDefinition* field = sheet_.options().GetConditionField();
  if (literal.empty() || !field) return;
  const auto known = std::ranges::find(groups_.ranges, name, &RDValueRange::name);
  const auto row = int(known - groups_.ranges.begin());
  if (known == groups_.ranges.end()) groups_.ranges.push_back(namedGroupOf(*field, literal, name));
  showGroups(row);
}

void SpecifiedOrderPage::defineNew() {
  RDFieldDefinition* field = sheet_.options().GetConditionField();
  if (!field) return;
  const std::string typed = text(kValue);
  RDValueRange group = namedGroupOf(*field, {}, typed.empty() ? resourceText(textId::untitled) : typed);
  if (!RunDefineNamedGroup(this, sheet_.report(), *field, group)) return;
  groups_.ranges.push_back(std::move(group));
  showGroups(int(groups_.ranges.size()) - 1);
}

void SpecifiedOrderPage::editGroup() {
  RDFieldDefinition* field = sheet_.options().GetConditionField();
  const int selected = selectedRow(kGroups);
  if (!field || selected < 0) return;
  if (RunDefineNamedGroup(this, sheet_.report(), *field, groups_.ranges[size_t(selected)]))
    showGroups(selected);
}

void SpecifiedOrderPage::deleteGroup() {
  const int selected = selectedRow(kGroups);
  if (selected < 0) return;
  groups_.ranges.erase(groups_.ranges.begin() + selected);
  showGroups(selected);
}

void SpecifiedOrderPage::move(int step) {
  const int selected = selectedRow(kGroups), target = selected + step;
  if (selected < 0 || target < 0 || target >= int(groups_.ranges.size())) return;
  std::swap(groups_.ranges[size_t(selected)], groups_.ranges[size_t(target)]);
  showGroups(target);
}

// ---- All others

void OthersPage::DoDataExchange(CDataExchange& x) {
  constexpr ChoiceOf<OthersMode> kModes[] = {{kDiscard, OthersMode::Discarded},
                                             {kTogether, OthersMode::Together},
                                             {kOwnGroups, OthersMode::OwnGroups}};
  const RDValueRangeList* groups = sheet_.options().GetSpecifiedGroups();
  OthersMode mode = groups ? groups->othersMode : OthersMode::OwnGroups;
  std::string name = sheet_.options().GetSpecifiedOthersName();
  DDX_Radio(x, mode, kModes);
  DDX_Text(x, kName, name);
  if (x.save) sheet_.SetOthers(mode, name);
}

void OthersPage::UpdateControls() {
  UpdateData(true);
  enable(kName, isChecked(kTogether));
}

}  // namespace vr
