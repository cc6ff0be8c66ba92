/*
 * Draws bar charts on pages of two by four, checks each layout for faults and writes the pages to
 * a PDF. The loops give 12 and 6 charts and the single series one more, so 19 charts fill three
 * pages.
 */
#include "charts.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;
namespace attribute = vr::chartAttribute;

TEST_CASE("bars to look at") {
  ChartPages pages(2, 4);
  auto show = [&](const ChartGraph& graph) {
    CHECK(pages.add(graph) == "");
  };
  for (int16_t black : {0, 1})
    for (BarChart subtype : {BarChart::SideBySide, BarChart::Stacked, BarChart::Percent})
      for (int16_t depth : {0, 1}) {
        ChartGraph graph = salesGraph({ChartKind::Bar, int16_t(subtype)});
        graph.set(attribute::BlackAndWhite, black);
        graph.set(attribute::DepthEffect, depth);
        show(graph);
      }
  // One graph is changed and shown three times, so settings add up: the later two keep the value
  // labels and the legend at the bottom.
  for (int16_t vertical : {0, 1}) {
    ChartGraph graph = salesGraph({ChartKind::Bar, int16_t(BarChart::SideBySide)});
    graph.set(attribute::IsVertical, vertical);
    graph.set(attribute::ShowValueLabels, {.value = 1});
    graph.set(attribute::ValueLabel, kLabelValue);
    graph.set(attribute::LegendPlace, kLegendBottom);
    show(graph);
    graph.set(attribute::Type, {ChartKind::Bar, int16_t(BarChart::SecondSideBySide)});
    graph.titles[size_t(Title::SecondData)] = "Second axis";
    show(graph);
    graph.set(attribute::Type, {ChartKind::Bar, int16_t(BarChart::SecondStackedApart)});
    show(graph);
  }
  // The empty braces are a group without a value, beside a negative one.
  ChartGraph single = graphOf({ChartKind::Bar, int16_t(BarChart::SideBySide)}, {{12, -5, 7, {}, 9}});
  useSingleSeries(single);
  show(single);
  pages.writeTo("bars");
}
