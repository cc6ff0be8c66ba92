/*
 * Draws maps from small tables of values and looks at what a user would get: the colour and the
 * tip at a point, the layer that was chosen and the names that found no region. Values are bound
 * to an instance, drawing leaves its pictures and view there, and the points found in that view
 * are then used for the other questions. The control holds one instance at a time. Where a test
 * has to see a map built anew, it clears the cache of the instance, and often takes the map out of
 * the control as well, before it draws again.
 */
#include "charts/maps/map_renderer.h"

#include <cmath>

#include "charts/data/group_value_grid.h"
#include "charts/maps/test_world_map.h"
#include "support/region.h"

using namespace vr;

namespace {

constexpr Color kLow = rgb(200, 220, 240), kHigh = rgb(10, 60, 150);

// With two ranges the colours at the ends are the only ones, so a region shows exactly one or the
// other. This must come before the drawing.
void colour(TestWorldMap& world) {
  world.style().ranges.first = kLow;
  world.style().ranges.last = kHigh;
  world.style().ranges.count = 2;
}

}  // namespace

TEST_CASE("A map shows countries in the colours of their ranges, and tells what lies at a point") {
  TestWorldMap world({{"France", {5.5}}, {"DZA", {2}}, {"Atlantis", {7}}});
  colour(world);
  REQUIRE(world.draw() == 0);
  CHECK(world.instance->geoset->GetThemeLayer()->file == "countries.geojson");
  // Names without a region are gathered here and do not make the drawing fail.
  CHECK(world.instance->unmatchedNames == std::vector<std::string>{"Atlantis"});

  // Brazil is on the map but has no value, so its tip is the bare name and no colour is expected.
  const struct {
    const char *region, *tip;
    std::optional<Color> colour;
  } rows[] = {
      {"France", "France : 5.5", kHigh},
      {"DZA", "Algeria : 2", kLow},  // found by its code
      {"Brazil", "Brazil", {}},
  };
  for (const auto& row : rows) {
    CAPTURE(std::string(row.region));
    const auto at = world.find(row.region);
    REQUIRE(at);
    CHECK(world.tipAt(*at) == row.tip);
    if (row.colour) CHECK(world.colourAt(*at) == *row.colour);
  }
  CHECK(world.tipAt({TestWorldMap::kPlace.right - 1, 300}) == "");  // in the legend
  const UserRegion user("de_DE");
  // The map was not drawn again, so the number is written for the region of the user at the moment
  // the tip is asked for.
  CHECK(world.tipAt(*world.find("France")) == "France : 5,5");
}

TEST_CASE(
    "A map is drawn again when it has other values, and stays in its layer while that has any of them") {
  TestWorldMap world;
  colour(world);
  REQUIRE(world.draw() == 0);
  // This point is used again after the next drawing, which works only because the layer and the
  // view stay the same.
  const Point france = *world.find("France");
  // France and Georgia are countries and Texas is not. Two matches keep the map in its layer,
  // although Georgia and Texas are both states too.
  world.bind({{"France", {1}}, {"Georgia", {2}}, {"Texas", {3}}});
  CHECK_FALSE(world.instance->mapPicture);
  REQUIRE(world.draw() == 0);
  CHECK(world.colourAt(france) == kLow);
  CHECK(world.instance->unmatchedNames == std::vector<std::string>{"Texas"});

  // It has none of these, and neither has any other of the last ones.
  world.bind({{"Utah", {1}}, {"Texas", {2}}});
  REQUIRE(world.draw() == 0);
  CHECK(world.instance->geoset->GetThemeLayer()->file == "us-states.geojson");
  // The layer of the states has taken the place of the other and was not added to it.
  CHECK(world.instance->geoset->GetLayers().size() == 1);
  CHECK(world.colourAt(*world.find("Utah")) == kLow);
  // No layer knows this name, so there is nothing better to change to and the last one stays.
  world.bind({{"Atlantis", {1}}});
  REQUIRE(world.draw() == 0);
  CHECK(world.instance->geoset->GetThemeLayer()->file == "us-states.geojson");
}

