// Maps in records and archives.
#include "charts/maps/test_world_map.h"
#include "report/commands/objects/clear_objects.h"
#include "support/stored.h"

using namespace vr;
using stored::hex;

namespace {

// The other fields keep their defaults, which is enough for tests that look at names and order.
DSMapLayer layerNamed(std::string name) {
  DSMapLayer layer;
  layer.name = std::move(name);
  return layer;
}

// Nearly every field gets a value of its own that is unlikely to be a default, so that one which
// is lost or swapped with its neighbour on the way shows up in the comparison.
DSGeoset fullGeoset() {
  DSGeoset geoset;
  geoset.zoom = 2.5e7;
  geoset.centre = {12, -7};
  geoset.name = "World";
  geoset.themeLayer = 1;
  // The name has a letter outside ASCII, so the round trip also covers the encoding of text.
  DSMapLayer layer = layerNamed("Länder");
  layer.file = "countries.geojson";
  layer.bounds = {-5, 1, 7, 3};
  layer.hasZoomRange = layer.hasLabels = true;
  layer.leastZoom = 1;
  layer.mostZoom = 2;
  layer.source = 200;
  layer.label = {.allowsOverlap = true, .position = 3, .leastZoom = 4, .mostZoom = 5};
  // "Towns" goes in first, which puts the filled layer at index 1, the one that themeLayer names.
  geoset.AddLayer(layerNamed("Towns"));
  geoset.AddLayer(layer);
  geoset.coordinates = {.kind = 1,
                        .units = 7,
                        .datum = {12, {1, 2, 3, 4, 5, 6, 7, 8}},
                        .projection = {9, 8, 7, 6, 5, 4, 3, 2, 1},
                        .bounds = {-10, -9, 10, 9},
                        .transform = {7, {1, 0, 0, 0, 1, 0}}};
  return geoset;
}

// One style for each of the types 0 to 4, changed in settings that belong to it. The sixth keeps
// the type of a new style and takes the title and the legend instead.
std::vector<MapStyleSettings> allStyles() {
  std::vector<MapStyleSettings> all(6);
  for (size_t i = 0; i < 5; ++i) all[i].type = MapType(i);
  all[0].ranges = {MapRangeMethod::NaturalBreaks, 7, false, rgb(1, 2, 3), rgb(4, 5, 6)};
  all[1].smallDots = true;
  // This number needs more than 32 bits, so a form that stored it in 32 would not give it back.
  all[2].symbols.font.size = 0x123456789;
  all[2].symbols.pictureFile = "flag.bmp";
  all[2].symbols.hasHalo = true;
  all[3].pieSize = MapChartSize::Double;
  all[3].graduatedPies = false;
  all[4].barSize = MapChartSize::Half;
  all[5].title = "Süd";
  all[5].legendKind = MapLegendKind::Compact;
  all[5].legendTitle = "Sales";
  all[5].usesLegendTitles = true;
  all[5].showLegend = all[5].reserved = false;
  return all;
}

}  // namespace

TEST_CASE("A layer takes the place of another one of its name, behind all others") {
  DSGeoset geoset;
  CHECK_FALSE(geoset.FindLayer("A"));
  // The list grows to A, B, C. The second B then removes the first and goes to the end, which
  // leaves A, C, B: C moves up to index 1 and B stands at 2.
  for (const char* name : {"A", "B", "C", "B"}) geoset.AddLayer(layerNamed(name));
  CHECK(geoset.FindLayer("C") == 1);
  CHECK(geoset.FindLayer("B") == 2);
  // Names are compared with their letter case.
  CHECK_FALSE(geoset.FindLayer("b"));
  CHECK(geoset.RemoveLayer("A"));
  CHECK_FALSE(geoset.RemoveLayer("A"));
  CHECK(geoset.GetLayers().size() == 2);
}

TEST_CASE("A geoset comes back from both stored forms") {
  DSGeoset geoset = fullGeoset();
  // Covers what fullGeoset sets. A field added there has to be added here too, or its loss goes
  // unnoticed.
  const auto same = [&](const DSGeoset& read) {
    return read.zoom == geoset.zoom && read.centre == geoset.centre && read.name == geoset.name &&
           read.themeLayer == 1 && read.GetLayers() == geoset.GetLayers() &&
           read.coordinates == geoset.coordinates;
  };
  const std::string records = stored::asRecords([&](auto& to) { return geoset.SaveTSLV(to); });
  Ref<DSGeoset> read;
  CHECK(stored::fromRecords(records, [&](auto& from) { return DSGeoset::CreateFromStream(from, read); }) ==
        0);
  CHECK(same(*read));
  // A round trip would also pass if writing and reading changed their order together, so this pins
  // the bytes themselves: the bounds {-5, 1, 7, 3} of the layer stand there as -5, 7, 1, 3.
  CHECK(records.find(hex("FF FF FF FB 00 00 00 07 00 00 00 01 00 00 00 03")) != std::string::npos);
  // Half of the records must give an error and leave the reference empty, so that no caller gets a
  // geoset that is partly read.
  Ref<DSGeoset> cut;
  CHECK(stored::fromRecords(records.substr(0, records.size() / 2),
                            [&](auto& from) { return DSGeoset::CreateFromStream(from, cut); }) != 0);
  CHECK_FALSE(cut);

  const std::string archive = stored::asArchive([&](auto& to) { return geoset.StoreToArchive(to); });
  // Records create a new geoset, whereas an archive fills one that exists.
  DSGeoset copy;
  CHECK(stored::fromArchive(archive, [&](auto& from) { return copy.LoadFromArchive(from); }) == 0);
  CHECK(same(copy));
}

