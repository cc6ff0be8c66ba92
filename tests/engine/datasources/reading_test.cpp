/*
 * Tests what a reader gives once a report is designed: the order and grouping of records, their
 * totals, the time at which formulas are evaluated, alerts, dates and errors. Table-driven tests
 * build a new Orders for each case, apply a small design function or formula, and compare one
 * string from outline() or column() with the expected one. Where records are to be kept or read
 * anew, a test changes the design, the date or the table between two loads and looks at which of
 * them the results follow.
 */
#include "orders.h"
#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_alert.h"

using namespace vr;

namespace {

// Groups by city in a specified order: records that meet a condition join its named group, and
// others says what becomes of the rest. A topN of 0 sets no limit.
void groupCities(Orders& orders, std::vector<RDValueRange> groups, OthersMode others = OthersMode::OwnGroups,
                 uint16_t topN = 0) {
  const RDValueRangeList named{std::move(groups), others};
  // The group is added with its default condition first, which the options then replace.
  RDGroupAreaPair& group = orders.addGroup(orders.field("O.City"));
  RDGroupOptions options(&orders.field("O.City"), 0, vrSpecifiedOrder);
  options.SetSpecifiedGroups(&named);
  options.SetTopOrBottomN(topN, /*discardOthers=*/false);
  group.SetGroupCondition(options);
}

void groupInSpecifiedOrder(Orders& orders, OthersMode others) {
  groupCities(orders, {{"South", "{O.City} = 'Talca'"}, {"North", "{O.City} = 'Jomala'"}}, others);
}

// Orders the groups of level 1 by their sum, largest first. It puts a total in that group's
// footer, so the group has to exist before this is called.
void rankCities(Orders& orders) {
  orders.definition().SetGroupSortField(
      0, std::make_unique<RDSortField>(&orders.showTotal(1), vrDescendingOrder));
}

// Keeps the n cities with the largest sums. The rest are dropped or, without discardOthers,
// gathered behind them; 0 keeps each city as a group.
void groupByTopCities(Orders& orders, uint16_t n, bool discardOthers) {
  RDGroupOptions options(&orders.field("O.City"));
  options.SetTopOrBottomN(n, discardOthers);
  orders.addGroup(orders.field("O.City")).SetGroupCondition(options);
  rankCities(orders);
}

// Appends behind the sort fields already there, so the first call decides and later ones break its
// ties.
void sortBy(Orders& orders, std::string_view field, VRSortDirection direction) {
  orders.definition().SetRecordSortField(orders.definition().GetRecordSortFields().GetSize(),
                                         std::make_unique<RDSortField>(&orders.field(field), direction));
}

}  // namespace

