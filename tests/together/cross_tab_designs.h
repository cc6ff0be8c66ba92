// What somebody does with the cross-tabs of a random report, as the designer's commands.
#pragma once
#include <memory>

#include "chance.h"

namespace vr {

class QMCommand;
class RDCrossTabObject;
class RDReportDocument;

// Null if there is nothing to do. Copies may come from any report of the main one.
std::unique_ptr<QMCommand> designCrossTab(RDReportDocument&, RDReportDocument& main, Chance&);

// Gives any of the report's cross-tabs other groups, summaries and options. Null if there is none.
std::unique_ptr<QMCommand> formatCrossTab(RDReportDocument&, Chance&);

// Gives one that was just made other groups, summaries and options.
void changeCrossTab(RDReportDocument&, RDCrossTabObject&, Chance&);

}  // namespace vr
