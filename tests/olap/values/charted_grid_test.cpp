// A chart of an OLAP grid holds the numbers of the grid, which are those of the tables.
#include "charts/chart/chart_object.h"
#include "charts/data/olap_value_grid.h"
#include "charts/maps/map_object.h"
#include "charts/values/drawings.h"
#include "engine/totals/value_grid_fill.h"
#include "olap/cubes/slice_condition.h"
#include "olap/values/grid_values.h"
#include "report/bands/layout_edits.h"
#include "report/sources/data_source_manager.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/read_report.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// In cents, by group and series. What is empty in the grid is 0 in the chart, and left out here.
using Numbers = std::map<std::pair<std::string, std::string>, int64_t>;

// The map is keyed by the pair of names, so two groups with the same name would fall together and
// the later one would win. Amounts are rounded to whole cents, so that sums of doubles can be
// compared exactly: 12.34 becomes 1234.
Numbers numbersIn(const DSAnalysisGrid& grid) {
  Numbers numbers;
  for (size_t group = 0; group < grid.GetGroupCount(); ++group)
    for (size_t series = 0; series < grid.GetSeriesCount(); ++series) {
      const auto value = grid.GetValue(group, series);
      REQUIRE(value);
      // A sum that really is 0 looks the same as an empty cell here, while inTables would keep it.
      // The two sides agree as long as no group of the facts adds up to 0.
      if (*value)
        numbers[{grid.GetGroupName(group), grid.GetSeriesName(series)}] = std::llround(*value * 100);
    }
  return numbers;
}

// The chart is there only for the grid to be built on. It is declared first, so that it outlives
// the grid.
Numbers numbersOf(const RDOlapValueGridDefinition& definition, DSRecordReader& reader) {
  RDChartObject chart;
  DSAnalysisGrid grid(chart);
  must(FillValueGridFromOlapGrid(reader, definition, grid));
  return numbersIn(grid);
}

// The group, series and value are SQL expressions that are put into the query as they stand. A
// constant such as 'Region' gathers all facts under one name. GROUP BY 1, 2 means the first two
// columns of the result, so the expressions need not be repeated. HAVING leaves out groups whose
// amounts are all NULL, as the grid has no number for them.
Numbers inTables(const Star& star, const std::string& group, const std::string& series,
                 const std::string& value = "sum(amount)") {
  Numbers numbers;
  for (const auto& row :
       const_cast<SqliteDatabase&>(star.database)
           .query("SELECT " + group + ", " + series + ", CAST(round(100 * " + value + ") AS integer) FROM " +
                  kStarFacts + " GROUP BY 1, 2 HAVING " + value + " IS NOT NULL"))
    numbers[{row[0], row[1]}] = std::stoll(row[2]);
  return numbers;
}

// Facts without a country are grouped under the name that the grid shows for them. The text has to
// match the grid's to the letter, since it becomes a key of the map.
constexpr char kCountry[] = "coalesce(country, 'Region Unassigned')";
// The year is cast to text, so that it has the same type as the name that stands in for a missing
// one.
constexpr char kYear[] = "coalesce(CAST(year AS text), 'Date Unassigned')";
constexpr char kFamily[] = "coalesce(family, 'Product Unassigned')";

}  // namespace

