// Commands on formulas.
#pragma once
#include "formula/host.h"
#include "report/commands/fields/named_field_commands.h"

namespace vr {

struct FormulaText {
  std::string text;
  FLSyntax syntax{};
};

class NewFormulaCommand : public NewFieldCommand {
 public:
  NewFormulaCommand(RDReportDocument&, std::string name, FormulaText);

 private:
  ErrorCode make() override;

  FormulaText formula_;
};

class DeleteFormulaCommand : public DeleteFieldCommand {
 public:
  DeleteFormulaCommand(RDReportDocument&, std::string name);
};

class RenameFormulaCommand : public RenameFieldCommand {
 public:
  RenameFormulaCommand(RDReportDocument&, std::string oldName, std::string newName);
};

// Gives any formula another text, also a selection or one of a format. Texts that do not compile are kept
// too, since a formula may be saved while it is still faulty.
class EditFormulaCommand : public ReportCommand {
 public:
  EditFormulaCommand(RDReportDocument&, RDFormulaFieldDefinition&, FormulaText);

  ErrorCode Check() override;
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode findFormula(RDFormulaFieldDefinition*&) const;
  void setText(RDFormulaFieldDefinition&, const FormulaText&) const;

  FormulaPlace place_;
  FormulaText newText_, oldText_;
  FieldRecord before_;
  FieldFollowers followers_;
};

}  // namespace vr
