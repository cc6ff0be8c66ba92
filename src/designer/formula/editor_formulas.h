// The formulas of a report, as the formula editor edits them.
#pragma once
#include "designer/fields/field_tree_filler.h"
#include "designer/formula/editor_subject.h"
#include "designer/formula/vocabulary.h"
#include "report/fields/formula_field.h"

namespace vr {

// Adapts a formula to the interface that the editor's frame works with. The Manner given at
// construction decides how a change is kept: in the formula itself, or by the base through
// commands. The frame's trees refer to the sources in this object, so it must outlive the frame.
class EditedFormula : public FormulaEditorSubject {
 public:
  // A NamedDraft is dropped when the editor closes unless it has been saved by then.
  enum Manner { Alone, Named, NamedDraft };
  // A formula that is edited alone is changed in place. `startsAnew`: it begins with the syntax that the user
  // prefers.
  EditedFormula(RDFormulaFieldDefinition&, Manner, bool startsAnew = false);

  std::string GetTitle() const override;
  FormulaText GetText() const override;
  ErrorCode Check(const FormulaText&) override;
  ErrorCode Save(const FormulaText&) override;
  std::optional<FormulaTextRange> FindError(const QMErrorInfoPtr&) const override;
  std::string FindOtherName(const QMErrorInfoPtr&) const override;
  void ShowError(const QMErrorInfoPtr&, CWnd* parent) const override;

  std::string GetKeywords(FLSyntax) const override;
  std::string WriteLiteral(FieldType, const ValueBytes&, FLSyntax) const override;
  std::string WriteName(VFieldListItem&) const override;

  VFieldTreeFiller& GetFieldSource() override { return fieldSource_; }
  VFormulaTreeSource& GetFunctionSource() override { return functionSource_; }
  VFormulaTreeSource& GetOperatorSource() override { return operatorSource_; }
  void SetSyntax(FLSyntax) override;

 private:
  // The cast is unchecked, so the base must hold formulas only. Null stays null, and callers that
  // can meet it test for it.
  RDFormulaFieldDefinition* formula() const { return static_cast<RDFormulaFieldDefinition*>(GetField()); }
  ErrorCode create(const std::string& name, RDFieldDefinition*&) override;
  std::unique_ptr<QMCommand> makeNewCommand(const std::string& name, const FormulaText&) const override;
  std::unique_ptr<QMCommand> makeEditCommand(const FormulaText&) const override;

  // Both stay as they were at construction when another formula is selected. GetText() therefore
  // also asks whether the present one is a draft.
  const bool alone_, startsAnew_;
  VFieldTreeFiller fieldSource_;
  VFunctionTreeSource functionSource_;
  VOperatorTreeSource operatorSource_;
};

}  // namespace vr
