/*
 * Checks when a SharedValueArray resets a running total, when it counts a record, and when it has
 * a value to give. Row answers the conditions with fixed values, and Diary takes the place of the
 * real results and writes down what the array asks of it. MatchAll is the driving call: it puts a
 * Row to the conditions of a Total and passes the outcome on to the Diary, whose text the tests
 * then compare.
 */
#include "report/fields/running_totals.h"

#include "framework/base/error.h"

using namespace vr;
using When = RunningTotal::When;

namespace {

struct Total final : RunningTotal {
  // A default Condition is no condition: as reset it does not fire, and as evaluate it lets each
  // record count.
  Condition reset, evaluate;
  Condition ResetsWhen() const override { return reset; }
  Condition CountsWhen() const override { return evaluate; }
};

struct Row final : RunningTotalRecord {
  Row(char name, bool changed, int groupLevel, bool formula)
      : name(name), changed(changed), groupLevel(groupLevel), formula(formula) {}
  ErrorCode GetValue(const QMObject&, Ref<DSDataValue>&) override { return 0; }
  bool HasChanged(const QMObject&) override { return changed; }
  bool BeginsGroup(int& level) override { return (level = groupLevel) != 0; }
  bool Holds(const QMObject&) override { return formula; }
  char name;
  bool changed;
  int groupLevel;
  bool formula;
};

// Notes the names of the records that it is given, and "|" for each reset.
struct Diary : RunningTotalResults {
  ErrorCode Init(std::span<RunningTotal* const> given) override {
    SetInfos(given);
    made = !totals.empty();
    return 0;
  }
  void SetInfos(std::span<RunningTotal* const> given) override { totals.assign(given.begin(), given.end()); }
  bool HasResults() const override { return made; }
  int32_t GetSize() const override { return int32_t(totals.size()); }
  RunningTotal* GetOperation(int32_t index) const override { return totals.at(size_t(index)); }
  ErrorCode AddRecord(int32_t, RunningTotalRecord& record) override {
    text += static_cast<Row&>(record).name;
    return failure;
  }
  ErrorCode ResetSummary(const RunningTotal&) override {
    text += '|';
    return 0;
  }
  ErrorCode GetResult(const RunningTotal&, DSDataValue*& value, bool) override {
    value = reinterpret_cast<DSDataValue*>(this);  // never looked into
    return 0;
  }
  std::unique_ptr<RunningTotalResults> CreateEmpty() const override { return std::make_unique<Diary>(); }
  std::unique_ptr<RunningTotalResults> Clone() const override { return std::make_unique<Diary>(*this); }

  std::vector<RunningTotal*> totals;
  bool made = false;
  std::string text;
  ErrorCode failure;
};

struct Totals {
  Diary* diary = new Diary;
  // The array owns the diary, so the raw pointer is good while values lives. The pointer must be
  // declared first, because values is initialized from it.
  SharedValueArray values{std::unique_ptr<Diary>(diary)};
};

}  // namespace

TEST_CASE("Running totals are reset, then counted, as their conditions say") {
  const QMObject object;
  Row rows[] = {
      // name, field changed, group that begins, formula
      {'a', true, 1, false}, {'b', false, 0, true}, {'c', true, 2, false},
      {'d', false, 1, true}, {'e', true, 0, false},
  };
  // A reset at level 2 also fires when the outer level 1 begins. In the last case a and d begin
  // level 1 and c begins level 2, so each brings a bar; a, c and e have changed and count, which
  // gives |a|c|e. A formula condition without a formula does not hold.
  const struct {
    RunningTotal::Condition reset, evaluate;
    const char* counted;
  } cases[] = {
      {{}, {}, "abcde"},
      {{}, {When::FieldChanges, &object}, "ace"},
      {{}, {When::FormulaHolds, &object}, "bd"},
      {{}, {When::FormulaHolds, nullptr}, ""},
      {{When::GroupChanges, nullptr, 1}, {}, "|abc|de"},
      {{When::GroupChanges, nullptr, 2}, {When::FieldChanges, &object}, "|a|c|e"},
  };
  for (auto& c : cases) {
    Total total;
    total.reset = c.reset;
    total.evaluate = c.evaluate;
    Totals totals;
    REQUIRE(!totals.values.Init(std::array<RunningTotal*, 1>{&total}));
    for (Row& row : rows) CHECK(!totals.values.MatchAll(row));
    CHECK(totals.diary->text == c.counted);
  }
}

TEST_CASE("Running totals have values only with results, and stop at a failure") {
  Total first, second;
  RunningTotal* both[] = {&first, &second};
  Row row('a', false, 0, false);
  auto hasValue = [&](SharedValueArray& values) {
    // Starts as a non-null pointer, so that a null can come only from Lookup.
    DSDataValue* value = reinterpret_cast<DSDataValue*>(&row);
    CHECK(!values.Lookup(first, value));
    return value != nullptr;
  };
  Totals totals;
  CHECK(totals.values.Init({}) == error::notImplemented);
  // SetInfos names the totals without making results, so MatchAll succeeds and notes nothing.
  totals.values.SetInfos(both);
  CHECK((!hasValue(totals.values) && !totals.values.MatchAll(row) && totals.diary->text.empty()));
  CHECK((!totals.values.Init(both) && hasValue(totals.values)));

  SharedValueArray copy(totals.values);
  CHECK((copy.GetOperation(1) == &second && !hasValue(copy)));

  // There are two totals, so a run that went on would note aa; the single a shows that the first
  // failure ends it.
  totals.diary->failure = error::notSupported;
  CHECK(totals.values.MatchAll(row) == error::notSupported);
  CHECK(totals.diary->text == "a");
}
