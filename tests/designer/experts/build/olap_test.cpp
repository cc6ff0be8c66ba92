// Grids of a cube, over the star of the examples.
#include "charts/chart/chart_style.h"
#include "designer/experts/build/build_report.h"
#include "designer/experts/report_expert_info.h"
#include "engine/servers/server_report.h"
#include "framework/document/summary_info.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/slice_condition.h"
#include "olap/outline/star_report.h"
#include "output/print/pdf_pages.h"
#include "report/definition/format_styles.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// Equal first and last generations pick exactly one level of the dimension, without those above or
// below it. Generation 2 gives the families of products, and for dates the years.
Ref<RDOlapDimensionSelection> levelOf(const char* dimension, int16_t generation) {
  auto selection = makeRef<RDOlapDimensionSelection>(dimension);
  selection->firstGeneration = selection->lastGeneration = generation;
  return selection;
}

// Orders by families of products and years. The country and the city come from the records.
struct SalesReport : LinkedReport {
  // The base class is complete before the settings are made, so document() can be used here. The
  // star is made before the settings too, as the order of the members decides, and the body needs
  // it for the table and the cube.
  SalesReport() : settings(&document()) {
    tables.addServerTable("Region", {{.serverName = star.definition, .database = "Sales"}}, "Region",
                          "XQSOLAP.DLL");
    settings.expertKind = ExpertKind::Olap;
    settings.olapGrid = std::make_unique<ExpertOlapGrid>();
    settings.olapGrid->cube = Ref(&definition().GetCubeManager().AddCube(starCube(star)));
    OlapGridChoice& choice = settings.olapGrid->choice;
    // Rows and columns each take one dimension. The two that remain, the measures and the region,
    // become slices below.
    choice.dimensions[Axis::Rows] = {levelOf("Product", 2)};
    choice.dimensions[Axis::Columns] = {levelOf("Date", 2)};
    // The order matters: slice 0 is the measure and slice 1 the region, and the lines below as
    // well as region() go by these positions. Each new entry is empty until the call fills it.
    for (const char* dimension : {"Measures", "Region"})
      must(RDOlapGridQualifyDimCondition::CreateForDimensionName(fields(), *settings.olapGrid->cube,
                                                                 dimension, choice.slices.emplace_back()));
    // Fixes the grid to the number of orders, so its cells can be compared with count(*) in
    // orders().
    choice.slices[0]->SetMemberName("\\\\Orders");
    // Puts the region's member above the grid. The tests find a grid by this heading, directly
    // followed by its lines.
    choice.heading.dimensions.emplace_back(nullptr, choice.slices[1]->GetDimensionField());
  }
  RDOlapGridQualifyDimCondition& region() { return *settings.olapGrid->choice.slices[1]; }
  // What a grid shows of the facts that meet the condition.
  std::string orders(const std::string& condition) {
    // Builds the text of a grid: the years, then a line for each family. A family without facts
    // that meet the condition has no line, while one with facts in one year only gets 0.00 for the
    // other. The condition "1" takes all facts.
    std::string lines = "2023 2024\n";
    for (const auto& row : star.database.query(
             "SELECT family, count(*) FILTER (WHERE year = 2023), count(*) FILTER (WHERE year = 2024) FROM " +
             std::string(kStarFacts) + " WHERE family IS NOT NULL AND " + condition +
             " GROUP BY 1 ORDER BY 1"))
      lines += row[0] + ' ' + row[1] + ".00 " + row[2] + ".00\n";
    return lines;
  }
  std::string print() {
    // The lines of all pages are joined with line breaks, so that a whole grid can be searched for
    // as one string.
    std::string all;
    for (const auto& page : printedLines(*this))
      for (const std::string& line : page) all += line + '\n';
    return all;
  }
  Star star;
  ReportExpertInfo settings;
};

}  // namespace

TEST_CASE("The title stands above the grid of a cube, and above its chart") {
  for (const bool hasChart : {false, true}) {
    CAPTURE(hasChart);
    SalesReport report;
    report.document().GetSummaryInfo()->SetTitle("Sales of all regions");
    ExpertChartInfo& chart = report.settings.chart;
    // The layout is set in both runs; whether there is a chart depends on the style alone, which
    // stays null in the first.
    chart.choice.layout = ValueGridKind::Olap;
    if (hasChart) chart.style = makeRef<RDChartStyle>(report.definition());
    must(BuildExpertReport(report.document(), report.settings));
    const RDArea& header = report.definition().GetReportAreaPair()->GetHeaderArea();
    const RDReportObject *title = FindTitleInReportHeader(report.definition()),
                         *grid = report.definition().GetOlapGrids()[0];
    REQUIRE(title);
    CHECK(title->GetSection() == header.GetFirstSection());
    // With a chart, the title and the grid are in different sections; without one they share the
    // first. The loop below then checks that whatever shares the title's section, except fields
    // such as the title itself, starts at or below its bottom edge.
    CHECK((grid->GetSection() != title->GetSection()) == hasChart);
    for (auto& object : title->GetSection()->GetObjects())
      if (!object->IsFieldObject()) CHECK(object->GetPosition().y >= title->GetContentRect().bottom);
  }
}

