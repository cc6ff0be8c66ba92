// A chart of the sales of four regions in six months, for the dialogs to edit.
#pragma once
#include "charts/interface/graph_look_api.h"

namespace vr {

struct SampleChart {
  ChartGraph* graph;
  GraphLook look() const { return GraphLook(graph); }

  explicit SampleChart(ChartTypeCode = {ChartKind::Bar, int16_t(BarChart::SideBySide)});
  ~SampleChart() { chartBridge::FreeGraphPtr(graph); }
  SampleChart(const SampleChart&) = delete;
  std::string file() const;  // all that the graph holds
};

}  // namespace vr
