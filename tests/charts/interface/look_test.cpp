// Each setting that a style writes changes its graph, and is read back from there.
#include <functional>

#include "charts/interface/chart_report.h"
#include "charts/interface/graph_look.h"
#include "support/region.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

using Style = ChartStyleSettings;

// One change to a style together with the way to recognise it. The change is made before the style
// is written to a graph; isChanged looks at a style that was read back from one.
struct Setting {
  std::string name;
  std::function<void(Style&)> change;
  std::function<bool(Style&)> isChanged;
};

// Makes both halves from one accessor, which returns a reference to the member: the first assigns
// through it, the second compares. The functions hold copies of the accessor and the value, so
// they may outlive the call.
template <class Field, class Value>
Setting setting(std::string name, Field field, Value value) {
  return {name, [=](Style& style) { field(style) = value; },
          [=](Style& style) {
            return field(style) == value;
          }};
}
// The return type must be a reference, or setting() would assign to a copy and the style would
// stay as it was. The path may contain calls, as in title(ChartText::Title).text.
#define FIELD(path)            \
  [](Style & style) -> auto& { \
    return style.path;         \
  }

// Copies the lists one after the other, in the order of the arguments, so the same list can serve
// several kinds of charts.
template <class... Parts>
std::vector<Setting> together(const Parts&... parts) {
  std::vector<Setting> all;
  (all.insert(all.end(), parts.begin(), parts.end()), ...);
  return all;
}

// The font that is read back is compared with this one, so what is set here has to survive the way
// through the graph. The weight of 700 is bold.
LOGFONT courier() {
  LOGFONT font;
  font.height = -21;
  font.weight = 700;
  font.italic = true;
  font.pitchAndFamily = 49;
  font.faceName = "Courier New";
  return font;
}

constexpr StyleAxis Data = StyleAxis::Data, Second = StyleAxis::SecondData, Series = StyleAxis::Series;

// The accessor takes the text by value, because it is called long after the loop is over. The
// number in the name tells which font failed.
std::vector<Setting> fontSettings(std::initializer_list<ChartText> texts) {
  std::vector<Setting> all;
  for (const ChartText text : texts)
    all.push_back(setting(
        "font " + std::to_string(int(text)), [text](Style & style) -> auto& { return style.font(text); },
        courier()));
  return all;
}

// Bars, marked lines, pies and risers all get these. Scatter charts do not: they are checked with
// the settings of the legend and the data axis alone.
const std::vector<Setting> kAll = together(
    std::vector<Setting>{
        setting("title", FIELD(title(ChartText::Title).text), "Another one"),
        setting("subtitle", FIELD(title(ChartText::Subtitle).text), "Another one"),
        setting("footnote", FIELD(title(ChartText::Footnote).text), "Another one"),
        setting("groups title", FIELD(title(ChartText::GroupsTitle).text), "Another one"),
        setting("values", FIELD(dataPoint), vrShowValue),
    },
    fontSettings({ChartText::Title, ChartText::Subtitle, ChartText::Footnote, ChartText::GroupsTitle,
                  ChartText::GroupLabels}));

// The legend is turned on before these are tried, so its absence is a change as well.
const std::vector<Setting> kWithLegend = {
    setting("legend on the left", FIELD(legendPosition), ChartLegendPosition::Left),
    setting("legend below", FIELD(legendPosition), ChartLegendPosition::Bottom),
    setting("no legend", FIELD(showLegend), false),
};

const std::vector<Setting> kWithDataAxis = together(
    std::vector<Setting>{
        setting("data title", FIELD(title(ChartText::DataTitle).text), "Another one"),
        setting("no grid lines", FIELD(axis(Data).gridlines), vrNoGridlines),
        {"range",
         [](Style& s) {
           // The limits and the format go together with automatic scaling turned off, as one
           // setting. It counts as read back only if all four values return.
           s.axis(Data).autoRange = false;
           s.axis(Data).minimum = 50;
           s.axis(Data).maximum = 900;
           s.axis(Data).format = vrCurrencyTwoDecimal;
         },
         [](Style& s) {
           const ChartValueAxis& axis = s.axis(Data);
           return !axis.autoRange && axis.minimum == 50 && axis.maximum == 900 &&
                  axis.format == vrCurrencyTwoDecimal;
         }},
        {"divisions",
         [](Style& s) {
           // The number of divisions is set along with the manual method, and both have to come
           // back.
           s.axis(Data).divisionMethod = vrManualDivision;
           s.axis(Data).divisions = 7;
         },
         [](Style& s) {
           return s.axis(Data).divisionMethod == vrManualDivision && s.axis(Data).divisions == 7;
         }},
    },
    fontSettings({ChartText::DataTitle, ChartText::DataLabels}));

// For bars and marked lines only. Group lines are tried twice, major and minor, each time from the
// same starting style, so the second does not build on the first.
const std::vector<Setting> kFlat = {
    setting("labels", FIELD(dataPoint), vrShowLabel),
    setting("direction", FIELD(direction), vrHorizontalGraph),
    setting("minor grid lines", FIELD(axis(Data).gridlines), vrMajorAndMinorGridlines),
    setting("group lines", FIELD(groupGridlines), vrMajorGridlines),
    setting("minor group lines", FIELD(groupGridlines), vrMinorGridlines),
};

