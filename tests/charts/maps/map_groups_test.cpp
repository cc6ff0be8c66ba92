#include "charts/maps/map_groups.h"

#include "charts/maps/test_world_map.h"

using namespace vr;

TEST_CASE("A condition names the members of a group") {
  const struct {
    const char* condition;
    std::optional<std::vector<std::string>> members;
  } rows[] = {
      {"{Customers.Country} in [\"A\", \"B\"]", {{"A", "B"}}},
      {"in [\"A\",\"B\"]", {{"A", "B"}}},
      {"{T.C} in ['Cote d''Ivoire' , \"the \"\"B\"\"\"]", {{"Cote d'Ivoire", "the \"B\""}}},
      {"{T.C} = \"A\"", {{"A"}}},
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
  const auto regions = ExpandGroupedGrid(*grid, {{"First", {"Chile", "Peru"}}, {"Second", {"Peru"}}});
  REQUIRE(regions->GetGroupCount() == 2);
  CHECK(regions->GetValue(*regions->FindGroup("Chile"), 0) == 10);
  CHECK(regions->GetValue(*regions->FindGroup("Peru"), 0) == 15);
}
