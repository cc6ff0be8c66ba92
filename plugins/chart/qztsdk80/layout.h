// Turns a graph into shapes. Titles, legend and labels are measured first, and the data get what is left.
#pragma once
#include <memory>

#include "plugins/chart/qztsdk80/graph.h"
#include "plugins/chart/qztsdk80/shapes.h"

namespace vr::chartEngine {

std::shared_ptr<const Layout> layOut(const ChartGraph&, double width, double height);  // points

}  // namespace vr::chartEngine
