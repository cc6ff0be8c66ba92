// How a random report decides about its pages by formulas, and texts that hold fields.
#pragma once
#include "chance.h"

namespace vr {

class RDReportDefinition;

void addRandomLooks(RDReportDefinition&, Chance&);

}  // namespace vr
