/*
 * Reads reports with cross-tabs and compares their grids as text, from the database and in some
 * tests from saved forms as well. The text comes from gridsOf, which walks the records of a source
 * and asks for the grid of each cross-tab where a group starts. Tests that change a report read it
 * again through the same DataSourceUse, and the expected text tells whether the cross-tabs
 * followed the change. The last two tests break off a run and look for the full grids after a
 * later one.
 */
#include "engine/datasources/data_source.h"
#include "framework/base/progress_listener.h"
#include "report/bands/layout_edits.h"
#include "report/document/read_limits.h"
#include "report/sources/data_source_manager.h"
#include "support/cross_tab.h"
#include "support/grid_text.h"
#include "support/kept_report.h"
#include "support/read_report.h"

using namespace vr;

namespace {

// One in the report's footer, and one in each country's.
void showCrossTabs(KeptReport& report) {
  report.addGroup(report.field("O.Country"));
  for (uint16_t level : {0, 1}) {
    RDAreaPair& pair = *report.definition().GetAreaPairForLevel(level);
    addCrossTab(*pair.GetArea(false).GetSections()[0], {{"O.City"}, {"O.Country"}, {"O.Amount"}});
  }
}

// What pages would show, once for each country.
std::string gridsOf(KeptReport& report, DSDataSourceBase& source) {
  auto reader = makeRef<DSRecordReader>(source);
  std::string grids;
  for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext()))
    for (RDReportObject* object : report.definition().GetCrossTabs()) {
      // Grids are taken only where a group begins. A report without groups gives one line for each
      // cross-tab; one with countries repeats the report's grid for each of them.
      if (!reader->StartsGroup()) continue;
      Ref<DSValueGrid> grid;
      must(GetCrossTabGrid(*reader, static_cast<RDCrossTabObject&>(*object), grid));
      // A missing grid leaves a line of its own, so that it shows in the comparison.
      grids += grid ? textOf(*grid) + "\n" : "nothing\n";
    }
  return grids;
}
// Whoever holds the data source keeps its records.
std::string gridsOf(KeptReport& report, DataSourceUse& source) {
  // Has the records read first. The overload above takes a source that the caller has run already.
  report.readRecords(source);
  return gridsOf(report, *source);
}

void checkSavedForms(KeptReport& report, const std::string& grids) {
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    CAPTURE(form);
    // A new use for each form, so that none works with the source of the form before.
    DataSourceUse saved;
    CHECK(gridsOf(opened, saved) == grids);
  });
}

}  // namespace

TEST_CASE("Cross-tabs of a report that is saved with its data need no database") {
  KeptReport report;
  showCrossTabs(report);
  DataSourceUse source;
  const std::string grids = gridsOf(report, source);
  // Columns come first, and each row follows after a comma. In city p the countries have 2100,
  // 900, 1700, 500 and 1300, which make 6500.
  CHECK(grids.starts_with("A B C D E Total, p 2100 900 1700 500 1300 6500, "));
  // The last line is country E's own grid. It agrees with the E column above, 1300 for p. A city
  // without a value there shows null and not 0.
  CHECK(grids.ends_with("E Total, p 1300 1300, q null null, r 300 300, s 1800 1800, Total 3400 3400\n"));
  checkSavedForms(report, grids);
}

