// The disk: the finished file comes under the name that the options or the user give it.
#include <algorithm>
#include <cctype>

#include "platform/window/file_dialog.h"
#include "plugins/destination/common/entries.h"

namespace vr {
namespace {

std::string filterFor(const char* extension) {
  const std::string all = resourceText(textId::allFiles) + "|*||";
  if (isEmptyText(extension)) return all;
  std::string type = extension;
  for (char& c : type) c = char(std::toupper(uint8_t(c)));
  return formatMessage(textId::exportFilesOfType, {type}).value_or(type) + "|*." + extension + "|" + all;
}

// Files that the format names itself need no other name.
FormatOptions askForFile(CWnd* parent, const ExportFormatOutput& output, FormatOptions options) {
  const std::span files(output.files, output.count);
  const auto unnamed = std::ranges::find(files, 0, &ExportFileSpec::writtenByLibrary);
  if (unnamed == files.end() || !isEmptyText(options.as<ExportDiskOptions>().fileName)) return options;
  const ExportFileSpec& file = **unnamed;
  const std::string name = file.suggestedName ? file.suggestedName : "";
  CFileDialog dialog(/*open=*/false, file.extension ? file.extension : "", name.starts_with('*') ? "" : name,
                     OFN_PATHMUSTEXIST | OFN_OVERWRITEPROMPT, filterFor(file.extension), parent);
  dialog.title = resourceText(textId::exportChooseFile);
  if (dialog.DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  const ExportDiskOptions chosen{.fileName = dialog.GetPathName().c_str()};
  return {destinationLibrary().options, &chosen};
}

std::string placeOnDisk(const FormatOptions& options) {
  const char* const name = options.as<ExportDiskOptions>().fileName;
  return name ? name : "";
}

// Files that the format has named only at the end.
void placeOthers(const ExportFormatOutput&, const FormatOptions& options,
                 std::span<const ExportedFile> files) {
  placeFiles(files, placeOnDisk(options));
}

}  // namespace

const DestinationLibrary& destinationLibrary() {
  static const DestinationLibrary library{
      .nameId = textId::exportToDisk,
      .options = optionsForm<ExportDiskOptions>({offsetof(ExportDiskOptions, fileName)}),
      .complete = askForFile,
      .deliver = placeOthers,
      .place = placeOnDisk};
  return library;
}

}  // namespace vr
