/*
 * Refuses the choice of sliced members and leaves the caller's condition list unchanged.
 */
#include "designer/experts/chart/sliced_members.h"

namespace vr {

ErrorCode chooseSlicedMembers(CWnd*, const RDOlapGridObject&, RDOlapGridQualifyDimConditionList&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
