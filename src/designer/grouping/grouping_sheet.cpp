/*
 * Runs the property sheet in which a group or a summary is designed, from the choice of its pages
 * to the answer. The blocks and pages change a draft through the Choose and Set methods, and
 * Update then makes the set of pages and the OK button follow it. Init must succeed before the
 * sheet opens, and Finish copies the draft to the caller's design only after OK. The summary is
 * different: it is changed in place, so askForSummary works on its own copy and returns that only
 * on success.
 */
#include "designer/grouping/grouping_sheet.h"

#include "database/definition/database_definition.h"
#include "designer/fields/database_items.h"
#include "designer/grouping/summary_blocks.h"
#include "dialogs/grouping.h"
#include "framework/app/message.h"
#include "platform/base/enum_size.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "text_ids.h"

namespace vr {
namespace {

// The name of a group by another field is the formula ToText ({Orders.Id}).
constexpr std::string_view kBeforeName = "ToText ({", kBehindName = "})";

struct SheetKind {
  uint32_t caption;
  uint16_t page;  // the template of the first page
  void (*addBlocks)(GroupingPage&);
};
// The order of the types is the order in which the page sets up its blocks and offers them
// commands.
template <class... Blocks>
void addBlocks(GroupingPage& page) {
  (page.Add<Blocks>(), ...);
}
// By GroupingUse.
constexpr SheetKind kSheetKinds[] = {
    {textId::insertGroupCaption, groupPage::kTemplate, addBlocks<GroupBlock, GroupNameBlock>},
    {textId::changeGroupOptions, groupPage::kTemplate, addBlocks<GroupBlock, GroupNameBlock>},
    {textId::insertSummaryCaption, summaryPageOfGroup::kTemplate,
     addBlocks<GroupBlock, SummarizedFieldBlock, OperationBlock, LevelsBlock>},
    {textId::insertSubtotalCaption, subtotalPage::kTemplate,
     addBlocks<GroupBlock, SummarizedFieldBlock, LevelsBlock>},
    {textId::insertGrandTotalCaption, grandTotalPage::kTemplate,
     addBlocks<SummarizedFieldBlock, OperationBlock>},
    {textId::changeSummary, grandTotalPage::kTemplate,
     addBlocks<SummarizedFieldBlock, OperationBlock, ChangedSummaryBlock>},
    {textId::crossTabGroupOptions, crossTabGroupPage::kTemplate,
     addBlocks<CrossTabGroupBlock, GroupNameBlock>},
    {textId::crossTabGroupOptions, crossTabGroupPage::kTemplate,
     addBlocks<CrossTabGroupBlock, GroupNameBlock>},
    {textId::chartSortOrder, chartOrderPage::kTemplate, addBlocks<ChartSortBlock>},
};
// This checks only the number of rows. Each row must also stand at the place of its enum value,
// since the use is cast to the index: ChangeSummary is 5 and takes the sixth row.
static_assert(std::size(kSheetKinds) == enumSize<GroupingUse>());

}  // namespace

RVGroupingFieldSheet::RVGroupingFieldSheet(CWnd* parent, RDReportDefinition& report, GroupingUse use,
                                           const GroupDesign& given, SummaryDesign* summary)
    : QMPropertySheet(uint16_t(kSheetKinds[size_t(use)].caption), parent),
      report_(report),
      use_(use),
      given_(given),
      summary_(summary),
      draft_(given),
      common_(kSheetKinds[size_t(use)].page, *this) {
  // The blocks come in the body, when all members of the sheet exist, because each block gets a
  // reference to the sheet in its constructor.
  kSheetKinds[size_t(use)].addBlocks(common_);
  AddPage(common_);
}

ErrorCode RVGroupingFieldSheet::Init() {
  // On these sheets the field is given and cannot be chosen, so without one there is nothing to
  // group.
  if (use_ >= GroupingUse::CrossTabRow && !options().GetConditionField())
    return QMSetError(error::notSupported);
  fields_.SetReport(&report_.GetFieldManager());
  if (auto e = fields_.BuildItems()) return e;
  if (auto e = ExpandAllTableItems(fields())) return e;
  if (summary_)
    for (uint16_t i = 0; i < report_.GetNumberOfGroups(); ++i)
      groups_.Add(std::make_unique<ExistingGroupItem>(*report_.GetGroupAreaPair(i)));
  return readName();
}

bool RVGroupingFieldSheet::hasCubes() const {
  return report_.GetDatabaseDefinition().CountCubes() > 0;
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
  // Choosing the same field again must not reset its order and condition, which ChooseForming does
  // below.
  if (field == options().GetConditionField()) return;
  draft_.options.SetConditionField(field);
  ChooseForming({});
}

void RVGroupingFieldSheet::ChooseForming(GroupForming chosen) {
  RDGroupOptions& options = draft_.options;
  // Read before the direction is overwritten. If the draft was in specified order already, its
  // named groups may have been edited, and taking those of the given design would undo that.
  const bool wasSpecified = options.GetSortDirection() == vrSpecifiedOrder;
  options.SetCondition(chosen.condition);
  options.SetSortDirection(chosen.direction);
  if (chosen.direction != vrSpecifiedOrder || wasSpecified) return;
  // Back in specified order, the field has the named groups with which the sheet opened.
  if (options.GetConditionField() != given_.options.GetConditionField()) return;
  options.SetSpecifiedGroups(given_.options.GetSpecifiedGroups());
  options.SetSpecifiedOthersName(given_.options.GetSpecifiedOthersName());
}

void RVGroupingFieldSheet::ShowSpecifiedOrder() {
  // Update adds the page when the draft is in specified order, so it has to run before the page
  // can be made active.
  Update();
  SetActivePage(order_);
}

void RVGroupingFieldSheet::SetNamedGroups(const RDValueRangeList& groups) {
  draft_.options.SetSpecifiedGroups(&groups);
  Update();
}

void RVGroupingFieldSheet::SetOthers(OthersMode mode, std::string name) {
  // The mode belongs to the list of named groups and the name to the options. Without a list there
  // is nothing to hold the mode. The name is set first, because SetNamedGroups ends with Update,
  // which compares both with the given design.
  if (!options().GetSpecifiedGroups()) return;
  RDValueRangeList groups = *options().GetSpecifiedGroups();
  groups.othersMode = mode;
  draft_.options.SetSpecifiedOthersName(std::move(name));
  SetNamedGroups(groups);
}

// ---- The summary

void RVGroupingFieldSheet::ChooseGroup(const RDAreaPair* group) {
  // A group that exists and a field for a new one exclude each other, so the field is cleared.
  // With null the field stays, and the empty levels leave the decision to it.
  if (group) ChooseField(nullptr);
  summary_->levels.clear();
  if (group) summary_->levels.push_back(uint16_t(group->GetGroupNumber()));
}

RDAreaPair* RVGroupingFieldSheet::GetSummarizedGroup() const {
  return summarizedGroup(report_, options(), *summary_);
}

// ---- The name

// The draft has a formula of its own, since a copy of options shares theirs.
ErrorCode RVGroupingFieldSheet::readName() {
  const RDFormulaFieldDefinition* given = given_.options.GetGroupNameFormula();
  draft_.options.SetGroupNameFormula(nullptr);
  if (!given) return 0;
  name_.source = GroupNameSource(given_.options.groupNameSource);
  const std::string& text = given->GetFormulaText();
  // The field's name is what remains between the two fixed parts. ToText ({Orders.Id}) has 20
  // characters; without the 9 in front and the 2 behind, Orders.Id is left. A text of 11
  // characters or fewer has no room for a name and is read as a formula.
  if (name_.source == GroupNameSource::OtherField && text.size() > kBeforeName.size() + kBehindName.size()) {
    const std::string_view inner = std::string_view(text).substr(kBeforeName.size());
    RDFieldDefinition* field = nullptr;
    ErrorCode e =
        report_.GetFieldManager().FindFieldByName(inner.substr(0, inner.size() - kBehindName.size()), field);
    // A name that is not found leaves no field chosen, instead of keeping the sheet from opening.
    name_.field.Set(e ? nullptr : field);
    return 0;
  }
  if (auto e = MakeNameFormula()) return e;
  name_.formula->SetFormulaTextAndSyntax(text, given->GetSyntax());
  static_cast<void>(name_.formula->Compile());  // The editor shows what is wrong with it.
  return 0;
}

ErrorCode RVGroupingFieldSheet::MakeNameFormula() {
  // One formula serves the whole life of the sheet, so a second call keeps the text it already
  // has.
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

void RVGroupingFieldSheet::showPage(CPropertyPage& page, bool shown) {
  // Asking first makes repeated calls harmless: Update runs after many changes, and a page must be
  // neither added twice nor removed when it is absent.
  const bool isShown = GetPageIndex(page) >= 0;
  if (shown && !isShown) AddPage(page);
  if (!shown && isShown) RemovePage(page);
}

void RVGroupingFieldSheet::Update() {
  const bool isSpecified = options().GetSortDirection() == vrSpecifiedOrder;
  // New pages come last. So the page for the others goes before the one for the named groups comes.
  if (!isSpecified || !options().GetSpecifiedGroups()) showPage(others_, false);
  showPage(order_, isSpecified);
  showPage(others_, isSpecified && options().GetSpecifiedGroups());
  // OK needs both answers: the blocks say whether their own input is complete, and canFinish
  // whether the draft as a whole is new or changed.
  if (CWnd* ok = GetDlgItem(IDOK))
    ok->EnableWindow(common_.IsComplete() &&
                     canFinish(report_, {use_, given_, draft_, nameText(), summary_}));
}

ErrorCode RVGroupingFieldSheet::Finish(GroupDesign& answer) {
  const std::string text = nameText();
  if (!text.empty()) {
    // The only step that can fail comes before the answer is touched, so a failure leaves the
    // caller's design as it was.
    if (auto e = MakeNameFormula()) return e;
    if (name_.source == GroupNameSource::OtherField)
      name_.formula->SetFormulaTextAndSyntax(text, FLSyntax::Vantrel);
  }
  // With an empty text the source goes back to 0, GroupField, even if another field or a formula
  // was selected. So a formula that was left empty names the group by its own field.
  draft_.options.SetGroupNameFormula(text.empty() ? nullptr : name_.formula.get());
  draft_.options.groupNameSource = text.empty() ? 0 : int32_t(name_.source);
  answer.options = draft_.options;
  answer.repeatHeader = draft_.repeatHeader;
  answer.keepTogether = draft_.keepTogether;
  return 0;
}

namespace {

bool runGroupingSheet(CWnd* parent, RVGroupingFieldSheet& sheet, GroupDesign& design) {
  // Cancelling returns false silently, while a failure of Init or Finish is reported here, so
  // callers need not tell the two apart.
  ErrorCode failure = sheet.Init();
  if (!failure && sheet.DoModal() != IDOK) return false;
  if (!failure) failure = sheet.Finish(design);
  if (failure) QMReportError(failure, parent);
  return !failure;
}

}  // namespace

bool askForGroup(CWnd* parent, RDReportDefinition& report, GroupingUse use, GroupDesign& design) {
  RVGroupingFieldSheet sheet(parent, report, use, design);
  return runGroupingSheet(parent, sheet, design);
}

std::optional<SummaryDesign> askForSummary(CWnd* parent, RDReportDefinition& report, GroupingUse use,
                                           SummaryDesign design) {
  // The grand total has a fixed level, so neither a group nor a field is asked for.
  if (use == GroupingUse::InsertGrandTotal) design.levels = {0};
  RVGroupingFieldSheet sheet(parent, report, use, design.group, &design);
  if (!runGroupingSheet(parent, sheet, design.group)) return {};
  // The field chosen for a new group may be one that the report already groups by, in the same
  // period. Then the summary goes to that group's level. If the levels stay empty, no such group
  // was found.
  if (design.levels.empty())
    if (const RDAreaPair* group = existingGroup(report, design.group.options))
      design.levels = {uint16_t(group->GetGroupNumber())};
  return design;
}

}  // namespace vr
