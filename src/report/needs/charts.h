// What the report model asks of charts and maps. Report objects of these kinds derive from this class too.
#pragma once
#include <vector>

namespace vr {

class FieldCollector;
class RDFieldDefinition;

class AnalysisContents {
 public:
  // Answers the condition fields that must be numeric.
  virtual std::vector<RDFieldDefinition*> GetNumericConditionFields() const = 0;
  virtual void CollectValueGridFields(FieldCollector&) const = 0;

 protected:
  ~AnalysisContents() = default;
};

}  // namespace vr
