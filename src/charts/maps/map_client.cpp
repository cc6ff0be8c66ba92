/*
 * Passes calls to the map control's objects and brings its events back to the client. A failed
 * member call becomes a COleException, whereas a failed creation gives a null pointer. Invoke
 * unpacks an event's arguments, hands them to the virtual handlers of MapEvents and stores their
 * answers through the references that came with the event.
 */
#include "charts/maps/map_client.h"

#include <mutex>

#include "platform/base/error.h"
#include "platform/com/dispatch.h"
#include "platform/system/library.h"

namespace vr {

Variant callMapObject(IDispatch* object, int32_t member, std::initializer_list<Variant> arguments) {
  Variant result;
  const HRESULT status =
      callMember(object, member, DISPATCH_METHOD | DISPATCH_PROPERTYGET, arguments, &result);
  if (failed(status)) throw COleException(status);
  return result;
}

void putMapProperty(IDispatch* object, int32_t member, const Variant& value) {
  const HRESULT status = callMember(object, member, DISPATCH_PROPERTYPUT, {value});
  if (failed(status)) throw COleException(status);
}

ComPtr<IDispatch> createMapObject(const GUID& objectClass) {
  using mapControl::CreateMapObject;
  // Calls may come from several threads, so testing, loading and looking up the entry happen under
  // one lock; the creation itself runs outside it.
  static std::mutex loading;
  static Library library;  // stays loaded, as objects of its classes may live anywhere
  CreateMapObject* create;
  {
    std::lock_guard lock(loading);
    if (!library) library = Library(mapControl::kLibrary);
    create = library ? library.entry<CreateMapObject>(mapControl::kCreateEntry) : nullptr;
  }
  ComPtr<IDispatch> made;
  if (!create || failed(create(objectClass, made.out()))) return nullptr;
  return made;
}

// Arguments come last to first; those that the client fills are references.
HRESULT MapEvents::Invoke(int32_t id, const GUID&, uint32_t, uint16_t, DISPPARAMS* arguments, VARIANT*,
                          EXCEPINFO*, uint32_t*) {
  using namespace mapControl;
  const std::span<VARIANT> given(arguments->rgvarg, arguments->cArgs);
  const auto store = [](VARIANT& reference, const Variant& value) {
    return VariantStoreInd(&reference, &value);
  };
  switch (ControlEvent(id)) {
    case ControlEvent::RequestData: {
      if (given.size() != 5) return DISP_E_BADPARAMCOUNT;
      Variant value;
      const bool isThere = OnRequestData(given[3].lVal, given[2].iVal, value);
      if (HRESULT h = store(given[1], value); failed(h)) return h;
      // The control wants to know whether it is done, the opposite of what the handler answers. If
      // the handler answers false for row 4, true is stored and the requests end after three rows.
      return store(given[0], !isThere);
    }
    case ControlEvent::DataMismatch: {
      if (given.size() != 3) return DISP_E_BADPARAMCOUNT;
      Variant region;
      // The handler works on a copy with the reference resolved; the control's own value changes
      // only in the store below.
      if (HRESULT h = VariantCopyInd(&region, &given[0]); failed(h)) return h;
      OnDataMismatch(given[1].lVal, region);
      return store(given[0], region);
    }
    case ControlEvent::ResolveDataBind: {
      if (given.size() != 5) return DISP_E_BADPARAMCOUNT;
      const MapObject<Matches> matches{ComPtr<IDispatch>(given[2].pdispVal)};
      return store(given[1], OnResolveDataBind(itemsOf<Match>(matches)));
    }
  }
  return DISP_E_MEMBERNOTFOUND;
}

}  // namespace vr
