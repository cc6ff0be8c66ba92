// The files of dictionaries and queries.
#include "database/dictionary/document.h"

namespace vr {

ErrorCode DictCatalog::OpenFile(const std::string&, const std::string&, std::shared_ptr<DictCatalog>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
