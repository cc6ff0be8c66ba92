// What the passes of one run of the analysis hand to each other.
#pragma once
#include "engine/analysis/changed_formulas.h"
#include "engine/analysis/report_analysis.h"

namespace vr {

// Whether any of the fields has other values where texts compare otherwise.
bool CompareTexts(const FieldCollector&);
// Whether the field has other values, or sorts them otherwise, where texts compare otherwise. False for null.
bool RestsOnTextOrder(RDFieldDefinition*);

struct DSReportAnalysis::Run {
  Changes changes;
  // Formulas that are new or changed since the last run. Formulas count as changed too if they use variables
  // which others may set otherwise, or compare texts otherwise.
  ChangedFormulas formulas;
  bool variablesDiffer = false;    // while records are read
  bool comparesOtherwise = false;  // texts compare otherwise than in the last run

  // Call it where something rests on how texts compare.
  void restsOnTextOrder(Change change) {
    textOrder.Add(change);
    if (comparesOtherwise) changes.Add(change);
  }
  Changes textOrder;  // would change with the order of texts
  bool ComparesOtherwise(const RDFieldDefinition& field) const {
    return comparesOtherwise && field.IsStringSensitive();
  }
};

}  // namespace vr
