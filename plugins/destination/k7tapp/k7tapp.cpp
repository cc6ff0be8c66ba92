// A program: the finished file is opened with the one that the user has chosen for its type.
#include <optional>

#include "platform/system/held_folder.h"
#include "platform/system/private_folder.h"
#include "platform/system/program.h"
#include "plugins/destination/common/entries.h"

namespace vr {
namespace {

void openFile(const ExportFormatOutput&, const FormatOptions& options, std::span<const ExportedFile> files) {
  if (files.empty()) return;
  std::optional<PrivateFolder> folder;
  std::string path = files[0].path;
  if (!files[0].isInPlace) {
    const char* chosen = options.as<ExportApplicationOptions>().fileName;
    if (isEmptyText(chosen)) folder.emplace();
    path = folder ? *folder / files[0].name : chosen;
    placeFiles(files, path);
  }
  if (!openDocument(path)) throw ExportFailure(textId::exportNoProgram, {files[0].name});
  // Nobody tells when the program has read its file, which may be after the end of this process.
  if (folder) giveHeldFolderAway(folder->path);
}

}  // namespace

const DestinationLibrary& destinationLibrary() {
  static const DestinationLibrary library{
      .nameId = textId::exportToProgram,
      .options = optionsForm<ExportApplicationOptions>({offsetof(ExportApplicationOptions, fileName)}),
      .complete = nullptr,
      .deliver = openFile};
  return library;
}

}  // namespace vr
