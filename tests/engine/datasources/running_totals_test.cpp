/*
 * Checks the values that running totals show over the records of the Orders fixture. showRunning()
 * turns two short texts into the conditions for counting a record and for starting anew, and puts
 * the total into the report. The tests read its column in record order and compare it with one
 * line of text, where "-" stands for no value. The last two clone a reader's shared values on the
 * way, since these carry the state of the total.
 */
#include <malloc.h>

#include "orders.h"

using namespace vr;

namespace {

// A field, the level of a group, or a formula; nothing: no condition.
Ref<RDRunningTotalCondition> condition(Orders& orders, std::string_view text) {
  if (text.empty()) return makeRef<RDRunningTotalCondition>();
  // The single character is looked for before a formula: "2" is group level 2, while "1 / ..." is
  // longer and becomes a formula.
  const auto kind = text.starts_with("O.") ? vrRTEvalOnChangeOfField
                    : text.size() == 1     ? vrRTEvalOnChangeOfGroup
                                           : vrRTEvalOnFormula;
  auto made = makeRef<RDRunningTotalCondition>(kind);
  if (kind == vrRTEvalOnChangeOfField) made->SetConditionField(&orders.field(text));
  if (kind == vrRTEvalOnChangeOfGroup)
    made->SetGroupArea(orders.definition().GetAreaPairForLevel(text[0] - '0'));
  if (kind == vrRTEvalOnFormula)
    made->SetConditionFormula(
        &orders.addFormula("When", std::string(text), {FLFormulaKind::RunningTotalCondition}));
  return made;
}

RDFieldDefinition& showRunning(Orders& orders, VRSummaryType operation, std::string_view counts = "",
                               std::string_view resets = "") {
  RDRunningTotalFieldDefinition* total = nullptr;
  must(orders.fields().GetRunningTotalField({&orders.field("O.Amount"), operation}, "Run",
                                            condition(orders, counts), condition(orders, resets), total));
  return orders.show(*total);
}

}  // namespace

// With "2" for counting, only the first record of a city is added, 50, 10, 3 and 2, which gives 50
// 60 60 63 63 65 65. A null adds nothing, but shows as no value where the total has just started
// anew, as with O.Shipped.
TEST_CASE("Running totals count and start anew as their conditions say") {
  const struct {
    VRSummaryType operation;
    const char *counts, *resets, *expected;
  } cases[] = {
      // The amounts are 50 | 10 4, 3 7 | 2 null.
      {vrSTSum, "", "", "50 60 64 67 74 76 76"},
      {vrSTSum, "", "1", "50 10 14 17 24 2 2"},
      {vrSTSum, "", "2", "50 10 14 3 10 2 2"},
      {vrSTSum, "2", "", "50 60 60 63 63 65 65"},
      {vrSTSum, "O.Country", "", "50 60 60 60 60 62 62"},
      {vrSTSum, "", "O.Shipped", "50 60 4 3 7 9 -"},
      {vrSTSum, "{O.Amount} < 5", "", "- - 4 7 7 9 9"},
      // Conditions with a summary are evaluated while printing. One that fails does not hold.
      {vrSTSum, "1 / ({O.Id} - 3 + 0 * Count({O.Id})) <> 0", "", "50 60 64 64 71 73 73"},
      {vrSTSum, "", "{O.Id} = 4 and Sum({O.Amount}) > 0", "50 60 4 7 14 16 16"},
      {vrSTCount, "", "1", "1 1 2 3 4 1 1"},
      {vrSTMinimum, "", "", "50 10 4 3 3 2 2"},
      {vrSTDMedian, "", "", "50 30 10 7 7 5 5"},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Orders orders;
    orders.groupByCountryAndCity();
    CHECK(orders.column(showRunning(orders, c.operation, c.counts, c.resets)) == c.expected);
  }
}

