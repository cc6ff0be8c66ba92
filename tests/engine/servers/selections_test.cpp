/*
 * Runs the same reports with the server selecting, sorting and grouping, and with the report doing
 * so itself, on SQLite, PostgreSQL and xBase files, and asks for equal results. A test designs a
 * report, reads it, and compares text from a record reader, from the pages or from an opened
 * group. The number of records in the source tells who did the work: it is 10 where all goods were
 * fetched, and less where the server selected or grouped. Values read as text are in hundredths,
 * so good 4 is "400", while pages print it formatted.
 */
#include "client/FieldDefinitions.h"
#include "client/GraphObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/Report.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "framework/base/date.h"
#include "framework/base/number_text.h"
#include "report/definition/change.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/sources/parameters.h"
#include "server_report.h"
#include "support/cross_tab.h"
#include "support/grid_text.h"
#include "support/handles.h"
#include "support/xbase_tables.h"

using namespace vr;

// Reads three times: without any table, with the goods but none of their columns, and with a
// column shown. Only the last may fetch records, and the first two must succeed all the same.
TEST_CASE("A report that uses no column reads no table, and prints") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    LinkedReport report;
    must(readReport(report.document(), report.source));
    addGoods(report.tables, backEnd);  // The first table comes later.
    must(readReport(report.document(), report.source));
    CHECK(report.source->GetRecordCount() == 0);
    CHECK(report.pages() == "");
    report.show("goods.id");
    must(readReport(report.document(), report.source));
    CHECK(report.source->GetRecordCount() == 10);
  }
}

TEST_CASE("A server that selects and sorts changes no page, and delivers fewer records") {
  const struct {
    const char *selection, *sort;
    // Length() is not left to the server: alone it costs all 10 records, but joined by "and" to
    // {goods.stock} = 3 that part still cuts them to 2. For {goods.name} < 'Bo' PostgreSQL sends
    // all 10, since its order of texts is not the report's. A variable that counts records needs
    // each of them, so these cases fetch 10 as well.
    uint32_t fetched[2];  // from SQLite and PostgreSQL, when the server helps
  } kReports[] = {
      {"", "", {10, 10}},
      {"", "goods.name", {10, 10}},
      {"", "goods.price", {10, 10}},
      {"{goods.price} > 10", "goods.day", {5, 5}},
      {"{goods.price} in 1 to 12.5", "goods.id", {5, 5}},
      {"{goods.name} = 'anna'", "", {3, 3}},
      {"{goods.name} like 'an*'", "goods.name", {3, 3}},
      {"{goods.name} < 'Bo'", "goods.name", {5, 10}},
      {"{goods.name} = \"O'Hara\"", "", {1, 1}},
      {"IsNull({goods.country})", "", {1, 1}},
      {"{goods.country} = 'Chile' or {goods.price} > 40", "goods.price", {4, 4}},
      {"{goods.country} in ['Peru', 'Sweden'] and {goods.stock} > 0", "goods.stock", {4, 4}},
      {"{goods.day} in Date(2024, 1, 1) to Date(2024, 2, 1)", "goods.day", {4, 4}},
      {"Length({goods.name}) = 4", "goods.name", {10, 10}},
      {"{goods.stock} = 3 and Length({goods.name}) = 4", "", {2, 2}},
      {"{goods.price} <> 0; {goods.id} > 3", "", {7, 7}},  // The sixth has no price.
      {"NumberVar n := n + 1; n mod 2 = 0 and {goods.id} > 3", "", {10, 10}},
      {"NumberVar n := n + 1; n mod 3 = 0", "goods.price", {10, 10}},  // as they lie in the database
  };
  for (const auto& c : kReports) {
    CAPTURE(std::string(c.selection));
    CAPTURE(std::string(c.sort));
    std::string expected;
    for (BackEnd backEnd : kBackEnds)
      for (bool serverHelps : {false, true}) {
        CAPTURE(int(backEnd));
        GoodsReport report(backEnd, serverHelps);
        if (*c.selection) report.select(c.selection);
        if (*c.sort) report.sortBy(c.sort);
        report.sortBy("goods.id");  // Otherwise servers return equal ones as they like.
        for (const char* column : {"goods.name", "goods.price", "goods.day"}) report.show(column);
        std::string shown = report.read();
        shown += "on pages: " + report.pages();
        // The text holds at least "on pages: ", so empty can only mean that no run has set it yet.
        if (expected.empty()) expected = shown;
        CHECK(shown == expected);
        CHECK(report.source->GetRecordCount() == (serverHelps ? c.fetched[size_t(backEnd)] : 10));
      }
  }
}

// Tries each case on each server, with and without its help.
template <class Cases, class Try>
static void tryWithAndWithoutHelp(const Cases& cases, Try tryCase) {
  // Each try gets a new report, so neither variables nor records are carried over from one
  // combination to the next.
  for (const auto& c : cases)
    for (const BackEnd backEnd : kBackEnds)
      for (const bool serverHelps : {false, true}) {
        CAPTURE(std::string(c.selection));
        CAPTURE(int(backEnd));
        CAPTURE(serverHelps);
        GoodsReport report(backEnd, serverHelps);
        tryCase(c, report, serverHelps);
      }
}

// Sets the report's own selection and a supplementary one beside it. A record has to pass both,
// and `added` may be empty.
static void selectTwice(GoodsReport& report, const char* selection, const char* added) {
  report.select(selection);
  must(report.definition().SetSelectionFormula(*report.definition().GetSupplementarySelectionFormula(), added,
                                               FLSyntax::Vantrel));
}

// {@Count} numbers the records as they are read, so its values show which ones the formulas have
// met, and not just which were selected.
TEST_CASE("Formulas count the same records, whoever selects") {
  const struct {
    // Where the selection does not name {@Count}, the five selected goods get the numbers 1 to 5.
    // Where it does, all ten are counted: 3, 6 and 9 pass "mod 3", and {goods.id} > 3 leaves 6/6
    // and 9/9.
    const char *selection, *added, *counted;  // each record's id and number
  } cases[] = {
      {"{goods.stock} * 2 > 5 and {goods.id} > 3", "", "4/1 6/2 7/3 8/4 10/5 "},
      // A variable that each record sets anew tells nothing of the others.
      {"{@Double} > 5 and {goods.id} > 3", "", "4/1 6/2 7/3 8/4 10/5 "},
      {"NumberVar x := {goods.stock}; x > 2 and {goods.id} > 3", "", "4/1 6/2 7/3 8/4 10/5 "},
      {"{@Copy} > 5 and {goods.id} > 3", "", "4/1 6/2 7/3 8/4 10/5 "},
      // So does one that is set before the first record.
      {"NumberVar least; {goods.stock} > least and {goods.id} > 3", "", "4/1 6/2 7/3 8/4 10/5 "},
      {"EvaluateAfter ({@Least}); NumberVar least; {goods.stock} > least and {goods.id} > 3", "",
       "4/1 6/2 7/3 8/4 10/5 "},
      {"{@Double} > 5", "{goods.id} > 3", "4/1 6/2 7/3 8/4 10/5 "},
      {"{@Count} mod 3 = 0 and {goods.id} > 3", "", "6/6 9/9 "},
      {"{@Count} mod 3 = 0", "{goods.id} > 3", "6/6 9/9 "},
  };
  tryWithAndWithoutHelp(cases, [](const auto& c, GoodsReport& report, bool serverHelps) {
    // Sets `least` before the first record, so {goods.stock} > least means more than 2 for all of
    // them.
    report.show(report.addFormula("Least", "BeforeReadingRecords; NumberVar least := 2"));
    report.show(report.addFormula("Double", "WhileReadingRecords; NumberVar x := {goods.stock} * 2"));
    // Takes x as {@Double} has left it for the same record, so {@Copy} > 5 selects the same goods
    // as {@Double} > 5. Without EvaluateAfter the order of the two would not be fixed.
    report.addFormula("Copy", "EvaluateAfter ({@Double}); NumberVar x");
    report.addFormula("Count", "WhileReadingRecords; NumberVar n := n + 1");
    RDFieldDefinition& numbers = report.show(
        report.addFormula("Numbers", "ToText ({goods.id}, 0, '') + '/' + ToText ({@Count}, 0, '')"));
    selectTwice(report, c.selection, c.added);
    CHECK(report.LinkedReport::read({&numbers}) == std::string(c.counted));
    // These selections depend on how many records came before, so the server must not hold any
    // back.
    const bool needsAll = std::string_view(c.selection).starts_with("{@Count}");
    CHECK((report.source->GetRecordCount() < 10) == (serverHelps && !needsAll));
  });
}

