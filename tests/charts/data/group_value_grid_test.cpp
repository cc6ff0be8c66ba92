/*
 * Checks how a grid of report groups keeps its conditions and summaries when it is placed
 * elsewhere, when the groups change, and when it is stored and read. The report has the groups
 * Country, Name and Date; level 0 is the whole report and levels 1 to 3 are these groups from the
 * outside in. gridAt builds the grid, a test then moves it or alters the groups, and textOf or the
 * summary's own getters show what became of it. No test rebuilds a grid after a change: it has to
 * follow by itself.
 */
#include "charts/data/grids_report.h"
#include "platform/base/block.h"

using namespace vr;

namespace {

// A chart at the level, with conditions from the groups below it and a summary at the innermost.
std::unique_ptr<RDGroupValueGridDefinition> gridAt(const GridsReport& report, uint16_t level,
                                                   uint16_t conditions, const SummaryOperands& operands) {
  auto grid = std::make_unique<RDGroupValueGridDefinition>(report.definition());
  grid->SetPlacement(report.level(level));
  // Groups are indexed from zero but their levels start at one, so index n is the group just below
  // level n: level 1 with two conditions takes Name and Date.
  for (uint16_t n = level; n < level + conditions; ++n)
    grid->AddConditionOptions(report.definition().GetGroupAreaPair(n)->GetGroupOptions());
  // With level 0 and two conditions the summary is made at level 2, that of the innermost
  // condition.
  grid->AddSummaryField(report.at(uint16_t(level + conditions), operands));
  return grid;
}

SummaryOperands percentageOf(const GridsReport& report, uint16_t level, uint16_t whole) {
  // The amount's sum at one level as a percentage of its sum at another; with 1 and 0, each
  // country's share of the report.
  return {&report.at(level, {&report.amount}), vrSTDPercentage, &report.at(whole, {&report.amount})};
}

}  // namespace

TEST_CASE("The groups that a chart shows are those below it, wherever it goes") {
  GridsReport report;
  // The first three numbers say where the grid is built, with how many conditions, and where it
  // goes. The fourth row asks for three conditions but moves to level 2, where Date alone is left,
  // so the sum is at level 3.
  const struct {
    uint16_t from, conditions, to;
    std::string text;
    int16_t summaryLevel;
  } cases[] = {
      {0, 1, 0, "Sum of Amount by Country", 1},    {0, 1, 1, "Sum of Amount by Name", 2},
      {0, 2, 1, "Sum of Amount by Name, Date", 3}, {0, 3, 2, "Sum of Amount by Date", 3},  // no more are left
      {2, 1, 0, "Sum of Amount by Country", 1},    {0, 1, 3, "", 0},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    const auto grid = gridAt(report, c.from, c.conditions, {&report.amount});
    grid->SetPlacement(report.level(c.to));
    CHECK(textOf(*grid) == c.text);
    // An empty text means that there is no summary to ask, as at level 3, which has no group below
    // it.
    if (!c.text.empty()) CHECK(grid->GetSummaryField(0)->GetGroupNumber() == c.summaryLevel);
  }
  const auto grid = gridAt(report, 1, 1, {&report.amount});
  grid->SetPlacement(nullptr);
  CHECK(textOf(*grid).empty());
}

