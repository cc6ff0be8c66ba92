// The dialog that asks which member a chart shows of each dimension that is on none of its axes.
#pragma once
#include "olap/cubes/slice_condition.h"

namespace vr {

class CWnd;

// The slices are of the grid's cube. After a failure, and when the user cancels, they are as they were.
ErrorCode chooseSlicedMembers(CWnd* parent, const RDOlapGridObject&, RDOlapGridQualifyDimConditionList&);

}  // namespace vr
