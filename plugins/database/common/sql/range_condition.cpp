#include "plugins/database/common/sql/range_condition.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>

#include "framework/base/decimal.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "platform/system/marked_letters.h"
#include "plugins/database/common/cells/field_values.h"
#include "plugins/database/common/sql/select.h"

namespace vr::sql {
namespace {

using Pair = RangeDescription::Pair;
using RangeEnd = std::vector<uint8_t>;
using Said = std::optional<std::string>;

constexpr size_t kLongestChain = 50;
// A double holds every number of so many decimal digits.
constexpr int kDigitsOfAmount = 15;

std::string chained(std::span<const std::string> conditions, std::string_view word) {
  if (conditions.size() <= kLongestChain) return joined({conditions.begin(), conditions.end()}, word);
  const size_t half = conditions.size() / 2;
  return '(' + chained(conditions.first(half), word) + ')' + std::string(word) + '(' +
         chained(conditions.subspan(half), word) + ')';
}

std::string_view textOfEnd(const RangeEnd& end) {
  const std::string_view bytes(reinterpret_cast<const char*>(end.data()), end.size());
  return bytes.substr(0, bytes.find('\0'));
}

// ---- Moments are counted in ticks: dates in days, times and date-times in seconds.

std::optional<int64_t> ticksOf(FieldType type, const RangeEnd& end) {
  if (type != FieldType::DateTime) {
    const auto ticks = valueAs<int32_t>(end.data());
    return ticks < 0 ? std::nullopt : std::optional<int64_t>(ticks);
  }
  const auto [day, seconds] = valueAs<DateTime>(end.data());
  if (day < 0 || seconds < 0) return {};
  return int64_t(day) * kSecondsPerDay + seconds;
}

int64_t dayOfTicks(FieldType type, int64_t ticks) {
  return type == FieldType::DateTime ? ticks / kSecondsPerDay : ticks;
}

bool liesBeyondAllMoments(FieldType type, int64_t ticks) {
  return type == FieldType::Time ? ticks >= kSecondsPerDay
                                 : dayOfTicks(type, ticks) > QMDateToDayNumber(9999, 12, 31);
}

// Nothing for a moment that a database cannot be told, such as a leap day that only the old calendar has.
std::optional<Cell> momentAt(FieldType type, int64_t ticks) {
  if (liesBeyondAllMoments(type, ticks)) return {};
  if (type == FieldType::Time) return Cell::time(ticks * kMicrosPerSecond);
  const auto day = int32_t(dayOfTicks(type, ticks));
  if (day < QMDateToDayNumber(1, 1, 1)) return {};
  const CalendarDate date = QMDayNumberToDate(day);
  if (!(std::chrono::year(date.year) / date.month / date.day).ok()) return {};
  return type == FieldType::Date ? Cell::date(day)
                                 : Cell::timestamp(day, ticks % kSecondsPerDay * kMicrosPerSecond);
}

// Formulas hold an amount in hundredths, and take two numbers that differ only in their lowest bit for the
// same amount. Answers the least double that they take for this one, or the greatest.
double edgeOfAmount(double hundredths, bool greatest) {
  const auto [least, most] = std::minmax({hundredths, otherNumberOfAmount(hundredths)});
  const double last = greatest ? most : least, beyond = greatest ? HUGE_VAL : -HUGE_VAL;
  const auto isWithin = [&](double number) {
    return greatest ? toHundredths(number) <= last : toHundredths(number) >= last;
  };
  double edge = vr::movePoint(last, -2);
  while (!isWithin(edge)) edge = std::nextafter(edge, -beyond);
  while (isWithin(std::nextafter(edge, beyond))) edge = std::nextafter(edge, beyond);
  return edge;
}

// `forms_` has the expressions for the field's value; ValueForms (dialect.h) says what each is for.
class ConditionWriter {
 public:
  ConditionWriter(Dialect& dialect, const ValueForms& forms, const RangeDescription& range)
      : dialect_(dialect), forms_(forms), range_(range) {}

