// Finds the export libraries in the library folders, and keeps them until the engine stops. None is loaded
// before it is used.
#pragma once
#include <vector>

#include "output/export/library.h"

namespace vr::ExportDllManager {

// Fills the lists of format and destination libraries once. Unless there is a library of each kind, both stay
// empty and the next call looks again.
[[nodiscard]] ErrorCode ScanExportDlls();
void UnloadAll();  // A library that an export still uses stays until that ends.

// The libraries in the order in which they were found. The lists are empty before a scan.
std::vector<std::shared_ptr<ExportFormatDll>> GetFormatLibraries();
std::vector<std::shared_ptr<ExportDestinationDll>> GetDestinationLibraries();

// What one library offers; nothing if it cannot be loaded.
std::vector<ExportFormat> GetFormats(const std::shared_ptr<ExportFormatDll>&);
std::vector<ExportDestination> GetDestinations(const std::shared_ptr<ExportDestinationDll>&);

// Finds format and destination by the names that options store: "KOMPDF.DLL" is k7mpdf or, if that is
// installed, vrxf_pdf. A format that is not there is an error; a destination is only missing in the request.
struct LibraryNumber {
  std::string_view library;
  uint32_t id = 0;
};
[[nodiscard]] ErrorCode FindFormatAndDestination(LibraryNumber format, LibraryNumber destination,
                                                 ExportRequest&);

}  // namespace vr::ExportDllManager
