// What the types of reports are to the chart engine.
#pragma once
#include "charts/chart/chart_types.h"
#include "charts/interface/graph_look_api.h"

namespace vr {

// What a type and subtype are to the engine. Null if no graph stands for them.
struct GraphType {
  ChartTypes types;
  ChartTypeCode code;
  int16_t variant;
};
const GraphType* FindGraphType(ChartTypes);
ChartTypes ReadChartTypes(const GraphLook&);

}  // namespace vr
