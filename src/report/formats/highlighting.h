// The conditions of the highlighting expert, and the formula texts that fonts and borders make of them:
//
//   if CurrentFieldValue < 0 then 255 else
//   DefaultAttribute;
#pragma once
#include <functional>
#include <span>
#include <string>

#include "framework/base/error.h"
#include "platform/base/types.h"
#include "report/fields/formula_names.h"

namespace vr {

class RDFieldDefinition;
class RDFieldManager;
class RDFormulaFieldDefinition;

inline constexpr Color kNoColour{0xFFFFFFFF};
inline constexpr uint32_t kKeepsDefaultColour = 1u << 25,
                          kHasNoColour = 1u << 26;  // Both are flags in a condition's colours.

// Stored background colours may carry anything in their top byte.
constexpr Color cleanBackColour(Color c) {
  return c == kNoColour ? c : Color(uint32_t(c) & 0xFFFFFF);
}

enum class HighlightComparison : int32_t {
  Equal,
  NotEqual,
  Less,
  LessOrEqual,
  Greater,
  GreaterOrEqual,
  Between,
  NotBetween
};

struct HighlightRule {
  HighlightComparison comparison = HighlightComparison::Equal;
  std::string value1, value2;  // as formula text
  int32_t border = 0;          // 0 leaves the border as it is. For 1 to 8 see highlight_lines.h.
  Color fontColour{kKeepsDefaultColour}, backColour{kKeepsDefaultColour};
  bool operator==(const HighlightRule&) const = default;
};

// "CurrentFieldValue < 0". Only the ranges use `second`.
std::string ConditionFormulaText(HighlightComparison, std::string_view first, std::string_view second);
// A number, "NoColor", or "DefaultAttribute": then `isDefault` is true, and the object keeps its own colour.
std::string ColourFormulaText(Color, bool& isDefault);
// Writes a clause for each rule whose result is not empty. Without such a rule the text is empty.
std::string highlightFormulaText(std::span<const HighlightRule>,
                                 const std::function<std::string(const HighlightRule&)>& resultOf);
std::string highlightColourText(Color);  // empty for the object's own colour
// Makes a conditional formula in which CurrentFieldValue is the shown field. Its first use compiles it.
ErrorCode CreateAttributeFormula(RDFieldManager&, std::string text, int32_t formatAttribute, FormulaName,
                                 RDFieldDefinition* shown, RDFormulaFieldDefinition*&);

}  // namespace vr
