// What the objects of a report show, with its formats.
#pragma once
#include <vector>

namespace vr {

class RDFieldDefinition;
class RDFieldFormat;
class RDReportDefinition;
class RDReportObject;

struct FormattedField {
  RDFieldDefinition* field;
  const RDFieldFormat* format;
};
std::vector<FormattedField> formattedFields(const RDReportObject&);  // its own field, or those in its text

// Answers the objects of all sections, and those that stand in grids.
std::vector<RDReportObject*> allObjects(const RDReportDefinition&);

}  // namespace vr