TEST_CASE("Records print under the group that has totalled them") {
  // Totals repeat the sum of a record's group for each record. In the first case Peru has 2 and a
  // null, which gives 2 twice; Chile has 10, 3, 4 and 7, which gives 24 four times; Åland has 50.
  // Where a group holds nothing but a null, as order 5 alone does in original order, the sum is
  // itself null and prints as "-".
  const struct {
    void (*design)(Orders&);
    const char *outline, *totals;
  } cases[] = {
      {[](Orders& o) { o.addGroup(o.field("O.Country"), 0, vrDescendingOrder); },  //
       "0(2 5)1 1(1 3 4 7)1 1(6)0", "2 2 24 24 24 24 50"},
      {[](Orders& o) { o.addGroup(o.field("O.Day"), int32_t(DatePeriod::Month)); },  //
       "0(1 3 7)1 1(2 5)1 1(4 6)0", "20 20 20 2 2 54 54"},
      {[](Orders& o) { o.addGroup(o.field("O.Country"), 0, vrOriginalOrder); },  //
       "0(1)1 1(2)1 1(3 4)1 1(5)1 1(6)1 1(7)0", "10 2 7 7 - 50 7"},
      {[](Orders& o) { o.addGroup(o.field("O.Shipped"), OnChangeToYes, vrOriginalOrder); },  //
       "0(1 2)1 1(3 4)1 1(5 6 7)0", "12 12 7 7 57 57 57"},
      {[](Orders& o) { o.addGroup(o.addFormula("Initial", "Right({O.City}, 2)")); },  //
       "0(1 3 4 7)1 1(6)1 1(2 5)0", "24 24 24 24 50 2 2"},
      {[](Orders& o) { groupInSpecifiedOrder(o, OthersMode::Together); },  //
       "0(3 7)1 1(6)1 1(1 2 4 5)0", "10 10 50 16 16 16 16"},
      {[](Orders& o) { groupInSpecifiedOrder(o, OthersMode::Discarded); }, "0(3 7)1 1(6)0", "10 10 50"},
      {[](Orders& o) { groupInSpecifiedOrder(o, OthersMode::OwnGroups); },  //
       "0(3 7)1 1(6)1 1(1 4)1 1(2 5)0", "10 10 50 14 14 2 2"},
      // A condition that reads a null takes no record.
      {[](Orders& o) {
         // Takes 2, 3, 4 and 7, which sum to 16. Order 5, whose amount is null, goes the way of 1
         // and 6 and is discarded.
         groupCities(o, {{"Cheap", "{O.Amount} < 8"}}, OthersMode::Discarded);
       },  //
       "0(2 3 4 7)0", "16 16 16 16"},
      {[](Orders& o) { groupByTopCities(o, 2, true); }, "0(6)1 1(1 4)0", "50 14 14"},
      {[](Orders& o) { groupByTopCities(o, 0, false); }, "0(6)1 1(1 4)1 1(3 7)1 1(2 5)0",
       "50 14 14 10 10 2 2"},
      {[](Orders& o) { groupByTopCities(o, 3, false); }, "0(6)1 1(1 4)1 1(3 7)1 1(2 5)0",
       "50 14 14 10 10 2 2"},
      // What a top N leaves over is shown, also where the records without a named group are discarded.
      {[](Orders& o) {
         groupCities(o, {{"South", "{O.City} = 'Talca'"}, {"North", "{O.City} = 'Jomala'"}},
                     OthersMode::Discarded, /*topN=*/1);
         // North with 50 comes before South with 10. South is then the remainder of the top 1 and
         // still prints, while 1, 2, 4 and 5 belong to no named group and are gone.
         rankCities(o);
       },
       "0(6)1 1(3 7)0", "50 10 10"},
      {[](Orders& o) {
         o.addGroup(o.field("O.Country"));
         // The group's order comes before both sorts. In Chile 1 and 3 are shipped and go first,
         // by amount as 3 1; then 4 7. In Peru 5 is shipped and precedes 2.
         sortBy(o, "O.Shipped", vrDescendingOrder);
         sortBy(o, "O.Amount", vrAscendingOrder);
       },
       "0(6)1 1(3 1 4 7)1 1(5 2)0", "50 24 24 24 24 2 2"},
      {[](Orders& o) {
         o.addGroup(o.field("O.Country"), 0, vrOriginalOrder);
         // The sort works only inside a run of equal countries: 3 4 turns into 4 3, while the runs
         // stay in the order they arrived.
         sortBy(o, "O.Id", vrDescendingOrder);
       },
       "0(1)1 1(2)1 1(4 3)1 1(5)1 1(6)1 1(7)0", "10 2 7 7 - 50 7"},
      {[](Orders& o) {
         // Chile and CHILE have to fall into one group, with 10, 3 and 4 making 17. The null
         // country forms a group of its own and comes first.
         o.db.execute(
             "UPDATE o SET country = 'CHILE' WHERE id = 3; UPDATE o SET country = NULL WHERE id = 7");
         o.definition().SetCaseInsensitiveCompare(true);
         o.addGroup(o.field("O.Country"));
       },
       "0(7)1 1(6)1 1(1 3 4)1 1(2 5)0", "7 50 17 17 17 2 2"},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Orders orders;
    c.design(orders);
    // Comes after the design, because the footer for the total belongs to the group that the
    // design adds.
    RDFieldDefinition& total = orders.showTotal(1);
    CHECK(orders.outline() == c.outline);
    CHECK(orders.column(total) == c.totals);
  }
}