const std::vector<Setting> kBarSettings = {
    setting("bar size", FIELD(barPercentage), 36),
};

// A setting has to change the picture, so turning the labels off can stand here only because pies
// start out with labels.
const std::vector<Setting> kPieSettings = {
    setting("no labels", FIELD(dataPoint), vrNoDataPoint),
    setting("pie size", FIELD(pieSize), vrSmallPieSize),
    setting("amounts in the legend", FIELD(pieLegendLayout), vrAmountLayout),
    setting("both in the legend", FIELD(pieLegendLayout), vrPercentAndAmountLayout),
    setting("names in the legend", FIELD(pieLegendLayout), vrNoLayout),
};

// For risers, which have an axis of series besides those of groups and data: its title, its lines
// and its two fonts are tried here.
const std::vector<Setting> kThreeD = together(
    std::vector<Setting>{
        setting("viewing angle", FIELD(viewingAngle), VRViewingAngle(7)),
        setting("series title", FIELD(title(ChartText::SeriesTitle).text), "Another one"),
        setting("group lines", FIELD(groupGridlines), vrMajorAndMinorGridlines),
        setting("series lines", FIELD(axis(Series).gridlines), vrMajorAndMinorGridlines),
    },
    fontSettings({ChartText::SeriesTitle, ChartText::SeriesLabels}));

// What the settings change can be seen.
void check(ChartSubtype subtype, const std::vector<Setting>& settings) {
  // Tries the settings one by one. Each must alter the picture, and must be found again in a style
  // that is read from the stored bytes of the graph.
  ChartReport report(typesOf(subtype), true);
  Style& style = report.style.settings;
  // Every title gets a text and the legend is shown, because a change to the font of an empty
  // title or to the place of a hidden legend could not be seen.
  for (ChartTitle& title : style.titles) title.text = "Title";
  style.showLegend = true;
  // The common starting point: each setting is applied to this alone, so the changes do not add up
  // and a failure belongs to the setting that it names.
  const Style before = style;
  // Loading the template first clears what the last setting left in the graph. The style is
  // written next, then the data, and the picture is taken last.
  auto show = [&] {
    report.style.LoadTemplateForType();
    report.style.ApplyToGraph();
    must(report.engine.SetDataFromChartObject(*report.chart));
    return report.picture();
  };
  const std::string first = show();
  for (const Setting& setting : settings) {
    const std::string name = std::to_string(int(subtype)) + ": " + setting.name;
    style = before;
    setting.change(style);
    CHECK_MESSAGE((show() != first), name);
    const std::string file = report.stored();
    // Puts a fresh graph in place of the changed one, so that the setting can only return through
    // the bytes that ReadGraph gets.
    report.style.LoadTemplateForType();
    REQUIRE(report.engine.ReadGraph(file));
    // The reading starts from the unchanged style. If ReadChartStyle did not take the value from
    // the graph, isChanged would still find the old one.
    Style read = before;
    report.engine.ReadChartStyle(read);
    CHECK_MESSAGE(setting.isChanged(read), name);
  }
}

}  // namespace

// Each kind gets only the settings that show in it, since one without effect on the picture fails.
// Risers, for instance, go without those of the legend and the flat charts.
TEST_CASE("settings change the chart, and are read back from its file") {
  check(ChartSubtype::Bars, together(kAll, kWithLegend, kWithDataAxis, kFlat, kBarSettings));
  check(ChartSubtype::MarkedLines, together(kAll, kWithLegend, kWithDataAxis, kFlat));
  check(ChartSubtype::Scatter, together(kWithDataAxis, kWithLegend));
  check(ChartSubtype::Pies, together(kAll, kWithLegend, kPieSettings));
  check(ChartSubtype::Risers, together(kAll, kWithDataAxis, kBarSettings, kThreeD));
}

TEST_CASE("a graph tells its type again") {
  ChartReport report;
  for (const ChartSubtypeRow& row : chartSubtypes()) {
    const ChartTypes types = typesOf(row.subtype);
    report.begin(types);
    CAPTURE(int(row.subtype));
    CHECK(report.engine.GetChartType() == types);
  }
  // A subtype that the engine refuses must not disturb the graph, which still has the type from
  // the last pass of the loop.
  CHECK_FALSE(report.engine.SetChartType({ChartType::Stock, ChartSubtype(102)}));
  CHECK(report.engine.GetChartType() == typesOf(chartSubtypes().back().subtype));
}

