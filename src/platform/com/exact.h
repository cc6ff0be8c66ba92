// Numbers without rounding: what integers, currency, decimals and digits in a text have in common.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "platform/com/basics.h"

namespace vr {

__extension__ using uint128 = unsigned __int128;

struct Exact {  // digits / 10^scale
  uint128 digits = 0;
  int scale = 0;
  bool negative = false;

  static Exact of(int64_t);
  static Exact of(uint64_t v) { return {v, 0, false}; }
  static Exact of(CURRENCY);
  static Exact of(const DECIMAL&);
  // Rounds to so many digits. Answers nothing beyond 96 bits, which are the digits of a DECIMAL.
  static std::optional<Exact> of(double, int digits);
  // Reads "-12.5" or "1e3". Answers nothing beyond 96 bits, and for other texts.
  static std::optional<Exact> read(std::string_view);

  // Changes the number of decimals, rounding half to even. Answers nothing if more than 96 bits are needed.
  std::optional<Exact> withScale(int) const;
  std::optional<int64_t> integer() const;  // rounded half to even
  std::optional<uint64_t> unsignedInteger() const;
  std::optional<CURRENCY> currency() const;
  std::optional<DECIMAL> decimal() const;
  double number() const;     // The nearest double.
  std::string text() const;  // "-12.5", without closing zeros
};

}  // namespace vr
