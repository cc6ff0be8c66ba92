// Remainders, signs, elementary functions and random numbers. FLComputedAmount replaces a result by the
// decimal number that it only just misses, as 0.1 + 0.2 misses 0.3.
#include "formula/builtins/builtin.h"
#include "formula/builtins/numbers.h"
#include "formula/compile/calls.h"

namespace vr {
namespace {

// Unlike the operator mod it does not round its operands.
bool remainderOf(FLCall& call) {
  const double dividend = call[0].scaled(), divisor = call[1].scaled();
  if (divisor == 0) return call.Fail(error::divisionByZero);
  const double amount = FLAmountOf(dividend), by = FLAmountOf(divisor);
  // For whole numbers fmod is exact, with no quotient to round. The result has the sign of the
  // dividend: -7 by 3 leaves -1.
  if (std::trunc(amount) == amount && std::trunc(by) == by)
    return FLReturnScaled(call, FLValueScale(std::fmod(amount, by)), FLKindOfAmount(call[0]));
  // A quotient of 2.9999999999999996 must become 3 before it is cut. Otherwise it would count as 2
  // and leave almost a whole divisor over.
  const double whole = std::trunc(FLComputedAmount(dividend / divisor));
  return FLReturnScaled(call, FLComputedAmount(dividend - whole * divisor, dividend),
                        FLKindOfAmount(call[0]));
}

bool absolute(FLCall& call) {
  return FLReturnScaled(call, std::abs(call[0].scaled()), FLKindOfAmount(call[0]));
}

bool roundDown(FLCall& call) {
  // Floor has to see the amount itself, so the scale is taken off and put back. Negative amounts
  // move away from 0: -2.5 becomes -3.
  return FLReturnScaled(call, FLValueScale(std::floor(FLAmountOf(call[0].scaled()))),
                        FLKindOfAmount(call[0]));
}

bool sign(FLCall& call) {
  const double x = call[0].scaled();
  return call.ReturnNumber((x > 0) - (x < 0));
}

// The function is a template argument, so that each instance can stand in the table as a plain
// function.
template <double (*function)(double)>
bool elementary(FLCall& call) {
  return FLReturnScaled(call, FLValueScale(function(call[0].amount())));
}

bool squareRoot(FLCall& call) {
  // The check comes first because std::sqrt would return a value that is not a number instead of
  // an error.
  return call[0].amount() < 0 ? call.Fail(error::sqrArgumentNegative) : elementary<std::sqrt>(call);
}

bool logarithm(FLCall& call) {
  return call[0].amount() <= 0 ? call.Fail(error::logArgumentNotPositive) : elementary<std::log>(call);
}

bool randomNumber(FLCall& call) {
  FLRandom& random = call.evaluation.random;
  // A missing argument acts like a positive one and draws the next number. A negative one seeds
  // the generator, and 0 repeats the last number.
  const double seed = call.count ? call[0].amount() : 1;
  return call.ReturnNumber(seed > 0 ? random.Next() : seed < 0 ? random.Seed(seed) : random.Last());
}

using Id = FLFunctionId;
using Type = FLValueType;

// Abs and Int take their result type from the first argument, so their functions must return that
// argument's kind through FLKindOfAmount. Rnd is not declared pure, since its result depends on
// the generator's state.
constexpr FLBuiltin kMathFunctions[] = {
    {.id = Id::Remainder, .check = check::remainder, .folds = true, .run = remainderOf},
    FLPureFunction(Id::Abs, "NC", kFLTypeOfFirstArgument, absolute),
    FLPureFunction(Id::Int, "NC", kFLTypeOfFirstArgument, roundDown),
    FLPureFunction(Id::Sgn, "NC", Type::Number, sign),
    FLPureFunction(Id::Sin, "N", Type::Number, elementary<std::sin>),
    FLPureFunction(Id::Cos, "N", Type::Number, elementary<std::cos>),
    FLPureFunction(Id::Tan, "N", Type::Number, elementary<std::tan>),
    FLPureFunction(Id::Atn, "N", Type::Number, elementary<std::atan>),
    FLPureFunction(Id::Sqr, "N", Type::Number, squareRoot),
    FLPureFunction(Id::Exp, "N", Type::Number, elementary<std::exp>),
    FLPureFunction(Id::Log, "N", Type::Number, logarithm),
    // It counts as using records, so that each record gets a number of its own.
    {.id = Id::Rnd,
     .arguments = "[N]",
     .result = Type::Number,
     .sets = &FLProperties::UsesRecordData,
     .run = randomNumber},
};

}  // namespace

std::span<const FLBuiltin> FLMathFunctions() {
  return kMathFunctions;
}

}  // namespace vr
