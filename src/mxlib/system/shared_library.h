// A library that is loaded by name, from the folders that platform/system/library.h allows.
#pragma once
#include <memory>

#include "mxlib/text/string.h"
#include "platform/base/error.h"

namespace vr {

class Library;

struct CSharedLibraryException : CException {
  enum Kind : uint32_t { Loading, Resolving, Freeing };
  CSharedLibraryException(Kind failed, SString detail) : kind(failed), text(std::move(detail)) {}
  const char* what() const noexcept override { return text.c_str(); }
  Kind kind;
  SString text;
};

// Copies share the library. It stays loaded, also after the last of them is gone, until one of them frees it.
// Every failure throws CSharedLibraryException.
class CSharedLibrary {
 public:
  CSharedLibrary() = default;
  explicit CSharedLibrary(const SString& name);

  bool IsLoaded() const { return !m_hDLL.expired(); }
  const SString& GetName() const { return name_; }
  void* GetFunction(const SString& entryName) const;
  bool FreeLibrary();  // Answers true.
  // "NAME.dll", by which platform/system/library.h finds NAME.so too.
  static SString MakeLibraryName(const SString& baseName) { return baseName + ".dll"; }

 private:
  std::weak_ptr<Library> m_hDLL;
  SString name_;
};

}  // namespace vr
