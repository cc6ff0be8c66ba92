// Libraries that are loaded when they are first called, and what happens when that fails.
#pragma once
#include <cstdint>
#include <mutex>
#include <string>
#include <variant>

#include "platform/system/library.h"

namespace vr {

enum DelayLoadNotification : uint32_t { kDelayLibraryNotLoaded = 3, kDelayEntryNotFound = 4 };
struct DelayLoadInfo {
  std::string libraryName;                    // with its extension
  std::variant<std::string, uint32_t> entry;  // a name or an ordinal
};

// A library that is loaded with its first entry point, by any thread. Failures go to the hook, if it is
// installed.
class DelayedImport {
 public:
  explicit DelayedImport(std::string libraryName) : name_(std::move(libraryName)) {}
  void* GetEntry(const std::string& entryName);  // Answers null if the library or the entry is missing.

 private:
  std::string name_;
  std::mutex mutex_;
  Library library_;  // under the mutex
};

void InstallDelayLoadFailureHook();  // The application calls it first of all.

// Tries to load a missing library from its registered path, and logs what stays missing (46103, 46104).
// Answers the library of a successful try, and otherwise one that is not loaded.
Library DelayLoadFailureHook(uint32_t notification, const DelayLoadInfo&);

// Reads the value "Path" of the library's key below the machine's "Shared Tools", with environment variables
// expanded. The path is empty if there is none. Answers 0, or 2 if the key is missing.
uint32_t FindSharedToolPath(const std::string& libraryName, std::string& path);

}  // namespace vr
