// What the user is offered when he is asked for the values of parameters.
#pragma once
#include "report/sources/parameters.h"

namespace vr {

// While it lives, questions in this thread begin with these values in place of the defaults.
class ProposedValues {
 public:
  explicit ProposedValues(Ref<DSReportParameters> last);  // It may be null.
  ~ProposedValues();
  ProposedValues(const ProposedValues&) = delete;

 private:
  const Ref<DSReportParameters> last_, outer_;
};

}  // namespace vr
