/*
 * Gives the proxy of parameter fields its row, offered as the span `kParameterProxies`.
 */
#include "automation/served/proxies.h"

#include "automation/parameters/parameter_field.h"

namespace vr {

constexpr ProxyRow kParameterRows[] = {proxyRow<RDPromptingVarFieldDefinitionProxy>()};
const std::span<const ProxyRow> kParameterProxies = kParameterRows;

}  // namespace vr