TEST_CASE("what the report has no word for stays the graph's own") {
  ChartReport report(typesOf(ChartSubtype::Bars), true);
  const GraphLook graph(report.style.GetGraph());
  // These formats survive being built and read back. One with a currency text that the report
  // cannot express is read as a custom format instead.
  for (const int format : {0, 1, 2, 3, 4, 5, 6, 7, 9, 10, 11, 12})
    CHECK(ReadNumberFormat(BuildNumberFormat(VRNumberFormat(format))) == format);
  ChartNumberFormat euros = BuildNumberFormat(vrCurrencyTwoDecimal);
  // Four characters, so that the zero at the end is copied too and nothing of the old text remains
  // behind it.
  std::copy_n("EUR", 4, euros.currencyText);
  CHECK(ReadNumberFormat(euros) == vrCustomNumberFormat);

  must(report.engine.SetDataFromChartObject(*report.chart));
  // The labels are set in the graph, past the style. The 3 that is read afterwards can therefore
  // come from the graph alone, and since the settings of the report were not touched, applying
  // them takes the labels away again.
  graph.set(chartAttribute::ValueLabel, kLabelName | kLabelOn, {ChartObject::None, 1});
  graph.set(chartAttribute::ShowValueLabels, {1, 1});
  ChartStyleSettings read = report.style.settings;
  report.engine.ReadChartStyle(read);
  CHECK(read.dataPoint == 3);
  report.style.ApplyToGraph();  // The style has none, for all series.
  report.engine.ReadChartStyle(read);
  CHECK(read.dataPoint == vrNoDataPoint);
}

TEST_CASE("amounts keep their currency when the chart is changed in another region") {
  for (const ChartSubtype subtype : {ChartSubtype::Bars, ChartSubtype::Risers, ChartSubtype::Pie}) {
    ChartReport report(typesOf(subtype));
    ChartStyleSettings style = report.style.settings;
    style.dataPoint = vrShowValue;
    style.dataValueFormat = vrCurrencyTwoDecimal;
    style.axis(Data).autoRange = false;
    style.axis(Data).format = vrCurrencyNoDecimal;
    const UserRegion home("en_US");
    report.engine.ApplyChartStyle(style);
    const std::string before = report.stored();
    // Both regions last until the end of the pass, so all that follows happens under the German
    // one. Applying the same style again must leave every byte as it was, with the dollar still in
    // the graph.
    const UserRegion abroad("de_DE");
    report.engine.ApplyChartStyle(style);
    CHECK(report.stored() == before);
    style.types = typesOf(ChartSubtype::MarkedLines);
    // The type changes and a new template is loaded, yet the amounts must not take on the currency
    // of the region that is now in force.
    report.engine.LoadTemplate(style.types, vrColorGraph);
    report.engine.ApplyChartStyle(style);
    const GraphLook graph(report.style.GetGraph());
    const auto currencyOf = [&](const auto& values) {
      return std::string(graph.get(values).currencyText);
    };
    CHECK(currencyOf(chartAttribute::DataFormat) == "$");

    ChartNumberFormat pounds = graph.get(chartAttribute::ValueFormat);  // A chart can have two currencies.
    std::copy_n("GBP", 4, pounds.currencyText);
    graph.set(chartAttribute::ValueFormat, pounds);
    // The style names a format but no currency, so the engine has to keep the one that each format
    // in the graph already has: pounds here, dollars there.
    report.engine.ApplyChartStyle(style);
    CHECK(currencyOf(chartAttribute::ValueFormat) == "GBP");
    CHECK(currencyOf(chartAttribute::DataFormat) == "$");
  }
}

TEST_CASE("only titles that were changed in the graph lose their default") {
  ChartReport report;
  ChartStyleSettings style = report.style.settings;
  // Each title is a text and a mark that says it is the default. Applying such titles must not
  // make them look like changes when they are read back.
  style.title(ChartText::Title) = {"Sales", true};
  style.title(ChartText::SeriesTitle) = {"Year", true};
  report.engine.ApplyTitles(style);
  // The result goes into the same style, so whatever the graph cannot hold keeps the value that it
  // had.
  report.engine.ReadChartStyle(style);
  for (const ChartTitle& title : style.titles) CHECK(title.isDefault);
  CHECK(style.title(ChartText::SeriesTitle).text == "Year");  // The chart has no place for it.

  // Changes the title in the graph itself, without the engine. Only this title now differs from
  // what was applied, so it loses its mark while the footnote keeps its own.
  chartBridge::SetGraphTitle(report.style.GetGraph(), "Turnover");
  report.engine.ReadChartStyle(style);
  CHECK(style.title(ChartText::Title).text == "Turnover");
  CHECK_FALSE(style.title(ChartText::Title).isDefault);
  CHECK(style.title(ChartText::Footnote).isDefault);
}

TEST_CASE("marker shapes and sizes belong to all series") {
  ChartReport report(typesOf(ChartSubtype::MarkedLines), true);
  must(report.engine.SetDataFromChartObject(*report.chart));
  const std::string before = report.picture();
  // The shape is read from the graph, and before any change it has to agree with the style.
  CHECK(report.engine.GetMarkerShape() == report.style.settings.markerShape);
  report.engine.SetMarkerShape(vrDiamondShape);
  const std::string diamonds = report.picture();
  CHECK(diamonds != before);
  CHECK(report.engine.GetMarkerShape() == vrDiamondShape);
  report.engine.SetMarkerSize(1250);
  CHECK(report.picture() != diamonds);
  CHECK(report.engine.GetMarkerSize() == 1250);
}
