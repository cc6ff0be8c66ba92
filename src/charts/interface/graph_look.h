// What the types of reports are to the chart engine.
#pragma once
#include "charts/chart/chart_types.h"
#include "charts/interface/graph_look_api.h"

namespace vr {

ChartTypes ReadChartTypes(const GraphLook&);

}  // namespace vr