  Said write() {
    bool testsNull = false;
    for (const Pair& pair : range_.pairs) {
      if (pair.lower.empty() && pair.upper.empty())
        testsNull = true;
      else if (!addPair(pair))
        return {};
    }
    if (!points_.empty())
      alternatives_.push_back(forms_.compared + (points_.size() == 1
                                                     ? " = " + points_[0]
                                                     : " IN (" + joined(points_, ", ") + ')'));
    const std::string nullTest = forms_.exact + (range_.positive ? " IS NULL" : " IS NOT NULL");
    if (alternatives_.empty()) return testsNull ? Said(nullTest) : Said();

    std::vector<std::string> parts = range_.positive ? dayBounds() : std::vector<std::string>();
    parts.push_back(range_.positive ? anyOf(alternatives_) : "NOT (" + chained(alternatives_, " OR ") + ')');
    // What the report reads as null may lie beyond all bounds: only an interval with two ends leaves it out.
    if (!forms_.guard.empty() && (hasOpenEnd_ || !range_.positive)) parts.push_back(forms_.guard);
    // What excludes values admits no null anyway.
    return testsNull && range_.positive ? anyOf(std::array{allOf(parts), nullTest}) : allOf(parts);
  }

 private:
  bool addPair(const Pair& pair) {
    const auto isWhole = [&](const RangeEnd& end) {
      return end.empty() || (range_.type == FieldType::String ? isValidText(textOfEnd(end))
                                                              : end.size() == FixedSizeOf(range_.type));
    };
    if (forms_.compared.empty() || !isWhole(pair.lower) || !isWhole(pair.upper)) return false;
    if (range_.pattern != PatternKind::None) return addPattern(pair);
    if (IsMomentType(range_.type)) return addMoments(pair);
    if (forms_.holdsDoubles) return addAmounts(pair);

    const Said lower = literalOf(pair.lower), upper = literalOf(pair.upper);
    if (!lower || !upper) return false;
    if (pair.lower == pair.upper && pair.lowerInclusive && pair.upperInclusive) {
      points_.push_back(*lower);
      // A letter with an accent may be stored as one character or as several.
      if (range_.type == FieldType::String)
        for (std::string& form : otherFormsOf(textOfEnd(pair.lower)))
          points_.push_back(literalOf(std::move(form)));
      return true;
    }
    // Without `ranked`, the database orders values otherwise than the report: an interval would differ.
    if (forms_.ranked.empty()) return false;
    addInterval(pair.lowerInclusive ? " >= " : " > ", *lower, pair.upperInclusive ? " <= " : " < ", *upper);
    return true;
  }

  bool addPattern(const Pair& pair) {
    if (range_.type != FieldType::String || range_.pattern == PatternKind::Attribute ||
        pair.lower != pair.upper)
      return false;
    alternatives_.push_back(dialect_.matches(forms_, range_.pattern, textOfEnd(pair.lower)));
    return true;
  }

  // A column may hold finer moments than the report reads, so an interval ends before the next tick.
  bool addMoments(const Pair& pair) {
    const auto literalAt = [&](const RangeEnd& end, int step, bool mayStayOpen) -> Said {
      if (end.empty()) return "";
      const auto ticks = ticksOf(range_.type, end);
      if (ticks && mayStayOpen && liesBeyondAllMoments(range_.type, *ticks + step)) return "";
      const auto moment = ticks ? momentAt(range_.type, *ticks + step) : std::nullopt;
      return moment ? Said(dialect_.literal(*moment)) : Said();
    };
    const Said first = literalAt(pair.lower, /*step=*/!pair.lowerInclusive, /*mayStayOpen=*/false);
    const Said behind = literalAt(pair.upper, /*step=*/pair.upperInclusive, /*mayStayOpen=*/true);
    if (!first || !behind) return false;
    addInterval(" >= ", *first, " < ", *behind);
    return true;
  }

  bool addAmounts(const Pair& pair) {
    const auto edgeOf = [&](const RangeEnd& end, bool greatest) -> Said {
      if (end.empty()) return "";
      const auto hundredths = hundredthsOf(end);
      if (!hundredths) return {};
      char text[32];
      return std::string(text, std::to_chars(text, std::end(text), edgeOfAmount(*hundredths, greatest)).ptr);
    };
    const Said lower = edgeOf(pair.lower, !pair.lowerInclusive),
               upper = edgeOf(pair.upper, pair.upperInclusive);
    if (!lower || !upper) return false;
    if (!lower->empty() && *lower == *upper && pair.lowerInclusive && pair.upperInclusive)
      points_.push_back(*lower);
    else
      addInterval(pair.lowerInclusive ? " >= " : " > ", *lower, pair.upperInclusive ? " <= " : " < ", *upper);
    return true;
  }

