// Checks of the calls that a list of arguments cannot describe, for FLBuiltin::check. The arguments have
// their types already. Each gives the call its type, or replaces it.
#pragma once
#include "formula/builtins/builtin.h"

namespace vr::check {

using Call = bool(FLFormulaCompiler&, const FLBuiltin&, FLNodePtr& call);

Call recordPosition;  // InRepeatedGroupHeader, OnFirstRecord, OnLastRecord
Call remainder;
Call choose, iif, switchCase, makeArray;

// With a field these become its summary, whose operation is the row's number; with an array they stay calls.
Call sum;       // Sum, Average, StdDev, PopulationStdDev
Call variance;  // Variance, PopulationVariance
Call extreme;   // Maximum, Minimum
Call count;     // Count, DistinctCount

Call dateOrTime;  // CDate, CTime: gives the row's result
Call dateTime;
Call inStr;
Call toText;
Call defaultAttribute, currentFieldValue, gridRowColumnValue;

}  // namespace vr::check
