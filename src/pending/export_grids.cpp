// The cells of cross-tabs and OLAP grids for export libraries: not built until there are such objects.
#include "output/export/job/export_job.h"

namespace vr {

int32_t ExportJob::GetGridLayout(const ExportRecord*, const ExportGridLayoutEx**) {
  static_cast<void>(QMSetError(error::notImplemented));
  return kExportNotImplemented;
}
int32_t ExportJob::GetRecordGridLayout(const ExportGridLayout**) {
  static_cast<void>(QMSetError(error::notImplemented));
  return kExportNotImplemented;
}

}  // namespace vr
