// The formats and destinations that a client can name, each with its library, its number there and its
// options.
#pragma once
#include <span>
#include <string_view>

#include "output/export/library.h"
#include "output/export/options.h"

namespace vr {

// Options pass between a client's settings and a block of options_api.h.
struct ExportOptionsKind {
  ExportOptionsBlock (*makeBlock)(const ExportOptions&);  // The block has texts of its own.
  void (*readBlock)(const void* plainBlock, ExportOptions&);
};

template <class Type>
struct ExportTypeOf {
  Type type;
  std::string_view library;  // as clients read it; it may not be installed
  uint32_t id;               // of the format or destination within the library
  const ExportOptionsKind* options = nullptr;
};
using ExportFormatType = ExportTypeOf<VRExportFormatType>;
using ExportDestinationType = ExportTypeOf<VRExportDestinationType>;

std::span<const ExportFormatType> GetExportFormatTypes();

// Null: there is none. A library may be named as it was in older times ("KOMPDF") or as it is now ("k7mpdf").
const ExportFormatType* FindExportFormatType(VRExportFormatType);
const ExportFormatType* FindExportFormatType(std::string_view library, uint32_t id);
const ExportDestinationType* FindExportDestinationType(VRExportDestinationType);
const ExportDestinationType* FindExportDestinationType(std::string_view library);

}  // namespace vr
