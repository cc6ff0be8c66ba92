// The manager: which data sources it makes for which levels, and when they go.
#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/definition/formatted_report.h"
#include "report/definition/sort_field.h"
#include "report/document/files.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/selection/range_tree.h"
#include "report/sources/grouping_levels.h"
#include "support/full_report.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"

using namespace vr;

namespace {

// Levels count from the outside in: 0 is the whole report, 1 and up are its groups, and the number
// after the last group is the details. With two groups, as in Grouped, level 3 is the details.
struct Design : TestReport {
  DSDataSourceManager& sources() const { return *document().GetDataSourceManager(); }
  RDAreaPair& pair(uint16_t level) const { return *definition().GetAreaPairForLevel(level); }
  RDGroupOptions& group(uint16_t level) const {
    return definition().GetGroupAreaPair(level - 1)->GetGroupOptions();
  }
  void show(uint16_t level, RDFieldDefinition& shown) {
    showField(*pair(level).GetHeaderArea().GetSection(0), shown);
  }
  // The number of formulas so far makes the name, so a case that shows two formulas, such as "a
  // variable from below", gives them different names.
  void showFormula(uint16_t level, std::string text) {
    show(level, addFormula("F" + std::to_string(fields().GetFormulaFieldCount()), std::move(text)));
  }
  void select(std::string formula) const {
    must(definition().SetSelectionFormula(*definition().GetRecordSelectionFormula(), std::move(formula),
                                          FLSyntax::Vantrel));
  }
  // The call toggles, so an area that is hidden already has to be passed over, or it would be
  // shown again.
  void hide(uint16_t level) {
    for (bool header : {true, false})
      if (RDArea& area = pair(level).GetArea(header); !area.IsHidden())
        ToggleAreaHideForDrillDown(definition(), area);
  }
  // Shows on `level` a count that goes up when the group of `evaluatedAt` changes. The two levels
  // may differ, which is how a total on an outer level comes to depend on inner groups.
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

  // Each number is a group's place among its siblings, from 0: in Served, {4, 2} is the third
  // customer of the fifth country. An empty path still makes drill-down parameters, so into({}) is
  // not the same request as top().
  DSDataSourceParameters into(std::initializer_list<uint32_t> path) const {
    auto group = std::make_unique<DSDrillDownParameters>();
    group->groupPath.count = uint16_t(path.size());
    std::ranges::copy(path, group->groupPath.entry.begin());
    return DSDataSourceParameters(&document(), std::move(group));
  }
  DSDataSourceParameters top() const { return DSDataSourceParameters(&document()); }
};

// Grouped on the server by country and customer, with hidden details.
struct Grouped : Design {
  // The details show the amount and are hidden, which splits the levels in two: totals down to
  // level 2, and the records of level 3 for a drill-down. The cases of "Level pairs" start from
  // these last levels, "2 3".
  Grouped() {
    definition().SetPerformGroupingOnServer(true);
    addGroup(field("Customers.Country"));
    addGroup(field("Customers.Name"));
    database().server().claimsToGroup = true;
    show(3, field("Orders.Amount"));
    hide(3);
  }
  // The outer groups have a subreport. Only it tells "Peru" from "peru".
  RDReportDefinition& linkSubreport(std::string_view fieldName) const {
    // The report takes no notice of letter case and the subreport does, so one group of the main
    // report may stand for several values of the parameter. A case that wants them to agree
    // changes the returned definition.
    definition().SetCaseInsensitiveCompare(true);
    RDReportDefinition& subreport = addSubreport(document());
    subreport.SetCaseInsensitiveCompare(false);
    RDFieldDefinition& linked = field(fieldName);
    RDPromptingVarFieldDefinition* parameter = nullptr;
    must(subreport.GetFieldManager().AddParameterField("Of", linked.GetValueType(), {}, parameter));
    auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
    links->AddLink(parameter, &linked, nullptr);
    RDSection& section = *pair(1).GetHeaderArea().GetSection(0);
    auto object = std::make_unique<RDSubreportObject>(&section, nullptr, Color{},
                                                      subreport.GetDocument()->GetSubdocumentNumber());
    object->SetPromptingVarLinks(std::move(links));
    section.AddObject(std::move(object));
    return subreport;
  }
  // All columns of all tables get as many rows as there are new values, so that no column is
  // longer or shorter than another. With one value, each table has one record.
  void setRows(std::string_view column, std::vector<ValueBytes> values) const {
    for (TestServer::Table& table : database().server().tables)
      for (TestServer::Column& each : table.columns) each.rows.resize(values.size());
    database().column(column).rows = std::move(values);
  }
};

// Five countries with three customers each, on a server that does group.
const SampleDatabase& customersOfAll() {
  // Built once, on the first call. For i from 0 to 14, i / 3 picks the country A to E and i % 3
  // the customer p, q or r, while the town differs in each row: i = 7 gives C, q and Town 7.
  static const SampleDatabase kDatabase(BackEnd::Sqlite, R"(
      CREATE TABLE Customers (Country varchar(10), Name varchar(10), Town varchar(10));
      WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 14)
      INSERT INTO Customers SELECT char(65 + i / 3), char(112 + i % 3), 'Town ' || i FROM n;)");
  return kDatabase;
}