TEST_CASE("Variables have what they were set to for the last record, whoever selects and sorts") {
  const struct {
    // In the last case, good 1 finds x = 0 and passes, and the added selection sets x to 1. Good 2
    // finds an odd x and fails before the added selection can set it again, so x stays 1 and good
    // 1 remains alone.
    const char *selection, *added, *onPages, *shown;
  } cases[] = {
      {"NumberVar x := {goods.id}; {goods.id} < 3", "", "NumberVar x", "2.00 10.00 1.00 10.00"},
      {"{goods.id} < 3", "NumberVar x := 7; x > {goods.id}", "NumberVar x", "2.00 7.00 1.00 7.00"},
      // Pages only show what the formula has found, and do not evaluate it again.
      {"NumberVar id := 10 * {goods.id}; {goods.id} < 3", "", "NumberVar id; {@Id} + id",
       "2.00 102.00 1.00 101.00"},
      // The selection names a formula that sets it.
      {"{@Id} < 3", "{goods.id} < 9", "NumberVar id", "2.00 10.00 1.00 10.00"},
      // One selection takes what the other has left.
      {"NumberVar x; x mod 2 = 0 and {goods.id} < 9", "NumberVar x := {goods.id}; x > 0", "NumberVar x",
       "1.00 1.00"},
  };
  tryWithAndWithoutHelp(cases, [](const auto& c, GoodsReport& report, bool) {
    report.addFormula("Id", "WhileReadingRecords; NumberVar id := {goods.id}");
    report.show(report.addFormula("Last", std::string("WhilePrintingRecords; ") + c.onPages));
    // Pages end with good 1 while reading ends with good 10. An x of 10.00 on the pages therefore
    // comes from the last record read, although that one is not selected.
    report.sortBy("goods.id", vrDescendingOrder);
    selectTwice(report, c.selection, c.added);
    must(readReport(report.document(), report.source));
    CHECK(report.pages() == c.shown);
  });
}

TEST_CASE("Formulas that name each other often cost no wait where the selection names one with a variable") {
  GoodsReport report(BackEnd::Sqlite);
  report.addFormula("Id", "NumberVar id := {goods.id}; id");
  report.addFormula("0", "NumberVar n0 := {goods.id}; n0");
  for (int i = 1; i < 60; ++i) {
    // Each formula names the one before it three times. Evaluated anew at each mention, "@59"
    // would call "@0" 3^59 times, so the test ends in time only if results or searches are kept.
    const std::string named = "{@" + std::to_string(i - 1) + "}", own = "n" + std::to_string(i);
    report.addFormula(std::to_string(i),
                      "NumberVar " + own + " := (" + named + " + " + named + " + " + named + ") / 3; " + own);
  }
  report.show("@59");
  report.select("{@Id} > 9");
  const auto begun = std::chrono::steady_clock::now();
  // The sum of three equal values divided by 3 is the value itself, so all of these formulas give
  // the good's id. Only good 10 is above 9.
  CHECK(report.LinkedReport::read({&report.field("@59")}) == "1000 ");
  CHECK(std::chrono::steady_clock::now() - begun < std::chrono::seconds(3));  // The machine may be busy.
}

TEST_CASE("Whoever selects finds each rate that a formula names") {
  constexpr int kRates = 200;
  // Writes the rate with three decimals: 7 becomes 0.007. The same text goes into the table and
  // into the selection, so that a miss comes from comparing and not from writing it differently.
  const auto rateAt = [](int i) {
    return formatNumber(i / 1000.0, 3, true);
  };
  const auto countFound = [](LinkedReport& report, const std::string& condition) {
    report.show("rates.id");
    report.select("{rates.rate} " + condition);
    must(readReport(report.document(), report.source));
    return report.source->GetSelectedRecordCount();
  };
  std::vector<std::string> fileRows;
  std::string rows, rates;
  for (int i = 1; i <= kRates; ++i) {
    fileRows.push_back("1|" + rateAt(i));
    // All rates have the id 1, so nothing but the rate tells the records apart.
    rows += (i > 1 ? ", (1, " : "(1, ") + rateAt(i) + ")";
    rates += (i > 1 ? ", " : "") + rateAt(i);
  }
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    const SampleDatabase database(
        backEnd, "CREATE TABLE rates(id int, rate double precision); INSERT INTO rates VALUES " + rows);
    LinkedReport report;
    addTable(report.tables, database, "rates");
    // The 200 rates all differ, so a single one that the condition misses lowers the count.
    CHECK(countFound(report, "in [" + rates + "]") == kRates);
  }
  const TestFolder folder;
  writeXBaseTable(folder / "rates.dbf", {"id N(4,0); rate N(8,3)", fileRows});
  for (const int i : {7, 21, 32, 199}) {  // A file selects by one value only.
    CAPTURE(i);
    LinkedReport report;
    report.tables.addFile("rates", folder / "rates.dbf");
    CHECK(countFound(report, "= " + rateAt(i)) == 1);
  }
}

TEST_CASE("Groups in original order are those of the database, also when a server has sorted them before") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    GoodsReport report(backEnd);
    RDFieldDefinition& country = report.field("goods.country");
    RDGroupAreaPair& group = report.addGroup(country);
    // Sets the group's order and marks the report as changed, without which the next read would
    // keep the records as they are.
    const auto orderGroups = [&](VRSortDirection direction) {
      group.SetGroupCondition(RDGroupOptions(&country, 0, direction));
      report.document().SetModified(true);
    };
    // The server sorts by country here, so the order of the table is lost in the records that the
    // report now holds.
    const std::string sorted = report.read();
    orderGroups(vrOriginalOrder);
    bool any = false;
    must(report.document().GetDataSourceManager()->TakeFormerRecords(any));
    CHECK(report.source->GetRecordCount() == 10);  // A save still has them.
    // In original order a group ends where the country changes, so Chile forms three groups with
    // 1, 3 and 7. Only 8 and 9 follow each other with the same country.
    CHECK(report.read() == "100 | 200 | 300 | 400 | 500 | 600 | 700 | 800 900 | 1000 ");
    orderGroups(vrAscendingOrder);
    // Back in ascending order the report must give what it gave at first, with nothing left of the
    // original order.
    CHECK(report.read() == sorted);
  }
}

