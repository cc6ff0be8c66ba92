// What charts and maps were drawn from: not built until there are such objects.
#include "engine/analysis/items/value_grid_snapshot.h"

#include "framework/base/error.h"

namespace vr {

ErrorCode DSValueGridSnapshot::Create(RDReportObject&, std::unique_ptr<DSValueGridSnapshot>&, bool&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSValueGridSnapshot::Load(QMTSLVStream&, RDReportObject&, Kind,
                                    std::unique_ptr<DSValueGridSnapshot>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
