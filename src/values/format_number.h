// Numbers and currency amounts as digits, with their signs and symbols around them.
#pragma once
#include "values/format.h"
#include "values/format_values.h"

namespace vr {

// The part of a number's format that a formula may replace, without copying the format.
struct FLDigitStyle {
  FLDigitStyle(const RDNumericFieldFormatInstance& format)
      : decimals(format.decimalPlaces),
        rounding(format.roundingType),
        thousandSymbol(format.thousandsSeparators ? std::string_view(format.thousandSymbol) : ""),
        decimalSymbol(format.decimalSymbol),
        replacesZero(format.zeroValueString != kDefaultFormatName) {}
  void RoundToDecimals(int count) {
    decimals = count;
    rounding = vrRoundToUnit - count;
  }

  int decimals;
  int32_t rounding;  // a VRRoundingType; any other number: none
  std::string_view thousandSymbol, decimalSymbol;
  bool replacesZero;  // Zero is shown as the format's text for it.
};

// The value is 100 times the amount. What is not finite answers error::numberNotFormatted.
ErrorCode FLFormatAmount(FLValueFormat&, double scaled, const RDNumericFieldFormatInstance&,
                         const FLDigitStyle&);
inline ErrorCode FLFormatAmount(FLValueFormat& out, double scaled,
                                const RDNumericFieldFormatInstance& format) {
  return FLFormatAmount(out, scaled, format, format);
}

// Writes all digits of a magnitude like "1234567.8901", with the format's separators, sign and symbol.
void FLFormatDigits(FLValueFormat&, std::string_view magnitude, bool negative,
                    const RDNumericFieldFormatInstance&);

}  // namespace vr
