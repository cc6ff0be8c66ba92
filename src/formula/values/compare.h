// How formulas compare values. Texts are ordered as the user's region sorts them, and white space at their
// ends does not count.
#pragma once
#include "formula/values/run_value.h"

namespace vr {

// clang-format off
enum class FLComparison : uint8_t {
  Like = 11, StartsWith, Equal, Less, Greater, GreaterOrEqual, LessOrEqual,
  Always = 20,
};
// clang-format on

bool FLCompareStrings(std::string_view left, FLComparison, std::string_view right, bool caseSensitive);

// Tests Equal, Less or Greater for two values of one kind; numbers and currency amounts count as one. Ranges
// are less by their lower ends and greater by their upper ends. Answers nothing for what cannot be compared.
std::optional<bool> FLCompareValues(const FLRunValue& left, FLComparison, const FLRunValue& right,
                                    bool caseSensitive);

// Whether both have the same kind and content, letter by letter.
bool FLIsSameValue(const FLRunValue&, const FLRunValue&);

// Equal: the value lies in the range. Less: below all of it. Greater: above all of it.
bool FLCompareWithRange(const FLRunValue& value, FLComparison, const FLRunValue& range, bool caseSensitive);

// A range from 10 to 1 becomes that from 1 to 10.
FLRunValue FLNormalizeRange(const FLRunValue& range, bool caseSensitive);

}  // namespace vr
