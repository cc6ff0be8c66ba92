#include "report/objects/formatted_fields.h"

#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/system_formats.h"
#include "report/needs/grids.h"
#include "report/objects/field_object.h"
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

void FitFormatsOf(const RDFieldDefinition& field, FieldType before) {
  const RDReportDefinition* report = field.GetReportDefinition();
  const FieldType type = formatTypeOf(field);
  if (!report || type == before) return;
  for (RDReportObject* object : allObjects(*report)) {
    if (auto* shown = dynamic_cast<RDFieldObject*>(object); shown && shown->GetFieldDefinition() == &field)
      shown->FitFormat(before);
    const auto* text = dynamic_cast<const RDTextObject*>(object);
    for (RDFieldElement* element : text ? text->GetFieldElements() : std::vector<RDFieldElement*>()) {
      RDFieldFormat format = element->GetFieldFormat();
      if (element->GetFieldDefinition() != &field || !format.common->useSystemDefaults) continue;
      takeSystemFormat(format, type);
      element->SetFieldFormat(format);
    }
  }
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
