// Formulas that could be evaluated for each record while it is read, but that only printing needs.
#pragma once
#include <unordered_set>

namespace vr {

class RDFieldDefinition;
class RDFormattedReport;

// Named formulas without state on which no group, sort, summary, grid, selection, alert or other formula of
// reading time rests.
std::unordered_set<const RDFieldDefinition*> FindDeferredFormulas(const RDFormattedReport&);

}  // namespace vr
