// Each setting that a style has for its graph can be seen in the chart.
#include <set>

#include "charts.h"
#include "platform/draw/bitmap.h"
#include "plugins/chart/qztsdk80/drawing.h"
#include "plugins/chart/qztsdk80/graph_file.h"
#include "plugins/chart/qztsdk80/layout.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;
namespace attribute = vr::chartAttribute;

namespace {

// Draws the graph and returns the bytes of the PNG, so two charts look the same exactly if their
// texts are equal. This needs drawing to give the same result each time for the same graph.
std::string pictureOf(const ChartGraph& graph) {
  constexpr int kWidth = 240, kHeight = 180;
  auto bitmap = std::make_shared<Bitmap>(kWidth, kHeight);
  CDC dc = CDC::onBitmap(bitmap);
  // The layout is made for 360 by 270 and drawn into 240 by 180, so small changes must survive
  // being scaled down to two thirds.
  drawLayout(*layOut(graph, kWidth * 1.5, kHeight * 1.5), dc, {0, 0, kWidth, kHeight});
  return writePng(*bitmap);
}

// One change to a graph. The name appears in messages and also serves to leave the setting out for
// some types. The change is a plain function pointer, so its lambda can capture nothing, which
// lets the tables be constexpr.
struct Setting {
  const char* name;
  void (*change)(ChartGraph&);
};

// Tried on flat charts, pies and solid charts alike, with no exceptions, so an entry here must be
// visible in each type that the tests name.
constexpr Setting kCommonSettings[] = {
    {"title",
     [](ChartGraph& g) {
       g.titles[size_t(Title::Chart)] = "Another one";
     }},
    {"title hidden",
     [](ChartGraph& g) {
       g.set(attribute::ShowTitle, 0);
     }},
    {"font size",
     [](ChartGraph& g) {
       // Aims at the text of the legend alone; other texts keep their size.
       g.set(attribute::FontSize, 480, {ChartObject::LegendText});
     }},
    {"no legend",
     [](ChartGraph& g) {
       g.set(attribute::ShowLegend, 0);
     }},
    {"legend on the left",
     [](ChartGraph& g) {
       g.set(attribute::LegendPlace, kLegendLeft);
     }},
    {"legend below",
     [](ChartGraph& g) {
       g.set(attribute::LegendPlace, kLegendBottom);
     }},
    {"black and white",
     [](ChartGraph& g) {
       g.set(attribute::BlackAndWhite, 1);
     }},
    {"swapped",
     [](ChartGraph& g) {
       g.set(attribute::SwapSeriesAndGroups, 1);
     }},
};
// What all charts with two flat axes have.
constexpr Setting kFlatSettings[] = {
    {"data title",
     [](ChartGraph& g) {
       g.titles[size_t(Title::Data)] = "Another one";
     }},
    {"face",
     [](ChartGraph& g) {
       g.set(attribute::Font, {.face = "Courier New"}, {ChartObject::GroupLabels});
     }},
    {"font style",
     [](ChartGraph& g) {
       g.set(attribute::FontStyle, kChartItalic, {ChartObject::DataLabels});
     }},
    {"direction",
     [](ChartGraph& g) {
       g.set(attribute::IsVertical, 0);
     }},
    {"depth",
     [](ChartGraph& g) {
       g.set(attribute::DepthEffect, 1);
     }},
    {"no grid lines",
     [](ChartGraph& g) {
       // An empty value turns off the grid lines that the chart has before.
       g.set(attribute::DataLines, {});
     }},
    {"minor grid lines",
     [](ChartGraph& g) {
       // Keeps the major lines on, so that the minor ones are what makes the difference.
       g.set(attribute::DataLines, {.majorGridlines = 1, .minorGridlines = 1});
     }},
    {"group lines",
     [](ChartGraph& g) {
       g.set(attribute::GroupLines, kMajorGroupLines);
     }},
    {"minor group lines",
     [](ChartGraph& g) {
       g.set(attribute::GroupLines, kMinorGroupLines);
     }},
    {"divisions",
     [](ChartGraph& g) {
       // Asks for three divisions. The major lines are named again because the value is replaced
       // as a whole, and a member that is left out becomes 0.
       g.set(attribute::DataLines, {.divisionMethod = 1, .majorGridlines = 1, .divisionNumber = 3});
     }},
    {"range",
     [](ChartGraph& g) {
       g.set(attribute::DataRange, {1, 30000, 5000});
     }},
    {"number format",
     [](ChartGraph& g) {
       // Takes the format the graph has and changes only its kind, so a new picture can't come
       // from other decimals or another divisor.
       auto format = g.get(attribute::DataFormat);
       format.kind = ChartNumberKind::Currency;
       g.set(attribute::DataFormat, format);
     }},
    {"values",
     [](ChartGraph& g) {
       // Two settings work together: the first shows the labels, the second says that they hold
       // the value.
       g.set(attribute::ShowValueLabels, {.value = 1});
       g.set(attribute::ValueLabel, kLabelValue);
     }},
};
// For single pies and for several. Some entries show only against what the test sets beforehand,
// namely labels that hold values and stand outside.
constexpr Setting kPieSettings[] = {
    {"groups title",
     [](ChartGraph& g) {
       g.titles[size_t(Title::Groups)] = "Another one";
     }},
    {"groups title hidden",
     [](ChartGraph& g) {
       g.set(attribute::ShowGroupsTitle, 0);
     }},
    {"font",
     [](ChartGraph& g) {
       g.set(attribute::FontStyle, kChartItalic, {ChartObject::SliceLabel});
     }},
    {"font of the groups title",
     [](ChartGraph& g) {
       g.set(attribute::FontSize, 600, {ChartObject::PieTitle});
     }},
    {"size",
     [](ChartGraph& g) {
       g.set(attribute::PieInsets, {24, 24, 24, 24});
     }},
    {"tilt",
     [](ChartGraph& g) {
       g.set(attribute::PieTilt, 60);
     }},
    {"thickness",
     [](ChartGraph& g) {
       g.set(attribute::PieThickness, 60);
     }},
    {"slice pulled out",
     [](ChartGraph& g) {
       // The slice's number appears twice, in the value and in the object that the value is set
       // for, and the two must agree.
       g.set(attribute::SliceOffset, {1, 50}, {ChartObject::Slice, 1});
     }},
    {"names",
     [](ChartGraph& g) {
       // Replaces the values that the test puts into the labels by names.
       g.set(attribute::SliceLabel, {.value = kLabelName}, {ChartObject::SliceLabel});
     }},
    {"labels within",
     [](ChartGraph& g) {
       // Brings the labels back from outside. Tests with several pies leave this entry out by its
       // name.
       g.set(attribute::SliceValuePlace, 0);
     }},
    {"number format",
     [](ChartGraph& g) {
       // This format belongs to the labels of the slices, so it can be seen only while they show
       // values.
       auto format = g.get(attribute::SliceValueFormat);
       format.kind = ChartNumberKind::Currency;
       g.set(attribute::SliceValueFormat, format);
     }},
    {"legend with percentages",
     [](ChartGraph& g) {
       g.set(attribute::PieLegend, kPieNamesAndPercents);
     }},
    {"legend with amounts",
     [](ChartGraph& g) {
       g.set(attribute::PieLegend, kPieNamesAndAmounts);
     }},
    {"legend with both",
     [](ChartGraph& g) {
       g.set(attribute::PieLegend, kPieNamesAndBoth);
     }},
    {"legend without names",
     [](ChartGraph& g) {
       g.set(attribute::LegendNames, 0);
     }},
};
// These need more than one pie. With the three groups that the test sets, two to a row leave the
// third pie in a row of its own.
constexpr Setting kSeveralPiesSettings[] = {
    {"in a row",
     [](ChartGraph& g) {
       g.set(attribute::PiesInRow, 2);
     }},
    {"without names",
     [](ChartGraph& g) {
       g.set(attribute::PieTitles, 0);
     }},
};
// Turns the lines of one axis on a wall or floor on or off, whichever they are not yet. The
// picture so has to change whatever the graph begins with.
void toggle(ChartGraph& graph, ChartAttribute<ChartIndexedValue> lines, ChartAxis axis) {
  const int16_t index = int16_t(axis);
  // Reading names the axis in the key, while writing carries it in the value itself, beside the
  // new state. Any value but 0 counts as shown, and -1 is written to show the lines.
  const bool isShown = graph.get(lines, {ChartObject::None, index}).value;
  graph.set(lines, {index, int16_t(isShown ? 0 : -1)});
}
// Solid charts have attributes and objects of their own for titles, fonts, range and divisions, so
// the flat table can't be used for them.
constexpr Setting kSolidSettings[] = {
    {"groups title",
     [](ChartGraph& g) {
       g.titles[size_t(Title::Groups)] = "Another one";
     }},
    {"data title",
     [](ChartGraph& g) {
       g.titles[size_t(Title::Data)] = "Another one";
     }},
    {"second data title",
     [](ChartGraph& g) {
       // There is a title to change here because the test gives the right axis one first.
       g.titles[size_t(Title::SecondData)] = "Another one";
     }},
    {"series title",
     [](ChartGraph& g) {
       g.titles[size_t(Title::Series)] = "Another one";
     }},
    {"groups title hidden",
     [](ChartGraph& g) {
       g.set(attribute::ShowGroupsTitle3D, 0);
     }},
    {"data title hidden",
     [](ChartGraph& g) {
       g.set(attribute::ShowDataTitle3D, 0);
     }},
    {"series title hidden",
     [](ChartGraph& g) {
       g.set(attribute::ShowSeriesTitle3D, 0);
     }},
    {"font of the groups",
     [](ChartGraph& g) {
       g.set(attribute::FontSize, 440, {ChartObject::GroupLabels3D});
     }},
    {"font of the series",
     [](ChartGraph& g) {
       g.set(attribute::FontSize, 440, {ChartObject::SeriesLabels3D});
     }},
    {"font of the left numbers",
     [](ChartGraph& g) {
       // The numbers on the left and on the right are separate objects, each with its own font;
       // the titles beside them are separate too.
       g.set(attribute::FontSize, 440, {ChartObject::DataLabels3D});
     }},
    {"font of the right numbers",
     [](ChartGraph& g) {
       g.set(attribute::FontSize, 440, {ChartObject::RightDataLabels3D});
     }},
    {"font of the groups title",
     [](ChartGraph& g) {
       g.set(attribute::FontSize, 440, {ChartObject::GroupsTitle3D});
     }},
    {"font of the series title",
     [](ChartGraph& g) {
       g.set(attribute::FontSize, 440, {ChartObject::SeriesTitle3D});
     }},
    {"font of the left title",
     [](ChartGraph& g) {
       g.set(attribute::FontSize, 440, {ChartObject::DataTitle3D});
     }},
    {"font of the right title",
     [](ChartGraph& g) {
       g.set(attribute::FontSize, 440, {ChartObject::RightDataTitle3D});
     }},
    {"range",
     [](ChartGraph& g) {
       g.set(attribute::DataRange3D, {1, 30000, 5000});
     }},
    {"divisions",
     [](ChartGraph& g) {
       g.set(attribute::DataDivision3D, {1, 3});
     }},
    {"left number format",
     [](ChartGraph& g) {
       // The left numbers follow DataFormat and the right ones SecondDataFormat, so each format is
       // changed on its own.
       auto format = g.get(attribute::DataFormat);
       format.kind = ChartNumberKind::Currency;
       g.set(attribute::DataFormat, format);
     }},
    {"right number format",
     [](ChartGraph& g) {
       auto format = g.get(attribute::SecondDataFormat);
       format.kind = ChartNumberKind::Currency;
       g.set(attribute::SecondDataFormat, format);
     }},
    {"groups lines on the floor",
     [](ChartGraph& g) {
       // Each of the three planes carries the lines of two axes: the floor has groups and series,
       // the left wall data and series, the right wall data and groups.
       toggle(g, attribute::FloorLines3D, ChartAxis::Groups);
     }},
    {"series lines on the floor",
     [](ChartGraph& g) {
       toggle(g, attribute::FloorLines3D, ChartAxis::Series);
     }},
    {"data lines on the left wall",
     [](ChartGraph& g) {
       toggle(g, attribute::LeftLines3D, ChartAxis::Data);
     }},
    {"series lines on the left wall",
     [](ChartGraph& g) {
       toggle(g, attribute::LeftLines3D, ChartAxis::Series);
     }},
    {"data lines on the right wall",
     [](ChartGraph& g) {
       toggle(g, attribute::RightLines3D, ChartAxis::Data);
     }},
    {"groups lines on the right wall",
     [](ChartGraph& g) {
       toggle(g, attribute::RightLines3D, ChartAxis::Groups);
     }},
    {"values",
     [](ChartGraph& g) {
       g.set(attribute::ShowValueLabels, {.value = 1});
       g.set(attribute::ValueLabel, kLabelValue);
     }},
};
// For types whose points have markers; the cases say which these are.
constexpr Setting kMarkerSettings[] = {
    {"marker size",
     [](ChartGraph& g) {
       g.set(attribute::MarkerSize, 250);
     }},
    {"marker shape",
     [](ChartGraph& g) {
       g.set(attribute::AllMarkerShapes, {.value = kDiamondMarker});
     }},
    {"marker shape of a series",
     [](ChartGraph& g) {
       // Gives series 1 a shape of its own, while the entry above sets one shape for the whole
       // chart.
       g.set(attribute::MarkerShape, kTriangleMarker, {ChartObject::Riser, 1});
     }},
};
// Changes the second data axis alone. Its names repeat some of the flat table, which is harmless
// because each table is checked separately.
constexpr Setting kSecondAxisSettings[] = {
    {"title",
     [](ChartGraph& g) {
       g.titles[size_t(Title::SecondData)] = "Another one";
     }},
    {"title hidden",
     [](ChartGraph& g) {
       g.set(attribute::ShowSecondDataTitle, 0);
     }},
    {"grid lines",
     [](ChartGraph& g) {
       g.set(attribute::SecondDataLines, {.majorGridlines = 1});
     }},
    {"divisions",
     [](ChartGraph& g) {
       // No grid lines are asked for here, so the difference has to come from the axis itself.
       g.set(attribute::SecondDataLines, {.divisionMethod = 1, .divisionNumber = 3});
     }},
    {"range",
     [](ChartGraph& g) {
       g.set(attribute::SecondDataRange, {1, 30000, 0});
     }},
    {"number format",
     [](ChartGraph& g) {
       auto format = g.get(attribute::SecondDataFormat);
       format.kind = ChartNumberKind::Currency;
       g.set(attribute::SecondDataFormat, format);
     }},
    {"without 0",
     [](ChartGraph& g) {
       // Shows only if the values on this axis lie well away from 0, which the test takes care of.
       g.set(attribute::SecondDataNeedsNoZero, 1);
     }},
};
// Tried on the type "bars" alone.
constexpr Setting kBarSettings[] = {
    {"bar size",
     [](ChartGraph& g) {
       g.set(attribute::BarGap, 64);
     }},
    {"coloured by group",
     [](ChartGraph& g) {
       g.set(attribute::Colouring, kColourByGroup);
     }},
};

// Applies each setting by itself and expects two things: the picture differs from the one before,
// and the changed graph is the same after being written and read again. The caller prepares the
// graph so that each setting has something to act on.
void checkSettings(const ChartGraph& graph, std::span<const Setting> settings, std::string_view type,
                   std::string_view unused = {}) {
  // Drawn once, since each setting is compared with the same unchanged graph.
  const std::string before = pictureOf(graph);
  for (const Setting& setting : settings) {
    // Looks for the name anywhere within the text, so a name that is part of a longer one is left
    // out as well: "minor group lines" also leaves out "group lines". An empty text leaves out
    // nothing.
    if (unused.find(setting.name) != unused.npos) continue;
    CAPTURE(std::string(type));
    CAPTURE(std::string(setting.name));
    // Works on a copy, so changes don't add up and one setting can't hide or cause the effect of
    // another.
    ChartGraph changed = graph;
    setting.change(changed);
    CHECK(pictureOf(changed) != before);
    ChartGraph read;
    // A graph that can't be read back ends the test here, as comparing its contents would tell
    // nothing.
    REQUIRE(readGraph(writeGraph(changed), read));
    CHECK(read.attributes == changed.attributes);
    CHECK(read.titles == changed.titles);
  }
}

}  // namespace

