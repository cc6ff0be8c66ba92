// A program: the finished file is opened with the one that the user has chosen for its type.
#include <mutex>

#include "platform/system/private_folder.h"
#include "platform/system/program.h"
#include "plugins/destination/common/entries.h"

namespace vr {
namespace {

// Nobody tells when the program has read its file, which may be after the end of this process. So such files
// stay until the system clears its temporary ones.
void keepForGood(std::unique_ptr<PrivateFolder> folder) {
  static auto* const kept = new std::vector<std::unique_ptr<PrivateFolder>>;
  static auto* const lock = new std::mutex;
  const std::lock_guard locked(*lock);
  kept->push_back(std::move(folder));
}

void openFile(const ExportFormatOutput&, const FormatOptions& options, std::span<const ExportedFile> files) {
  if (files.empty()) return;
  std::unique_ptr<PrivateFolder> folder;
  std::string path = files[0].path;
  if (!files[0].isInPlace) {
    const char* chosen = options.as<ExportApplicationOptions>().fileName;
    if (isEmptyText(chosen)) folder = std::make_unique<PrivateFolder>();
    path = folder ? *folder / files[0].name : chosen;
    placeFiles(files, path);
  }
  if (!openDocument(path)) throw ExportFailure(textId::exportNoProgram, {files[0].name});
  if (folder) keepForGood(std::move(folder));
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
