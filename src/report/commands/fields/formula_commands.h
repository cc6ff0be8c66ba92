// Commands on formulas.
#pragma once
#include <functional>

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

// Whether the formula could have this text. Only in the formula's own place do circles show, and variables
// that other formulas declare with another type. A failure is the compiler's, and tells its place in the
// text. Afterwards the report is as it was, and no view has heard of anything.
[[nodiscard]] ErrorCode CheckFormulaText(RDFormulaFieldDefinition&, const FormulaText&);

// Another text of a formula, and all that follows it.
class FormulaTextChange {
 public:
  using SetText = std::function<void(const FormulaText&)>;

  // `setText` also compiles the formula.
  ErrorCode make(RDFormulaFieldDefinition&, const FormulaText&, const SetText&);
  ErrorCode takeBack(RDFormulaFieldDefinition&, const SetText&) const;

 private:
  FormulaText before_;
  FieldRecord record_;
  FieldFollowers followers_;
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
  FormulaTextChange::SetText setterFor(RDFormulaFieldDefinition&) const;

  FormulaPlace place_;
  FormulaText newText_;
  FormulaTextChange change_;
};

}  // namespace vr
