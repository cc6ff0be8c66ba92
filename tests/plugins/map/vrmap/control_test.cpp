/*
 * Drives the map control through its properties and methods, as a client does, and compares what
 * comes back with known regions. Most cases give rows of a region name and its values to a
 * TestMap, which picks a layer, matches the rows to regions and adds up their values in a dataset.
 * After a change to the wanted layer or to other names, bind is called to match the rows again.
 * Two helpers find the middle of a region in map units and the colour drawn there. Other cases
 * convert points, zoom, print legends and build a layer from combined regions.
 */
#include "platform/com/font.h"
#include "platform/system/registry.h"
#include "support/folder.h"
#include "test_map.h"

namespace vr::mapControl {
namespace {

// The middle of the box around a region with data.
PointF middleOf(const TestMap& map, const std::string& region) {
  const auto features = map.layer.object<Features>(Layer::NewFeatures);
  features.call(Features::AddByKey, {map.keyOf(region)});
  const auto box = features.object<Rectangle>(Features::Bounds);
  return {(box.number(Rectangle::Left) + box.number(Rectangle::Right)) / 2,
          (box.number(Rectangle::Top) + box.number(Rectangle::Bottom)) / 2};
}

// This suits regions whose box has its middle inside them, as the three that are asked for here.
Color colourOf(TestMap& map, const std::string& region) {
  const PointF middle = middleOf(map, region);
  return map.colourAt(middle.x, middle.y);
}

}  // namespace

TEST_CASE("Rows find the layer that has most of them") {
  // Poland and PL are the same country, and the case of letters does not count, so three of the
  // four rows fit the layer. The two values for Poland are added: 5 + 7 = 12.
  TestMap map({{"Poland", {5}}, {"Atlantis", {1}}, {"PL", {7}}, {"chad", {3}}});
  CHECK(map.layers() == std::vector<std::string>{"Countries"});
  CHECK(map.unmatched == std::vector<std::string>{"Atlantis"});
  CHECK(map.dataset.number(Dataset::FieldCount) == 2);
  CHECK(map.dataset.number(Dataset::Value, {map.keyOf("Poland"), 2}) == 12);  // both rows
  CHECK(map.dataset.number(Dataset::Value, {map.keyOf("chad"), 2}) == 3);

  map.wantedLayer = "US states";  // the client decides
  // Poland now stands for Texas, and PL finds no state, so the value is 5 instead of 12.
  map.otherNames["Poland"] = "TX";
  map.bind();
  CHECK(map.layers() == std::vector<std::string>{"Countries", "US states"});
  CHECK(map.layer.text(Layer::File) == "us-states.geojson");
  CHECK(map.dataset.number(Dataset::Value, {map.keyOf("Poland"), 2}) == 5);
}

TEST_CASE("A layer of the user's own is found by its regions") {
  TestFolder settings, maps;
  // Registry values go to files in a temporary folder, and the folder of maps has to be set before
  // TestMap looks for layers.
  useRegistryFiles(settings / "user.txt", settings / "machine.txt");
  setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "MapFolders", std::vector{maps.path});
  writeFile(maps / "districts.geojson", R"({"type": "FeatureCollection", "features": [
      {"type": "Feature", "properties": {"name": "Old Harbour"},
       "geometry": {"type": "Polygon", "coordinates": [[[0, 0], [1, 0], [1, 1], [0, 1], [0, 0]]]}},
      {"type": "Feature", "properties": {"name": "University"},
       "geometry": {"type": "Polygon", "coordinates": [[[1, 0], [2, 0], [2, 1], [1, 1], [1, 0]]]}}]})");
  // Two rows fit the districts and one fits the countries, so the user's layer wins by its
  // regions, without being asked for by name.
  const TestMap map({{"University", {4}}, {"old harbour", {2}}, {"Poland", {9}}});
  CHECK(map.layers() == std::vector<std::string>{"districts"});
  CHECK(map.unmatched == std::vector<std::string>{"Poland"});
  CHECK(map.dataset.number(Dataset::Value, {map.keyOf("University"), 2}) == 4);
  useRegistryFiles({}, {});
}

