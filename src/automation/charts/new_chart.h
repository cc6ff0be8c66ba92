#pragma once
#include "automation/served/body.h"
#include "charts/chart/chart_object.h"
#include "platform/com/variant.h"

namespace vr {

// A chart of bars for the section of a report or of a group. A chart of a cross-tab shows its outermost rows;
// the others get their fields later. Other sections, kinds of data and objects end the call with
// E_INVALIDARG.
std::unique_ptr<RDChartObject> makeChart(const ServedBody& caller, RDSection&, VRGraphDataType,
                                         const VARIANT& crossTab);

}  // namespace vr
