// The values of a run's parameters, as selections and databases take them.
#pragma once
#include "report/selection/selection_analysis.h"

namespace vr {

class DSDataSourceBase;
class DSDataSourceParameters;
class DSReportParameters;

// Fails with the name of the first parameter that a user would be asked for, and that has no value.
ErrorCode RequireParameterValues(const DSReportParameters&);

// Answers with the values of these parameters, which must outlive it; none where there is no value.
ParameterContext ParameterContextOf(const DSDataSourceParameters&);

enum class DatabaseParameters { All, OfQueries };
// Gives the report's database the values that the data source has for its parameters. One that it does not
// know becomes null; one that has not been given yet stays as the database has it. `changed` says whether any
// was another one. It is due before each query.
ErrorCode HandParametersToDatabase(const DSDataSourceBase&, DatabaseParameters, bool& changed);

}  // namespace vr
