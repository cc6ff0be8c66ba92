/*
 * Turns a client's options into an export request and back, by way of the tables of types. Filling
 * looks up the rows of both types, finds their libraries and has each row make its block. Reading
 * starts from default options, finds the rows again by library and copies the blocks into the
 * settings.
 */
#include "output/export/request.h"

#include "framework/base/error.h"
#include "output/export/library_manager.h"
#include "output/export/types.h"

namespace vr {
namespace {

template <class Row>
std::string_view libraryOf(const Row* row) {
  return row ? row->library : std::string_view();
}

template <class Row>
ExportOptionsBlock blockFor(const Row* row, const ExportOptions& options) {
  return row && row->options ? row->options->makeBlock(options) : nullptr;
}

// The options name the library that a plug-in has replaced.
std::string storedTitle(const ExportDll& library) {
  // Only the prefix changes, so the name can still be matched with a row of the tables.
  std::string title = library.GetBaseName();
  if (title.starts_with(kPluginPrefix)) title.replace(0, kPluginPrefix.size(), kFormatPrefix);
  return title;
}

// Lets the libraries free what decoding has made for the blocks. The blocks themselves are copies of ours,
// and go with the request. One that the library owns goes back to it by itself.
void freeDecoded(const ExportRequest& request) {
  ExportFormatDll& format = *request.format.library;
  if (request.formatOptions && !format.OwnsEncodedOptions())
    format.FreeFormatOptions(request.format.GetId(), request.formatOptions.get());
  if (request.destinationOptions)
    request.destination.library->FreeDestinationOptions(request.destination.GetId(),
                                                        request.destinationOptions.get());
}

template <class Row, class Type>
void readChoice(const Row* row, const ExportOptionsBlock& block, Type& type, ExportOptions& options) {
  if (!row) return;
  // The type is set even without a block, since some formats have no options. Without a row it
  // keeps its default.
  type = row->type;
  if (row->options && block) row->options->readBlock(block.get(), options);
}

}  // namespace

ErrorCode FillExportRequest(ExportOptions& options, ExportRequest& request) {
  const auto* format = FindExportFormatType(options.formatType);
  const auto* destination = FindExportDestinationType(options.destinationType);
  // Only a type that is set but has no row ends here. No type at all passes, gets an empty library
  // name and then fails as a missing library.
  if ((!format && options.formatType != vrEFTNoFormat) ||
      (!destination && options.destinationType != vrEDTNoDestination))
    return QMSetError(error::invalidExportOptions);
  // Set before the search, so that the names are there to read even when a library is missing.
  options.formatDllName = libraryOf(format);
  options.destinationDllName = libraryOf(destination);

  // The order of these tests matters: the rows are dereferenced only once both are known to exist.
  if (!format || !destination ||
      ExportDllManager::FindFormatAndDestination({format->library, format->id},
                                                 {destination->library, destination->id}, request) ||
      !request.destination.library)
    return QMSetError(error::exportLibraryMissing);
  // Each block holds its own copy of the options, so later changes to them do not reach the
  // request.
  request.formatOptions = blockFor(format, options);
  request.destinationOptions = blockFor(destination, options);
  return 0;
}

ExportOptions ReadExportRequest(const ExportRequest& request) {
  ExportOptions options;
  options.formatDllName = storedTitle(*request.format.library);
  options.destinationDllName = storedTitle(*request.destination.library);
  readChoice(FindExportFormatType(options.formatDllName, request.format.GetId()), request.formatOptions,
             options.formatType, options);
  // The name is enough here, as each destination has its own library. A format needs the id too:
  // KOMSEPV.DLL has three.
  readChoice(FindExportDestinationType(options.destinationDllName), request.destinationOptions,
             options.destinationType, options);
  // This comes last: until the texts are copied into the options, the blocks may still point to
  // what is freed here.
  freeDecoded(request);
  return options;
}

}  // namespace vr