TEST_CASE("Saved cross-tabs keep their groups, in whatever order and under whatever names") {
  KeptReport report;
  // Spreads the records over several months: an Id of 7 gives 1 + 3, and so 5 April 2024.
  report.addFormula("Day", "Date (2024, 1 + Truncate ({O.Id} / 2), 5)");
  const auto specified = [](OthersMode others) {
    return [=](RDGroupOptions& options) {
      // First takes country B, while None names a country that does not occur, so an empty named
      // group is covered too. The mode decides what becomes of the remaining countries.
      const RDValueRangeList named{{{"First", "{O.Country} = 'B'"}, {"None", "{O.Country} = 'Z'"}}, others};
      options.SetSpecifiedGroups(&named);
      options.SetSpecifiedOthersName("Others");
      options.SetSortDirection(vrSpecifiedOrder);
    };
  };
  const struct {
    std::vector<CrossTabGroup> rows, columns;
    std::function<void(RDGroupOptions&)> changeFirstRow = {};
  } shapes[] = {
      {{{"@Day", int32_t(DatePeriod::Month), vrDescendingOrder}}, {"O.Country"}},
      {{{"O.Note", 0, vrOriginalOrder}, "O.Country", "O.City"}, {}},
      {{"O.Country", "O.City"}, {}, specified(OthersMode::Together)},
      {{"O.Country"}, {"O.City"}, specified(OthersMode::Discarded)},
      {{"O.Country"}, {}, specified(OthersMode::OwnGroups)},
      {{{"O.Country", 0, vrDescendingOrder}, "O.City"},
       {"O.Note"},
       [](RDGroupOptions& options) {
         options.SetTopOrBottomN(2, false);
         options.SetTopNOthersName("Rest");
       }},
  };
  // All shapes go into one section of one report, so their values are saved side by side and must
  // not be mixed up.
  for (const auto& shape : shapes) {
    RDCrossTabObject& crossTab =
        addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
                    {shape.rows, shape.columns, {{"O.Amount"}, {"O.City", vrSTMaximum}}});
    if (!shape.changeFirstRow) continue;
    auto& first = static_cast<RDCrossTabGroup&>(*crossTab.GetDefinition().GetGroup(Axis::Rows, 0));
    // Changes a copy and hands it back as a whole, which keeps the options that the shape does not
    // mention.
    RDGroupOptions options(first.GetGroupOptions());
    shape.changeFirstRow(options);
    first.SetGroupOptions(options);
  }
  DataSourceUse source;
  const std::string grids = gridsOf(report, source);
  // This is the fifth shape. B is called First and leads with 4600, the other countries keep
  // groups of their own, and None does not show. The five sums make 20700. Of the two summaries
  // the text has only the first.
  CHECK(grids.find("\nTotal, First 4600, A 5400, C 3800, D 3500, E 3400, Total 20700\n") != grids.npos);
  checkSavedForms(report, grids);
}

TEST_CASE("Saved values belong to the cross-tab that shows them, in whatever order these were inserted") {
  KeptReport report;
  // The footer gets its cross-tab of sums first and the header its counts second, the reverse of
  // their order in the report.
  for (bool header : {false, true})
    addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, header),
                {{"O.City"}, {}, {{"O.Amount", header ? vrSTCount : vrSTSum}}});
  DataSourceUse source;
  const std::string grids = gridsOf(report, source);
  const size_t second = grids.find('\n') + 1;
  KeptReport opened(report.save());
  opened.emptyDatabase();
  DataSourceUse saved;
  // In the opened report the header's grid comes first, so the two lines change places. Values
  // handed out in the order of insertion would put sums into the grid of counts.
  CHECK(gridsOf(opened, saved) == grids.substr(second) + grids.substr(0, second));
}

TEST_CASE("A report may be saved with the data of cross-tabs that are gone") {
  KeptReport report;
  showCrossTabs(report);
  DataSourceUse source;
  // Called for its reading alone: the data must hold both cross-tabs before one is removed.
  gridsOf(report, source);
  // This is the report's cross-tab, so the first text that is left is the grid of country A, with
  // the same 2100 for p as in the first test.
  must(RemoveObject(report.definition(), *report.definition().GetCrossTabs()[0]));
  KeptReport opened(report.save());
  opened.emptyDatabase();
  DataSourceUse saved;
  CHECK(gridsOf(opened, saved).starts_with("A Total, p 2100 2100, "));
}

TEST_CASE("A cross-tab is ranked anew when another summary comes to the place of the one that ranks it") {
  // With savedUnseen the swap is saved before a run has ranked the groups by the new summary, and
  // the saved forms must still show the new ranking.
  for (const bool savedUnseen : {false, true}) {
    CAPTURE(savedUnseen);
    KeptReport report;
    RDCrossTabObject& crossTab = addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
                                             {{"O.Country"}, {}, {{"O.Amount"}, {"O.Amount", vrSTMinimum}}});
    auto& countries = static_cast<RDCrossTabGroup&>(*crossTab.GetDefinition().GetGroup(Axis::Rows, 0));
    RDGroupOptions options(countries.GetGroupOptions());
    // Asks for the bottom two: E and D have the smallest sums of the five countries. The total
    // still covers all of them, 20700.
    options.SetTopOrBottomN(2, true);
    countries.SetGroupOptions(options);
    DataSourceUse source;
    CHECK(gridsOf(report, source) == "Total, E 3400, D 3500, Total 20700\n");
    // Ranking goes by the place of the summary, and the minimum now stands first. C and E have the
    // smallest minima, 200 and 300, and the total is the minimum of all records, 200.
    crossTab.GetDefinition().SwapSummaries(0, 1);
    report.document().SetModified(true);
    const std::string byMinimum = "Total, C 200, E 300, Total 200\n";
    if (!savedUnseen) CHECK(gridsOf(report, source) == byMinimum);
    checkSavedForms(report, byMinimum);
  }
}