TEST_CASE("Groups of a cross-tab in original order are those of the database, whoever sorts the records") {
  for (BackEnd backEnd : kBackEnds)
    for (const bool serverHelps : {false, true})
      for (const bool isAddedLater : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(serverHelps);
        CAPTURE(isAddedLater);
        GoodsReport report(backEnd, serverHelps);
        // Puts the records in an order that is not the table's, against which the cross-tab must
        // still find the original one.
        report.sortBy("goods.stock");
        // Here the records have already been read by stock before the cross-tab asks for their
        // original order.
        if (isAddedLater) report.read();
        RDCrossTabObject& crossTab =
            addCrossTab(report.footer(0), {{{"goods.name", 0, vrOriginalOrder}}, {}, {{"goods.id"}}});
        report.document().SetModified(true);
        report.read();
        Ref<DSValueGrid> grid;
        auto reader = makeRef<DSRecordReader>(*report.source);
        must(reader->Open({}));
        must(GetCrossTabGrid(*reader, crossTab, grid));
        // Each row adds up the ids of neighbours with the same name: Anna has 1 + 2 = 3, shown as
        // 300. Anna comes once more for good 9, since others lie between. Sorted by stock, the
        // runs would be different ones.
        CHECK(textOf(*grid) ==
              "Total, Anna 300, Ångström 300, O'Hara 400, none 500, Zoë 600, zoe 700, Bo 800, Anna 900, "
              "none 1000, Total 5500");
      }
}

TEST_CASE("Groups that a server forms have the records and totals of those that the report forms") {
  const struct {
    const char* group;
    int32_t condition;
    VRSortDirection order;
    const char* selection;
    // The server sends one record for each group: 9 stocks among ten goods, or 5 countries
    // counting null. Weeks, original order and Length() are left to the report, which then fetches
    // all 10 goods. {%Twice} > 10 says the same as a price above 5, so it also leaves 6 goods in 3
    // countries.
    uint32_t fetched[2];  // when the report groups, and when the server does
  } kReports[] = {
      {"goods.stock", 0, vrAscendingOrder, "", {10, 9}},
      {"goods.country", 0, vrAscendingOrder, "", {10, 5}},
      {"goods.country", 0, vrDescendingOrder, "{goods.price} > 5", {6, 3}},
      {"goods.day", 1, vrAscendingOrder, "", {10, 10}},  // by week
      {"goods.country", 0, vrOriginalOrder, "", {10, 10}},
      {"goods.country", 0, vrAscendingOrder, "Length({goods.name}) = 4", {10, 10}},
      {"goods.country", 0, vrAscendingOrder, "{%Twice} > 10", {6, 3}},
  };
  for (const auto& c : kReports) {
    CAPTURE(std::string(c.group));
    CAPTURE(std::string(c.selection));
    std::string expected;
    for (BackEnd backEnd : kBackEnds)
      for (bool serverGroups : {false, true}) {
        CAPTURE(int(backEnd));
        GoodsReport report(backEnd);
        report.definition().SetPerformGroupingOnServer(serverGroups);
        report.addGroup(report.field(c.group), c.condition, c.order);
        // The field is created in all runs, but used only by the selection that names {%Twice}.
        RDSQLExpressionFieldDefinition* twice = nullptr;
        must(report.fields().GetSQLExpressionField("Twice", twice));
        twice->SetExpressionText("goods.price * 2");
        must(twice->Check());
        if (*c.selection) report.select(c.selection);
        report.details().GetArea()->GetOptions().edit().suppress = true;
        std::vector<RDFieldDefinition*> shown;
        // Sum, count and maximum are shown for the group (1) and for the whole report (0). The
        // fields are kept so that the same ones can be read from the records below.
        for (uint16_t level : {1, 0})
          for (VRSummaryType operation : {vrSTSum, vrSTCount, vrSTMaximum})
            shown.push_back(&report.show(report.summary(report.field("goods.price"), level, operation),
                                         &report.footer(level)));
        std::string totals;
        must(readReport(report.document(), report.source));
        auto reader = makeRef<DSRecordReader>(*report.source);
        for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext())) {
          // Totals are compared once for each group, at its last record. Going by records would
          // not do, since a group has one record if the server formed it and may have several
          // otherwise.
          if (!reader->EndsGroup()) continue;
          for (RDFieldDefinition* field : shown) totals += GoodsReport::text(*reader, *field) + " ";
          totals += "| ";
        }
        totals += "on pages: " + report.pages();
        if (expected.empty()) expected = totals;
        CHECK(totals == expected);
        CHECK(report.source->GetRecordCount() == c.fetched[serverGroups]);
      }
  }
}

// Hides values that equal those of the record before. The section must contain nothing but field
// objects, for the cast to a reference throws on others.
static void hideRepeated(const RDSection& section) {
  for (auto& object : section.GetObjects()) {
    auto& field = dynamic_cast<RDFieldObject&>(*object);
    RDFieldFormat format = *field.GetFieldFormat();
    format.common.edit().suppressIfDuplicated = true;
    must(field.SetFieldFormat(format));
  }
}

TEST_CASE("A formula counts each record once, also where it shows nothing that is repeated") {
  std::string pages[2];
  for (const bool hides : {false, true}) {
    GoodsReport report(BackEnd::Sqlite);
    // The numbers grow by 1000 with each record, so none repeats and hiding repeated values must
    // change nothing. Evaluating the formula a second time for the comparison would make them
    // jump.
    report.show(report.addFormula("Count", "WhilePrintingRecords; NumberVar n := n + 1; n * 1000"));
    if (hides) hideRepeated(report.details());
    must(readReport(report.document(), report.source));
    pages[hides] = report.pages();
  }
  // Ten records end at 10,000. Without this, two reports that miscount in the same way would pass.
  CHECK(pages[true].find("10,000") != std::string::npos);
  CHECK(pages[true] == pages[false]);
}

