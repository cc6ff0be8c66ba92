// How a host reads what a change was about. The sender's data lie on its stack, so a notice that a host keeps
// beyond the call holds only the document, and its getters answer E_UNEXPECTED. So they do when a host that
// hears of the change has deleted what it is about.
#pragma once
#include <algorithm>
#include <functional>
#include <vector>

#include "framework/objects/proxy.h"
#include "platform/base/types.h"
#include "platform/com/bstr.h"

namespace vr {

// Data: what the sender tells (report/definition/change.h). A few kinds are known by two interfaces.
template <class Data, class I, class... Also>
class Notice : public Parts<QMDualWrapperObject, I, Also..., ISupportErrorInfo> {
 public:
  using Carried = Data;
  Notice(CCmdTarget& document, Data& data) : Notice::Parts(&document), data_(&data) {
    if constexpr (requires { data.object; }) hold(&data.object);
    if constexpr (requires { data.section; }) hold(addressOf(data.section));
    if constexpr (requires { data.area; }) hold(&data.area);
    if constexpr (requires { data.pair; }) hold(&data.pair.GetHeaderArea());
    // A field that is used for the first time, or no more, cannot be deleted meanwhile.
    if constexpr (requires { data.field, data.before; }) hold(&data.field);
    if constexpr (requires { data.found; })
      for (auto* object : data.found) hold(object);
  }
  void Empty() {  // when the sender's call ends
    data_ = nullptr;
    things_.clear();
  }
  HRESULT InterfaceSupportsErrorInfo(const GUID& iid) override {
    return iid == I::iid || ((iid == Also::iid) || ...) ? S_OK : S_FALSE;
  }

 protected:
  // Hands out what `part`, a member or a function, answers for the data.
  template <class Out, class F>
  HRESULT give(Out* out, F part) const {
    if (!out) return E_POINTER;
    *out = {};
    return data() ? hand(std::invoke(part, *data()), out) : E_UNEXPECTED;
  }
  HRESULT give(Rect Data::*rect, int32_t* left, int32_t* top, int32_t* right, int32_t* bottom) const {
    if (!left || !top || !right || !bottom) return E_POINTER;
    if (!data()) return E_UNEXPECTED;
    const Rect& r = data()->*rect;
    *left = r.left;
    *top = r.top;
    *right = r.right;
    *bottom = r.bottom;
    return S_OK;
  }
  Data* data() const {
    const auto isThere = [](const ComPtr<IDispatch>& proxy) {
      return QMProxy::FromUnknown(proxy.get());
    };
    return std::ranges::all_of(things_, isThere) ? data_ : nullptr;
  }

 private:
  template <class T>
  static T* addressOf(T& thing) {
    return &thing;
  }
  template <class T>
  static T* addressOf(T* thing) {
    return thing;
  }
  void hold(QMObjectWithProxy* thing) {
    if (IDispatch* const proxy = thing ? thing->GetIDispatch(/*addRef=*/false) : nullptr)
      things_.emplace_back(proxy);
  }
  template <std::integral Out>
  static HRESULT hand(std::integral auto number, Out* out) {
    return answer(Out(number), out);
  }
  static HRESULT hand(const std::string& text, BSTR* out) {
    return (*out = SysAllocString(text)) ? S_OK : E_OUTOFMEMORY;
  }
  template <class Interface>
  static HRESULT hand(QMObjectWithProxy* object, Interface** out) {
    return object ? object->QueryInterface(iidOf<Interface>, reinterpret_cast<void**>(out)) : S_OK;
  }
  template <class Interface>
  static HRESULT hand(CCmdTarget* object, Interface** out) {
    return object->ExternalQueryInterface(iidOf<Interface>, reinterpret_cast<void**>(out));
  }

  Data* data_;
  std::vector<ComPtr<IDispatch>> things_;  // the proxies of what the data are about
};

}  // namespace vr
