// What a person does to charts and cross-tabs in the designer, with its experts' choices and its commands.
// Each answers null if there is nothing to do.
#pragma once
#include <memory>

#include "chance.h"

namespace vr {

class QMCommand;
class RDFieldDefinition;
class RDReportDefinition;
class RDReportDocument;

// "sales.name" or "@Letters". A subreport, which lacks the formulas, has another.
RDFieldDefinition& fieldOfShop(const RDReportDefinition&, std::string_view name);

std::unique_ptr<QMCommand> insertChart(RDReportDocument&, Chance&);
std::unique_ptr<QMCommand> changeChart(RDReportDocument&, Chance&);  // with the Chart Expert
std::unique_ptr<QMCommand> moveChart(RDReportDocument&, Chance&);    // as a drag does
std::unique_ptr<QMCommand> copyChart(RDReportDocument&, Chance&);
std::unique_ptr<QMCommand> formatCrossTab(RDReportDocument&, Chance&);

}  // namespace vr
