// The dialogs of the database layer: not built until there is the designer's database interface.
#include "database/access/database_dialogs.h"

namespace vr {

ErrorCode DatabaseDialogs::ChooseDatabase(CWnd*, const std::vector<DBFileFilter>&, std::string&, bool&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DatabaseDialogs::ChooseDictionary(CWnd*, std::string&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
