// The manager: which data sources it makes for which levels, and when they go.
#include "report/document/files.h"
#include "report/selection/range_tree.h"
#include "report/sources/grouping_levels.h"
#include "support/full_report.h"

using namespace vr;

namespace {

// Grouped on the server by country and customer, with hidden details.
struct Grouped : TestReport {
  Grouped() {
    setDataSourceFactories(kMadeUpSources);
    definition().SetPerformGroupingOnServer(true);
    addGroup(field("Customers.Country"));
    addGroup(field("Customers.Name"));
    database().server().claimsToGroup = true;
    show(3, field("Orders.Amount"));
    hide(3);
  }
  DSDataSourceManager& sources() const { return *document().GetDataSourceManager(); }
  RDAreaPair& pair(uint16_t level) const { return *definition().GetAreaPairForLevel(level); }
  RDGroupOptions& group(uint16_t level) const {
    return definition().GetGroupAreaPair(level - 1)->GetGroupOptions();
  }
  void show(uint16_t level, RDFieldDefinition& shown) {
    showField(*pair(level).GetHeaderArea().GetSection(0), shown);
  }
  void showFormula(uint16_t level, std::string text) {
    show(level, addFormula("F" + std::to_string(fields().GetFormulaFieldCount()), std::move(text)));
  }
  void select(std::string formula) const {
    must(definition().SetSelectionFormula(*definition().GetRecordSelectionFormula(), std::move(formula),
                                          FLSyntax::Vantrel));
  }
  void hide(uint16_t level) {
    for (bool header : {true, false})
      if (RDArea& area = pair(level).GetArea(header); !area.IsHidden())
        definition().ToggleAreaHideForDrillDown(area);
  }
  void showRunningTotal(uint16_t level, uint16_t evaluatedAt, VRRunningTotalCondition resetKind) {
    auto evaluate = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfGroup);
    auto reset = makeRef<RDRunningTotalCondition>(resetKind);
    evaluate->SetGroupArea(&pair(evaluatedAt));
    if (resetKind == vrRTEvalOnChangeOfField) reset->SetConditionField(&field("Customers.Country"));
    RDRunningTotalFieldDefinition* total = nullptr;
    must(
        fields().GetRunningTotalField({&field("Customers.Country"), vrSTCount}, "T", evaluate, reset, total));
    show(level, *total);
  }

  DSDataSourceParameters into(std::initializer_list<uint32_t> path) const {
    auto group = std::make_unique<DSDrillDownParameters>();
    group->groupPath.count = uint16_t(path.size());
    std::ranges::copy(path, group->groupPath.entry.begin());
    return DSDataSourceParameters(&document(), std::move(group));
  }
  DSDataSourceParameters top() const { return DSDataSourceParameters(&document()); }
};

std::string lastLevels(const LevelRanges& ranges) {
  std::string text;
  for (LevelRange range : ranges) text += (text.empty() ? "" : " ") + std::to_string(range.last);
  return text;
}

// "main 0/1": its kind, its depth, and the last level of its query.
std::string listOf(DSDataSourceManager& sources) {
  std::string text;
  for (int32_t i = 0; DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i)
    text += std::string(i ? ", " : "") + (source->GetSourceKind() == SourceKind::Main ? "main " : "drill ") +
            std::to_string(source->GetDepth()) + "/" +
            std::to_string(source->GetFormattedReport().GetRange().highestLevel);
  return text;
}

}  // namespace

