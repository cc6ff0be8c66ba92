// Any text that is read as a graph can be written again, laid out and drawn. The first bytes say how much
// data the graph has.
#include "platform/draw/dc.h"
#include "plugins/chart/qztsdk80/drawing.h"
#include "plugins/chart/qztsdk80/graph_file.h"
#include "plugins/chart/qztsdk80/layout.h"

using namespace vr;
using namespace vr::chartEngine;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 2) return 0;
  const int series = data[0] % 9, groups = data[1] % 20;
  ChartGraph graph;
  if (!readGraph({reinterpret_cast<const char*>(data) + 2, size - 2}, graph)) return 0;
  ChartGraph again;
  if (!readGraph(writeGraph(graph), again) || again.attributes != graph.attributes ||
      again.titles != graph.titles)
    __builtin_trap();
  for (int s = 0; s < series; ++s)
    for (int g = 0; g < groups; ++g) graph.values.set(s, g, data[size_t(s * 20 + g) % size] - 100.);
  graph.info.series = int16_t(series);
  graph.info.groups = int16_t(groups);
  graph.seriesLabels.assign(size_t(series), "Series");
  graph.groupLabels.assign(size_t(groups), "A group");
  CDC dc = CDC::forMeasuring();
  drawLayout(*layOut(graph, 300, 200), dc, {0, 0, 400, 267});
  return 0;
}
