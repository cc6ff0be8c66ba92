// Texts for errors, the family of the platform, and the parts of paths.
#pragma once
#include "mxlib/text/string.h"

namespace vr {

inline constexpr uint32_t kLastSystemError = 0xFFFFFFFF;  // the calling thread's errno
SString GetSystemErrorText(uint32_t code);
// Takes the description of the thread's error object. Without such an object it answers the system's text.
SString GetComErrorText(uint32_t code);

// The platform layer behaves as version 5.0 of the NT family. A minimum is major + minor / 100; 0 is any.
// Nothing here asks.
constexpr bool IsPlatformNT(double minimumVersion = 0) {
  return minimumVersion <= 5.0;
}
constexpr bool IsPlatform9x(double minimumVersion = 0) {
  return false;
}

// The parts of a path of this machine, which has no drive.
struct SPathParts {
  SString folder;  // with its last separator
  SString name;
  SString extension;  // with its point
};
SPathParts SplitPath(const SString& path);
SString MakePath(const SPathParts&);  // Adds the separator and the point where they are missing.

}  // namespace vr
