// Selections by what has been given for a run, and by the letter case that counts in it.
#include "report/sources/prompting_value.h"
#include "server_report.h"

using namespace vr;

namespace {

// Gives a calendar day as the bytes of its day number, the form in which a range of a Date
// parameter takes its bounds here.
ValueBytes dayOf(int year, int month, int day) {
  return ValueBytes::Of(QMDateToDayNumber(year, month, day));
}

// A goods report whose eight parameters are declared and answered while it is built. A test then
// needs only to name them in a selection, such as {?Name}, and to hand `answers` to open().
struct AnsweredReport : GoodsReport {
  AnsweredReport(BackEnd backEnd, bool serverHelps) : GoodsReport(backEnd, serverHelps) {
    give("Name", FieldType::String).AddValue(ValueBytes::OfText("O'Hara").data());
    // The answer is null, which is not an empty text. A selection that compares with {?Nobody}
    // finds no record, even where "or" offers a second way to be selected.
    give("Nobody", FieldType::String).AddValue(nullptr);
    give("All", FieldType::Boolean).AddValue(ValueBytes::Of(int16_t(0)).data());
    give("Only", FieldType::Boolean).AddValue(ValueBytes::Of(int16_t(1)).data());
    // Numbers are held in hundredths, so this is 2.5, a value that lies between two whole numbers
    // of stock.
    give("Part", FieldType::Number).AddValue(ValueBytes::Of(250.0).data());
    DSPromptingVarValue& ids = give("Ids", FieldType::Number, {.multipleValues = true});
    // The parameter takes several values, so each call adds to the list instead of replacing it:
    // 300, 900 and 1000 for the goods 3, 9 and 10.
    for (const double id : {3, 9, 10}) ids.AddValue(ValueBytes::Of(id * kNumberScale).data());

    const ParameterSettings range{.discreteValues = false, .rangeValues = true};
    // Only the lower bound belongs to the range: 1 January 2024 is inside, 1 February is not.
    must(give("Days", FieldType::Date, range)
             .AddRange(dayOf(2024, 1, 1).data(), dayOf(2024, 2, 1).data(), vrRangeIncludeLowerBound));
    ParameterSettings ranges = range;
    ranges.multipleValues = true;
    DSPromptingVarValue& prices = give("Prices", FieldType::Number, ranges);
    // In hundredths these are 0, 1.00 and 12.50. The two ranges made of them leave a gap, so that
    // a price of 5 is in neither.
    const ValueBytes none = ValueBytes::Of(0.0), one = ValueBytes::Of(100.0), most = ValueBytes::Of(1250.0);
    must(prices.AddRange(none.data(), one.data(), DSPromptingVarValue::kBothBoundsIncluded));
    must(prices.AddRange(most.data(), nullptr, vrRangeNoUpperBound));
  }

  // Declares a parameter and puts an unanswered value for it into `answers`, which takes
  // ownership. The value is therefore looked up again by the parameter's sequence number, and the
  // caller fills it through the reference, now or later.
  DSPromptingVarValue& give(std::string name, FieldType type, const ParameterSettings& settings = {}) {
    RDPromptingVarFieldDefinition& field = addParameter(std::move(name), type, settings);
    fields.emplace_back(nullptr, &field);
    answers.SetValue(std::make_unique<DSPromptingVarValue>(&field));
    return *answers.FindPromptingValue(field.GetSequenceNumber());
  }

  std::vector<FieldReference> fields;
  // The base class is built before this member and the constructor's body runs after it, so
  // document() exists here and give() can already store values.
  DSDataSourceParameters answers{&document()};
};

}  // namespace

