// Failures of the OLAP component as errors of ours.
#pragma once
#include <string>

#include "framework/base/error.h"

namespace vr {

// Answers the code, caused by what the component tells of the call that just failed.
ErrorCode setComponentError(ErrorCode, HRESULT, std::string text = {});

}  // namespace vr
