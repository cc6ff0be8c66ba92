#pragma once
#include <doctest/doctest.h>

#include "framework/files/file.h"

namespace vr {

// Answers what one Read gives, and checks its code.
inline std::string readSome(QMFileBase& file, size_t count, ErrorCode expected = 0) {
  std::string bytes(count, 0);
  size_t got = 0;
  CHECK(file.Read(bytes.data(), count, got) == expected);
  return bytes.substr(0, got);
}

}  // namespace vr