// Each design rests in its own way on groups or on single records. Pages must not depend on who
// groups, and the numbers show where the server may do it.
TEST_CASE("Pages are the same, whoever forms the groups that they rest on") {
  using R = GoodsReport&;
  // Gives a section a formula for its background, which may then need fields that no object shows.
  static constexpr auto colour = [](R r, RDSection& section, const char* formula) {
    section.GetDesignOptions().SetFormula(SectionOption::BackColor, r.conditional(kNumberAttribute, formula));
  };
  const struct {
    const char* name;
    void (*design)(R);
    // 5 is one record for each country. 10 means that the design needs single goods, as for page
    // breaks by name or OnLastRecord. A colour of hidden details by their own field needs none,
    // but a total that nothing shows does.
    uint32_t fetched[2];  // from SQLite and PostgreSQL, when the server groups
  } kReports[] = {
      {"hidden details coloured by a field",
       [](R r) { colour(r, r.details(), "If {goods.price} > 10 Then Yellow Else NoColor"); },
       {5, 5}},
      {"hidden details coloured by a total that nothing shows",
       [](R r) { colour(r, r.details(), "If Maximum({goods.day}) > Date(2024, 1, 1) Then Yellow"); },
       {10, 10}},
      {"a hidden group coloured by a field",
       [](R r) {
         r.addGroup(r.field("goods.stock"));
         // Both header and footer of the inner group are hidden, so its stocks appear nowhere and
         // the 5 records of the countries are enough.
         for (const bool header : {true, false}) {
           RDArea& area = r.definition().GetGroupAreaPair(1)->GetArea(header);
           area.GetOptions().edit().hideForDrillDown = true;
           colour(r, *area.GetSections()[0], "If {goods.stock} > 2 Then Yellow Else NoColor");
         }
       },
       {5, 5}},
      {"a hidden group that ends with a chart of a running total",
       [](R r) {
         r.addGroup(r.field("goods.stock"));
         for (const bool header : {true, false})
           r.definition().GetGroupAreaPair(1)->GetArea(header).GetOptions().edit().hideForDrillDown = true;
         // Goes through the client's objects on the same document. "GF2" is the footer of the
         // second group, the one by stock that was just hidden.
         const client::Report report = handleOf<client::Report>(r.document());
         report.RunningTotalFields().Add("So far").SetSummarizedField("{goods.price}");
         const client::GraphObject chart = report.Sections()["GF2"].AddGraphObject(vrDetailGraph, 0, 0);
         chart.ConditionFields().Add("{goods.name}");
         chart.SummaryFields().Add("{#So far}");
       },
       {5, 5}},
      {"hidden details that begin pages",
       [](R r) {
         r.details().GetDesignOptions().SetFormula(SectionOption::NewPageBefore,
                                                   r.conditional(kFlagAttribute, "{goods.name} = 'Bo'"));
       },
       {10, 10}},
      {"the last record",
       [](R r) { r.show(r.addFormula("Last", "If OnLastRecord Then 'last' Else 'not'"), &r.footer(1)); },
       {10, 10}},
      {"the group's field for each record",
       [](R r) {
         // Shows the details again and exchanges their first object for the country. The value is
         // the same for all goods of a group, yet it is printed once for each, so all 10 are
         // needed.
         r.details().GetArea()->GetOptions().edit().hideForDrillDown = false;
         must(RemoveObject(r.definition(), *r.details().GetObjects()[0]));
         r.show("goods.country");
       },
       {10, 10}},
      {"the greatest text of all",  // PostgreSQL orders texts otherwise than the report
       [](R r) { r.show(r.summary(r.field("goods.name"), 0, vrSTMaximum), &r.footer(0)); },
       {5, 10}},
      {"groups selected by their greatest text",
       [](R r) {
         // Only SQLite can be left to find the greatest name here. The group selection must decide
         // by the same maximum as the report, so PostgreSQL sends all 10.
         must(r.definition().SetSelectionFormula(*r.definition().GetGroupSelectionFormula(),
                                                 "Maximum({goods.name}, {goods.country}) > 'Bo'",
                                                 FLSyntax::Vantrel));
       },
       {5, 10}},
      {"totals that the record before may have too", [](R r) { hideRepeated(r.footer(1)); }, {10, 10}},
      {"the count of the records that were read",
       [](R r) {
         // Counts while reading and shows an empty text. With one record for each country n would
         // end at 5 instead of 10, so the server may not group.
         r.show(r.addFormula("Read", "WhileReadingRecords; NumberVar n := n + 1; ''"), &r.footer(1));
         r.show(r.addFormula("Count", "WhilePrintingRecords; NumberVar n; n"), &r.footer(1));
       },
       {10, 10}},
      {"nulls as defaults", [](R r) { r.database().options().convertNullFieldToDefault = true; }, {10, 10}},
  };
  const TestFolder folder;
  for (const auto& c : kReports) {
    CAPTURE(std::string(c.name));
    // Pages of a new report and of an opened file have an expectation of their own. Both must be
    // the same for all servers and ways of grouping.
    std::optional<std::string> expected, expectedOfFile;
    for (BackEnd backEnd : kBackEnds)
      for (bool serverGroups : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(serverGroups);
        GoodsByCountry report(backEnd, serverGroups);
        report.sortBy("goods.id");
        report.show(report.summary(report.field("goods.price"), 1), &report.footer(1));
        c.design(report);
        must(readReport(report.document(), report.source));
        const std::string pages = report.pages();
        if (!expected) expected = pages;
        CHECK(pages == *expected);
        const uint32_t fetched = serverGroups ? c.fetched[size_t(backEnd)] : 10;
        CHECK(report.source->GetRecordCount() == fetched);

        // Saved with its data, so that groups formed by a server also have to survive being
        // written and read.
        must(report.document().SaveToFile(folder / "groups.rpt", true, FileFormat::Current));
        LinkedReport opened(folder / "groups.rpt");
        must(readReport(opened.document(), opened.source));
        const std::string pagesOfFile = opened.pages();
        if (!expectedOfFile) expectedOfFile = pagesOfFile;
        CHECK(pagesOfFile == *expectedOfFile);
        // The file has as many records as were fetched, so grouped data stay grouped in it.
        CHECK(opened.source->GetRecordCount() == fetched);
      }
  }
}

TEST_CASE("Who opens a group sees the totals in its details, whoever formed the groups") {
  for (BackEnd backEnd : kBackEnds)
    for (bool serverGroups : {false, true})
      for (bool shownOutside : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(serverGroups);
        CAPTURE(shownOutside);
        GoodsByCountry report(backEnd, serverGroups);
        report.sortBy("goods.id");
        RDFieldDefinition& ofAll = report.show(report.summary(report.field("goods.stock"), 0));
        RDFieldDefinition& ofGroup = report.show(report.summary(report.field("goods.stock"), 1));
        // Shows the same two totals in the footers as well. Then the server has computed them with
        // the groups; if they stand in the hidden details alone, the report fetches all 10 goods.
        if (shownOutside) {
          report.show(ofAll, &report.footer(0));
          report.show(ofGroup, &report.footer(1));
        }
        must(readReport(report.document(), report.source));
        CHECK(report.source->GetRecordCount() == (serverGroups && shownOutside ? 5 : 10));
        // Group 4 is the fifth country, Sweden, with the goods 4, 8 and 9. Each is followed by the
        // stock of all goods, 38, and that of Sweden, 22. Opening one group must not cut the first
        // total down to its records.
        CHECK(report.textOfGroup({1, {4}}, {&report.field("goods.id"), &ofAll, &ofGroup}) ==
              "400 3800 2200 800 3800 2200 900 3800 2200 ");
      }
}

