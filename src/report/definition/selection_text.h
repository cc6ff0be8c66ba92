// A selection formula as conditions on its fields, and back.
//
//   {Orders.Id} >= 3 and {Orders.Id} <= 7      Between 3, 7      {Orders.Id} in 3 to 7
//
// What no condition can say has the kind RangeKind::Formula, and is kept as text.
#pragma once
#include <string>

#include "report/definition/selection_terms.h"
#include "report/selection/selection_ranges.h"

namespace vr {

// The next two functions take terms of a simplified tree, and answer a condition with one of the kinds of
// selection_operators.h.
SelectionRangeSet AnalyseConditionTerm(const FLParseNode& term, RDFieldDefinition&);
SelectionRangeSet BuildFieldCondition(const std::vector<const FLParseNode*>& terms, RDFieldDefinition&);

struct ConditionWriting {
  std::string_view formulaText;  // for RangeKind::Formula
  Joint joint = Joint::And;
  bool keepAny = false;  // Else nothing is written for RangeKind::Any.
};
void AppendConditionText(std::string& text, const SelectionRangeSet&, const ConditionWriting& = {});

// The text as formulas write it: "two"+chr(10)+"lines".
std::string StringLiteral(std::string_view text, FLSyntax = FLSyntax::Vantrel);

// The formula's text in parentheses. If it ends in a comment, the last one stands on a line of its own.
std::string parenthesized(const std::string& text);

}  // namespace vr
