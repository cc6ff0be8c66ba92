// Annuities, cash flows and depreciation. What is paid out is negative. A result is a number, also where the
// arguments are currency amounts. Amounts stay scaled wherever the result is proportional to them.
#include <algorithm>

#include "formula/builtins/builtin.h"
#include "formula/builtins/numbers.h"
#include "formula/builtins/root_finder.h"

namespace vr {
namespace {

// Works out loans and savings plans, the worth and the yield of cash flows, and how things lose
// value. Annuity holds the closed formulas, and the functions around it only read and check
// arguments and choose a formula. The rates behind Rate and IRR have no such formula here, so an
// FLRootFinder tries rates until its Evaluate comes to 0. Scaled amounts go to FLReturnScaled as
// they are, whereas plain numbers such as rates and periods must first pass through FLValueScale.
constexpr double kUsualGuess = 0.1, kRateTolerance = 1e-7, kUsualFactor = 2;

double amountOr(FLCall& call, int index, double usual) {
  return index < call.count ? call[index].amount() : usual;
}

double scaledOrZero(FLCall& call, int index) {
  return index < call.count ? call[index].scaled() : 0;
}

// Fails for the first of these arguments that was given and is not above 0.
bool requirePositive(FLCall& call, const char* function, std::initializer_list<int> indexes) {
  for (int index : indexes)
    if (!(amountOr(call, index, 1) > 0)) return call.ReportArgumentOutOfRange(function, index + 1);
  return true;
}

// The search starts at the guess and may end without a root, which becomes an error of its own.
bool returnRoot(FLCall& call, const FLRootFinder& function, double guess) {
  const auto rate = function.FindRoot(guess, kRateTolerance);
  return rate ? FLReturnScaled(call, FLValueScale(*rate)) : call.Fail(error::methodDidNotConverge);
}

// ---- Annuities. Each of these members follows from all the others.

struct Annuity {
  // The formulas below all solve one equation: present * growth + payment * timing * gain / rate +
  // future = 0. Without interest it is present + periods * payment + future = 0. The three amounts
  // must share one scale, which the result then has as well.
  double rate = 0, periods = 0, payment = 0, present = 0, future = 0;
  int type = 0;  // payments are due at the end of each period (0), or at its start (1)

  double growthOver(double time) const { return std::pow(1 + rate, time); }
  // The growth less 1. At low rates it would keep few digits, or none, of such a difference.
  double gainOver(double time) const {
    constexpr double kSmall = 0.1;
    const double gain = growthOver(time) - 1;
    // At a rate of 1e-17, 1 + rate is already rounded to 1 and the plain difference would be 0,
    // while the logarithm keeps the digits.
    return std::abs(gain) < kSmall ? std::expm1(time * std::log1p(rate)) : gain;
  }
  // A payment at the start of a period earns interest for one period more, so at a rate of 0.01 it
  // weighs 1.01 times as much.
  double timing() const { return 1 + rate * type; }