TEST_CASE("A report on linked tables prints the same from either server, with that server's totals") {
  std::string expected;
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    const SampleDatabase shop(backEnd, R"(
      CREATE TABLE customers(id int, name varchar(20), country varchar(20));
      INSERT INTO customers VALUES (7, 'Zoë', 'Peru'), (8, 'anna', NULL), (9, 'Bo', 'Åland'), (10, 'Al', 'Peru');
      CREATE TABLE orders(id int, customer int, price numeric(8, 2), day date);
      INSERT INTO orders VALUES (1, 7, 10.50, '2024-01-31'), (2, 9, 1.25, '2024-02-29'), (3, 7, NULL, NULL),
        (4, 8, 99, '2023-12-31'), (5, 9, 2.75, '2024-02-01'), (6, 10, 400, '2022-07-04'), (7, 11, 5, NULL);)");
    // Order 7 names a customer that does not exist, so the join leaves it out. The fourth
    // customer, Al, puts two names into Peru and thereby tells the totals of both groups apart.
    LinkedReport report;
    for (const char* table : {"orders", "customers"}) addTable(report.tables, shop, table);
    report.tables.link({"orders.customer", "customers.id"});
    report.addGroup(report.field("customers.country"));
    report.addGroup(report.field("customers.name"));
    report.sortBy("orders.id");
    for (const char* column : {"orders.id", "orders.price", "orders.day"}) report.show(column);
    std::vector<RDFieldDefinition*> totals;
    // Level 0 is the whole report, 1 the country and 2 the customer's name within it, the order in
    // which the query below returns its sums.
    for (uint16_t level : {0, 1, 2})
      totals.push_back(
          &report.show(report.summary(report.field("orders.price"), level), &report.footer(level)));
    std::string records;
    // The server computes the expected totals itself, times 100 to match the reader's hundredths.
    // The order follows that of the report: no country first, then Åland, then the others. The
    // first row is order 4 with 51350 for all and 9900 for its country and name.
    for (const TextRow& row : shop.query(R"(
           SELECT CAST(100 * sum(price) OVER () AS int),
                  CAST(100 * sum(price) OVER (PARTITION BY country) AS int),
                  CAST(100 * sum(price) OVER (PARTITION BY country, name) AS int)
           FROM orders JOIN customers ON customer = customers.id
           ORDER BY country IS NOT NULL, country <> 'Åland', lower(name), orders.id)")) {
      for (const std::string& total : row) records += total + " ";
    }
    std::string read = report.read(totals);
    // The query does not mark where groups end, so the marks are taken from the report's text
    // before comparing.
    for (size_t at; (at = read.find("| ")) != read.npos;) read.erase(at, 2);
    CHECK(read == records);
    const std::string pages = report.pages();
    if (expected.empty()) expected = pages;
    CHECK(pages == expected);
  }
}

TEST_CASE("A report on xBase files joins, selects, sorts and totals their records") {
  TestFolder folder;
  writeXBaseTable(folder / "orders.dbf",
                  {"ID N(4,0); CUSTOMER N(4,0); PRICE N(8,2)",
                   {"1|7|10.50", "2|9|1.25", "3|7|0.25", "4|8|99.00", "5|9|2.75", "6|7|400.00"}});
  writeXBaseTable(folder / "customers.dbf", {"ID N(4,0); NAME C(20)", {"7|Zoë", "8|anna", "9|Bo"}});
  LinkedReport report;
  report.tables.addFile("orders", folder / "orders.dbf");
  report.tables.addFile("customers", folder / "customers.dbf");
  report.tables.link({"orders.CUSTOMER", "customers.ID"});
  report.addGroup(report.field("customers.NAME"));
  report.show("orders.ID");
  RDFieldDefinition& total = report.show(report.summary(report.field("orders.PRICE"), 1), &report.footer(1));
  report.select("{orders.PRICE} < 100");
  report.sortBy("orders.PRICE");
  // The order for 400.00 is not selected, which leaves Zoë 0.25 + 10.50 = 10.75. Within a group
  // the records go by price, so order 3 comes before order 1.
  CHECK(report.read({&report.field("customers.NAME"), &report.field("orders.ID"), &total}) ==
        "anna 400 9900 | Bo 200 400 Bo 500 400 | Zoë 300 1075 Zoë 100 1075 ");
}

TEST_CASE("Records of an xBase file come in the order that the report asks for, also by its index") {
  TestFolder folder;
  writeXBaseTable(folder / "goods.dbf", {"ID N(4,0); PRICE N(8,2); STOCK N(4,0)",
                                         {"1|5.00|7", "2|2.00|9", "3|4.00|8", "4|3.00|1"}});
  for (const char* selection : {"", "{goods.STOCK} > 5"})
    for (bool serverHelps : {false, true}) {
      CAPTURE(std::string(selection));
      CAPTURE(serverHelps);
      LinkedReport report;
      report.tables.addFile("goods", folder / "goods.dbf");
      report.tables.database.options.useIndexForSpeed = serverHelps;
      report.show("goods.ID");
      if (*selection) report.select(selection);
      report.sortBy("goods.PRICE");
      // The prices 2, 3, 4 and 5 belong to the goods 2, 4, 3 and 1. A stock above 5 leaves out
      // good 4, and the others keep their order.
      CHECK(report.read({&report.field("goods.ID")}) == (*selection ? "200 300 100 " : "200 400 300 100 "));
    }
}

// Pages are made after the first record has been read. In the second run other files are copied
// over the tables in between, and the pages must be those of the first run.
TEST_CASE("Who pages on after others have copied new tables over the files sees the old ones") {
  constexpr int kNotes = 300;
  const TestFolder folder, newer;
  // Writes both tables with the given word in their memo fields. Notes 1 to 150 point to client 0,
  // who does not exist; each later one points to the client of its own number.
  const auto write = [](const TestFolder& to, const std::string& word) {
    XBaseTable notes{"ID N(4,0); CLIENT N(4,0); NOTE M", {}}, clients{"ID N(4,0); ABOUT M", {}};
    for (int id = 1; id <= kNotes; ++id) {
      const std::string number = std::to_string(id);
      // Nothing that is read for the first page is linked.
      notes.rows.push_back(number + (id > kNotes / 2 ? "|" + number : "|0") + "|" + word + number);
      clients.rows.push_back(number + "|" + word + "er" + number);
    }
    writeXBaseTable(to / "notes.dbf", notes);
    writeXBaseTable(to / "clients.dbf", clients);
  };
  write(folder, "old");
  write(newer, "new");
  std::string expected;
  for (const bool copies : {false, true}) {
    LinkedReport report;
    report.tables.addFile("notes", folder / "notes.dbf");
    report.tables.addFile("clients", folder / "clients.dbf");
    report.tables.link({"notes.CLIENT", "clients.ID"});
    report.show("notes.NOTE");
    report.show("clients.ABOUT");
    // Prepares the source without reading it to the end, so that most records are still to come
    // when the files are replaced.
    must(prepareSource(report.document(), report.source));
    DSRecordStore first;
    must(report.source->ReadRecord(0, first, {}));
    // Both the tables and their memo files are replaced, since the texts lie in the latter.
    for (const char* file : {"notes.dbf", "notes.dbt", "clients.dbf", "clients.dbt"})
      if (copies) writeFile(folder / file, readFile(newer / file));
    const std::string pages = report.pages();
    if (!copies) expected = pages;
    CHECK(pages == expected);
  }
  // The last note has a client, and both texts are the old ones. This also shows that the pages
  // reached the end and did not agree by being empty.
  CHECK(expected.ends_with("old300 older300"));
}

