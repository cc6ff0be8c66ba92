#include "plugins/export/common/failure.h"

namespace vr {
namespace {

ErrorCode errorOf(ExportCode code) {
  switch (code) {
    case kExportNotImplemented:
    case kExportMissing: return error::notImplemented;
    case kExportNoMemory: return error::memoryFull;
    case kExportDiskFull: return error::diskFull;
    case kExportCancelled: return error::userCancelled;
    default: return error::notSupported;
  }
}

}  // namespace

ExportFailure::ExportFailure(ExportCode code)
    : runtime_error(resourceText(errorOf(code).value)), code(code) {}

}  // namespace vr
