// The queries of dictionaries (database/dictionary/query/).
#include "database/definition/stored_document.h"
#include "database/dictionary/query_view.h"

namespace vr {

ErrorCode DictQueryView::Create(DictStoredCatalog&, std::unique_ptr<DictView>&) {
  return QMSetError(error::notImplemented);
}

ErrorCode DBRecheckQueryFile(DBOpenedDatabase&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
