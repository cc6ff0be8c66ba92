// The remembered values of stored procedures: not built until a report's definition has real tables.
#include "database/access/remembered_parameters.h"

namespace vr {

ErrorCode SyncStoredProcParams(DBConnectionRecord&, std::string_view, DBParamList&, const DBParameterSync&) {
  return QMSetError(error::notImplemented);
}
ErrorCode RemoveStoredProcParamSet(DBConnectionRecord&, std::string_view) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
