/*
 * Tells which instruction carries out an operator on operands of two given types, and what type
 * comes out. Irregular rows are written out, while those for ordered comparisons and for arrays
 * follow a pattern and are generated. allOperators gathers them in one list at the first lookup,
 * and FLFindOperator searches that list each time. Types are never converted here: the rules for
 * operators swap and convert operands until they fit a row, or refuse them.
 */
#include "formula/compile/operators.h"

#include <algorithm>

namespace vr {
namespace {

using enum FLValueType;
using N = FLNodeKind;
using Op = FLOpcode;

// clang-format off
constexpr FLOperatorRow kOperators[] = {
    {N::UnaryMinus, Number,   None,     Number,   Op::NegateNumber},
    {N::UnaryMinus, Currency, None,     Currency, Op::NegateCurrency},

    {N::Add,        Number,   Number,   Number,   Op::AddNumber},
    {N::Add,        Currency, Currency, Currency, Op::AddCurrency},
    {N::Add,        Date,     Number,   Date,     Op::AddDateNumber},
    {N::Add,        Date,     Time,     DateTime, Op::AddDateTime},
    {N::Add,        Time,     Number,   Time,     Op::AddTimeNumber},
    {N::Add,        DateTime, Number,   DateTime, Op::AddDateTimeNumber},
    {N::Add,        String,   String,   String,   Op::ConcatString},

    {N::Subtract,   Number,   Number,   Number,   Op::SubtractNumber},
    {N::Subtract,   Currency, Currency, Currency, Op::SubtractCurrency},
    {N::Subtract,   Date,     Number,   Date,     Op::SubtractDateNumber},
    {N::Subtract,   Date,     Date,     Number,   Op::SubtractDates},
    {N::Subtract,   Time,     Number,   Time,     Op::SubtractTimeNumber},
    {N::Subtract,   Time,     Time,     Number,   Op::SubtractTimes},
    {N::Subtract,   DateTime, Number,   DateTime, Op::SubtractDateTimeNumber},
    {N::Subtract,   DateTime, DateTime, Number,   Op::SubtractDateTimes},

    {N::Multiply,   Number,   Number,   Number,   Op::MultiplyNumber},
    {N::Multiply,   Currency, Number,   Currency, Op::MultiplyCurrency},
    {N::Divide,     Number,   Number,   Number,   Op::DivideNumber},
    {N::Divide,     Currency, Currency, Number,   Op::DivideCurrencies},
    {N::Divide,     Currency, Number,   Currency, Op::DivideCurrencyNumber},
    {N::IntDivide,  Number,   Number,   Number,   Op::IntDivideNumber},
    {N::IntDivide,  Currency, Currency, Number,   Op::IntDivideCurrencies},
    {N::IntDivide,  Currency, Number,   Currency, Op::IntDivideCurrencyNumber},
    {N::Mod,        Number,   Number,   Number,   Op::ModNumber},
    {N::Mod,        Currency, Currency, Currency, Op::ModCurrencies},
    {N::Mod,        Currency, Number,   Currency, Op::ModCurrencyNumber},
    {N::Percent,    Number,   Number,   Number,   Op::PercentNumber},
    {N::Percent,    Currency, Currency, Number,   Op::PercentCurrency},

    {N::Equal,      Boolean,  Boolean,      Boolean, Op::EqualBoolean},
    {N::In,         Boolean,  BooleanArray, Boolean, Op::InBooleanArray},
    {N::In,         String,   String,       Boolean, Op::InString},
    {N::Like,       String,   String,       Boolean, Op::LikeString},
    {N::Like,       String,   StringArray,  Boolean, Op::LikeStringArray},
    {N::StartsWith, String,   String,       Boolean, Op::StartsWithString},
    {N::StartsWith, String,   StringArray,  Boolean, Op::StartsWithStringArray},
    {N::Uda,        String,   String,       Boolean, Op::UdaString},
    {N::Uda,        String,   StringArray,  Boolean, Op::UdaStringArray},

    {N::Subscript,         String, Number,      String, Op::StringElement},
    {N::Subscript,         String, NumberRange, String, Op::StringSlice},
    {N::VariableSubscript, String, Number,      String, Op::VariableStringElement},
    {N::VariableSubscript, String, NumberRange, String, Op::VariableStringSlice},
};

// The scalars that have an order are all compared in the same ways.
struct Comparisons {
  // The range and array types of the generated rows are derived from this one, so it must be a
  // type that has both.
  FLValueType type;
  // The initializers below go by position and all have the same type, so two opcodes in the wrong
  // order would still compile and give wrong comparisons.
  Op equal, less, belowRange, greater, aboveRange, inRange, inArray, inRanges;
};
// Boolean is absent because it has no order; its Equal and In rows stand in kOperators.
constexpr Comparisons kComparisons[] = {
    {Number,   Op::EqualNumber, Op::LessNumber, Op::LessNumberRange, Op::GreaterNumber,
               Op::GreaterNumberRange, Op::InNumberRange, Op::InNumberArray, Op::InNumberRangeArray},
    {Currency, Op::EqualCurrency, Op::LessCurrency, Op::LessCurrencyRange, Op::GreaterCurrency,
               Op::GreaterCurrencyRange, Op::InCurrencyRange, Op::InCurrencyArray, Op::InCurrencyRangeArray},
    {Date,     Op::EqualDate, Op::LessDate, Op::LessDateRange, Op::GreaterDate, Op::GreaterDateRange,
               Op::InDateRange, Op::InDateArray, Op::InDateRangeArray},
    {Time,     Op::EqualTime, Op::LessTime, Op::LessTimeRange, Op::GreaterTime, Op::GreaterTimeRange,
               Op::InTimeRange, Op::InTimeArray, Op::InTimeRangeArray},
    {DateTime, Op::EqualDateTime, Op::LessDateTime, Op::LessDateTimeRange, Op::GreaterDateTime,
               Op::GreaterDateTimeRange, Op::InDateTimeRange, Op::InDateTimeArray, Op::InDateTimeRangeArray},
    {String,   Op::EqualString, Op::LessString, Op::LessStringRange, Op::GreaterString,
               Op::GreaterStringRange, Op::InStringRange, Op::InStringArray, Op::InStringRangeArray},
};
// clang-format on

std::vector<FLOperatorRow> allOperators() {
  std::vector<FLOperatorRow> rows(std::begin(kOperators), std::end(kOperators));
  // Each type yields eight rows, so the six types give 48.
  for (const Comparisons& c : kComparisons) {
    const FLValueType range = FLRangeType(c.type);
    // The scalar is on the left in each row and a range or array only on the right. For Number, 7
    // > (1 To 5) finds the Greater row with NumberRange and so GreaterNumberRange. In for two
    // plain strings is a search within a text, not a comparison, and stands in kOperators.
    rows.insert(rows.end(), {{N::Equal, c.type, c.type, Boolean, c.equal},
                             {N::Less, c.type, c.type, Boolean, c.less},
                             {N::Less, c.type, range, Boolean, c.belowRange},
                             {N::Greater, c.type, c.type, Boolean, c.greater},
                             {N::Greater, c.type, range, Boolean, c.aboveRange},
                             {N::In, c.type, range, Boolean, c.inRange},
                             {N::In, c.type, FLArrayType(c.type), Boolean, c.inArray},
                             {N::In, c.type, FLArrayType(range), Boolean, c.inRanges}});
  }
  // This counts on the array types having consecutive values from NumberArray on. A type placed
  // before it, or after a gap, would get no rows, and its arrays could be neither joined nor
  // subscripted.
  for (auto array = NumberArray; FLIsArray(array); array = FLValueType(int32_t(array) + 1)) {
    const FLValueType element = FLArrayElementType(array);
    // The same five opcodes serve all arrays, so the element type shows only in the result column.
    // Joining needs the same array type on both sides, which sum() brings about. For a
    // NumberArray, a Number as index gives a Number and a NumberRange gives a NumberArray.
    rows.insert(rows.end(), {{N::Add, array, array, array, Op::ConcatArray},
                             {N::Subscript, array, Number, element, Op::ArrayElement},
                             {N::Subscript, array, NumberRange, array, Op::ArraySlice},
                             {N::VariableSubscript, array, Number, element, Op::VariableArrayElement},
                             {N::VariableSubscript, array, NumberRange, array, Op::VariableArraySlice}});
  }
  return rows;
}

}  // namespace

// Null means that there is no such row, and it is left to the caller to convert or to report an
// error. An operator with one operand is listed with None on the right.
const FLOperatorRow* FLFindOperator(FLNodeKind op, FLValueType left, FLValueType right) {
  // Built once, at the first call, and never changed after that, so a returned pointer stays valid
  // until the program ends.
  static const std::vector<FLOperatorRow> rows = allOperators();
  // The first match wins, so a second row with the same operator and types would never be found.
  const auto found = std::ranges::find_if(
      rows, [&](const FLOperatorRow& row) { return row.op == op && row.left == left && row.right == right; });
  return found == rows.end() ? nullptr : &*found;
}

}  // namespace vr
