/*
 * Frees the graph through the engine interface, which the holder keeps alive until then.
 */
#include "charts/interface/chart_graph.h"

#include "charts/interface/chart_interface.h"

namespace vr {

RDChartGraphHolder::~RDChartGraphHolder() {
  engine_->FreeGraph(graph_);
}

}  // namespace vr
