// The chart that a dialog edits: a copy of the caller's graph, which all pages and the preview share.
#pragma once
#include <functional>
#include <memory>

#include "charts/interface/graph_look_api.h"

namespace vr::chartDialogs {

struct GraphDeleter {
  void operator()(ChartGraph* graph) const { chartBridge::FreeGraphPtr(graph); }
};
using OwnGraph = std::unique_ptr<ChartGraph, GraphDeleter>;

class EditedChart {
 public:
  // AllocDrawEnvPtr does nothing with its arguments. All callers pass 0, 0.
  explicit EditedChart(ChartGraph* original)
      : graph_(chartBridge::Clone_TIFFGraph(original)), drawing_(chartBridge::AllocDrawEnvPtr(0, 0)) {}
  ~EditedChart() { chartBridge::FreeDrawEnvPtr(drawing_); }
  EditedChart(const EditedChart&) = delete;

  ChartGraph* graph() const { return graph_.get(); }  // null: it could not be copied
  ChartDrawing* drawing() const { return drawing_; }
  GraphLook look() const { return GraphLook(graph()); }
  ChartTypeCode type() const { return look().type(); }
  ChartGraph* release() { return graph_.release(); }  // The graph is the caller's from now on.

  ChartElement selected;            // in the report, before the dialog opened; or none
  std::function<void()> onChanged;  // Whoever changes the chart calls it.

 private:
  OwnGraph graph_;
  ChartDrawing* drawing_;
};

}  // namespace vr::chartDialogs