TEST_CASE("A group opens onto its records, whoever has formed it") {
  for (BackEnd backEnd : kBackEnds)
    for (bool serverGroups : {false, true}) {
      CAPTURE(int(backEnd));
      CAPTURE(serverGroups);
      GoodsByCountry report(backEnd, serverGroups);
      report.sortBy("goods.id");
      RDFieldDefinition& total =
          report.show(report.summary(report.field("goods.price"), 1), &report.footer(1));
      must(readReport(report.document(), report.source));
      CHECK(report.source->GetRecordCount() == (serverGroups ? 5 : 10));

      // Each good is followed by the total of its group. Good 6 has no price, so its total is null
      // and shown as "-"; Chile's is 109.24 for the goods 1, 3 and 7.
      const std::string groups[] = {"600 - ", "1000 100 ", "100 10924 300 10924 700 10924 ",
                                    "200 1260 500 1260 ", "400 6950 800 6950 900 6950 "};
      // The 1 is the level of the group and n its place among the countries, counted from 0.
      for (uint32_t n = 0; n < std::size(groups); ++n)
        CHECK(report.textOfGroup({1, {n}}, {&report.field("goods.id"), &total}) == groups[n]);
    }
}

TEST_CASE("A group that opens from within two others has the totals of those") {
  for (BackEnd backEnd : kBackEnds)
    for (bool serverGroups : {false, true}) {
      CAPTURE(int(backEnd));
      CAPTURE(serverGroups);
      GoodsByCountry report(backEnd, serverGroups);
      report.addGroup(report.field("goods.name"));
      report.addGroup(report.field("goods.stock"));
      std::vector<RDFieldDefinition*> shown{&report.field("goods.id")};
      for (uint16_t level : {1, 2, 3})
        shown.push_back(
            &report.show(report.summary(report.field("goods.price"), level), &report.footer(level)));
      must(readReport(report.document(), report.source));
      // The path leads to the fifth country, Sweden, its second name, Bo, and the first stock
      // there: good 8. Sweden's total is 69.50 and takes in more than this good, while name and
      // stock have 50.00 each.
      CHECK(report.textOfGroup({3, {4, 1, 0}}, shown) == "800 6950 5000 5000 ");
    }
}

TEST_CASE("In a later month, groups that a server has formed open onto the records of theirs") {
  // 40 days lead out of the current month whatever day it is, and also beyond the 20 days that
  // {@Start} goes back. At the later date both selections would thus find other sales than today.
  const int32_t today = QMGetToday(), later = today + 40;
  const auto inQuotes = [](int32_t day) {
    const auto [year, month, dayOfMonth] = QMDayNumberToDate(day);
    return "'" + std::to_string(year) + '-' + formatPadded(month, true, 2) + '-' +
           formatPadded(dayOfMonth, true, 2) + "'";
  };
  const TestFolder folder;
  for (BackEnd backEnd : kBackEnds) {
    std::string rows = "CREATE TABLE sales(id int, country varchar(20), day date);";
    for (const auto& [id, country, day] :
         {std::tuple{1, "Chile", today}, {2, "Peru", today}, {3, "Chile", later}, {4, "Peru", later}})
      rows +=
          "INSERT INTO sales VALUES (" + std::to_string(id) + ", '" + country + "', " + inQuotes(day) + ");";
    const SampleDatabase shop(backEnd, rows);
    for (const char* selection :
         {"{sales.day} in MonthToDate", "{sales.day} >= {@Start} and {sales.day} <= CurrentDate"}) {
      CAPTURE(int(backEnd));
      CAPTURE(std::string(selection));
      LinkedReport report;
      addTable(report.tables, shop, "sales");
      // Hides the current date in a formula, so that the selection depends on it indirectly, too.
      report.addFormula("Start", "CurrentDate - 20");
      report.show("sales.id");
      // The smallest sum of ids comes first: Chile with sale 1 has the top place, and Peru with
      // sale 2 falls to the others.
      report.groupByTop(1, "sales.country", "sales.id", vrAscendingOrder, /*serverGroups=*/true);
      report.select(selection);
      must(readReport(report.document(), report.source));
      // The sales 3 and 4 lie in the future and are not selected. One sale is left for each
      // country, so there are two records.
      CHECK(report.source->GetRecordCount() == 2);
      const auto openGroups = [&](LinkedReport& report) {
        // Moves the print date on. Worked out anew, the selection would now find the sales 3 and
        // 4, but the groups were formed for 1 and 2 and must open onto those.
        report.document().SetPrintDate(later, false);
        report.definition().Changed(ChangeSections);
        must(readReport(report.document(), report.source));
        // The second one gathers all others, which the report must find by itself.
        CHECK(report.textOfGroup({1, {0}}, {&report.field("sales.id")}) == "100 ");
        CHECK(report.textOfGroup({1, {1}}, {&report.field("sales.id")}) == "200 ");
      };
      Ref<DSReportParameters> parameters;  // The data are saved for them.
      must(DSReportParameters::Create(report.document(), parameters, false));
      report.document().AddParameterSet(*parameters);
      report.document().SetSaveDataWithReport(true);
      must(report.document().SaveToFile(folder / "sales.rpt", true, FileFormat::Current));
      openGroups(report);
      LinkedReport opened(folder / "sales.rpt");
      CHECK(opened.document().HasSavedData(true));
      // The opened file must know for which date its groups were formed, as it has not read them
      // from the server itself.
      openGroups(opened);
    }
  }
}

TEST_CASE("Groups that a server has formed can get a column of another type, and other totals") {
  // A report by one column with hidden details and a sum of prices, which can be changed after it
  // has been printed.
  struct Design : GoodsReport {
    Design(BackEnd backEnd, const char* column) : GoodsReport(backEnd) {
      definition().SetPerformGroupingOnServer(true);
      details().GetArea()->GetOptions().edit().hideForDrillDown = true;
      group = &addGroup(field(column));
      total("goods.price");
    }
    void total(const char* column) { show(summary(field(column), 1), &footer(1)); }
    void groupBy(const char* column) { group->SetGroupCondition(RDGroupOptions(&field(column))); }
    std::string print() {
      definition().Changed(ChangeGroups);
      must(readReport(document(), source));
      // Throws away the formatted pages and what was kept for going on from them, so that pages()
      // shows the new design.
      document().DiscardFormattedPages({.alsoStates = true});
      return pages();
    }
    RDGroupAreaPair* group;
  };
  const struct {
    const char* column;
    // The number of different values of the column among the ten goods, null included, and so the
    // number of records that the server sends.
    uint32_t groups;
  } kColumns[] = {{"goods.price", 8}, {"goods.day", 10}, {"goods.stock", 9}};
  for (BackEnd backEnd : kBackEnds)
    for (const auto& [column, groups] : kColumns) {
      CAPTURE(int(backEnd));
      CAPTURE(std::string(column));
      // `edited` is changed step by step, while `other` and `former` are built with the design
      // that it should arrive at. Whatever remains of an earlier design makes their pages differ.
      Design edited(backEnd, "goods.country"), other(backEnd, column), former(backEnd, "goods.country");
      const std::string before = edited.print();
      edited.groupBy(column);
      CHECK(edited.print() == other.print());
      CHECK(edited.source->GetRecordCount() == groups);
      edited.total("goods.stock");
      other.total("goods.stock");
      CHECK(edited.print() == other.print());
      edited.groupBy("goods.country");
      former.total("goods.stock");
      CHECK(edited.print() == former.print());
      // The sum of stock has been added since, so the pages must have changed. Equal ones would
      // mean that the old ones were shown again.
      CHECK(edited.pages() != before);
    }
}

