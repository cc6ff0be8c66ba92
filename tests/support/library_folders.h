// Folders from which libraries may be loaded, and test modules in them under the names of libraries.
#pragma once
#include "platform/system/file.h"
#include "platform/system/library.h"
#include "platform/system/library_folders.h"
#include "platform/system/registry.h"
#include "support/folder.h"

struct TestLibraryFolders {
  TestFolder settings, first, second;

  TestLibraryFolders() {
    vr::useRegistryFiles(settings / "user.txt", settings / "machine.txt");
    vr::setRegistryValue(vr::HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                         std::vector{first.path, second.path});
  }
  ~TestLibraryFolders() { vr::useRegistryFiles({}, {}); }

  // What it answers keeps the file open, so that a test can look into it at any time.
  vr::Library install(std::string_view module, std::string_view fileName) {
    return install(module, first, fileName);
  }
  vr::Library install(std::string_view module, const TestFolder& folder, std::string_view fileName) {
    vr::copyFile(::modulePath(module), folder / fileName);
    return vr::Library(folder / fileName);
  }
};

// While it exists, the system's own libraries are missing.
struct WithoutOwnLibraries {
  WithoutOwnLibraries() { vr::useOwnLibraries(false); }
  ~WithoutOwnLibraries() { vr::useOwnLibraries(true); }
};
