// A member that belongs to a later package. It answers "Not implemented.", and stands in the body as
//
//   static constexpr Waiting SetReportFormatStyle{};
#pragma once
#include "platform/base/error.h"

namespace vr {

struct Waiting {};
ErrorCode notBuiltYet();  // src/pending/object_model.cpp

}  // namespace vr
