// Data sources in the archives of older reports, and the values of parameter fields.
#include "engine/datasources/source_file.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

template <class... Arguments>
ErrorCode notBuilt(Arguments...) {
  return QMSetError(error::notImplemented);
}

}  // namespace

ErrorCode readArchivedSource(QMArchive&, RDFormattedReport&, DSDataSourceAnalysis&,
                             std::unique_ptr<DSDataSourceBase>&) {
  return notBuilt();
}

}  // namespace vr