TEST_CASE("Level pairs") {
  using R = Grouped&;
  const struct {
    const char* report;
    void (*change)(R);
    const char *queries, *formatting,
        *reason;  // the last levels of both passes; what raised the first one last
  } cases[] = {
      {"only sums", [](R r) { r.show(1, r.summary(r.field("Orders.Amount"), 1)); }, "2 3", "2 3",
       "Group visibility"},
      {"inner group hidden", [](R r) { r.hide(2); }, "1 2 3", "1 2 3", "Group visibility"},
      {"both hidden",
       [](R r) {
         r.hide(1);
         r.hide(2);
       },
       "1 2 3", "1 2 3", "Group visibility"},
      {"details shown", [](R r) { r.definition().ToggleAreaHideForDrillDown(r.pair(3).GetHeaderArea()); },
       "3", "3", "Reference to field from details"},
      {"not asked for", [](R r) { r.definition().SetPerformGroupingOnServer(false); }, "3", "2 3",
       "Grouping on server turned off"},
      {"selected by ranges", [](R r) { r.select("{Orders.Amount} > 5 and {Customers.Country} <> 'Peru'"); },
       "2 3", "2 3", "Group visibility"},
      {"selected by a formula", [](R r) { r.select("Length({Customers.Country}) > 5"); }, "3", "2 3",
       "Selection too complex to push down"},
      {"selected by one of two fields, of which one may be null",
       [](R r) { r.select("{Orders.Amount} > 5 or {Customers.Country} = 'Peru'"); }, "3", "2 3",
       "Selection too complex to push down"},
      {"nulls converted", [](R r) { r.database().options().convertNullFieldToDefault = true; }, "3", "2 3",
       "No groups in report"},
      {"record number", [](R r) { r.showFormula(2, "RecordNumber"); }, "3", "3",
       "Reference to RecordN special var field"},
      {"group number",
       [](R r) {
         r.hide(2);
         r.showFormula(1, "GroupNumber");
       },
       "2 3", "2 3", "Reference to GroupN special var field"},
      {"an average", [](R r) { r.show(1, r.summary(r.field("Orders.Amount"), 1, vrSTAverage)); }, "3", "2 3",
       "Summary operation not supported"},
      {"a formula's sum", [](R r) { r.show(1, r.summary(r.addFormula("Net", "{Orders.Amount} * 2"), 1)); },
       "3", "2 3", "Summarizing a formula"},
      {"an inner sum",
       [](R r) {
         r.hide(2);
         r.show(1, r.summary(r.field("Orders.Amount"), 2));
       },
       "2 3", "1 2 3", "Summary refers to inner group"},
      {"an inner condition",
       [](R r) {
         r.hide(2);
         r.show(0, r.field("Customers.Name"));
       },
       "2 3", "1 2 3", "Reference to field from lower grouping level"},
      {"a variable from below",
       [](R r) {
         r.hide(2);
         r.showFormula(2, "WhilePrintingRecords; NumberVar n := n + 1");
         r.showFormula(1, "WhilePrintingRecords; NumberVar n");
       },
       "2 3", "2 3", "Refers to formula variable that is modified at lower level"},
      {"original order", [](R r) { r.group(2).SetSortDirection(vrOriginalOrder); }, "3", "2 3",
       "Original order group"},
      {"grouped on a formula",
       [](R r) { r.group(1).SetConditionField(&r.addFormula("C", "{Orders.Id} + 1")); }, "3", "2 3",
       "Grouping on a formula"},
      {"grouped on a flag", [](R r) { r.group(1).SetConditionField(&r.field("Orders.Shipped")); }, "3", "2 3",
       "Can't do group by on boolean or bit fields"},
      {"a total for each inner group",
       [](R r) {
         r.hide(2);
         r.showRunningTotal(1, 2, vrRTEvalNoCondition);
       },
       "2 3", "2 3", "Running total evaluates on change of group"},
      {"a total that a field resets", [](R r) { r.showRunningTotal(1, 2, vrRTEvalOnChangeOfField); }, "3",
       "3", "Running total needs detail level records"},
      {"an alert on records", [](R r) { addAlert(r, "Refund", "{Orders.Amount} < 0"); }, "3", "2 3",
       "Reference to field from details"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.report));
    Grouped report;
    c.change(report);
    const GroupLevelUsage usage(report.definition());
    std::string reason;
    CHECK(lastLevels(ComputeLevelRanges(usage, LevelPass::Queries,
                                        [&](uint16_t, auto why) { reason = why; })) == c.queries);
    CHECK(reason == c.reason);
    CHECK(lastLevels(ComputeLevelRanges(usage, LevelPass::Formatting)) == c.formatting);
    CHECK(lastLevels(ComputeLevelRanges(usage, LevelPass::QueriesWithoutServerGrouping)) == "3");
  }
  TestReport plain;
  CHECK(ComputeLevelRanges(GroupLevelUsage(plain.definition()), LevelPass::Queries) == LevelRanges{{0, 1}});
}

TEST_CASE("A drill-down makes the data sources above it, and they go with their last user") {
  Grouped report;
  report.hide(2);
  report.show(2, report.field("Orders.Amount"));
  DataSourceUse deepest(&FiledReport::sourceFor(report.into({4, 2})));
  CHECK(report.sources().GetLevelRanges() == LevelRanges{{0, 1}, {0, 3}});
  CHECK(listOf(report.sources()) == "main 0/1, main 1/3, drill 2/3");
  CHECK(report.sources().GetRangeStart({0, 3}) == 2);
  CHECK(&FiledReport::sourceFor(report.into({4, 2})) == deepest.get());

  DataSourceUse sibling(&FiledReport::sourceFor(report.into({4, 0})));
  CHECK((sibling->GetParentSource() == deepest->GetParentSource() &&
         report.sources().GetDataSourceCount() == 4));
  deepest.Set(nullptr);
  CHECK(listOf(report.sources()) == "main 0/1, main 1/3, drill 2/3");

  static_cast<MadeUpSource*>(sibling->GetParentSource())->allowsDrillDown = false;
  DSDataSourceBase* refused = nullptr;
  CHECK(
      (report.sources().GetDataSource(report.into({4, 1}), refused) == error::drillDownRefused && !refused));
  sibling.Set(nullptr);
  CHECK(listOf(report.sources()) == "");
}

