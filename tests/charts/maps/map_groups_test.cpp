/*
 * Checks how named groups become regions of a map. A condition is first taken apart into the names
 * of its members, and a grid with a row for each group is then spread over those members, where
 * shared ones add up. For a cube, the members below a row are collected first and handed to the
 * map, which draws them together as one region.
 */
#include "charts/maps/map_groups.h"

#include "charts/data/olap_value_grid.h"
#include "charts/maps/test_world_map.h"
#include "support/olap_grid.h"

using namespace vr;

TEST_CASE("A condition names the members of a group") {
  // A row without members is a condition that cannot be read as a plain list: a range, two
  // conditions joined, one that breaks off, or an empty one. A doubled quote inside a name stands
  // for a single one, so 'Cote d''Ivoire' gives Cote d'Ivoire.
  const struct {
    const char* condition;
    std::optional<std::vector<std::string>> members;
  } rows[] = {
      {"{Customers.Country} in [\"A\", \"B\"]", {{"A", "B"}}},
      {"in [\"A\",\"B\"]", {{"A", "B"}}},
      {"{T.C} in ['Cote d''Ivoire' , \"the \"\"B\"\"\"]", {{"Cote d'Ivoire", "the \"B\""}}},
      {"{T.C} = \"A\"", {{"A"}}},
      {"{T.Land {short}} in [\"A\", \"{B}\"]", {{"A", "{B}"}}},  // braces in the column's own name
      {"{T.Land {short} = \"A\"", {{"A"}}},
      {"{T.Land {short}} in [\"A\"] and {T.D} = \"B\"", {}},
      {"{T.C} in \"A\" to \"C\"", {}},
      {"{T.C} in [\"A\"] and {T.D} > 1", {}},
      {"{T.C} in [\"A", {}},
      {"", {}},
  };
  for (const auto& row : rows) {
    CAPTURE(std::string(row.condition));
    CHECK(ParseGroupMembers(row.condition) == row.members);
  }
}

TEST_CASE("A region has the sum of the groups that name it") {
  TestReport report;
  auto grid = makeRef<DSAnalysisGrid>(addWorldMap(report));
  grid->AddSeries("Sales");
  grid->AddNumber(grid->AddGroup("First"), 0, 10);
  grid->AddNumber(grid->AddGroup("Second"), 0, 5);
  // Peru is in both groups and gets 10 + 5 = 15, Chile only 10. It is still one region, hence two
  // and not three.
  const auto regions = ExpandGroupedGrid(*grid, {{"First", {"Chile", "Peru"}}, {"Second", {"Peru"}}});
  REQUIRE(regions->GetGroupCount() == 2);
  CHECK(regions->GetValue(*regions->FindGroup("Chile"), 0) == 10);
  CHECK(regions->GetValue(*regions->FindGroup("Peru"), 0) == 15);
}

TEST_CASE("A member of a cube that no map knows is the region of the members below it") {
  const Star star;
  TestWorldMap world({{"Region", {5.5}}});
  RDOlapGridObject& sales =
      addOlapGrid(world.details(), star, {.rows = {{"Region", 1, 3}}, .columns = {{"Date", 1, 1}}});
  sales.GetDefinition().SetUseAliases(false);
  auto data = std::make_unique<RDOlapValueGridDefinition>(world.definition(), sales, GridLayout::Rows, false);
  must(data->BuildDimensionConditions());
  std::vector<RegionsByGroup>& below = world.instance->membersBelow;
  must(CollectMemberNames(*world.reader(), *data, below));
  REQUIRE(below.size() == 2);
  CHECK(below[0].at("Region").size() == 5);
  // The names were collected from these data above, which has to happen before they are moved into
  // the definition.
  world.map.GetDefinition()->SetValueGridDefinition(std::move(data));

  CHECK(world.draw() == 0);
  CHECK(world.instance->geoset->GetThemeLayer()->name == "Groups of Region");
  const auto at = world.find("Region");
  REQUIRE(at);
  CHECK(world.tipAt(*at) == "Region : 5.5");
}
