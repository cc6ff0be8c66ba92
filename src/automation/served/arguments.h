// From what a client passes to what a body's function declares, and back. An argument that does not fit ends
// the call with E_INVALIDARG.
//
//   BSTR           std::string; RequiredText where null is refused with E_POINTER
//   VARIANT_BOOL   bool
//   VARIANT        a number, bool or std::string: exactly that kind of value; std::optional of one: may be
//                  left out; const VARIANT&: as it comes; or a class that is made of (ServedBody&, const
//                  VARIANT&), such as FieldArgument
//   OLE_COLOR      Color
//   an interface   T&, T*: the engine object behind it, of this report; only T* may be null
//                  I*, ComPtr<I>: the interface itself
//   out T*         T&
//
// What a function answers may be such a value too; an engine object, or null; a new object as Kept<T>; an
// interface as ComPtr<I>; a Variant.
#pragma once
#include "automation/served/body.h"
#include "framework/base/variant.h"
#include "platform/base/types.h"

namespace vr {

struct RequiredText {
  std::string text;
};

constexpr bool isMissing(const VARIANT& v) {
  return v.vt == VT_ERROR || v.vt == VT_EMPTY;
}

// The engine object behind an interface. E_INVALIDARG ends the call for a foreign object, and for one of
// another report.
QMObjectWithProxy* engineObject(const RDReportDocument*, IUnknown*);
// Null for an argument that holds no object.
QMObjectWithProxy* engineObject(const RDReportDocument*, const VARIANT&);

// A colour as clients write it: a system colour becomes the one that it stands for; kNoColour stays.
// E_INVALIDARG ends the call for what is none.
Color translatedColour(uint32_t);

namespace detail {

template <class T>
struct IsOptional : std::false_type {};
template <class T>
struct IsOptional<std::optional<T>> : std::true_type {};

template <class T>
T valueOf(const VARIANT& v) {
  if constexpr (std::is_same_v<T, bool>) {
    if (IsVariantBool(v)) return VariantToBool(v);
  } else if constexpr (std::is_same_v<T, std::string>) {
    if (IsVariantString(v)) return VariantToString(v);
  } else if constexpr (std::is_floating_point_v<T>) {
    if (IsVariantNumber(v)) return T(VariantToDouble(v));
  } else {
    static_assert(std::is_integral_v<T> || std::is_enum_v<T>, "no argument can become this parameter");
    if (IsVariantInteger(v)) return T(VariantToLong(v));
  }
  throw COleException(E_INVALIDARG);
}

template <class T>
T* objectOf(const ServedBody& body, IUnknown* client) {
  auto* object = dynamic_cast<T*>(engineObject(body.document(), client));
  if (client && !object) throw COleException(E_INVALIDARG);
  return object;
}

template <class T>
concept EngineObject = std::is_base_of_v<QMObjectWithProxy, T>;

template <class P, class Raw>
decltype(auto) taken(ServedBody& body, Raw& raw) {
  using T = std::remove_cvref_t<P>;
  if constexpr (std::is_same_v<Raw, VARIANT>) {
    if constexpr (std::is_same_v<T, VARIANT> || std::is_same_v<T, Variant>) {
      return static_cast<const VARIANT&>(raw);
    } else if constexpr (std::is_constructible_v<T, ServedBody&, const VARIANT&>) {
      return T(body, raw);
    } else if constexpr (IsOptional<T>::value) {
      using Value = typename T::value_type;
      if constexpr (std::is_constructible_v<Value, ServedBody&, const VARIANT&>)
        return isMissing(raw) ? T() : T(std::in_place, body, raw);
      else
        return isMissing(raw) ? T() : T(valueOf<Value>(raw));
    } else {
      return valueOf<T>(raw);
    }
  } else if constexpr (std::is_same_v<Raw, BSTR>) {
    if constexpr (std::is_same_v<T, RequiredText>) {
      if (!raw) throw COleException(E_POINTER);
      return RequiredText{textOf(raw)};
    } else {
      return textOf(raw);
    }
  } else if constexpr (std::is_pointer_v<Raw> && std::is_convertible_v<Raw, IUnknown*>) {
    if constexpr (std::is_same_v<T, Raw> || std::is_same_v<T, ComPtr<std::remove_pointer_t<Raw>>>) {
      return T(raw);
    } else if constexpr (std::is_constructible_v<T, ServedBody&, const VARIANT&>) {
      return T(body, Variant(static_cast<IUnknown*>(raw)));
    } else if constexpr (std::is_pointer_v<T>) {
      return objectOf<std::remove_pointer_t<T>>(body, raw);
    } else {
      if (!raw) throw COleException(E_INVALIDARG);
      return static_cast<T&>(*objectOf<T>(body, raw));
    }
  } else if constexpr (std::is_pointer_v<Raw> && std::is_lvalue_reference_v<P>) {
    if (!raw) throw COleException(E_POINTER);
    return static_cast<P>(*raw);
  } else if constexpr (std::is_same_v<T, bool>) {
    return raw != 0;
  } else if constexpr (std::is_same_v<T, Color>) {
    return translatedColour(raw);
  } else {
    static_assert(!std::is_pointer_v<Raw> || std::is_same_v<T, Raw>, "an argument that is filled is a T&");
    return T(raw);
  }
}

}  // namespace detail

// ---- Results

// Takes no pointers: one to a class that is only declared here would become a bool.
template <std::same_as<bool> Flag, class Out>
Status hand(Flag value, Out* out) {
  *out = Out(value ? VARIANT_TRUE : VARIANT_FALSE);
  return {};
}
template <class T, class Out>
requires(std::is_arithmetic_v<T> || std::is_enum_v<T>) && (!std::is_same_v<T, bool>)Status
    hand(T value, Out* out) {
  *out = Out(value);
  return {};
}
inline Status hand(std::string_view text, BSTR* out) {
  const BSTR made = SysAllocString(text);
  if (!made) return E_OUTOFMEMORY;
  *out = made;
  return {};
}
inline Status hand(Variant value, VARIANT* out) {
  std::swap<VARIANT>(*out, value);
  VariantInit(&value);  // What was there before is the client's.
  return {};
}
template <class Interface>
Status hand(QMObjectWithProxy* object, Interface** out) {
  return object ? object->QueryInterface(iidOf<Interface>, reinterpret_cast<void**>(out)) : S_OK;
}
template <class Interface>
Status hand(CCmdTarget* object, Interface** out) {
  return object ? object->ExternalQueryInterface(iidOf<Interface>, reinterpret_cast<void**>(out)) : S_OK;
}
template <class T, class Interface>
Status hand(const Kept<T>& made, Interface** out) {
  return hand(static_cast<CCmdTarget*>(made.get()), out);
}
template <class T, class Interface>
Status hand(ComPtr<T> object, Interface** out) {
  if constexpr (std::is_same_v<T, Interface>)
    *out = object.detach();
  else if (object)
    return object->QueryInterface(iidOf<Interface>, reinterpret_cast<void**>(out));
  return {};
}
template <class T, class Out>
requires std::is_base_of_v<QMObjectWithProxy, T> || std::is_base_of_v<CCmdTarget, T> Status hand(T& object,
                                                                                                 Out* out) {
  return hand(&object, out);
}
template <class T, class Out>
Status hand(Result<T> result, Out* out) {
  return result.status ? result.status : hand(std::move(result.value), out);
}

}  // namespace vr
