// What a formula was compiled to, kept to tell later whether it has changed. All comparisons of formulas with
// an earlier state go through it.
#pragma once
#include <memory>

namespace vr {

class FLCode;
class RDFormulaFieldDefinition;

class CompiledCopy {
 public:
  CompiledCopy() = default;
  // Empty for null, and for a formula without compiled form.
  explicit CompiledCopy(const RDFormulaFieldDefinition*);

  bool IsEmpty() const { return !code_; }
  // Whether the formula has the same compiled form as then. Nothing equals only nothing.
  bool Matches(const RDFormulaFieldDefinition*) const;

 private:
  std::shared_ptr<const FLCode> code_;
};

}  // namespace vr
