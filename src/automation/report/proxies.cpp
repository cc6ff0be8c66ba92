#include "automation/served/proxies.h"

#include "automation/report/sort_fields.h"

namespace vr {

constexpr ProxyRow kReportRows[] = {proxyRow<RDSortFieldProxy>()};
const std::span<const ProxyRow> kReportProxies = kReportRows;

}  // namespace vr
