// The conditions of a selection formula that must all hold, as places in its text:
//
//   {Orders.Id} > 3 and ({Orders.Paid} or {Orders.Free})    two terms
//
// A tree counts the fields that it names: it must end before an edit deletes one of them.
#pragma once
#include <string_view>
#include <vector>

#include "formula/parse/node.h"

namespace vr {

class RDFieldDefinition;
class RDFormulaFieldDefinition;

// What joins conditions.
enum class Joint : uint8_t { And, Or };

// Answers null for a text that cannot be parsed, and for one without a statement.
FLNodePtr ParseSelectionFormula(RDFormulaFieldDefinition&);
// Puts literals in the places of signed numbers and of dates that are written as calls, and the report's
// summary fields in those of their calls. A double "not" goes. Whatever stands in a place covers the same
// text as before.
void SimplifySelectionTree(FLNodePtr& tree, RDFormulaFieldDefinition&);

// The terms that AND, or OR, joins, from left to right.
std::vector<const FLParseNode*> CollectAndTerms(const FLParseNode* tree);
std::vector<const FLParseNode*> CollectOrTerms(const FLParseNode* tree);
std::vector<FLField*> FieldsNamedIn(const FLParseNode&);  // each once, in the order of their places

struct SplitTerms {
  std::vector<const FLParseNode*> ofField, others;
  bool independent = true;  // Beside the field, its terms name nothing but parameters.
};
SplitTerms SplitTermsByField(const FLParseNode* tree, const RDFieldDefinition&);

// Whether the formula does more than to decide: then its terms cannot change places.
bool HasStatements(const FLParseNode* tree);

std::string_view textOf(const FLParseNode& term, std::string_view formula);
// The same, in brackets where other conditions could not be joined to it as it stands: "a or b".
std::string JoinableText(const FLParseNode& term, std::string_view formula, Joint = Joint::And);
std::string JoinTermTexts(std::string_view formula, const std::vector<const FLParseNode*>& terms,
                          Joint = Joint::And);
void AppendTerm(std::string& text, std::string_view term, Joint = Joint::And);

}  // namespace vr
