// The arguments of a call, for its check.
#pragma once
#include "formula/builtins/builtin.h"
#include "formula/compile/type_rules.h"

namespace vr::check {

class Arguments {
 public:
  Arguments(FLFormulaCompiler&, FLParseNode& call);  // variables among them are read

  size_t size() const { return slots_.size(); }
  FLParseNode& operator[](size_t i) const { return **slots_[i]; }
  FLNodePtr& slot(size_t i) const { return *slots_[i]; }

  // ---- Each answers false after an error. A wrong count is reported at the function's name.
  bool count(size_t least, size_t most) const;
  bool none() const { return count(0, 0); }
  bool oneName() const;                    // True if the only argument is a string literal.
  bool fit(std::string_view words) const;  // their count and types, by the words of builtins/builtin.h
  bool require(const Requirement&, size_t first) const;  // Checks that argument and all behind it.

 private:
  FLFormulaCompiler& compiler_;
  const FLParseNode& name_;
  std::vector<FLNodePtr*> slots_;
};

// The check of the functions that have none of their own: by the arguments and the result of their row.
bool signature(FLFormulaCompiler&, const FLBuiltin&, FLNodePtr& call);

}  // namespace vr::check
