// What a data source keeps in its report's file. Until it can be loaded, nothing waits there.
#include "engine/datasources/data_source.h"

namespace vr {

DSTotallerBase* DSDataSource::EnsureTotaller() {
  return totaller_.get();
}

ErrorCode DSDataSource::LoadSavedRecords(DSReadProgressListener*) {
  return 0;
}

ErrorCode DSDataSource::LoadTSLV(QMTSLVStream&, bool) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
