/*
 * Gathers the proxy rows of areas and sections in one constant table and offers it as a span.
 */
#include "automation/served/proxies.h"

#include "automation/structure/areas.h"
#include "automation/structure/section_proxy.h"
#include "report/objects/report_object.h"

namespace vr {

constexpr ProxyRow kStructureRows[] = {proxyRow<RDAreaProxy>(), proxyRow<RDSectionProxy>()};
const std::span<const ProxyRow> kStructureProxies = kStructureRows;

}  // namespace vr
