// An object as a client has it that knows only names.
#pragma once
#include "framework/objects/proxy.h"
#include "platform/com/dispatch.h"

namespace vr {

// Calls members and sets properties by name through one IDispatch, as a script would. Whatever it
// is built from, it keeps just that interface in object_.
class NamedClient {
 public:
  explicit NamedClient(IDispatch* object) : object_(object) {}
  // A Variant that holds no object leaves the interface null, and get() then returns null.
  explicit NamedClient(const Variant& v) : object_(v.vt == VT_DISPATCH ? v.pdispVal : nullptr) {}
  explicit NamedClient(QMObjectWithProxy& object) : object_(object.GetIDispatch(false)) {}
  explicit NamedClient(QMCOMObject& object) : object_(object.GetIDispatch(false)) {}

  IDispatch* get() const { return object_.get(); }
  HRESULT call(const char* name, std::initializer_list<Variant> arguments = {},
               Variant* result = nullptr) const {
    // Both flags go along, so the same call reaches a method or reads a property.
    return callMember(object_.get(), name, DISPATCH_METHOD | DISPATCH_PROPERTYGET, arguments, result);
  }
  Variant operator()(const char* name, std::initializer_list<Variant> arguments = {}) const {
    Variant result;
    // A failure comes back as its HRESULT in a 32-bit integer, so a test can compare the result
    // with the error it expects. call() keeps status and result apart.
    if (const HRESULT h = call(name, arguments, &result); failed(h)) return Variant(int32_t(h));
    return result;
  }
  HRESULT put(const char* name, const Variant& value) const {
    return putProperty(object_.get(), name, value);
  }

 private:
  ComPtr<IDispatch> object_;
};

}  // namespace vr