TEST_CASE("Symbols of values below zero look otherwise, and the legend says so") {
  TestWorldMap world;
  world.style().type = MapType::Symbols;
  std::vector<Color> colours;
  std::vector<std::string> legends;
  // The size of the value is the same both times, so a difference in colour or legend can come
  // from the sign alone.
  for (const double chile : {50, -50}) {
    world.bind({{"Brazil", {60}}, {"Chile", {chile}}});
    REQUIRE(world.draw() == 0);
    colours.push_back(world.colourAt(*world.find("Chile")));
    legends.push_back(world.instance->legendPicture->bytes());
  }
  CHECK(colours[0] != colours[1]);
  CHECK(legends[0] != legends[1]);
}

TEST_CASE("The control holds one map after the other") {
  TestWorldMap world;
  // Both instances belong to the same map and share its style and its control, but each has its
  // own values, layer and view.
  const auto other = makeRef<DSMapInstance>(world.map);
  auto grid = makeRef<DSAnalysisGrid>(world.map);
  grid->AddNumber(grid->AddGroup("Texas"), grid->AddSeries("Sales"), 3);
  other->SetValueGrid(grid);
  world.style().title = "It takes room above the map";
  REQUIRE(world.draw() == 0);
  const Point france = *world.find("France");
  // The style is shared, so the title is taken away while the other map is drawn and put back
  // afterwards. The two maps thus leave different room for the drawing, and a view mixed up
  // between them would show.
  world.style().title = "";
  REQUIRE(world.renderer().DrawPictures(*other, {5000, 3000}) == 0);
  world.style().title = "It takes room above the map";
  CHECK(other->geoset->GetThemeLayer()->file == "us-states.geojson");

  // The layer alone is enough for a hit test, as long as it is that of the map.
  using Content = DSMapControlBase::Content;
  std::string region;
  // The control still holds the other map, with states. Asking for this one must bring back the
  // layer of the countries, and the point found before has to hit France again.
  REQUIRE(world.renderer().PrepareMap(world.instance.get(), Content::ThemeLayer) == 0);
  CHECK(world.renderer().HitTestRegion(france, TestWorldMap::kPlace, region));
  CHECK(region == "France");
  CHECK(world.find("France") == france);
  CHECK(world.tipAt(france) == "");  // the values are not there
  // Without a second argument the values are loaded too, and the tip is complete again.
  REQUIRE(world.renderer().PrepareMap(world.instance.get()) == 0);
  CHECK(world.tipAt(france) == "France : 5.5");
}

TEST_CASE("A map whose layer is gone takes another one, and keeps the old one's name") {
  TestWorldMap world;
  REQUIRE(world.draw() == 0);
  // The copy differs from the layer in use only in its file, which does not exist.
  DSMapLayer gone = *world.instance->geoset->GetThemeLayer();
  gone.file = "moon.geojson";
  world.instance->geoset->AddLayer(gone);
  // The view was stored for the layer that is gone. France must still be found in the one that is
  // drawn instead.
  world.instance->geoset->zoom /= 10;  // of the moon
  world.instance->ClearCache();
  // Takes the map out of the control, so that the next drawing has to start from what the instance
  // has stored.
  REQUIRE(world.renderer().PrepareMap(nullptr) == 0);
  REQUIRE(world.draw() == 0);
  const auto france = world.find("France");
  CHECK(france);
  CHECK(world.instance->geoset->GetThemeLayer()->file == "moon.geojson");
  REQUIRE(world.renderer().PrepareMap(world.instance.get(), DSMapControlBase::Content::ThemeLayer) == 0);
  CHECK(world.find("France") == france);
  // The second drawing must not adjust the view once more: France stays at the same point.
  world.instance->ClearCache();
  REQUIRE(world.draw() == 0);
  CHECK(world.find("France") == france);
}

TEST_CASE("A region that two groups name has the value of both") {
  // Algeria is named by two groups, once by its code, with 3 and 5. Sums and counts add up to 8,
  // the average and the median give 4, the maximum 5 and the minimum 3.
  const struct {
    VRSummaryType operation;
    const char* tip;
  } rows[] = {{vrSTSum, "Algeria : 8"},     {vrSTCount, "Algeria : 8"},   {vrSTAverage, "Algeria : 4"},
              {vrSTDMedian, "Algeria : 4"}, {vrSTMaximum, "Algeria : 5"}, {vrSTMinimum, "Algeria : 3"}};
  for (const auto& row : rows) {
    CAPTURE(int(row.operation));
    TestWorldMap world({{"Algeria", {3}}, {"DZA", {5}}, {"France", {9}}});
    auto data = std::make_unique<RDGroupValueGridDefinition>(world.definition());
    data->AddConditionOptions(RDGroupOptions(&world.field("Customers.Country")));
    data->AddSummaryField(world.summary(world.field("Orders.Amount"), 0, row.operation));
    world.map.GetDefinition()->SetValueGridDefinition(std::move(data));
    REQUIRE(world.draw() == 0);
    CHECK(world.tipAt(*world.find("Algeria")) == row.tip);
  }
}