TEST_CASE("Records in a named group lie as inner groups and sorts want them, also by the group's own field") {
  // Each case runs inside a named group that holds both Talca and Arica, so records with different
  // cities share one outer group. An inner group or sort by city must still tell them apart,
  // although the outer group is by city too.
  const struct {
    void (*order)(Orders&);
    const char* outline;
  } cases[] = {
      {[](Orders&) {}, "0(1 3 4 7)1 1(6)1 1(2 5)0"},
      {[](Orders& o) { o.addGroup(o.field("O.City")); }, "0(1 4)2 2(3 7)1 1(6)1 1(2 5)0"},
      {[](Orders& o) { o.addGroup(o.field("O.City"), 0, vrDescendingOrder); },
       "0(3 7)2 2(1 4)1 1(6)1 1(2 5)0"},
      {[](Orders& o) { sortBy(o, "O.City", vrAscendingOrder); }, "0(1 4 3 7)1 1(6)1 1(2 5)0"},
      {[](Orders& o) {
         // Talca is named in the inner group as well and comes first. Arica is not, so it follows
         // as a group of its own. The descending amounts then give 7 3 and 1 4.
         groupCities(o, {{"T", "{O.City} = 'Talca'"}, {"L", "{O.City} = 'Lima'"}});
         sortBy(o, "O.Amount", vrDescendingOrder);
       },
       "0(7 3)2 2(1 4)1 1(6)1 1(2 5)0"},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Orders orders;
    // Jomala and Lima meet no condition and keep a group each, behind the named one.
    groupCities(orders, {{"South", "{O.City} in ['Talca', 'Arica']"}});
    c.order(orders);
    CHECK(orders.outline() == c.outline);
  }
}

TEST_CASE_FIXTURE(Orders,
                  "Inner groups hold together records of which a named group's condition says nothing") {
  // Leaves amounts only on 1, 3 and 7. For 2, 4, 5 and 6 the condition below reads a null and is
  // neither true nor false.
  db.execute("UPDATE o SET cents = NULL WHERE id IN (2, 4, 5, 6)");
  groupCities(*this, {{"Paid", "{O.Amount} > 1"}});
  addGroup(field("O.Shipped"));
  // The four undecided records share one outer group ahead of the named one, though they come from
  // three cities. The inner group then splits them into 2 4, not shipped, and 5 6, shipped.
  CHECK(outline() == "0(2 4)2 2(5 6)1 1(7)2 2(1 3)0");
}

TEST_CASE_FIXTURE(Orders, "The others of a top N come from several places") {
  groupByTopCities(*this, 2, false);
  RDFieldDefinition& total = showTotal(1);
  std::string ids = column(field("O.Id"));
  CHECK(ids.starts_with("6 1 4 "));
  // The order among the others is left open, so only the set is compared. Comparing character by
  // character works because each number has one digit.
  CHECK(std::ranges::is_permutation(ids.substr(6), std::string("2 3 5 7")));
  // Talca with 10 and Lima with 2 are totalled as one group, hence 12 for all four.
  CHECK(column(total) == "50 14 14 12 12 12 12");
}

TEST_CASE_FIXTURE(Orders, "Groups in a hierarchy follow their parents, and know their depth") {
  // Picks the parent by order number: 1 and 6 hang under 5, 3 and 7 under 1, 4 under 2. Orders 2
  // and 5 name parent 0, which no order has, and so become roots.
  RDFormulaFieldDefinition& parent = addFormula("Parent", "[5, 0, 1, 2, 0, 5, 1][{O.Id}]");
  RDGroupOptions options(&addFormula("Own", "{O.Id} + 0"));
  options.hierarchical = true;
  options.SetInstanceIdField(options.GetConditionField());
  options.SetParentIdField(&parent);
  addGroup(*options.GetConditionField()).SetGroupCondition(options);
  auto describe = [&](DSRecordReader& reader) {
    // As many dots as the record is deep: 3 lies under 1, which lies under 5, and prints as ..3.
    return std::string(reader.GetGroupValue(1), '.') + text(reader, field("O.Id"));
  };
  CHECK(walk(*open(), describe) == "2 .4 5 .1 ..3 ..7 .6");
}

