#pragma once
#include "formula/variables/value_set.h"
#include "report/document/report_document.h"
#include "report/sources/parameters.h"

namespace vr {

// While it lives, the document begins its runs with the variables of these parameters, if they have any: see
// RDReportDocument::GetVariableValues. Within another for the same run it does nothing.
class StartVariables {
 public:
  StartVariables(RDReportDocument& document, const DSReportParameters& run)
      : document_(document), sets_(run.sharedAtStart && document.GetVariableValues() != run.sharedAtStart) {
    if (sets_) document.SetVariableValues(run.sharedAtStart.get());
  }
  StartVariables(const StartVariables&) = delete;
  ~StartVariables() {
    if (sets_) document_.SetVariableValues(nullptr);
  }

 private:
  RDReportDocument& document_;
  const bool sets_;
};

}  // namespace vr
