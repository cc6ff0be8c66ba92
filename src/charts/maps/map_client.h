// How the library drives the map control: each object by the members of its class.
//
//   using namespace mapControl;
//   MapObject<Control> control = createMapObject<Control>(kControl);
//   control.put(Control::Zoom, 2.5e7);
//   for (auto& layer : itemsOf<Layer>(control.object<Layers>(Control::Layers)))
//     if (layer.number(Layer::Kind) == Points) layer.put(Layer::IsVisible, false);
//
// A call that the control refuses throws COleException.
#pragma once
#include <vector>

#include "charts/maps/map_control_api.h"
#include "platform/com/object.h"
#include "platform/com/variant.h"

namespace vr {

// Calls a member, whether it is a method or a property that is read.
Variant callMapObject(IDispatch*, int32_t member, std::initializer_list<Variant> arguments);
void putMapProperty(IDispatch*, int32_t member, const Variant&);

// A counted reference. None of its calls may be used while it is null.
template <class Member>
class MapObject {
 public:
  MapObject() = default;
  explicit MapObject(ComPtr<IDispatch> object) : object_(std::move(object)) {}
  explicit MapObject(const Variant& v) : object_(v.vt == VT_DISPATCH ? v.pdispVal : nullptr) {}
  explicit operator bool() const { return bool(object_); }
  operator Variant() const { return object_.get(); }  // as an argument of another call
  IDispatch* get() const { return object_.get(); }

  Variant call(Member m, std::initializer_list<Variant> arguments = {}) const {
    return callMapObject(get(), int32_t(m), arguments);
  }
  template <class Other>
  MapObject<Other> object(Member m, std::initializer_list<Variant> arguments = {}) const {
    return MapObject<Other>(call(m, arguments));
  }
  double number(Member m, std::initializer_list<Variant> arguments = {}) const {  // A BOOL is 0 or -1.
    Variant v = call(m, arguments);
    return succeeded(v.changeType(VT_R8)) ? v.dblVal : 0;
  }
  std::string text(Member m, std::initializer_list<Variant> arguments = {}) const {
    return call(m, arguments).text();
  }
  void put(Member m, const Variant& value) const { putMapProperty(get(), int32_t(m), value); }

 private:
  ComPtr<IDispatch> object_;
};

// A new object of a class of map_control_api.h. Null when there is no map control; the next call looks again.
ComPtr<IDispatch> createMapObject(const GUID& objectClass);
template <class Member>
MapObject<Member> createMapObject(const GUID& objectClass) {
  return MapObject<Member>(createMapObject(objectClass));
}

template <class Item, class Members>
std::vector<MapObject<Item>> itemsOf(const MapObject<Members>& collection) {
  const MapObject<mapControl::Items> items{ComPtr<IDispatch>(collection.get())};
  std::vector<MapObject<Item>> all(size_t(items.number(mapControl::Items::Count)));
  for (size_t i = 0; i < all.size(); ++i)
    all[i] = items.template object<Item>(mapControl::Items::Item, {int32_t(i + 1)});
  return all;
}

// Receives the control's events, once it is connected:
//   advise(control.get(), mapControl::kEvents, &events, &cookie)
// The control then counts it until it goes, or until `unadvise`.
class MapEvents : public Parts<CCmdTarget, IDispatch> {
 public:
  HRESULT GetTypeInfoCount(uint32_t* count) override { return answer(0, count); }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return DISP_E_BADINDEX; }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, uint32_t, int32_t*) override {
    return DISP_E_UNKNOWNNAME;
  }
  HRESULT Invoke(int32_t id, const GUID&, uint32_t, uint16_t, DISPPARAMS*, VARIANT*, EXCEPINFO*,
                 uint32_t*) override;

 protected:
  // Answers false when there is no such row.
  virtual bool OnRequestData(int32_t row, int16_t field, Variant& value) = 0;
  virtual void OnDataMismatch(int32_t row, Variant& region) = 0;
  // Answers the position of the chosen one.
  virtual int16_t OnResolveDataBind(const std::vector<MapObject<mapControl::Match>>&) = 0;
};

}  // namespace vr
