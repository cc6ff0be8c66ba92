/*
 * Runs the folder dialog under a title from the resources and takes over the path only after OK,
 * so cancelling keeps the folder known before.
 */
#include "framework/choosers/folder_dialog.h"

#include "framework/app/message.h"
#include "text_ids.h"

namespace vr {

QMFolderDialog::QMFolderDialog(CWnd* parent, std::string_view initial)
    : CFolderDialog(initial, parent), chosen_(initial) {
  title = resourceText(textId::chooseDirectory);
}

int QMFolderDialog::DoModal() {
  const int result = CFolderDialog::DoModal();
  if (result == IDOK) chosen_ = GetPathName();
  return result;
}

}  // namespace vr
