/*
 * Calls members through IDispatch for callers who have a name or an id. A call by name first looks
 * up the id and then takes the same path as a call by id, which lays out the arguments and turns a
 * described exception into the thread's error information.
 */
#include "platform/com/dispatch.h"

#include "platform/base/text.h"
#include "platform/com/error_info.h"

namespace vr {

HRESULT findMember(IDispatch* object, std::string_view name, int32_t& id) {
  id = DISPID_UNKNOWN;
  if (!object) return E_POINTER;
  std::u16string wide = toUtf16(name);
  const char16_t* names[] = {wide.c_str()};
  return object->GetIDsOfNames(GUID(), names, 1, 0, &id);
}

HRESULT callMember(IDispatch* object, int32_t id, uint16_t flags, std::initializer_list<Variant> args,
                   Variant* result) {
  if (!object) return E_POINTER;
  // Invoke expects the last argument first: {a, b} becomes [b, a]. These are shallow copies that
  // nothing here frees.
  std::vector<VARIANT> reversed(std::rbegin(args), std::rend(args));  // borrowed from the caller
  int32_t valueName = DISPID_PROPERTYPUT;  // The value of a put is a named argument, the only one here.
  bool puts = flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF);
  DISPPARAMS given{reversed.data(), puts ? &valueName : nullptr, uint32_t(reversed.size()), puts};
  EXCEPINFO exception{};
  HRESULT status =
      object->Invoke(id, GUID(), 0, flags, &given, result ? result->out() : nullptr, &exception, nullptr);
  if (status != DISP_E_EXCEPTION) return status;
  Bstr source = Bstr::adopt(exception.source), description = Bstr::adopt(exception.description),
       helpFile = Bstr::adopt(exception.helpFile);
  // A failure in scode replaces DISP_E_EXCEPTION as the answer; an scode of 0 leaves it.
  return raiseError(failed(exception.scode) ? exception.scode : status,
                    {GUID(), description.text(), source.text(), helpFile.text(), exception.helpContext});
}

HRESULT callMember(IDispatch* object, std::string_view name, uint16_t flags,
                   std::initializer_list<Variant> args, Variant* result) {
  int32_t id;
  if (HRESULT h = findMember(object, name, id); failed(h)) return h;
  return callMember(object, id, flags, args, result);
}

}  // namespace vr
