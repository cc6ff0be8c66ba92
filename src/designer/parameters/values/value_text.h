// Whether a text is a value of a parameter, by the default formats of the value types, and how users are told
// what is expected.
#pragma once
#include <string>

#include "values/value_bytes.h"

namespace vr {

class CWnd;

bool IsValidParameterValueText(FieldType, std::string_view);
// Reads what ParameterValueText writes. A currency amount is a number there; one with its symbol is read too,
// by the currency format.
ValueBytes ReadParameterValueText(FieldType, std::string_view, bool& isValue);
// Writes the text as values are shown for entry, with all their decimals; a currency amount as a number.
// False leaves it unchanged: it is no value of the type.
bool NormalizeParameterValueText(FieldType, std::string& text);

// Which form the type expects: "Please enter a number." Empty for a type that parameters don't have.
std::string ExpectedValueText(FieldType);
void ShowParameterValueTypeError(CWnd* owner, std::string_view caption, FieldType);

constexpr char kMaskPlaceholder = '_';  // stands in an edit mask's empty positions
void TrimMaskPlaceholders(std::string&);

// For lists with columns: a text that is too wide for its column ends with "...". The width is in dialog
// units.
std::string FitToColumn(std::string_view, int width);

}  // namespace vr
