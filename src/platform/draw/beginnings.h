// Measures of words that are much longer than a line, as base64 texts and keys are.
#pragma once
#include <string_view>

#include "platform/base/text.h"

namespace vr {

// Tries longer and longer beginnings until one passes the test, and answers whether one did. So a word of
// many lines is not measured as a whole for each of them.
template <class Test>
bool tryBeginnings(std::string_view text, Test test) {
  constexpr size_t kFirstLength = 512;
  for (size_t length = kFirstLength; length < text.size(); length *= 2)
    if (test(text.substr(0, characterStart(text, length)))) return true;
  return test(text);
}

}  // namespace vr
