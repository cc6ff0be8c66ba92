// What an opened database asks of things that are not built yet: the documents of dictionaries and queries,
// and the prompting for parameters.
#include "database/access/read/field_services.h"

namespace vr {

ErrorCode DBOpenedDatabase::SetDocument(DictDocument*) {
  return QMSetError(error::notImplemented);
}
ErrorCode DBOpenedDatabase::CheckDocumentFields() {
  return QMSetError(error::notImplemented);
}
ErrorCode DBOpenedDatabase::RemapDocumentFields() {
  return QMSetError(error::notImplemented);
}
ErrorCode DBDefResolveDocumentField(DBOpenedDatabase&, std::string_view, DBFieldHandle&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
