// Values as they are written in formulas and shown in dialogs, always by the default formats of their types.
#pragma once
#include <string>

#include "values/value_bytes.h"

namespace vr {

enum class FLLiteralStyle {
  Entry,          // for people, in a form that can be typed in again: long year, no names, all decimals
  Display,        // for people, as the default format is
  Generated,      // Date (2001, 03, 15), $12.50
  VantrelEditor,  // CDate (2001, 03, 15), $12.50
  BasicEditor,    // CDate (2001, 03, 15), CCur (12.50)
};

struct FLPictureStyle {
  bool quoted = false;     // Separators stand in quotes.
  bool localized = false;  // The letters are those of the user's language.
};

namespace FLValue {

// A string is written as it is, up to 254 characters: whoever builds a formula from it adds the quotes, and
// doubles those inside. Empty for a null value, and for a type that has no text.
std::string WriteFormulaLiteral(FieldType, const void* data, FLLiteralStyle);
inline std::string ToFormulaText(FieldType type, const void* data, bool display) {
  return WriteFormulaLiteral(type, data, display ? FLLiteralStyle::Entry : FLLiteralStyle::Generated);
}
void BoolToText(std::string& trueText, std::string& falseText);  // the two words of the default format

// How a date or a time is to be typed. Quoted: "M'/'d'/'yyyy", for pickers; else "M/D/YYYY", for people.
std::string DateToText(FLPictureStyle);                   // Also called DatePatternText.
std::string TimeToText(FLPictureStyle, bool ofDateTime);  // Also called TimePatternText.

}  // namespace FLValue
}  // namespace vr