TEST_CASE("settings change the picture, and survive being saved") {
  struct Case {
    std::string_view type;
    bool hasMarkers = false;
    std::string_view unused = {};
  };
  // Lists the flat settings that radars leave out; through its last name it covers both kinds of
  // group lines.
  constexpr std::string_view kRadar = "direction, depth, minor group lines";  // It always has its spokes.
  // The names in the third place must be spelled as in the flat table, since they are matched as
  // text.
  const Case cases[] = {
      {"bars"},          {"lines with markers", true},
      {"stacked areas"}, {"solid percent areas", false, "depth, number format"},
      {"scatter", true}, {"radar", true, kRadar},
      {"bubbles"},       {"stacked radar", false, kRadar},
      {"high and low"},  {"high, low, open and close"},
  };
  for (const Case& c : cases) {
    ChartGraph graph = salesGraph(typeNamed(c.type).code);
    useType(graph, typeNamed(c.type));
    checkSettings(graph, kCommonSettings, c.type);
    checkSettings(graph, kFlatSettings, c.type, c.unused);
    if (c.hasMarkers) checkSettings(graph, kMarkerSettings, c.type);
    if (c.type == "bars") checkSettings(graph, kBarSettings, c.type);
  }
}

TEST_CASE("a transparent background hides the page's colour, and gives it back") {
  ChartGraph graph = salesGraph(typeNamed("bars").code);
  const std::string plain = pictureOf(graph);
  // The colour is set on the page object and stays stored there. StyleValue 1 hides it and gives
  // the plain picture back, and 0 brings back the same yellow one, though the colour is not set
  // again.
  graph.set(attribute::Colour, rgb(255, 255, 0), {ChartObject::Page});
  const std::string yellow = pictureOf(graph);
  CHECK(yellow != plain);
  graph.set(attribute::StyleValue, 1, {ChartObject::Page});
  CHECK(pictureOf(graph) == plain);
  graph.set(attribute::StyleValue, 0, {ChartObject::Page});
  CHECK(pictureOf(graph) == yellow);
}

