// The dialogs that make a group of a report and change its options.
//
//   GroupDesign design;
//   if (askForGroup(parent, report, GroupingUse::InsertGroup, design))
//     submit InsertGroupCommand(document, {design.options, design.repeatHeader, design.keepTogether, true});
//
// It also makes summaries, and changes them:
//
//   if (auto sum = askForSummary(parent, report, GroupingUse::InsertSummary, SummaryDesign()))
//     submit InsertSummaryGroupCommand(document, name, {*sum->field, sum->choice, font, rect}, sum->levels);
#pragma once
#include "designer/fields/field_tree_filler.h"
#include "designer/grouping/group_choices.h"
#include "designer/grouping/group_rules.h"
#include "designer/grouping/grouping_page.h"
#include "designer/grouping/specified_order_pages.h"

namespace vr {

// The report stays as it is. False, with the design as it was: the user cancelled, or was told of a failure.
bool askForGroup(CWnd* parent, RDReportDefinition&, GroupingUse, GroupDesign&);
// With a field, only its summary is asked for. Nothing: as above.
std::optional<SummaryDesign> askForSummary(CWnd* parent, RDReportDefinition&, GroupingUse, SummaryDesign);

// The numbers are those of RDGroupOptions::groupNameSource.
enum class GroupNameSource : int32_t { GroupField, OtherField, Formula };
struct GroupNameChoice {
  GroupNameSource source = GroupNameSource::GroupField;
  FieldReference field;      // for OtherField
  FormulaReference formula;  // The user's own; he may have left it empty.
};

class RVGroupingFieldSheet : public QMPropertySheet {
 public:
  // The summary is the sheet's to change. Uses for groups have none.
  RVGroupingFieldSheet(CWnd* parent, RDReportDefinition&, GroupingUse, const GroupDesign& given,
                       SummaryDesign* = nullptr);

  ErrorCode Init();                // lists the fields, before the sheet opens
  ErrorCode Finish(GroupDesign&);  // The user has confirmed. A failure changes nothing.

  // ---- For its pages: what the user has chosen so far. The given design stays as it is.
  GroupDesign& draft() { return draft_; }
  const RDGroupOptions& options() const { return draft_.options; }
  GroupNameChoice& name() { return name_; }
  RDReportDefinition& report() const { return report_; }
  FieldType fieldType() const;  // of the group's field
  FieldItems& fields() { return fields_.GetItems(); }

  FieldItems& groups() { return groups_; }  // those of the report, which can take a summary
  GroupingUse use() const { return use_; }
  bool hasCubes() const;
  SummaryDesign& summary() { return *summary_; }

  void ChooseField(RDFieldDefinition*);  // Another field begins with the first order and condition.
  void ChooseGroup(const RDAreaPair*);   // The summary goes to a group that exists. Null: to a new one.
  // Where the summary is computed. Null: in a group that is yet to be made, or in a cross-tab.
  RDAreaPair* GetSummarizedGroup() const;
  void ChooseForming(GroupForming);
  void ShowSpecifiedOrder();
  void SetNamedGroups(const RDValueRangeList&);
  void SetOthers(OthersMode, std::string name);  // The name is that of their common group.
  ErrorCode MakeNameFormula();                   // name().formula, unless it is there
  void Update();                                 // The pages and OK follow the draft.

 private:
  bool OnInitDialog() override;
  void showPage(CPropertyPage&, bool);
  ErrorCode readName();
  std::string nameText() const;  // the formula that gives the group's name; empty for its own field

  RDReportDefinition& report_;
  const GroupingUse use_;
  const GroupDesign& given_;
  SummaryDesign* const summary_;
  GroupDesign draft_;
  GroupNameChoice name_;
  VFieldTreeFiller fields_{FieldListing::RecordFields, {.cubeFields = true}};
  FieldItems groups_;
  GroupingPage common_;
  SpecifiedOrderPage order_{*this};
  OthersPage others_{*this};
};

}  // namespace vr