TEST_CASE_FIXTURE(Orders, "Many records come in SQLite's order, with its totals") {
  // The country is cut from a mix of cases and accents, so plain byte order would not do. Cities
  // repeat over 83 names, and amounts over 97 values, which makes ties likely; notes vary in
  // length up to 899 letters.
  db.execute(R"(WITH RECURSIVE n(i) AS (SELECT 8 UNION ALL SELECT i + 1 FROM n WHERE i < 5000)
                INSERT INTO o (id, country, city, cents, note)
                SELECT i, substr('aÄbZéE', i * 7 % 6 + 1, 2), 'City ' || (i * 7919 % 83), i * 31 % 97 * 100,
                       printf('%.*c', i % 900, 'n') FROM n)");
  groupByCountryAndCity();
  sortBy(*this, "O.Amount", vrDescendingOrder);
  const std::array shown{&show("O.Id"), &show("O.Note"), &showTotal(1), &showTotal(2),
                         &showTotal(2, vrSTCount)};
  // Lends SQLite the report's own string comparison under the name report, so that both sides sort
  // texts by the same rule.
  db.setReportCollation(definition().GetStringCompare());
  auto reader = open();
  // The window functions repeat a group's total on each row, as the reader does. The final id
  // settles equal amounts in the order in which the rows were inserted.
  for (const auto& expected : db.query(R"(
         SELECT id, ifnull(note, '-'), sum(cents) OVER (PARTITION BY country) / 100, sum(cents) OVER city / 100,
                count(cents) OVER city
         FROM o WINDOW city AS (PARTITION BY country, city)
         ORDER BY country COLLATE report, city COLLATE report, cents DESC, id)")) {
    std::vector<std::string> row;
    for (RDFieldDefinition* field : shown) row.push_back(text(*reader, *field));
    // Stops at the first difference, since after one slip in the order nearly every later row
    // would differ as well.
    REQUIRE(row == expected);
    must(reader->ReadNextForPage());
  }
  // Shows that the reader has no records beyond those SQLite gave.
  CHECK(reader->IsEndOfData());
}

TEST_CASE_FIXTURE(Orders, "A total waits for the records that are still to be read") {
  db.execute(R"(WITH RECURSIVE n(i) AS (SELECT 8 UNION ALL SELECT i + 1 FROM n WHERE i < 5000)
                INSERT INTO o (id, cents) SELECT i, 100 FROM n)");
  RDFieldDefinition& total = showTotal(0);
  must(prepare());
  // Without groups or sorts the order of arrival is the order of printing, so the first record
  // need not wait for the last.
  CHECK_FALSE(source().ReadsAllFirst());
  auto reader = open();
  CHECK_FALSE(source().IsReadingComplete());
  // The first seven orders make 76 and the other 4993 add 1 each. Asking for the value is what
  // drives the reading to its end.
  CHECK(text(*reader, total) == "5069");
  CHECK(source().IsReadingComplete());
}

TEST_CASE("Formulas are evaluated at their time, and once") {
  // The group changes the order of printing, so a formula's numbers betray when it ran. Rate stays
  // 3 for each record, where a second evaluation would have made it 6. Line gives 11, where
  // evaluating it twice in one record would give 12. Arrival follows the order of reading and so
  // equals the order's number.
  const std::pair<const char*, const char*> cases[] = {
      // The orders print as 6 1 3 4 7 2 5.
      {"{O.Amount} * {@Rate}", "150 30 9 12 21 6 -"},
      {"{@Arrival}", "6 1 3 4 7 2 5"},
      {"{@Arrival} + {@Arrival}", "12 2 6 8 14 4 10"},
      {"{@Line} * 10 + {@Line}", "11 22 33 44 55 66 77"},
      {"WhilePrintingRecords; NumberVar seen", "7 7 7 7 7 7 7"},  // as reading has left it
      {"{O.Amount} % Sum({O.Amount}, {O.Country})", "100 41 12 16 29 100 -"},
      {"if OnFirstRecord then 0 else Previous({O.Id})", "0 6 1 3 4 7 2"},
      {"Length({@Long})", "205 205 205 205 205 204 204"},
  };
  for (auto [formula, expected] : cases) {
    CAPTURE(std::string(formula));
    Orders orders;
    orders.addGroup(orders.field("O.Country"));
    RDFormulaFieldDefinition& tested = orders.addFormula("Tested", formula);
    orders.addFormula("Rate", "NumberVar r := r + 3");
    // The euro sign takes three bytes in UTF-8, so a length of 205 for a country of five letters
    // shows that characters are counted.
    orders.addFormula("Long", "ReplicateString('€', 200) + {O.Country}");
    orders.addFormula("Line", "WhilePrintingRecords; NumberVar line := line + 1");
    // Shown in each case, so that seen counts up to 7 during reading even where the tested formula
    // does not mention Arrival.
    orders.show(orders.addFormula("Arrival", "WhileReadingRecords; NumberVar seen := seen + 1"));
    CHECK(orders.column(orders.show(tested)) == expected);
  }
}

