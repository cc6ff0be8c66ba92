/*
 * Runs the dialog for opening a file and completes the name that comes back. A path that exists as
 * typed is returned as it is; one without a file goes through withDefaultExtension first.
 */
#include "designer/database/file_chooser.h"

#include <algorithm>

#include "database/access/file_location.h"
#include "framework/files/file.h"
#include "platform/system/names.h"
#include "platform/window/file_dialog.h"

namespace vr {
namespace {

// Dictionaries have had several extensions. A name that was typed with the first is complete, although the
// second is asked for.
struct KnownInstead {
  std::string_view typed, wanted;
};
// The pairs work in one direction: when "dc5" is wanted, "sales.dct" stays as it is, but when
// "dct" is wanted, "sales.dc5" becomes "sales.dc5.dct".
constexpr KnownInstead kDictionaries[] = {{"dct", "dc5"}, {"dct", "qvw"}, {"dc5", "qvw"}, {"qvw", "dc5"}};

}  // namespace

std::string fileDialogFilters(const std::vector<DBFileFilter>& filters) {
  std::string text;
  for (const DBFileFilter& filter : filters) text += filter.description + "|" + filter.pattern + "|";
  // Each part ends with a bar and one more closes the list, as in "All|*.*||".
  return text + "|";
}

std::string withDefaultExtension(std::string path, std::string_view extension) {
  const bool isKnown = std::ranges::any_of(kDictionaries, [&](const KnownInstead& known) {
    return equalNames(known.wanted, extension) && hasFileExtension(path, known.typed);
  });
  if (extension.empty() || isKnown || hasFileExtension(path, extension)) return path;
  return path.append(".").append(extension);
}

std::optional<std::string> ChooseFileToOpen(const FileChoice& choice) {
  CFileDialog dialog(true, {}, choice.fileName, OFN_HIDEREADONLY | OFN_PATHMUSTEXIST,
                     fileDialogFilters(choice.filters), choice.owner);
  dialog.title = choice.title;
  dialog.initialFolder = choice.folder;
  if (dialog.DoModal() != IDOK) return {};
  const std::string& path = dialog.GetPathName();
  return QMFileExists(path) ? path : withDefaultExtension(path, choice.defaultExtension);
}

}  // namespace vr
