// The answer of members that have no status: it ends the call.
#pragma once
#include "automation/served/body.h"

namespace vr {

struct NotBuilt {
  template <class T>
  operator T() const {
    refuse(QMSetError(error::notImplemented));
    return T();
  }
};

}  // namespace vr
