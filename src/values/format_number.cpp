/*
 * Turns integers, amounts and ready-made digit strings into display text, with the currency symbol
 * and sign kept beside the digits as separate decorations. An amount travels as a magnitude 100
 * times its value: it is rounded, cut if fewer decimals are shown, and split at its point, or
 * written with an exponent once it is too large. Its sign is set aside first and judged again on
 * the rounded result. Every path ends in the same decoration step, which may merge symbol and sign
 * into Text, so the digits must be there before it runs.
 */
#include "values/format_number.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "framework/base/decimal.h"
#include "framework/base/error.h"
#include "framework/base/number_text.h"
#include "framework/base/rounding.h"
#include "platform/base/enum_size.h"

namespace vr {
namespace {

constexpr int kMostDecimals = RDNumericFieldFormatInstance::kMostDecimals;
constexpr double kExponentsFrom = 1e17;
constexpr size_t kExponentDigits = 3, kGroupDigits = 3;

// To how many decimals a VRRoundingType rounds; 0 also for what is no rounding.
int decimalsOfRounding(int32_t rounding) {
  return rounding >= vrRoundToTenBillionth && rounding < vrRoundToUnit ? vrRoundToUnit - rounding : 0;
}

// Above vrRoundToUnit the count of decimals handed on is negative, which stands for tens and more.
// A number outside the enumeration leaves the value unrounded.
double rounded(double scaledMagnitude, int32_t rounding) {
  if (rounding < vrRoundToTenBillionth || rounding > vrRoundToMillion) return scaledMagnitude;
  return roundedHundredths(scaledMagnitude, vrRoundToUnit - rounding);
}

// Cuts a number that was rounded to more decimals. Half of the last of those keeps 0.123 from being cut as
// 0.12299...
double truncated(double scaledMagnitude, int decimals, int roundedTo) {
  // Such an amount is written with an exponent, so there are no decimals to cut.
  if (scaledMagnitude / kNumberScale >= kExponentsFrom) return scaledMagnitude;
  const double steps = kPowersOfTen[decimals], units = scaledMagnitude * steps / kNumberScale;
  const double margin = binaryMiss(units, 0.5 / kPowersOfTen[roundedTo - decimals], 0.5);
  return std::floor(units + margin) * kNumberScale / steps;
}

// The digits of a magnitude, on both sides of its point.
class Digits {
 public:
  Digits(uint64_t whole) { write(whole, 0); }
  explicit Digits(std::string_view written) { split(written); }
  Digits(double scaledMagnitude, int decimals) {
    // Nearly every amount has been rounded to a whole number of its last decimal, which is quick to write.
    constexpr double kExactBelow = 1e14, kNearEnough = 0.25;
    const double units = scaledMagnitude / kNumberScale * kPowersOfTen[decimals];
    const double nearest = std::floor(units + 0.5);
    // 1.50 arrives as 150 and gives 150 units at two decimals. A nonzero amount whose nearest unit
    // is 0 takes the longer way below; only an exact zero is written as 0 here.
    if (nearest < kExactBelow && std::fabs(units - nearest) < kNearEnough && (nearest || !units)) {
      write(uint64_t(nearest), size_t(decimals));
      return;
    }
    bool negative = false;
    const std::string text = QMString::FormatDouble(scaledMagnitude, negative, decimals, false);
    // The views need characters that live as long as this object, and the string ends with this
    // block.
    split({buffer_, text.copy(buffer_, sizeof buffer_)});
  }
  // A copy's views would still point into the buffer of the first object.
  Digits(const Digits&) = delete;

  std::string_view whole, fraction;

