// Values from what people type, read by the default formats of their types.
#pragma once
#include <optional>
#include <string>

#include "values/value_bytes.h"

namespace vr {

// Each takes the white space next to what it removes too, and answers whether there was anything.
// Looks at either end, for the symbol or else for "$".
bool FLStripCurrencySymbol(std::string_view& text, std::string_view symbol);
bool FLStripSign(std::string_view& text);  // "-1", "1-", "(1)"

// As formulas read a text: "($1,234.50)" by the default currency format. The amount is not scaled. The symbol
// of the report's own currency, if it has one, may stand there too.
std::optional<double> FLParseAmount(std::string_view, std::string_view symbolOfReport = {});

namespace FLValue {

// Leaves only a sign, digits and a point: "-1234.50". `firstBad` counts characters, and is -1 if none is bad.
// Also called CheckNumberText.
std::string CleanNumberText(std::string_view, bool allowSign, bool currency, int32_t* firstBad = nullptr);

// With commas: "2001, 3, 15" and "14, 5, 30". The type says whose default format counts; it may be DateTime.
// Answers kNoDate on failure.
int32_t ParseDateText(std::string_view, bool commas, FieldType = FieldType::Date);
// Answers kNoTime on failure.
int32_t ParseTimeText(std::string_view, bool commas, FieldType = FieldType::Time);

// What is not understood clears `ok`, and gives as much of a value as there is; -1 for a date, a time and a
// boolean. The null value is the answer for a type that has no text.
// Also reads "CDate (2001, 03, 15)".
ValueBytes ParseDateTimeText(FieldType, std::string_view, bool* ok = nullptr);
// A string is cut to the length, which is a field's: its characters, and one for the end. A length of 0 sets
// no limit.
ValueBytes ParseText(FieldType, uint32_t length, std::string_view, bool* ok = nullptr);
inline ValueBytes FromText(FieldType type, std::string_view text, bool* ok = nullptr) {
  return ParseText(type, 0, text, ok);
}

}  // namespace FLValue
}  // namespace vr