TEST_CASE_FIXTURE(Orders, "A formula that keeps state is evaluated once in each area that shows it") {
  RDFieldDefinition& line = show(addFormula("Line", "WhilePrintingRecords; NumberVar line := line + 1"));
  // A second section of the same detail area, not a new area.
  RDSection& second = definition().InsertSection(definition().GetDetailArea()->CreateSection(true, 1));
  show(line, &second);
  show(line, &footer(0));
  auto reader = open();
  std::string values;
  for (RDSection* section : {&details(), &second, &footer(0)}) {
    must(reader->EvaluateSectionFormulas(*section));
    values += text(*reader, line);
  }
  // Both detail sections belong to one area and share the value 1. The report footer is another
  // area and evaluates the formula again, giving 2.
  CHECK(values == "112");
}

TEST_CASE_FIXTURE(Orders, "Selected records, and nulls that become defaults") {
  RDFieldDefinition &amount = show("O.Amount"), &count = showTotal(0, vrSTCount);
  selectRecords("{O.Country} <> 'Chile'");
  // Order 5 now has the amount 0 instead of null and is therefore counted, so the count is 3 and
  // not 2.
  database().options().convertNullFieldToDefault = true;
  CHECK(column(amount) == "2 0 50");
  CHECK(column(count) == "3 3 3");
  // All seven rows were read from the database; the selection let through 2, 5 and 6.
  CHECK(use->GetRecordCount() == 7);
  CHECK(use->GetSelectedRecordCount() == 3);
}

namespace {

// Adds an enabled alert named after its condition. The default message is used where the message
// formula is empty. The reference returned relies on the definition to keep the alert once the
// local Ref is gone.
RDReportAlert& addAlert(Orders& orders, const std::string& condition, const std::string& message) {
  const auto alert = makeRef<RDReportAlert>(&orders.definition());
  alert->SetName(condition);
  alert->SetEnabled(true);
  alert->SetDefaultMessage("Much");
  alert->SetConditionFormula(&orders.addFormula("", condition, {FLFormulaKind::AlertCondition}));
  alert->SetMessageFormula(&orders.addFormula("", message, {FLFormulaKind::AlertMessage}));
  REQUIRE(orders.definition().AddReportAlert(alert));
  orders.definition().RecomputeAlertLevels();
  return *alert;
}

}  // namespace

TEST_CASE("An alert is raised once for a reading, with the message of its first cause") {
  // raised is expected before and raisedLater after Chile's amounts become 1. The first cause then
  // moves from order 1 to order 6; Chile's sum falls to 4, and Chile stands before Peru; the grand
  // total falls from 76 to 56 and is no longer above 60.
  const struct {
    std::string condition, message, raised, raisedLater;
  } cases[] = {{"{O.Amount} > 5", "{O.City} + ToText({O.Id}, 0)", "Arica1", "Jomala6"},
               {"Sum({O.Amount}, {O.Country}) < 20", "{O.Country}", "Peru", "Chile"},
               {"Sum({O.Amount}) > 60", "", "Much", "-"},
               {"{O.Id} > 7", "'Many'", "-", "-"}};
  for (auto& c : cases) {
    CAPTURE(c.condition);
    Orders orders;
    orders.addGroup(orders.field("O.Country"));
    orders.showTotal(0);
    orders.showTotal(1);
    const RDReportAlert& alert = addAlert(orders, c.condition, c.message);
    auto raised = [&] {
      must(orders.load());
      CHECK(orders.use->raisedAlerts.size() <= 1);  // Several records or groups are a cause.
      // The message is appended also when the alert was not raised, so a bare "-" proves that it
      // is empty.
      return orders.use->IsAlertTriggered(alert) ? alert.GetRaisedMessage() : "-" + alert.GetRaisedMessage();
    };
    CHECK(raised() == c.raised);
    orders.db.execute("UPDATE o SET cents = 100 WHERE country = 'Chile'");
    // The table has changed but the saved records have not, and load() keeps using them until they
    // are discarded.
    CHECK(raised() == c.raised);
    orders.source().DiscardSavedData();
    CHECK(raised() == c.raisedLater);
    // Lets go of the source before the document discards all its data.
    orders.use.Set(nullptr);
    must(orders.document().DiscardAllSavedData());
    CHECK(alert.GetRaisedMessage().empty());  // A file without data tells nothing of them.
  }
}

