// A field object as its design host edits it.
#pragma once
#include "designer/host/design.h"
#include "report/objects/field_object.h"
#include "served/IDFieldObject.h"

namespace vr {

class FieldObjectDesign : public Faces<FieldObjectDesign, DesignOf<RDFieldObject>, IDFieldObject> {
 public:
  using Faces::Faces;

  // A subtotal needs a number of the records. The other two ask only whether the field can be grouped.
  One canBeSummarized() const;
  One canBeSubtotalled() const;
  One canBeGrandTotalled() const;
  Result<std::string> getFieldFormattedName() const;
  One isSummaryField() const;
  Status editSummaryField(Ready);
  One canHighlight() const;
  Status changeHighlight(Ready);
  One isFieldObjectInCrossTab() const;
  RDReportObject* getFieldObjectInCrossTabParent() const;  // null for other field objects

 private:
  RDFieldDefinition& field() const;  // E_POINTER ends the call when it is gone.
};

}  // namespace vr
