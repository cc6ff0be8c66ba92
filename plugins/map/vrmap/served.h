// How the control's objects become IDispatch: a plain state and a table of its members.
//
//   struct Place {
//     double x = 0, y = 0;
//     static const Members<Place> members;
//   };
//   const Members<Place> Place::members = {
//       property(MapPoint::X, &Place::x),
//       method(MapPoint::Set, [](Place& place, const Arguments& given) { ... return Variant(); }),
//   };
//   return served(std::make_shared<Place>());
//
// Objects that are handed out share their state: a part keeps its whole alive.
#pragma once
#include <cmath>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "charts/maps/map_control_api.h"
#include "platform/base/error.h"
#include "platform/base/types.h"
#include "platform/com/interfaces.h"
#include "platform/com/object.h"
#include "platform/com/variant.h"

namespace vr::maps {

[[noreturn]] inline void refuse(HRESULT status) {
  throw COleException(status);
}

// Any object of the control's, as a client hands it back.
class ServedObject : public Parts<CCmdTarget, IDispatch> {
 public:
  // An interface that only these objects have, so that `from` knows them.
  static constexpr GUID kOurs{"3F0A1D52-7C0E-4C55-9D0B-5B0C7C8E21A4"};
  static ServedObject* from(const Variant&);  // null for others

  HRESULT GetTypeInfoCount(uint32_t* count) override { return answer(0, count); }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return DISP_E_BADINDEX; }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, uint32_t, int32_t*) override {
    return DISP_E_UNKNOWNNAME;
  }
  HRESULT Invoke(int32_t id, const GUID&, uint32_t, uint16_t flags, DISPPARAMS*, VARIANT* result, EXCEPINFO*,
                 uint32_t*) final;

 protected:
  void* findPart(const GUID&) override;
  virtual Variant callMember(int32_t id, const class Arguments&) = 0;
  virtual void putMember(int32_t id, const Variant&) = 0;
};

// The state of an object of ours that a client hands back.
template <class State>
std::shared_ptr<State> stateOf(const Variant&);

// A value as a type of ours, which may have its own way from and to clients. What does not fit is refused.
template <class T>
T valueOf(const Variant& given) {
  if constexpr (std::is_same_v<T, std::string>) {
    return given.text();
  } else if constexpr (requires { T::fromClient(given); }) {
    return T::fromClient(given);
  } else if constexpr (std::is_enum_v<T>) {
    return T(valueOf<int32_t>(given));
  } else {
    Variant number = given;
    if (failed(number.changeType(VT_R8))) refuse(DISP_E_TYPEMISMATCH);
    if (!std::isfinite(number.dblVal)) refuse(DISP_E_OVERFLOW);
    if constexpr (std::is_same_v<T, bool>) return number.dblVal != 0;
    if constexpr (std::is_integral_v<T>) {
      const auto fits = [](double v) {  // into 32 bits, once the fraction is cut off
        return v > -2147483649.0 && v < 2147483648.0;
      };
      if (!fits(number.dblVal) || T(int32_t(number.dblVal)) != int32_t(number.dblVal))
        refuse(DISP_E_OVERFLOW);
      return T(int32_t(number.dblVal));
    }
    return T(number.dblVal);
  }
}

// The arguments of a call, from 0 in the order in which map_control_api.h lists them.
class Arguments {
 public:
  explicit Arguments(std::span<const VARIANT> lastFirst) : lastFirst_(lastFirst) {}
  size_t size() const { return lastFirst_.size(); }
  bool isOmitted(size_t i) const;
  Variant operator[](size_t i) const;  // follows references; empty when there is none
  template <class T>
  T get(size_t i) const {
    if (isOmitted(i)) refuse(DISP_E_PARAMNOTOPTIONAL);
    return valueOf<T>((*this)[i]);
  }
  template <class T>
  std::optional<T> optional(size_t i) const {
    return isOmitted(i) ? std::nullopt : std::optional<T>(get<T>(i));
  }
  template <class T>
  T get(size_t i, T whenOmitted) const {
    return optional<T>(i).value_or(whenOmitted);
  }
  template <class State>
  std::shared_ptr<State> object(size_t i) const {
    return stateOf<State>((*this)[i]);
  }

