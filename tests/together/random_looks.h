// How a random report decides about its pages by formulas, and texts that hold fields.
#pragma once
#include <string>

#include "chance.h"
#include "report/formats/section_options.h"

namespace vr {

class RDReportDefinition;
class RDSection;

// A formula decides for each record about one of the section's options.
void decideByFormula(RDSection&, SectionOption, const char* formula);

// One of the fields has another colour where the total, such as "Sum ({sales.pieces})", is large.
void colourByTotal(RDReportDefinition&, const std::string& total, Chance&);

// Conditions hide some sections and objects for some records. Answers which conditions.
std::string hideRandomly(RDReportDefinition&, Chance&);

void addRandomLooks(RDReportDefinition&, Chance&);

}  // namespace vr
