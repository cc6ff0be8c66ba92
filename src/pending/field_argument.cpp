// Fields as arguments of clients: not built until reports have field definitions and formulas.
#include "framework/error.h"
#include "framework/variant.h"

namespace vr {

bool ResolveItemArgument(RDReportDocument&, const VARIANT&, RDFieldDefinition*& field, bool& foundByName) {
  field = nullptr;
  foundByName = false;
  static_cast<void>(QMSetError(error::notImplemented));
  return false;
}

}  // namespace vr
