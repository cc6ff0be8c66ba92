/*
 * Tells a host what lies at a point of the grid: the kind of hit and the object there.
 */
#include "designer/host/contents/cross_tab_design.h"

namespace vr {

Status CrossTabDesign::getCursorHitInfo(int32_t x, int32_t y, IReportObject*& reportObject,
                                        VRGridObjectCursorHitType& type) const {
  const RDGridObject::Hit hit = object().GetCursorHitInfo({x, y});
  reportObject = nullptr;
  type = hit.type;
  return hand(hit.object, &reportObject);
}

}  // namespace vr
