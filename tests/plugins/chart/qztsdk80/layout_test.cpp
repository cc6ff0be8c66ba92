// Every type of chart copes with any data: texts don't meet, nothing lies outside, and it takes no long time.
#include "plugins/chart/qztsdk80/layout.h"

#include <limits>

#include "charts.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;
namespace attribute = vr::chartAttribute;

namespace {

// Builds the table that graphOf takes: the outer index is the series, the inner one the group, and
// value is called as value(series, group). With 0 groups the series remain, as empty rows.
std::vector<Row> rowsOf(size_t series, size_t groups, const std::function<double(size_t, size_t)>& value) {
  std::vector<Row> rows(series, Row(groups));
  for (size_t s = 0; s < series; ++s)
    for (size_t g = 0; g < groups; ++g) rows[s][g] = value(s, g);
  return rows;
}

// Four series of three groups that share one value. Such data has no spread, so a scale can't get
// its length from the values.
std::vector<Row> all(double value) {
  return rowsOf(4, 3, [=](size_t, size_t) { return value; });
}

// One set of data that is hard to lay out, with the size of the chart to put it in. Sets that name
// no size get 400 by 280.
struct HardData {
  const char* name;
  std::vector<Row> rows;
  // An empty label leaves the names that graphOf gives; any other text replaces the name of each
  // series and group, and each title as well.
  std::string label = {};  // of all series and groups
  double width = 400, height = 280;
};

std::vector<HardData> hardData() {
  // Neither of these can be placed on an axis. They are mixed with the plain numbers 3 and 4, so
  // the layout still has something to show.
  const double none = std::numeric_limits<double>::quiet_NaN(),
               endless = std::numeric_limits<double>::infinity();
  // Gives whole numbers from -4 to 24 without a visible order, the same on each run. Series 1 in
  // group 2 gets (7 + 26) % 29 - 4 = 0, and series 0 in group 0 gets -4, so both signs occur.
  auto wave = [](size_t s, size_t g) {
    return double((s * 7 + g * 13) % 29) - 4;
  };
  // The sets aim at different limits. Four of the largest doubles add up to infinity, which
  // matters wherever series are stacked; 1e15 to 1e15 + 3 are still distinct doubles, but differ
  // only in their last digits; a label of 200 letters has no space to break at, while the one of
  // words has some.
  return {
      {"no data", {}},
      {"no values", {{{}, {}}, {{}, {}}}},
      {"one value", {{5}}},
      {"equal values", all(7)},
      {"zeros", all(0)},
      {"negative values", all(-3)},
      {"tiny values", rowsOf(4, 3, [](size_t s, size_t g) { return 1e-9 * double(s + g); })},
      {"huge values", rowsOf(4, 3, [](size_t s, size_t g) { return 1e15 * double(s + g); })},
      {"the largest values", all(std::numeric_limits<double>::max())},
      {"the smallest values", all(std::numeric_limits<double>::denorm_min())},
      {"both extremes", {{-1e300, 1e300}, {1e-300, 0}}},
      {"nearly equal values", rowsOf(4, 3, [](size_t s, size_t) { return 1e15 + double(s); })},
      {"no numbers", {{none, endless, 3}, {-endless, 4, none}}},
      {"500 groups", rowsOf(4, 500, wave)},
      {"40 series", rowsOf(40, 6, wave)},
      {"long labels", rowsOf(5, 8, wave), std::string(200, 'W')},
      {"long labels of words", rowsOf(5, 8, wave),
       std::string("an unusually long name of a region ") + std::string(160, 'x')},
      {"one inch", rowsOf(4, 6, wave), {}, 72, 72},
      {"a strip", rowsOf(4, 6, wave), {}, 500, 20},
      {"a column", rowsOf(4, 6, wave), {}, 12, 500},
      {"a point", rowsOf(4, 6, wave), {}, 1, 1},
  };
}

}  // namespace

