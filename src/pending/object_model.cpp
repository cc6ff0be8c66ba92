// Members of the object model that have no body yet.
#include "automation/served/waiting.h"
#include "framework/base/error.h"

namespace vr {

ErrorCode notBuiltYet() {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
