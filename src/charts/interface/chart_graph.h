// A graph of the chart engine. Styles that look alike share it, and the last one frees it.
// The bodies lie beside those of DSChartInterface.
#pragma once
#include "framework/base/ref.h"

namespace vr {

class DSChartInterface;
struct ChartGraph;

class RDChartGraphHolder : public QMRefObject {
 public:
  RDChartGraphHolder(Ref<DSChartInterface>, ChartGraph*);  // takes the graph over
  RDChartGraphHolder(const RDChartGraphHolder&) = delete;
  ~RDChartGraphHolder() override;

  DSChartInterface& GetInterface() const { return *engine_; }
  ChartGraph* GetGraph() const { return graph_; }
  ChartGraph*& GetSlot() { return graph_; }  // The engine's dialogs may put another graph there.

 private:
  Ref<DSChartInterface> engine_;
  ChartGraph* graph_;
};

}  // namespace vr