TEST_CASE("settings of pies change the picture, and survive being saved") {
  for (std::string_view type : {"tilted pie", "doughnut", "pies", "proportional doughnuts"}) {
    ChartGraph graph = salesGraph(typeNamed(type).code);
    useType(graph, typeNamed(type));
    // Tells several pies from one by the plural in the type's name: "pies" and "proportional
    // doughnuts" end in s, "tilted pie" and "doughnut" don't. A type added to the list must keep
    // to this.
    const bool areSeveral = type.ends_with('s');
    if (areSeveral) graph.info.groups = 3;
    // Values outside the pie are the starting point that makes the entries for names, number
    // format and labels within visible.
    graph.set(attribute::SliceLabel, {.value = kLabelValue}, {ChartObject::SliceLabel});
    graph.set(attribute::SliceValuePlace, kLabelsOutside);
    checkSettings(graph, kCommonSettings, type);
    // Several pies have no room for labels beside them here.
    checkSettings(graph, kPieSettings, type, areSeveral ? "labels within" : "");
    if (areSeveral) checkSettings(graph, kSeveralPiesSettings, type);
  }
}

TEST_CASE("settings of solid charts change the picture, and survive being saved") {
  for (std::string_view type : {"3-D bars", "surface"}) {
    ChartGraph graph = salesGraph(typeNamed(type).code);
    // Without a text here, the entry for the font of the right title would have nothing to show.
    graph.titles[size_t(Title::SecondData)] = "On the right";
    checkSettings(graph, kCommonSettings, type);
    checkSettings(graph, kSolidSettings, type);
    // A set keeps equal pictures once, so its size reaches the number of angles only if no two
    // angles look the same. The angles count from 1.
    std::set<std::string> pictures;
    for (int16_t angle = 1; angle <= kViewingAngles; ++angle) {
      graph.set(attribute::ViewingAngle, angle);
      pictures.insert(pictureOf(graph));
    }
    CHECK(pictures.size() == kViewingAngles);
  }
}

