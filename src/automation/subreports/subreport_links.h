// The links of a subreport: each feeds one of its parameters with a field of the report around it.
#pragma once
#include "automation/served/collection.h"
#include "automation/served/field_argument.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "served/ISubreportLink.h"
#include "served/ISubreportLinks.h"

namespace vr {

// Stands for the link that is at its position now.
class CMSubreportLink : public Faces<CMSubreportLink, ServedWrapper, ISubreportLink> {
 public:
  CMSubreportLink(RDSubreportObject& object, int32_t position) : Faces(object), position_(position) {}

  Result<RDFieldDefinition*> MainReportField() const;
  Result<RDFieldDefinition*> SubreportField() const;  // E_INVALIDARG for a link to a parameter itself

 private:
  Result<RDFieldDefinition*> fieldOf(RDFieldDefinition* (RDPromptingVarLinkItem::*)() const) const;
  int32_t position_;
};

class CMSubreportLinks : public Collection<CMSubreportLinks, ISubreportLinks> {
 public:
  explicit CMSubreportLinks(RDSubreportObject& object) : Collection(object) {}

  int32_t Count() const;
  Result<Kept<CMSubreportLink>> Item(int32_t position) const;
  // A field of the subreport gets a parameter of its own, and the subreport selects by it. A parameter is fed
  // as it is.
  Result<Kept<CMSubreportLink>> Add(Ready, const FieldArgument& mainReportField,
                                    const VARIANT& subreportField);
  Status Delete(Ready, int32_t position);

 private:
  RDSubreportObject& object() const { return about<RDSubreportObject>(); }
};

}  // namespace vr
