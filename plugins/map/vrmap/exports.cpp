// The library's entry.
#include "plugins/map/vrmap/control.h"

namespace vr::maps {
namespace {

// Each call makes a new object in its default state, so State must have a default constructor.
template <class State>
ComPtr<IDispatch> create() {
  return ComPtr(served(std::make_shared<State>()).pdispVal);
}

const struct {
  GUID objectClass;
  ComPtr<IDispatch> (*create)();
} kClasses[] = {
    {mapControl::kControl, createControl},
    {mapControl::kCoordSys, create<CoordSys>},
    {mapControl::kDatum, create<Datum>},
    {mapControl::kRectangle, create<Rectangle>},
    {mapControl::kAffineTransform, create<AffineTransform>},
    {mapControl::kFieldList, create<FieldList>},
    {mapControl::kPoint, create<Place>},
};

}  // namespace
}  // namespace vr::maps

// `*out` is null until an object is made, so an unknown class ends as E_NOINTERFACE. detach hands
// the reference over to the caller, who must release it.
extern "C" __attribute__((visibility("default"))) vr::HRESULT CreateMapObject(const vr::GUID& objectClass,
                                                                              vr::IDispatch** out) {
  if (!out) return vr::E_POINTER;
  *out = nullptr;
  // No exception may cross this C boundary, so each one becomes E_OUTOFMEMORY, whatever its cause.
  try {
    for (const auto& known : vr::maps::kClasses)
      if (known.objectClass == objectClass) *out = known.create().detach();
  } catch (...) {
    return vr::E_OUTOFMEMORY;
  }
  return *out ? vr::S_OK : vr::E_NOINTERFACE;
}
