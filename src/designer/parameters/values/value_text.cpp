/*
 * Decides whether a typed text is a value of a parameter type, brings it into the form used for
 * entry, and words what users are told instead. Numbers and currency are checked character by
 * character in isAmountText, whereas dates, times and Booleans are valid if FLValue::FromText can
 * read them. Turning a text into a value goes through ReadParameterValueText, which
 * NormalizeParameterValueText uses before it writes the value back as text.
 */
#include "designer/parameters/values/value_text.h"

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "platform/base/ascii.h"
#include "platform/base/text.h"
#include "platform/draw/scripts.h"
#include "platform/window/message_box.h"
#include "report/fields/pick_list_order.h"
#include "text_ids.h"
#include "values/default_format.h"
#include "values/literal.h"
#include "values/typed_text.h"

namespace vr {
namespace {

// Signs and separators of an amount. In a currency amount they may stand nearly anywhere.
bool isAmountText(std::string_view text, bool currency) {
  const RDNumericFieldFormatInstance& format = defaultAmountFormat(currency);
  const char32_t decimal = QMString::CharAt(format.decimalSymbol, 0);
  const char32_t thousands = QMString::CharAt(format.thousandSymbol, 0);
  // Its characters pass one by one and in any place, so with "CHF" both "CHF 5" and "5 CHF" are
  // currency amounts.
  const std::string_view symbol = currency ? std::string_view(format.currencySymbol) : "";  // "$" or "CHF"

  bool hasDigit = false, hasDecimal = false, isClosed = false;
  char32_t sign = 0;
  for (size_t next = 0; next < text.size();) {
    // nextCharacter moves next on, so mayBegin is asked before it and mayEnd after it. A plain
    // number may have its minus at either end: "-5" and "5-" pass, "5-3" does not.
    const bool mayBegin = currency || next == 0;
    const char32_t c = nextCharacter(text, next);
    const bool mayEnd = currency || next == text.size();
    if (isAsciiDigit(c)) {
      hasDigit = true;
    } else if (c == decimal) {
      if (std::exchange(hasDecimal, true)) return false;
    } else if (c == '+') {
      if (!mayBegin) return false;
    } else if (c == '-' || c == '(') {
      const bool isPlaced = mayBegin || (c == '-' && mayEnd);
      // A second minus or opening bracket fails, as in "-5-" or "(-5)", because sign still holds
      // the earlier one.
      if (std::exchange(sign, c) || !isPlaced) return false;
    } else if (c == ')') {
      if (sign != '(' || !mayEnd) return false;
      isClosed = true;
    } else if (c != ' ' && c != thousands && QMString::FindChar(symbol, c) == kNotFound) {
      return false;
    }
  }
  // "(5" fails here for its open bracket, and "-" for having no digit.
  return hasDigit && (sign != '(' || isClosed);
}

}  // namespace

bool IsValidParameterValueText(FieldType type, std::string_view text) {
  if (IsNumericType(type))
    return isAmountText(text, false) || (type == FieldType::Currency && isAmountText(text, true));
  if (type == FieldType::String) return true;
  bool isValue = false;
  FLValue::FromText(type, text, &isValue);
  return isValue;
}

ValueBytes ReadParameterValueText(FieldType type, std::string_view text, bool& isValue) {
  if (type == FieldType::Currency) {
    // Number comes first because currency amounts are written that way. Its bytes are returned
    // unchanged as the currency value; the currency format is tried when this reading fails.
    ValueBytes value = FLValue::FromText(FieldType::Number, text, &isValue);
    if (isValue) return value;
  }
  return FLValue::FromText(type, text, &isValue);
}

bool NormalizeParameterValueText(FieldType type, std::string& text) {
  if (type == FieldType::String) return true;
  bool isValue = false;
  const ValueBytes value = ReadParameterValueText(type, text, isValue);
  if (isValue) text = ParameterValueText(type, value);
  return isValue;
}

std::string ExpectedValueText(FieldType type) {
  constexpr FLPictureStyle kForPeople{.localized = true};
  switch (type) {
    case FieldType::Number: return resourceText(textId::numberExpected);
    case FieldType::Currency: return resourceText(textId::currencyExpected);
    case FieldType::Boolean: {
      std::string trueWord, falseWord;
      FLValue::BoolToText(trueWord, falseWord);
      return QMFormatMessage(textId::booleanExpected, trueWord, falseWord).value_or("");
    }
    case FieldType::Date:
      return QMFormatMessage(textId::dateExpected, FLValue::DateToText(kForPeople)).value_or("");
    case FieldType::Time:
      return QMFormatMessage(textId::timeExpected, FLValue::TimeToText(kForPeople, false)).value_or("");
    case FieldType::DateTime:
      return QMFormatMessage(textId::dateTimeExpected, FLValue::DateToText(kForPeople),
                             FLValue::TimeToText(kForPeople, true))
          .value_or("");
    default: return {};
  }
}

void ShowParameterValueTypeError(CWnd* owner, std::string_view caption, FieldType type) {
  QMMessageBox(owner, ExpectedValueText(type), caption, MB_ICONEXCLAMATION);
}

void TrimMaskPlaceholders(std::string& text) {
  // "_1_2_" becomes "1_2": placeholders between characters stay. Where there is nothing else,
  // find_last_not_of gives npos, and npos + 1 is 0, so the whole text goes.
  text.erase(text.find_last_not_of(kMaskPlaceholder) + 1);
  text.erase(0, text.find_first_not_of(kMaskPlaceholder));
}

std::string FitToColumn(std::string_view text, int width) {
  constexpr int kUnitsOfCharacter = 4;  // An average character is so many dialog units wide.
  constexpr std::string_view kMore = "...";
  const size_t most = size_t(width / kUnitsOfCharacter);
  if (characterCount(text) <= most) return std::string(text);
  // A width of 40 allows 10 characters. A text of 11 is cut to at most 6, since 6 + 3 is less than
  // 10, and "..." follows.
  const size_t length = fittingBeginning(
      text, [&](std::string_view part) { return characterCount(part) + kMore.size() < most; });
  return std::string(text.substr(0, length)).append(kMore);
}

}  // namespace vr