// The report's only table from then on.
class Customers {
 public:
  // The old tables go while the argument of tables_ is evaluated, so before the new one is added.
  explicit Customers(RDReportDefinition& report, const SampleDatabase& database = customersOfAll())
      : tables_(withoutTables(report)) {
    tables_.addServerTable("Customers", sqliteLogOn(database.server()));
    report.SetPerformGroupingOnServer(true);
  }

 private:
  static DBDatabaseDefinition& withoutTables(RDReportDefinition& report) {
    TestDatabase(report.GetDatabaseDefinition()).setTables({});
    return report.GetDatabaseDefinition();
  }
  LinkedTables tables_;
};

// By country and customer, of whom only the countries are shown.
struct Served : Design {
  // Town is neither group's field, so the header of level 2 needs records as the details do. The
  // query ranges therefore end at 1 and 3, and none ends at 2.
  Served() {
    for (const char* name : {"Customers.Country", "Customers.Name"}) addGroup(field(name));
    for (uint16_t level : {2, 3}) {
      show(level, field("Customers.Town"));
      hide(level);
    }
  }
  // Members are initialised before the constructor's body, so the fields that the body looks up
  // are those of the new table.
  const Customers customers{definition()};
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

// Each case changes one Grouped report and compares the ranges of three passes. A hidden level
// starts a new range, so that what is above it can be had without it, and a need for lower levels
// raises the end of the range.
TEST_CASE("Level pairs") {
  using R = Grouped&;
  // An entry "3" for the queries beside "2 3" for the formatting means that one query fetches the
  // records, though formatting still stops above the hidden details. In each case the last levels
  // of the queries are also last levels of the formatting.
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
      {"details shown", [](R r) { ToggleAreaHideForDrillDown(r.definition(), r.pair(3).GetHeaderArea()); },
       "3", "3", "Group visibility"},
      {"details that show their group's field",
       [](R r) {
         r.show(3, r.field("Customers.Country"));
         ToggleAreaHideForDrillDown(r.definition(), r.pair(3).GetHeaderArea());
       },
       "3", "3", "Group visibility"},
      {"not asked for", [](R r) { r.definition().SetPerformGroupingOnServer(false); }, "3", "2 3",
       "Grouping on server turned off"},
      {"selected by ranges", [](R r) { r.select("{Orders.Amount} > 5 and {Customers.Country} <> 'Peru'"); },
       "2 3", "2 3", "Group visibility"},
      // What the server makes of these is seen when a run knows its parameters.
      {"selected by a formula", [](R r) { r.select("Length({Customers.Country}) > 5"); }, "2 3", "2 3",
       "Group visibility"},
      {"nulls converted", [](R r) { r.database().options().convertNullFieldToDefault = true; }, "2 3", "2 3",
       "Group visibility"},
      {"searched by a viewer",
       [](R r) { r.definition().GetRecordSearchFormula()->SetFormulaText("{Orders.Amount} > 5"); }, "3",
       "2 3", "A search looks at each record"},
      {"last record", [](R r) { r.showFormula(2, "OnLastRecord"); }, "3", "2 3",
       "Refers to the first or last record"},
      {"hidden details that begin a page",
       [](R r) {
         // A page break matters though the details stay hidden, so both passes must go through
         // them. The colour in the next case cannot be seen there, and changes nothing.
         r.details().GetDesignOptions().SetFormula(
             SectionOption::NewPageBefore, r.conditional(kFlagAttribute, "{Customers.Country} = 'Peru'"));
       },
       "3", "3", "A hidden area may begin a page"},
      {"coloured hidden details",
       [](R r) {
         r.details().GetDesignOptions().SetFormula(
             SectionOption::BackColor, r.conditional(kNumberAttribute, "If {Orders.Amount} > 1 Then Red"));
       },
       "2 3", "2 3", "Group visibility"},
      {"record number", [](R r) { r.showFormula(2, "RecordNumber"); }, "3", "3",
       "Reference to RecordN special var field"},
      {"group number",
       [](R r) {
         // With level 2 hidden and nothing else, the result would be "1 2 3", as in "inner group
         // hidden". The number depends on the inner groups too, so both passes take levels 1 and 2
         // together.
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
         // The outer group shows totals of the inner ones, so the query goes down to level 2.
         // Formatting does not have to, and keeps its stop at 1.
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
      {"one of a week's dates",
       [](R r) {
         // A week holds several dates, and the header shows one of them. Totals by week do not
         // tell which, so the query has to fetch the records.
         r.group(1).SetConditionField(&r.field("Orders.Date"));
         r.group(1).SetCondition(1);
         r.show(1, r.field("Orders.Date"));
       },
       "3", "2 3", "Shows one of several values of a group's field"},
      {"one of a week's dates, each of which is a group",
       [](R r) {
         // The inner groups have one date each, so a query down to level 2 tells the date that the
         // header shows, and records are not needed.
         for (const uint16_t level : {1, 2}) r.group(level).SetConditionField(&r.field("Orders.Date"));
         r.group(1).SetCondition(1);
         r.hide(2);
         r.show(1, r.field("Orders.Date"));
       },
       "2 3", "1 2 3", "Shows one of several values of a group's field"},
      {"a week's name that has one of its dates",
       [](R r) {
         // Here the date is in the formula for the group's name and not in a shown field, and it
         // counts all the same. Compare "a week's name" below, which needs no records.
         r.group(1).SetConditionField(&r.field("Orders.Date"));
         r.group(1).SetCondition(1);
         r.group(1).SetGroupNameFormula(
             &r.addFormula("Name", "ToText({Orders.Date})", {FLFormulaKind::AnonymousTyped}));
         r.group(1).groupNameSource = RDGroupOptions::kNameFromFormula;
       },
       "3", "2 3", "Shows one of several values of a group's field"},
      {"one of the values that others have, in the order of an inner group",
       [](R r) {
         // Countries beyond the first two fall into one further group, so the country shown for it
         // is one of several. In the next case they are left out, and each group has a single
         // country again.
         r.group(1).SetTopOrBottomN(2, /*discardOthers=*/false);
         r.hide(2);
         r.show(1, r.field("Customers.Country"));
       },
       "3", "1 2 3", "Shows one of several values of a group's field"},
      {"a value that all records of a group have, where others are left out",
       [](R r) {
         r.group(1).SetTopOrBottomN(2, /*discardOthers=*/true);
         r.hide(2);
         r.show(1, r.field("Customers.Country"));
       },
       "1 2 3", "1 2 3", "Group visibility"},
      {"a week's name",
       [](R r) {
         r.group(1).SetConditionField(&r.field("Orders.Date"));
         r.group(1).SetCondition(1);
       },
       "2 3", "2 3", "Group visibility"},
      {"a variable from below",
       [](R r) {
         // Level 2 changes n and level 1 prints it. If the hidden level were left to a later
         // range, n would lack those changes, so both passes join the two levels.
         r.hide(2);
         r.showFormula(2, "WhilePrintingRecords; NumberVar n := n + 1");
         r.showFormula(1, "WhilePrintingRecords; NumberVar n");
       },
       "2 3", "2 3", "Refers to formula variable that is modified at lower level"},
      {"what other reports count",
       [](R r) { r.showFormula(3, "WhilePrintingRecords; Shared NumberVar n := n + 1"); }, "3", "3",
       "Sets a shared variable"},
      {"original order", [](R r) { r.group(2).SetSortDirection(vrOriginalOrder); }, "3", "2 3",
       "Original order group"},
      {"grouped on a formula",
       [](R r) { r.group(1).SetConditionField(&r.addFormula("C", "{Orders.Id} + 1")); }, "3", "2 3",
       "Grouping on a formula"},
      {"grouped on a flag", [](R r) { r.group(1).SetConditionField(&r.field("Orders.Shipped")); }, "3", "2 3",
       "Can't do group by on boolean or bit fields"},
      {"a total for each inner group",
       [](R r) {
         // The total on level 1 counts the groups of level 2, so these stay in the first range
         // though they are hidden.
         r.hide(2);
         r.showRunningTotal(1, 2, vrRTEvalNoCondition);
       },
       "2 3", "2 3", "Running total evaluates on change of group"},
      {"a total that a field resets", [](R r) { r.showRunningTotal(1, 2, vrRTEvalOnChangeOfField); }, "3",
       "3", "Running total needs detail level records"},
      {"a total in the hidden details", [](R r) { r.show(3, r.summary(r.field("Orders.Amount"), 1)); }, "3",
       "2 3", "A hidden level shows a total of a group around it"},
      {"a percentage of one in a hidden group",
       [](R r) {
         // The hidden inner group compares its sum with that of the country around it, so the
         // query fetches all records while formatting keeps its three ranges.
         r.hide(2);
         r.showFormula(2, "PercentOfSum ({Orders.Amount}, {Customers.Name}, {Customers.Country})");
       },
       "3", "1 2 3", "A hidden level shows a total of a group around it"},
      {"a subreport that follows letter case, linked by a text",
       [](R r) { r.linkSubreport("Customers.Country"); }, "3", "2 3",
       "A subreport tells apart what is one group"},
      {"one that is linked by a number", [](R r) { r.linkSubreport("Orders.Id"); }, "3", "2 3",
       "Reference to field from details"},
      {"one that takes no notice of letter case",
       [](R r) { r.linkSubreport("Customers.Country").SetCaseInsensitiveCompare(true); }, "2 3", "2 3",
       "Group visibility"},
      {"an alert on records", [](R r) { addAlert(r, "Refund", "{Orders.Amount} < 0"); }, "3", "2 3",
       "Reference to field from details"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.report));
    // Each case starts from a new report, and the usage is taken after the change, since the
    // ranges are computed from it.
    Grouped report;
    c.change(report);
    const GroupLevelUsage usage(report.definition());
    std::string reason;
    // The callback overwrites `reason` each time, so the last one remains for the check that
    // follows.
    CHECK(lastLevels(ComputeLevelRanges(usage, LevelPass::Queries,
                                        [&](uint16_t, auto why) { reason = why; })) == c.queries);
    CHECK(reason == c.reason);
    CHECK(lastLevels(ComputeLevelRanges(usage, LevelPass::Formatting)) == c.formatting);
    // Without grouping on the server every case needs the records, whatever it shows.
    CHECK(lastLevels(ComputeLevelRanges(usage, LevelPass::QueriesWithoutServerGrouping)) == "3");
  }
  TestReport plain;
  CHECK(ComputeLevelRanges(GroupLevelUsage(plain.definition()), LevelPass::Queries) == LevelRanges{{0, 1}});
}

TEST_CASE("A drill-down makes the data sources above it, and they go with their last user") {
  Served report;
  DataSourceUse deepest(&FiledReport::sourceFor(report.into({4, 2})));
  CHECK(report.sources().GetLevelRanges() == LevelRanges{{0, 1}, {0, 3}});
  // The path has two groups, so the request is at depth 2. The manager also makes the sources it
  // hangs on: one at depth 1 for the same levels, and the country totals at the top.
  CHECK(listOf(report.sources()) == "main 0/1, main 1/3, drill 2/3");
  CHECK(report.sources().GetRangeStart({0, 3}) == 2);
  CHECK(&FiledReport::sourceFor(report.into({4, 2})) == deepest.get());

  // A sibling shares both sources above it, so only one is added: three become four.
  DataSourceUse sibling(&FiledReport::sourceFor(report.into({4, 0})));
  CHECK((sibling->GetParentSource() == deepest->GetParentSource() &&
         report.sources().GetDataSourceCount() == 4));
  deepest.Set(nullptr);
  CHECK(listOf(report.sources()) == "main 0/1, main 1/3, drill 2/3");

  // The two upper sources were kept only for the drill-downs below them, so they go with the last
  // one.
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
  // `source` is passed by reference and names the new data source afterwards, while `use` was tied
  // to the old one and is empty.
  CHECK(!report.sources().PrepareDataSources(source, {}));
  CHECK((!use && source == report.sources().GetDataSourceAt(0) && listOf(report.sources()) == "main 0/3"));
}

TEST_CASE("A server that cannot group is asked for all records") {
  Grouped report;
  report.database().server().claimsToGroup = false;
  DSDataSourceBase* source = &FiledReport::sourceFor(report.top());
  // Preparing succeeds nevertheless: the source then reads down to level 3, and the report's own
  // option is turned off too.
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

TEST_CASE("Stale data stay unless they are useless") {
  const struct {
    const char* selection;  // It makes them stale, and useless if totals of groups do not tell its field.
    // Country is the group's field in the first query, so totals that are kept can still be told
    // apart by it. Town is not among what that query groups by, so a selection on it makes the
    // data useless.
    bool kept;
  } cases[] = {{"", true}, {"{Customers.Country} <> 'A'", true}, {"{Customers.Town} <> 'Town 1'", false}};
  for (auto& c : cases) {
    CAPTURE(std::string(c.selection));
    Served report;
    DSDataSourceBase* source = &FiledReport::read(report.document());
    const DataSourceUse use(source);
    must(report.definition().SetSelectionFormula(*report.definition().GetRecordSelectionFormula(),
                                                 c.selection, FLSyntax::Vantrel));
    report.changes.clear();
    CHECK(!report.document().GetDataSourceManager()->PrepareDataSources(source, {}));
    CHECK(source->HasSavedData() == c.kept);
    CHECK((report.sent(ChangeSavedDataDiscarded) == !c.kept &&
           report.sent(ChangeAlerts) == (*c.selection && c.kept)));
  }
}

TEST_CASE("After discarded data the database is verified once") {
  TestReport report;
  DSDataSourceManager& sources = *report.document().GetDataSourceManager();
  report.database().definition().SetVerifyOnEveryPrint(true);
  int verified = 0;
  auto prepare = [&] {
    // Each call makes the column one longer than the definition knows, so the definition is up to
    // date afterwards only if this very call verified the database. The count runs on: 0 before
    // the discard, 1 after it, and still 1 at the next call.
    ++report.database().column("Customers.Name").length;
    DSDataSourceBase* source = &FiledReport::sourceFor(DSDataSourceParameters(&report.document()));
    CHECK(!sources.PrepareDataSources(source, {}));
    return verified += !report.database().definition().HasChanged();
  };
  CHECK(prepare() == 0);
  sources.DiscardSavedData(true);
  CHECK((prepare() == 1 && prepare() == 1));
}

TEST_CASE("Records that raised alerts, and a subreport's share, are picked from all records") {
  Grouped report;
  DSDataSourceParameters raised = report.top();
  raised.AddAlert(addAlert(report, "Refund", ""));
  DialogScript::answer("from the file \"Customers\" cannot be linked", IDOK);
  // Picking needs records to pick from, so a source for the whole report is made and read as well,
  // though the test did not ask for it.
  DSDataSourceBase& picked = FiledReport::sourceFor(raised);
  DSDataSourceBase* all = report.sources().FindDataSource(report.top());
  CHECK((all && all->IsComplete() && picked.GetEffectiveSource() == all));
  CHECK(DialogScript::failures() == "");

  DSDataSourceParameters share = report.into({}), another = share;
  // The copy was made before this change, so the two requests differ in the first record only, and
  // that is enough for two sources.
  another.GetDrillDownParameters()->firstRecord = 5;
  DSDataSourceBase& first = FiledReport::sourceFor(share);
  CHECK((&first != all && &first != &FiledReport::sourceFor(another) &&
         &first == &FiledReport::sourceFor(share)));
  CHECK(!report.sources().FindNodeOf(first)->GetParent());

  first.AddUse();
  // Two uses, because the drop takes one away and the count is read afterwards; the second keeps
  // `first` alive until then.
  first.AddUse();
  all->DiscardSavedData();
  report.sources().DropSourcesWithoutSavedData();
  CHECK((first.GetUseCount() == 1 && !report.sources().FindDataSourceForSubreport(another)));
}

TEST_CASE("Data sources are stored by their levels, and named by that place") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::empty();
  RDReportDefinition& definition = *report->addSubreport("Lines").GetSubreportDefinition();
  RDReportDocument& subreport = *definition.GetDocument();
  RDSection& details = *definition.GetSection(AreaKind::Detail);
  must(RemoveObject(definition, *details.GetObjects()[0]));
  const Customers customers(definition);
  RDFieldDefinition& country = fieldOf(definition, "Customers.Country");
  definition.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(0, &definition))
      .SetGroupCondition(RDGroupOptions(&country));
  showField(details, fieldOf(definition, "Customers.Town"));
  // With one group, level 2 is the details, and hiding them gives the two ranges that end at 1 and
  // 2.
  ToggleAreaHideForDrillDown(definition, definition.GetDetailArea()->GetHeaderArea());

