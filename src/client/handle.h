// The ground of the handles in client/, through which programs use the object model:
//
//   Report report = Application::create().OpenReport("orders.rpt");
//   for (const Object& object : report.Sections()["D"].ReportObjects()) ...
//
// A handle counts its object. It may be empty, where there is no such object. A call that fails throws.
#pragma once
#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/com/interfaces.h"
#include "platform/com/variant.h"

namespace vr::client {

struct Failure : std::runtime_error {
  Failure(HRESULT status, const std::string& description) : std::runtime_error(description), status(status) {}
  HRESULT status;
};
void check(HRESULT);  // Throws for a failure, with what the object tells of it.

class Object;
template <class I>
class Handle;

// A value of any type, or an argument that is left out.
class Value : public Variant {
 public:
  using Variant::Variant;
  Value() : Variant(Variant::missing()) {}
  Value(Variant v) : Variant(std::move(v)) {}
  Value(const Object&);
  template <class I>
  Value(const Handle<I>&);

  double number() const;
  bool flag() const;
  DATE date() const;
  Object object() const;
  std::vector<Object> objects() const;  // of an array
  bool isEmpty() const { return vt == VT_EMPTY || vt == VT_NULL || vt == VT_ERROR; }

 private:
  Variant as(VarType) const;
};

template <class I>
class Handle {
 public:
  using Interface = I;
  Handle() = default;
  explicit Handle(ComPtr<I> object) : object_(std::move(object)) {}
  explicit operator bool() const { return bool(object_); }
  bool operator==(const Handle&) const = default;
  I* get() const { return object_.get(); }
  template <class H>
  H as() const {  // The object by another of its interfaces; empty if it lacks that one.
    return H(object_.template as<typename H::Interface>());
  }

 protected:
  I* operator->() const {
    if (!object_) throw Failure(E_POINTER, "there is no such object");
    return object_.get();
  }

 private:
  ComPtr<I> object_;
};

// Any object; its members by name.
class Object : public Handle<IDispatch> {
 public:
  using Handle::Handle;
  template <class I>
  Object(const Handle<I>& other) : Handle(ComPtr<IDispatch>(other.get())) {}
  using Handle::get;
  Value get(std::string_view name, std::initializer_list<Variant> arguments = {}) const;
  void put(std::string_view name, const Value&) const;
  Value call(std::string_view name, std::initializer_list<Variant> arguments = {}) const;
};

template <class I>
Value::Value(const Handle<I>& object) : Value(Object(object)) {}

// Hears of an event for as long as it lives.
class Listening {
 public:
  Listening() = default;
  // The handler gets the event's arguments in their order. What it throws ends the run, and reaches its
  // caller.
  Listening(IUnknown* source, const GUID& events, int32_t id,
            std::function<void(std::vector<Value>&)> handler);
  Listening(Listening&&) noexcept;
  Listening& operator=(Listening&&) noexcept;
  ~Listening();

 private:
  ComPtr<IUnknown> source_;
  GUID events_;
  uint32_t cookie_ = 0;
};

Object nextItem(IEnumVARIANT*);  // empty after the last

struct ItemsEnd {};
// Goes through the items of a collection, one at a time.
template <class Item>
class Items {
 public:
  explicit Items(const ComPtr<IUnknown>& all) : rest_(all.as<IEnumVARIANT>()) { ++*this; }
  bool operator!=(ItemsEnd) const { return bool(item_); }
  Items& operator++() {
    item_ = nextItem(rest_.get()).template as<Item>();
    return *this;
  }
  const Item& operator*() const { return item_; }

 private:
  ComPtr<IEnumVARIANT> rest_;
  Item item_;
};

Object createObject(const GUID& clsid);

}  // namespace vr::client
