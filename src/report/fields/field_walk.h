// Finding all fields that something rests on.
#pragma once
#include <unordered_set>
#include <vector>

namespace vr {

class RDFieldDefinition;

struct FieldWalk {
  bool printTimeOnly = false;     // only formulas that are evaluated while printing are collected
  bool throughSummaries = false;  // also what summaries summarize
  bool formatFormulas = false;    // also conditional formulas of formats
};
inline constexpr FieldWalk kAllFields{false, true, true};

// Each field once, in the order in which they were met.
class FieldCollector {
 public:
  bool Add(RDFieldDefinition* field) {  // Answers false if the field is there already.
    if (!known_.insert(field).second) return false;
    fields_.push_back(field);
    return true;
  }
  bool Contains(const RDFieldDefinition* field) const { return known_.contains(field); }
  // False when the walk has been through the field before, collected or not: stored formulas may form a
  // circle.
  bool Enter(const RDFieldDefinition* field, FieldWalk walk) {
    return entered_[walk.throughSummaries].insert(field).second;
  }

  const std::vector<RDFieldDefinition*>& fields() const { return fields_; }
  auto begin() const { return fields_.begin(); }
  auto end() const { return fields_.end(); }

 private:
  std::vector<RDFieldDefinition*> fields_;
  std::unordered_set<const RDFieldDefinition*> known_, entered_[2];
};

}  // namespace vr