  report->addParameters();
  DSDataSourceBase &orders = FiledReport::read(*report), &groups = FiledReport::read(subreport);
  const DataSourceUse use(&groups);
  // The path is resolved by a source that has been read, which can fill in the group's value
  // besides its number. The checks on the reopened copy look for both.
  auto drillInto = [&](const GroupPath& path) {
    std::unique_ptr<DSDrillDownParameters> group;
    must(groups.AskGroupNodeByPath(path, group));
    DSDataSourceBase* source = &FiledReport::sourceFor(DSDataSourceParameters(&subreport, std::move(group)));
    must(subreport.GetDataSourceManager()->PrepareDataSources(source, {}));
    must(source->ReadAllRecords(nullptr));
    orders.AddChild(*source);
  };
  drillInto({1, {2}});  // in the second range
  drillInto({});        // in the first range, but made later
  REQUIRE(!report->DoSave(folder / "a", true));

  Kept<FiledReport> copy = FiledReport::open(folder / "a");
  // The order is that of the levels and not of creation: the drill-down made last belongs to the
  // first range and so stands second.
  CHECK(listOf(*copy->GetSubreport(0)->GetDataSourceManager()) == "main 0/1, drill 0/1, main 1/2");
  auto& children = copy->sources().GetDataSourceAt(0)->GetChildren();
  const auto child = std::ranges::find(children, 1, &DSDataSourceBase::GetDepth);
  REQUIRE((children.size() == 3 && child != children.end() && (*child)->GetParentSource()));
  const DSDrillDownParameters& group = *(*child)->GetParameters().GetDrillDownParameters();
  CHECK((group.GetConditionValue() == ValueBytes::OfText("C") && group.groupPath == GroupPath{1, {2}}));
}

