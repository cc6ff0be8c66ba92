// What somebody removes from a report after a run takes its columns with it: the next run reads the records
// of a report that never had it.
#include "charts/chart/chart_style.h"
#include "charts/commands/chart_commands.h"
#include "charts/data/detail_value_grid.h"
#include "report/commands/groups/group_commands.h"
#include "report/fields/running_total.h"
#include "server_report.h"
#include "support/cross_tab.h"

using namespace vr;

namespace {

// Good 2 has two sales, good 3 one, and 1 and 4 none. Joining the sales thus gives shelves 10, 10
// and 20 instead of the four goods, which shows whether a column of sales is still in use.
constexpr char kShop[] = R"(
  CREATE TABLE goods(id int, shelf int, price int);
  INSERT INTO goods VALUES (1, 20, 5), (2, 10, 6), (3, 20, 7), (4, 20, 7);
  CREATE TABLE sales(good int, pieces int);
  INSERT INTO sales VALUES (2, 5), (2, 6), (3, 7);)";

// A report grouped by shelf that shows nothing else. The table of sales is linked, but takes part
// only when a part of the report uses one of its columns.
struct ReportOfParts : LinkedReport {
  ReportOfParts(const SampleDatabase& shop, bool serverGroups) {
    for (const char* table : {"goods", "sales"}) addTable(tables, shop, table);
    tables.link({"goods.id", "sales.good"});
    addGroup(field("goods.shelf"));
    show("goods.shelf");
    definition().SetPerformGroupingOnServer(serverGroups);
    // Hidden details need no record of their own, which lets the server send one record for each
    // shelf.
    details().GetArea()->GetOptions().edit().hideForDrillDown = serverGroups;
  }
  explicit ReportOfParts(const std::string& path) : LinkedReport(path) {}

  std::string read() { return LinkedReport::read({&field("goods.shelf")}); }
  // Saves the report without its data and reads the copy, which can know of a removed part only
  // through what the definition still holds.
  std::string readAnew() {
    const TestFolder folder;
    document().SetSaveDataWithReport(false);
    must(document().SaveToFile(folder / "copy.rpt", /*withData=*/false));
    return ReportOfParts(folder / "copy.rpt").read();
  }
  RDSummaryFieldDefinition& total(std::string_view column, uint16_t level,
                                  VRSummaryType operation = vrSTSum) {
    return summary(field(column), level, operation);
  }
  // Takes out the object that was added last. The section must not be empty, since the index is
  // its size less one.
  void removeLast(RDSection& section) {
    must(RemoveObject(definition(), *section.GetObjects()[section.GetObjects().GetSize() - 1]));
  }
};

// How to add a part that uses `column`, and how to take it out again. `remove` must undo all that
// `add` did, for both run twice on the same report.
struct RemovedPart {
  const char* name;
  void (*add)(ReportOfParts&, const char* column);
  void (*remove)(ReportOfParts&);
  bool isOfGroups = true;  // A server can compute it.
};
void removeFromFooter(ReportOfParts& report) {
  report.removeLast(report.footer(0));
}
void submit(ReportOfParts& report, std::unique_ptr<QMCommand> command) {
  must(report.document().SubmitCommand(std::move(command)));
}