// Lays out one series on a radar at five sizes, and reads the texts back from the shapes. Names
// must be there in full and in their order, while numbers of the scale may be left out as long as
// the top one stays.
TEST_CASE("a small radar chart keeps the names of its groups, and its scale") {
  struct Case {
    Size size;
    std::vector<std::string> names;
    // Only the last case turns the legend on, which takes room from the longest names.
    int16_t hasLegend = 0;
  };
  const std::vector<std::string> countries{"USA", "Canada", "Brazil", "France"},
      longNames{"Touring frames", "United Kingdom", "Accessories", "Mountain bikes", "Switzerland"};
  for (const char* type : {"radar", "stacked radar"})
    for (const Case& one : {Case{{130, 100}, countries},
                            {{216, 144}, countries},
                            {{400, 280}, countries},
                            {{180, 150}, longNames},
                            {{255, 170}, longNames, 1}}) {
      // One series with 17300 in each group. The round scale above that ends at 20,000, which is
      // the number looked for below.
      ChartGraph graph = graphOf(typeNamed(type).code, {Row(one.names.size(), 17300)}, one.names, {"Sales"});
      useType(graph, typeNamed(type));
      graph.set(attribute::ShowLegend, one.hasLegend);
      graph.titles = {"Sum of Sales / Country", "", "", "", "Country", "Sum of Sales", ""};
      std::string names, expected, numbers;
      // The same separator follows each name here and in the loop over the shapes, so a name that
      // is cut, missing, repeated or out of order makes the two texts differ.
      for (const std::string& name : one.names) expected += name + " ";
      const auto layout = layOut(graph, one.size.cx, one.size.cy);
      for (const Shape& shape : layout->shapes) {
        if (shape.element.object == ChartObject::GroupLabels) names += shape.text->text + " ";
        if (shape.element.object == ChartObject::DataLabels) numbers += shape.text->text + " ";
      }
      CAPTURE(std::string(type));
      CAPTURE(one.size.cx);
      CHECK(names == expected);
      // Compares the end only: how many numbers stand before the top one depends on the size of
      // the chart.
      CHECK(numbers.ends_with("20,000 "));
      CHECK(faultOf(*layout).empty());
    }
}

// Thins out the names by giving up to 365 groups to charts at most 520 wide, in both directions.
// Whatever is dropped, the 0 of the data axis and the name of the first group must remain.
TEST_CASE("both axes show where they begin, however many names there are") {
  for (const char* type : {"bars", "solid bars", "lines", "lines with markers", "stacked areas"})
    for (const int16_t isVertical : {1, 0})
      for (const size_t groups : {2, 14, 60, 150, 365})
        for (const Size& size : {Size{250, 165}, {450, 300}, {520, 260}}) {
          Row values(groups);
          std::vector<std::string> days(groups);
          for (size_t g = 0; g < groups; ++g) {
            // Spreads the values over 1,000 to 9,999: group 1 gets 8,919 and group 2 gets 7,838.
            // None is 0 or less, so a label "0" can come only from the axis.
            values[g] = 1'000. + double(g * 7919 % 9'000);
            // Group 0 is "1/1/2026", and so is group 84, since 84 is the first number that both 12
            // and 28 divide. That is why the first name is recognised below by its group and not
            // by its text.
            days[g] = std::to_string(g % 12 + 1) + "/" + std::to_string(g % 28 + 1) + "/2026";
          }
          ChartGraph graph = graphOf(typeNamed(type).code, {values}, days, {"Sales"});
          useType(graph, typeNamed(type));
          graph.set(attribute::IsVertical, isVertical);
          bool showsZero = false, showsFirst = false;
          const auto layout = layOut(graph, size.cx, size.cy);
          for (const Shape& shape : layout->shapes) {
            // The flags gather over the shapes with |=, so one fitting label is enough, wherever
            // it stands in the list.
            showsZero |= shape.element.object == ChartObject::DataLabels && shape.text->text == "0";
            showsFirst |= shape.element.object == ChartObject::GroupLabels && shape.element.group == 0;
          }
          CAPTURE(std::string(type));
          CAPTURE(isVertical);
          CAPTURE(groups);
          CAPTURE(size.cx);
          CHECK(showsZero);
          CHECK(showsFirst);
        }
}

// Crosses each set of data with each known type, in two variants: the type as it is, and one with
// many settings changed at once.
TEST_CASE("hard data in every type of chart") {
  for (const HardData& data : hardData())
    for (const KnownType& type : knownTypes())
      for (int16_t variant : {0, 1}) {
        ChartGraph graph = graphOf(type.code, data.rows);
        useType(graph, type);
        graph.titles = {"A title", "A subtitle", "A footnote", "Series", "Groups", "Values", "More values"};
        // The lists keep their lengths and only the texts are replaced, so there is still one
        // label for each series and group.
        if (!data.label.empty()) {
          for (auto* labels : {&graph.seriesLabels, &graph.groupLabels})
            std::fill(labels->begin(), labels->end(), data.label);
          std::fill(graph.titles.begin(), graph.titles.end(), data.label);
        }
        // The second variant turns the axes, swaps series and groups, and adds labels and a legend
        // below. More texts then compete for the same room, also in the charts of 72 by 72 or 1 by
        // 1.
        if (variant) {
          graph.set(attribute::IsVertical, 0);
          graph.set(attribute::SwapSeriesAndGroups, 1);
          graph.set(attribute::ShowValueLabels, {.value = 1});
          graph.set(attribute::ValueLabel, kLabelValue);
          graph.set(attribute::SliceLabel, {.value = kLabelName}, {ChartObject::SliceLabel});
          graph.set(attribute::LegendPlace, kLegendBottom);
        }
        const auto layout = layOut(graph, data.width, data.height);
        const std::string fault = faultOf(*layout);
        // The message names data, type and variant, because one check serves all the combinations.
        CHECK_MESSAGE(fault.empty(), std::string(data.name), " as ", std::string(type.name), ", variant ",
                      variant, ": ", fault);
      }
}
