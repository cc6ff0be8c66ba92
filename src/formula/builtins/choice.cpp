// Choosing among values, rounding, and the summaries of arrays and ranges. Those of fields never get here:
// the compiler makes fields of them.
#include <algorithm>

#include "formula/builtins/builtin.h"
#include "formula/builtins/numbers.h"
#include "formula/compile/calls.h"
#include "formula/compile/text_length.h"
#include "formula/values/compare.h"
#include "model/enums.h"

namespace vr {
namespace {

constexpr int kFewestPlaces = -20, kMostPlaces = 10;  // Below 0 they lie before the decimal point.

// ---- Choices. The compiler gives them a type that all candidates fit, but converts none of them.

// Gives the chosen argument the type that all candidates fit. These are the second argument, and every
// step-th behind it.
FLRunValue FLJoinRunValue(FLCall& call, int chosen, int step) {
  bool ranges = false, currency = false, dateTimes = false;
  for (int candidate = 1; candidate < call.count; candidate += step) {
    const FLValueType type = FLTypeOfValue(call[candidate]);
    ranges |= FLHasRanges(type);
    currency |= FLElementType(type) == FLValueType::Currency;
    dateTimes |= FLElementType(type) == FLValueType::DateTime;
  }
  FLRunValue value = std::move(call[chosen]);
  if (ranges) FLConvertToRange(value);  // first, so that a date becomes its whole day
  if (currency) FLConvertToCurrency(value);
  if (dateTimes) FLConvertToDateTime(value);
  return value;
}

bool returnDefaultOfCandidates(FLCall& call, int step) {
  const FLValueType type = FLTypeOfValue(FLJoinRunValue(call, 1, step));
  return FLIsArray(type) ? call.Fail(error::badFormulaInstruction) : call.Return(FLDefaultValue(type));
}

bool choose(FLCall& call) {
  const double index = std::floor(call[0].amount());
  if (!(index >= 1 && index < call.count)) return returnDefaultOfCandidates(call, 1);
  return call.Return(FLJoinRunValue(call, int(index), 1));
}

bool iif(FLCall& call) {
  return call.Return(FLJoinRunValue(call, call[0].boolean() ? 1 : 2, 1));
}

bool switchCase(FLCall& call) {
  for (int condition = 0; condition < call.count; condition += 2)
    if (call[condition].boolean()) return call.Return(FLJoinRunValue(call, condition + 1, 2));
  return returnDefaultOfCandidates(call, 2);
}

bool makeArray(FLCall& call) {
  return call.ReturnArray(call.arguments());
}

// ---- Rounding

template <double (*cut)(double scaled, int places)>
bool toPlaces(FLCall& call) {
  const auto places = FLWholeArgument(call, 1, 0, kFewestPlaces, kMostPlaces);
  if (!places) return call.Fail(error::badDecimalPlaces);
  return call.Return(FLRunValue::Amount(cut(call[0].scaled(), *places), FLKindOfAmount(call[0])));
}

// ---- Arrays of amounts. Each measure is scaled, and is of at least one.

using Amounts = std::span<const FLRunValue>;

double sumOf(Amounts amounts) {
  double sum = 0;
  for (const FLRunValue& amount : amounts) sum += amount.scaled();
  return sum;
}

double averageOf(Amounts amounts) {
  return sumOf(amounts) / double(amounts.size());
}

enum Spread { OfPopulation, OfSample };  // how many less than the count it is divided by

// From the distances to the average: the squares of large amounts would leave nothing of small differences.
template <Spread spread>
double varianceOf(Amounts amounts) {
  if (amounts.size() == 1) return 0;
  const double average = averageOf(amounts);
  double squares = 0;
  for (const FLRunValue& amount : amounts) squares += std::pow(amount.scaled() - average, 2);
  return squares / double(amounts.size() - spread) / kNumberScale;
}

template <Spread spread>
double deviationOf(Amounts amounts) {
  return std::sqrt(FLValueScale(varianceOf<spread>(amounts)));
}

template <double (*measure)(Amounts)>
bool amountOfArray(FLCall& call) {
  const Amounts amounts = call[0].items();
  return FLReturnScaled(call, measure(amounts), FLKindOfAmount(amounts[0]));
}

template <double (*measure)(Amounts)>
bool numberOfArray(FLCall& call) {
  return FLReturnScaled(call, measure(call[0].items()));
}

// ---- Arrays and ranges of anything

// Among equal elements the first one wins.
template <FLComparison beats>
bool extreme(FLCall& call) {
  const bool caseSensitive = call.evaluation.caseSensitive;
  const std::span<const FLRunValue> elements =
      call[0].is(FLRunKind::Array) ? call[0].items() : call.arguments();
  const FLRunValue* winner = &elements[0];
  for (const FLRunValue& element : elements.subspan(1)) {
    const auto wins = FLCompareValues(element, beats, *winner, caseSensitive);
    if (!wins) return call.Fail(error::badFormulaInstruction);
    if (*wins) winner = &element;
  }
  if (!winner->is(FLRunKind::Range)) return call.Return(*winner);
  const FLRunValue range = FLNormalizeRange(*winner, caseSensitive);
  return call.Return(beats == FLComparison::Greater ? range.upper() : range.lower());
}

// Days or seconds. A range of times may pass midnight.
bool countOfRange(FLCall& call) {
  const FLRunValue& range = call[0];
  const bool ofTimes = FLTypeOfValue(range) == FLValueType::TimeRange;
  if (!ofTimes && FLTypeOfValue(range) != FLValueType::DateRange)
    return call.Fail(error::badFormulaInstruction);
  if (!range.hasLower() || !range.hasUpper()) return call.ReturnNumber(0);
  double distance = double(range.upper().integer()) - range.lower().integer();
  if (ofTimes && distance < 0) distance += kSecondsPerDay;
  const int excluded = !(range.flags() & RangeLowerIncluded) + !(range.flags() & RangeUpperIncluded);
  return call.ReturnNumber(std::max(distance + 1 - excluded, 0.0));
}

bool count(FLCall& call) {
  return call[0].is(FLRunKind::Array) ? call.ReturnNumber(double(call[0].items().size()))
                                      : countOfRange(call);
}

bool distinctCount(FLCall& call) {
  if (!call[0].is(FLRunKind::Array)) return countOfRange(call);
  std::vector<const FLRunValue*> distinct;
  for (const FLRunValue& element : call[0].items()) {
    const auto isSame = [&](const FLRunValue* known) {
      return FLCompareValues(*known, FLComparison::Equal, element, call.evaluation.caseSensitive) == true;
    };
    if (std::ranges::none_of(distinct, isSame)) distinct.push_back(&element);
  }
  return call.ReturnNumber(double(distinct.size()));
}

using Id = FLFunctionId;

constexpr FLBuiltin choice(FLFunctionId id, check::Call* check, bool (*run)(FLCall&)) {
  return {.id = id, .check = check, .folds = true, .run = run, .textLength = textLength::longestArgument};
}

// The operation is that of the summary field which stands for the function when it is given a field.
constexpr FLBuiltin summary(FLFunctionId id, VRSummaryType operation, check::Call* check,
                            bool (*run)(FLCall&)) {
  return {.id = id,
          .check = check,
          .number = operation,
          .field = FLFieldCall::Summary,
          .folds = true,
          .run = run,
          .textLength = textLength::any};
}

constexpr FLBuiltin kChoiceFunctions[] = {
    choice(Id::Choose, check::choose, choose),
    choice(Id::IIf, check::iif, iif),
    choice(Id::Switch, check::switchCase, switchCase),
    choice(Id::MakeArray, check::makeArray, makeArray),
    FLPureFunction(Id::Round, "NC [Ni]", kFLTypeOfFirstArgument, toPlaces<FLRoundScaled>),
    FLPureFunction(Id::Truncate, "NC [Ni]", kFLTypeOfFirstArgument, toPlaces<FLTruncScaled>),
    summary(Id::Sum, vrSTSum, check::sum, amountOfArray<sumOf>),
    summary(Id::Average, vrSTAverage, check::sum, amountOfArray<averageOf>),
    summary(Id::StdDev, vrSTSampleStandardDeviation, check::sum, amountOfArray<deviationOf<OfSample>>),
    summary(Id::PopulationStdDev, vrSTPopStandardDeviation, check::sum,
            amountOfArray<deviationOf<OfPopulation>>),
    summary(Id::Variance, vrSTSampleVariance, check::variance, numberOfArray<varianceOf<OfSample>>),
    summary(Id::PopulationVariance, vrSTPopVariance, check::variance,
            numberOfArray<varianceOf<OfPopulation>>),
    summary(Id::Maximum, vrSTMaximum, check::extreme, extreme<FLComparison::Greater>),
    summary(Id::Minimum, vrSTMinimum, check::extreme, extreme<FLComparison::Less>),
    summary(Id::Count, vrSTCount, check::count, count),
    summary(Id::DistinctCount, vrSTDistinctCount, check::count, distinctCount),
};

}  // namespace

std::span<const FLBuiltin> FLChoiceFunctions() {
  return kChoiceFunctions;
}

}  // namespace vr
