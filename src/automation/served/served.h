// The frame of every member, so that a body is plain C++. tools/vric writes Served<IName, Body> in
// served/IName.h; each of its slots names the body's member that answers it.
#pragma once
#include <tuple>

#include "automation/served/arguments.h"
#include "platform/com/com_ptr.h"

namespace vr {

template <class I, class Body>
class Served;

namespace detail {

template <class F>
struct FunctionOf;
template <class R, class C, class... P>
struct FunctionOf<R (C::*)(P...)> {
  using Owner = C;
  using Answer = R;
  static constexpr Need need = Need::Object;
  template <class F, class... Raw>
  static R call(ServedBody& body, C& owner, F function, Raw&... raw) {
    static_assert(sizeof...(P) == sizeof...(Raw), "the function takes another number of arguments");
    return (owner.*function)(taken<P>(body, raw)...);
  }
};
template <class R, class C, Need n, class... P>
struct FunctionOf<R (C::*)(Needs<n>, P...)> {
  using Owner = C;
  using Answer = R;
  static constexpr Need need = n;
  template <class F, class... Raw>
  static R call(ServedBody& body, C& owner, F function, Raw&... raw) {
    static_assert(sizeof...(P) == sizeof...(Raw), "the function takes another number of arguments");
    return (owner.*function)(Needs<n>(), taken<P>(body, raw)...);
  }
};
template <class R, class C, class... P>
struct FunctionOf<R (C::*)(P...) const> : FunctionOf<R (C::*)(P...)> {};

template <class Out>
void clear(Out* out) {
  if constexpr (std::is_pointer_v<Out> && !std::is_same_v<Out, BSTR>) *out = nullptr;
}

// The templates below depend on the class that declares the function, not on the face, so that what many
// objects share is compiled once.
template <class F, class C, class... Raw>
HRESULT callFunction(const GUID& iid, ServedBody& body, C& owner, F function, Raw... raw) {
  using Function = FunctionOf<F>;
  return runServed(iid, body, Function::need, [&]() -> Status {
    if constexpr (std::is_void_v<typename Function::Answer>) {
      Function::call(body, owner, function, raw...);
      return {};
    } else {
      return Function::call(body, owner, function, raw...);
    }
  });
}
template <class F, class C, class Out, class... Raw>
HRESULT askFunction(const GUID& iid, ServedBody& body, C& owner, F function, Out* out, Raw... raw) {
  using Function = FunctionOf<F>;
  if (!out) return E_POINTER;
  clear(out);
  return runServed(iid, body, Function::need,
                   [&]() -> Status { return hand(Function::call(body, owner, function, raw...), out); });
}

template <class I>
concept Dispatched = std::is_base_of_v<IDispatch, I>;
template <class I>
struct FaceBase {
  using type = I;
};
template <Dispatched I>
class DispatchFace : public DispatchOver<I> {
 protected:
  void* dispatchTarget() override { return static_cast<I*>(this); }
};
template <Dispatched I>
struct FaceBase<I> {
  using type = DispatchFace<I>;
};

}  // namespace detail

// One interface of an object. It counts and finds other interfaces through its body.
template <class I, class Body>
class Face : public detail::FaceBase<I>::type {
 public:
  explicit Face(ServedBody& body) : body_(body) {}
  HRESULT QueryInterface(const GUID& iid, void** out) override {
    return body_.counted().ExternalQueryInterface(iid, out);
  }
  uint32_t AddRef() override { return body_.counted().ExternalAddRef(); }
  uint32_t Release() override { return body_.counted().ExternalRelease(); }

  void* as(const GUID& iid) { return iid == I::iid ? static_cast<I*>(this) : nullptr; }

 protected:
  // A getter, or a call with a result: by a function or a property's line.
  template <class F, class Out, class... Raw>
  HRESULT ask(F member, Out* out, Raw... raw) {
    if constexpr (std::is_member_function_pointer_v<F>) {
      using Owner = typename detail::FunctionOf<F>::Owner;
      return detail::askFunction(I::iid, body_, static_cast<Owner&>(body()), member, out, raw...);
    } else {
      if (!out) return E_POINTER;
      detail::clear(out);
      return runServed(I::iid, body_, member->readNeed,
                       [&]() -> Status { return hand(member->get(body()), out); });
    }
  }
  // A call without a result, or a put by a function.
  template <class F, class... Raw>
  HRESULT call(F member, Raw... raw) {
    using Owner = typename detail::FunctionOf<F>::Owner;
    return detail::callFunction(I::iid, body_, static_cast<Owner&>(body()), member, raw...);
  }
  // A put by a property's line.
  template <class F, class Raw>
  HRESULT put(F member, Raw raw) {
    static_assert(!std::is_member_function_pointer_v<F>,
                  "a property that can be put needs a function SetName too");
    using Value = std::remove_cvref_t<decltype(member->get(body()))>;
    return runServed(I::iid, body_, member->need,
                     [&]() -> Status { return member->put(body(), detail::taken<Value>(body_, raw)); });
  }

  Body& body() { return static_cast<Body&>(body_); }
  ServedBody& served() { return body_; }

 private:
  ServedBody& body_;
};

// The class of a face. Specialise it for an interface that answers more than its table says.
template <class I, class Body>
struct FaceOf {
  using type = Served<I, Body>;
};

// Gives an object its interfaces, the default one first: that one answers IDispatch, and errors are described
// for it.
template <class Self, class Base, class First, class... More>
class Faces : public Base {
 public:
  template <class... A>
  explicit Faces(A&&... arguments)
      : Base(std::forward<A>(arguments)...),
        first_(*this),
        // One ServedBody& for each of the other interfaces: the condition is there to name `More`.
        more_(static_cast<std::conditional_t<true, ServedBody, More>&>(*this)...),
        errors_(*this) {}

 protected:
  void* findPart(const GUID& iid) override {
    if constexpr (detail::Dispatched<First>)
      if (iid == IDispatch::iid) return static_cast<IDispatch*>(static_cast<First*>(&first_));
    if (iid == ISupportErrorInfo::iid) return static_cast<ISupportErrorInfo*>(&errors_);
    void* found = first_.as(iid);
    if (!found) std::apply([&](auto&... face) { static_cast<void>(((found = face.as(iid)) || ...)); }, more_);
    return found ? found : Base::findPart(iid);
  }

 private:
  class Errors : public ISupportErrorInfo {
   public:
    explicit Errors(ServedBody& body) : body_(body) {}
    HRESULT QueryInterface(const GUID& iid, void** out) override {
      return body_.counted().ExternalQueryInterface(iid, out);
    }
    uint32_t AddRef() override { return body_.counted().ExternalAddRef(); }
    uint32_t Release() override { return body_.counted().ExternalRelease(); }
    HRESULT InterfaceSupportsErrorInfo(const GUID& iid) override {
      return iid == First::iid ? S_OK : S_FALSE;
    }

   private:
    ServedBody& body_;
  };
  typename FaceOf<First, Self>::type first_;
  std::tuple<typename FaceOf<More, Self>::type...> more_;
  Errors errors_;
};

}  // namespace vr