// Selected ids and pages must agree for both servers, with and without help. The number of fetched
// records may differ, and shows how much of the selection the server took over.
TEST_CASE("A server selects by the values of parameters as the report does") {
  const struct {
    const char *selection, *ids;
    // A number above that of the ids means that the server sent more than was selected and the
    // report dropped the rest: the case with {goods.stock} > 2 fetches 6 records for 5 ids.
    uint32_t fetched;  // when the server helps
  } kReports[] = {
      {"{goods.name} = {?Name}", "400 ", 1},
      {"{goods.name} startsWith {?Name}", "400 ", 1},
      {"{goods.id} in {?Ids}", "300 900 1000 ", 3},
      {"not ({goods.id} in {?Ids})", "100 200 400 500 600 700 800 ", 7},
      {"{goods.day} in {?Days}", "100 700 800 ", 3},
      {"{goods.price} in {?Prices}", "200 300 800 1000 ", 4},
      {"{?All} or {goods.name} = 'Bo'", "800 ", 1},
      {"{goods.name} = {?Nobody}", "", 10},
      {"{goods.name} = {?Nobody} or {goods.id} = 1", "", 10},  // a null ends the formula
      // So does one before a parameter or constant that decides: the sixth has neither price nor country.
      {"{goods.country} = 'Peru' or {?Only}", "100 200 300 400 500 700 800 900 1000 ", 9},
      {"{goods.country} = 'Peru' or True", "100 200 300 400 500 700 800 900 1000 ", 9},
      {"not ({goods.country} = 'Peru' and {?All})", "100 200 300 400 500 700 800 900 1000 ", 9},
      {"({goods.price} > 5 and {?All}) or {goods.stock} > 2", "100 400 700 800 1000 ", 6},
      {"{?Only} or {goods.country} = 'Peru'", "100 200 300 400 500 600 700 800 900 1000 ", 10},
  };
  for (const auto& c : kReports) {
    CAPTURE(std::string(c.selection));
    // The first run sets what the others must print. An empty string could not mark "not set yet",
    // since a selection that finds nothing may print nothing.
    std::optional<std::string> expected;
    for (BackEnd backEnd : kBackEnds)
      for (bool serverHelps : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(serverHelps);
        AnsweredReport report(backEnd, serverHelps);
        report.show("goods.name");
        report.select(c.selection);
        report.sortBy("goods.id");
        report.open(report.answers, report.source);
        CHECK(GoodsReport::textOf(*report.source, {&report.field("goods.id")}) == c.ids);
        const std::string pages = report.pages();
        if (!expected) expected = pages;
        CHECK(pages == *expected);
        CHECK(report.source->GetRecordCount() == (serverHelps ? c.fetched : 10));
      }
  }
}

TEST_CASE("A server forms groups of the records that the given parameters select") {
  const struct {
    const char* selection;
    // 10 means that the report read all goods and grouped them itself; less is a number of
    // countries. The goods 3, 9 and 10 lie in Chile, Sweden and Åland, hence 3. With {?All} being
    // false, the "if" comes down to true and keeps all 5 countries.
    uint32_t fetched;  // when the server groups
  } kReports[] = {{"{goods.stock} > 2", 4},
                  {"{goods.stock} > {?Part}", 10},  // no whole number says that
                  {"{goods.price} > {?Part}", 3},
                  {"if {?Only} then Length ({goods.name}) = 4 else true", 10},
                  {"if {?All} then Length ({goods.name}) = 4 else true", 5},
                  {"{goods.name} = {?Nobody}", 10},
                  {"{goods.id} in {?Ids}", 3}};
  for (const auto& c : kReports) {
    CAPTURE(std::string(c.selection));
    std::optional<std::string> expected;
    for (BackEnd backEnd : kBackEnds)
      for (bool serverGroups : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(serverGroups);
        AnsweredReport report(backEnd, true);
        report.definition().SetPerformGroupingOnServer(serverGroups);
        report.addGroup(report.field("goods.country"));
        // A server can send one record for a group only as long as no detail needs a record of its
        // own.
        report.details().GetArea()->GetOptions().edit().suppress = true;
        for (uint16_t level : {1, 0})
          report.show(report.summary(report.field("goods.price"), level), &report.footer(level));
        report.select(c.selection);
        report.open(report.answers, report.source);
        const std::string pages = report.pages();
        if (!expected) expected = pages;
        CHECK(pages == *expected);
        // The table has numbers for grouping only. In the other run the server still selects, but
        // sends single goods.
        if (serverGroups) CHECK(report.source->GetRecordCount() == c.fetched);
      }
  }
}

