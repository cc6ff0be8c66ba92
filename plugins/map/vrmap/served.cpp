/*
 * Carries a client's IDispatch calls to the member tables. Invoke wraps the raw arguments, sends
 * writes to putMember and other calls to callMember, and turns exceptions into status codes, since
 * none may cross a COM boundary.
 */
#include "plugins/map/vrmap/served.h"

namespace vr::maps {

ServedObject* ServedObject::from(const Variant& value) {
  const bool isObject = (value.vt == VT_DISPATCH || value.vt == VT_UNKNOWN) && value.punkVal;
  void* found = nullptr;
  if (!isObject || failed(value.punkVal->QueryInterface(kOurs, &found))) return nullptr;
  auto* object = static_cast<ServedObject*>(found);
  object->ExternalRelease();  // The caller's value holds it.
  return object;
}

void* ServedObject::findPart(const GUID& iid) {
  return iid == kOurs ? static_cast<ServedObject*>(this) : Parts::findPart(iid);
}

HRESULT ServedObject::Invoke(int32_t id, const GUID&, uint32_t, uint16_t flags, DISPPARAMS* given,
                             VARIANT* result, EXCEPINFO*, uint32_t*) try {
  if (!given) return E_POINTER;
  const Arguments arguments({given->rgvarg, given->cArgs});
  if (flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF)) {
    // A write carries just the new value, so members with an index can't be written.
    if (arguments.size() != 1) return DISP_E_BADPARAMCOUNT;
    putMember(id, arguments[0]);
    return S_OK;
  }
  Variant answered = callMember(id, arguments);
  // Swapping passes ownership of the answer to the client without a copy.
  if (result) std::swap(*result, static_cast<VARIANT&>(answered));
  return S_OK;
} catch (const COleException& e) {
  return e.status;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
} catch (...) {
  return E_FAIL;
}

bool Arguments::isOmitted(size_t i) const {
  if (i >= size()) return true;
  // IDispatch passes arguments last first: of three, argument 0 is at index 2. Automation marks
  // one left out in the middle with this error value.
  const VARIANT& given = lastFirst_[size() - 1 - i];
  return given.vt == VT_ERROR && given.scode == int32_t(DISP_E_PARAMNOTFOUND);
}

Variant Arguments::operator[](size_t i) const {
  Variant value;
  if (i < size() && failed(VariantCopyInd(&value, &lastFirst_[size() - 1 - i]))) refuse(DISP_E_BADVARTYPE);
  return value;
}

}  // namespace vr::maps
