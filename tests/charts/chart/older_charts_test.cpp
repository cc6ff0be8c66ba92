/*
 * Builds chart records of older reports value by value in memory and loads them through the
 * archive's usual reading of objects, to check how the old numbers, titles and bounds turn into a
 * current chart definition. archiveOf writes a record with a marker word behind it, and readChart
 * loads it and checks that the marker comes next. One test varies the stored type, the other the
 * class and the second level.
 */
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "support/charted_report.h"

using namespace vr;

namespace {

// The defaults describe a group chart with one condition; in the cases below, a secondLevel other
// than 0xFFFF gives a group or cross-tab chart a second condition.
struct OlderChart {
  const char* kind = "RDChartDefinition";
  uint16_t secondLevel = 0xFFFF, type = 1;
  double minimum = 0, maximum = 0;
};

constexpr uint16_t kBehindChart = 0x7777;

// What an older report says of a chart, without any field.
std::string archiveOf(const ChartedReport& report, const OlderChart& chart) {
  QMMemFile file;
  QMArchive to(file, QMArchive::store, &report.document());
  must(guarded([&] { to.CArchive::WriteClass(*findArchivedClass(chart.kind)); }));
  must(to.WriteWord(1280));
  must(to.WriteLong(7));
  // Order and width of the writes are the format itself: one value too many or too few would shift
  // what the loader reads next, up to the marker.
  for (uint16_t number : {uint16_t(0), chart.secondLevel, chart.type, uint16_t(1)})
    must(to.WriteWord(number));
  for (double bound : {chart.minimum, chart.maximum}) must(to.WriteDouble(bound));
  must(to.WriteObject(nullptr));
  for (const char* text : {"Title", "Subtitle", "Footnote", "Series", "Groups", "?", "Data", "?"})
    must(to.WriteString(text));
  if (std::string_view(chart.kind) == "RDDetailChartDefinition") {
    for (uint16_t number : {1280, 0}) must(to.WriteWord(number));
    must(to.WriteObject(nullptr));
    must(to.WriteLong(0));
  } else if (std::string_view(chart.kind) == "RDCrossTabChartDefinition") {
    must(to.WriteWord(1280));
    must(to.WriteObject(nullptr));
  } else if (std::string_view(chart.kind) == "RDOlapGridChartDefinition") {
    must(to.WriteWord(1280));
    must(to.WriteObject(nullptr));
    must(to.WriteWord(1281));
    must(to.WriteLong(0));
    must(to.WriteWord(2));
    must(to.WriteLong(1));
    must(to.WriteString("Toys"));
  }
  must(to.WriteWord(kBehindChart));
  // Closing flushes what the archive still buffers, so it has to come before the bytes are taken
  // from the file.
  must(to.Close());
  return file.Detach();
}

ErrorCode readChart(const ChartedReport& report, const OlderChart& chart, Ref<RDChartDefinition>& result) {
  QMMemFile file(archiveOf(report, chart));
  QMArchive from(file, QMArchive::load, &report.document());
  std::unique_ptr<RDChartDefinition> read;
  // A refused chart leaves result as it was, and the marker is not looked for, since the loader
  // need not have reached the chart's end.
  if (auto e = from.ReadObject(read)) return e;
  uint16_t next = 0;
  must(from.ReadWord(next));
  CHECK(next == kBehindChart);
  result = Ref<RDChartDefinition>::adopt(read.release());
  return 0;
}

}  // namespace

TEST_CASE("Older charts have their types, titles and bounds") {
  ChartedReport report;
  using enum ChartSubtype;
  const struct {
    uint16_t stored;
    // Empty where loading has to fail with notSupported, as for 7, whereas 1000 loads as a chart
    // of an unlisted type.
    std::optional<ChartTypes> types;
  } cases[] = {
      {0, {{ChartType::Bar, Bars}}},
      {6, {{ChartType::Bar, DeepPercentBars}}},
      {7, {}},
      {41, {{ChartType::Doughnut, Doughnut}}},
      {42, {{ChartType::Pie, Pies}}},
      {80, {{ChartType::Line, MarkedLines}}},
      {161, {{ChartType::Surface, Surface}}},
      {1000, {{ChartType::None, ChartSubtype::Unlisted}}},
  };
  for (const auto& row : cases) {
    CAPTURE(row.stored);
    Ref<RDChartDefinition> chart;
    const ErrorCode failure = readChart(report, {.type = row.stored, .minimum = 1e-15, .maximum = 90}, chart);
    CHECK(failure == (row.types ? ErrorCode() : ErrorCode(error::notSupported)));
    if (failure) continue;
    const ChartStyleSettings& style = chart->GetChartStyle()->settings;
    CHECK(style.types == *row.types);
    // The stored 1e-15 has to become exactly 0, while 90 is kept.
    CHECK(style.axis(StyleAxis::Data).minimum == 0);
    CHECK(style.axis(StyleAxis::Data).maximum == 90);
    CHECK(style.axis(StyleAxis::Data).autoScale);
    // The expected order is not the stored one, in which Series comes before Groups and Data; the
    // two "?" strings are no expected titles.
    const char* titles[] = {"Title", "Subtitle", "Footnote", "Groups", "Data", "Series"};
    for (size_t i = 0; i < kChartTitles; ++i) {
      CHECK(style.titles[i].text == titles[i]);
      CHECK_FALSE(style.titles[i].isDefault);
    }
  }
}

TEST_CASE("Older charts have a class for each kind of data") {
  ChartedReport report;
  const struct {
    OlderChart chart;
    ValueGridKind data;
    size_t conditions;
  } cases[] = {
      {{}, ValueGridKind::Group, 1},
      {{.secondLevel = 1}, ValueGridKind::Group, 2},
      {{.kind = "RDDetailChartDefinition"}, ValueGridKind::Detail, 0},
      {{.kind = "RDCrossTabChartDefinition"}, ValueGridKind::CrossTab, 1},
      {{.kind = "RDCrossTabChartDefinition", .secondLevel = 0}, ValueGridKind::CrossTab, 2},
      {{.kind = "RDOlapGridChartDefinition"}, ValueGridKind::Olap, 2},
  };
  for (const auto& row : cases) {
    Ref<RDChartDefinition> chart;
    must(readChart(report, row.chart, chart));
    must(chart->ResolveAfterLoad());
    CHECK(chart->GetDataKind() == row.data);
    CHECK(chart->GetValueGridDefinition()->GetConditionCount() == row.conditions);
  }
}
