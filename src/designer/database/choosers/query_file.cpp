#include "designer/database/choosers/query_file.h"

#include "database/access/file_location.h"
#include "designer/database/file_chooser.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/options/options_store.h"
#include "text_ids.h"

namespace vr {

// Despite its name, the export folder is where the dialogs for reports, queries and pick lists begin.
std::optional<std::string> ChooseQueryFile(CWnd* owner) {
  const std::optional<std::string> path = ChooseFileToOpen({.owner = owner,
                                                            .title = resourceText(textId::fileOpen),
                                                            .folder = GetExportDirectory(),
                                                            .fileName = "*.qry",
                                                            .defaultExtension = "qry"});
  const bool isQuery =
      path && (hasFileExtension(*path, "qry") || fileNameOf(*path).find('.') == std::string::npos);
  return isQuery ? path : std::nullopt;
}

}  // namespace vr
