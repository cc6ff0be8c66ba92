// A property as one line of its body: where it lies, what a put needs, its range, and what follows.
//
//   static constexpr auto LeftLineStyle =
//       border<&BorderValues::leftLineStyle>(BorderAttribute::LeftLineStyle).within(0, 4,
//       error::invalidLineStyle);
//
// The frame asks a line for `readNeed`, `need`, get(body) and put(body, value). If the body also has a
// function with Set before the line's name, puts go to that. Lines stand in constant data.
#pragma once
#include <cmath>

#include "automation/served/served.h"

namespace vr {

namespace detail {
template <auto Member>
struct MemberOf;
template <class C, class T, T C::*Member>
struct MemberOf<Member> {
  using Class = C;
  using Type = T;
};
}  // namespace detail

// The range of what a client may put. Beyond it: the error, or E_INVALIDARG without one.
struct PropertyRange {
  int64_t lowest = INT64_MIN, highest = INT64_MAX;
  ErrorCode otherwise;

  template <class T>
  Status check(const T& value) const {
    if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
      if (int64_t(value) < lowest || int64_t(value) > highest)
        return otherwise ? Status(QMSetError(otherwise)) : Status(E_INVALIDARG);
    if constexpr (std::is_floating_point_v<T>)
      if (!std::isfinite(value)) return E_INVALIDARG;
    return {};
  }
};

// An attribute of a format. A put copies the format, sets the value, drops the attribute's conditional
// formula and applies the copy; with the present value and no formula it does nothing. Where a setter is
// given, it keeps other values in step.
//
// Copy says which format, and how it is applied:
//   using Attribute = BorderAttribute;          // its enumeration
//   using After = ...;                          // what else a line tells apply()
//   static const Format& current(Body&);        // the one in force
//   explicit Copy(Body&);
//   Format& part();                             // of the copy
//   Status apply(After);
template <class Copy, auto Member, auto Setter = nullptr>
struct FormatProperty {
  using Value = typename detail::MemberOf<Member>::Type;
  using Attribute = typename Copy::Attribute;
  static constexpr Need readNeed = Need::Object;

  std::optional<Attribute> formula;  // Some attributes cannot have one.
  typename Copy::After after{};
  Need need = Need::Editable;
  PropertyRange range{};
  bool isOpposite = false;  // a flag that is stored as the opposite

  constexpr FormatProperty within(int32_t lowest, int32_t highest, ErrorCode otherwise = 0) const {
    FormatProperty line = *this;
    line.range = {lowest, highest, otherwise};
    return line;
  }
  constexpr FormatProperty opposite() const {
    FormatProperty line = *this;
    line.isOpposite = true;
    return line;
  }

  template <class Body>
  Value get(Body& body) const {
    return shown((*Copy::current(body)).*Member);
  }
  template <class Body>
  Status put(Body& body, const Value& value) const {
    if (auto s = range.check(value)) return s;
    Copy copy(body);
    auto& format = copy.part();
    const bool hasFormula = formula && format.HasFormula(*formula);
    if (shown((*format).*Member) == value && !hasFormula) return {};
    if constexpr (std::is_null_pointer_v<decltype(Setter)>)
      format.edit().*Member = shown(value);
    else
      (format.edit().*Setter)(value);
    if (formula) format.SetFormula(*formula, nullptr);
    return copy.apply(after);
  }

 private:
  Value shown(const Value& value) const {
    if constexpr (std::is_same_v<Value, bool>)
      return value != isOpposite;
    else
      return value;
  }
};

}  // namespace vr
