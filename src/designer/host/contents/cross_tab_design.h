// A cross-tab, or the grid of a cube, as its design host edits it.
#pragma once
#include "designer/host/design.h"
#include "engine/grids/object/grid_object.h"
#include "served/IDCrossTabObject.h"

namespace vr {

class CrossTabDesign : public Faces<CrossTabDesign, DesignOf<RDGridObject>, IDCrossTabObject> {
 public:
  using Faces::Faces;

  Status getCursorHitInfo(int32_t xOffset, int32_t yOffset, IReportObject*& reportObject,
                          VRGridObjectCursorHitType& hit) const;
};

}  // namespace vr
