// The "Running Total Expert": what a running total sums up, which records count, and when it starts anew.
//
//   RunningTotalExpert expert(parent, fields);
//   if (expert.DoModal() == IDOK)
//     document.SubmitCommand(std::make_unique<NewRunningTotalCommand>(document, expert.GetName(),
//                                                                     expert.GetRequest()));
//
// The report stays as it is: formulas of conditions are edited as copies, which the command stores.
#pragma once
#include "designer/fields/field_tree_filler.h"
#include "dialogs/running-total.h"
#include "framework/controls/combo_boxes.h"
#include "framework/dialogs/dialog.h"
#include "report/commands/fields/running_total_commands.h"

namespace vr {

class RunningTotalExpert : public QMDialog {
 public:
  // Makes a new running total. A field that is given is summed up, and the user cannot take another.
  RunningTotalExpert(CWnd* parent, RDFieldManager&, RDFieldDefinition* summarized = nullptr);
  RunningTotalExpert(CWnd* parent, const RDRunningTotalFieldDefinition& edited);

  // What was chosen, after OK. The request refers to objects of the dialog's.
  const std::string& GetName() const { return name_; }
  RunningTotalRequest GetRequest() const;

 private:
  using enum runningTotalExpert::Id;
  // The controls of a condition.
  struct ConditionIds {
    ChoiceOf<VRRunningTotalCondition> kinds[4];  // the radio buttons, by their values
    uint16_t takeField, field, groups, formula;
  };
  static const ConditionIds kEvaluate, kReset;

  // What the user has chosen for each kind. Only that of the present kind counts.
  struct Condition {
    const ConditionIds& ids;
    VRRunningTotalCondition kind = vrRTEvalNoCondition;
    FieldReference field{nullptr, CountedAs::Hold};
    RDAreaPair* group = nullptr;
    std::unique_ptr<RDFormulaFieldDefinition> formula{};  // It stands in no list of the report's.
    Ref<RDRunningTotalCondition> chosen{};                // after OK

    bool IsComplete() const;
  };

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  bool ValidateChanges(uintptr_t) override;
  intptr_t OnMessage(const Msg&) override;

  std::unique_ptr<RDFormulaFieldDefinition> copyFormula(const RDFormulaFieldDefinition*) const;
  void readCondition(Condition&, const RDRunningTotalCondition&) const;
  void fillGroups(const Condition&);
  void fillOperations();
  void updateCondition(const Condition&);

  bool take(FieldReference&, uint16_t shownIn, bool fits(const RDFieldDefinition&));
  void takeSummarized();
  void takeOperation();
  void takeKind(Condition&);
  void takeGroup(Condition&);
  void editFormula(Condition&);
  bool onCondition(Condition&, uint64_t key);

  RDFieldManager& fields_;
  const bool isNew_, canTakeSummarized_;
  std::string name_;
  FieldReference summarized_{nullptr, CountedAs::Hold}, second_{nullptr, CountedAs::Hold};
  VRSummaryType operation_ = vrSTSum;
  std::vector<VRSummaryType> operations_;  // by row
  uint16_t parameter_ = 0;                 // of the operation, such as the N of "Nth largest"
  Condition evaluate_{kEvaluate}, reset_{kReset};
  VFieldTreeFiller filler_{FieldListing::All, {.parameters = true, .cubeFields = true}};
  VSimpleTree tree_{filler_};
  QMComboBox operationList_, evaluateGroups_, resetGroups_;
};

}  // namespace vr
