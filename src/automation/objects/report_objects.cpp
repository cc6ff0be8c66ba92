/*
 * Finds one object of a section, by name or by position.
 */
#include "automation/objects/report_objects.h"

#include "framework/base/text.h"
#include "report/objects/report_object.h"

namespace vr {

Result<RDReportObject*> CMReportObjects::Item(const VARIANT& which) const {
  const auto& objects = section().GetObjects();
  // What is neither text nor an integer counts as position 0.
  if (!IsVariantString(which)) return itemOf(objects, IsVariantInteger(which) ? VariantToLong(which) : 0);
  const std::string name = VariantToString(which);
  // The first match in drawing order wins.
  for (auto& object : objects)
    if (equalInAnyCase(object->GetName(), name)) return object.get();
  return DISP_E_BADINDEX;
}

}  // namespace vr