TEST_CASE("A cross-tab moves with its group, also where that changes places with one of the same field") {
  KeptReport report;
  for (const char* name : {"O.Country", "O.City", "O.Country"}) report.addGroup(report.field(name));
  addCrossTab(*report.definition().GetSection(AreaKind::Group, 0, 0, false), {{"O.City"}, {}, {"O.Amount"}});
  DataSourceUse source;
  CHECK(gridsOf(report, source).starts_with("Total, p 2100, "));
  RDReportDefinition& definition = report.definition();
  // The third group becomes the first and the first the third. The cross-tab goes along to the
  // innermost level, where one country and one city are left, so p is its only row and equals the
  // total. If it were matched by field it could stay behind with the other Country group, which
  // now leads.
  definition.ReorderGroups(std::array{definition.GetGroupAreaPair(2), definition.GetGroupAreaPair(1),
                                      definition.GetGroupAreaPair(0)});
  report.document().SetModified(true);
  CHECK(gridsOf(report, source).starts_with("Total, p 2100, Total 2100\n"));
}

TEST_CASE("Cross-tabs are grouped anew when letter case begins or ceases to count") {
  KeptReport report;
  // Even Ids spell their country in lower case, so that each of the five countries occurs in two
  // spellings.
  report.addFormula("Mixed", "If {O.Id} mod 2 = 0 Then LowerCase ({O.Country}) Else {O.Country}");
  addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
              {{"@Mixed"}, {"O.Id"}, {"O.Amount"}});
  DataSourceUse source;
  // This order covers the change in both directions on one source.
  for (const bool ignored : {true, false, true}) {
    report.definition().SetCaseInsensitiveCompare(ignored);
    report.document().SetModified(true);
    const std::string grid = gridsOf(report, source);
    CAPTURE(grid);
    // A comma stands before each row: five countries and the total make 6, ten spellings and the
    // total make 11.
    CHECK(size_t(std::ranges::count(grid, ',')) == (ignored ? 6 : 11));
  }
}

TEST_CASE("Groups of a boolean are called by their first record, as those of a report are") {
  // Of the six records the third and the sixth are true. OnEveryYes ends a group with each of
  // them: records 1 to 3 have 900 and 4 to 6 have 1800, and both groups begin with a False.
  // OnNextIsYes begins a group with each of them: 1 and 2 have 500, 3 to 5 have 1500, and 6 alone
  // has 700.
  const struct {
    BooleanCondition condition;
    const char* rows;
  } cases[] = {{OnEveryYes, "False 900, False 1800, Total 2700\n"},
               {OnNextIsYes, "False 500, True 1500, True 700, Total 2700\n"}};
  for (auto& c : cases) {
    KeptReport report(6);
    report.addFormula("Third", "{O.Id} mod 3 = 0");
    addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
                {{{"@Third", c.condition, vrOriginalOrder}}, {}, {{"O.Amount"}}});
    DataSourceUse source;
    CHECK(gridsOf(report, source) == "Total, " + std::string(c.rows));
  }
}

TEST_CASE("Groups in original order stay so when a sorted report is totalled again") {
  KeptReport report;
  report.addGroup(report.field("O.City"));
  addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
              {{{"O.Country", 0, vrOriginalOrder}}, {}, {"O.Amount"}});
  DataSourceUse source;
  const std::string grid = gridsOf(report, source);
  // In original order a group begins wherever the country changes, so C 200 is one run of records
  // and not all of C, which has 3800. Such runs exist only in the order of reading.
  CHECK(grid.starts_with("Total, C 200, E 300, B 400, "));
  // The new total is made from records that are sorted by city by now, and the cross-tab must not
  // take its runs from that order.
  report.showTotal(1);
  report.document().SetModified(true);
  CHECK(gridsOf(report, source) == grid);
  checkSavedForms(report, grid);
}

