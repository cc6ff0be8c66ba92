#pragma once
#include <string>

#include "framework/base/error.h"

namespace vr {

// The whole text of a file that people have written, in UTF-8 or else in code page 1252.
ErrorCode ReadTextFile(const std::string& path, std::string& text);

}  // namespace vr
