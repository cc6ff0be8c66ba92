// The SQL expressions of a report, as their editor edits them.
#pragma once
#include "designer/fields/field_tree_filler.h"
#include "designer/formula/editor_subject.h"
#include "designer/formula/vocabulary.h"
#include "report/fields/special_fields.h"

namespace vr {

// Adapts an SQL expression to the interface that the editor's frame works with. The base holds the
// field, while the three tree sources belong to this object. The frame's trees keep references to
// them, so it must outlive the frame.
class EditedSQLExpression : public FormulaEditorSubject {
 public:
  EditedSQLExpression(RDSQLExpressionFieldDefinition&, bool isDraft);

  std::string GetTitle() const override;
  FormulaText GetText() const override;
  ErrorCode Check(const FormulaText&) override;
  std::optional<FormulaTextRange> FindError(const QMErrorInfoPtr&) const override;
  std::string FindOtherName(const QMErrorInfoPtr&) const override;
  // A draft that needs a text is not marked as modified when it is first shown, so closing the
  // editor at once asks nothing.
  bool NeedsTextToBeSaved() const override { return true; }

  std::string GetKeywords(FLSyntax) const override;
  std::string WriteLiteral(FieldType, const ValueBytes&, FLSyntax) const override;
  std::string WriteName(VFieldListItem&) const override;

  VFieldTreeFiller& GetFieldSource() override { return fieldSource_; }
  VFormulaTreeSource& GetFunctionSource() override { return functionSource_; }
  VFormulaTreeSource& GetOperatorSource() override { return operatorSource_; }

 private:
  // The cast checks nothing at run time, so the base must not hold any other kind of field here.
  // Null stays null.
  const RDSQLExpressionFieldDefinition* expression() const {
    return static_cast<const RDSQLExpressionFieldDefinition*>(GetField());
  }
  ErrorCode create(const std::string& name, RDFieldDefinition*&) override;
  std::unique_ptr<QMCommand> makeNewCommand(const std::string& name, const FormulaText&) const override;
  std::unique_ptr<QMCommand> makeEditCommand(const FormulaText&) const override;

  VFieldTreeFiller fieldSource_{FieldListing::Tables};
  VSQLFunctionTreeSource functionSource_;
  VOperatorTreeSource operatorSource_;
};

}  // namespace vr