TEST_CASE("A cross-tab spells its groups as they were read first, however the records are sorted") {
  KeptReport report;
  report.definition().SetCaseInsensitiveCompare(true);
  report.addFormula("Mixed", "If {O.Id} mod 2 = 0 Then LowerCase ({O.Country}) Else {O.Country}");
  report.show("@Mixed");
  addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false), {{"@Mixed"}, {}, {"O.Amount"}});
  DataSourceUse source;
  const std::string grid = gridsOf(report, source);
  // The highest Id now leads. A cross-tab that took its spelling from the sorted records could
  // change it here.
  report.sortBy("O.Id", vrDescendingOrder);
  report.addGroup(report.field("O.City"));
  // Grouping by city repeats the report's grid for each city, hence the comparison with the
  // beginning only.
  CHECK(gridsOf(report, source).starts_with(grid));
}

TEST_CASE(
    "Years and months of a cross-tab are named by the record that was read first, however they are sorted") {
  KeptReport report;
  // Id 1 falls in February, 2 in March and 3 in January, so the first month by date is not the
  // first one read.
  report.addFormula("Day", "Date (2024, 1 + {O.Id} mod 3, 5)");
  RDFormulaFieldDefinition& named = report.addFormula("Named", "\"of \" + ToText ({O.Id}, 0)");
  report.show("@Named");
  RDCrossTabObject& crossTab = addCrossTab(
      *report.definition().GetSection(AreaKind::Report, 0, 0, false),
      {{{"@Day", int32_t(DatePeriod::Year)}, {"@Day", int32_t(DatePeriod::Month)}}, {}, {"O.Amount"}});
  for (size_t i : {0, 1}) {
    auto& group = static_cast<RDCrossTabGroup&>(*crossTab.GetDefinition().GetGroup(Axis::Rows, i));
    RDGroupOptions options(group.GetGroupOptions());
    options.SetGroupNameFormula(&named);
    options.groupNameSource = RDGroupOptions::kNameFromFormula;
    group.SetGroupOptions(options);
  }
  DataSourceUse source;
  const std::string grid = gridsOf(report, source);
  CAPTURE(grid);
  // January leads the rows and is named by record 3, the first that falls in it, although record 1
  // was read before.
  CHECK(grid.starts_with("Total, of 3 "));
  CHECK(grid.find(", of 1 ", grid.find(", of 1 ") + 1) != grid.npos);  // February, and the year
  report.sortBy("O.Id", vrDescendingOrder);
  report.document().SetModified(true);
  CHECK(gridsOf(report, source) == grid);
}

TEST_CASE("Cross-tabs follow the formulas that compare texts when letter case begins or ceases to count") {
  KeptReport report;
  // When case is ignored, a equals A and the formula is true for each record; otherwise it is
  // false for each. So the whole 20700 moves from one group to the other.
  report.addFormula("IsLower", "LowerCase ({O.Country}) = {O.Country}");
  addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
              {{"@IsLower"}, {}, {"O.Amount"}});
  DataSourceUse source;
  for (const bool ignored : {true, false, true}) {
    report.definition().SetCaseInsensitiveCompare(ignored);
    report.document().SetModified(true);
    CHECK(gridsOf(report, source).starts_with(ignored ? "Total, True 20700," : "Total, False 20700,"));
  }
}

TEST_CASE("Cross-tabs show nothing where the group selection refuses every group") {
  KeptReport report;
  showCrossTabs(report);
  RDReportDefinition& definition = report.definition();
  // The sums of the countries are positive, 3400 at the least, so no group passes.
  must(definition.SetSelectionFormula(*definition.GetGroupSelectionFormula(),
                                      "Sum ({O.Amount}, {O.Country}) < 0", FLSyntax::Vantrel));
  DataSourceUse source;
  report.readRecords(source);
  auto reader = makeRef<DSRecordReader>(*source);
  must(reader->Open({}));
  REQUIRE(reader->HasNoRecords());
  for (RDReportObject* object : definition.GetCrossTabs()) {
    Ref<DSValueGrid> grid;
    // The call must succeed on a reader without records too: the empty grid is its result and not
    // an error.
    must(GetCrossTabGrid(*reader, static_cast<RDCrossTabObject&>(*object), grid));
    CHECK(!grid);
  }
}