TEST_CASE_FIXTURE(Orders, "The first record counts on a change of field, also where that is null") {
  db.execute("UPDATE o SET city = NULL WHERE id = 1");
  // The 10 of the first record must be in, though its null city equals a remembered value that
  // starts out as null.
  CHECK(column(showRunning(*this, vrSTSum, "O.City")) == "10 12 15 19 19 69 76");
}

TEST_CASE_FIXTURE(Orders, "A running total has a previous value but no next one, and formulas read it") {
  RDFieldDefinition& total = showRunning(*this, vrSTSum, "", "O.Country");
  RDFieldDefinition& twice = show(addFormula("Twice", "{#Run} * 2"));
  // The second record shows 10 here although its own total starts anew at 2: a reset does not
  // clear the previous value.
  CHECK(column(total, RecordSlot::Previous) == "- 10 2 3 7 - 50");
  CHECK(column(total, RecordSlot::Next) == "- - - - - - -");
  CHECK(column(twice) == "20 4 6 14 - 100 14");
}

TEST_CASE_FIXTURE(Orders, "Clones of the running totals go their own ways, however long the run") {
  db.execute(R"(WITH RECURSIVE n(i) AS (SELECT 8 UNION ALL SELECT i + 1 FROM n WHERE i < 300)
                INSERT INTO o (id, cents) SELECT i, i * 37 % 101 * 100 FROM n)");
  RDFieldDefinition& distinct = showRunning(*this, vrSTDistinctCount);
  std::vector<std::pair<RecordPosition, std::shared_ptr<SharedValueArray>>> states;
  auto reader = open();
  walk(*reader, [&](DSRecordReader& r) {
    r.GetPositionInfo(states.emplace_back(RecordPosition(), r.GetSharedValues()->Clone()).first);
    return std::string();
  });
  auto inSql = [&](size_t records) {
    return db.query("SELECT count(DISTINCT cents) FROM o WHERE id <= " + std::to_string(records))[0][0];
  };
  // states[at] belongs to record at + 1, so after 298 ReadNext() reaches the last of the 300. 63
  // comes twice and must find its state unchanged, so the reader gets a clone of it.
  for (size_t at : {1, 62, 63, 64, 65, 127, 298, 63}) {
    reader->SetSharedValues(states[at].second->Clone());
    must(reader->Open(states[at].first));
    CHECK(text(*reader, distinct, RecordSlot::Previous) == inSql(at));
    CHECK(text(*reader, distinct) == inSql(at + 1));
    must(reader->ReadNext());
    CHECK(text(*reader, distinct) == inSql(at + 2));
  }
}

TEST_CASE_FIXTURE(Orders,
                  "A long run that counts distinct values keeps them a few times, not once for each page") {
  // Full copies in the 200 clones would hold 50 + 100 + ... + 10,000 values, about a million, with
  // some 20 bytes for each under this limit.
  constexpr size_t kRecords = 10'000, kRecordsOnPage = 50, kMostBytes = 20 << 20;
  db.execute("WITH RECURSIVE n(i) AS (SELECT 8 UNION ALL SELECT i + 1 FROM n WHERE i < " +
             std::to_string(kRecords) + ") INSERT INTO o (id, cents) SELECT i, i * 100 FROM n");
  RDFieldDefinition& distinct = showRunning(*this, vrSTDistinctCount);
  std::vector<std::shared_ptr<SharedValueArray>> pages;
  auto reader = open();
  // Measured once the reader is open, so that what opening takes is not counted. The clones in
  // pages are still alive at the check.
  const size_t before = mallinfo2().uordblks;
  size_t records = 0;
  std::string last;
  walk(*reader, [&](DSRecordReader& r) {
    if (++records % kRecordsOnPage == 0) pages.push_back(r.GetSharedValues()->Clone());
    return last = text(r, distinct);
  });
  CHECK(records == kRecords);
  CHECK(last == db.query("SELECT count(DISTINCT cents) FROM o")[0][0]);
  CHECK(mallinfo2().uordblks < before + kMostBytes);
}
