// The queries of dictionaries (database/dictionary/query/).
#include "database/dictionary/query_view.h"

namespace vr {

ErrorCode DictQueryView::Create(DictStoredCatalog&, std::unique_ptr<DictView>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