TEST_CASE("Groups that end as a run is stopped or cancelled have their cross-tabs again") {
  for (const bool atLastRecord : {true, false}) {  // It is read then. Otherwise saved records are totalled.
    CAPTURE(atLastRecord);
    KeptReport report;
    showCrossTabs(report);
    DataSourceUse source;
    const std::string grids = gridsOf(report, source);
    // Lets go of the first source, as the rest of the test runs one of its own class.
    source.Set(nullptr);

    struct Ended final : DSDataSource {
      using DSDataSource::DSDataSource;
      bool IsReadLimitReached(uint32_t count, ReadingPoint point) override {
        // Record 20 is the last, so all records are read when the stop comes, and still the run
        // ends early.
        if (stopsAtLastRecord && point.whileReading && count == 20) SetStopRequested(true);
        // Zero switches the cancel off. Otherwise the number goes down with each check, and the
        // one that brings it to zero answers true, so 6 cancels at the sixth check.
        return cancelsAtCheck && !--cancelsAtCheck;
      }
      bool stopsAtLastRecord = false;
      int cancelsAtCheck = 0;
    };
    RDReportDocument& document = report.document();
    DSDataSourceManager& manager = *document.GetDataSourceManager();
    RDFormattedReport* view = nullptr;
    must(manager.GetFirstFormattedReport(view));
    auto limits = std::make_unique<ReadLimitTracker>();
    limits->recordLimit = 1;  // so that it is asked for each record
    document.SetReadLimits(std::move(limits));
    auto made = std::make_unique<Ended>(*view, DSDataSourceParameters(&document));
    Ended& ended = *made;
    // Taken before the move, after which the manager owns the source and made is empty.
    DSDataSourceBase* read = made.get();
    must(manager.RegisterDataSource(std::move(made), true));
    source.Set(read);
    ended.stopsAtLastRecord = atLastRecord;
    must(manager.PrepareDataSources(read, {}));
    must(source->ReadAllRecords(nullptr));
    CHECK(source->GetSelectedRecordCount() == 20);
    if (!atLastRecord) {
      // Another total calls for a second run, over records that have been read already.
      report.showTotal(1);
      document.SetModified(true);
      must(manager.PrepareDataSources(read, {}));
      ended.cancelsAtCheck = 6;  // while a cross-tab is made
      must(source->ReadAllRecords(nullptr));
    }
    // Either way the source has its 20 records and is incomplete all the same.
    CHECK_FALSE(source->IsComplete());
    document.SetReadLimits(nullptr);
    std::optional<WholeReading> exported;
    // An export needs the whole reading, so the next run may not rest on the stop. It stays in
    // force until the end of this pass.
    if (atLastRecord) exported.emplace(*source);
    must(manager.PrepareDataSources(read, {}));
    must(source->ReadAllRecords(nullptr));
    // Takes the overload that does not read, since the source has just been run.
    CHECK(gridsOf(report, *source) == grids);
  }
}

TEST_CASE("A cancel while cross-tabs are totalled leaves them to the next run") {
  KeptReport report;
  showCrossTabs(report);
  DataSourceUse source;
  const std::string grids = gridsOf(report, source);
  source.Set(nullptr);

  struct Listener : DSReadProgressListener {
    void OnBegin() override { source->SetCancelled(true, CancelScope::OnlyThis); }
    DSDataSourceBase* source = nullptr;
  } listener;
  must(prepareSource(report.document(), source));
  // Must be set before the run, since OnBegin goes through this pointer.
  listener.source = &*source;
  must(source->ReadAllRecords(&listener));
  CHECK_FALSE(source->IsReadingComplete());
  // Withdraws the cancel, which would otherwise still stand when the next run begins.
  source->SetCancelled(false, CancelScope::OnlyThis);
  CHECK(gridsOf(report, source) == grids);
}
