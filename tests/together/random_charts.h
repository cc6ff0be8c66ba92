// What a person does to charts in the designer, with its expert's choices and its commands. Each answers null
// if there is nothing to do.
#pragma once
#include <memory>

#include "chance.h"

namespace vr {

class QMCommand;
class RDFieldDefinition;
class RDReportDefinition;
class RDReportDocument;
class RDSection;

// "sales.name" or "@Letters". A subreport, which lacks the formulas, has another.
RDFieldDefinition& fieldOfShop(const RDReportDefinition&, std::string_view name);

// One in which totals, charts and cross-tabs have values.
RDSection& anySectionForTotals(const RDReportDefinition&, Chance&);

std::unique_ptr<QMCommand> insertChart(RDReportDocument&, Chance&);
std::unique_ptr<QMCommand> changeChart(RDReportDocument&, Chance&);  // with the Chart Expert
std::unique_ptr<QMCommand> moveChart(RDReportDocument&, Chance&);    // as a drag does
std::unique_ptr<QMCommand> copyChart(RDReportDocument&, Chance&);

}  // namespace vr
