// How the system's objects become COM objects.
//
//   class CMSubreportLink : public Parts<QMDualWrapperObject, Dual<ISubreportLink>> { ... };
//
// Parts answers QueryInterface for its interfaces and its base's; Dual answers IDispatch and
// ISupportErrorInfo from the generated table of its interface.
#pragma once
#include <atomic>
#include <type_traits>

#include "platform/com/com_ptr.h"
#include "platform/com/interfaces.h"
#include "platform/com/type.h"
#include "platform/object/object.h"

namespace vr {

// Base of every object that a client can hold. The count starts at 0: engine code uses the object without a
// reference. The last reference may go on any thread, and deletes the object unless an owner keeps it.
//
// An owner that uses the object beside its clients calls Keep() before anybody else sees it, and LetGo()
// where it would delete it: whoever lets go last, on whichever thread, deletes the object. An object on the
// stack keeps itself.
class CCmdTarget : public CObject {
 public:
  CCmdTarget() = default;
  CCmdTarget(const CCmdTarget&) = delete;
  CCmdTarget& operator=(const CCmdTarget&) = delete;

  virtual uint32_t ExternalAddRef() {
    uint32_t now = ++references_;
    if (now == 1) {
      Keep();
      OnFirstReference();
    }
    return now;
  }
  virtual uint32_t ExternalRelease() {
    uint32_t left = --references_;
    if (!left) OnFinalRelease();
    return left;
  }
  virtual HRESULT ExternalQueryInterface(const GUID& iid, void** out) {
    if (!out) return E_POINTER;
    *out = findPart(iid);
    if (!*out) return E_NOINTERFACE;
    ExternalAddRef();
    return S_OK;
  }
  uint32_t RefCount() const { return references_; }

  void Keep() { ++keepers_; }
  void LetGo() {
    if (--keepers_) return;
    keepers_ = kEnding;
    delete this;
  }

 protected:
  virtual void* findPart(const GUID&) { return nullptr; }  // Adds no reference.
  // A client holds the object again, or none does any more. They come in pairs, but with several threads the
  // next pair may begin before the last one ended. The object lives until OnFinalRelease calls the base's.
  virtual void OnFirstReference() {}
  virtual void OnFinalRelease() { LetGo(); }

 private:
  static constexpr uint32_t kEnding = 1u << 30;       // a destructor may hand its object out once more
  std::atomic<uint32_t> references_{0}, keepers_{0};  // all clients together are one keeper
};

template <class T, class Out>
HRESULT answer(const T& value, Out* out) {  // Writes through a pointer that came from a client.
  if (!out) return E_POINTER;
  *out = value;
  return S_OK;
}

// A dispatch interface without functions of its own: its table calls another interface of the same object.
template <class D>
class DispatchOver : public D {
 public:
  using Interface = D;
  HRESULT GetTypeInfoCount(uint32_t* count) override { return answer(1, count); }
  HRESULT GetTypeInfo(uint32_t index, uint32_t, ITypeInfo** info) override {
    return index ? DISP_E_BADINDEX : typeInfo(D::type, info);
  }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const* names, uint32_t count, uint32_t,
                        int32_t* ids) override {
    return idsOfNames(D::type, names, count, ids);
  }
  HRESULT Invoke(int32_t id, const GUID&, uint32_t, uint16_t flags, DISPPARAMS* args, VARIANT* result,
                 EXCEPINFO* exception, uint32_t* badArgument) override {
    return invoke(D::type, dispatchTarget(), id, flags, args, result, exception, badArgument);
  }

 protected:
  virtual void* dispatchTarget() = 0;
};

// What Dual<I> needs of I: `static const Type type`, which the interface compiler writes.
template <class I>
class Dual : public DispatchOver<I>, public ISupportErrorInfo {
 public:
  HRESULT InterfaceSupportsErrorInfo(const GUID& iid) override { return iid == I::iid ? S_OK : S_FALSE; }

 protected:
  void* dispatchTarget() override { return static_cast<I*>(this); }
};

namespace detail {
template <class T>
concept Dispatches = requires {
  typename T::Interface;
};
template <class T>
IUnknown* identityOf(T* part) {
  if constexpr (Dispatches<T>)
    return static_cast<typename T::Interface*>(part);
  else
    return static_cast<IUnknown*>(part);
}
// The part's pointer as the asked interface, or null.
template <class T>
void* partAs(T* part, const GUID& iid) {
  if constexpr (Dispatches<T>) {
    if (iid == iidOf<typename T::Interface>) return static_cast<typename T::Interface*>(part);
    if (iid == IDispatch::iid) return static_cast<IDispatch*>(static_cast<typename T::Interface*>(part));
    if constexpr (std::is_base_of_v<ISupportErrorInfo, T>)
      if (iid == ISupportErrorInfo::iid) return static_cast<ISupportErrorInfo*>(part);
    return nullptr;
  } else {
    return iid == iidOf<T> ? static_cast<T*>(part) : nullptr;
  }
}
}  // namespace detail

// A class over another Parts class answers the identity (IUnknown) and IDispatch of the most derived one.
template <class Base, class First, class... More>
class Parts : public Base, public First, public More... {
 public:
  using Base::Base;
  HRESULT QueryInterface(const GUID& iid, void** out) override {
    return this->ExternalQueryInterface(iid, out);
  }
  uint32_t AddRef() override { return this->ExternalAddRef(); }
  uint32_t Release() override { return this->ExternalRelease(); }

 protected:
  void* findPart(const GUID& iid) override {
    if (iid == IUnknown::iid) return detail::identityOf(static_cast<First*>(this));
    void* p = detail::partAs(static_cast<First*>(this), iid);
    if (!p) static_cast<void>(((p = detail::partAs(static_cast<More*>(this), iid)) || ...));
    return p ? p : Base::findPart(iid);
  }
};

// An interface that stands beside its owner's own methods: it forwards identity and counting. The owner's
// findPart hands it out.
template <class Owner, class I>
class Part : public I {
 public:
  explicit Part(Owner& o) : owner(o) {}
  HRESULT QueryInterface(const GUID& iid, void** out) override {
    return owner.ExternalQueryInterface(iid, out);
  }
  uint32_t AddRef() override { return owner.ExternalAddRef(); }
  uint32_t Release() override { return owner.ExternalRelease(); }

 protected:
  Owner& owner;
};

}  // namespace vr
