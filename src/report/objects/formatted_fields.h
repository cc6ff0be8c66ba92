// The fields that the objects of a report show, each with its format.
#pragma once
#include <vector>

#include "report/fields/field_reference.h"
#include "values/field_type.h"

namespace vr {

class RDFieldDefinition;
class RDFieldFormat;
class RDReportDefinition;
class RDReportObject;

struct FormattedField {
  RDFieldDefinition* field;
  const RDFieldFormat* format;
};
// Answers the field of a field object, or the fields in a text object.
std::vector<FormattedField> formattedFields(const RDReportObject&);

// Gives the objects and texts that show the field what its new values need, where their formats follow the
// system: an average of whole numbers needs decimals. The type is what formatTypeOf answered for the former
// ones.
void FitFormatsOf(const RDFieldDefinition&, FieldType before);

// The same for all fields that are shown, whose columns may change meanwhile.
class ShownTypes {
 public:
  explicit ShownTypes(const RDReportDefinition&);
  void FitFormats() const;

 private:
  std::vector<std::pair<FieldReference, FieldType>> before_;
};

// For one object that goes and comes back: what its fields were, and those of the objects in it if it is a
// grid.
std::vector<FieldType> shownTypesOf(RDReportObject&);
void FitFormatsOf(RDReportObject&, const std::vector<FieldType>& before);

// Answers the objects of all sections, and those that stand in grids.
std::vector<RDReportObject*> allObjects(const RDReportDefinition&);

}  // namespace vr
