// The operators that take more than a line.
#include <algorithm>
#include <cmath>

#include "formula/builtins/convert.h"
#include "formula/run/frame.h"
#include "formula/values/amount.h"
#include "framework/base/text.h"

namespace vr {
namespace {

// The most days that can be added to a date, or taken from it: more than the years 1 to 9999 have. Fewer days
// can still lead out of these years, which is another error.
constexpr int32_t kMostDays = 3659634;

int32_t withinDay(int64_t seconds) {
  return int32_t((seconds % kSecondsPerDay + kSecondsPerDay) % kSecondsPerDay);
}

FLRunValue number(double amount) {
  return FLRunValue::Exact(FLValueScale(amount));
}

double roundedAmount(const FLRunValue& value) {
  return FLAmountOf(FLRoundScaled(value.scaled(), 0));
}

std::optional<bool> compared(const FLRunValue& value, FLComparison comparison, const FLRunValue& with,
                             bool caseSensitive) {
  if (comparison == FLComparison::Equal && with.isNumeric())
    return amountInFormulas(value.scaled()) == amountInFormulas(with.scaled());
  if (with.is(FLRunKind::Range)) return FLCompareWithRange(value, comparison, with, caseSensitive);
  return FLCompareValues(value, comparison, with, caseSensitive);
}

}  // namespace

// ---- Numbers. For whole ones both operands are rounded first. They are divided as they are, not in
// hundredths, which are not exact for 15 digits.

bool FLFrame::SetTopNumber(double scaled, FLRunKind kind) {
  return std::isfinite(scaled) ? replace(2, FLRunValue::Exact(FLComputedAmount(scaled), kind))
                               : Fail(error::numericOverflow);
}

bool FLFrame::divideWholeNumbers(FLRunKind kind) {
  const double dividend = roundedAmount(top(1)), divisor = roundedAmount(top());
  if (divisor == 0) return Fail(error::divisionByZero);
  return SetTopNumber(FLValueScale(std::trunc(dividend / divisor)) + 0.0, kind);  // never -0
}

bool FLFrame::modulo(FLRunKind kind) {
  const double dividend = roundedAmount(top(1)), divisor = roundedAmount(top());
  if (divisor == 0) return Fail(error::divisionByZero);
  return SetTopNumber(FLValueScale(std::fmod(dividend, divisor)) + 0.0, kind);  // never -0
}

// ---- Dates and times. What is null stays null, and its difference from anything is 0.

bool FLFrame::addDays(int sign) {
  const auto days = FLGetInteger(pop());
  if (!days || *days < -kMostDays || *days > kMostDays) return Fail(error::dayCountOutOfRange);
  if (top().day() == kNoDate) return true;
  const int64_t day = int64_t(top().day()) + sign * *days;
  return FLIsDateInRange(day) ? replace(1, FLRunValue::Date(int32_t(day))) : Fail(error::yearOutOfRange);
}

bool FLFrame::addSeconds(int sign) {
  const auto seconds = FLGetInteger(pop());
  if (!seconds) return Fail(error::numericOverflow);
  if (top().seconds() == kNoTime) return true;
  return replace(1, FLRunValue::Time(withinDay(top().seconds() + sign * int64_t(*seconds))));
}

bool FLFrame::addDaysToDateTime(int sign) {
  const double days = sign * pop().amount();
  if (!std::isfinite(days)) return Fail(error::numericOverflow);
  int32_t wholeDays = 0, seconds = 0;
  QMSplitDays(days, wholeDays, seconds);

  DateTime when = top().when();
  int64_t day = int64_t(when.day) + wholeDays;
  if (when.seconds != kNoTime) {
    const int64_t time = int64_t(when.seconds) + seconds;
    when.seconds = withinDay(time);
    day += (time - when.seconds) / kSecondsPerDay;
  }
  if (when.day != kNoDate) {
    if (!FLIsDateInRange(day)) return Fail(error::yearOutOfRange);
    when.day = int32_t(day);
  }
  return replace(1, FLRunValue::DateTime(when));
}

bool FLFrame::subtractDates() {
  const int32_t later = top(1).day(), earlier = top().day();
  return replace(2, number(later == kNoDate || earlier == kNoDate ? 0 : double(later) - earlier));
}

bool FLFrame::subtractTimes() {
  const int32_t later = top(1).seconds(), earlier = top().seconds();
  return replace(2, number(later == kNoTime || earlier == kNoTime ? 0 : withinDay(int64_t(later) - earlier)));
}

// The whole seconds are divided once: so a difference of one hour, times 24, is exactly 1.
bool FLFrame::subtractDateTimes() {
  DateTime a = top(1).when(), b = top().when();
  // The name of a group of days has no time. A date, which is a midnight here, still tells how old it is.
  if (a.seconds <= 0 && b.seconds <= 0) a.seconds = b.seconds = 0;
  const bool alike =
      (a.day == kNoDate) == (b.day == kNoDate) && (a.seconds == kNoTime) == (b.seconds == kNoTime);
  const double seconds = (double(a.day) - b.day) * kSecondsPerDay + (double(a.seconds) - b.seconds);
  return replace(2, FLRunValue::Exact(alike ? FLValueScale(seconds) / kSecondsPerDay : 0));
}

// ---- Joining

bool FLFrame::concatStrings() {
  if (top(1).length() + top().length() > kFLMaxTextLength) return Fail(error::stringResultTooLong);
  top(1).append(top());
  drop(1);
  return true;
}

bool FLFrame::concatAsTexts() {
  for (FLRunValue* operand : {&top(), &top(1)})
    if (!operand->is(FLRunKind::String))
      if (auto e = FLConvertToText(*operand, host)) return Fail(e);
  return concatStrings();
}

bool FLFrame::concatArrays() {
  const auto first = top(1).items(), second = top().items();
  // No array is longer than one whose elements lie on the stack.
  if (first.size() + second.size() > FLEvaluator::kStackSize) return Fail(error::formulaTooComplex);
  std::vector<FLRunValue> elements(first.begin(), first.end());
  elements.insert(elements.end(), second.begin(), second.end());
  return replace(2, FLRunValue::Array(elements));
}

// ---- Comparing. A value equals a range in which it lies.

bool FLFrame::compare(FLComparison comparison) {
  const auto truth = compared(top(1), comparison, top(), caseSensitive);
  return truth ? replace(2, FLRunValue::Boolean(*truth)) : Fail(error::badFormulaInstruction);
}

bool FLFrame::compareWithAny(FLComparison comparison, std::span<const FLRunValue> candidates, size_t places) {
  for (const FLRunValue& candidate : candidates) {
    const auto truth = compared(top(places), comparison, candidate, caseSensitive);
    if (!truth) return Fail(error::badFormulaInstruction);
    if (*truth) return replace(places + 1, FLRunValue::Boolean(true));
  }
  return replace(places + 1, FLRunValue::Boolean(false));
}

bool FLFrame::containsText() {
  const std::string_view sought = top(1).text(), text = top().text();
  const size_t found = caseSensitive ? text.find(sought) : lowerText(text).find(lowerText(sought));
  return replace(2, FLRunValue::Boolean(found != std::string_view::npos));
}

}  // namespace vr
