// The file dialogs for another place of a table's file, and for its indexes.
#include "database/access/database_dialogs.h"
#include "designer/database/file_chooser.h"
#include "framework/app/message.h"
#include "framework/controls/main_window.h"
#include "text_ids.h"

namespace vr {
namespace {

ErrorCode askForOther(CWnd* owner, const std::string& title, const std::vector<DBFileFilter>& filters,
                      std::string& path) {
  // The current path goes in as the file name, so the dialog starts from the file that is to be
  // replaced. Without an owner, the main window takes that place.
  const std::optional<std::string> chosen = ChooseFileToOpen(
      {.owner = owner ? owner : GetMainWindow(), .title = title, .fileName = path, .filters = filters});
  if (!chosen) return QMSetError(error::userCancelled);
  // Written only after a choice: when the user cancels, the caller still has the path it passed
  // in.
  path = *chosen;
  return 0;
}

}  // namespace

ErrorCode DatabaseDialogs::ChooseFile(CWnd* owner, const std::vector<DBFileFilter>& filters,
                                      std::string& path) {
  // The title is fixed here, while that for an index comes from the caller.
  return askForOther(owner, resourceText(textId::chooseDatabaseFile), filters, path);
}

ErrorCode DatabaseDialogs::ChooseIndexFile(CWnd* owner, const std::string& title,
                                           const std::vector<DBFileFilter>& filters, std::string& path) {
  return askForOther(owner, title, filters, path);
}

}  // namespace vr