TEST_CASE("A chart follows changes of the report's groups") {
  GridsReport report;
  // The grid keeps its number of conditions, two, and takes whichever groups are the outermost at
  // the time.
  const auto grid = gridAt(report, 0, 2, {&report.amount});
  report.country.SetGroupCondition(RDGroupOptions(&report.field("Orders.Quantity")));
  CHECK(textOf(*grid) == "Sum of Amount by Quantity, Name");
  // Country, now grouped by quantity, becomes the second group and Name the third, so Name drops
  // out of the chart.
  report.definition().ReorderGroups(std::vector{&report.date, &report.country, &report.customer});
  CHECK(textOf(*grid) == "Sum of Amount by Date, Quantity");

  // With Date gone, Name is among the outer two again and returns, so the grid has not forgotten
  // its second condition.
  report.definition().DeleteGroupAreaPair(report.date, true);
  CHECK(textOf(*grid) == "Sum of Amount by Quantity, Name");
  report.definition().DeleteGroupAreaPair(report.country, true);
  CHECK(textOf(*grid) == "Sum of Amount by Name");
  // One group is left for two conditions, and the summary has moved out from level 2 to level 1
  // with it.
  CHECK(grid->GetSummaryField(0)->GetGroupNumber() == 1);
  report.definition().DeleteGroupAreaPair(report.customer, true);
  CHECK(textOf(*grid).empty());
}

TEST_CASE("A chart of several totals keeps all of them when the report's groups change") {
  GridsReport report;
  const auto grid = gridAt(report, 0, 1, {&report.amount});
  grid->AddSummaryField(report.at(1, {&report.amount, vrSTCount}));
  grid->AddSummaryField(report.at(1, percentageOf(report, 1, 0)));
  const auto check = [&](const char* group) {
    CAPTURE(std::string(group));
    // The checks below read three summaries, so a lost one has to end the test here.
    REQUIRE(grid->GetSummaryCount() == 3);
    const std::string fields = "({Orders.Amount}, " + std::string(group) + ")";
    CHECK(grid->GetSummaryField(0)->GetFormulaReference() == "Sum " + fields);
    CHECK(grid->GetSummaryField(1)->GetFormulaReference() == "Count " + fields);
    CHECK(grid->GetSummaryField(2)->GetFormulaReference() == "PercentOfSum " + fields);
  };
  // Same field, other sort order: the names stay as they were, but the grid has to take up the
  // changed group without merging or dropping totals.
  report.country.SetGroupCondition(RDGroupOptions(&report.field("Customers.Country"), 0, vrDescendingOrder));
  check("{Customers.Country}");
  grid->SetPlacement(report.level(1));
  check("{Customers.Name}");
}

TEST_CASE("A percentage stays one of the same whole where it can") {
  GridsReport report;
  // The moves are made in turn and the whole is checked after the last. Built at level 2 with one
  // condition, the sum is at 3 and its whole at 2; at level 0 the sum is at 1 and the whole 0.
  // Going on through 1 to 2 gives 2 again, so the grid remembers the whole it was built with.
  const struct {
    uint16_t from, conditions, whole;
    std::vector<uint16_t> moves;
    int16_t wholeAfter;
  } cases[] = {
      {0, 1, 0, {1}, 0},    {1, 2, 2, {0}, 1},  // the innermost is 2 now, so the whole is the group around it
      {1, 2, 2, {0, 1}, 2},                     // back again
      {2, 1, 2, {0}, 0},    {2, 1, 2, {0, 1, 2}, 2},
  };
  for (const auto& c : cases) {
    const auto innermost = uint16_t(c.from + c.conditions);
    const auto grid = gridAt(report, c.from, c.conditions, percentageOf(report, innermost, c.whole));
    for (uint16_t to : c.moves) grid->SetPlacement(report.level(to));
    const RDSummaryFieldDefinition* summary = grid->GetSummaryField(0);
    REQUIRE(summary);
    CHECK(summary->IsPercentage());
    CHECK(summary->GetPercentageBaseGroup() == c.wholeAfter);
  }
}

TEST_CASE("Percentages of different wholes in one chart each keep their own") {
  GridsReport report;
  // The wholes are added as 2, 0, 1, out of order, so a grid that sorted them or gave all of them
  // the first one would fail.
  const auto grid = gridAt(report, 0, 3, percentageOf(report, 3, 2));
  grid->AddSummaryField(report.at(3, percentageOf(report, 3, 0)));
  grid->AddSummaryField(report.at(3, percentageOf(report, 3, 1)));
  const auto check = [&](std::vector<int16_t> wholes) {
    REQUIRE(grid->GetSummaryCount() == wholes.size());
    for (size_t i = 0; i < wholes.size(); ++i) {
      CAPTURE(i);
      CHECK(grid->GetSummaryField(i)->GetPercentageBaseGroup() == wholes[i]);
    }
  };
  report.country.SetGroupCondition(RDGroupOptions(&report.field("Customers.Country"), 0, vrDescendingOrder));
  check({2, 0, 1});
}

