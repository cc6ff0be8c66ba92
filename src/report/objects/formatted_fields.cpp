#include "report/objects/formatted_fields.h"

#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/needs/grids.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"

namespace vr {

std::vector<FormattedField> formattedFields(const RDReportObject& object) {
  if (object.IsFieldObject()) return {{object.GetFieldDefinition(), object.GetFieldFormat()}};
  std::vector<FormattedField> fields;
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object))
    for (const RDFieldElement* element : text->GetFieldElements())
      fields.push_back({element->GetFieldDefinition(), &element->GetFieldFormat()});
  return fields;
}

std::vector<RDReportObject*> allObjects(const RDReportDefinition& report) {
  std::vector<RDReportObject*> objects;
  for (const RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects()) {
      objects.push_back(object.get());
      if (const auto* grid = dynamic_cast<const GridContents*>(object.get()))
        grid->ForEachObject([&](RDReportObject& inside) { objects.push_back(&inside); });
    }
  return objects;
}

}  // namespace vr
