#include "automation/served/proxies.h"

namespace vr {

// This folder has none: links are ServedWrappers, and objects/proxies.cpp has the row of subreport objects.
const std::span<const ProxyRow> kSubreportProxies;

}  // namespace vr