  double futureValue() const {
    // The general formula would divide 0 by 0 here. Twelve payments of -100 with nothing at the
    // start give 1200.
    if (rate == 0) return -(periods * payment) - present;
    return -present * growthOver(periods) - payment * timing() * gainOver(periods) / rate;
  }
  double presentValue() const {
    if (rate == 0) return -(periods * payment) - future;
    return (-(timing() * payment / rate) * gainOver(periods) - future) / growthOver(periods);
  }
  // Divides by the periods or by the gain over them, so the periods must not be 0. The callers see
  // to that with requirePositive.
  double levelPayment() const {
    if (rate == 0) return -(present + future) / periods;
    return -((growthOver(periods) * present + future) * rate / timing()) / gainOver(periods);
  }
  // A payment at the start of the first period comes before any interest.
  double interestIn(double period) const {
    if (rate == 0 || (type == 1 && period == 1)) return 0;
    // Interest on the balance left after the periods before this one. For payments at the start it
    // is brought back by a period, which divides by timing() and cancels it in the payments'
    // share. A loan of 1000 at 0.01 gives -10 for its first period.
    return -(rate * present * growthOver(period - 1)) / timing() - levelPayment() * gainOver(period - 1);
  }
  // The rest of the payment, so that both parts add up to levelPayment().
  double principalIn(double period) const { return levelPayment() - interestIn(period); }
  double periodsNeeded() const {
    if (rate == 0) return -(present + future) / payment;
    const double timed = payment * timing();
    // The equation solved for the growth, whose logarithm is divided by that of one period. If
    // payments do not cover the interest, as -50 on 1000 at 0.1, this takes log1p(-2), and the
    // result is not a number.
    return std::log1p(-rate * (present + future) / (rate * present + timed)) / std::log1p(rate);
  }
};

// By how much the annuity misses its future value at a rate.
class FLRateFunction final : public FLRootFinder {
 public:
  explicit FLRateFunction(const Annuity& annuity) : annuity_(annuity) {}
  // Works on a copy, since the function is const and only the rate may change. A rate of exactly 0
  // may be tried too, because futureValue() has a case for it.
  double Evaluate(double rate) const override {
    Annuity tried = annuity_;
    tried.rate = rate;
    return tried.future - tried.futureValue();
  }

 private:
  Annuity annuity_;
};

// Leaves a valid type of 0 in the annuity even when it reports an error.
bool readType(FLCall& call, const char* function, int index, Annuity& annuity) {
  const auto type = FLWholeArgument(call, index, 0, 0, 1);
  annuity.type = type.value_or(0);
  return type || call.ReportArgumentOutOfRange(function, index + 1);
}

// (rate, periods, first amount [, second amount [, type]])
bool thirdAmount(FLCall& call, const char* function, double Annuity::*first, double Annuity::*second,
                 double (Annuity::*third)() const) {
  // The member pointers say where the third and fourth arguments belong and which formula gives
  // the missing amount. Amounts can stay scaled, since all three formulas are proportional to
  // them.
  Annuity annuity{.rate = call[0].amount(), .periods = call[1].amount()};
  annuity.*first = call[2].scaled();
  annuity.*second = scaledOrZero(call, 3);
  return readType(call, function, 4, annuity) && requirePositive(call, function, {1}) &&
         FLReturnScaled(call, (annuity.*third)());
}

bool futureValue(FLCall& call) {
  return thirdAmount(call, "FV", &Annuity::payment, &Annuity::present, &Annuity::futureValue);
}

bool presentValue(FLCall& call) {
  return thirdAmount(call, "PV", &Annuity::payment, &Annuity::future, &Annuity::presentValue);
}

bool payment(FLCall& call) {
  return thirdAmount(call, "Pmt", &Annuity::present, &Annuity::future, &Annuity::levelPayment);
}

// (rate, period, periods, present [, future [, type]])
bool partOfPayment(FLCall& call, const char* function, double (Annuity::*part)(double period) const) {
  Annuity annuity{.rate = call[0].amount(),
                  .periods = call[2].amount(),
                  .present = call[3].scaled(),
                  .future = scaledOrZero(call, 4)};
  if (!readType(call, function, 5, annuity) || !requirePositive(call, function, {1, 2})) return false;
  const double period = call[1].amount();
  // Neither argument is wrong by itself, so the error names the function and not an argument.
  if (period > annuity.periods) return call.Fail(error::argumentsOutOfRange, function);
  return FLReturnScaled(call, (annuity.*part)(period));
}

bool interestPayment(FLCall& call) {
  return partOfPayment(call, "IPmt", &Annuity::interestIn);
}

bool principalPayment(FLCall& call) {
  return partOfPayment(call, "PPmt", &Annuity::principalIn);
}

bool numberOfPeriods(FLCall& call) {
  // Only ratios of the amounts enter the number of periods, so their scale cancels out and the
  // result needs FLValueScale.
  Annuity annuity{.rate = call[0].amount(),
                  .payment = call[1].scaled(),
                  .present = call[2].scaled(),
                  .future = scaledOrZero(call, 3)};
  return readType(call, "NPer", 4, annuity) && FLReturnScaled(call, FLValueScale(annuity.periodsNeeded()));
}

bool interestRate(FLCall& call) {
  // The future value must have the same scale as the other two amounts, so it is read with
  // amountOr and not with scaledOrZero.
  Annuity annuity{.periods = call[0].amount(),
                  .payment = call[1].amount(),
                  .present = call[2].amount(),
                  .future = amountOr(call, 3, 0)};
  return readType(call, "Rate", 4, annuity) && requirePositive(call, "Rate", {0}) &&
         returnRoot(call, FLRateFunction(annuity), amountOr(call, 5, kUsualGuess));
}

// ---- Cash flows: an amount for each period

using CashFlows = std::span<const FLRunValue>;

// The present value of cash flows, the first of which lies a period ahead.
double discounted(CashFlows flows, double rate, double (FLRunValue::*valueOf)() const) {
  double sum = 0, growth = 1;
  // The growth is multiplied before it divides, so the first flow is already discounted once. At
  // 0.1, flows of 110 and 121 give 100 + 100 = 200.
  for (const FLRunValue& flow : flows) sum += (flow.*valueOf)() / (growth *= 1 + rate);
  return sum;
}

// Refers to the flows without copying them, so they must outlive it. Discounting the first flow as
// well does not move the root, for it only divides the whole sum by 1 + rate.
class FLIrrFunction final : public FLRootFinder {
 public:
  explicit FLIrrFunction(CashFlows flows) : flows_(flows) {}
  double Evaluate(double rate) const override { return discounted(flows_, rate, &FLRunValue::amount); }

