// Chooses a file for the dialogs of databases, dictionaries, queries and indexes.
#pragma once
#include <optional>

#include "database/access/database_dialogs.h"

namespace vr {

// Filters as a CFileDialog takes them.
std::string fileDialogFilters(const std::vector<DBFileFilter>&);

struct FileChoice {
  CWnd* owner = nullptr;
  std::string title;
  // The dialog begins in the folder of the name, which may be a pattern; without one where the last dialog
  // ended; and else in `folder`.
  std::string folder, fileName;
  std::string defaultExtension;  // without its point
  std::vector<DBFileFilter> filters;
};

// The path of the file, or nothing when the user has cancelled. A new file gets the default extension.
std::optional<std::string> ChooseFileToOpen(const FileChoice&);

// The path with the extension, unless it has that one, or an older one of dictionaries for which it stands
// too.
std::string withDefaultExtension(std::string path, std::string_view extension);

}  // namespace vr
