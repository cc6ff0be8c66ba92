// A formula that gives a text is a field, and needs a length. So every String or StringArray node gets an
// estimate: the most characters that it can have, and one for the end; 255 stands for any number.
#pragma once
#include "formula/parse/node.h"

namespace vr {

class FLStringLengthEstimator {
 public:
  ErrorCode Estimate(FLFormula&, FLNodePtr& tree);
};

// Estimates of calls, for FLBuiltin::textLength. The arguments have theirs already. 0: it has none, which is
// error::badParseTree.
namespace textLength {

using Estimate = uint32_t(const FLParseNode& call);

Estimate any;              // DefaultAttribute, GridRowColumnValue, ToWords, Join, Maximum, Minimum
Estimate asChecked;        // CurrentFieldValue: what its check found
Estimate firstArgument;    // the trims and cases, StrReverse, Filter, Split
Estimate longestArgument;  // Choose, IIf, Switch, MakeArray
Estimate character;        // Chr
Estimate calendarName;     // MonthName, WeekdayName
Estimate leftOrRight, space, replicateString, mid, replace, toText;

}  // namespace textLength

}  // namespace vr