TEST_CASE("Each region has the colour of its range") {
  TestMap map({{"Brazil", {10}}, {"Australia", {20}}, {"Algeria", {30}}});
  const auto theme = map.addTheme(Ranges);
  const auto properties = theme.object<ThemeProperties>(Theme::Properties);
  properties.put(ThemeProperties::RangeCount, int16_t(3));
  const auto ranges = itemsOf<Range>(properties.object<Items>(ThemeProperties::RangeList));
  // The theme fills in the colours between the two ends: with three ranges the middle one gets red
  // (0 + 200) / 2 = 100.
  ranges.front().object<Style>(Range::Style).put(Style::RegionColour, int32_t(rgb(0, 100, 0)));
  ranges.back().object<Style>(Range::Style).put(Style::RegionColour, int32_t(rgb(200, 100, 0)));
  CHECK(colourOf(map, "Brazil") == rgb(0, 100, 0));
  CHECK(colourOf(map, "Australia") == rgb(100, 100, 0));
  CHECK(colourOf(map, "Algeria") == rgb(200, 100, 0));
}

TEST_CASE("Every kind of theme draws any values, and has a legend") {
  constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
  // No rows, zeros that give no scale, a negative beside a huge value, and a value that is not a
  // number: with each of them the legend must still have a size and the drawing must go through.
  const std::vector<TestRow> cases[] = {
      {},
      {{"TX", {0, 0}}},
      {{"TX", {3, 4}}, {"CA", {8, 0}}, {"NY", {-2, 1e15}}},
      {{"TX", {1e-9, 1e300}}, {"CA", {kNone, 1e99}}},
  };
  for (const ThemeKind kind : {Ranges, Bars, Pies, Symbols, DotDensity})
    for (const std::vector<TestRow>& rows : cases) {
      CAPTURE(kind);
      CAPTURE(rows.size());
      TestMap map(rows, {"First", "Second"});
      const auto legend = map.addTheme(kind, 2).object<Legend>(Theme::Legend);
      CHECK(legend.number(Legend::Width) > 0);
      CHECK(legend.number(Legend::Height) > 0);
      legend.put(Legend::IsVisible, true);
      CDC dc = CDC::onBitmap(std::make_shared<Bitmap>(300, 300));
      legend.call(Legend::Print, {int32_t(dc.handle()), 0, 0, 7000, 7000});
      map.picture();
    }
}

TEST_CASE("A legend grows with its fonts and texts") {
  TestMap map({{"Chad", {1}}});
  const auto legend = map.addTheme(Ranges).object<Legend>(Theme::Legend);
  const double height = legend.number(Legend::Height), width = legend.number(Legend::Width);
  const Variant font = legend.object<Style>(Legend::BodyStyle).call(Style::TextFont);
  // CURRENCY counts ten-thousandths, so 400000 is a size of 40 points. The change is made on the
  // font object alone and still has to reach the legend's height.
  putMapProperty(font.pdispVal, DISPID_FONT_SIZE, CURRENCY{400000});
  CHECK(legend.number(Legend::Height) > height + 20);
  legend.put(Legend::Title, std::string(1000, 'W'));
  CHECK(legend.number(Legend::Width) > width);
  CHECK(legend.number(Legend::Width) < 4 * width);  // A text that is too long is cut.
}

TEST_CASE("A region is found where it is drawn") {
  TestMap map({{"Brazil", {10}}});
  map.control.put(Control::TitleText, "The title takes room above the map");
  const PointF middle = middleOf(map, "Brazil");
  // The way from map to window and back has to end where it began, also with a title that takes
  // room from the map.
  const auto pixel =
      map.control.object<MapPoint>(Control::ConvertPoint, {middle.x, middle.y, int16_t(ToWindow)});
  const auto place = map.control.object<MapPoint>(
      Control::ConvertPoint, {pixel.number(MapPoint::X), pixel.number(MapPoint::Y), int16_t(ToMap)});
  CHECK(place.number(MapPoint::X) == doctest::Approx(middle.x));
  const auto found = itemsOf<Feature>(map.layer.object<Features>(Layer::SearchAtPoint, {place}));
  REQUIRE(found.size() == 1);
  CHECK(found[0].text(Feature::Name) == "Brazil");
  CHECK(found[0].number(Feature::Key) == map.keyOf("Brazil"));
}

TEST_CASE("The window shows all of its first layer until the client zooms") {
  const auto control = createMapObject<Control>(kControl);
  const auto layer =
      control.object<Layers>(Control::Layers).object<Layer>(Layers::Add, {"us-states.geojson", 1});
  const double width = layer.object<Rectangle>(Layer::Bounds).number(Rectangle::Width);
  const auto shown = [&] {
    return control.object<Rectangle>(Control::Bounds).number(Rectangle::Width);
  };
  CHECK(shown() == doctest::Approx(width));
  // The window becomes four times as wide as high, so the states are fitted by height and more
  // than their own width comes into view.
  control.call(Control::Resize, {2400, 600});  // Now the height counts.
  CHECK(shown() > 2 * width);
  control.put(Control::Zoom, width / 4);
  control.put(Control::CentreX, 1000.0);
  CHECK(shown() == doctest::Approx(width / 4));
  control.call(Control::ZoomTo, {width / 2, 0.0, 0.0});
  CHECK(shown() == doctest::Approx(width / 2));
  CHECK(control.number(Control::CentreX) == 0);
}