TEST_CASE("Named groups of countries are one region each") {
  TestWorldMap world({{"Andes", {5}}, {"North", {2}}, {"France", {3}}});
  colour(world);
  const RDValueRangeList groups{{{"Andes", "{Customers.Country} in [\"Chile\", \"Peru\"]"},
                                 {"North", "{Customers.Country} = \"Suecia\""}},
                                OthersMode::OwnGroups};
  RDGroupOptions country(&world.field("Customers.Country"), 0, vrSpecifiedOrder);
  country.SetSpecifiedGroups(&groups);
  auto data = std::make_unique<RDGroupValueGridDefinition>(world.definition());
  data->AddConditionOptions(country);
  data->AddSummaryField(world.summary(world.field("Orders.Amount"), 0));
  world.map.GetDefinition()->SetValueGridDefinition(std::move(data));
  // The condition of the group says Suecia, which the map does not know by that name. This entry
  // leads it to Sweden, so that no name is left unmatched.
  world.instance->otherNames["Suecia"] = "Sweden";
  world.style().type = MapType::Pies;  // A group has one value, so it is coloured all the same.
  REQUIRE(world.draw() == 0);
  // Drawing in colours must not write that choice back into the style.
  CHECK(world.style().type == MapType::Pies);
  CHECK(world.instance->unmatchedNames.empty());
  CHECK(world.instance->geoset->GetThemeLayer()->name == "Groups of Country");
  for (const char* tip : {"Andes : 5", "North : 2", "France : 3"}) {
    CAPTURE(std::string(tip));
    // The name is the part of the tip before the first space, so these names have to be single
    // words.
    const auto at = world.find(std::string(tip, strcspn(tip, " ")));
    REQUIRE(at);
    CHECK(world.tipAt(*at) == tip);
  }
}

TEST_CASE("Regions with several values have charts, which tell nothing at a point") {
  for (MapType type : {MapType::Pies, MapType::Bars}) {
    // Chile lacks its second value and the second series has no name; neither may keep the charts
    // from being drawn.
    TestWorldMap world({{"France", {5, 3}}, {"Chile", {2, {}}}}, {"Sales", ""});
    world.style().type = type;
    REQUIRE(world.draw() == 0);
    CHECK(world.tipAt(*world.find("France")) == "");
    CHECK(world.instance->legendPicture);
  }
}

TEST_CASE("The view moves with the pointer") {
  TestWorldMap world;
  REQUIRE(world.draw() == 0);
  const Point france = *world.find("France");
  const double zoom = world.instance->geoset->zoom;
  world.renderer().ZoomAt(france, TestWorldMap::kPlace, 2);
  // The number gets smaller as the map gets larger: a factor of 2 halves it.
  CHECK(world.instance->geoset->zoom == zoom / 2);
  REQUIRE(world.draw() == 0);
  const Rect map = TestWorldMap::kPlace;
  // The legend takes the right part of the place, so the middle of the map is not that of the
  // whole: 0.375 is half of the three quarters that remain.
  const Point middle{map.left + int32_t(map.width() * 0.375), map.top + map.height() / 2};
  std::string region;
  CHECK(world.renderer().HitTestRegion(middle, map, region));
  CHECK(region == "France");
  world.renderer().PanBy({1000, 0}, map);
  REQUIRE(world.draw() == 0);
  // What lay in the middle has moved by 1000 along with the map.
  CHECK(world.renderer().HitTestRegion(middle + Point{1000, 0}, map, region));
  CHECK(region == "France");
}

