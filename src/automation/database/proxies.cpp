#include "automation/served/proxies.h"

namespace vr {

const std::span<const ProxyRow> kDatabaseProxies;

}  // namespace vr
