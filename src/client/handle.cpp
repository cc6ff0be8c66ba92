/*
 * Lets C++ code use the object model through IDispatch: members are called by name, values travel
 * as variants, and a failed status becomes an exception in check. Events come in through a sink
 * that a Listening connects to the source and disconnects when it is destroyed. An exception from
 * an event handler cannot cross the COM call, so the sink keeps it for the thread and returns
 * DISP_E_EXCEPTION; the check around the outer call then throws the same exception again.
 */
#include "client/handle.h"

#include "automation/exports.h"
#include "framework/objects/automation_error.h"
#include "platform/com/connection.h"
#include "platform/com/dispatch.h"
#include "platform/com/safe_array.h"

namespace vr::client {
namespace {

// What a handler of an event has thrown last. It ends the call of the object model in which the event came,
// and whoever made that call gets it as it was.
struct Thrown {
  std::exception_ptr exception;
  std::string description;
};
thread_local Thrown thrown;

HRESULT pass(std::string description, EXCEPINFO* told) {
  if (description.empty()) description = TakeDescription(DISP_E_EXCEPTION);
  // Must run inside a catch block, or there is no current exception to keep. The description is
  // stored here and also told to the source, because check recognizes the exception by it.
  thrown = {std::current_exception(), description};
  if (told) {
    *told = {};
    told->description = SysAllocString(description);
  }
  return DISP_E_EXCEPTION;
}

// Gets events by their ids, whatever interface the source calls.
class EventSink : public Parts<CCmdTarget, IDispatch> {
 public:
  EventSink(const GUID& events, int32_t id, std::function<void(std::vector<Value>&)> handler)
      : events_(events), id_(id), handler_(std::move(handler)) {}

  HRESULT GetTypeInfoCount(uint32_t* count) override { return answer(0, count); }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return E_NOTIMPL; }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, uint32_t, int32_t*) override {
    return DISP_E_UNKNOWNNAME;
  }
  HRESULT Invoke(int32_t id, const GUID&, uint32_t, uint16_t, DISPPARAMS* given, VARIANT*, EXCEPINFO* told,
                 uint32_t*) override try {
    if (id != id_) return S_OK;
    const uint32_t count = given ? given->cArgs : 0;
    std::vector<Value> arguments(count);
    // COM passes arguments in reverse: with three of them, arguments[0] comes from rgvarg[2].
    // VariantCopyInd follows references, so the handler gets plain values.
    for (uint32_t i = 0; i < count; ++i)
      if (HRESULT h = VariantCopyInd(arguments[i].out(), &given->rgvarg[count - 1 - i]); failed(h)) return h;
    handler_(arguments);
    // What the handler changed goes back to the caller, but only for arguments passed by
    // reference. A handler that throws leaves them as they were.
    for (uint32_t i = 0; i < count; ++i) {
      VARIANT& place = given->rgvarg[count - 1 - i];
      if (!(place.vt & VT_BYREF)) continue;
      if (HRESULT h = VariantStoreInd(&place, &arguments[i]); failed(h)) return h;
    }
    return S_OK;
  } catch (const std::exception& e) {
    return pass(e.what(), told);
  } catch (...) {
    return pass({}, told);
  }

 protected:
  void* findPart(const GUID& iid) override {
    // The source asks for its own event interface and gets the IDispatch, which is enough because
    // events arrive through Invoke.
    return iid == events_ ? static_cast<IDispatch*>(this) : Parts::findPart(iid);
  }

 private:
  const GUID events_;
  const int32_t id_;
  const std::function<void(std::vector<Value>&)> handler_;
};

}  // namespace

void check(HRESULT status) {
  if (succeeded(status)) return;
  const std::string description = TakeDescription(status);
  // A failure with another description is a new one and becomes a Failure. The kept exception is
  // emptied before it is thrown, so that it cannot come up again for a later error with the same
  // text.
  if (thrown.exception && thrown.description == description)
    std::rethrow_exception(std::exchange(thrown, {}).exception);
  throw Failure(status, description);
}

