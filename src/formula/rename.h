// Rewrites formulas when an alert, or a row or column of a grid, gets a new name. Only the string literals
// change that name it in a call; a formula that does not parse stays as it is.
#pragma once
#include "formula/builtins/function_id.h"
#include "formula/host.h"

namespace vr {

class FLFormulaTextVisitor {
 public:
  void AddFormula(FLFormula*);  // null is ignored
  // Each formula with the old name gets its new text, and is compiled again if it was compiled before. While
  // nothing has the new name yet, compiling fails and leaves the formula stale.
  void Run();

 protected:
  FLFormulaTextVisitor(std::string_view newName, std::string_view oldName, FLFormulaInterface&,
                       std::vector<FLFunctionId> functions);

 private:
  void Visit(FLFormula&);
  std::vector<uint32_t> findOldName(FLFormula&) const;

  FLFormulaInterface& host_;
  std::string oldName_, newText_;
  std::vector<FLFunctionId> functions_;
  std::vector<FLFieldHold> formulas_;
};

class FLAlertRenameVisitor : public FLFormulaTextVisitor {
 public:
  // The alert must still have its old name.
  FLAlertRenameVisitor(std::string_view newName, const FLAlert&, FLFormulaInterface&);
};

class FLRenameVisitor : public FLFormulaTextVisitor {
 public:
  FLRenameVisitor(std::string_view newName, std::string_view oldName, FLFormulaInterface&);
};

}  // namespace vr