TEST_CASE("Groups that a server forms need no column of a running total in hidden details") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    GoodsReport report(backEnd);
    report.definition().SetPerformGroupingOnServer(true);
    report.addGroup(report.field("goods.country"));
    RDRunningTotalFieldDefinition* run = nullptr;
    must(report.fields().GetRunningTotalField({&report.field("goods.stock"), vrSTSum}, "Run",
                                              makeRef<RDRunningTotalCondition>(),
                                              makeRef<RDRunningTotalCondition>(), run));
    // Goes into the details, which are hidden below. It is not printed, so its column must not
    // force the report to fetch single goods.
    report.show(*run);
    report.show(report.summary(report.field("goods.price"), 1), &report.footer(1));
    report.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
    must(readReport(report.document(), report.source));
    CHECK(report.source->GetRecordCount() == 5);
    // The sums of prices by country. The first group, without a country, has no price and prints
    // nothing, so four numbers stand for five records.
    CHECK(report.pages() == "1.00 109.24 12.60 69.50");
  }
}

TEST_CASE("The others of a top N open onto all records but those of the groups before them") {
  const struct {
    uint16_t n;
    VRSortDirection direction;
    // With one group in falling order Chile stays apart with 109.24, and with two Sweden with
    // 69.50. In rising order the group without a price comes first, then Åland with 1.00. The
    // others keep the order of country and id.
    const char* others;
  } cases[] = {{1, vrDescendingOrder, "600 1000 200 500 400 800 900 "},  // Chile is apart
               {2, vrDescendingOrder, "600 1000 200 500 "},
               {1, vrAscendingOrder, "1000 100 300 700 200 500 400 800 900 "},  // the one without a country
               {2, vrAscendingOrder, "100 300 700 200 500 400 800 900 "}};
  for (auto& c : cases)
    for (BackEnd backEnd : kBackEnds)
      for (bool serverGroups : {false, true}) {
        CAPTURE(&c - cases);
        CAPTURE(int(backEnd));
        CAPTURE(serverGroups);
        GoodsReport report(backEnd);
        report.groupByTop(c.n, "goods.country", "goods.price", c.direction, serverGroups);
        report.sortBy("goods.id");
        must(readReport(report.document(), report.source));
        CHECK(report.source->GetRecordCount() == (serverGroups ? 5 : 10));
        // The named groups take the places 0 to n - 1, so the others are at place n.
        CHECK(report.textOfGroup({1, {c.n}}, {&report.field("goods.id")}) == c.others);
      }
}

TEST_CASE("Texts that differ only in the white space behind them open as the groups that they form") {
  const struct {
    uint16_t top;
    // White space at the end tells texts apart, letter case does not. 'Chile ' has 8 + 8 = 16 and
    // comes first, 'Chile' and 'chile' share 6, Aruba has 2 and the one without a country 1. With
    // a top of 1 the last three groups become the others.
    std::vector<const char*> groups;
  } cases[] = {{9, {"200 600 ", "100 400 ", "300 ", "500 "}}, {1, {"200 600 ", "500 300 100 400 "}}};
  for (BackEnd backEnd : kBackEnds) {
    const SampleDatabase shop(backEnd, R"(
      CREATE TABLE goods(id int, country varchar(20), price int);
      INSERT INTO goods VALUES (1, 'Chile', 3), (2, 'Chile ', 8), (3, 'Aruba', 2), (4, 'chile', 3), (5, NULL, 1),
        (6, 'Chile ', 8);)");
    for (const auto& c : cases)
      for (bool serverGroups : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(c.top);
        CAPTURE(serverGroups);
        LinkedReport report;
        addTable(report.tables, shop, "goods");
        report.show("goods.id");
        report.groupByTop(c.top, "goods.country", "goods.price", vrDescendingOrder, serverGroups);
        report.sortBy("goods.id");
        must(readReport(report.document(), report.source));
        // A server that ignored the space behind 'Chile ' would send three groups instead of four.
        CHECK(report.source->GetRecordCount() == (serverGroups ? 4 : 6));
        for (uint32_t n = 0; n < c.groups.size(); ++n)
          CHECK(report.textOfGroup({1, {n}}, {&report.field("goods.id")}) == c.groups[n]);
      }
  }
}

// A server that cannot say which texts are others reads all records instead.
TEST_CASE("Groups within the others of a top N have the records of all of them") {
  const struct {
    const char *outer, *inner;
    // The two differ in the second case: the goods 1 and 7, "Chile" and "chile", are two records
    // for the report, but one group with the total 9.25 if the server forms it.
    const char* others[2];  // when the report groups, and when the server does
    const char* third;
  } cases[] = {{"goods.country",
                "goods.name",
                {"- 1250 |  100 | anna 10 | Zoë - ", "- 1250 |  100 | anna 10 | Zoë - "},
                "200 10 "},
               {"goods.stock",
                "goods.country",
                {"- - | Åland 100 | Chile 925 chile 925 | Peru 1260 Peru 1260 | Sweden 1950 Sweden 1950 ",
                 "- - | Åland 100 | Chile 925 | Peru 1260 Peru 1260 | Sweden 1950 Sweden 1950 "},
                "100 925 700 925 "}};
  for (auto& c : cases)
    for (BackEnd backEnd : kBackEnds)
      for (bool serverGroups : {false, true}) {
        CAPTURE(std::string(c.outer));
        CAPTURE(int(backEnd));
        CAPTURE(serverGroups);
        GoodsReport report(backEnd);
        report.groupByTop(2, c.outer, "goods.price", vrDescendingOrder, serverGroups);
        report.addGroup(report.field(c.inner));
        // The inner groups are hidden at first, so the server need not tell them apart until
        // somebody opens the others.
        for (bool header : {true, false})
          report.definition().GetGroupAreaPair(1)->GetArea(header).GetOptions().edit().hideForDrillDown =
              true;
        RDFieldDefinition& total =
            report.show(report.summary(report.field("goods.price"), 2), &report.footer(2));
        must(readReport(report.document(), report.source));
        // Two groups have places of their own, so the others are at place 2. Opened, they must
        // split into inner groups, each with its own total.
        CHECK(report.textOfGroup({1, {2}}, {&report.field(c.inner), &total}) == c.others[serverGroups]);
        must(readReport(report.document(), report.source));
        // Opens the third inner group within the others. For countries this is "anna", good 2 with
        // 0.10; for stocks it is Chile, the goods 1 and 7 with 9.25 together.
        CHECK(report.textOfGroup({2, {2, 2}}, {&report.field("goods.id"), &total}) == c.third);
      }
}