 private:
  void split(std::string_view all) {
    whole = all.substr(0, all.find('.'));
    // Without a point, whole takes everything and the minimum keeps substr from starting beyond
    // the end, which would throw.
    fraction = all.substr(std::min(whole.size() + 1, all.size()));
  }
  void write(uint64_t units, size_t decimals) {
    char *const end = std::end(buffer_), *const point = end - decimals, *first = end;
    // The loop runs on until one digit stands before the point: 5 units with two decimals become
    // "0" and "05", and 0 without decimals becomes "0".
    for (; units || first >= point; units /= 10) *--first = char('0' + units % 10);
    whole = {first, point};
    fraction = {point, end};
  }
  char buffer_[32];  // 18 digits, the point, 10 decimals
};

void appendGrouped(std::string& text, std::string_view digits, std::string_view separator) {
  if (separator.empty() || digits.size() <= kGroupDigits) {
    text += digits;
    return;
  }
  // The first group has one to three digits, never none, so no separator can lead: 7 digits give 1
  // and "1,234,567", 6 digits give 3 and "123,456".
  const size_t first = (digits.size() - 1) % kGroupDigits + 1;
  text += digits.substr(0, first);
  for (size_t at = first; at < digits.size(); at += kGroupDigits)
    text.append(separator).append(digits.substr(at, kGroupDigits));
}

// The text is cleared before the digits are read, so they must not be views into it. The zeros are
// decimals shown beyond those in the digits.
void writeFixed(std::string& text, const Digits& digits, int zeros, const FLDigitStyle& style) {
  text.clear();
  appendGrouped(text, digits.whole, style.thousandSymbol);
  if (digits.fraction.empty() && !zeros) return;
  text.append(style.decimalSymbol).append(digits.fraction);
  if (zeros) text.append(size_t(zeros), '0');
}

// "1.23e+017"
void writeWithExponent(std::string& text, double magnitude, int decimals, int zeros) {
  char buffer[32];
  char* end = std::to_chars(buffer, std::end(buffer), magnitude, std::chars_format::scientific, decimals).ptr;
  // The callers' limit of 1e17 ensures a plus sign here. A double's exponent then has two or three
  // digits, so the padding below cannot underflow: "17" becomes "017".
  const std::string_view all(buffer, end), exponent = all.substr(all.find('+') + 1);
  text.assign(all.substr(0, all.find('e'))).append(size_t(zeros), '0');
  text.append("e+").append(kExponentDigits - exponent.size(), '0').append(exponent);
}

bool hidesSymbol(const FLValueFormat& out, const RDNumericFieldFormatInstance& format) {
  return format.useOneSymbolPerPage && !out.ShowSymbol;
}

// Zero is negative in neither direction, not even as -0.0.
bool showsAsNegative(double value, const RDNumericFieldFormatInstance& format) {
  return format.displayReverseSign ? value > 0 : value < 0;
}

struct NumberSign {
  bool hasSign = false;  // The type of the value has negative numbers.
  bool negative = false;
};

// The symbol must come before the sign, which is placed around it, and merging must come last
// because it empties what the others fill.
ErrorCode decorate(FLValueFormat& out, const RDNumericFieldFormatInstance& format, NumberSign sign) {
  out.AddCurrencySymbol(format, hidesSymbol(out, format));
  if (sign.hasSign) out.AddSign(format, sign.negative);
  out.Merge();
  return 0;
}

int decimalsOf(const FLDigitStyle& style) {
  return std::min(style.decimals, kMostDecimals);
}

// The format's text for zero, with a blank for each decimal.
ErrorCode writeZeroValue(FLValueFormat& out, const RDNumericFieldFormatInstance& format, int decimals) {
  out.Text.assign(format.zeroValueString).append(size_t(decimals), ' ');
  return decorate(out, format, {.hasSign = true});
}

// One of the four decorations, in both of its variants.
struct Decoration {
  // The reserve takes each piece even if it is not shown: a positive number with parentheses has
  // "(" in reserve and nothing in shown.
  std::string &reserve, &shown;

