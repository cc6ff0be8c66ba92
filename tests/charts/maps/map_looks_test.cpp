// Writes looks/maps.pdf for a person to look at: each kind of map of both layers, on a page of its own.
#include <filesystem>
#include <fstream>

#include "charts/maps/test_world_map.h"
#include "framework/draw/draw_context.h"
#include "platform/print/pdf_target.h"

using namespace vr;

namespace {

using Table = std::vector<MapValues>;

// The three numbers belong to the series Sales, Service and Training, in this order.
const Table kCountries = {
    {"France", {5210, 2100, 900}},    {"Germany", {8350, 3200, 1700}},
    {"Spain", {3120, 1500, 700}},     {"Italy", {4480, 900, 1200}},
    {"Poland", {2240, 700, 640}},     {"United Kingdom", {7020, 2800, 400}},
    {"Sweden", {1890, 610, 300}},     {"USA", {15400, 6100, 2900}},
    {"Canada", {6200, 1800, 1500}},   {"Mexico", {2950, 1000, 800}},
    {"Brazil", {5600, 2600, 1900}},   {"Argentina", {1700, 800, 500}},
    {"Chile", {900, 300, 200}},       {"South Africa", {1450, 600, 150}},
    {"Egypt", {800, 250, 350}},       {"India", {4900, 2500, 2100}},
    {"China", {11800, 5200, 4100}},   {"Japan", {9100, 4000, 1000}},
    {"Australia", {4100, 1400, 900}}, {"Singapore", {2600, 900, 300}},
    {"Indonesia", {1300, 500, 420}},
};
const Table kStates = {
    {"California", {9200, 3900, 1800}},   {"Texas", {7100, 2500, 2200}},   {"Florida", {5200, 1800, 900}},
    {"New York", {6900, 3100, 1000}},     {"Illinois", {3900, 1200, 700}}, {"Ohio", {2800, 900, 650}},
    {"Washington", {2500, 800, 400}},     {"Colorado", {1900, 700, 300}},  {"Georgia", {2300, 800, 500}},
    {"Arizona", {1500, 500, 350}},        {"Montana", {300, 90, 60}},      {"Rhode Island", {450, 150, 80}},
    {"Massachusetts", {2700, 1100, 300}}, {"Alaska", {200, 80, 20}},       {"Hawaii", {350, 120, 90}},
};

// A sheet of A4, across.
class MapPages {
 public:
  // Paints pictures that the instance already has, so DrawPictures must have run for it. The page
  // has 1440 dots to the inch, which makes a twip one dot.
  void add(DSMapInstance& instance, const Rect& twips) {
    QMDrawContext context(dc_);
    GetMapRenderer()->DrawMap(context, twips, &instance);
  }
  void begin() { target_->beginPage(); }
  void end() { target_->endPage(); }
  void writeTo(const std::string& name) {
    // The writer has to finish before the bytes are saved, or the end of the document would be
    // missing. The file goes into a folder beside the program, whichever directory it was started
    // from.
    REQUIRE(writer_.finish("Maps") == 0);
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "looks";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / name, std::ios::binary) << bytes_;
  }

 private:
  // A4 in twips: 297 mm / 25.4 * 1440 gives 16838, and 210 mm gives 11906.
  static constexpr Size kPaper{16838, 11906};
  std::string bytes_;
  // The order of the members matters from here on: the writer appends to the bytes, the target
  // needs the writer, and the context needs the target. The writer also holds the address of this
  // object, which must therefore stay where it is.
  PdfWriter writer_{[this](std::string_view part) {
    bytes_ += part;
  }};
  std::shared_ptr<PdfTarget> target_ = std::make_shared<PdfTarget>(
      writer_,
      DeviceInfo{
          .technology = DeviceInfo::Printer, .dpiX = 1440, .dpiY = 1440, .size = kPaper, .paper = kPaper});
  CDC dc_{target_};
};

}  // namespace

TEST_CASE("Maps of each kind for a person to look at") {
  MapPages pages;
  // The pictures are made for the size of the place alone; where it lies on the page matters only
  // when they are painted.
  const auto add = [&](TestWorldMap& world, const Rect& place) {
    world.style().ranges.first = rgb(0xDE, 0xEB, 0xF7);
    world.style().ranges.last = rgb(0x08, 0x45, 0x94);
    REQUIRE(world.renderer().DrawPictures(*world.instance, place.size()) == 0);
    pages.add(*world.instance, place);
  };
  const std::vector<std::string> series = {"Sales", "Service", "Training"};
  // One page for each of the five types, with the countries above and the states below: the first
  // place ends at 5600 and the second begins at 6200.
  for (int type = 0; type < 5; ++type) {
    pages.begin();
    TestWorldMap countries(kCountries, series);
    countries.style().type = MapType(type);
    countries.style().title = "Sales by country";
    add(countries, {700, 500, 12700, 5600});
    TestWorldMap states(kStates, series);
    states.style().type = MapType(type);
    states.style().legendKind = MapLegendKind::Compact;
    add(states, {700, 6200, 10700, 11400});
    pages.end();
  }

  // One value, in objects of other shapes.
  pages.begin();
  // A square of 6000, a tall place of 3000 by 6000, a flat one of 15500 by 2000, and one of 5500
  // by 4000. None of them overlap.
  const Rect places[] = {
      {500, 500, 6500, 6500}, {7000, 500, 10000, 6500}, {500, 7000, 16000, 9000}, {10500, 500, 16000, 4500}};
  for (const Rect& place : places) {
    TestWorldMap world(kCountries, {"Sales"});
    world.style().title = "Sales by country in the last year";
    // The loop goes by reference, so the address tells which place it is.
    if (&place == &places[3]) world.style().type = MapType::Symbols;
    add(world, place);
  }
  pages.end();
  // Only after the last page has ended, because this closes the document.
  pages.writeTo("maps.pdf");
}