TEST_CASE("The map moves into the part of the window that is seen") {
  TestMap map({{"Brazil", {10}}});
  map.control.put(Control::TitleText, "Sales");
  const auto bounds = map.layer.object<Rectangle>(Layer::Bounds);
  map.control.call(Control::Resize, {1200, 600});
  // The seen part lies in the middle of the window: 300 of 1200 leave x from 450 to 750, and 250
  // of 600 leave y from 175 to 425.
  for (const Size seen : {Size{1200, 600}, Size{300, 600}, Size{1200, 250}}) {
    map.control.call(Control::SetSeenPart, {seen.cx, seen.cy});
    const auto corner = [&](Rectangle x, Rectangle y) {
      const auto at = map.control.object<MapPoint>(Control::ConvertPoint,
                                                   {bounds.number(x), bounds.number(y), int16_t(ToWindow)});
      return PointF{at.number(MapPoint::X), at.number(MapPoint::Y)};
    };
    // Window y grows downwards and map y upwards, so low has the larger y in the window and is
    // checked against the lower edge.
    const PointF low = corner(Rectangle::Left, Rectangle::Top),
                 high = corner(Rectangle::Right, Rectangle::Bottom);
    CHECK(low.x >= (1200 - seen.cx) / 2);
    CHECK(high.x <= (1200 + seen.cx) / 2);
    CHECK(low.y <= (600 + seen.cy) / 2);
    CHECK(high.y > (600 - seen.cy) / 2 + 20);  // below the title
  }
}

TEST_CASE("Regions are combined into a layer of the client's") {
  // The third row fits no country; it waits for the combined region.
  TestMap map({{"France", {1}}, {"Spain", {2}}, {"Iberia and Gaul", {3}}});
  const auto members = map.layer.object<Features>(Layer::NewFeatures);
  for (const char* name : {"France", "Spain"}) members.call(Features::AddByKey, {map.keyOf(name)});
  const auto region = map.control.object<FeatureFactory>(Control::FeatureFactory)
                          .object<Feature>(FeatureFactory::Combine, {members});
  // Rows are matched by name, so the combined region needs one before the rows are bound to its
  // layer.
  region.put(Feature::Name, "Iberia and Gaul");
  const auto layers = map.control.object<Layers>(Control::Layers);
  const auto made = layers.object<Layer>(Layers::Create, {"Groups", "", 1, kNameLength, Variant::missing()});
  made.call(Layer::AddFeature, {region});

  map.wantedLayer = "Groups";
  map.bind();
  CHECK(map.layers() == std::vector<std::string>{"Groups", "Countries"});
  CHECK(map.layer.number(Layer::Source) == MadeByClient);
  // France and Spain are no regions of Groups, which leaves one row with the value 3.
  CHECK(map.dataset.number(Dataset::RowCount) == 1);
  CHECK(map.dataset.number(Dataset::Value, {1, 2}) == 3);
}

TEST_CASE("What the control cannot do is refused") {
  TestMap map({{"Chad", {1}}});
  const auto layers = map.control.object<Layers>(Control::Layers);
  // Wrong calls come back as exceptions: a file that is no map, an unknown member number, a name
  // that cannot be set, a row key of 0, a device handle of 0, a text in place of a rectangle.
  CHECK_THROWS_AS(layers.call(Layers::Add, {"/etc/passwd"}), COleException);
  CHECK_THROWS_AS(layers.call(Layers(12345)), COleException);
  CHECK_THROWS_AS(map.layer.put(Layer::Name, "Other"), COleException);
  CHECK_THROWS_AS(map.dataset.call(Dataset::Value, {0, 1}), COleException);
  CHECK_THROWS_AS(map.control.call(Control::PrintMap, {0, 0, 0, 100, 100}), COleException);
  CHECK_THROWS_AS(map.control.put(Control::Bounds, "a text"), COleException);
  CHECK_FALSE(createMapObject(kEvents));
}

}  // namespace vr::mapControl