TEST_CASE("the second data axis has settings of its own") {
  ChartGraph graph = salesGraph({ChartKind::Line, int16_t(LineChart::SecondRegular)});
  graph.titles[size_t(Title::SecondData)] = "Second axis";
  // Gives series 2 and 3 the values 9000, 9100, 9200 and so on. They lie close together and far
  // from 0, so an axis that may leave out 0 gets a clearly different range.
  for (int16_t g = 0; g < graph.info.groups; ++g)
    for (int s : {2, 3}) graph.values.set(s, g, 9000 + 100 * g);
  checkSettings(graph, kSecondAxisSettings, "lines with two axes");
}

// Allows the axis to leave out 0 and looks whether the picture follows. Bars and stacked areas are
// measured from 0, so they must ignore the wish, while lines and points must heed it.
TEST_CASE("an axis need not include 0, unless something stands on it") {
  struct Case {
    std::string_view type;
    bool standsOnZero;
  };
  for (auto [type, standsOnZero] : {Case{"bars", true},
                                    {"stacked areas", true},
                                    {"lines", false},
                                    {"radar", false},
                                    {"3-D bars", true},
                                    {"surface", false},
                                    {"surface with sides", true},
                                    {"scatter", false},
                                    {"bubbles", false},
                                    {"high and low", false}}) {
    CAPTURE(std::string(type));
    // The values run from 101 to 107, so a scale without 0 looks nothing like one from 0 up.
    ChartGraph graph = graphOf(typeNamed(type).code, {{101, 104, 102}, {105, 103, 107}});
    useType(graph, typeNamed(type));
    const std::string before = pictureOf(graph);
    graph.set(attribute::DataNeedsNoZero, 1);
    // Compares two truths, so it fails both ways: when a chart standing on 0 changes, and when one
    // that doesn't stays the same.
    CHECK((pictureOf(graph) == before) == standsOnZero);
  }
}
