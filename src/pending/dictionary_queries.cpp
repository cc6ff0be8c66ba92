// The blocks that describe queries to info libraries (database/dictionary/query/).
#include "database/dictionary/query/stored_query.h"

namespace vr {

ErrorCode DictStoredQuery::BuildQueryBlock(std::shared_ptr<const DictQueryBlock>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
