// The skeleton of a library that delivers exported files. Each has one destination. It defines
// destinationLibrary(), and includes entries.h in the same file.
#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "output/export/export_api.h"
#include "plugins/export/common/failure.h"
#include "plugins/export/common/options.h"

namespace vr {

class CWnd;

struct ExportedFile {
  std::string path;      // where it lies now
  std::string name;      // how the user should know it: "orders.pdf"
  std::string mimeType;  // may be empty
  size_t number;         // among those that the format's options do not name, from 0
  bool isInPlace;        // The file was written where it stays.
};

// The two functions may throw ExportFailure.
struct DestinationLibrary {
  uint32_t nameId;  // of its display name in the resources
  OptionsForm options;
  // Asks the user for what the options lack, and throws kExportCancelled. Null: there is nothing to ask.
  FormatOptions (*complete)(CWnd* parent, const ExportFormatOutput&, FormatOptions);
  void (*deliver)(const ExportFormatOutput&, const FormatOptions&, std::span<const ExportedFile>);
  // Where the first file will stand, and the others beside it. Then the engine writes them there. Null, or an
  // empty answer: only `deliver` knows.
  std::string (*place)(const FormatOptions&) = nullptr;
};

const DestinationLibrary& destinationLibrary();  // Each library defines its own.

inline bool isEmptyText(const char* text) {
  return !text || !*text;
}

// Each file that is not yet in place comes under the first path, or beside it under a name with its number.
// Existing files are replaced, once all are complete.
void placeFiles(std::span<const ExportedFile>, const std::string& firstPath);

// What the entries do; see entries.h.
struct DestinationEntries {
  static const ExportDestinationList* list(const DestinationLibrary&);
  static int32_t init(const DestinationLibrary&, void* parent, uint32_t destinationId, const void* options,
                      const ExportFormatOutput*, ExportHandle*, const ExportDestinationIO**);
  static int32_t term(ExportHandle);
  static int32_t encodeOptions(ExportHandle, void** options, uint32_t* length);
  static int32_t decodeOptions(const DestinationLibrary&, void* options);
  static int32_t deliver(const DestinationLibrary&, ExportHandle, const ExportOutputFiles*);
  static const char* errorText(ExportHandle);
};

}  // namespace vr
