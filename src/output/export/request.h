// Converts the options of a client to what an export uses, and back.
#pragma once
#include "output/export/library.h"
#include "output/export/options.h"

namespace vr {

// Finds the libraries for the types, and fills the blocks for them. It sets the names of the libraries in the
// options. error::invalidExportOptions: there is no such type; error::exportLibraryMissing: it is not
// installed.
[[nodiscard]] ErrorCode FillExportRequest(ExportOptions&, ExportRequest&);

// Makes options that stand for the request, whose blocks its libraries have decoded. All others get their
// defaults. The libraries may free what the blocks refer to.
ExportOptions ReadExportRequest(const ExportRequest&);

}  // namespace vr
