// An argument that may be left out. A value of another type ends the call with DISP_E_TYPEMISMATCH, where
// std::optional answers E_INVALIDARG.
#pragma once
#include "automation/served/arguments.h"

namespace vr {

template <class T>
struct Matching : std::optional<T> {
  Matching(ServedBody&, const VARIANT& given) {
    constexpr auto fits = std::is_same_v<T, std::string> ? IsVariantString : IsVariantInteger;
    if (isMissing(given)) return;
    if (!fits(given, /*allowMissing=*/false)) throw COleException(DISP_E_TYPEMISMATCH);
    this->emplace(detail::valueOf<T>(given));
  }
  T orDefault(T other = {}) const { return this->value_or(std::move(other)); }
};
using MatchingText = Matching<std::string>;

}  // namespace vr