TEST_CASE("A server selects by an empty date as the report does") {
  const struct {
    // Good only for moment 4, which is null. Read as the default it becomes the empty date, so it
    // equals Date(0, 0, 0) and lies in ranges that begin there. Moment 3 counts as 29 February in
    // spite of its time.
    const char *selection, *ids, *idsOfDefaults;  // where nulls are read as the default, too
  } kSelections[] = {
      {"{moments.at} = Date(0, 0, 0)", "", "400 "},
      {"{moments.at} <> Date(0, 0, 0)", "100 200 300 ", "100 200 300 "},
      {"{moments.at} < Date(0, 0, 0)", "", ""},
      {"{moments.at} > Date(0, 0, 0)", "100 200 300 ", "100 200 300 "},
      {"{moments.at} in [Date(0, 0, 0), Date(2024, 2, 29)]", "200 300 ", "200 300 400 "},
      {"{moments.at} in Date(0, 0, 0) to Date(2024, 2, 29)", "100 200 300 ", "100 200 300 400 "},
  };
  for (BackEnd backEnd : kBackEnds) {
    const SampleDatabase moments(backEnd, R"(
      CREATE TABLE moments(id int, at timestamp);
      INSERT INTO moments VALUES (1, '2024-01-31 00:00:00'), (2, '2024-02-29 00:00:00'),
        (3, '2024-02-29 23:59:59'), (4, NULL);)");
    for (const auto& c : kSelections)
      for (bool defaults : {false, true})
        for (bool serverHelps : {false, true}) {
          CAPTURE(int(backEnd));
          CAPTURE(std::string(c.selection));
          CAPTURE(defaults);
          CAPTURE(serverHelps);
          LinkedReport report;
          addTable(report.tables, moments, "moments");
          report.database().options().useIndexForSpeed = serverHelps;
          report.database().options().convertNullFieldToDefault = defaults;
          report.select(c.selection);
          report.sortBy("moments.id");
          CHECK(report.read({&report.show("moments.id")}) == std::string(defaults ? c.idsOfDefaults : c.ids));
        }
  }
}

TEST_CASE("Without letter case, a server takes those texts for one that the report takes for one") {
  const struct {
    const char *text, *other;
    // Says whether equality and grouping take both texts for one. "ﬁ" and "fi" or "ß" and "ss"
    // stay apart, while "½" and its three characters are one.
    bool areOne;
  } kPairs[] = {
      {"m²", "M2", true},       {"①", "1", true},         {"a\u00A0b", "A b", true},
      {"e\u0301t", "Ét", true}, {"a\u00ADb", "ab", true},  // a hyphen that shows only at the end of a line
      {"Σας", "σασ", true},     {"½", "1⁄2", true},       {"\u0662", "2", true},  // an Arabic digit
      {"ﬁ", "fi", false},       {"ａ", "a", false},       {"ｶ", "カ", false},
      {"か\u3099", "が", true}, {"ß", "ss", false},       {"ſ", "s", false},
      {"é", "e", false},        {"İ", "i", false},        {"ı", "I", false},
  };
  std::string rows, likes[std::size(kPairs)];
  // Each pair gives two records: id 1 has `text`, id 2 has `other`. The pair's number, counted
  // from 1, lets one table serve all pairs.
  for (int pair = 1; const auto& [text, other, areOne] : kPairs) {
    const std::string number = std::to_string(pair++);
    rows += (rows.empty() ? "(1, " : ", (1, ") + number + ", '" + text + "'), (2, " + number + ", '" + other +
            "')";
  }
  for (BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(
        backEnd, "CREATE TABLE texts(id int, pair int, name varchar(20)); INSERT INTO texts VALUES " + rows);
    for (bool serverHelps : {false, true})
      for (const auto& pair : kPairs) {
        CAPTURE(int(backEnd));
        CAPTURE(serverHelps);
        CAPTURE(std::string(pair.text));
        const std::string ofPair = "{texts.pair} = " + std::to_string(&pair - kPairs + 1);
        LinkedReport list;
        addTable(list.tables, database, "texts");
        list.database().options().useIndexForSpeed = serverHelps;
        list.sortBy("texts.id");
        RDFieldDefinition& shown = list.show("texts.id");
        const bool areEquallyLong = QMString::GetLength(pair.text) == QMString::GetLength(pair.other);
        for (const bool asStart : {false, true}) {  // A start is sought in as many characters as it has.
          CAPTURE(asStart);
          list.select(ofPair + " and {texts.name} " + (asStart ? "startswith '" : "= '") + pair.other + "'");
          // "½" is one character and "1⁄2" three, so they are equal as a whole, but the start of
          // the one cannot be the whole of the other. Record 2 holds the text that is sought and
          // is found in any case.
          const bool findsBoth = pair.areOne && (areEquallyLong || !asStart);
          CHECK(list.read({&shown}) == std::string(findsBoth ? "100 200 " : "200 "));
        }
        list.select(ofPair + " and {texts.name} like '" + pair.other + "*'");  // Only letter case is ignored.
        // The table does not say what "like" finds. The first run for a pair sets it, and the
        // other server and the other way of selecting must find the same.
        std::string& expected = likes[&pair - kPairs];
        const std::string found = list.read({&shown});
        if (expected.empty()) expected = found;
        CHECK(found == expected);

        LinkedReport groups;
        addTable(groups.tables, database, "texts");
        groups.database().options().useIndexForSpeed = serverHelps;
        groups.definition().SetPerformGroupingOnServer(serverHelps);
        groups.select(ofPair);
        groups.sortBy("texts.id");
        groups.addGroup(groups.field("texts.name"));
        groups.show(groups.summary(groups.field("texts.id"), 1), &groups.footer(1));
        groups.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
        must(readReport(groups.document(), groups.source));
        // The server must have put both texts into one group, or made two of them. Without its
        // help the number of records says nothing about groups.
        CHECK((!serverHelps || groups.source->GetRecordCount() == (pair.areOne ? 1 : 2)));
        const std::string opened = groups.textOfGroup({1, {0}}, {&groups.field("texts.id")});
        // The first group has both records exactly when the texts are one; otherwise it has one of
        // them.
        CHECK((opened == "100 200 ") == pair.areOne);
      }
  }
}

TEST_CASE("A client's handlers read fields of hidden details, also where a server could form the groups") {
  for (BackEnd backEnd : kBackEnds)
    for (bool serverGroups : {false, true})
      for (bool ofPages : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(serverGroups);
        GoodsByCountry report(backEnd, serverGroups);
        report.show(report.field("goods.country"), &report.footer(1));
        report.sortBy("goods.id");
        const auto client = handleOf<client::Report>(report.document());
        const auto id =
            client.Database().Tables()[1].Fields().GetItemByName("id").as<client::FieldDefinition>();
        std::string read;
        // Reads the id during formatting, though no object shows it in the hidden details. The
        // report cannot foresee this from its design.
        const auto readId = [&] {
          read += id.Value().text() + " ";
        };
        const auto listening = ofPages ? client.onBeforeFormatPage([&](int32_t) { readId(); })
                                       : client.Sections()["GF1"].onFormat([&](const auto&) { readId(); });
        must(readReport(report.document(), report.source));
        report.pages();
        // The page begins with good 6, which has no country and so sorts first. The footers of the
        // groups see the last good of each: 6, 10, 7, 5 and 9, sorted by id within their
        // countries.
        CHECK(read == (ofPages ? "6 " : "6 10 7 5 9 "));
      }
}
