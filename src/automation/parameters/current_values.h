// The values with which the next run begins. They lie in the parameters of the main report's job, also those
// for its subreports, and stay there through all runs until the saved data are discarded.
//
// These are called by members of interfaces, and fail by exceptions.
#pragma once
#include "database/drivers/sql_params.h"
#include "report/sources/prompting_value.h"

namespace vr {

// Null when nothing has been given yet. Also: GetCurrentValueHolder.
const DSPromptingVarValue* FindCurrentValues(const RDPromptingVarFieldDefinition&);

enum class Giving { Replace, Add };
// Null takes the place of all others. Adding what is there already is error::parameterValueExists.
void GiveCurrentValue(RDPromptingVarFieldDefinition&, const ValueBytes&, Giving);
void AddCurrentRange(RDPromptingVarFieldDefinition&, const DSPromptingVarValue::Range&);
void ClearCurrentValues(const RDPromptingVarFieldDefinition&);

// A new procedure may come with a new value for a parameter that the report has already. It takes the place
// of the value that an earlier run had.
class ValuesOfNewProcedures {
 public:
  explicit ValuesOfNewProcedures(RDReportDefinition&);  // before the procedures come
  // `given` has those parameters whose values came with a procedure: nobody is asked for them any more.
  void Take(const DBParamList& given = {}) const;

 private:
  const RDReportDefinition& report_;
  std::vector<DSPromptingVarValue> before_;
};

}  // namespace vr
