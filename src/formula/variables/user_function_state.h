// What a user function library remembers between calls, at one moment of a report's run. Value sets share it.
#pragma once
#include <string>
#include <vector>

#include "formula/ufl/libraries.h"
#include "framework/base/ref.h"

namespace vr {

class FLUserFunctionState : public RefCounted {
 public:
  // The library is known by its file's title in lower case, since a state may outlive it.
  explicit FLUserFunctionState(std::string library, std::string bytes = {})
      : library_(std::move(library)), bytes_(std::move(bytes)) {}

  const std::string& GetLibraryName() const { return library_; }
  const std::string& GetBytes() const { return bytes_; }

  ErrorCode Capture(void* job) { return FLUserFunctionLibraries::SaveState(library_, job, bytes_); }
  ErrorCode Restore(void* job) const { return FLUserFunctionLibraries::RestoreState(library_, job, bytes_); }

 private:
  std::string library_, bytes_;
};

}  // namespace vr
