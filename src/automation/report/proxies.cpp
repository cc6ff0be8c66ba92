/*
 * Offers the sort field proxy as a table of one row, reached through a span.
 */
#include "automation/served/proxies.h"

#include "automation/report/sort_fields.h"
#include "report/fields/field_definition.h"

namespace vr {

constexpr ProxyRow kReportRows[] = {proxyRow<RDSortFieldProxy>()};
const std::span<const ProxyRow> kReportProxies = kReportRows;

}  // namespace vr
