/*
 * Turns a library name into files on this machine and loads the first that works. The name is cut
 * down to a title, and candidatesFor looks for that title in the permitted folders and puts the
 * hits in order. findLibrary returns the first hit without loading it, while the constructor of
 * Library tries one after another and ends with a handle or with the reason of the first failure.
 * The folders are worked out anew at each call, from a switch for the whole process and from the
 * registry.
 */
#include "platform/system/library.h"

#include <dlfcn.h>
#include <link.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <fstream>

#include "platform/system/file.h"
#include "platform/system/library_folders.h"
#include "platform/system/names.h"
#include "platform/system/registry.h"

namespace vr {

constexpr std::string_view kPrefix = "lib", kExtension = ".so";
static std::atomic<bool> ownLibrariesCount = true;

// Keeps the slash: "/opt/x.so" gives "/opt/". A bare name gives nothing, which candidatesFor takes
// as leave to look in each folder.
static std::string folderPart(std::string_view path) {
  return std::string(path.substr(0, path.rfind('/') + 1));
}

std::string modulePath() {
  static const std::string found = [] {
    Dl_info info;
    // Asks which loaded object holds this function, so the answer is the library's file even when
    // another program has loaded it.
    if (!dladdr(reinterpret_cast<void*>(&modulePath), &info)) return std::string();
    char* path = realpath(info.dli_fname, nullptr);
    std::string result = path ? path : "";
    free(path);
    return result;
  }();
  return found;
}

// The loader's path may lead from the folder in which the program begins, and a service leaves that at once.
static const std::string pathAtStart = modulePath();

std::string moduleFolder() {
  std::string path = modulePath();
  return path.substr(0, path.rfind('/'));
}

void useOwnLibraries(bool use) {
  ownLibrariesCount = use;
}

std::vector<std::string> libraryFolders() {
  std::vector<std::string> folders;
  if (ownLibrariesCount) folders.push_back(moduleFolder());
  auto listed = registryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders");
  if (auto* more = listed ? std::get_if<std::vector<std::string>>(&*listed) : nullptr)
    for (auto& folder : *more)
      if (folder.starts_with('/')) folders.push_back(folder);
  return folders;
}

std::string libraryTitle(std::string_view path) {
  path.remove_prefix(path.find_last_of("/\\") + 1);  // npos + 1 is 0
  std::string title = lowerName(path);
  // The prefix goes only together with ".so": "libk7n.so" becomes "k7n", but "LIBK7N.DLL" becomes
  // "libk7n". "lib.so" stays "lib", so that a title is left.
  bool isOurs = title.ends_with(kExtension);
  if (isOurs || title.ends_with(".dll")) title.erase(title.rfind('.'));
  if (isOurs && title.size() > kPrefix.size() && title.starts_with(kPrefix)) title.erase(0, kPrefix.size());
  return title;
}

std::vector<std::string> librariesIn(const std::string& folder, std::string_view pattern) {
  // Both sides are compared as titles: "k7n*.dll" becomes "k7n*" and so finds libk7nexcel.so.
  std::string wanted = libraryTitle(pattern);
  std::vector<std::string> names = filesIn(folder, "*.so");
  std::erase_if(names, [&](auto& name) { return !matchesPattern(libraryTitle(name), wanted); });
  return names;
}

std::vector<std::string> findLibraries(std::string_view pattern) {
  std::vector<std::string> paths;
  for (auto& folder : libraryFolders())
    for (auto& name : librariesIn(folder, pattern)) paths.push_back(folder + "/" + name);
  return paths;
}

// The files that may be meant, in the order in which they are tried.
static std::vector<std::string> candidatesFor(std::string_view name) {
  std::string title = libraryTitle(name), folder = folderPart(name);
  std::vector<std::string> paths;
  if (title.empty()) return paths;
  const auto add = [&](std::string path) {
    if (std::ranges::find(paths, path) == paths.end()) paths.push_back(std::move(path));
  };
  for (auto& allowed : libraryFolders()) {
    // A path in the name picks one of the permitted folders, and leads nowhere else. Comparing by
    // identity lets other spellings and links count.
    if (!folder.empty() && !sameFile(folder, allowed)) continue;
    for (auto prefix : {std::string_view(), kPrefix}) {
      std::string path = allowed + "/" + std::string(prefix) + title + std::string(kExtension);
      if (fileExists(path)) add(std::move(path));
    }
    for (auto& file : librariesIn(allowed, name))  // in another letter case
      if (libraryTitle(file) == title) add(allowed + "/" + file);
  }
  return paths;
}

std::string findLibrary(std::string_view name) {
  const std::vector<std::string> paths = candidatesFor(name);
  return paths.empty() ? std::string() : paths.front();
}

// The loader ends the process where a file lacks bytes, as one does that was copied to a full disk.
static bool isCutOff(const std::string& path) {
  const auto status = fileStatus(path);
  std::ifstream file(path, std::ios::binary);
  const auto readAt = [&](uint64_t offset, auto& record) {
    return bool(file.seekg(std::streamoff(offset)).read(reinterpret_cast<char*>(&record), sizeof record));
  };
  ElfW(Ehdr) header;
  if (!status || !readAt(0, header) || memcmp(header.e_ident, ELFMAG, SELFMAG)) return false;
  for (uint64_t i = 0; i < header.e_phnum; ++i) {
    ElfW(Phdr) segment;
    if (!readAt(header.e_phoff + i * sizeof segment, segment)) return true;
    if (segment.p_type != PT_LOAD) continue;
    // Subtracting avoids the overflow that offset plus length could have, and the first test keeps
    // the difference from going below 0. With 1000 bytes, a segment of 200 at 900 is cut off, as
    // 200 > 100.
    if (segment.p_offset > status->size || segment.p_filesz > status->size - segment.p_offset) return true;
  }
  return false;
}

Library::Library(std::string_view name) {
  for (const std::string& path : candidatesFor(name)) {
    const bool cutOff = isCutOff(path);
    // RTLD_NOW makes a library with unresolved functions fail here and not at a later call.
    if (void* handle = cutOff ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL)) {
      handle_ = std::shared_ptr<void>(handle, dlclose);
      path_ = path;
      error_.clear();
      return;
    }
    if (!path_.empty()) continue;  // The first failure is told.
    // path_ stays set after a failure, so whether a library is loaded must be asked of the handle.
    path_ = path;
    error_ = cutOff ? path + ": file too short" : dlerror();
  }
  if (path_.empty()) error_ = std::string(name) + ": not found";
}

void* Library::find(const char* name) const {
  // dlsym would take a null handle for RTLD_DEFAULT and search the whole program.
  return handle_ ? dlsym(handle_.get(), name) : nullptr;
}

}  // namespace vr
