// A component of somebody else: it knows only the interfaces.
#include "platform/com/object.h"

using namespace vr;

namespace {

class Component : public Parts<CCmdTarget, IPropertyNotifySink, IClassFactory> {
 public:
  HRESULT OnChanged(int32_t id) override { return id == 7 ? S_OK : S_FALSE; }
  HRESULT OnRequestEdit(int32_t) override { return S_OK; }
  HRESULT CreateInstance(IUnknown*, const GUID& iid, void** out) override {
    // The factory and the component are one object: creating an instance answers another interface
    // of the same one.
    return ExternalQueryInterface(iid, out);
  }
  HRESULT LockServer(int32_t) override { return S_OK; }
};

}  // namespace

extern "C" HRESULT DllGetClassObject(const GUID&, const GUID& iid, void** out) {
  // The temporary pointer lets go at the end; the reference in out keeps the component.
  return ComPtr<IClassFactory>(new Component)->QueryInterface(iid, out);
}