// Reads for {?Most} = 4, adds or removes the sums of the groups, then reads for 3. Totals kept
// from the first run would fit neither the new value nor the new set of summaries.
TEST_CASE("A server's totals are told apart for a new value, also once the report shows one more or less") {
  for (BackEnd backEnd : kBackEnds)
    for (const bool isRemoved : {false, true}) {
      CAPTURE(int(backEnd));
      CAPTURE(isRemoved);
      AnsweredReport report(backEnd, true);
      report.definition().SetPerformGroupingOnServer(true);
      report.addGroup(report.field("goods.country"));
      report.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
      const auto showSum = [&](uint16_t level) {
        report.show(report.summary(report.field("goods.id"), level), &report.footer(level));
      };
      report.show(report.summary(report.field("goods.id"), 0, vrSTCount), &report.footer(0));
      showSum(0);
      if (isRemoved) showSum(1);
      DSPromptingVarValue& most = report.give("Most", FieldType::Number);
      report.select("{goods.id} <= {?Most}");
      const auto pagesFor = [&](double value) {
        // This parameter takes one value, so 3 replaces the 4 of the first run.
        most.AddValue(ValueBytes::Of(value * kNumberScale).data());
        report.document().SetModified(true);
        report.open(report.answers, report.source);
        return report.pages();
      };
      // Of the goods 1 to 4, Chile has 1 and 3, Peru 2 and Sweden 4: the sums are 4, 2 and 4,
      // followed by the count 4 and the sum 10 of all.
      CHECK(pagesFor(4) == std::string(isRemoved ? "4.00 2.00 4.00 4.00 10.00" : "4.00 10.00"));
      if (isRemoved)
        must(RemoveObject(report.definition(), *report.footer(1).GetObjects()[0]));
      else
        showSum(1);
      // Without good 4 Sweden's group is gone. What remains is 4 and 2 for Chile and Peru, where
      // the groups have sums, then the count 3 and the sum 6.
      CHECK(pagesFor(3) == std::string(isRemoved ? "3.00 6.00" : "4.00 2.00 3.00 6.00"));
    }
}

TEST_CASE("The report decides whether letter case counts on its server") {
  const struct {
    const char *selection, *ids[2];  // The second are selected when it counts.
  } kReports[] = {{"{goods.name} = 'Anna'", {"100 200 900 ", "100 900 "}},
                  {"{goods.name} like 'an*'", {"100 200 900 ", "200 "}},
                  {"{goods.country} in ['Chile', 'Åland']", {"100 300 700 1000 ", "100 300 1000 "}}};
  for (const auto& c : kReports) {
    CAPTURE(std::string(c.selection));
    for (BackEnd backEnd : kBackEnds)
      for (bool caseCounts : {false, true}) {
        CAPTURE(int(backEnd));
        GoodsReport report(backEnd);
        report.definition().SetCaseInsensitiveCompare(!caseCounts);
        report.select(c.selection);
        report.sortBy("goods.id");
        CHECK(report.read() == c.ids[caseCounts]);
        // The report would drop wrongly sent records by itself and hide a server's mistake, so
        // both counts must be equal: the server has applied the right rule for letter case.
        CHECK(report.source->GetRecordCount() == report.source->GetSelectedRecordCount());
      }
  }
}

TEST_CASE("A group of a selection opens onto its selected records") {
  for (BackEnd backEnd : kBackEnds)
    for (bool serverGroups : {false, true}) {
      CAPTURE(int(backEnd));
      CAPTURE(serverGroups);
      GoodsByCountry report(backEnd, serverGroups);
      report.select("{goods.id} > 3");
      must(readReport(report.document(), report.source));
      // Countries are in ascending order with null first, then Åland, Chile, Peru and Sweden. If
      // opening a group forgot the selection, the goods 1 and 3 would turn up beside 7, and 2
      // beside 5.
      const std::string groups[] = {"600 ", "1000 ", "700 ", "500 ", "400 800 900 "};  // null, Åland, ...
      for (uint32_t n = 0; n < std::size(groups); ++n)
        CHECK(report.textOfGroup({1, {n}}, {&report.field("goods.id")}) == groups[n]);
    }
}
