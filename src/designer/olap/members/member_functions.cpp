/*
 * Lets the user pick dimensions and properties, and makes a formula of the report for each pair of
 * them. When the dialog is confirmed, it only gathers names and texts. RunMemberFunctionDialog
 * then turns each into a command, which edits the formula of that name or makes a new one, and
 * submits all of them as one group. The report is therefore untouched until the dialog has closed.
 */
#include "designer/olap/members/member_functions.h"

#include "designer/olap/members/cube_members.h"
#include "dialogs/report-fields.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/controls.h"
#include "report/commands/command_groups.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

// The functions are those of the library k7wolap. Each is called for the dimension's field.
struct MemberFunction {
  uint16_t control;  // its check box
  const char *function, *name;
  const char* further = "";  // behind the first argument
};

using Formulas = std::vector<std::pair<std::string, std::string>>;  // names and texts

class VOLAPMemberFunctionDialog : public QMDialog {
 public:
  VOLAPMemberFunctionDialog(CWnd* parent, std::span<const DimensionOffer> offers)
      : QMDialog(kTemplate, parent), offers_(offers) {}
  const Formulas& formulas() const { return formulas_; }

 private:
  using enum memberFunctionsDialog::Id;
  // The function names go into the formula texts as they stand here, so they must match those of
  // the library. The first row is also the one that is checked at first.
  static constexpr MemberFunction kFunctions[] = {
      {kGeneration, "EssbaseGeneration", "Generation Number"},
      {kLevel, "EssbaseLevel", "Level Number"},
      {kConsolidation, "EssbaseConsolidationType", "Consolidation Type"},
      {kAlias, "EssbaseAlias", "Alias", ", \"\""},
      {kNativeName, "EssbaseNativeName", "Native Member Name"},
      {kTag, "EssbaseTag", "Tag"},
      {kEssbaseFormula, "EssbaseFormula", "Essbase Formula"},
      {kExpenseReporting, "EssbaseExpenseReporting", "Expense Reporting Flag"},
      {kSharedMember, "EssbaseSharedMember", "Shared Member Flag"},
      {kUserAttribute, "EssbaseUDA", "User Defined Attribute"},
  };

  void DoDataExchange(CDataExchange& x) override {
    auto& list = control<CListBox>(kDimensions);
    if (x.save) {
      // Each offer has one row in the list, and the row's number is used as its index in the
      // offers. The list must therefore keep the order in which they were added.
      for (const int row : list.GetSelItems()) describe(*offers_[size_t(row)].dimension);
      return;
    }
    for (const DimensionOffer& offer : offers_)
      list.SetSel(list.AddString(offer.dimension->GetNameWithoutGeneration()), offer.isSelected);
    setChecked(kAncestors, true);
    setChecked(kFunctions[0].control, true);
  }

  void describe(const RDOLAPDatabaseFieldDefinition& dimension) {
    // The plain name is for the names of the formulas, the reference for their texts.
    const std::string name = dimension.GetNameWithoutGeneration(), field = dimension.GetFormulaReference();
    // A dimension of 4 generations gets the ancestors 1 to 3. With one generation, or a count of 0
    // after a failure, it gets none.
    if (isChecked(kAncestors))
      // The members of the last generation are nobody's ancestors.
      for (size_t generation = 1; generation < countGenerations(dimension); ++generation)
        add(name + " Ancestor " + std::to_string(generation),
            "EssbaseAncestor ( " + field + " , " + std::to_string(generation) + " )");
    // For a dimension Product with the reference R, the alias row gives the name "Product Alias"
    // and the text EssbaseAlias ( R, "" ).
    for (const MemberFunction& row : kFunctions)
      if (isChecked(row.control))
        add(name + ' ' + row.name, row.function + (" ( " + field) + row.further + " )");
  }
  // Two cubes may have a dimension of the same name. The last one counts.
  void add(std::string name, std::string text) {
    // Names must be unique here: the formulas of the report are looked up before any command runs,
    // so a new name that came twice would be made twice.
    std::erase_if(formulas_, [&](const auto& formula) { return formula.first == name; });
    formulas_.emplace_back(std::move(name), std::move(text));
  }
  // 0 if the server does not tell. The other formulas are made all the same.
  size_t countGenerations(const RDOLAPDatabaseFieldDefinition& dimension) {
    // Opened for this dimension alone, because the offered dimensions may be of different cubes.
    CubeMembers cube;
    CubeMembers::Names names;
    ErrorCode failure = cube.Open(dimension);
    if (!failure) failure = cube.GetGenerationNames(dimension, names);
    if (failure) QMReportError(failure, this);
    return names.size();
  }

  // Only a view of the caller's offers, which must outlive the dialog.
  std::span<const DimensionOffer> offers_;
  Formulas formulas_;
};

}  // namespace

bool RunMemberFunctionDialog(CWnd* parent, RDReportDocument& report, std::span<const DimensionOffer> offers) {
  VOLAPMemberFunctionDialog dialog(parent, offers);
  if (dialog.DoModal() != IDOK) return false;
  auto all = std::make_unique<QMStepwiseGroupCommand>(report, textId::newFormula);
  for (const auto& [name, text] : dialog.formulas()) {
    const FormulaText formula{text, FLSyntax::Vantrel};
    // A known formula is edited and not replaced, so its field remains the same object for
    // whatever uses it.
    if (auto* known = report.GetReportDefinition()->GetFieldManager().FindFormulaFieldByName(name))
      all->Add(std::make_unique<EditFormulaCommand>(report, *known, formula));
    else
      all->Add(std::make_unique<NewFormulaCommand>(report, name, formula));
  }
  // When nothing was checked, no empty group is submitted, and the result is true all the same.
  const ErrorCode failure = dialog.formulas().empty() ? ErrorCode() : report.SubmitCommand(std::move(all));
  if (failure) QMReportError(failure, parent);
  return !failure;
}

}  // namespace vr