 private:
  CashFlows flows_;
};

// Flows of 0 count for neither side. Passing also means that there are at least two flows and that
// costs are not 0, on which both divisions in modifiedInternalRate depend.
bool requireBothSigns(FLCall& call, const char* function, CashFlows flows) {
  const bool gains = std::ranges::any_of(flows, [](const FLRunValue& flow) { return flow.scaled() > 0; });
  const bool costs = std::ranges::any_of(flows, [](const FLRunValue& flow) { return flow.scaled() < 0; });
  return (gains && costs) || call.Fail(error::cashFlowsOneSided, function);
}

bool netPresentValue(FLCall& call) {
  return FLReturnScaled(call, discounted(call[1].items(), call[0].amount(), &FLRunValue::scaled));
}

bool internalRate(FLCall& call) {
  const CashFlows flows = call[0].items();
  return requireBothSigns(call, "IRR", flows) &&
         returnRoot(call, FLIrrFunction(flows), amountOr(call, 1, kUsualGuess));
}

// Costs are financed from the start, and gains reinvested until the end.
bool modifiedInternalRate(FLCall& call) {
  const CashFlows flows = call[0].items();
  if (!requireBothSigns(call, "MIRR", flows)) return false;
  const double financed = 1 + call[1].amount(), reinvested = 1 + call[2].amount();
  const double last = double(flows.size() - 1);
  double gains = 0, costs = 0, period = 0;
  for (const FLRunValue& flow : flows) {
    if (flow.scaled() > 0) gains += flow.scaled() * std::pow(reinvested, last - period);
    if (flow.scaled() < 0) costs += flow.scaled() / std::pow(financed, period);
    ++period;
  }
  // Gains stand at the end and costs at the start, so the root over the periods between gives the
  // rate. Flows of -1000, 0 and 1210 give 1.21 to the power of 1/2, less 1, which is 0.1. The
  // scale cancels out.
  return FLReturnScaled(call, FLValueScale(std::pow(-gains / costs, 1 / last) - 1));
}

// ---- Depreciation: (cost, salvage, life, period)

bool straightLine(FLCall& call) {
  const double life = call[2].amount();
  // Only a life of 0 is refused, as it would be the divisor.
  if (life == 0) return call.ReportArgumentOutOfRange("SLN", 3);
  return FLReturnScaled(call, (call[0].scaled() - call[1].scaled()) / life);
}

bool sumOfYearsDigits(FLCall& call) {
  if (!requirePositive(call, "SYD", {2, 3})) return false;
  const double loss = call[0].scaled() - call[1].scaled(), life = call[2].amount(), period = call[3].amount();
  if (period > life) return call.Fail(error::argumentsOutOfRange, "SYD");
  // The years' digits add up to life * (life + 1) / 2, and each period takes its share, the
  // largest first. A loss of 600 over 3 periods is split into 300, 200 and 100.
  return FLReturnScaled(call, 2 * loss * (life - period + 1) / (life * (life + 1)));
}

bool decliningBalance(FLCall& call) {
  const double cost = call[0].scaled(), salvage = call[1].scaled();
  const double life = call[2].amount(), period = call[3].amount();
  if (cost < 0) return call.ReportArgumentOutOfRange("DDB", 1);
  if (salvage < 0) return call.ReportArgumentOutOfRange("DDB", 2);
  if (!requirePositive(call, "DDB", {2, 3, 4})) return false;
  if (period > life || cost < salvage) return call.Fail(error::argumentsOutOfRange, "DDB");

  const double share = amountOr(call, 4, kUsualFactor) / life;
  if (period > 1 && share >= 1) return call.ReturnNumber(0);  // The first period has taken all.
  const double bookValue = period > 1 ? cost * std::pow(1 - share, period - 1) : cost;
  // The value must not fall below salvage. With cost 1000, salvage 300 and life 5 the share is
  // 0.4. Period 3 starts at 360 and takes 60, not 144. Period 4 would start at 216, already below
  // salvage, and the inner maximum makes that 0.
  return FLReturnScaled(call, std::min(bookValue * share, std::max(bookValue - salvage, 0.0)));
}

using Id = FLFunctionId;
using Type = FLValueType;

// Arguments in brackets may be missing, so their functions read them with amountOr, scaledOrZero
// or readType.
constexpr FLBuiltin kFinanceFunctions[] = {
    FLPureFunction(Id::DDB, "NC NC N N [N]", Type::Number, decliningBalance),
    FLPureFunction(Id::FV, "N N NC [NC] [N]", Type::Number, futureValue),
    FLPureFunction(Id::IPmt, "N N N NC [NC] [N]", Type::Number, interestPayment),
    FLPureFunction(Id::IRR, "NCA [N]", Type::Number, internalRate),
    FLPureFunction(Id::MIRR, "NCA N N", Type::Number, modifiedInternalRate),
    FLPureFunction(Id::NPer, "N NC NC [NC] [N]", Type::Number, numberOfPeriods),
    FLPureFunction(Id::NPV, "N NCA", Type::Number, netPresentValue),
    FLPureFunction(Id::Pmt, "N N NC [NC] [N]", Type::Number, payment),
    FLPureFunction(Id::PPmt, "N N N NC [NC] [N]", Type::Number, principalPayment),
    FLPureFunction(Id::PV, "N N NC [NC] [N]", Type::Number, presentValue),
    FLPureFunction(Id::Rate, "N NC NC [NC] [N] [N]", Type::Number, interestRate),
    FLPureFunction(Id::SLN, "NC NC N", Type::Number, straightLine),
    FLPureFunction(Id::SYD, "NC NC N N", Type::Number, sumOfYearsDigits),
};

}  // namespace

std::span<const FLBuiltin> FLFinanceFunctions() {
  return kFinanceFunctions;
}

}  // namespace vr
