#include "mxlib/system/shared_library.h"

#include <cerrno>
#include <mutex>
#include <set>

#include "mxlib/log/assertion.h"
#include "mxlib/log/log.h"
#include "mxlib/system/helpers.h"
#include "platform/system/library.h"

namespace vr {
namespace {

struct LoadedLibraries {
  std::mutex mutex;
  std::set<std::shared_ptr<Library>> all;
};

// The list of loaded libraries is never destroyed, because the logger frees its libraries while the program
// ends.
LoadedLibraries& loadedLibraries() {
  static auto& libraries = *new LoadedLibraries;
  return libraries;
}

[[noreturn]] void throwLibraryFailure(CSharedLibraryException::Kind kind, const char* traceHeading,
                                      const SString& text) {
  if (SLog::GetThreshold() >= EVENTLOG_DEBUG_TYPE) LogTrace("%s%s", traceHeading, text.c_str());
  throw CSharedLibraryException(kind, text);
}

}  // namespace

CSharedLibrary::CSharedLibrary(const SString& name) : name_(name) {
  auto library = std::make_shared<Library>(name.native());
  if (!*library)
    throwLibraryFailure(CSharedLibraryException::Loading, "CSharedLibrary::CSharedLibrary: Error: ",
                        SString("detail=DLLNAME: ") + name + " error: " + library->error());
  m_hDLL = library;
  std::lock_guard lock(loadedLibraries().mutex);
  loadedLibraries().all.insert(library);
}

void* CSharedLibrary::GetFunction(const SString& entryName) const {
  std::shared_ptr<Library> library = m_hDLL.lock();
  if (SAssert(library != nullptr, "m_hDLL!=0"))
    if (void* entry = library->entry<void>(entryName.c_str())) return entry;
  throwLibraryFailure(
      CSharedLibraryException::Resolving, "CSharedLibrary::GetFunction: Error: ",
      SString("detail=GETFUNCTION: ") + name_ + " error: " + GetSystemErrorText(library ? ENOSYS : EINVAL));
}

bool CSharedLibrary::FreeLibrary() {
  // This last reference unloads the library, after the lock is released.
  std::shared_ptr<Library> library = m_hDLL.lock();
  if (!SAssert(library != nullptr, "m_hDLL!=0"))
    throwLibraryFailure(CSharedLibraryException::Freeing, "CSharedLibrary::FreeLibrary: ",
                        SString("detail=FREELIBRARY:") + name_ + "error:" + GetSystemErrorText(EINVAL));
  std::lock_guard lock(loadedLibraries().mutex);
  loadedLibraries().all.erase(library);
  return true;
}

}  // namespace vr
