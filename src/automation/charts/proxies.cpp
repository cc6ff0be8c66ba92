/*
 * Lists the proxy class that serves chart objects with its type, and offers that table as a span.
 */
#include "automation/served/proxies.h"

#include "automation/charts/chart_object_proxy.h"
#include "model/library.h"
#include "report/bands/section.h"
#include "report/fields/field_definition.h"

namespace vr {

constexpr ProxyRow kChartRows[] = {proxyRow<RDChartObjectProxy>(&typeGraphObject)};
const std::span<const ProxyRow> kChartProxies = kChartRows;

}  // namespace vr