// Reordered groups may have left the whole inside.
TEST_CASE("An archived percentage keeps its whole while its groups are there") {
  GridsReport report;
  const auto wholeOf = [](const RDValueGridDefinitionBase& grid) {
    return static_cast<const RDStandardValueGridDefinition&>(grid)
        .GetSummaryField(0)
        ->GetPercentageBaseGroup();
  };
  // The sum is at level 2 and its whole at 3, inside it. Reading has to keep that as long as level
  // 3 exists.
  CHECK(wholeOf(*report.throughArchive(*gridAt(report, 1, 1, percentageOf(report, 2, 3)))) == 3);

  QMMemFile file;
  QMArchive to(file, QMArchive::store, &report.document());
  must(gridAt(report, 0, 3, percentageOf(report, 3, 2))->StoreToArchive(to));
  must(to.Close());
  // The bytes were written with three groups and are read with two. The sum moves from level 3 to
  // 2, where the stored whole of 2 would be the sum itself, so it becomes 1.
  report.definition().DeleteGroupAreaPair(report.date, true);
  QMMemFile copy(file.GetBytes());
  QMArchive from(copy, QMArchive::load, &report.document());
  RDGroupValueGridDefinition read(report.definition());
  must(read.LoadFromArchive(from));
  CHECK(wholeOf(read) == 1);
}

TEST_CASE("The archive form of a grid of groups is three counts and its summaries") {
  GridsReport report;
  const auto bytesOf = [&](const std::function<void(QMArchive&)>& write) {
    QMMemFile file;
    QMArchive to(file, QMArchive::store, &report.document());
    write(to);
    must(to.Close());
    return std::string(file.GetBytes());
  };
  const auto grid = gridAt(report, 1, 2, percentageOf(report, 3, 2));
  grid->SetPlacement(report.level(0));  // so it has something to remember
  // The inner parentheses make the comparison a plain bool, so a failure does not print binary
  // data.
  CHECK((bytesOf([&](QMArchive& to) { must(grid->StoreToArchive(to)); }) == bytesOf([&](QMArchive& to) {
           // Level 0, two conditions and one summary. The whole of 2 that the grid had before its
           // move is not in the bytes; the summary is written with its present one.
           for (uint16_t number : {0, 2, 1}) must(to.WriteWord(number));
           must(grid->GetSummaryField(0)->WriteEmbeddedDescription(to));
         })));
}

TEST_CASE("A grid of groups comes back from records and archives") {
  GridsReport report;
  // Without conditions the summary belongs to the group in which the chart stands, here level 1.
  for (uint16_t conditions : {uint16_t(0), uint16_t(2)}) {
    const auto grid = gridAt(report, 1, conditions, {&report.amount, vrSTMaximum});
    const auto read = report.throughRecords(*grid);
    // Records need ResolveAfterLoad before the grid has its conditions; the archived copy below is
    // complete once it is loaded.
    CHECK(read->GetConditionCount() == 0);  // until the groups are there
    must(read->ResolveAfterLoad());
    const auto archived = report.throughArchive(*grid);
    for (const auto* copy : {read.get(), archived.get()}) {
      CHECK(textOf(*copy) == textOf(*grid));
      CHECK(copy->GetPlacementLevel() == 1);
      // Addresses are compared: a copy has to find the report's own summary field, not make an
      // equal one.
      CHECK(static_cast<const RDStandardValueGridDefinition*>(copy)->GetSummaryField(0) ==
            grid->GetSummaryField(0));
    }
  }
}
