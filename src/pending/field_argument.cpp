// Fields as arguments of clients: not built until reports have field definitions and formulas.
#include "framework/base/error.h"
#include "framework/base/variant.h"

namespace vr {

bool ResolveItemArgument(RDReportDocument&, const VARIANT&, RDFieldDefinition*& field, bool& foundByName) {
  field = nullptr;
  foundByName = false;
  static_cast<void>(QMSetError(error::notImplemented));
  return false;
}

}  // namespace vr
