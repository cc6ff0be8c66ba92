/*
 * Finds the fields that objects show and refits their formats when the type of the values changes.
 * formattedFields looks into one object, and withObjectsInside adds those in a grid, so that
 * allObjects reaches both. Callers either name a field and its former type, or note the types
 * first, with ShownTypes or shownTypesOf, and fit the formats after the change. The list from
 * shownTypesOf has no field names: it is matched by position, so both walks must run in the same
 * order.
 */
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

// The answer points into the object and its elements, so it should not outlive a change to them.
// An object that is neither a field object nor a text gives an empty list.
std::vector<FormattedField> formattedFields(const RDReportObject& object) {
  if (object.IsFieldObject()) return {{object.GetFieldDefinition(), object.GetFieldFormat()}};
  std::vector<FormattedField> fields;
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object))
    for (const RDFieldElement* element : text->GetFieldElements())
      fields.push_back({element->GetFieldDefinition(), &element->GetFieldFormat()});
  return fields;
}

static void fitFormats(RDReportObject& object, const RDFieldDefinition& field, FieldType before) {
  if (auto* shown = dynamic_cast<RDFieldObject*>(&object); shown && shown->GetFieldDefinition() == &field)
    shown->FitFormat(before);
  const auto* text = dynamic_cast<const RDTextObject*>(&object);
  for (RDFieldElement* element : text ? text->GetFieldElements() : std::vector<RDFieldElement*>()) {
    // An element hands out its format for reading, so a copy is fitted and set back.
    RDFieldFormat format = element->GetFieldFormat();
    if (element->GetFieldDefinition() != &field) continue;
    fitFormat(format, before, formatTypeOf(field));
    element->SetFieldFormat(format);
  }
}

// Compares format types rather than value types, which lets a change from whole numbers to others
// count although both are numbers.
void FitFormatsOf(const RDFieldDefinition& field, FieldType before) {
  const RDReportDefinition* report = field.GetReportDefinition();
  if (!report || formatTypeOf(field) == before) return;
  for (RDReportObject* object : allObjects(*report)) fitFormats(*object, field, before);
}

static std::vector<RDReportObject*> withObjectsInside(RDReportObject& object) {
  std::vector<RDReportObject*> objects{&object};
  if (const auto* grid = dynamic_cast<const GridContents*>(&object))
    grid->ForEachObject([&](RDReportObject& inside) { objects.push_back(&inside); });
  return objects;
}

std::vector<FieldType> shownTypesOf(RDReportObject& object) {
  std::vector<FieldType> types;
  // A shown entry without a field still takes a place, as Unknown. Otherwise all later types would
  // move up and meet the wrong fields.
  for (const RDReportObject* one : withObjectsInside(object))
    for (const FormattedField& shown : formattedFields(*one))
      types.push_back(shown.field ? formatTypeOf(*shown.field) : FieldType::Unknown);
  return types;
}

void FitFormatsOf(RDReportObject& object, const std::vector<FieldType>& before) {
  size_t place = 0;
  for (RDReportObject* one : withObjectsInside(object))
    for (const FormattedField& shown : formattedFields(*one)) {
      // Ends early if the object now shows more fields than were noted. The place moves on for
      // entries without a field too, as in shownTypesOf.
      if (place == before.size()) return;
      const FieldType type = before[place++];
      if (shown.field && formatTypeOf(*shown.field) != type) fitFormats(*one, *shown.field, type);
    }
}

ShownTypes::ShownTypes(const RDReportDefinition& report) {
  for (const RDReportObject* object : allObjects(report))
    for (const FormattedField& shown : formattedFields(*object))
      if (shown.field &&
          std::ranges::none_of(before_, [&](auto& known) { return known.first.Is(shown.field); }))
        before_.emplace_back(FieldReference(nullptr, shown.field, CountedAs::Nothing),
                             formatTypeOf(*shown.field));
}

void ShownTypes::FitFormats() const {
  // The reference may have become empty since the types were noted; such a field is passed over.
  for (const auto& [field, type] : before_)
    if (field) FitFormatsOf(*field, type);
}

// Each grid comes before the objects in it. The pointers are a snapshot, to be used before objects
// are removed.
std::vector<RDReportObject*> allObjects(const RDReportDefinition& report) {
  std::vector<RDReportObject*> objects;
  for (const RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects())
      for (RDReportObject* one : withObjectsInside(*object)) objects.push_back(one);
  return objects;
}

}  // namespace vr
