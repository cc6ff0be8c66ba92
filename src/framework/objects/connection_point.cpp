/*
 * Connects and disconnects sinks for property changes, by passing one fixed interface id to the
 * general connection calls.
 */
#include "framework/objects/connection_point.h"

namespace vr {

HRESULT AdvisePropertyNotifySink(IUnknown* source, IUnknown* sink, uint32_t* cookie) {
  return advise(source, IPropertyNotifySink::iid, sink, cookie);
}

HRESULT UnadvisePropertyNotifySink(IUnknown* source, uint32_t cookie) {
  return unadvise(source, IPropertyNotifySink::iid, cookie);
}

}  // namespace vr