TEST_CASE_FIXTURE(Orders, "A cancel while records are looked at for an alert leaves them to the next run") {
  // Behaves like an ordinary source except that it cancels itself once, after the records are in
  // and at the first check made outside reading.
  struct Cancelled final : DSDataSource {
    using DSDataSource::DSDataSource;
    bool IsReadLimitReached(uint32_t count, ReadingPoint point) override {
      // The exchange stands last, so the single cancel is used up only when the other conditions
      // hold.
      if (!point.whileReading && !count && IsReadingComplete() && std::exchange(cancels, false))
        SetCancelled(true, CancelScope::OnlyThis);
      return false;
    }
    bool cancels = true;
  };
  const RDReportAlert& alert = addAlert(*this, "{O.Id} = 6", "ToText (Count ({O.Id}), 0)");
  must(load());
  CHECK(use->IsAlertTriggered(alert));
  DSDataSourceManager& manager = *document().GetDataSourceManager();
  RDFormattedReport* view = nullptr;
  must(manager.GetFirstFormattedReport(view));
  auto made = std::make_unique<Cancelled>(*view, DSDataSourceParameters(&document()));
  // Taken before the pointer is moved into the manager, which owns the source from then on.
  DSDataSourceBase* read = made.get();
  must(manager.RegisterDataSource(std::move(made), true));
  DataSourceUse source;
  source.Set(read);
  for (const bool isCancelled : {true, false}) {
    must(manager.PrepareDataSources(read, {}));
    must(source->ReadAllRecords(nullptr));
    // A cancel is no error, but it leaves the source incomplete and the alert not raised. The
    // second round uses the same source, no longer cancels, and has to finish both.
    CHECK(source->IsReadingComplete() == !isCancelled);
    CHECK(source->IsAlertTriggered(alert) == !isCancelled);
  }
  CHECK(alert.GetRaisedMessage() == "7");
}

TEST_CASE_FIXTURE(Orders,
                  "After a run too, an alert refuses a formula that sets a variable, behind another one") {
  RDFormulaFieldDefinition& id = addFormula("Id", "{O.Id}");
  addFormula("Least", "{@Id} + 90");
  addAlert(*this, "{O.Amount} > {@Least}", "{O.City}");
  must(load());
  // The condition reaches this formula only through Least. The first load accepted it, so the
  // check must be made again after the edit and follow the references all the way down.
  id.SetFormulaText("NumberVar last := {O.Id}");
  document().SetModified(true);
  const ErrorCode failure = load();
  REQUIRE(failure);
  CHECK(QMMakeCurrentError(failure)->HasCode(error::fieldNotConstantOverAlertGroup));
}

TEST_CASE_FIXTURE(Orders,
                  "Alerts are raised anew when records that are there are totalled or evaluated again") {
  // With 90 added no amount is large enough. With 10 added, as below, order 6 has 50 against 16
  // and is the only cause, as order 1 has 10 against 11.
  RDFormulaFieldDefinition& least = addFormula("Least", "{O.Id} + 90");
  RDGroupAreaPair& group = addGroup(field("O.Country"));
  RDFieldDefinition& total = showTotal(1);
  // Names Peru in the condition, so the cause stays the same whichever group comes first.
  const RDReportAlert &ofGroup = addAlert(*this, "{O.Country} = 'Peru' and Sum({O.Amount}, {O.Country}) < 20",
                                          "{O.Country} + ' is low'"),
                      &ofRecord = addAlert(*this, "{O.Amount} > {@Least}", "{O.City}");
  must(load());
  CHECK(ofGroup.GetRaisedMessage() == "Peru is low");
  CHECK(ofRecord.GetRaisedMessage() == "");
  SUBCASE("in another order of groups") {
    definition().SetGroupSortField(0, std::make_unique<RDSortField>(&total, vrDescendingOrder));
    // Changing both the ranking and the group's direction makes the records be totalled again, and
    // the alert has to come out of that pass too.
    group.SetGroupCondition(RDGroupOptions(&field("O.Country"), 0, vrDescendingOrder));
    must(load());
    CHECK(ofGroup.GetRaisedMessage() == "Peru is low");
  }
  SUBCASE("with another formula") {
    least.SetFormulaText("{O.Id} + 10");
    document().SetModified(true);
    must(load());
    CHECK(ofRecord.GetRaisedMessage() == "Jomala");
  }
}

TEST_CASE_FIXTURE(Orders,
                  "Who asks for one record gets that of the order which was chosen after the reading") {
  must(load());
  definition().SetRecordSortField(0, std::make_unique<RDSortField>(&field("O.Id"), vrDescendingOrder));
  // Only prepares and does not read all, so the first record asked for must already follow the new
  // order.
  must(prepare());
  CHECK(text(*open(), field("O.Id")) == "7");
}