TEST_CASE("A drill-down's query is restricted to the period of its group") {
  auto day = [](int month, int dayOfMonth) {
    return QMDateToDayNumber(2001, month, dayOfMonth);
  };
  auto of = [](auto value) {
    return ValueBytes::Of(value);
  };
  // Each period runs from its first moment to the first moment of the next: 20 February gives 1
  // February up to but without 1 March, and 3700 seconds give 3600 up to 7200. Where nothing
  // follows, as after 86399, the last value itself is the upper end.
  const struct {
    const char* field;
    int32_t condition;
    ValueBytes value, low, high;
    // Said of the upper end; the lower one is included in every case.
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
    // One record only, so group 0 has to be the group of this value.
    report.setRows(c.field, {c.value});
    ServerSelectionRangeTree tree;
    REQUIRE(!report.sources().BuildDrillDownRanges(tree, FiledReport::sourceFor(report.into({0}))));
    const SelectionRangeSet& range = tree.GetRoot().ranges;
    REQUIRE((range.kind == RangeKind::Between && range.field == &field));
    const FieldValue &low = *range.values[0], &high = *range.values[1];
    CHECK((low.bytes == c.low && low.inclusive && high.bytes == c.high && high.inclusive == c.inclusive));
  }
}

TEST_CASE("A group without a value, and one that gathers all but the groups before it") {
  static const SampleDatabase kDatabase(BackEnd::Sqlite, R"(
      CREATE TABLE Customers (Country varchar(10), Orders int);
      INSERT INTO Customers VALUES ('Cuba', 1), ('Chile', 9), (NULL, 3), ('Peru', 5);)");
  // By falling orders the countries are Chile 9, Peru 5, null 3 and Cuba 1. With the first three
  // kept, group 3 holds just Cuba; with two kept, group 2 gathers null and Cuba.
  const struct {
    uint16_t top;  // by their orders
    uint32_t group;
    const char* admitted;
  } cases[] = {{3, 1, "Peru"}, {3, 2, "null"}, {2, 2, "Cuba null"}, {3, 3, "Cuba"}};
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Design report;
    const Customers customers(report.definition(), kDatabase);
    RDGroupOptions top(&report.field("Customers.Country"));
    top.SetTopOrBottomN(c.top, /*discardOthers=*/false);
    report.addGroup(report.field("Customers.Country")).SetGroupCondition(top);
    RDSummaryFieldDefinition& total = report.summary(report.field("Customers.Orders"), 1);
    report.show(1, total);
    report.definition().SetGroupSortField(0, std::make_unique<RDSortField>(&total, vrDescendingOrder));
    ServerSelectionRangeTree tree;
    REQUIRE(!report.sources().BuildDrillDownRanges(tree, FiledReport::sourceFor(report.into({c.group}))));
    std::string admitted;
    // The null pointer stands for a country without a value. The cast gives it the type of the
    // texts, as the elements of the list must all have one type.
    for (const char* value : {"Chile", "Cuba", "Peru", static_cast<const char*>(nullptr)})
      if (tree.GetRoot().Admits([&](RDFieldDefinition&) { return value; }) &&
          tree.GetGroups().at(0).Admits(value))
        admitted += (admitted.empty() ? "" : " ") + std::string(value ? value : "null");
    CHECK(admitted == c.admitted);
  }
}