  // An amount is taken as it is stored: turned into a number and back, it could lose its last bit.
  std::optional<double> hundredthsOf(const RangeEnd& end) const {
    if (!IsIntegerType(range_.type)) return valueAs<double>(end.data());
    return movePoint(fieldValue(range_.type, reinterpret_cast<const char*>(end.data()), uint16_t(end.size())),
                     2);
  }

  // An end without a literal is open.
  void addInterval(const char* above, const std::string& lower, const char* below, const std::string& upper) {
    hasOpenEnd_ |= lower.empty() || upper.empty();
    std::vector<std::string> bounds;
    if (!lower.empty()) bounds.push_back(forms_.compared + above + lower);
    if (!upper.empty()) bounds.push_back(forms_.compared + below + upper);
    // Unlike IS NOT NULL, this admits no null when it is negated.
    if (bounds.empty()) bounds.push_back(forms_.compared + " = " + forms_.compared);
    alternatives_.push_back(allOf(bounds));
  }

  std::string literalOf(std::string text) const {
    QMString::TrimRightSpaces(text);
    return dialect_.literal(Cell::text(text));
  }

  Said literalOf(const RangeEnd& end) const {
    if (end.empty()) return "";
    if (range_.type == FieldType::String) return literalOf(std::string(textOfEnd(end)));
    const Cell value =
        fieldValue(range_.type, reinterpret_cast<const char*>(end.data()), uint16_t(end.size()));
    if (value.kind == CellKind::Boolean) return dialect_.literal(value);
    const auto number = movePoint(value, 0);
    if (!number) return {};
    CellTextRoom room;
    const std::string text(
        room.data(),
        std::to_chars(room.begin(), room.end(), *number, std::chars_format::general, kDigitsOfAmount).ptr);
    // A bound that has been rounded would admit other records than the report's.
    RangeEnd readBack(end.size());
    const auto size = uint16_t(end.size());
    fieldWriter(range_.type, size)(Cell::text(text), reinterpret_cast<char*>(readBack.data()), size);
    const bool isSame = IsIntegerType(range_.type) ? readBack == end
                                                   : amountInFormulas(valueAs<double>(readBack.data())) ==
                                                         amountInFormulas(valueAs<double>(end.data()));
    return isSame ? Said(text) : Said();
  }

  // The days around all pairs, with one to spare for a time zone.
  std::vector<std::string> dayBounds() const {
    if (forms_.day.empty()) return {};
    int64_t first = INT32_MAX, last = 0;
    for (const Pair& pair : range_.pairs) {
      if (pair.lower.empty() && pair.upper.empty()) continue;
      first = std::min(first,
                       pair.lower.empty() ? 0 : dayOfTicks(range_.type, *ticksOf(range_.type, pair.lower)));
      last = std::max(
          last, pair.upper.empty() ? INT32_MAX : dayOfTicks(range_.type, *ticksOf(range_.type, pair.upper)));
    }
    std::vector<std::string> bounds;
    if (const auto day = momentAt(FieldType::Date, first - 1))
      bounds.push_back(forms_.day + " >= " + dialect_.literal(*day));
    if (const auto day = momentAt(FieldType::Date, last + 2))
      bounds.push_back(forms_.day + " < " + dialect_.literal(*day));
    return bounds;
  }

  Dialect& dialect_;
  const ValueForms& forms_;
  const RangeDescription& range_;
  std::vector<std::string> points_, alternatives_;
  bool hasOpenEnd_ = false;
};

}  // namespace

std::optional<std::string> rangeCondition(Dialect& dialect, const ValueForms& forms, FieldType type,
                                          const RangeDescription& range) {
  if (range.type != type && !(IsNumericType(range.type) && IsNumericType(type))) return {};
  return ConditionWriter(dialect, forms, range).write();
}

std::string allOf(std::span<const std::string> conditions) {
  return chained(conditions, " AND ");
}

std::string anyOf(std::span<const std::string> conditions) {
  return conditions.size() == 1 ? conditions[0] : '(' + chained(conditions, " OR ") + ')';
}

}  // namespace vr::sql
