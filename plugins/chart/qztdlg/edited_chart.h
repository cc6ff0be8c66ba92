// The chart that a dialog edits: a copy of the caller's graph, which all pages and the preview share.
#pragma once
#include <functional>

#include "charts/interface/graph_look_api.h"

namespace vr::chartDialogs {

class EditedChart {
 public:
  explicit EditedChart(ChartGraph* original)
      : graph_(chartBridge::Clone_TIFFGraph(original)), drawing_(chartBridge::AllocDrawEnvPtr(0, 0)) {}
  ~EditedChart() {
    chartBridge::FreeGraphPtr(graph_);
    chartBridge::FreeDrawEnvPtr(drawing_);
  }
  EditedChart(const EditedChart&) = delete;

  ChartGraph* graph() const { return graph_; }  // null: it could not be copied
  ChartDrawing* drawing() const { return drawing_; }
  GraphLook look() const { return GraphLook(graph_); }
  ChartTypeCode type() const { return look().type(); }
  ChartGraph* release() { return std::exchange(graph_, nullptr); }  // It is the caller's now.

  ChartElement selected;            // which the user had selected in the chart; or none
  std::function<void()> onChanged;  // Whoever changes the chart calls it.

 private:
  ChartGraph* graph_;
  ChartDrawing* drawing_;
};

}  // namespace vr::chartDialogs
