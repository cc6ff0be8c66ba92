// Folders from which libraries may be loaded, and test modules in them under the names of libraries.
#pragma once
#include "formula/ufl/libraries.h"
#include "platform/system/file.h"
#include "platform/system/library.h"
#include "platform/system/registry.h"
#include "support/folder.h"

struct LibraryFolders {
  TestFolder settings, first, second;

  LibraryFolders() {
    vr::useRegistryFiles(settings / "user.txt", settings / "machine.txt");
    vr::setRegistryValue(vr::HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                         std::vector{first.path, second.path});
  }
  ~LibraryFolders() {
    vr::FLUserFunctionLibraries::UnloadAll();
    vr::useRegistryFiles({}, {});
  }

  // What it answers keeps the file open, so that a test can look into it at any time.
  vr::Library install(std::string_view module, std::string_view fileName) {
    return install(module, first, fileName);
  }
  vr::Library install(std::string_view module, const TestFolder& folder, std::string_view fileName) {
    vr::copyFile(::modulePath(module), folder / fileName);
    return vr::Library(folder / fileName);
  }
};

inline std::string logOf(const vr::Library& sample) {
  return sample.entry<const char*()>("SampleLog")();
}
