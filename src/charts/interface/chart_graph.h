// A graph of the chart engine. Styles that look alike share it, and the last one frees it.
#pragma once
#include <memory>

#include "framework/base/ref.h"

namespace vr {

class DSChartInterface;
struct ChartGraph;

class RDChartGraphHolder : public QMRefObject {
 public:
  // Takes the graph over.
  RDChartGraphHolder(std::shared_ptr<DSChartInterface> engine, ChartGraph* graph)
      : engine_(std::move(engine)), graph_(graph) {}
  RDChartGraphHolder(const RDChartGraphHolder&) = delete;
  ~RDChartGraphHolder() override;

  DSChartInterface& GetInterface() const { return *engine_; }
  ChartGraph* GetGraph() const { return graph_; }
  ChartGraph*& GetSlot() { return graph_; }  // The engine's dialogs may put another graph there.

 private:
  std::shared_ptr<DSChartInterface> engine_;
  ChartGraph* graph_;
};

}  // namespace vr
