/*
 * Collects the seven proxy classes for fields in one constant table and offers it to other code as
 * a span.
 */
#include "automation/served/proxies.h"

#include "automation/fields/formula_proxies.h"
#include "automation/fields/plain_fields.h"
#include "automation/fields/summary_proxies.h"

namespace vr {

constexpr ProxyRow kFieldRows[] = {
    proxyRow<RDDatabaseFieldDefinitionProxy>(),      proxyRow<RDFormulaFieldDefinitionProxy>(),
    proxyRow<RDSpecialVarFieldDefinitionProxy>(),    proxyRow<RDGroupNameFieldDefinitionProxy>(),
    proxyRow<RDSQLExpressionFieldDefinitionProxy>(), proxyRow<RDSummaryFieldDefinitionProxy>(),
    proxyRow<RDRunningTotalFieldDefinitionProxy>()};
// The span owns nothing; it points at the static array above, which lasts as long as the program.
const std::span<const ProxyRow> kFieldProxies = kFieldRows;

}  // namespace vr
