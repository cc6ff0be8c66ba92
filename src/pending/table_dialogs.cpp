// The dialog from which cubes are picked, to be read as tables.
#include "designer/fields/add_tables.h"

namespace vr {

ErrorCode TableDialogs::RunOLAPLogOnDialog(CWnd*, VAddTableController&, bool&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
