// The client's side of IDispatch: calls members of an object of which only the names, or the ids, are known.
#pragma once
#include <initializer_list>
#include <string_view>

#include "platform/com/variant.h"

namespace vr {

// The id of a member in any letter case; DISP_E_UNKNOWNNAME when it has none.
HRESULT findMember(IDispatch*, std::string_view name, int32_t& id);

// Arguments stand in the order in which the member declares them; those by reference are filled. A failure
// that the object describes answers the described status, and the description becomes the thread's error
// information.
HRESULT callMember(IDispatch*, int32_t id, uint16_t flags, std::initializer_list<Variant> args = {},
                   Variant* result = nullptr);
HRESULT callMember(IDispatch*, std::string_view name, uint16_t flags,
                   std::initializer_list<Variant> args = {}, Variant* result = nullptr);

inline HRESULT callMethod(IDispatch* object, std::string_view name, std::initializer_list<Variant> args = {},
                          Variant* result = nullptr) {
  return callMember(object, name, DISPATCH_METHOD, args, result);
}
inline HRESULT getProperty(IDispatch* object, std::string_view name, Variant& result) {
  return callMember(object, name, DISPATCH_PROPERTYGET, {}, &result);
}
inline HRESULT putProperty(IDispatch* object, std::string_view name, const Variant& value) {
  return callMember(object, name, DISPATCH_PROPERTYPUT, {value});
}

}  // namespace vr