TEST_CASE_FIXTURE(Orders, "Each run has the report's file name and print date as they are then") {
  RDFieldDefinition &file = show(vrSVTFilename), &selection = show(vrSVTRecordSelection);
  RDFieldDefinition& year = show(addFormula("Year", "Year(PrintDate)"));
  selectRecords("{O.Id} = 1");
  // Also makes the data source that the loop below refreshes.
  CHECK(column(selection) == "{O.Id} = 1");
  for (int printed : {1999, 2004}) {
    const std::string path = "/reports/" + std::to_string(printed);
    document().SetPathName(path, false);
    document().SetPrintDate(QMDateToDayNumber(printed, 5, 1), true);
    document().GetFormulaInterface()->SetPrintDateTime(document().GetPrintDate(), 0);
    // The records stay as they are; only the special fields take up the new path and date before
    // the next reader opens.
    must(use->RefreshSpecialFields());
    CHECK(column(file) == path);
    CHECK(column(year) == std::to_string(printed));
  }
}

TEST_CASE("A selection by the date of printing follows it, also when that is set later") {
  for (const std::string date : {"CurrentDate", "PrintDate"}) {
    CAPTURE(date);
    Orders orders;
    RDReportDocument& report = orders.document();
    orders.selectRecords("{O.Id} <= Day (" + date + ")");
    // Sets the date, reports a change to the definition, and loads. The order matters, since
    // load() decides by the new date whether the saved records still serve.
    const auto outlineOn = [&](int32_t printed, bool fixed) {
      report.SetPrintDate(printed, fixed);
      orders.definition().Changed(ChangeSections);
      must(orders.load());
      return orders.outline();
    };
    CHECK(outlineOn(QMDateToDayNumber(2004, 5, 2), false) == "0(1 2)0");
    // Orders 3 to 5 are not among the saved records, so a newly fixed date has to cause another
    // reading.
    CHECK(outlineOn(QMDateToDayNumber(2004, 5, 5), true) == "0(1 2 3 4 5)0");
    CHECK(outlineOn(QMDateToDayNumber(2004, 5, 3), true) == "0(1 2 3)0");
    CHECK(outlineOn(QMDateToDayNumber(2004, 5, 4), false) == "0(1 2 3 4)0");  // today's again
    // June 1 would select order 1 alone. From one date that is not fixed to another, the saved
    // records are kept.
    CHECK(outlineOn(QMDateToDayNumber(2004, 6, 1), false) == "0(1 2 3 4)0");  // Records stay as time passes.
  }
}

TEST_CASE_FIXTURE(Orders,
                  "As time passes, formulas follow it for records that stay, and the selection when records "
                  "are read anew") {
  selectRecords("{O.Id} <= Day (CurrentDate)");
  RDFieldDefinition& today = show(addFormula("Today", "Day (CurrentDate)"));
  auto runOn = [&](int day) {
    document().SetPrintDate(QMDateToDayNumber(2004, 5, day), false);
    definition().Changed(ChangeSections);
    must(load());
  };
  runOn(3);
  CHECK(column(today) == "3 3 3");
  // The selection would now pass two records. Three remain, but the formula shows the new day on
  // each.
  runOn(2);
  CHECK(column(today) == "2 2 2");
  // The saved records have no city, so the next load must read the database, and the selection
  // follows the date again: one record on day 1.
  show(field("O.City"));
  runOn(1);
  CHECK(column(today) == "1");
}

