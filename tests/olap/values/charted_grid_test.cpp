// A chart of an OLAP grid holds the numbers of the grid, which are those of the tables.
#include "charts/chart/chart_object.h"
#include "charts/data/olap_value_grid.h"
#include "charts/values/analysis_grid.h"
#include "engine/totals/value_grid_fill.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

using Numbers = std::map<std::pair<std::string, std::string>, int64_t>;  // in cents, by group and series

Numbers numbersOf(const RDOlapValueGridDefinition& definition, DSRecordReader& reader) {
  RDChartObject chart;
  DSAnalysisGrid grid(chart);
  must(FillValueGridFromOlapGrid(reader, definition, grid));
  Numbers numbers;
  for (size_t group = 0; group < grid.GetGroupCount(); ++group)
    for (size_t series = 0; series < grid.GetSeriesCount(); ++series)
      if (const auto value = grid.GetValue(group, series))
        numbers[{grid.GetGroupName(group), grid.GetSeriesName(series)}] = std::llround(*value * 100);
  return numbers;
}

Numbers inTables(const Star& star, const std::string& group, const std::string& series) {
  Numbers numbers;
  for (const auto& row :
       const_cast<SqliteDatabase&>(star.database)
           .query("SELECT " + group + ", " + series + ", CAST(round(100 * sum(amount)) AS integer) FROM " +
                  kStarFacts + " GROUP BY 1, 2 HAVING sum(amount) IS NOT NULL"))
    numbers[{row[0], row[1]}] = std::stoll(row[2]);
  return numbers;
}

constexpr char kCountry[] = "coalesce(country, 'Region Unassigned')";
constexpr char kYear[] = "coalesce(CAST(year AS text), 'Date Unassigned')";
constexpr char kFamily[] = "coalesce(family, 'Product Unassigned')";

}  // namespace

TEST_CASE("A chart of an OLAP grid holds the numbers of the grid") {
  const struct {
    GridLayout layout;
    bool subdivided;
    RDOlapValueGridDefinition::Levels levels;
    const char *group, *series;
  } cases[] = {
      {GridLayout::Rows, false, {1, 0}, kCountry, "''"},
      {GridLayout::Rows, false, {0, 0}, "'Region'", "''"},
      {GridLayout::Rows, true, {1, 0}, kCountry, kFamily},
      {GridLayout::Columns,
       false,
       {9, 0},
       kYear,
       "''"},  // The grid has no such level: it shows the last one.
      {GridLayout::RowsByColumns, true, {1, 1}, kCountry, kYear},
      {GridLayout::ColumnsByRows, true, {1, 0}, kYear, "'Region'"},
  };
  const Star star;
  TestReport report;
  for (const auto& test : cases) {
    CAPTURE(std::string(test.group) + " by " + test.series);
    // Beside the regions stand the families of the products, or their total where the chart shows only that.
    const bool byFamily = test.subdivided && test.layout == GridLayout::Rows;
    RDOlapGridObject& grid = addOlapGrid(
        report.details(), star,
        {.rows = {{"Region", 1, 2}, {"Product", int16_t(byFamily ? 2 : 1), 2}}, .columns = {{"Date", 1, 2}}});
    grid.GetDefinition().SetUseAliases(false);
    RDOlapValueGridDefinition definition(report.definition(), grid, test.layout, test.subdivided,
                                         test.levels);
    must(definition.BuildDimensionConditions());
    CHECK(numbersOf(definition, *report.reader()) == inTables(star, test.group, test.series));
  }
}

TEST_CASE("A chart follows its OLAP grid, through files and changes") {
  const Star star;
  TestReport report;
  RDOlapGridObject& grid =
      addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  RDOlapValueGridDefinition definition(report.definition(), grid, GridLayout::Rows, false, {1, 0});
  must(definition.BuildDimensionConditions());
  CHECK(definition.GetMemberNames() == std::vector<std::string>{"Date"});
  CHECK(definition.GetLevelsBelow(0) == 0);
  CHECK(definition.GetLevelsBelow(1) == 0);

  std::string bytes, again;
  must(report.write(bytes, [&](QMTSLVStream& stream) { return definition.SaveTSLV(stream); }));
  std::unique_ptr<RDValueGridDefinitionBase> read;
  must(report.read(bytes, [&](QMTSLVStream& stream) {
    return RDValueGridDefinitionBase::CreateFromStream(stream, read);
  }));
  must(read->ResolveAfterLoad());
  CHECK(read->GetShownGrid() == &grid);
  must(report.write(again, [&](QMTSLVStream& stream) { return read->SaveTSLV(stream); }));
  CHECK(again == bytes);

  must(grid.Pivot());
  CHECK(definition.GetDimensionNames()[0] == "Date");
  CHECK(definition.GetMemberNames() == std::vector<std::string>{"Region"});
}
