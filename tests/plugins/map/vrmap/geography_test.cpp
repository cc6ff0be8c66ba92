/*
 * Checks how GeoJSON becomes a map of named features: finding them by name, projecting and merging
 * their shapes, and opening map files. The helpers at the top write GeoJSON text, which goes
 * either straight to readGeography or into a folder from which openMap takes it. Only the last
 * test changes the registry, and it gives up its own registry files at its end.
 */
#include "plugins/map/vrmap/geography.h"

#include "platform/system/registry.h"
#include "support/folder.h"
#include "support/test_pch.h"

namespace vr::maps {
namespace {

// Gives the feature's own name, not the sought text, so an alias shows which feature it led to. A
// dash stands for a miss, which lets hits and misses share one table.
std::string nameFor(const Geography& map, std::string_view sought) {
  const size_t found = map.find(sought);
  return found == Geography::npos ? "-" : map.features[found].name;
}

std::string collection(const std::string& features) {
  return R"({"type": "FeatureCollection", "features": [)" + features + "]}";
}

// The properties go in as raw JSON, so they must be a whole object. The ring repeats its first
// corner because GeoJSON wants closed rings: x = 1, y = 1, size = 1 gives (1,1), (2,1), (2,2),
// (1,2), (1,1).
std::string square(const std::string& properties, double x, double y, double size) {
  const auto corner = [&](double right, double up) {
    return "[" + std::to_string(x + right) + "," + std::to_string(y + up) + "]";
  };
  return R"({"type": "Feature", "properties": )" + properties +
         R"(, "geometry": {"type": "Polygon", "coordinates": [[)" + corner(0, 0) + "," + corner(size, 0) +
         "," + corner(size, size) + "," + corner(0, size) + "," + corner(0, 0) + "]]}}";
}

}  // namespace

// Case, blanks at the ends, accents and the kind of apostrophe make no difference to a search, and
// an empty text finds nothing.
TEST_CASE("Countries and states are found by their names and codes") {
  const struct {
    const char *file, *sought, *found;
  } cases[] = {
      {"countries.geojson", "Germany", "Germany"},
      {"countries.geojson", "  DEUTSCHLAND ", "Germany"},
      {"countries.geojson", "deu", "Germany"},
      {"countries.geojson", "USA", "United States of America"},
      {"countries.geojson", "United States", "United States of America"},
      {"countries.geojson", "UK", "United Kingdom"},
      {"countries.geojson", "Espana", "Spain"},
      {"countries.geojson", "Éire", "Ireland"},
      {"countries.geojson", "Suisse", "Switzerland"},
      {"countries.geojson", "cote d’ivoire", "Côte d'Ivoire"},
      {"countries.geojson", "日本", "Japan"},
      {"countries.geojson", "Россия", "Russia"},
      {"countries.geojson", "Congo", "Congo"},
      {"countries.geojson", "Atlantis", "-"},
      {"countries.geojson", "", "-"},
      {"us-states.geojson", "CA", "California"},
      {"us-states.geojson", "US-GA", "Georgia"},
      {"us-states.geojson", "new york", "New York"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.sought);
    const auto map = openMap(c.file);
    REQUIRE(map);
    CHECK(nameFor(*map, c.sought) == c.found);
  }
}

TEST_CASE("The world is cut where its two ends meet") {
  const auto world = openMap("countries.geojson");
  REQUIRE(world);
  // The tolerance is relative: doctest allows 0.02 * (1 + 2.05), so ratios from about 1.99 to 2.11
  // pass.
  CHECK(world->bounds.width() / world->bounds.height() == doctest::Approx(2.05).epsilon(0.02));
  // A ring that crosses the cut would reach from one end to the other and cover what lies between.
  const Feature& russia = world->features[world->find("Russia")];
  const PointF ends[] = {russia.middle, world->features[world->find("Canada")].middle};
  CHECK(russia.shape.contains(ends[0]));
  CHECK_FALSE(russia.shape.contains(ends[1]));
  // The centre of a bounding box can lie outside a bent or scattered region, so each middle is
  // checked against the shape itself.
  for (const Feature& feature : world->features) {
    CAPTURE(feature.name);
    CHECK(feature.shape.contains(feature.middle));
  }
}

TEST_CASE("A map is read from any GeoJSON file with regions or points") {
  SUBCASE("names") {
    const auto map = readGeography(
        collection(square(R"({"code": 17, "land": "Nordland", "title": "Oststadt"})", 1, 1, 1) + "," +
                   square(R"({"code": 18, "land": "Nordland", "NAME": "Westend"})", 2, 1, 1)));
    REQUIRE(map);
    CHECK(map->kind == mapControl::Regions);
    // The code is a JSON number but is found as text, and "NAME" gives the shown name although it
    // comes last and is in capitals.
    CHECK(nameFor(*map, "18") == "Westend");
    CHECK(nameFor(*map, "oststadt") == "17");  // has no "name": it shows its first one
    CHECK(nameFor(*map, "Nordland") == "-");   // both have it
  }
  SUBCASE("metres stay as they are") {
    // 1000 and 2000 cannot be degrees, so the corners must come back unprojected: 1000 + 500 =
    // 1500 and 2000 + 500 = 2500.
    const auto map = readGeography(collection(square("{}", 1000, 2000, 500)));
    REQUIRE(map);
    CHECK(map->bounds == RectF{1000, 2000, 1500, 2500});
  }
  SUBCASE("degrees keep the proportions of areas") {
    const auto map = readGeography(collection(square("{}", 0, 0, 1) + "," + square("{}", 0, 60, 1)));
    REQUIRE(map);
    const auto area = [&](size_t i) {
      const RectF& box = map->features[i].shape.bounds;
      return box.width() * box.height();
    };
    // A degree of longitude shrinks with the cosine of the latitude, and cos 60° = 0.5, so the
    // northern square has about half the area.
    CHECK(area(1) / area(0) == doctest::Approx(0.5).epsilon(0.05));
  }
  SUBCASE("points") {
    const auto map = readGeography(collection(
        R"({"properties": {"name": "Oslo"}, "geometry": {"type": "Point", "coordinates": [10.7, 59.9]}})"));
    REQUIRE(map);
    CHECK(map->kind == mapControl::Points);
  }
  SUBCASE("damage") {
    // Broken JSON, wrong types and a number far beyond any map must all give an empty result; an
    // exception would fail the test as well.
    for (const std::string bytes :
         {"", "{", "[]", "null", R"({"features": 1})", R"({"features": [1, null, {}]})",
          R"({"features": [{"geometry": {"type": "Polygon", "coordinates": [[[1, "a"]]]}}]})",
          R"({"features": [{"geometry": {"type": "Point", "coordinates": [1e300, 0]}}]})"}) {
      CAPTURE(bytes);
      CHECK_FALSE(readGeography(bytes));
    }
  }
}

TEST_CASE("Neighbours become one region without the border between them") {
  Shape left, right;
  left.addOutline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, false);
  right.addOutline({{10, 0}, {10, 10}, {20, 10}, {20, 0}}, false);  // the other way around
  right.addOutline({{14, 4}, {14, 6}, {16, 6}, {16, 4}}, true);
  const Shape both = combined({&left, &right});
  // With the shared border at x = 10 still in place there would be three: two outlines and the
  // hole.
  CHECK(both.ends.size() == 2);  // an outline and a hole
  CHECK(both.bounds == RectF{0, 0, 20, 10});
  // This point lies on the former border, and the next one inside the hole from 14 to 16.
  CHECK(both.contains({10, 5}));
  CHECK_FALSE(both.contains({15, 5}));
}

TEST_CASE("Maps are opened only by name, in the folders of maps") {
  TestFolder settings, maps;
  useRegistryFiles(settings / "user.txt", settings / "machine.txt");
  setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "MapFolders", std::vector{maps.path});
  writeFile(maps / "districts.geojson", collection(square(R"({"name": "North"})", 0, 0, 1)));
  // This is a valid map too, so only the place where it lies can be the reason for refusing it.
  writeFile(settings / "secret.geojson", collection(square("{}", 0, 0, 1)));

  CHECK(mapFiles() ==
        std::vector<std::string>{"countries.geojson", "us-states.geojson", "districts.geojson"});
  REQUIRE(openMap("districts.geojson"));
  CHECK(openMap("districts.geojson")->name == "districts");
  // Climbs out of the folder of maps and into the other one by its last path component; the next
  // check tries the full path.
  CHECK_FALSE(openMap("../" + settings.path.substr(settings.path.rfind('/') + 1) + "/secret.geojson"));
  CHECK_FALSE(openMap(settings / "secret.geojson"));
  useRegistryFiles({}, {});
}

}  // namespace vr::maps
