// The conditions of a selection formula that must all hold, as places in its text:
//
//   {Orders.Id} > 3 and ({Orders.Paid} or {Orders.Free})    two terms
#pragma once
#include <string_view>
#include <vector>

#include "formula/parse/node.h"

namespace vr {

class RDFormulaFieldDefinition;

// Answers null for a text that cannot be parsed, and for one without a statement.
FLNodePtr ParseSelectionFormula(RDFormulaFieldDefinition&);

std::vector<const FLParseNode*> CollectAndTerms(const FLParseNode* tree);  // from left to right
std::string_view textOf(const FLParseNode& term, std::string_view formula);
std::string JoinTermTexts(std::string_view formula, const std::vector<const FLParseNode*>& terms);

}  // namespace vr
