/*
 * Builds the source text of conditional formulas from highlighting rules, and makes formula fields
 * out of such text. Each rule contributes one if-clause, whose condition is written here and whose
 * result comes from the caller's function. Colours become text on a separate path, in which an
 * empty string means that a rule has nothing to say, so its clause is dropped.
 */
#include "report/formats/highlighting.h"

#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {

std::string ConditionFormulaText(HighlightComparison comparison, std::string_view first,
                                 std::string_view second) {
  static constexpr const char* kOperators[] = {" = ", " <> ", " < ", " <= ", " > ", " >= "};
  // The operators are indexed by comparison, so their order must be that of the enum: Less is 2
  // and gives " < ".
  static_assert(std::size(kOperators) == size_t(HighlightComparison::Between));
  std::string text = "CurrentFieldValue";
  if (size_t(comparison) < std::size(kOperators))
    return text.append(kOperators[size_t(comparison)]).append(first);
  // A number outside the enum, such as 9, leaves the bare field name as the text.
  if (comparison != HighlightComparison::Between && comparison != HighlightComparison::NotBetween)
    return text;
  text.append(" in ").append(first).append(" to ").append(second);
  return comparison == HighlightComparison::Between ? text : "not(" + text + ")";
}

std::string ColourFormulaText(Color colour, bool& isDefault) {
  // Tested before the no-colour flag, so it wins where both are set.
  isDefault = uint32_t(colour) & kKeepsDefaultColour;
  if (isDefault) return "DefaultAttribute";
  return uint32_t(colour) & kHasNoColour ? "NoColor" : std::to_string(uint32_t(colour));
}

std::string highlightFormulaText(std::span<const HighlightRule> rules,
                                 const std::function<std::string(const HighlightRule&)>& resultOf) {
  std::string text;
  for (const HighlightRule& rule : rules)
    if (std::string result = resultOf(rule); !result.empty())
      text += "if " + ConditionFormulaText(rule.comparison, rule.value1, rule.value2) + " then " + result +
              " else\n";
  // Every clause ends in "else", so this closing value completes the chain, in which the first
  // condition that holds decides.
  return text.empty() ? text : text + "DefaultAttribute;";
}

std::string highlightColourText(Color colour) {
  bool isDefault;
  std::string text = ColourFormulaText(colour, isDefault);
  return isDefault ? std::string() : text;
}

ErrorCode CreateAttributeFormula(RDFieldManager& fields, std::string text, int32_t formatAttribute,
                                 FormulaName name, RDFieldDefinition* shown,
                                 RDFormulaFieldDefinition*& formula) {
  const FormulaRole role{FLFormulaKind::Format, formatAttribute, name, shown};
  if (auto e = fields.AddFormulaField(std::string(kUnnamedFormula), role, formula)) return e;
  formula->SetFormulaTextAndSyntax(std::move(text), FLSyntax::Vantrel);
  return 0;
}

}  // namespace vr
