// Objects as events and notices hand them to clients.
#pragma once
#include <iterator>

#include "platform/com/safe_array.h"

namespace vr {

// An array of one dimension, with a reference to each object. The list holds pointers to them.
template <class List>
HRESULT makeObjectArray(const List& objects, VARIANT* out) {
  const SAFEARRAYBOUND bound{uint32_t(std::size(objects)), 0};
  Variant array;
  array.parray = SafeArrayCreate(VT_DISPATCH, 1, &bound);
  if (!array.parray) return E_OUTOFMEMORY;
  array.vt = VT_ARRAY | VT_DISPATCH;
  int32_t place = 0;
  for (const auto& object : objects) {
    IDispatch* const face = object->GetIDispatch(/*addRef=*/false);
    if (!face) return E_OUTOFMEMORY;
    if (const HRESULT h = SafeArrayPutElement(array.parray, &place, face); failed(h)) return h;
    ++place;
  }
  std::swap<VARIANT>(*out, array);
  return S_OK;
}

}  // namespace vr
