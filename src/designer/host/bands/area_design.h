// An area as its design host edits it.
#pragma once
#include "designer/host/design.h"
#include "report/bands/areas.h"
#include "served/IDArea.h"

namespace vr {

class AreaDesign : public Faces<AreaDesign, DesignOf<RDArea>, IDArea> {
 public:
  using Faces::Faces;

  Status showHideArea(Ready);
};

}  // namespace vr