TEST_CASE("Without a drawing there is no view to change") {
  TestWorldMap world;
  REQUIRE(world.draw() == 0);
  DSMapControlBase& renderer = world.renderer();
  // The instance keeps its pictures, but the control has no map any more. Each call below has to
  // return without doing anything.
  REQUIRE(renderer.PrepareMap(nullptr) == 0);
  renderer.SetMapSize({1000, 1000});
  renderer.RenderToMetafile({1000, 1000});
  renderer.RenderLegendToMetafile({1000, 1000});
  renderer.PanBy({10, 10}, TestWorldMap::kPlace);
  renderer.ZoomAt({10, 10}, TestWorldMap::kPlace, 2);
  renderer.ApplyView();
  renderer.ApplyCoordSys();
  CHECK(renderer.ReloadLayers() == 0);
  // Starts as true, so that the check proves that the dialog sets it.
  bool changed = true;
  renderer.ShowThemeDialog();
  renderer.ShowLayerDialog(changed);
  CHECK_FALSE(changed);
  CHECK(world.tipAt({1000, 1000}) == "");
}

TEST_CASE("A damaged report cannot fill the map with layers, or the page with symbols") {
  TestWorldMap world;
  REQUIRE(world.draw() == 0);
  const size_t bytes = world.instance->mapPicture->bytes().size();
  DSMapLayer layer = *world.instance->geoset->GetThemeLayer();
  // Every copy gets a name of its own. The layer that was there and the copies 1 to 999 make a
  // thousand, so the copy named 1000 is refused and ends the loop. The bound of 2000 stops it if
  // none ever is.
  int copies = 0;
  do layer.name = std::to_string(++copies);
  while (copies < 2000 && world.instance->geoset->AddLayer(layer));
  CHECK(copies == 1000);
  world.instance->ClearCache();
  REQUIRE(world.renderer().PrepareMap(nullptr) == 0);
  REQUIRE(world.draw() == 0);
  // The copies all show the same file, and the picture must not grow by them.
  CHECK(world.instance->mapPicture->bytes().size() == bytes);

  world.style().type = MapType::Symbols;
  // The size of a symbol comes from the report and can be any number, so the ends of its range and
  // zero are tried.
  for (const int64_t size : {INT64_MAX, INT64_MIN, int64_t(0)}) {
    world.style().symbols.font.size = size;
    world.instance->ClearCache();
    CHECK(world.draw() == 0);
    CHECK(world.instance->legendPicture);
  }
}

TEST_CASE("Hard data are drawn all the same") {
  const double huge = 1e15;
  // In turn: no rows, a region without values, a row without a name, values that are all zero, and
  // a mixture of negative, huge, tiny and undefined ones.
  const std::vector<MapValues> tables[] = {
      {},
      {{"France", {}}},
      {{"", {1}}},
      {{"France", {0}}, {"Chile", {0}}},
      {{"France", {-5}}, {"Chile", {huge}}, {"Peru", {1e-9}}, {"Spain", {NAN}}},
  };
  for (const auto& table : tables)
    for (int type = 0; type < 5; ++type) {
      TestWorldMap world(table);
      world.style().type = MapType(type);
      // No ranges at all, on top of the odd values.
      world.style().ranges.count = 0;
      CHECK(world.draw() == 0);
      CHECK(world.instance->mapPicture);
    }
}

TEST_CASE("A stored view that makes no sense is drawn all the same") {
  constexpr double kNone = NAN, kHuge = 1e300;
  // Zooms that are undefined, huge, zero, tiny or negative, a centre at the ends of its range, and
  // the number of a layer that the map does not have.
  const struct {
    double zoom;
    Point centre;
    uint16_t themeLayer;
  } views[] = {
      {kNone, {}, 0}, {kHuge, {}, 0}, {0, {}, 0}, {1e-9, {INT32_MIN, INT32_MAX}, 0}, {-1, {}, 7}, {1, {}, 0},
  };
  for (const auto& view : views) {
    TestWorldMap world;
    REQUIRE(world.draw() == 0);
    world.instance->geoset->zoom = view.zoom;
    world.instance->geoset->centre = view.centre;
    world.instance->geoset->themeLayer = view.themeLayer;
    // Both steps are needed for the stored view to be used: the pictures are dropped here, and the
    // control then lets go of the map.
    world.instance->ClearCache();
    REQUIRE(world.renderer().PrepareMap(nullptr) == 0);
    CHECK(world.draw() == 0);
    CHECK(world.instance->mapPicture);
    // Which colour it is does not matter; the picture only has to be one that can be painted.
    world.colourAt({1000, 1000});
  }
}
