// Installed user functions, which go with the test.
#pragma once
#include "formula/ufl/libraries.h"
#include "support/library_folders.h"

struct LibraryFolders : TestLibraryFolders {
  ~LibraryFolders() { vr::FLUserFunctionLibraries::UnloadAll(); }
};

inline std::string logOf(const vr::Library& sample) {
  return sample.entry<const char*()>("SampleLog")();
}
