/*
 * Puts the proxy class of alerts into a table of rows.
 */
#include "automation/served/proxies.h"

#include "automation/alerts/alerts.h"

namespace vr {

constexpr ProxyRow kAlertRows[] = {proxyRow<RDReportAlertProxy>()};
const std::span<const ProxyRow> kAlertProxies = kAlertRows;

}  // namespace vr