TEST_CASE("The grid of a cube stands in the report's header, and stays there when the expert runs again") {
  SalesReport report;
  ExpertChartInfo& chart = report.settings.chart;
  chart.choice.layout = ValueGridKind::Olap;
  chart.style = makeRef<RDChartStyle>(report.definition());
  chart.typeChanged = true;
  // Drops what was reported while the report was set up, so that the counts below cover just the
  // build. That change must come once, and as the last of all.
  report.changes.clear();
  must(BuildExpertReport(report.document(), report.settings));
  CHECK(std::ranges::count(report.changes, 1039) == 1);
  CHECK(report.changes.back() == 1039);
  const std::string printed = report.print();
  // The slice has no member yet, so the heading is the plain "Region" and the grid counts all
  // facts.
  CHECK_MESSAGE(printed.find("Region\n" + report.orders("1")) != std::string::npos, printed);
  const auto& sections = report.definition().GetReportAreaPair()->GetHeaderArea().GetSections();
  REQUIRE(sections.GetSize() == 2);
  CHECK(sections[0]->GetObjects()[0]->IsChartObject());

  // The address is kept to show later that the second run leaves this very object in place, and
  // doesn't replace it with an equal one.
  const RDReportObject* object = report.definition().GetOlapGrids()[0];
  const auto& grid = dynamic_cast<const RDOlapGridObject&>(*object);
  const Point place = grid.GetPosition();
  // Starts from the report as it stands, as when the expert is opened again. The grid's choices
  // are read back from the object in the report, while the cube is taken over from the first
  // settings.
  ReportExpertInfo again(&report.document());
  must(again.InitFromReport());
  again.olapGrid = std::make_unique<ExpertOlapGrid>();
  again.olapGrid->cube = report.settings.olapGrid->cube;
  again.olapGrid->choice = ReadOlapGridChoices(grid);
  must(BuildExpertReport(report.document(), again));
  CHECK(report.definition().GetOlapGrids() == std::vector{const_cast<RDReportObject*>(object)});
  CHECK(grid.GetPosition() == place);
  CHECK(sections.GetSize() == 2);
  CHECK(report.print() == printed);

  // Suppressed by hand after the build. A further run must leave both sections hidden.
  for (auto& section : sections) section->GetDesignOptions().edit().suppress = true;
  must(again.InitFromReport());
  must(BuildExpertReport(report.document(), again));
  for (auto& section : sections) CHECK(section->GetSectionOptions()->suppress);
}

TEST_CASE("Each group that names a member has a grid of it, and the outer ones that of the members above") {
  SalesReport report;
  RDFieldDefinition &city = report.field("Region.Region, Level 2"),
                    &country = report.field("Region.Region, Level 1");
  RDFieldDefinition* const fields[] = {&city, &country};
  // The fields are given from the inner level to the outer, while the groups below are added from
  // the outer to the inner.
  report.region().SetFields(fields);
  for (RDFieldDefinition* field : {&country, &city})
    report.settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(field)));
  must(BuildExpertReport(report.document(), report.settings));
  const std::string printed = report.print();
  // The country's group has a grid of the whole country, and the city's group one limited by both.
  // The headings show the members' own names, so "Deutschland" belongs to the facts of 'Germany'.
  // Only the end of a heading line is compared, so something may stand before "Köln".
  for (const std::string& grid :
       {"Deutschland\n" + report.orders("country = 'Germany'"),
        "Köln\n" + report.orders("country = 'Germany' AND city.name = 'Köln'"),
        "France Paris\n" + report.orders("country = 'France' AND city.name = 'Paris'")})
    CHECK_MESSAGE(printed.find(grid) != std::string::npos, printed, "has no ", grid);
  CHECK(report.region().GetFields().size() == 2);  // The settings are as they were.
}

TEST_CASE(
    "A cube that is read as a table keeps its aliases and largest members, and a cross-tab its generations") {
  const Star star;
  StarReport report(star);
  ReportExpertInfo settings(&report.document());
  // A cross-tab whose source is a cube that is read like a table: the settings use columns, not
  // dimensions, and there is no grid.
  settings.expertKind = ExpertKind::CrossTab;
  settings.olapSource = true;
  settings.AddField(report.column("Region"));
  settings.aliasTables = {"Deutsch"};
  settings.olapTopN.field.Set(&report.column("Region"));
  settings.olapTopN.first = 3;
  settings.crossTab.groups[Axis::Rows].push_back({RDGroupOptions(&report.column("Date, Gen 3"))});
  settings.crossTab.summaries.emplace_back(&report.column("Value"), vrSTSum);
  must(BuildExpertReport(report.document(), settings));
  // The build must not lose the generation of a column that is used only as a row of the
  // cross-tab.
  CHECK(report.column("Date, Gen 3").GetGeneration() == 3);

  // Fresh settings, filled from the report alone. What they hold must therefore have been stored
  // in it by the build.
  ReportExpertInfo again(&report.document());
  must(again.InitFromReport());
  REQUIRE(again.fields.size() == 1);
  CHECK(again.aliasTables == settings.aliasTables);
  CHECK(again.olapTopN.first == 3);
}
