// Events of the report's objects, see platform/com/connection.h: notify() calls all sinks, which may unadvise
// meanwhile.
#pragma once
#include "platform/com/connection.h"

namespace vr {

using QMConnectionPoint = CConnectionPoint;

HRESULT AdvisePropertyNotifySink(IUnknown* source, IUnknown* sink, uint32_t* cookie);
HRESULT UnadvisePropertyNotifySink(IUnknown* source, uint32_t cookie);

}  // namespace vr
