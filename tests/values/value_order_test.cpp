/*
 * Checks, from tables of cases, how raw values are compared and where groups part, and then how a
 * value fits between bounds and how a parameter's name is read. The small helpers turn C++ values
 * into ValueBytes, whose data() pointers are handed to a ValueOrder. The tests share no state, so
 * they can run in any sequence.
 */
#include "values/value_order.h"

#include <cmath>

#include "framework/base/date.h"
#include "framework/base/text.h"
#include "report/selection/field_value.h"

using namespace vr;
using enum FieldType;

namespace {

template <class T>
ValueBytes of(T value) {
  // T decides the type of the stored value, so the narrow types are spelled out in the cases:
  // of<int8_t>(-1) stores an int8_t, while of(-1) would store an int.
  return ValueBytes::Of(value);
}
ValueBytes day(int month, int day) {
  return of(QMDateToDayNumber(2001, month, day));
}
ValueBytes stamp(int day, int hour, int second) {
  return of(vr::DateTime{QMDateToDayNumber(2001, 1, day), QMTimeToSeconds(hour, 0, second)});
}
constexpr auto text = ValueBytes::OfText;

// Reduces a comparison to -1, 0 or 1, so that the cases do not depend on its size: 5 gives 1 - 0,
// -5 gives 0 - 1.
int sign(int order) {
  return (order > 0) - (order < 0);
}

}  // namespace

TEST_CASE("Values are ordered by their type and condition, and the other way round when descending") {
  const struct {
    ValueOrder order;
    // Empty braces are a missing value. It comes before -1e300 and even before an empty text, and
    // two missing ones are equal.
    ValueBytes a, b;
    int expected;
  } cases[] = {
      {{Int8s}, of<int8_t>(-1), of<int8_t>(1), -1},
      {{Int8u}, of<uint8_t>(255), of<uint8_t>(1), 1},
      {{Int16s}, of<int16_t>(-300), of<int16_t>(2), -1},
      {{Int16u}, of<uint16_t>(65000), of<uint16_t>(2), 1},
      {{Int32s}, of(INT32_MIN), of(INT32_MAX), -1},
      {{Int32u}, of(UINT32_MAX), of(0u), 1},
      {{Number}, of(-0.0), of(0.0), 0},
      {{Currency}, of(0.5), of(0.25), 1},
      {{Number}, of(double(NAN)), of(1e300), 1},  // or sorting could not rely on the order
      {{Number}, of(double(NAN)), of(double(NAN)), 0},
      {{Number}, {}, of(-1e300), -1},
      {{Number}, {}, {}, 0},
      {{Boolean}, of<int16_t>(0), of<int16_t>(1), -1},
      {{Date}, day(1, 1), day(1, 31), -1},
      {{Date, uint16_t(DatePeriod::Month)}, day(1, 1), day(1, 31), 0},
      {{Date, uint16_t(DatePeriod::Quarter)}, day(4, 1), day(3, 31), 1},
      {{Time, uint16_t(TimePeriod::Hour)}, of(3600), of(7199), 0},
      {{FieldType::DateTime}, stamp(5, 1, 0), stamp(5, 23, 0), 0},  // by the day
      {ValueOrder::Exact(FieldType::DateTime, nullptr), stamp(5, 1, 0), stamp(5, 1, 1), -1},
      {ValueOrder::Exact(String, QMStrCmp), text("Åland"), text("Chile"), -1},
      {ValueOrder::Exact(PersistentMemo, QMStrCmpI), text("rush"), text("RUSH"), 0},
      {ValueOrder::Exact(String, QMStrCmp), {}, text(""), -1},
      {{Blob}, text("a"), text("b"), 0},
  };
  for (auto& c : cases) {
    // The cases have no names; the distance from the start of the table tells which one failed.
    CAPTURE(&c - cases);
    CHECK(sign(c.order(c.a.data(), c.b.data())) == c.expected);
    ValueOrder descending = c.order;
    descending.descending = true;
    // Ties must stay ties, and a missing value moves behind the others.
    CHECK(sign(descending(c.a.data(), c.b.data())) == -c.expected);
  }
}

TEST_CASE("A condition on a boolean marks where groups part") {
  const std::pair<BooleanCondition, std::string_view> cases[] = {
      // between: no no, no yes, yes no, yes yes
      {OnChangeToYes, ".|.."}, {OnChangeToNo, "..|."}, {OnEveryYes, "..||"},
      {OnEveryNo, "||.."},     {OnNextIsYes, ".|.|"},  {OnNextIsNo, "|.|."},
  };
  for (auto [condition, expected] : cases) {
    std::string marks;
    // The mark for a pair is at 2 * (a is yes) + b. The 7 checks that yes is any value but zero,
    // not just 1.
    for (int16_t a : {0, 7})
      for (int16_t b : {0, 1}) marks += ValueOrder{Boolean, condition}(&a, &b) == -1 ? '|' : '.';
    CHECK(marks == expected);
  }
}

TEST_CASE("A value lies within bounds that include it, or are missing") {
  // The false excludes the bound itself: justTwo admits 300 from below but not 200.
  const FieldValue two{Number, of(200.0)}, justTwo{Number, of(200.0), false}, three{Number, of(300.0)},
      otherType{Currency, of(100.0)};
  CHECK(two.IsWithin(&two, &three));
  CHECK(two.IsWithin(nullptr, &two));
  CHECK(two.IsWithin(nullptr, nullptr));
  CHECK(three.IsWithin(&justTwo, nullptr));
  CHECK_FALSE(two.IsWithin(&justTwo, &three));
  CHECK_FALSE(two.IsWithin(nullptr, &justTwo));
  CHECK_FALSE(three.IsWithin(nullptr, &two));
  // 100 is less than 200, so it is the other type of the bound that makes this fail.
  CHECK_FALSE(two.IsWithin(&otherType, nullptr));
}

TEST_CASE("Only a parameter in braces is a reference to one") {
  for (auto good : {"{?Since}", "{&x}"}) CHECK(MakeParameterReferenceValue(good).value().expression);
  for (auto bad : {"", "{?}", "{Orders.Id}", "{?Since"}) CHECK_FALSE(MakeParameterReferenceValue(bad));
}
