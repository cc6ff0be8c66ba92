#include "report/commands/fields/formula_commands.h"

#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/hints.h"
#include "text_ids.h"

namespace vr {

NewFormulaCommand::NewFormulaCommand(RDReportDocument& report, std::string name, FormulaText formula)
    : NewFieldCommand(report, textId::newFormula, FieldKind::Formula, std::move(name), ChangeFormulaAdded,
                      ChangeFormulaAdded),
      formula_(std::move(formula)) {}

ErrorCode NewFormulaCommand::make() {
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = GetReportDefinition().GetFieldManager().AddFormulaField(name_, {}, formula)) return e;
  formula->SetFormulaTextAndSyntax(formula_.text, formula_.syntax);
  static_cast<void>(formula->Compile());  // it may still be faulty
  return 0;
}

DeleteFormulaCommand::DeleteFormulaCommand(RDReportDocument& report, std::string name)
    : DeleteFieldCommand(report, textId::deleteFormula, FieldKind::Formula, std::move(name),
                         ChangeFormulaDeleted) {}

RenameFormulaCommand::RenameFormulaCommand(RDReportDocument& report, std::string oldName, std::string newName)
    : RenameFieldCommand(report, textId::renameFormula, FieldKind::Formula, std::move(oldName),
                         std::move(newName)) {}

EditFormulaCommand::EditFormulaCommand(RDReportDocument& report, RDFormulaFieldDefinition& formula,
                                       FormulaText text)
    : ReportCommand(report, textId::editFormula), place_(formula), newText_(std::move(text)) {}

ErrorCode EditFormulaCommand::findFormula(RDFormulaFieldDefinition*& formula) const {
  formula = place_.find(GetReportDefinition());
  return formula ? 0 : QMSetError(error::notSupported);
}

void EditFormulaCommand::setText(RDFormulaFieldDefinition& formula, const FormulaText& text) const {
  static_cast<void>(GetReportDefinition().SetSelectionFormula(formula, text.text, text.syntax));
}

ErrorCode EditFormulaCommand::Check() {
  RDFormulaFieldDefinition* formula = nullptr;
  return findFormula(formula);
}

ErrorCode EditFormulaCommand::Do() {
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = findFormula(formula)) return e;
  if (auto e = before_.write(*formula)) return e;
  oldText_ = {formula->GetFormulaText(), formula->GetSyntax()};
  return followers_.keepDuring(*formula, [&] {
    setText(*formula, newText_);
    return ErrorCode();
  });
}

ErrorCode EditFormulaCommand::Undo() {
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = findFormula(formula)) return e;
  setText(*formula, oldText_);
  // One without a use may never have compiled, and a faulty one knows the fields of an earlier text.
  if (!formula->IsUsed() || !formula->IsCompiled()) {
    const EvaluationLevel level = formula->GetEvaluationLevel();
    if (auto e = before_.read(*formula)) return e;
    formula->NotifyDependents(HintEvaluationLevelChanged, intptr_t(level));
  }
  return followers_.restore(GetReportDefinition());
}

}  // namespace vr
