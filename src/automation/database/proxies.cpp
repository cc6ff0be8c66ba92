/*
 * Exposes a one-row table of proxies, holding that of the database definition.
 */
#include "automation/served/proxies.h"

#include "automation/database/database_proxy.h"

namespace vr {

constexpr ProxyRow kDatabaseRows[] = {proxyRow<DBDatabaseDefinitionProxy>()};
const std::span<const ProxyRow> kDatabaseProxies = kDatabaseRows;

}  // namespace vr
