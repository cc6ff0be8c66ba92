// The dialogs that make a group of a report and change its options.
//
//   GroupDesign design;
//   if (askForGroup(parent, report, GroupingUse::InsertGroup, design))
//     submit InsertGroupCommand(document, {design.options, design.repeatHeader, design.keepTogether, true});
#pragma once
#include "designer/fields/field_tree_filler.h"
#include "designer/grouping/group_choices.h"
#include "designer/grouping/grouping_page.h"
#include "designer/grouping/specified_order_pages.h"

namespace vr {

struct GroupDesign {
  RDGroupOptions options;  // attached to no group
  bool repeatHeader = false, keepTogether = false;
};

enum class GroupingUse { InsertGroup, ChangeGroup };

// The report stays as it is. False, with the design as it was: the user cancelled, or was told of a failure.
bool askForGroup(CWnd* parent, RDReportDefinition&, GroupingUse, GroupDesign&);

// The numbers are those of RDGroupOptions::groupNameSource.
enum class GroupNameSource : int32_t { GroupField, OtherField, Formula };
struct GroupNameChoice {
  GroupNameSource source = GroupNameSource::GroupField;
  FieldReference field;      // for OtherField
  FormulaReference formula;  // The user's own; he may have left it empty.
};

class RVGroupingFieldSheet : public QMPropertySheet {
 public:
  RVGroupingFieldSheet(CWnd* parent, RDReportDefinition&, GroupingUse, const GroupDesign& given);

  ErrorCode Init();                // lists the fields, before the sheet opens
  ErrorCode Finish(GroupDesign&);  // The user has confirmed. A failure changes nothing.

  // ---- For its pages: what the user has chosen so far. The given design stays as it is.
  GroupDesign& draft() { return draft_; }
  const RDGroupOptions& options() const { return draft_.options; }
  GroupNameChoice& name() { return name_; }
  RDReportDefinition& report() const { return report_; }
  FieldType fieldType() const;  // of the group's field
  FieldItems& fields() { return fields_.GetItems(); }

  void ChooseField(RDFieldDefinition*);  // Another one begins with the first order and condition.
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
  bool isTaken() const;          // Another group has the same field, and the same period.
  bool hasChanged() const;
  bool canFinish() const;

  RDReportDefinition& report_;
  const GroupingUse use_;
  const GroupDesign& given_;
  GroupDesign draft_;
  GroupNameChoice name_;
  VFieldTreeFiller fields_{FieldListing::RecordFields, {.cubeFields = true}};
  GroupingPage common_;
  SpecifiedOrderPage order_{*this};
  OthersPage others_{*this};
};

}  // namespace vr
