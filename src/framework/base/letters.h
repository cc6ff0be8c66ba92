// Numbers written in letters, as sections are called: "a" to "z", then "aa", "ab".
#pragma once
#include <cstdint>
#include <string>

namespace vr {

inline std::string lettersOf(uint32_t index, char first = 'a') {  // `first` is 'A' for capitals.
  constexpr uint32_t kLetters = 26;
  std::string letters;
  for (uint32_t number = index + 1; number > 0; number = (number - 1) / kLetters)
    letters.insert(0, 1, char(first + (number - 1) % kLetters));
  return letters;
}

}  // namespace vr
