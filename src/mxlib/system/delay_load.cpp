/*
 * Loads libraries on first use and turns to a hook when a library or an entry is missing. GetEntry
 * tries the library's name, then the hook, and keeps the first library that loads in `library_`
 * for later calls. The hook, once installed, looks in the registry for another path and logs what
 * it cannot mend.
 */
#include "mxlib/system/delay_load.h"

#include <atomic>

#include "mxlib/log/log.h"
#include "mxlib/text/message_format.h"
#include "platform/system/registry.h"

namespace vr {
namespace {

// Null until InstallDelayLoadFailureHook is called; up to then a failed load just gives null and
// logs nothing here.
std::atomic<decltype(&DelayLoadFailureHook)> failureHook;

Library callFailureHook(DelayLoadNotification notification, const DelayLoadInfo& info) {
  auto hook = failureHook.load();
  return hook ? hook(notification, info) : Library();
}

void logLoadFailure(const SMessageFormat& message) {
  LogEvent(EVENTLOG_ERROR_TYPE, kLibraryCategory, mxmessage::libraryEvent, {message.getText().c_str()});
}

}  // namespace

void* DelayedImport::GetEntry(const std::string& entryName) {
  std::unique_lock lock(mutex_);
  Library library = library_;
  lock.unlock();  // The hook logs, and a logging library may call this import.
  if (!library) {
    library = Library(name_);
    if (!library) library = callFailureHook(kDelayLibraryNotLoaded, {name_, entryName});
    // The failure is not remembered, so the next call tries again.
    if (!library) return nullptr;
    lock.lock();
    if (!library_) library_ = std::move(library);
    library = library_;  // Another thread may have been first.
    lock.unlock();
  }
  void* entry = library.entry<void>(entryName.c_str());
  if (!entry) callFailureHook(kDelayEntryNotFound, {name_, entryName});
  return entry;
}

void InstallDelayLoadFailureHook() {
  failureHook = DelayLoadFailureHook;
}

Library DelayLoadFailureHook(uint32_t notification, const DelayLoadInfo& info) {
  if (notification == kDelayLibraryNotLoaded) {
    std::string path;
    FindSharedToolPath(info.libraryName, path);
    if (Library library(path); library) return library;
    logLoadFailure(SMessageFormat(mxmessage::delayLibraryNotLoaded) << info.libraryName);
  } else if (notification == kDelayEntryNotFound) {
    SMessageFormat message(mxmessage::delayEntryNotFound);
    // The entry is a variant, and whichever alternative it holds is appended.
    std::visit([&](auto& entry) { message << entry; }, info.entry);
    logLoadFailure(message << info.libraryName);
  }
  return {};
}

uint32_t FindSharedToolPath(const std::string& libraryName, std::string& path) {
  constexpr uint32_t kKeyNotFound = 2;
  std::string key = "SOFTWARE\\Brenlow Software\\Shared Tools\\" + libraryName;
  path = registryText(HKEY_LOCAL_MACHINE, key, "Path").value_or("");
  // The answer 0 means only that the key exists: without its value "Path" the path is empty all
  // the same.
  return registryKeyExists(HKEY_LOCAL_MACHINE, key) ? 0 : kKeyNotFound;
}

}  // namespace vr
