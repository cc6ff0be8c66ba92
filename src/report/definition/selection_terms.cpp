#include "report/definition/selection_terms.h"

#include "formula/parse/formula_object.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"

namespace vr {

FLNodePtr ParseSelectionFormula(RDFormulaFieldDefinition& formula) {
  auto* report = dynamic_cast<RDReportDocument*>(formula.GetDocument());
  RDReportFormulaInterface* host = report ? report->GetFormulaInterface() : nullptr;
  FLNodePtr tree;
  if (!host || FLFormulaObject(*host).Parse(formula, tree)) return nullptr;
  return tree;
}

// A formula may have more terms than the stack has room for.
std::vector<const FLParseNode*> CollectAndTerms(const FLParseNode* tree) {
  std::vector<const FLParseNode*> terms, pending{tree};
  while (!pending.empty()) {
    const FLParseNode* node = pending.back();
    pending.pop_back();
    if (!node) continue;
    if (node->is(FLNodeKind::And))
      pending.insert(pending.end(), {node->right.get(), node->left.get()});
    else
      terms.push_back(node);
  }
  return terms;
}

std::string_view textOf(const FLParseNode& term, std::string_view formula) {
  return formula.substr(term.start, term.end - term.start);
}

std::string JoinTermTexts(std::string_view formula, const std::vector<const FLParseNode*>& terms) {
  std::string joined;
  for (const FLParseNode* term : terms) {
    if (!joined.empty()) joined += " and\r\n";
    joined += textOf(*term, formula);
  }
  return joined;
}

}  // namespace vr