constexpr RemovedPart kParts[] = {
    {"a total", [](ReportOfParts& r, const char* column) { r.show(r.total(column, 0), &r.footer(0)); },
     removeFromFooter},
    {"a total of groups",
     [](ReportOfParts& r, const char* column) { r.show(r.total(column, 1, vrSTMaximum), &r.footer(1)); },
     [](ReportOfParts& r) {
       r.removeLast(r.footer(1));
     }},
    {"a percentage",
     [](ReportOfParts& r, const char* column) {
       RDSummaryFieldDefinition* share = nullptr;
       // The share of a group's total in the total of the whole report, so this part brings two
       // summaries with it.
       must(r.fields().GetGroupSummaryField(r.definition().GetAreaPairForLevel(1),
                                            {&r.total(column, 1), vrSTDPercentage, &r.total(column, 0)},
                                            share));
       r.show(*share, &r.footer(1));
     },
     [](ReportOfParts& r) { r.removeLast(r.footer(1)); },
     /*isOfGroups=*/false},
    {"a ranking of groups",
     [](ReportOfParts& r, const char* column) {
       // Nothing is shown here: the column is needed merely because the groups are ordered by
       // their totals.
       r.definition().SetGroupSortField(
           0, std::make_unique<RDSortField>(&r.total(column, 1), vrDescendingOrder));
     },
     [](ReportOfParts& r) {
       CHECK(r.definition().RemoveGroupSortField(0, /*resetTopN=*/true));
     }},
    {"the first groups",
     [](ReportOfParts& r, const char* column) {
       RDGroupAreaPair& group = *r.definition().GetGroupAreaPair(0);
       RDGroupOptions options = group.GetGroupOptions();
       // The shop has two shelves, so the first five groups are all there are and none is
       // discarded.
       options.SetTopOrBottomN(5, /*discardOthers=*/true);
       group.SetGroupCondition(options);
       r.definition().SetGroupSortField(
           0, std::make_unique<RDSortField>(&r.total(column, 1), vrDescendingOrder));
     },
     [](ReportOfParts& r) {
       CHECK(r.definition().RemoveGroupSortField(0, /*resetTopN=*/true));
     }},
    {"a group", [](ReportOfParts& r, const char* column) { r.addGroup(r.field(column)); },
     [](ReportOfParts& r) {
       submit(r, std::make_unique<DeleteGroupCommand>(r.document(), *r.definition().GetGroupAreaPair(1)));
     }},
    {"a cross-tab",
     [](ReportOfParts& r, const char* column) {
       addCrossTab(r.footer(0), {.rows = {column}, .summaries = {{"goods.shelf", vrSTCount}}});
     },
     removeFromFooter, /*isOfGroups=*/false},
    {"a total in a cross-tab",
     [](ReportOfParts& r, const char* column) {
       addCrossTab(r.footer(0), {.rows = {"goods.shelf"}, .summaries = {{column}}});
     },
     removeFromFooter, /*isOfGroups=*/false},
    {"a chart",
     [](ReportOfParts& r, const char* column) {
       auto data = std::make_unique<RDDetailValueGridDefinition>(r.definition());
       data->AddConditionOptions(RDGroupOptions(&r.field(column)));
       auto counted =
           std::make_unique<RDSummaryFieldDefinition>(&r.fields(), SummaryLocation::AnalysisObject, nullptr,
                                                      SummaryOperands{&r.field(column), vrSTCount});
       must(counted->UpdateValueType());
       // The list of fields takes ownership, and the chart's data refer to the total from there.
       // The cast holds because the object handed over two lines above is of that very type.
       auto& total = static_cast<RDSummaryFieldDefinition&>(r.fields().AdoptUnlisted(std::move(counted)));
       data->AddSummaryField(total);
       data->AddSortField(0, std::make_unique<RDSortField>(&total, vrDescendingOrder));
       submit(r, std::make_unique<InsertChartCommand>(r.document(), std::move(data),
                                                      makeRef<RDChartStyle>(r.definition()), r.footer(0),
                                                      Rect{0, 0, 3000, 2000}));
     },
     removeFromFooter, /*isOfGroups=*/false},
    {"a running total",
     [](ReportOfParts& r, const char* column) {
       RDRunningTotalFieldDefinition* total = nullptr;
       must(r.fields().GetRunningTotalField({&r.field(column)}, "So far", makeRef<RDRunningTotalCondition>(),
                                            makeRef<RDRunningTotalCondition>(), total));
       r.show(*total, &r.footer(0));
     },
     [](ReportOfParts& r) {
       removeFromFooter(r);
       // The first step removes the object that showed the total, this one the running total
       // itself, so that the next attempt can create "So far" anew.
       r.fields().RemoveField(r.field("#So far"));
     },
     /*isOfGroups=*/false},
};

}  // namespace

// Each part needs a column that the report does not use otherwise. After it is removed, neither
// the report nor a copy saved without data may still read that column.
TEST_CASE("A report that loses a part reads what it would without it") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase shop(backEnd, kShop);
    for (const bool serverGroups : {false, true})
      for (const bool isDistinct : {false, true})
        for (const RemovedPart& part : kParts) {
          // Server grouping is tried with those parts that a server can compute, and without
          // distinct records.
          if (serverGroups && (isDistinct || !part.isOfGroups)) continue;
          // Sales leave out the goods that nobody has bought, and repeat others.
          const char* column = isDistinct ? "goods.price" : "sales.pieces";
          // With distinct records the shelves alone make two rows, 10 and 20. With prices there
          // are three, as shelf 20 has the prices 5 and 7, so a forgotten column would show.
          CAPTURE(shop.isSqlite());
          CAPTURE(serverGroups);
          CAPTURE(std::string(column));
          CAPTURE(std::string(part.name));
          ReportOfParts report(shop, serverGroups);
          report.database().options().selectDistinct = isDistinct;
          const std::string without = report.read();
          if (shop.isSqlite()) CHECK(report.readAnew() == without);
          // The second time shows that the removal has left nothing behind that would hinder
          // adding the part again.
          for (int attempt = 0; attempt < 2; ++attempt) {
            part.add(report, column);
            // Makes sure that the part changes what is read at all. Otherwise the comparison after
            // its removal would prove nothing.
            if (!serverGroups) CHECK(report.read() != without);
            // Also needed where the server groups, so that the part is taken from a report that
            // has already run with it.
            report.read();
            part.remove(report);
            if (shop.isSqlite()) CHECK(report.readAnew() == without);
            CHECK(report.read() == without);
          }
        }
  }
}

TEST_CASE("A total leaves a report that a server has grouped for, and that has read its details since") {
  const SampleDatabase shop(BackEnd::Sqlite, kShop);
  ReportOfParts report(shop, /*serverGroups=*/true);
  report.show(report.total("sales.pieces", 0, vrSTMaximum), &report.footer(0));
  report.read();
  // From here on the report must read the single records that it had no need of while the server
  // grouped.
  report.definition().SetPerformGroupingOnServer(false);
  // The maximum still joins the sales: good 2 comes twice for its two sales, good 3 once.
  CHECK(report.read() == "1000 1000 | 2000 ");
  removeFromFooter(report);
  // Without the total no column of sales is left, so all four goods are back, one on shelf 10 and
  // three on shelf 20.
  CHECK(report.read() == "1000 | 2000 2000 2000 ");
}