TEST_CASE("A data source whose levels change is replaced while it is prepared") {
  Grouped report;
  DSDataSourceBase* source = &FiledReport::sourceFor(report.top());
  const DataSourceUse use(source);
  CHECK(listOf(report.sources()) == "main 0/2");
  report.definition().SetPerformGroupingOnServer(false);
  report.document().InvalidateData();
  CHECK(!report.sources().PrepareDataSources(source, {}));
  CHECK((!use && source == report.sources().GetDataSourceAt(0) && listOf(report.sources()) == "main 0/3"));
}

TEST_CASE("A server that cannot group is asked for all records") {
  Grouped report;
  report.database().server().claimsToGroup = false;
  DSDataSourceBase* source = &FiledReport::sourceFor(report.top());
  CHECK(!report.sources().PrepareDataSources(source, {}));
  CHECK((source && listOf(report.sources()) == "main 0/3" &&
         !report.definition().GetPerformGroupingOnServer()));
}

TEST_CASE("A formula that does not compile stops the preparation") {
  Grouped report;
  report.showFormula(1, "1 +");
  DSDataSourceBase* source = nullptr;
  CHECK(report.sources().GetDataSource(report.top(), source) == error::reportCheckFailed);
}

TEST_CASE("Stale data stay unless they are useless, or the caller wants them gone") {
  const struct {
    bool stale, usable, discard, kept;
  } cases[] = {{false, false, true, true},
               {true, true, false, true},
               {true, true, true, false},
               {true, false, false, false}};
  for (auto& c : cases) {
    Grouped report;
    DSDataSourceBase* source = &FiledReport::read(report.document(), 1);
    auto& analysis = static_cast<MadeUpAnalysis&>(*source->GetAnalysis());
    analysis.stale = c.stale;
    analysis.usable = c.usable;
    CHECK(!report.sources().PrepareDataSources(source, {.discardStaleData = c.discard}));
    CHECK((source->HasSavedData() == c.kept &&
           static_cast<MadeUpSource*>(source)->markedForRefresh == c.stale));
    CHECK((report.sent(ChangeSavedDataDiscarded) == !c.kept &&
           report.sent(ChangeAlerts) == (c.stale && c.kept)));
  }
}

TEST_CASE("After discarded data the database is verified once") {
  Grouped report;
  report.database().definition().SetVerifyOnEveryPrint(true);
  int verified = 0;
  auto prepare = [&] {
    ++report.database().column("Customers.Name").length;
    DSDataSourceBase* source = &FiledReport::sourceFor(report.top());
    CHECK(!report.sources().PrepareDataSources(source, {}));
    return verified += !report.database().definition().HasChanged();
  };
  CHECK(prepare() == 0);
  report.sources().DiscardSavedData(true);
  CHECK((prepare() == 1 && prepare() == 1));
}

TEST_CASE("Records that raised alerts, and a subreport's share, are picked from all records") {
  Grouped report;
  DSDataSourceParameters raised = report.top();
  raised.AddAlert(addAlert(report, "Refund", ""));
  MadeUpSource& picked = FiledReport::sourceFor(raised);
  DSDataSourceBase* all = report.sources().FindDataSource(report.top());
  CHECK((all && all->IsComplete() && picked.GetEffectiveSource() == all));

  DSDataSourceParameters share = report.into({}), another = share;
  another.GetDrillDownParameters()->firstRecord = 5;
  MadeUpSource& first = FiledReport::sourceFor(share);
  CHECK((&first != all && &first != &FiledReport::sourceFor(another) &&
         &first == &FiledReport::sourceFor(share)));
  CHECK(!report.sources().FindNodeOf(first)->GetParent());

  first.AddUse();
  first.AddUse();
  report.sources().DropSourcesWithoutSavedData();
  CHECK((first.GetUseCount() == 1 && !report.sources().FindDataSourceForSubreport(another)));
}

