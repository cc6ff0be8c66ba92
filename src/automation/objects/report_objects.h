// The objects of one section, in the order in which they are drawn.
#pragma once
#include "automation/served/collection.h"
#include "report/bands/section.h"
#include "served/IReportObjects.h"

namespace vr {

class CMReportObjects : public Collection<CMReportObjects, IReportObjects> {
 public:
  using Collection::Collection;  // Made for its section.

  int32_t Count() const { return section().GetObjects().GetSize(); }
  Result<RDReportObject*> Item(const VARIANT& positionOrName) const;
  RDSection* Parent() const { return &section(); }

 private:
  RDSection& section() const { return about<RDSection>(); }
};

}  // namespace vr