// ---- Values

Value::Value(const Object& object) : Variant(object.get()) {}

Variant Value::as(VarType type) const {
  Variant result;
  check(VariantChangeType(result.out(), this, 0, type));
  return result;
}
double Value::number() const {
  return as(VT_R8).dblVal;
}
bool Value::flag() const {
  // VARIANT_TRUE is -1, and like every value but 0 it becomes true.
  return as(VT_BOOL).boolVal;
}
DATE Value::date() const {
  return static_cast<const VARIANT&>(as(VT_DATE)).date;
}
Object Value::object() const {
  if (vt != VT_DISPATCH && vt != VT_UNKNOWN) return {};
  return Object(ComPtr<IUnknown>(punkVal).as<IDispatch>());
}

std::vector<Object> Value::objects() const {
  std::vector<Object> all;
  int32_t first = 0, last = -1;
  if (vt != (VT_ARRAY | VT_DISPATCH)) return all;
  check(SafeArrayGetLBound(parray, 1, &first));
  check(SafeArrayGetUBound(parray, 1, &last));
  // Both bounds are inclusive. An empty array has its upper bound one below the lower, so the loop
  // does not run.
  for (int32_t place = first; place <= last; ++place) {
    ComPtr<IDispatch> object;
    check(SafeArrayGetElement(parray, &place, object.out()));
    all.emplace_back(std::move(object));
  }
  return all;
}

// ---- Objects

Value Object::get(std::string_view name, std::initializer_list<Variant> arguments) const {
  Variant result;
  check(callMember(Handle::operator->(), name, DISPATCH_PROPERTYGET, arguments, &result));
  return result;
}
void Object::put(std::string_view name, const Value& value) const {
  check(putProperty(Handle::operator->(), name, value));
}
Value Object::call(std::string_view name, std::initializer_list<Variant> arguments) const {
  Variant result;
  check(callMethod(Handle::operator->(), name, arguments, &result));
  return result;
}

Object createObject(const GUID& clsid) {
  ComPtr<IClassFactory> factory;
  ComPtr<IDispatch> object;
  // The factory is asked for directly and not through CoCreateInstance, so this call looks up no
  // registration.
  check(DllGetClassObject(clsid, IClassFactory::iid, factory.outVoid()));
  check(factory->CreateInstance(nullptr, IDispatch::iid, object.outVoid()));
  return Object(std::move(object));
}

Object nextItem(IEnumVARIANT* rest) {
  if (!rest) return {};
  Value item;
  uint32_t got = 0;
  // At the end Next answers S_FALSE, which is a success and passes the check; only the count tells
  // that there was no item.
  check(rest->Next(1, item.out(), &got));
  return got ? item.object() : Object();
}

// ---- Events

Listening::Listening(IUnknown* source, const GUID& events, int32_t id,
                     std::function<void(std::vector<Value>&)> handler)
    : source_(source), events_(events) {
  const ComPtr<IDispatch> sink(new EventSink(events, id, std::move(handler)));
  // If this throws, the destructor does not run, so nothing is disconnected that was never
  // connected.
  check(advise(source, events, sink.get(), &cookie_));
}

Listening::Listening(Listening&& other) noexcept
    : source_(std::move(other.source_)), events_(other.events_), cookie_(other.cookie_) {}

Listening& Listening::operator=(Listening&& other) noexcept {
  // The former connection goes to the other object and ends when that is destroyed, not at once.
  std::swap(source_, other.source_);
  std::swap(events_, other.events_);
  std::swap(cookie_, other.cookie_);
  return *this;
}

Listening::~Listening() {
  // The result is dropped because a destructor must not throw. Without a source there is no
  // connection to end.
  if (source_) static_cast<void>(unadvise(source_.get(), events_, cookie_));
}

}  // namespace vr::client