TEST_CASE("Damaged geosets and styles do no harm") {
  DSGeoset geoset = fullGeoset();
  RDMapStyle style;
  style.settings = allStyles()[2];
  // Puts three values in turn at each position, so a form of 100 bytes is read 300 times. Every
  // read gets its own copy, which differs from the whole one in a single byte at most.
  const auto damage = [](const std::string& whole, auto read) {
    for (size_t i = 0; i < whole.size(); ++i)
      for (const char byte : {'\x00', '\x7F', '\xFF'}) {
        std::string damaged = whole;
        damaged[i] = byte;
        // The result is dropped because either outcome is fine: some bytes can change without
        // making the form unreadable. The test fails when a read crashes or throws.
        static_cast<void>(read(damaged));
      }
  };
  damage(stored::asRecords([&](auto& to) { return geoset.SaveTSLV(to); }), [](const std::string& bytes) {
    Ref<DSGeoset> read;
    return stored::fromRecords(bytes, [&](auto& from) { return DSGeoset::CreateFromStream(from, read); });
  });
  damage(stored::asRecords([&](auto& to) { return style.SaveTSLV(to); }), [](const std::string& bytes) {
    Ref<RDMapStyle> read;
    return stored::fromRecords(bytes, [&](auto& from) { return RDMapStyle::ReadFromStream(from, read); });
  });
  damage(stored::asArchive([&](auto& to) { return geoset.StoreToArchive(to); }),
         [](const std::string& bytes) {
           DSGeoset read;
           return stored::fromArchive(bytes, [&](auto& from) { return read.LoadFromArchive(from); });
         });
}

TEST_CASE("A style comes back from both stored forms, with what its type uses") {
  for (const MapStyleSettings& settings : allStyles()) {
    RDMapStyle style, copy;
    style.settings = settings;
    Ref<RDMapStyle> read;
    const std::string records = stored::asRecords([&](auto& to) { return style.SaveTSLV(to); });
    CHECK(stored::fromRecords(records, [&](auto& from) { return RDMapStyle::ReadFromStream(from, read); }) ==
          0);
    CHECK(read->settings == settings);
    const std::string archive = stored::asArchive([&](auto& to) { return style.StoreToArchive(to); });
    CHECK(stored::fromArchive(archive, [&](auto& from) { return copy.LoadFromArchive(from); }) == 0);
    CHECK(copy.settings == settings);
  }
}

TEST_CASE("The records of a new style") {
  const std::string style = "C1 1B 00 00 00 0C 00 00 00 00 00 00 01 00 00 01 00 00",
                    ranges = "C1 2A 00 00 00 0E 00 00 00 05 00 01 00 00 00 00 00 FF FF FF";
  // A style with no changes is written as two records, the second with the settings of its type.
  CHECK(hexOf(stored::asRecords([](auto& to) { return RDMapStyle().SaveTSLV(to); })) == style + " " + ranges);

  // An older record ends before the last field. That of another type is refused.
  const std::string older = "C1 1B 00 00 00 0A 00 00 00 00 00 00 01 00 00 01";
  Ref<RDMapStyle> read;
  const auto readFrom = [&](const std::string& text) {
    return stored::fromRecords(hex(text), [&](auto& from) { return RDMapStyle::ReadFromStream(from, read); });
  };
  // The length goes from 0C to 0A and the last two bytes are gone. The field they held keeps its
  // default, so the result still equals new settings.
  CHECK(readFrom(older + " " + ranges) == 0);
  CHECK(read->settings == MapStyleSettings());
  // The second record starts with C1 2B where this style has C1 2A.
  CHECK(readFrom(style + " C1 2B 00 00 00 02 00 01") == error::notSupported.value);
}

TEST_CASE("A map is saved with its report, and comes back when its deletion is undone") {
  TestReport report;
  RDMapObject& map = addWorldMap(report);
  map.GetMapDefinition()->SetField(&report.field("Orders.Date"));
  map.GetMapStyle()->settings = allStyles()[2];
  const std::string before = report.save();

  const auto reread = report.reread();
  // Saving what was read must give the same bytes, which also covers parts of the report that the
  // checks below don't name.
  CHECK(reread->save() == before);
  auto* read =
      dynamic_cast<RDMapObject*>(reread->definition().GetSection(AreaKind::Report, 0)->GetObjects()[0]);
  REQUIRE(read);
  CHECK(read->GetMapStyle()->settings == allStyles()[2]);
  // The report that was read has fields of its own, so this compares names. After the undo below,
  // the field must be the very same object.
  CHECK(read->GetMapDefinition()->GetField()->GetName() == "Date");
  CHECK(read->GetToolTipText() == "Map");
  CHECK(read->HasData(ValueGridKind::Detail));

  std::string inPage, name;
  must(report.write(inPage, [&](QMTSLVStream& to) { return map.WriteBounds(to); }));
  // The name is written by itself first, so the check needs no knowledge of how a string is laid
  // out.
  must(report.write(name, [&](QMTSLVStream& to) { return to.WriteStringInCharset(map.GetName()); }));
  CHECK(inPage.ends_with(hex("04 00") + name));  // values of details

  ClearObjectCommand clear(report.document(), map);
  REQUIRE(clear.Do() == 0);
  const RDSection& section = *report.definition().GetSection(AreaKind::Report, 0);
  CHECK(section.GetObjects().IsEmpty());
  REQUIRE(clear.Undo() == 0);
  // The map is looked up in its section again, since nothing here promises that the earlier
  // reference names the object that Undo puts back.
  const auto* back = dynamic_cast<RDMapObject*>(section.GetObjects()[0]);
  REQUIRE(back);
  CHECK(back->GetMapStyle()->settings == allStyles()[2]);
  CHECK(back->GetMapDefinition()->GetField() == &report.field("Orders.Date"));
}
