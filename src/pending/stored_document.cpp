// The files of dictionaries and queries, as a report's database opens and embeds them: not built until there
// are catalogs.
#include "database/definition/stored_document.h"

namespace vr {

ErrorCode DBDescribeStoredDocument(const DBOpenedDatabase&, DBStoredDocument&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DBOpenStoredDocument(DBOpenedDatabase&, const std::string&, const std::string&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DBOpenEmbeddedQuery(DBOpenedDatabase&, std::span<const std::string>) {
  return QMSetError(error::notImplemented);
}
ErrorCode DBRecheckQueryFile(DBOpenedDatabase&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
