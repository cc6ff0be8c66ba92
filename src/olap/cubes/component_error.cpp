/*
 * Wraps a failed COM call as one of our errors, with the component's description as its cause.
 */
#include "olap/cubes/component_error.h"

#include "framework/objects/automation_error.h"

namespace vr {

ErrorCode setComponentError(ErrorCode code, HRESULT status, std::string text) {
  return QMSetErrorWithCause(code, QMErrorInfo::Create(error::oleError, {}, TakeDescription(status)),
                             std::move(text));
}

}  // namespace vr
