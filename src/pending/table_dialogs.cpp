// The dialogs from which tables are picked: not built until there are the database dialogs.
#include "designer/fields/add_tables.h"

namespace vr {

ErrorCode TableDialogs::ChooseDatabaseFile(CWnd*, VAddTableController&, bool&) {
  return QMSetError(error::notImplemented);
}
ErrorCode TableDialogs::RunOLAPLogOnDialog(CWnd*, VAddTableController&, bool&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
