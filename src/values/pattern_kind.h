// How a text of a selection is meant.
#pragma once
#include <cstdint>
#include <string_view>

namespace vr {

// What a value of a set is to the database: something to compare with, or a pattern of one of three sorts.
enum class PatternKind : uint8_t { None, Like, StartsWith, Attribute };

// The word that stands before a pattern when it is handed to a driver: "VANTREL_LIKEAn*".
constexpr std::string_view patternKeyword(PatternKind kind) {
  constexpr std::string_view kKeywords[] = {"", "VANTREL_LIKE", "VANTREL_STARTWITH", "VANTREL_UDA"};
  return kKeywords[uint8_t(kind)];
}

}  // namespace vr
