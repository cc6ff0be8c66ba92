// The ready-made styles of numbers and currencies, whose texts are read as style_text.h says.
#include "designer/format/values/format_styles.h"
#include "designer/format/values/style_text.h"
#include "framework/app/message.h"
#include "text_ids.h"

namespace vr {
namespace number_styles {

// What the text of one style is read into. Where isSystemDefault is set, NumberStyleList ignores
// the format, whatever other keys the text has.
struct Style {
  bool isSystemDefault = false;
  RDNumericFieldFormatInstance format;
};
using V = RDNumericFieldFormatInstance;

// Digit 0 gives 0 and 1 gives 1. A digit from 2 on lies behind the string's end, so the member
// keeps its value.
constexpr std::string_view kOffOn = "01";

constexpr StyleKey<Style> kKeys[] = {
    {"DF", kOffOn,
     [](Style& style, int32_t on) {
       style.isSystemDefault = on;
     }},
    digitKey<&Style::format, &V::suppressIfZero>("SU", kOffOn),
    {"DE",
     {},
     [](Style& style, int32_t places) {
       // Without a digit string the reader takes two digits, so places lies between 0 and 99.
       style.format.SetDecimalPlaces(uint16_t(places));
     }},
    {"RO",
     {},
     [](Style& style, int32_t places) {
       // Finer roundings have smaller values: RO02 gives vrRoundToUnit - 2. The bound catches
       // large numbers such as RO99, which would otherwise fall below the finest rounding.
       style.format.SetRoundingType(std::max<int32_t>(vrRoundToUnit - places, vrRoundToTenBillionth));
     }},
    digitKey<&Style::format, &V::negativeType>("NE", "0123"),
    digitKey<&Style::format, &V::displayReverseSign>("RE", kOffOn),
    digitKey<&Style::format, &V::allowFieldClipping>("FC", kOffOn),
    textKey<&Style::format, &V::decimalSymbol>("DS"),
    digitKey<&Style::format, &V::thousandsSeparators>("TT", kOffOn),
    textKey<&Style::format, &V::thousandSymbol>("TS"),
    digitKey<&Style::format, &V::useLeadingZero>("LZ", kOffOn),
    textKey<&Style::format, &V::zeroValueString>("SZ"),
    digitKey<&Style::format, &V::currencySymbolType>("EC", "012"),
    digitKey<&Style::format, &V::useOneSymbolPerPage>("OS", kOffOn),
    digitKey<&Style::format, &V::currencyPositionType>("CP", "0123"),
    textKey<&Style::format, &V::currencySymbol>("CS"),
};

}  // namespace number_styles

std::vector<ValueStyle> NumberStyleList(FieldType type) {
  // Negative and above a thousand, so that the list shows both the sign and the separator of a
  // style.
  constexpr int64_t kSample = -1123;
  const bool isCurrency = type == FieldType::Currency;
  std::vector<ValueStyle> list;
  for (const std::string& text : styleTexts(textId::numberStyleCount, textId::numberStyles)) {
    number_styles::Style style;
    readStyle(text, number_styles::kKeys, style);
    if (style.isSystemDefault) {
      list.push_back({resourceText(isCurrency ? textId::defaultCurrencyFormat : textId::defaultNumberFormat),
                      SystemFormat(type)});
      continue;
    }
    // A plain number shows no symbol, even if the text has the key EC. This stands before
    // SampleNumber, so that the row's text agrees with the format.
    if (!isCurrency) style.format.currencySymbolType = vrCSTNoSymbol;
    ValueStyle& one = list.emplace_back();
    one.text = SampleNumber(kSample, style.format);
    one.format.common.edit().useSystemDefaults = false;
    // Moves the format away, so the sample text has to be made first.
    amountOf(one.format, type).SetValues(std::move(style.format));
  }
  return list;
}

}  // namespace vr
