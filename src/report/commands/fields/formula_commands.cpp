#include "report/commands/fields/formula_commands.h"

#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/hints.h"
#include "text_ids.h"

namespace vr {
namespace {

// While one lives, its owner changes the document and takes all of that back. No view hears of it, and
// neither the document nor those around it count as modified.
class UnchangedDocuments {
 public:
  explicit UnchangedDocuments(QMDoc& document) {
    for (QMDoc* one = &document; one; one = one->GetParentDocument())
      states_.push_back(
          {one, one->IsModified(), one->modificationDate, std::exchange(one->notificationsSuspended, true)});
  }
  UnchangedDocuments(const UnchangedDocuments&) = delete;
  ~UnchangedDocuments() {
    for (const State& state : states_) {
      if (state.document->IsModified() != state.modified) state.document->SetModified(state.modified);
      state.document->modificationDate = state.date;
      state.document->notificationsSuspended = state.suspended;
    }
  }

 private:
  struct State {
    QMDoc* document;
    bool modified;
    DateTime date;
    bool suspended;
  };
  std::vector<State> states_;
};

}  // namespace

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

FormulaTextChange::SetText EditFormulaCommand::setterFor(RDFormulaFieldDefinition& formula) const {
  return [&](const FormulaText& text) {
    // In spite of its name it serves any formula. One that does not compile keeps its text all the same.
    static_cast<void>(GetReportDefinition().SetSelectionFormula(formula, text.text, text.syntax));
  };
}

ErrorCode EditFormulaCommand::Check() {
  RDFormulaFieldDefinition* formula = nullptr;
  return findFormula(formula);
}

ErrorCode EditFormulaCommand::Do() {
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = findFormula(formula)) return e;
  return change_.make(*formula, newText_, setterFor(*formula));
}

ErrorCode EditFormulaCommand::Undo() {
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = findFormula(formula)) return e;
  return change_.takeBack(*formula, setterFor(*formula));
}

// ---- Texts that come and go

ErrorCode FormulaTextChange::make(RDFormulaFieldDefinition& formula, const FormulaText& text,
                                  const SetText& setText) {
  if (auto e = record_.write(formula)) return e;
  before_ = {formula.GetFormulaText(), formula.GetSyntax()};
  return followers_.keepDuring(formula, [&] {
    setText(text);
    return ErrorCode();
  });
}

ErrorCode FormulaTextChange::takeBack(RDFormulaFieldDefinition& formula, const SetText& setText) const {
  return followers_.restore(*formula.GetReportDefinition(), [&]() -> ErrorCode {
    setText(before_);
    // A formula without a use may never have compiled, a faulty one knows the fields of an earlier text, and an
    // empty one has its type: the kept record gives back what they had.
    if (formula.IsUsed() && formula.IsCompiled() && formula.HasText()) return 0;
    const EvaluationLevel level = formula.GetEvaluationLevel();
    if (auto e = record_.read(formula)) return e;
    formula.NotifyDependents(HintEvaluationLevelChanged, intptr_t(level));
    return 0;
  });
}

ErrorCode CheckFormulaText(RDFormulaFieldDefinition& formula, const FormulaText& text) {
  RDReportDocument& document = *formula.GetReportDefinition()->GetDocument();
  const UnchangedDocuments documents(document);
  QMErrorInfoPtr failure;
  const auto setText = [&](const FormulaText& next) {
    formula.SetFormulaTextAndSyntax(next.text, next.syntax);
    const ErrorCode e = formula.Compile();
    failure = e ? QMMakeCurrentError(e) : QMErrorInfoPtr();
  };
  FormulaTextChange change;
  if (auto e = change.make(formula, text, setText)) return e;
  const QMErrorInfoPtr found = failure;
  const ErrorCode e = change.takeBack(formula, setText);
  document.InvalidateData();  // Totals of this formula may have been made anew meanwhile.
  if (e) return e;
  return QMSetCurrentError(found);
}

}  // namespace vr
