// Folders with puppets as export libraries. The engine's own libraries are there too.
#pragma once
#include "output/export/library_manager.h"
#include "output/export/puppets.h"
#include "support/library_folders.h"

// The Export dialog, and its two boxes

struct InstalledExports : TestLibraryFolders {
  ~InstalledExports() { vr::ExportDllManager::UnloadAll(); }

  ExportPuppet& installFormat(std::string_view name) { return install("export_format", name); }
  ExportPuppet& installDestination(std::string_view name) { return install("export_destination", name); }

 private:
  ExportPuppet& install(std::string_view module, std::string_view name) {
    libraries_.push_back(TestLibraryFolders::install(module, name));
    return *libraries_.back().entry<ExportPuppet*()>("GetPuppet")();
  }
  std::vector<vr::Library> libraries_;
};
