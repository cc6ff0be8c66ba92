// Spells amounts for the formula function ToWords, in English and as on a cheque: 1234.5 with two decimals is
// "one thousand two hundred thirty-four and 50 / 100".
#include <unicode/unum.h>

#include <charconv>
#include <cmath>
#include <cstring>

#include "formula/ufl/vrufl.h"
#include "framework/base/decimal.h"
#include "framework/base/number_text.h"
#include "framework/base/rounding.h"
#include "platform/base/text.h"
#include "plugins/export/common/thread_safe.h"  // defines entries of the library

namespace vr {
namespace {

constexpr int32_t kMostDecimals = 10;
constexpr int64_t kWordsBelow = 1'000'000'000'000'000'000;  // ICU has no English words for more.

// Empty for a number without words.
std::string spelled(int64_t number) {
  UErrorCode status = U_ZERO_ERROR;
  // A formatter takes long to make, and serves one thread at a time.
  thread_local const icu::LocalUNumberFormatPointer words(
      unum_open(UNUM_SPELLOUT, nullptr, 0, "en", nullptr, &status));
  if (number >= kWordsBelow || words.isNull()) return {};
  char16_t text[256];
  const int32_t length = unum_formatInt64(words.getAlias(), number, text, std::size(text), nullptr, &status);
  return U_FAILURE(status) ? std::string() : fromUtf16({text, size_t(length)});
}

std::string inWords(double amount, int32_t decimals) {
  if (!std::isfinite(amount) || decimals < 0 || decimals > kMostDecimals) return {};
  const double magnitude = roundedHundredths(toHundredths(std::fabs(amount)), decimals);
  bool negative = false;
  const std::string digits = QMString::FormatDouble(magnitude, negative, decimals, /*inUnits=*/false);

  int64_t whole = 0;
  if (std::from_chars(digits.data(), digits.data() + digits.size(), whole).ec != std::errc()) return {};
  std::string words = spelled(whole);
  if (words.empty()) return {};
  if (amount < 0 && magnitude > 0) words.insert(0, "minus ");
  if (decimals)
    words += " and " + digits.substr(digits.find('.') + 1) + " / 1" + std::string(size_t(decimals), '0');
  return words;
}

}  // namespace
}  // namespace vr

char* TranslateNumberToWords(double amount, int32_t decimals) {
  const std::string words = vr::inWords(amount, decimals);
  return words.empty() ? nullptr : strdup(words.c_str());
}
