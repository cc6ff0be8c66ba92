// The formulas that one run of the analysis has found new or changed.
#pragma once
#include <unordered_set>

namespace vr {

class RDFieldDefinition;

class ChangedFormulas {
 public:
  void Add(const RDFieldDefinition& formula) { formulas_.insert(&formula); }
  void Clear() { formulas_.clear(); }
  // Whether the field is a changed formula, or a formula that rests on one. False for null.
  bool Affect(const RDFieldDefinition*) const;  // Also called DependsOnChangedFormula.

 private:
  std::unordered_set<const RDFieldDefinition*> formulas_;
};

}  // namespace vr
