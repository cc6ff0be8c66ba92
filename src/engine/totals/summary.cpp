#include "engine/totals/summary.h"

#include "engine/totals/summary_values.h"

namespace vr {
namespace {

// A summary whose whole state is a few sums: Sums has add, merge and result.
template <class Sums>
class SumsSummary final : public DSSummary {
 public:
  void AddValue(const DSSummaryInfo& info, const void* value, const void* second, DSTotallerArena&) override {
    sums_.add(info.ToNumber(value), second ? info.SecondToNumber(second) : 0);
  }
  void Merge(const DSSummary& other, const DSSummaryInfo&, DSTotallerArena&) override {
    sums_.merge(static_cast<const SumsSummary&>(other).sums_);
  }
  SummarySlot GetResult(const DSSummaryInfo& info) const override {
    return sums_.result(info.GetOperation());
  }
  void Reset(DSTotallerArena&) override { sums_ = {}; }

 private:
  Sums sums_;
};

struct WeightedMean {
  double weights = 0, sum = 0;

  void add(double x, double weight) { merge({weight, weight * x}); }
  void merge(const WeightedMean& other) {
    weights += other.weights;
    sum += other.sum;
  }
  SummarySlot result(VRSummaryType) const {
    return weights == 0 ? SummarySlot{} : SummarySlot::OfNumber(sum / weights);
  }
};

// Sums over the distances of values from the first one. The squares of the values themselves would drown
// small differences between large values.
struct Spread {
  double count = 0, origin = 0, sum = 0, squares = 0;

  void add(double x, double = 0) { merge({1, x}); }
  void merge(const Spread& other) {
    if (count == 0) origin = other.origin;
    const double shift = other.origin - origin;
    count += other.count;
    sum += other.sum + other.count * shift;
    squares += other.squares + (2 * other.sum + other.count * shift) * shift;
  }
  // Rounding may leave a little less than 0, hence std::abs.
  double squaresAboutMean() const { return std::abs(squares - sum * sum / count); }

  SummarySlot result(VRSummaryType operation) const {
    if (count == 0) return {};
    const bool ofSample = operation == vrSTSampleVariance || operation == vrSTSampleStandardDeviation;
    const bool root = operation == vrSTSampleStandardDeviation || operation == vrSTPopStandardDeviation;
    const double freedom = count - ofSample;
    // Squares of hundredths count ten-thousandths, so a variance is divided once more. Their root counts
    // hundredths.
    const double variance = freedom == 0 ? 0 : squaresAboutMean() / freedom;
    return SummarySlot::OfNumber(root ? std::sqrt(variance) : variance / kNumberScale);
  }
};

struct JointSpread {
  Spread x, y;
  double products = 0;

  void add(double first, double second) { merge({{1, first}, {1, second}}); }
  void merge(const JointSpread& other) {
    x.merge(other.x);
    y.merge(other.y);
    const double shiftX = other.x.origin - x.origin, shiftY = other.y.origin - y.origin;
    products +=
        other.products + shiftX * other.y.sum + shiftY * other.x.sum + other.x.count * shiftX * shiftY;
  }
  SummarySlot result(VRSummaryType operation) const {
    if (x.count == 0) return {};
    const double aboutMeans = products - x.sum * y.sum / x.count;
    if (operation == vrSTDCovariance) return SummarySlot::OfNumber(aboutMeans / x.count / kNumberScale);
    const double spreads = std::sqrt(x.squaresAboutMean() * y.squaresAboutMean());
    return spreads == 0 ? SummarySlot{} : SummarySlot::OfNumber(aboutMeans / spreads * kNumberScale);
  }
};

using DSWeightedAvgSummary = SumsSummary<WeightedMean>;
using DSVarianceSummary = SumsSummary<Spread>;          // and standard deviation
using DSCorrelationSummary = SumsSummary<JointSpread>;  // and covariance

// Among equal values the first one stays.
class DSMaxMinSummary final : public DSSummary {
 public:
  void AddValue(const DSSummaryInfo& info, const void* value, const void*, DSTotallerArena& arena) override {
    offer(info, KeptValue(info, value).bytes, arena);
  }
  void Merge(const DSSummary& other, const DSSummaryInfo& info, DSTotallerArena& arena) override {
    const ArenaValue& extreme = static_cast<const DSMaxMinSummary&>(other).extreme_;
    if (extreme.data()) offer(info, extreme.bytes(), arena);
  }
  SummarySlot GetResult(const DSSummaryInfo& info) const override { return resultOf(info, extreme_.data()); }
  void Reset(DSTotallerArena& arena) override { extreme_.release(arena); }

 private:
  void offer(const DSSummaryInfo& info, std::string_view kept, DSTotallerArena& arena) {
    if (extreme_.data()) {
      const int order = info.CompareKept(kept.data(), extreme_.data());
      if (info.GetOperation() == vrSTMaximum ? order <= 0 : order >= 0) return;
    }
    std::exchange(extreme_, ArenaValue(arena, kept)).release(arena);
  }

  ArenaValue extreme_;
};

template <class Summary>
DSSummary* create(DSTotallerArena& arena, const DSSummaryInfo&) {
  return arena.Make<Summary>();
}

}  // namespace

// clang-format off
constinit const std::array<SummaryMethod, enumSize<VRSummaryType>()> kSummaryMethods =
    std::to_array<SummaryMethod>({
    {nullptr},                        // sum
    {nullptr},                        // average
    {create<DSVarianceSummary>},      // sample variance
    {create<DSVarianceSummary>},      // sample standard deviation
    {create<DSMaxMinSummary>},        // maximum
    {create<DSMaxMinSummary>},        // minimum
    {nullptr},                        // count
    {create<DSVarianceSummary>},      // population variance
    {create<DSVarianceSummary>},      // population standard deviation
    {createDistinctCount},            // distinct count
    {create<DSCorrelationSummary>},   // correlation
    {create<DSCorrelationSummary>},   // covariance
    {create<DSWeightedAvgSummary>},   // weighted average
    {createPercentile, true},         // median
    {createPercentile, true},         // percentile
    {createNthLargestSmallest},       // nth largest
    {createNthLargestSmallest},       // nth smallest
    {createNthMostFrequent, true},    // mode
    {createNthMostFrequent, true},    // nth most frequent
    {nullptr},                        // percentage: from finished results
});
// clang-format on

}  // namespace vr
