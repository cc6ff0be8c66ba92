// The values of an OLAP grid, for those who show it.
#pragma once
#include "framework/base/error.h"
#include "framework/base/ref.h"

namespace vr {

class DSRecordReader;
class DSValueGrid;
class RDOlapGridObject;

// The values for the slices at the reader's record. They are read from the cube when they are first wanted.
ErrorCode GetOlapGridValues(DSRecordReader&, RDOlapGridObject&, Ref<DSValueGrid>&);

}  // namespace vr
