// Graphs on devices.
#include "charts/interface/chart_report.h"
#include "charts/interface/graph_look.h"
#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("a chart is laid out alike at any zoom") {
  ChartReport report(typesOf(ChartSubtype::Bars), true);
  report.style.settings.title(ChartText::Title).text = "Sales";
  must(report.engine.SetDataFromChartObject(*report.chart));
  const GraphLook graph(report.style.GetGraph());
  // Measures at a zoom of so many hundredths, on a device context of its own, and then asks the
  // graph where the plot came to lie. All the calls work on the same graph, so each measurement
  // replaces the frame of the one before.
  auto frameAt = [&](uint16_t zoom) {
    CDC dc = CDC::forMeasuring();
    QMDrawContext context(dc, zoom, 100);
    report.engine.Measure(context, report.kPlace, false);
    return graph.get(chartAttribute::PlotFrame);
  };
  const ChartFrame usual = frameAt(100);
  // Makes sure that there is a real frame to compare; frames full of zeros would agree at any
  // zoom.
  CHECK(usual.top > 1000);
  for (const uint16_t zoom : {50, 200, 400}) {
    const ChartFrame frame = frameAt(zoom);
    // Rounding differs with the zoom, so the left and top edges may be off by a little: together
    // less than 100 units.
    const int difference = std::abs(frame.left - usual.left) + std::abs(frame.top - usual.top);
    CHECK(difference < 100);
  }
}

TEST_CASE("an export gets the same chart") {
  constexpr int kPixels = 384;
  ChartReport report(typesOf(ChartSubtype::Bars), true);
  report.style.settings.title(ChartText::Title).text = "Sales";
  must(report.engine.SetDataFromChartObject(*report.chart));
  auto bitmap = std::make_shared<Bitmap>(kPixels, kPixels);
  CDC dc = CDC::onBitmap(bitmap);
  // The files are compared byte for byte, so the size and the white ground have to be the same as
  // in the picture that the report makes itself.
  dc.FillSolidRect({0, 0, kPixels, kPixels}, rgb(255, 255, 255));
  REQUIRE(report.engine.DrawForExport(dc, {0, 0, kPixels, kPixels}));
  CHECK((writePng(*bitmap) == report.picture()));
  writeLook(*bitmap, "chart");
}

TEST_CASE("the legend goes where the style wants it") {
  ChartReport report(typesOf(ChartSubtype::Bars), true);
  must(report.engine.SetDataFromChartObject(*report.chart));
  CDC dc = CDC::forMeasuring();
  QMDrawContext context(dc);
  for (const auto position :
       {ChartLegendPosition::Left, ChartLegendPosition::Bottom, ChartLegendPosition::Right}) {
    // The position is handed over directly and the style of the report keeps its own. What is read
    // back can thus come from the graph alone: had the reading left the copy untouched, it would
    // show one position for all three.
    report.engine.PlaceDefaultElements(context, report.kPlace, position);
    ChartStyleSettings read = report.style.settings;
    report.engine.ReadChartStyle(read);
    CHECK(read.legendPosition == position);
  }
}

TEST_CASE("a single series shows its groups in colours of their own") {
  struct {
    ChartSubtype subtype;
    bool isSingle;
    const char* colouredBy;
  } const kCases[] = {
      {ChartSubtype::Bars, true, "groups"},
      {ChartSubtype::Bars, false, "series"},
      {ChartSubtype::Lines, true, "series"},
      {ChartSubtype::Pie, true, "series"},  // They are its slices.
  };
  for (const auto& row : kCases) {
    ChartReport report(typesOf(row.subtype));
    // No data are set here; whether there is a single series is told by the argument.
    report.engine.ApplyDataLayout(row.isSingle);
    const GraphLook graph(report.style.GetGraph());
    const bool byGroup = graph.get(chartAttribute::Colouring) == kColourByGroup;
    CHECK(std::string(byGroup ? "groups" : "series") == row.colouredBy);
    // Groups that have colours of their own need the legend to explain them, so it lists the
    // series just when the colours are not by group. Only the pie has series and groups swapped,
    // which is why its slices count as series.
    CHECK(graph.get(chartAttribute::LegendOfSeries) == !byGroup);
    CHECK(graph.get(chartAttribute::SwapSeriesAndGroups) == (row.subtype == ChartSubtype::Pie));
  }
}