  void append(std::string_view piece, bool show) const {
    reserve += piece;
    if (show) shown += piece;
  }
  void prepend(std::string_view piece, bool show) const {
    if (reserve.empty()) return append(piece, show);
    reserve.insert(0, piece);
    if (show) shown.insert(0, piece);
  }
};

Decoration leading(FLValueFormat& v, bool fixed) {
  return fixed ? Decoration{v.ReserveLeadingFixed, v.LeadingFixed} : Decoration{v.ReserveLeading, v.Leading};
}

Decoration trailing(FLValueFormat& v, bool fixed) {
  return fixed ? Decoration{v.ReserveTrailingFixed, v.TrailingFixed}
               : Decoration{v.ReserveTrailing, v.Trailing};
}

struct Sign {
  std::string_view before, after;
};
constexpr Sign kSigns[] = {{"", ""}, {"-", ""}, {"", "-"}, {"(", ")"}};  // by VRNegativeType
static_assert(std::size(kSigns) == enumSize<VRNegativeType>());

}  // namespace

ErrorCode FLFormatAmount(FLValueFormat& out, double scaled, const RDNumericFieldFormatInstance& format,
                         const FLDigitStyle& style) {
  out.AllowFieldClipping = format.allowFieldClipping;
  double magnitude = rounded(std::fabs(scaled), style.rounding);
  // This also catches a finite amount that overflowed while being rounded.
  if (!std::isfinite(magnitude)) return QMSetError(error::numberNotFormatted);
  const int decimals = decimalsOf(style), roundedTo = decimalsOfRounding(style.rounding);
  // Tested after rounding, so 0.004 rounded to hundredths counts as zero too.
  if (magnitude == 0 && style.replacesZero) return writeZeroValue(out, format, decimals);
  if (decimals < roundedTo) magnitude = truncated(magnitude, decimals, roundedTo);

  // Decimals beyond the rounding are filled with zeros instead of being computed: 1.5 rounded to
  // two decimals and shown with four is "1.50" plus "00".
  const int precision = roundedTo ? std::min(roundedTo, decimals) : decimals;
  if (magnitude / kNumberScale < kExponentsFrom) {
    Digits digits(magnitude, precision);
    // 0.50 becomes ".50", but an exact zero without decimals keeps its digit, or the text would be
    // empty.
    if (!format.useLeadingZero && digits.whole == "0" && (decimals || magnitude)) digits.whole = {};
    writeFixed(out.Text, digits, decimals - precision, style);
  } else {
    writeWithExponent(out.Text, magnitude / kNumberScale, precision, decimals - precision);
  }
  // The sign goes back onto the rounded magnitude, so -0.001 rounded to hundredths shows no minus.
  return decorate(out, format,
                  {.hasSign = true, .negative = showsAsNegative(std::copysign(magnitude, scaled), format)});
}

// The digits are neither rounded nor padded, and displayReverseSign is not consulted: negative
// must already be what is to be shown.
void FLFormatDigits(FLValueFormat& out, std::string_view magnitude, bool negative,
                    const RDNumericFieldFormatInstance& format) {
  writeFixed(out.Text, Digits(magnitude), 0, format);
  static_cast<void>(decorate(out, format, {.hasSign = true, .negative = negative}));
}

ErrorCode FLValueFormat::FormatNumber(int64_t value, bool isSigned,
                                      const RDNumericFieldFormatInstance& format) {
  const FLDigitStyle style(format);
  AllowFieldClipping = format.allowFieldClipping;
  if (value == 0 && style.replacesZero) return writeZeroValue(*this, format, decimalsOf(style));
  // Rounding expects hundredths, so the value is scaled up and back: 1234 to hundreds goes 123400,
  // 120000, 1200.
  const double magnitude = rounded(std::fabs(double(value)) * kNumberScale, style.rounding) / kNumberScale;
  // An integer has no fraction, so all its decimals are added as zeros: 5 with two is "5.00".
  writeFixed(Text, uint64_t(magnitude), decimalsOf(style), style);
  return decorate(
      *this, format,
      {.hasSign = isSigned, .negative = showsAsNegative(std::copysign(magnitude, double(value)), format)});
}

void FLValueFormat::AddCurrencySymbol(const RDNumericFieldFormatInstance& format, bool suppress) {
  const bool fixed = format.currencySymbolType == vrCSTFixedSymbol, leads = format.IsCurrencyLeading();
  if (!fixed && format.currencySymbolType != vrCSTFloatingSymbol) return;
  (leads ? leading(*this, fixed) : trailing(*this, fixed)).append(format.currencySymbol, !suppress);
  if (fixed) (leads ? LeadingFixedInside : TrailingFixedInside) = format.IsCurrencyInsideNegative();
}

// With an "inside" position the sign stands between the symbol and the digits: "$-5". With the others it
// stands beyond the symbol: "-$5".
void FLValueFormat::AddSign(const RDNumericFieldFormatInstance& format, bool negative) {
  // The enumeration may hold any number from a file, so it is checked before it indexes the table.
  if (size_t(format.negativeType) >= std::size(kSigns)) return;
  const auto [before, after] = kSigns[format.negativeType];
  const bool fixed = format.currencySymbolType == vrCSTFixedSymbol;
  if (!before.empty()) {
    // An inside sign goes to the floating part even if the symbol is fixed, so it stays with the
    // digits.
    if (format.currencyPositionType == vrLeadingCurrencyOutsideNegative)
      leading(*this, fixed).prepend(before, negative);
    else
      leading(*this, false).append(before, negative);
  }
  if (!after.empty()) {
    // The mirror image of the leading side: outside gives "5$-", inside "5-$".
    if (format.currencyPositionType == vrTrailingCurrencyOutsideNegative)
      trailing(*this, fixed).append(after, negative);
    else
      trailing(*this, false).prepend(after, negative);
  }
}

void FLValueFormat::Merge() {
  // Only the decoration on the side away from the aligned edge joins the text. If nothing is shown
  // there, its reserve stays; fixed parts are never merged.
  if (Alignment == vrLeftAlign && !Trailing.empty()) {
    Text += Trailing;
    Trailing.clear();
    ReserveTrailing.clear();
  } else if (Alignment == vrRightAlign && !Leading.empty()) {
    Text.insert(0, Leading);
    Leading.clear();
    ReserveLeading.clear();
  }
}

}  // namespace vr