 private:
  std::span<const VARIANT> lastFirst_;
};

template <class State>
struct Member {
  int32_t id;
  std::function<Variant(const std::shared_ptr<State>&, const Arguments&)> call;
  std::function<void(State&, const Variant&)> put = {};  // none: it cannot be changed
};
template <class State>
using Members = std::vector<Member<State>>;

template <class State>
class Served : public ServedObject {
 public:
  explicit Served(std::shared_ptr<State> state) : state_(std::move(state)) {}
  const std::shared_ptr<State>& state() const { return state_; }

 protected:
  Variant callMember(int32_t id, const Arguments& arguments) override {
    return find(id).call(state_, arguments);
  }
  void putMember(int32_t id, const Variant& value) override {
    const Member<State>& member = find(id);
    if (!member.put) refuse(DISP_E_MEMBERNOTFOUND);
    member.put(*state_, value);
  }

 private:
  const Member<State>& find(int32_t id) const {
    for (const Member<State>& member : State::members)
      if (member.id == id) return member;
    refuse(DISP_E_MEMBERNOTFOUND);
  }
  std::shared_ptr<State> state_;
};

template <class State>
Variant served(std::shared_ptr<State> state) {
  return static_cast<IDispatch*>(new Served<State>(std::move(state)));
}

template <class State>
std::shared_ptr<State> stateOf(const Variant& value) {
  auto* object = dynamic_cast<Served<State>*>(ServedObject::from(value));
  if (!object) refuse(DISP_E_TYPEMISMATCH);
  return object->state();
}

// ---- Rows of the tables

template <class T>
Variant variantOf(const T& value) {
  if constexpr (requires { value.toClient(); })
    return value.toClient();
  else if constexpr (std::is_same_v<T, Color>)
    return int32_t(value);
  else if constexpr (std::is_enum_v<T>)
    return std::underlying_type_t<T>(value);
  else
    return value;
}

// A value that clients read and write.
template <class State, class T>
Member<State> property(auto id, T State::*field) {
  return {int32_t(id),
          [=](const std::shared_ptr<State>& state, const Arguments&) { return variantOf((*state).*field); },
          [=](State& state, const Variant& value) {
            state.*field = valueOf<T>(value);
          }};
}

// A value that clients only read.
template <class State, class T>
Member<State> constant(auto id, T State::*field) {
  return {int32_t(id), property(id, field).call};
}

// An object within the state. Clients change it in its place.
template <class State, class T>
Member<State> part(auto id, T State::*field) {
  return {int32_t(id), [=](const std::shared_ptr<State>& state, const Arguments&) {
            return served(std::shared_ptr<T>(state, &((*state).*field)));
          }};
}

// A part that also takes the values of another object.
template <class State, class T>
Member<State> assignable(auto id, T State::*field) {
  return {int32_t(id), part(id, field).call, [=](State& state, const Variant& value) {
            state.*field = *stateOf<T>(value);
          }};
}

// `call` takes the state and the arguments, and answers a Variant or nothing.
template <class State, class Call>
Member<State> method(auto id, Call call) {
  return {int32_t(id), [=](const std::shared_ptr<State>& state, const Arguments& given) -> Variant {
            if constexpr (std::is_void_v<decltype(call(*state, given))>) {
              call(*state, given);
              return {};
            } else {
              return call(*state, given);
            }
          }};
}

// The control has no dialogs: they answer that nobody changed anything.
template <class State>
Member<State> noDialog(auto id) {
  return method<State>(id, [](State&, const Arguments&) { return Variant(false); });
}

}  // namespace vr::maps
