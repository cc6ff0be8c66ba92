#include "designer/grouping/grouping_sheet.h"

#include "designer/fields/database_items.h"
#include "framework/app/message.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "text_ids.h"

namespace vr {
namespace {

// The name of a group by another field is the formula ToText ({Orders.Id}).
constexpr std::string_view kBeforeName = "ToText ({", kBehindName = "})";

}  // namespace

RVGroupingFieldSheet::RVGroupingFieldSheet(CWnd* parent, RDReportDefinition& report, GroupingUse use,
                                           const GroupDesign& given)
    : QMPropertySheet(
          uint16_t(use == GroupingUse::InsertGroup ? textId::insertGroupCaption : textId::changeGroupOptions),
          parent),
      report_(report),
      use_(use),
      given_(given),
      draft_(given),
      common_(16467, *this) {
  common_.Add<GroupBlock>();
  common_.Add<GroupNameBlock>();
  AddPage(common_);
}

ErrorCode RVGroupingFieldSheet::Init() {
  fields_.SetReport(&report_.GetFieldManager());
  if (auto e = fields_.BuildItems()) return e;
  if (auto e = ExpandAllTableItems(fields())) return e;
  return readName();
}

bool RVGroupingFieldSheet::OnInitDialog() {
  const bool focusFree = QMPropertySheet::OnInitDialog();
  Update();
  return focusFree;
}

// ---- The group

FieldType RVGroupingFieldSheet::fieldType() const {
  const RDFieldDefinition* field = options().GetConditionField();
  return field ? field->GetValueType() : FieldType::Unknown;
}

void RVGroupingFieldSheet::ChooseField(RDFieldDefinition* field) {
  if (field == options().GetConditionField()) return;
  draft_.options.SetConditionField(field);
  ChooseForming({});
}

void RVGroupingFieldSheet::ChooseForming(GroupForming chosen) {
  RDGroupOptions& options = draft_.options;
  const bool wasSpecified = options.GetSortDirection() == vrSpecifiedOrder;
  options.SetCondition(chosen.condition);
  options.SetSortDirection(chosen.direction);
  if (chosen.direction != vrSpecifiedOrder || wasSpecified) return;
  if (options.GetConditionField() != given_.options.GetConditionField()) return;
  options.SetSpecifiedGroups(given_.options.GetSpecifiedGroups());
  options.SetSpecifiedOthersName(given_.options.GetSpecifiedOthersName());
}

void RVGroupingFieldSheet::ShowSpecifiedOrder() {
  Update();
  SetActivePage(order_);
}

void RVGroupingFieldSheet::SetNamedGroups(const RDValueRangeList& groups) {
  draft_.options.SetSpecifiedGroups(&groups);
  Update();
}

void RVGroupingFieldSheet::SetOthers(OthersMode mode, std::string name) {
  if (!options().GetSpecifiedGroups()) return;
  RDValueRangeList groups = *options().GetSpecifiedGroups();
  groups.othersMode = mode;
  draft_.options.SetSpecifiedOthersName(std::move(name));
  SetNamedGroups(groups);
}

// ---- Its name

// The draft has a formula of its own, since a copy of options shares theirs.
ErrorCode RVGroupingFieldSheet::readName() {
  const RDFormulaFieldDefinition* given = given_.options.GetGroupNameFormula();
  draft_.options.SetGroupNameFormula(nullptr);
  if (!given) return 0;
  name_.source = GroupNameSource(given_.options.groupNameSource);
  const std::string& text = given->GetFormulaText();
  if (name_.source == GroupNameSource::OtherField && text.size() > kBeforeName.size() + kBehindName.size()) {
    const std::string_view inner = std::string_view(text).substr(kBeforeName.size());
    RDFieldDefinition* field = nullptr;
    ErrorCode e =
        report_.GetFieldManager().FindFieldByName(inner.substr(0, inner.size() - kBehindName.size()), field);
    name_.field.Set(e ? nullptr : field);
    return 0;
  }
  if (auto e = MakeNameFormula()) return e;
  name_.formula->SetFormulaTextAndSyntax(text, given->GetSyntax());
  return 0;
}

ErrorCode RVGroupingFieldSheet::MakeNameFormula() {
  if (name_.formula) return 0;
  RDFormulaFieldDefinition* made = nullptr;
  if (auto e = report_.GetFieldManager().AddFormulaField("GroupNameFormula", {FLFormulaKind::AnonymousTyped},
                                                         made))
    return e;
  name_.formula.Set(made);
  return 0;
}

std::string RVGroupingFieldSheet::nameText() const {
  switch (name_.source) {
    case GroupNameSource::GroupField: return {};
    case GroupNameSource::OtherField:
      return name_.field ? "ToText (" + name_.field->GetFormulaReference() + ")" : "";
    case GroupNameSource::Formula: return name_.formula ? name_.formula->GetFormulaText() : "";
  }
  return {};
}

// ---- OK

bool RVGroupingFieldSheet::isTaken() const {
  const bool byPeriod = hasGroupPeriods(fieldType());
  const RDGroupOptions& given = given_.options;
  if (use_ == GroupingUse::ChangeGroup && given.GetConditionField() == options().GetConditionField() &&
      (!byPeriod || given.GetCondition() == options().GetCondition()))
    return false;
  return report_.FindGroupAreaPair(options(), /*ignoreOrder=*/true, /*fieldOnly=*/!byPeriod);
}

bool RVGroupingFieldSheet::hasChanged() const {
  const RDGroupOptions &given = given_.options, &now = options();
  const RDFormulaFieldDefinition* formula = given.GetGroupNameFormula();
  const auto groups = [](const RDGroupOptions& o) {
    return o.GetSpecifiedGroups() ? *o.GetSpecifiedGroups() : RDValueRangeList{};
  };
  return given.GetConditionField() != now.GetConditionField() ||
         given.GetSortDirection() != now.GetSortDirection() || given.GetCondition() != now.GetCondition() ||
         given_.repeatHeader != draft_.repeatHeader || given_.keepTogether != draft_.keepTogether ||
         groups(given) != groups(now) || given.GetSpecifiedOthersName() != now.GetSpecifiedOthersName() ||
         (formula ? formula->GetFormulaText() : "") != nameText();
}

bool RVGroupingFieldSheet::canFinish() const {
  if (!options().GetConditionField() || !common_.IsComplete() || isTaken()) return false;
  if (options().GetSortDirection() == vrSpecifiedOrder && !options().GetSpecifiedGroups()) return false;
  return use_ == GroupingUse::InsertGroup || hasChanged();
}

void RVGroupingFieldSheet::showPage(CPropertyPage& page, bool shown) {
  const bool isShown = GetPageIndex(page) >= 0;
  if (shown && !isShown) AddPage(page);
  if (!shown && isShown) RemovePage(page);
}

void RVGroupingFieldSheet::Update() {
  const bool isSpecified = options().GetSortDirection() == vrSpecifiedOrder;
  if (!isSpecified || !options().GetSpecifiedGroups()) showPage(others_, false);
  showPage(order_, isSpecified);
  showPage(others_, isSpecified && options().GetSpecifiedGroups());
  if (CWnd* ok = GetDlgItem(IDOK)) ok->EnableWindow(canFinish());
}

ErrorCode RVGroupingFieldSheet::Finish(GroupDesign& answer) {
  const std::string text = nameText();
  if (!text.empty()) {
    if (auto e = MakeNameFormula()) return e;
    if (name_.source == GroupNameSource::OtherField)
      name_.formula->SetFormulaTextAndSyntax(text, FLSyntax::Vantrel);
  }
  draft_.options.SetGroupNameFormula(text.empty() ? nullptr : name_.formula.get());
  draft_.options.groupNameSource = text.empty() ? 0 : int32_t(name_.source);
  answer.options = draft_.options;
  answer.repeatHeader = draft_.repeatHeader;
  answer.keepTogether = draft_.keepTogether;
  return 0;
}

bool askForGroup(CWnd* parent, RDReportDefinition& report, GroupingUse use, GroupDesign& design) {
  RVGroupingFieldSheet sheet(parent, report, use, design);
  ErrorCode failure = sheet.Init();
  if (!failure && sheet.DoModal() != IDOK) return false;
  if (!failure) failure = sheet.Finish(design);
  if (failure) QMReportError(failure, parent);
  return !failure;
}

}  // namespace vr
