#include "report/definition/link_condition.h"

#include "framework/base/text.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_text.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

constexpr const char *kLineEnd = "\r\n", *kNarrows = "formula = formula and ", *kSelects = "formula = ";

// Removes the statement with the condition from a text in Basic syntax. Where that was the first condition,
// the next one has nothing to narrow any more, and becomes the first: "formula = formula and b" becomes
// "formula = b".
std::optional<std::string> textWithoutStatement(std::string text, const std::string& condition) {
  for (const std::string beginning : {kNarrows, kSelects}) {
    const std::string statement = kLineEnd + beginning + condition,
                      narrowing = kLineEnd + std::string(kNarrows);
    const size_t place = text.find(statement);
    if (place == std::string::npos) continue;
    text.erase(place, statement.size());
    if (beginning == kSelects && text.compare(place, narrowing.size(), narrowing) == 0)
      text.replace(place, narrowing.size(), kLineEnd + beginning);
    return text;
  }
  return {};
}

// "{Orders.Id} > 1;" goes on with another condition only without its last sign.
std::string withoutEnd(std::string text, const FLParseNode& tree) {
  const size_t behind = text.find_first_not_of(" \t\r\n)", tree.end);
  if (behind != std::string::npos && text[behind] == ';') text.erase(behind, 1);
  return text;
}

}  // namespace

std::string TextWithLinkCondition(RDFormulaFieldDefinition& formula, const std::string& condition) {
  const std::string& text = formula.GetFormulaText();
  if (text.empty()) return condition;
  const FLNodePtr tree = formula.Compile() ? nullptr : ParseSelectionFormula(formula);
  if (formula.GetSyntax() == FLSyntax::Basic)
    return text + kLineEnd + (tree ? kNarrows : kSelects) + condition;
  if (!tree) return text + kLineEnd + condition;
  // "a or b" needs brackets before another condition can follow.
  const bool joins = JoinableText(*tree, text) == textOf(*tree, text);
  const std::string open = withoutEnd(text, *tree);
  return (joins ? open : parenthesized(open)) + "\r\nand\r\n" + condition;
}

std::optional<std::string> TextWithoutLinkCondition(RDFormulaFieldDefinition& formula,
                                                    const RDFieldDefinition& field,
                                                    const RDFieldDefinition& parameter) {
  const std::string &text = formula.GetFormulaText(), name = field.GetFormulaReference();
  if (formula.GetSyntax() == FLSyntax::Basic)
    return textWithoutStatement(text, name + "=" + parameter.GetFormulaReference());
  const FLNodePtr tree = ParseSelectionFormula(formula);
  std::vector<const FLParseNode*> terms = CollectAndTerms(tree.get());
  const size_t removed = std::erase_if(terms, [&](const FLParseNode* term) {
    return (term->is(FLNodeKind::Equal) || term->is(FLNodeKind::In)) && term->right->is(FLNodeKind::Field) &&
           &term->right->field() == &parameter && textOf(*term->left, text) == name;
  });
  return removed ? std::optional(JoinTermTexts(text, terms)) : std::nullopt;
}

bool IsNamedByFormula(const RDReportDefinition& report, const RDFieldDefinition& field) {
  const std::string reference = lowerText(field.GetFormulaReference());
  const auto names = [&](const RDFormulaFieldDefinition* formula) {
    return formula && lowerText(formula->GetFormulaText()).find(reference) != std::string::npos;
  };
  for (size_t i = 0; auto* formula = report.GetFieldManager().GetFieldAt<RDFormulaFieldDefinition>(i); ++i)
    if (names(formula)) return true;
  return names(report.GetRecordSelectionFormula()) || names(report.GetGroupSelectionFormula());
}

}  // namespace vr