TEST_CASE("Data sources are stored by their levels, and named by that place") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::sample(1);
  RDReportDocument& subreport = *report->GetSubreport(0);
  RDReportDefinition& definition = *subreport.GetReportDefinition();
  RDFieldDefinition& country = fieldOf(definition, "Customers.Country");
  definition.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(0, &definition))
      .SetGroupCondition(RDGroupOptions(&country));
  definition.SetPerformGroupingOnServer(true);
  definition.ToggleAreaHideForDrillDown(definition.GetDetailArea()->GetHeaderArea());
  subreport.GetDataSourceManager()->DropAll();

  auto child = [&](uint16_t depth, uint32_t rows) {
    auto group = std::make_unique<DSDrillDownParameters>();
    group->groupPath = {depth, {9}};
    group->SetCondition(&country, "Chile");
    MadeUpSource& source = FiledReport::sourceFor(DSDataSourceParameters(&subreport, std::move(group)));
    source.rows = rows;
    must(source.ReadAllRecords(nullptr));
    report->sources().GetDataSourceAt(0)->AddChild(source);
  };
  FiledReport::read(subreport, 4);
  child(1, 5);  // in the second range
  child(0, 6);  // in the first range, but made later
  REQUIRE(!report->DoSave(folder / "a", true));

  Kept<FiledReport> copy = FiledReport::open(folder / "a");
  CHECK(copy->describe() == "Orders: 1 records; Lines: 4 records 6 records 5 records; Notes: 11 records");
  auto& children = copy->sources().GetDataSourceAt(0)->GetChildren();
  REQUIRE(children.size() == 3);
  CHECK((static_cast<MadeUpSource*>(children[1])->check() == "5 records" && children[1]->GetParentSource()));
  const DSDrillDownParameters& group = *children[1]->GetParameters().GetDrillDownParameters();
  CHECK((group.GetConditionValue() == ValueBytes::OfText("Chile") && group.groupPath == GroupPath{1, {9}}));
}

TEST_CASE("A drill-down's query is restricted to the period of its group") {
  auto day = [](int month, int dayOfMonth) {
    return QMDateToDayNumber(2001, month, dayOfMonth);
  };
  auto of = [](auto value) {
    return ValueBytes::Of(value);
  };
  const struct {
    const char* field;
    int32_t condition;
    ValueBytes value, low, high;
    bool inclusive;
  } cases[] = {
      {"Orders.Id", 0, of(7), of(7), of(7), true},
      {"Orders.Date", 4, of(day(2, 20)), of(day(2, 1)), of(day(3, 1)), false},
      {"Orders.Time", 2, of(3700), of(3600), of(7200), false},
      {"Orders.Time", 3, of(50000), of(43200), of(86399), true},  // no time follows
      {"Orders.Stamp", 5, of(DateTime{day(2, 20), 5}), of(DateTime{day(1, 1), 0}), of(DateTime{day(4, 1), 0}),
       false},
      {"Orders.Stamp", 10, of(DateTime{day(2, 28), 86000}), of(DateTime{day(2, 28), 82800}),
       of(DateTime{day(3, 1), 0}), false},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Grouped report;
    RDFieldDefinition& field = report.field(c.field);
    report.definition().GetGroupAreaPair(0)->SetGroupCondition(RDGroupOptions(&field, c.condition));
    FiledReport::read(report.document(), 1).describeGroup = [&](DSDrillDownParameters& group) {
      group.SetCondition(&field, c.value.data());
    };
    ServerSelectionRangeTree tree;
    REQUIRE(!report.sources().BuildDrillDownRanges(tree, FiledReport::sourceFor(report.into({0}))));
    const SelectionRangeSet& range = tree.GetRoot().ranges;
    REQUIRE((range.kind == RangeKind::Between && range.field == &field));
    const FieldValue &low = *range.values[0], &high = *range.values[1];
    CHECK((low.bytes == c.low && low.inclusive && high.bytes == c.high && high.inclusive == c.inclusive));
  }
}

TEST_CASE("A group without a value, and one that gathers all but the groups before it") {
  const char* const kCountries[] = {"Chile", "Peru", nullptr, "Others"};
  const struct {
    uint32_t group;
    bool gathers;
    const char* admitted;
  } cases[] = {{1, false, "Peru"}, {2, false, "null"}, {2, true, "Cuba null"}, {3, true, "Cuba"}};
  for (auto& c : cases) {
    Grouped report;
    RDFieldDefinition& country = report.field("Customers.Country");
    FiledReport::read(report.document(), 1).describeGroup = [&](DSDrillDownParameters& group) {
      group.SetCondition(&country, kCountries[group.groupPath.entry[0]]);
      group.severalValues = c.gathers && group.groupPath.entry[0] == c.group;
    };
    ServerSelectionRangeTree tree;
    REQUIRE(!report.sources().BuildDrillDownRanges(tree, FiledReport::sourceFor(report.into({c.group}))));
    std::string admitted;
    for (const char* value : {"Chile", "Cuba", "Peru", static_cast<const char*>(nullptr)})
      if (tree.GetRoot().Admits([&](RDFieldDefinition&) { return value; }))
        admitted += (admitted.empty() ? "" : " ") + std::string(value ? value : "null");
    CHECK(admitted == c.admitted);
  }
}
