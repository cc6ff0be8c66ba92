/*
 * Checks what summaries give, above all against a second, plainer calculation. The main test puts
 * random rows through a whole report, walks its groups and compares each result with expected,
 * which starts from the rows that belong to the group. Loose leaves the totaller out and adds
 * values straight to one summary, for edge cases, texts, exact decimals and comparisons. The last
 * tests look at when a summary may be merged from a deeper level, at percentages of 0, and at the
 * arena's blocks.
 */
#include <numeric>
#include <random>

#include "framework/base/text.h"
#include "totalled.h"

using namespace vr;
using enum FieldType;

namespace {

using Maybe = std::optional<long double>;
// An empty x or y stands for a null in the column.
struct Row {
  int outer, inner;
  Maybe x, y;
};

// By the textbook, in two passes, in the units that a person sees.
Maybe expected(VRSummaryType operation, size_t n, const std::vector<Row>& rows) {
  std::vector<long double> x, y;
  // Relies on the operations with two fields standing next to one another in the enum. They skip a
  // row if either value is null, the others look at x alone.
  const bool paired = operation >= vrSTDCorrelation && operation <= vrSTDWeightedAvg;
  for (const Row& row : rows)
    if (row.x && (row.y || !paired)) {
      x.push_back(*row.x);
      // The 0 only keeps y as long as x, since moment(y, y) below is worked out for every
      // operation that gets there.
      y.push_back(row.y.value_or(0));
    }
  std::map<long double, size_t> frequencies;
  for (auto value : x) ++frequencies[value];
  const size_t count = x.size();
  // Counts of nothing are 0, the other results of nothing are null. After these lines count is at
  // least 1, which the divisions and sorted.back() need.
  if (operation == vrSTCount) return count;
  if (operation == vrSTDistinctCount) return frequencies.size();
  if (!count) return {};

  auto sum = [](auto& values) {
    return std::accumulate(values.begin(), values.end(), 0.0L);
  };
  auto moment = [&](auto& a, auto& b) {
    long double total = 0;
    for (size_t i = 0; i < count; ++i) total += (a[i] - sum(a) / count) * (b[i] - sum(b) / count);
    return total;
  };
  std::vector<long double> sorted = x;
  std::ranges::sort(sorted);
  auto percentile = [&](size_t p) {
    // Ranks begin at 1 and are held within the list. For 1, 2, 3, 4 and p = 50 the rank is 5 * 50
    // / 100 = 2.5, so the result is the mean of the second and third value, 2.5. A whole rank
    // takes the same value twice.
    const long double rank = std::clamp<long double>((count + 1) * p / 100.0L, 1, count);
    return (sorted[size_t(std::floor(rank)) - 1] + sorted[size_t(std::ceil(rank)) - 1]) / 2;
  };
  std::vector<std::pair<long double, size_t>> common(frequencies.begin(), frequencies.end());
  // The map has the values in ascending order and the sort is stable, so of equally frequent
  // values the smallest comes first.
  std::ranges::stable_sort(common, [](auto& a, auto& b) { return a.second > b.second; });
  // A single value has a sample variance of 0, where the formula would divide by 0.
  const long double sample = count > 1 ? moment(x, x) / (count - 1) : 0,
                    spreads = moment(x, x) * moment(y, y);
  switch (operation) {
    case vrSTSum: return sum(x);
    case vrSTAverage: return sum(x) / count;
    case vrSTSampleVariance: return sample;
    case vrSTSampleStandardDeviation: return std::sqrt(sample);
    case vrSTMaximum: return sorted.back();
    case vrSTMinimum: return sorted.front();
    case vrSTPopVariance: return moment(x, x) / count;
    case vrSTPopStandardDeviation: return std::sqrt(moment(x, x) / count);
    // If all x or all y are equal, there is no correlation to give.
    case vrSTDCorrelation: return spreads ? Maybe(moment(x, y) / std::sqrt(spreads)) : Maybe();
    case vrSTDCovariance: return moment(x, y) / count;
    case vrSTDWeightedAvg:
      return sum(y) ? Maybe(std::inner_product(x.begin(), x.end(), y.begin(), 0.0L) / sum(y)) : Maybe();
    case vrSTDMedian: return percentile(50);
    case vrSTDPercentile: return percentile(n);
    // Equal values each take a place: of 9, 1, 9 the second largest is 9.
    case vrSTDNthLargest: return n <= count ? Maybe(sorted[count - n]) : Maybe();
    case vrSTDNthSmallest: return n <= count ? Maybe(sorted[n - 1]) : Maybe();
    case vrSTDMode: return common[0].first;
    case vrSTDNthMostFrequent: return n <= common.size() ? Maybe(common[n - 1].first) : Maybe();
    // vrSTDPercentage would end up here, so callers must leave it out. FAIL leaves the test case;
    // the return only satisfies the compiler.
    default: FAIL("What does operation " << operation << " give?"); return {};
  }
}

// The group (0, 0) has only nulls, (0, 1) one value, all of 3 only nulls.
std::vector<Row> sampleRows(int base) {
  std::vector<Row> rows = {{0, 0, {}, 1}, {0, 0, {}, {}}, {0, 1, base, 2}, {3, 0, {}, {}}};
  // A fixed seed, so that a failure comes again with the same rows.
  std::mt19937 random(3);
  auto maybe = [&](int value) {
    return random() % 6 ? Maybe(value) : Maybe();
  };
  // Random rows have an outer of 0 to 2 and an inner of 2 to 5, so they never fall into the groups
  // prepared above. About one value in six is null.
  while (rows.size() < 120)
    rows.push_back({int(random() % 3), int(2 + random() % 4), maybe(base + int(random() % 15) - 4),
                    maybe(base / 2 + int(random() % 5))});
  return rows;
}

MemoryRows inMemory(const std::vector<Row>& rows) {
  std::vector<std::vector<ValueBytes>> values;
  // X goes in as whole numbers, Y in hundredths, as a Number column holds them.
  for (const Row& row : rows)
    values.push_back({ValueBytes::Of(row.outer), ValueBytes::Of(row.inner),
                      row.x ? ValueBytes::Of(int32_t(*row.x)) : ValueBytes(),
                      row.y ? ValueBytes::Of(double(*row.y * 100)) : ValueBytes()});
  return makeRows(Totalled::describe({{"Outer", Int32s}, {"Inner", Int32s}, {"X", Int32s}, {"Y", Number}}),
                  values);
}

void checkResult(const SubtotalHandle& group, const RDFieldDefinition& summary, Maybe wanted) {
  Ref<DSDataValue> value;
  must(group->GetSummaryValue(summary, value));
  // Whether there is a value is settled first: a 0 in place of a null is a failure, too.
  REQUIRE(bool(value) == wanted.has_value());
  const void* bytes = nullptr;
  if (!value || value->GetValuePtr(bytes)) return;
  // Results come in hundredths, expected values do not. Approx allows 1e-11 of 1 plus the larger
  // magnitude, so results near 0 have some room as well.
  CHECK(DSDataValue::ToDouble(summary.GetValueType(), bytes) / 100 ==
        doctest::Approx(double(*wanted)).epsilon(1e-11));
}

// One summary outside a totaller.
class Loose {
 public:
  // The report with its single null row is there only to make the field's definition; its records
  // are not used.
  Loose(FieldType type, VRSummaryType operation, uint16_t n = 0) : report_("VALUES (NULL)", {{"X", type}}) {
    field = &report_.total(0, {&report_.column("X"), operation, nullptr, n});
    infos_->Add(*field, QMStrCmpI);
  }
  OwnedSummaries of(const std::vector<ValueBytes>& values) const {
    OwnedSummaries summaries(*infos_);
    // There is no second value here, so this does not suit operations with two fields.
    for (auto& value : values) must(summaries.array.AddValue(0, value.data(), nullptr, summaries.arena));
    return summaries;
  }
  RDSummaryFieldDefinition* field;