TEST_CASE_FIXTURE(Orders, "What fails leaves its cause") {
  auto causedBy = [](ErrorCode code) {
    return QMGetCurrentError()->HasCode(code);
  };
  SUBCASE("a formula while reading") {
    show(addFormula("Ratio", "WhileReadingRecords; NumberVar ratio := 1 / ({O.Id} - 4)"));
    CHECK(load() == error::recordsNotRead);
    CHECK(causedBy(error::whileReadingFormulasFailed));
    CHECK_FALSE(use->IsComplete());
    // Takes away the row that divided by zero; the same formula then gets through, and the failed
    // attempt leaves nothing behind.
    db.execute("DELETE FROM o WHERE id = 4");
    must(load());
    CHECK(outline() == "0(1 2 3 5 6 7)0");
  }
  SUBCASE("the record selection") {
    selectRecords("1 / ({O.Id} - 4) > 0");
    CHECK(load() == error::recordsNotRead);
    CHECK(causedBy(error::recordSelectionFailed));
  }
  SUBCASE("the group selection") {
    addGroup(field("O.Country"));
    // Peru and Åland have one amount each, so the divisor is 0 for them. Loading still succeeds,
    // because groups are selected only when a reader opens.
    selectGroups("1 / (Count({O.Amount}, {O.Country}) - 1) > 0");
    must(load());
    CHECK(makeRef<DSRecordReader>(*use)->Open({}) == error::reportStartNotRead);
    CHECK(causedBy(error::groupSelectionFailed));
  }
  SUBCASE("a formula while printing") {
    // The first record has number 1 and divides by zero when its value is asked for. Kept divides
    // by a variable that still is 0, and fails when its section is evaluated.
    RDFieldDefinition& plain = show(addFormula("Plain", "1 / (RecordNumber - 1)"));
    show(addFormula("Kept", "WhilePrintingRecords; NumberVar n := 1 / n"));
    Ref<DSDataValue> value;
    CHECK(open()->GetValue(plain, RecordSlot::Current, value) == error::fieldValueNotRead);
    CHECK(open()->EvaluateSectionFormulas(details()) == error::formulaEvaluationFailed);
  }
  SUBCASE("a server that is gone") {
    must(load());
    // Without this the saved records would answer and the server would not be asked at all.
    source().DiscardSavedData();
    database().server().openAnswer = DriverCode::Failed;
    CHECK(use->ReadAllRecords(nullptr) == error::recordsNotRead);
    CHECK(causedBy(error::queryNotOpened));
    CHECK(DialogScript::failures() == "nobody answered \"Error detected by database DLL.\"\n");
    database().server().openAnswer = DriverCode::Ok;
    must(load());
    CHECK(outline() == "0(1 2 3 4 5 6 7)0");
  }
}

TEST_CASE("The rows of the test database can be read") {
  TestReport report;
  RDFieldDefinition& name = report.field("Customers.Name");
  InsertObject(report.definition(), std::make_unique<RDFieldObject>(&report.details(), &name, nullptr),
               report.details(), {0, 0, 900, 200});
  DataSourceUse source;
  must(readReport(report.document(), source));
  auto reader = makeRef<DSRecordReader>(*source);
  // Opened without running totals, which Orders::open() would supply; a plain field does not need
  // them.
  must(reader->Open({}));
  CHECK(Orders::walk(*reader, [&](DSRecordReader& r) { return Orders::text(r, name); }) == "Ana Ana Björn");
}

TEST_CASE("A report may have more long texts than a record has room for, if few are full") {
  std::vector<DBColumnInfo> columns;
  std::vector<ValueBytes> values;
  std::vector<std::string> expected;
  for (int i = 0; i < 200; ++i) {
    // Every third text is filled to 255 letters, 67 of them; the rest are a few letters long. By
    // their declared size of 1021 bytes the 200 columns would need 204200 bytes a record, while
    // the texts themselves take less than a tenth of that.
    expected.push_back(i % 3 ? "Text " + std::to_string(i) : std::string(255, char('a' + i % 26)));
    columns.push_back({"T", "C" + std::to_string(i), FieldType::String, 255 * 4 + 1});
    values.push_back(ValueBytes::OfText(expected.back()));
  }
  // Two equal records, so that the second is checked for leftovers or shifts as well.
  const MemoryRows rows = makeRows(columns, {values, values});
  TestReport report;
  report.database().setColumns(rows);
  report.database().setRows(rows);
  std::vector<RDFieldDefinition*> fields;
  for (const DBColumnInfo& column : columns) {
    fields.push_back(&report.field("T." + column.name));
    InsertObject(report.definition(),
                 std::make_unique<RDFieldObject>(&report.details(), fields.back(), nullptr), report.details(),
                 {0, 0, 900, 200});
  }
  DataSourceUse source;
  must(readReport(report.document(), source));
  auto reader = makeRef<DSRecordReader>(*source);
  for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext()))
    for (size_t i = 0; i < fields.size(); ++i) CHECK(Orders::text(*reader, *fields[i]) == expected[i]);
}

TEST_CASE_FIXTURE(Orders, "Text formulas that nothing needs before printing take no room in the records") {
  for (int i = 0; i < 100; ++i)
    show(addFormula("Name" + std::to_string(i), "Trim({O.Country}) + Uppercase({O.City})"));
  must(load());
  // A formula is found under its name with @ in front. Its text is put together from the saved
  // country and city.
  CHECK(column(field("@Name99")) ==
        "ChileARICA PeruLIMA ChileTALCA ChileARICA PeruLIMA ÅlandJOMALA ChileTALCA");
}
