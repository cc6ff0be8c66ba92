/*
 * Exchanges real numbers with dialog fields, checks their ranges and converts between twips and
 * units. On filling, a value is rounded to the decimals of its RealKind and shown; on saving, the
 * text is read back and parsed. A bad number or one out of range ends in refuseNumber, which shows
 * a message and fails the exchange. The DDX and DDV functions differ in the kind they pass on.
 */
#include "framework/dialogs/number_fields.h"

#include <cfloat>
#include <cmath>

#include "framework/app/message.h"
#include "framework/app/system.h"
#include "framework/base/number_text.h"
#include "platform/base/ascii.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/system/locale.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

struct RealKind {
  int decimals;
  double scale;  // 10 to the power of the decimals
  double largest;
};
constexpr RealKind kFloatField{3, 1e3, FLT_MAX}, kDoubleField{7, 1e7, DBL_MAX};

// It does not return, so callers may go on as if their check had passed.
[[noreturn]] void refuseNumber(CDataExchange& x, std::string_view message) {
  applicationMessageBox(message, MB_ICONEXCLAMATION, &x.dialog);
  x.Fail();
}

// A number that is too large to be scaled has no decimals.
template <class Round>
double toDecimals(double value, const RealKind& kind, Round round) {
  double scaled = value * kind.scale;
  return std::isfinite(scaled) ? round(scaled) / kind.scale : value;
}
double toNearest(double value, const RealKind& kind) {
  // Halves go up, also below zero: 2.5 becomes 3 and -2.5 becomes -2.
  return toDecimals(value, kind, [](double scaled) { return std::floor(scaled + 0.5); });
}

// With all the digits of a number that was rounded to the kind's decimals, and no zeros behind them.
std::string writtenInFull(double rounded) {
  return QMFormatNumber(rounded, DBL_DIG, false);
}

std::string shownText(double value, const RealKind& kind, bool fixed) {
  double rounded = toNearest(value, kind);
  // In a float field 999.4 rounds to 999, which is below 1000, and is formatted with 3. For 1234.5
  // that would not do, so it is written in full unless `fixed` is set.
  bool digitsSuffice = std::round(std::abs(rounded)) < kind.scale;
  return fixed || digitsSuffice ? QMFormatNumber(rounded, kind.decimals, fixed) : writtenInFull(rounded);
}

double exchangeReal(CDataExchange& x, uint16_t id, double value, const RealKind& kind, bool fixed) {
  // Kept for comparison when saving: 0.12345 appears in a float field as 0.123, and if that text
  // is untouched the value stays 0.12345. An infinite value or NaN is not kept this way; its text
  // must parse as a number.
  const std::string shown = shownText(value, kind, fixed);
  std::string text = shown;
  DDX_Text(x, id, text);
  // The value may have more digits than the user has seen.
  if (!x.save || (text == shown && std::isfinite(value))) return value;
  auto typed = QMParseNumberLocale(text);
  // The negated comparison also refuses NaN, for which each comparison is false.
  if (!typed || !(std::abs(*typed) <= kind.largest)) refuseNumber(x, resourceText(textId::numberMissing));
  return *typed;
}

void checkRealRange(CDataExchange& x, double value, double minimum, double maximum, const RealKind& kind) {
  // NaN lies in no range, so it is refused when saving.
  if (!x.save || (value >= minimum && value <= maximum)) return;
  // Scaling alone would make 0.2899999 of 0.29.
  double least = toNearest(minimum, kind), most = toNearest(maximum, kind);
  // The limits in the message must themselves be allowed. A minimum of 0.0004 in a float field
  // rounds to 0, which is too small, so 0.001 is named; a maximum of 0.9996 gives 0.999 instead of
  // 1.
  if (least < minimum) least = toDecimals(minimum, kind, [](double scaled) { return std::ceil(scaled); });
  if (most > maximum) most = toDecimals(maximum, kind, [](double scaled) { return std::floor(scaled); });
  auto message = QMFormatMessage(textId::numberOutOfRange, writtenInFull(least), writtenInFull(most));
  refuseNumber(x, message.value_or(""));
}

}  // namespace

void DDXFloat(CDataExchange& x, uint16_t id, float& value, bool fixed) {
  value = float(exchangeReal(x, id, value, kFloatField, fixed));
}
void DDXDouble(CDataExchange& x, uint16_t id, double& value, bool fixed) {
  value = exchangeReal(x, id, value, kDoubleField, fixed);
}
void DDVMinMaxFloat(CDataExchange& x, float value, float minimum, float maximum) {
  checkRealRange(x, value, minimum, maximum, kFloatField);
}
void DDVMinMaxDouble(CDataExchange& x, double value, double minimum, double maximum) {
  checkRealRange(x, value, minimum, maximum, kDoubleField);
}

bool IsNumericText(std::string_view text) {
  const std::string setting = QMGetLocaleInfo(LOCALE_SDECIMAL).value_or("");
  size_t at = 0;
  // Only the first character of the setting counts. The loop below sets `at` back to 0 for the
  // text.
  const char32_t separator = setting.empty() ? U'.' : nextCharacter(setting, at);
  bool separated = false;
  for (at = 0; at < text.size();) {
    char32_t c = nextCharacter(text, at);
    if (isAsciiDigit(c)) continue;
    // One separator may stand anywhere, so "1.5", "." and an empty text pass where the separator
    // is a point. A sign or a second separator does not.
    if (c != separator || separated) return false;
    separated = true;
  }
  return true;
}

bool CheckNumericField(CWnd& dialog, uint16_t id, std::string_view fallback) {
  CWnd* field = dialog.GetDlgItem(id);
  // A missing field counts as correct.
  if (!field || IsNumericText(field->GetWindowText())) return true;
  MessageBeep();
  field->SetWindowText(fallback);
  return false;
}

static double twipsPerUnit(int unit) {
  return unit == kUnitInches ? kTwipsPerInch : kTwipsPerCentimetre;
}

double TwipsToUnits(int32_t twips, int unit) {
  return twips * (1 / twipsPerUnit(unit));
}

int32_t UnitsToTwips(double value, int unit) {
  const double twips = std::round(value * twipsPerUnit(unit));
  // NaN would pass through the clamp, and converting it to an integer is undefined, so it becomes
  // 0. Values too large for 32 bits end at the nearest limit.
  return std::isnan(twips) ? 0 : int32_t(std::clamp<double>(twips, INT32_MIN, INT32_MAX));
}

}  // namespace vr