TEST_CASE("A chart of an OLAP grid holds the numbers of the grid") {
  // The two levels are for the groups and the series, and count from the first generation that the
  // grid shows. Region is shown from generation 1, so level 0 is the whole of it and level 1 its
  // countries. Where Product is shown from generation 2, level 0 already means the families, which
  // is why {1, 0} gives countries by families.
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
  // One star and one report serve all cases. The facts stay as they are, and each case adds a grid
  // of its own to the report.
  const Star star;
  TestReport report;
  for (const auto& test : cases) {
    CAPTURE(std::string(test.group) + " by " + test.series);
    // Beside the regions stand the families of the products, or their total where the chart shows only that.
    const bool byFamily = test.subdivided && test.layout == GridLayout::Rows;
    RDOlapGridObject& grid = addOlapGrid(
        report.details(), star,
        {.rows = {{"Region", 1, 2}, {"Product", int16_t(byFamily ? 2 : 1), 2}}, .columns = {{"Date", 1, 2}}});
    // With aliases the grid would show other names for the countries than the column country, and
    // the keys of the two maps would differ.
    grid.GetDefinition().SetUseAliases(false);
    RDOlapValueGridDefinition definition(report.definition(), grid, test.layout, test.subdivided,
                                         test.levels);
    // This has to come before the numbers are read. It settles which member stands for each
    // dimension that the chart does not spread out, such as Date in a chart of the rows.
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
  // The chart spreads out Region alone. Date is left over and stands at its topmost member, which
  // covers all dates.
  CHECK(definition.GetMemberNames() == std::vector<std::string>{"Date"});
  // The grid shows Region down to the countries, and the chart already stands at that level.
  CHECK(definition.GetLevelsBelow(0) == 0);
  CHECK(definition.GetLevelsBelow(1) == 0);

  // What was read is written once more, and the bytes are compared. A field that is lost or
  // changed in reading shows up without a check of its own.
  std::string bytes, again;
  must(report.write(bytes, [&](QMTSLVStream& stream) { return definition.SaveTSLV(stream); }));
  std::unique_ptr<RDValueGridDefinitionBase> read;
  must(report.read(bytes, [&](QMTSLVStream& stream) {
    return RDValueGridDefinitionBase::CreateFromStream(stream, read);
  }));
  // The definition comes from the stream on its own, and this step ties it to the grid in the
  // report. GetShownGrid is asked only afterwards.
  must(read->ResolveAfterLoad());
  CHECK(read->GetShownGrid() == &grid);
  must(report.write(again, [&](QMTSLVStream& stream) { return read->SaveTSLV(stream); }));
  CHECK(again == bytes);

  // The chart still shows the rows, but these now hold Date, so Region becomes the dimension that
  // is left over. The definition follows without a new call of BuildDimensionConditions.
  must(grid.Pivot());
  CHECK(definition.GetDimensionNames()[0] == "Date");
  CHECK(definition.GetMemberNames() == std::vector<std::string>{"Region"});

  // Another grid with the same dimensions, laid out as the charted one is after the pivot, stands
  // in the report when that is removed. The chart must end up without a grid rather than take this
  // one.
  addOlapGrid(report.details(), star, {.rows = {{"Date"}}, .columns = {{"Region"}}});
  must(RemoveObject(report.definition(), grid));
  must(read->ResolveAfterLoad());  // as when the chart moves
  CHECK_FALSE(read->GetShownGrid());
}

TEST_CASE("A member that was chosen for a chart stays while the grid has the same members of its dimension") {
  const Star star;
  TestReport report;
  RDOlapGridObject& grid = addOlapGrid(
      report.details(), star, {.rows = {{"Region", 1, 2}, {"Product", 1, 2}}, .columns = {{"Date", 1, 2}}});
  // Region gives the groups and Date the series. Product, the second dimension of the rows, is the
  // one for which a member can be chosen.
  RDOlapValueGridDefinition definition(report.definition(), grid, GridLayout::RowsByColumns, true, {1, 1});
  must(definition.BuildDimensionConditions());
  // The choice is made in a copy of the conditions and handed back to BuildDimensionConditions,
  // which then starts from it instead of the topmost members.
  auto chosen = CopySlices(definition.GetDimensionConditions());
  FindSlice(chosen, "Product")->SetMemberName("\\\\Product\\\\Toys");
  must(definition.BuildDimensionConditions(chosen));

  // Lists a single member for one dimension of the grid and leaves the others as they were, by
  // changing a copy of all choices and setting it whole. The names are then asked of the same
  // definition without building its conditions again, so they show whether it follows the grid by
  // itself.
  const auto change = [&](const char* dimension, const char* onlyMember) {
    OlapGridChoice choice = ReadOlapGridChoices(grid);
    RDOlapDimensionSelection& selection = *FindDimension(choice.dimensions, dimension);
    selection.mode = RDOlapDimensionSelection::ListedMembers;
    selection.members = {{onlyMember}};
    must(grid.GetDefinition().SetRowsAndColumns(choice.dimensions, choice.slices));
    return definition.GetMemberNames();
  };
  // A change of Region does not touch the choice for Product. Once the grid lists Tools alone,
  // Toys is no longer there to be kept, and the chart takes the member that is left.
  CHECK(change("Region", "\\\\Region\\\\Germany") == std::vector<std::string>{"Toys"});
  CHECK(change("Product", "\\\\Product\\\\Tools") == std::vector<std::string>{"Tools"});
}

TEST_CASE(
    "A chart keeps the member that was chosen for it when the cube has got another name or alias for it") {
  Star star;
  TestReport report;
  const OlapGridShape shape{.rows = {{"Region", 1, 2}}, .columns = {{"Date", 2, 2}}};
  // Both grids have the same shape and differ in their place on the page. The second is read in
  // the test so that the chart's own grid is not the one that asks for the new values.
  RDOlapGridObject &grid = addOlapGrid(report.details(), star, shape),
                   &same = addOlapGrid(report.details(), star, shape, {0, 3000});
  RDOlapValueGridDefinition definition(report.definition(), grid, GridLayout::Columns, false, {0, 0});
  must(definition.BuildDimensionConditions());
  auto chosen = CopySlices(definition.GetDimensionConditions());
  FindSlice(chosen, "Region")->SetMemberName("\\\\Region\\\\Germany");
  // In the first case the alias of Germany changes while its name stays. In the second a product
  // family called Germany is added, so the name has to be shown together with its dimension. The
  // new product has no sales, so the numbers must stay the same in both.
  const struct {
    bool useAliases;
    const char *change, *name;
  } cases[] = {
      {true, "UPDATE city SET country_de = 'BRD' WHERE country = 'Germany'", "BRD"},
      {false, "INSERT INTO product VALUES ('c1', 'Germany', 'Map')", "Region Germany"},  // no longer alone
  };
  for (const auto& [useAliases, change, name] : cases) {
    CAPTURE(std::string(name));
    for (RDOlapGridObject* shown : {&grid, &same}) shown->GetDefinition().SetUseAliases(useAliases);
    must(definition.BuildDimensionConditions(chosen));
    const Numbers before = numbersOf(definition, *report.reader());
    // Date is shown by years alone, so there is a number for each of two years. This also rules
    // out that two empty maps are compared below.
    CHECK(before.size() == 2);
    star.database.execute(change);
    // Without this the values saved before the change would be used again, and the new name would
    // not be seen.
    report.document().GetDataSourceManager()->DiscardSavedData(false);
    Ref<DSValueGrid> values;  // The charted grid takes them too.
    must(GetOlapGridValues(*report.reader(), same, values));
    CHECK(numbersOf(definition, *report.reader()) == before);
    CHECK(definition.GetMemberNames() == std::vector<std::string>{name});
  }

  // In a chart of an older report, the name alone may tell the member.
  const Numbers before = numbersOf(definition, *report.reader());
  // The names are taken before the member's own name is emptied. They are then the one thing
  // passed on that tells which member was meant.
  const std::vector<std::string> names = definition.GetMemberNames();
  FindSlice(chosen, "Region")->SetMemberName("");
  definition.SetDimensionConditions(std::move(chosen), names);
  report.document().GetDataSourceManager()->DiscardSavedData(false);
  CHECK(numbersOf(definition, *report.reader()) == before);
}

TEST_CASE("A map has the numbers that its OLAP grid has now, also in a report without tables") {
  const Star star;
  for (const bool hasTables : {true, false}) {
    CAPTURE(hasTables);
    KeptReport report = hasTables ? KeptReport() : KeptReport(KeptReport::Bare());
    RDOlapGridObject& sales =
        addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 1}}});
    sales.GetDefinition().SetUseAliases(false);
    auto data = std::make_unique<RDOlapValueGridDefinition>(report.definition(), sales, GridLayout::Rows,
                                                            false, RDOlapValueGridDefinition::Levels{1, 0});
    must(data->BuildDimensionConditions());
    RDSection& header = *report.definition().GetSection(AreaKind::Report, 0);
    // The section owns the map from here on, and the map's definition owns the data. The reference
    // is good for as long as the object stays in the section.
    const auto& map = static_cast<const RDMapObject&>(header.AddObject(std::make_unique<RDMapObject>(
        header,
        makeRef<RDMapDefinition>(report.definition(), std::move(data), nullptr, makeRef<RDMapStyle>()))));

    DataSourceUse source;
    must(readReport(report.document(), source));
    const auto reader = makeRef<DSRecordReader>(*source);
    must(reader->Open({}));
    // Asks the grid manager anew at each call, with the same open reader. Where it gives no grid
    // the result is an empty map, so the comparison fails instead of a null being followed.
    const auto shown = [&] {
      Ref<DSAnalysisGrid> grid;
      must(static_cast<DSGridManager&>(report.document().GetDataSourceManager()->GetGridManager())
               .GetGrid(*reader, map, grid));
      return grid ? numbersIn(*grid) : Numbers();
    };
    CHECK(shown() == inTables(star, kCountry, "''"));
    // The measure is changed in the grid, not in the map, and the map must follow. Both sides
    // multiply by 100, so 3 orders count as 300 on each and the comparison still holds.
    RDOlapGridQualifyDimConditionList slices = CopySlices(sales.GetDefinition().GetSlices());
    FindSlice(slices, "Measures")->SetMemberName("\\\\Orders");
    must(sales.GetDefinition().SetSliceConditions(slices));
    CHECK(shown() == inTables(star, kCountry, "''", "count(*)"));
  }
}
