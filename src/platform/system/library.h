// Shared objects that the system loads by name. Callers name them as ever, "K7NEXCEL.DLL"; here that is
// k7nexcel.so or libk7nexcel.so. They are taken only from the folder of this library and from those that the
// machine's owner lists in HKEY_LOCAL_MACHINE "SOFTWARE\Vantrel Reports", value "LibraryFolders"; no search
// path of the environment counts.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace vr {

// A loaded library. Copies share it; the last one unloads it.
class Library {
 public:
  Library() = default;
  explicit Library(std::string_view name);  // a name, or a path into one of the folders; see error()
  explicit operator bool() const { return handle_ != nullptr; }
  const std::string& path() const { return path_; }
  const std::string& error() const { return error_; }  // why it is not loaded
  template <class F>
  F* entry(const char* name) const {  // null when it has none
    return reinterpret_cast<F*>(find(name));
  }

 private:
  void* find(const char* name) const;
  std::shared_ptr<void> handle_;
  std::string path_, error_;
};

std::string findLibrary(std::string_view name);                    // its path; empty when there is none
std::vector<std::string> findLibraries(std::string_view pattern);  // "k7n*.dll": paths, folder by folder
std::vector<std::string> librariesIn(const std::string& folder, std::string_view pattern);  // names, sorted
std::vector<std::string> libraryFolders();
std::string libraryTitle(std::string_view path);  // ".../libk7nexcel.so" and "K7NEXCEL.DLL" are "k7nexcel"
std::string modulePath();                         // The path of this library's own file.
std::string moduleFolder();

}  // namespace vr
