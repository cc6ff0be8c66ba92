#include "report/definition/link_condition.h"

#include <algorithm>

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

// "{Orders.Id} > 1;" goes on with another condition only without the signs behind it. Comments keep theirs.
std::string withoutEnd(std::string text, const FLParseNode& tree) {
  for (size_t at = tree.end; at < text.size();)
    if (text[at] == ';')
      text.erase(at, 1);
    else
      at = text.compare(at, 2, "//") ? at + 1 : std::min(text.find_first_of("\r\n", at), text.size());
  return text;
}

// In Basic a last line that ends with an underscore goes on in the next one, which must be empty then.
std::string withEndedLine(const std::string& text) {
  const size_t last = text.find_last_not_of(" \t");
  return last != std::string::npos && text[last] == '_' ? text + kLineEnd : text;
}

}  // namespace

std::string TextWithLinkCondition(RDFormulaFieldDefinition& formula, const std::string& condition) {
  const std::string& text = formula.GetFormulaText();
  if (text.empty()) return condition;
  const FLNodePtr tree = formula.Compile() ? nullptr : ParseSelectionFormula(formula);
  if (formula.GetSyntax() == FLSyntax::Basic)
    return withEndedLine(text) + kLineEnd + (tree ? kNarrows : kSelects) + condition;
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
