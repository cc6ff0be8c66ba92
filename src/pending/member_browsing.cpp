// The dialog with the members of a cube's dimension.
#include "designer/common/browse_field.h"

namespace vr {

ErrorCode browseMembers(CWnd*, RDOLAPDatabaseFieldDefinition&, MemberBrowsing) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
