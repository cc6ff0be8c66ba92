// The dialog with the members of a cube's dimension.
#include "designer/olap/expert/dimension_dialog.h"

namespace vr {

bool askForMember(CWnd*, RDOlapDimensionFieldDefinition&, std::string&, const RDOlapDimensionSelection*,
                  bool) {
  static_cast<void>(QMSetError(error::notImplemented));
  return false;
}

}  // namespace vr