 private:
  Totalled report_;
  Ref<DSSummaryInfoList> infos_ = makeRef<DSSummaryInfoList>();
};

std::vector<ValueBytes> numbers(const std::vector<int32_t>& all) {
  std::vector<ValueBytes> values;
  for (int32_t value : all) values.push_back(ValueBytes::Of(value));
  return values;
}
std::vector<ValueBytes> texts(const Texts& all) {
  std::vector<ValueBytes> values;
  for (auto& text : all) values.push_back(ValueBytes::OfText(text));
  return values;
}
std::string resultOf(const OwnedSummaries& summaries) {
  return Totalled::shown(summaries.array.GetValueAt(0));
}

}  // namespace

TEST_CASE("All operations give the same from records, merged over two levels, and among others") {
  struct Case {
    const char* how;
    std::vector<uint16_t> levels;
    bool others = false;
  };
  // With several levels filled, an upper summary can be made from deeper ones; with one level
  // there is nothing to merge, so it has to come from the records.
  const Case cases[] = {{"the report from records", {0}},
                        {"outer groups from records", {1}},
                        {"merged over two levels", {0, 1, 2}},
                        {"merged past a level", {0, 2}},
                        {"merged into others", {0, 1, 2}, true}};
  // Around a billion the values still differ by 14 at most. Their squares add up to about 1e20,
  // where neighbouring doubles are 16384 apart, while the squared deviations make only some
  // thousands. A variance taken from a plain sum of squares would be lost.
  for (int base : {0, 1'000'000'000})
    for (const Case& c : cases) {
      const std::vector<Row> rows = sampleRows(base);
      Totalled report(inMemory(rows));
      report.groupBy("Outer");
      report.groupBy("Inner");
      RDFieldDefinition &x = report.column("X"), &y = report.column("Y");
      std::vector<RDSummaryFieldDefinition*> summaries[3], percentages(3);
      for (uint16_t level : c.levels) {
        for (size_t i = 0; i < enumSize<VRSummaryType>(); ++i) {
          const auto operation = VRSummaryType(i);
          // A percentage needs two summaries as operands and not a column, so it is made
          // separately below.
          if (operation == vrSTDPercentage) continue;
          const SummaryKind& kind = summaryKindOf(operation);
          const uint16_t n = kind.argument != SummaryArgument::Parameter ? 0
                             : operation == vrSTDPercentile              ? 30
                                                                         : 3;
          summaries[level].push_back(
              &report.total(level, {&x, operation, kind.hasSecondField() ? &y : nullptr, n}));
        }
        // The first operation of each level is the sum, which is what the check of percentages
        // below counts on.
        if (level && !summaries[0].empty())
          percentages[level] = &report.total(level, {summaries[level][0], vrSTDPercentage, summaries[0][0]});
      }
      // Ranked by their own number with one to keep, group 0 stays and 1, 2 and 3 are merged into
      // the group of others.
      if (c.others)
        report.rankBy(report.total(1, {&report.column("Outer"), vrSTMinimum}), vrAscendingOrder, 1);

      // A std::function, as it calls itself. The rows come by value: each group cuts its own copy
      // down, and its children start from what is left.
      std::function<void(const SubtotalHandle&, std::vector<Row>)> check = [&](auto& group, auto own) {
        const uint16_t level = group->GetLevel();
        const void* value;
        must(group->GetGroupValue(value));
        if (value)
          std::erase_if(own,
                        [&](Row r) { return (level == 1 ? r.outer : r.inner) != valueAs<int32_t>(value); });
        else if (level)
          std::erase_if(own, [](Row r) { return r.outer == 0; });
        for (auto* summary : summaries[level]) {
          INFO(std::string(c.how), ", around ", base, ", level ", level, ": ", summary->GetFormulaName());
          checkResult(group, *summary,
                      expected(summary->GetSummaryOperation(), summary->GetOperationParameter(), own));
        }
        // A share of the sum over all rows, whatever the level. A group with only nulls has no sum
        // and so no percentage.
        if (const Maybe sum = expected(vrSTSum, 0, own); percentages[level])
          checkResult(group, *percentages[level],
                      sum ? Maybe(*sum / *expected(vrSTSum, 0, rows) * 100) : sum);
        for (auto& child : report.children(*group)) check(child, own);
      };
      report.whereverKept([&] { check(report.group(), rows); });
    }
}

TEST_CASE("Results at the edges") {
  struct Case {
    VRSummaryType operation;
    uint16_t n;
    std::vector<int32_t> values;
    const char* hundredths;
  };
  std::vector<int32_t> upTo99(99);
  std::iota(upTo99.begin(), upTo99.end(), 1);
  // Whole numbers come out in hundredths: the median of 4, 1, 3, 2 is 2.5 and shows as 250. In the
  // case of upTo99 the rank is (99 + 1) * 7 / 100, exactly 7; if it came out slightly higher, the
  // mean with the next value would give 750.
  const Case cases[] = {
      {vrSTSum, 0, {1, 2}, "300"},
      {vrSTSum, 0, {0, 0}, "0"},
      {vrSTSum, 0, {}, "null"},
      {vrSTAverage, 0, {}, "null"},
      {vrSTCount, 0, {}, "0"},
      {vrSTDistinctCount, 0, {}, "0"},
      {vrSTDistinctCount, 0, {3, 5, 3}, "2"},
      {vrSTSampleVariance, 0, {7}, "0"},
      {vrSTSampleVariance, 0, {100'000'001, 100'000'002, 100'000'003}, "100"},
      {vrSTDMedian, 0, {4, 1, 3, 2}, "250"},
      {vrSTDMedian, 0, {1, 2, 2, 3}, "200"},
      {vrSTDPercentile, 0, {5, 9, 7}, "500"},
      {vrSTDPercentile, 100, {5, 9, 7}, "900"},
      {vrSTDPercentile, 7, upTo99, "700"},  // 700 * 0.01 is not 7
      {vrSTDMode, 0, {2, 2, 1, 1}, "100"},
      {vrSTDNthLargest, 2, {9, 1, 9}, "900"},
      {vrSTDNthLargest, 4, {9, 1, 9}, "null"},
      {vrSTDNthMostFrequent, 3, {9, 1, 9}, "null"},
  };
  for (const Case& c : cases) {
    INFO("operation ", int(c.operation), " with ", c.n);
    CHECK(resultOf(Loose(Int32s, c.operation, c.n).of(numbers(c.values))) == c.hundredths);
  }
}

TEST_CASE("A sum of decimal numbers is one too, in whichever order they come") {
  std::mt19937 random(4);
  for (int round = 0; round < 50; ++round) {
    std::vector<ValueBytes> values;
    // Kept in whole numbers, so the expected sum has no rounding of its own; 40 values below
    // 100000 stay far within 32 bits.
    int32_t thousandths = 0;
    for (int i = 0; i < 40; ++i) {
      const auto value = int32_t(random() % 100'000);
      thousandths += value;
      values.push_back(ValueBytes::Of(value / 10.0));  // in hundredths
    }
    for (auto [operation, count] : {std::pair{vrSTSum, 1}, {vrSTAverage, 40}}) {
      const OwnedSummaries summaries = Loose(Number, operation).of(values);
      // Compared exactly, without a tolerance: the result must be the double nearest to the
      // decimal one, and adding tenths as doubles would drift away from it.
      CHECK(valueAs<double>(summaries.array.GetResult(0).data()) == thousandths / (10.0 * count));
    }
  }
}

TEST_CASE("A summary of texts can be read at any time, copied, finished and reset") {
  struct Case {
    VRSummaryType operation;
    uint16_t n;
    const char *ofFour, *ofAll, *afterReset;
  };
  // Texts compare without regard to case, so Apple and APPLE are one value, and fig, FIG and Fig
  // another. That makes 3 distinct ones of the first four and 4 of all seven. After the reset only
  // x is there, so a second or third value is null.
  const Case cases[] = {
      {vrSTMaximum, 0, "pear tree garden", "zebra", "x"},
      {vrSTMinimum, 0, "Apple", "Apple", "x"},  // of equal ones the first
      {vrSTCount, 0, "4", "7", "1"},
      {vrSTDistinctCount, 0, "3", "4", "1"},
      {vrSTDNthLargest, 2, "fig", "pear tree garden", "null"},
      {vrSTDNthSmallest, 3, "fig", "fig", "null"},
      {vrSTDMode, 0, "Apple", "fig", "x"},
      {vrSTDNthMostFrequent, 2, "fig", "Apple", "null"},
  };
  for (const Case& c : cases) {
    INFO("operation ", int(c.operation));
    const Loose summary(String, c.operation, c.n);
    OwnedSummaries live = summary.of(texts({"pear tree garden", "Apple", "fig", "APPLE"}));
    CHECK(resultOf(live) == c.ofFour);
    // Taken before more texts arrive and checked after live was reset, so it must not share
    // anything that changes with live.
    OwnedSummaries copy = live;
    for (const char* text : {"FIG", "zebra", "Fig"}) {
      must(live.array.AddValue(0, text, nullptr, live.arena));
      // The result is not looked at; reading between two values must leave the later ones right.
      resultOf(live);
    }
    CHECK(resultOf(live) == c.ofAll);
    must(live.array.ResetSummary(*summary.field, live.arena));
    must(live.array.AddValue(0, "x", nullptr, live.arena));
    CHECK(resultOf(live) == c.afterReset);
    copy.array.Finish(copy.arena);
    // A finished summary has to survive being copied as well.
    CHECK(resultOf(OwnedSummaries(copy)) == c.ofFour);
  }
}

TEST_CASE("Groups compare by a summary") {
  auto compare = [](FieldType type, VRSummaryType operation, auto a, auto b) {
    const Loose summary(type, operation);
    return summary.of(a).array.Compare(summary.of(b).array, *summary.field);
  };
  // No value sorts below any number, even below -5, where a 0 would sort above.
  CHECK(compare(Int32s, vrSTSum, numbers({}), numbers({-5})) == -1);
  CHECK(compare(Int32s, vrSTSum, numbers({}), numbers({})) == 0);
  CHECK(compare(Int32s, vrSTDistinctCount, numbers({1, 2}), numbers({3, 3, 3})) == 1);
  CHECK(compare(Int32s, vrSTMinimum, numbers({1}), numbers({2})) == -1);
  CHECK(compare(String, vrSTMaximum, texts({"a"}), texts({"b"})) == -1);
  CHECK(compare(String, vrSTMinimum, texts({"a"}), texts({"b"})) == 1);  // the smaller text counts as greater
}

TEST_CASE("A deeper summary is taken over only if it holds all that is needed") {
  Totalled report("VALUES (1, 10, 1, 3), (1, 20, 1, 1), (1, 30, 2, 0), (2, 5, 1, 1)",
                  {{"Group", Int32s}, {"X", Currency}, {"A", Int32s}, {"B", Int32s}});
  report.groupBy("Group");
  RDFieldDefinition &x = report.column("X"), &a = report.column("A"), &b = report.column("B");
  report.total(1, {&x, vrSTDWeightedAvg, &a});
  report.total(1, {&x, vrSTDNthLargest, nullptr, 2});
  report.total(1, {&x, vrSTDMode});
  struct Case {
    RDSummaryFieldDefinition& summary;
    SummaryFeed feed;
    const char* result;
  };
  // By A the weights are 1, 1, 2, 1 and give 95 / 5 = 19; by B they are others, so the deeper
  // average is of no use. The groups keep their two largest values, 30 and 20, and 5. That is
  // enough for the largest of all, but the third largest would come out as 5 and not 10.
  const Case cases[] = {
      {report.total(0, {&x, vrSTDWeightedAvg, &a}), SummaryFeed::Merged, "19"},
      {report.total(0, {&x, vrSTDWeightedAvg, &b}), SummaryFeed::Records, "11"},
      {report.total(0, {&x, vrSTDNthLargest, nullptr, 1}), SummaryFeed::Merged, "30"},
      {report.total(0, {&x, vrSTDNthLargest, nullptr, 3}), SummaryFeed::Records, "10"},
      {report.total(0, {&x, vrSTDMode}), SummaryFeed::Merged, "5"},
      {report.total(0, {&x, vrSTDMedian}), SummaryFeed::Records, "15"},  // it cannot share the mode's list
  };
  const DSSummaryInfoList& infos = report.totaller().GetInfo().GetSubtotalInfo(0).GetSummaries();
  for (const Case& c : cases) {
    INFO(c.summary.GetFormulaName());
    CHECK(infos[*infos.Find(&c.summary)].GetFeed() == c.feed);
    CHECK(report.shown(report.group(), c.summary) == c.result);
  }
}

TEST_CASE("A percentage of a total of 0 has no value") {
  Totalled report("VALUES (1, 5), (2, -5)", {{"Group", Int32s}, {"X", Currency}});
  report.groupBy("Group");
  RDFieldDefinition& x = report.column("X");
  auto& percentage = report.total(1, {&report.total(1, {&x}), vrSTDPercentage, &report.total(0, {&x})});
  // The group itself has a sum of 5, but 5 and -5 make a total of 0.
  CHECK(report.shown(report.group({0}), percentage) == "null");
}

TEST_CASE("An arena takes blocks as it needs them, and uses again what it is given back") {
  DSTotallerArena arena;
  // The first block has room for exactly 1021 doubles, so the next one shows that a second block
  // is opened.
  for (int i = 0; i < 1021; ++i) arena.Make<double>();
  CHECK(arena.GetBlockCount() == 1);
  arena.Make<double>();
  CHECK(arena.GetBlockCount() == 2);

  void* borrowed = arena.Borrow(100);
  arena.GiveBack(borrowed, 100);
  // The same address for 128 bytes as for 100: what is given back serves a larger request of the
  // same rounded size.
  CHECK(arena.Borrow(128) == borrowed);

  arena.Reuse();
  // Back to one block, and the next value fits into it without a new one.
  CHECK(arena.GetBlockCount() == 1);
  CHECK(*arena.Make<double>(1.5) == 1.5);
  CHECK(arena.GetBlockCount() == 1);
}
