// The explorer's dialog: not built yet, though its session is there.
#include "designer/database/explorer/window/run_explorer.h"

namespace vr {

ErrorCode RunDataExplorer(CWnd*, DataExplorerChoice&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
