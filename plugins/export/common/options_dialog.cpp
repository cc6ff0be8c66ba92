/*
 * Fills the file field of an options dialog from a save dialog, then lets the controls adjust to
 * the new path.
 */
#include "plugins/export/common/options_dialog.h"

#include "platform/window/file_dialog.h"

namespace vr {

intptr_t OwnFileDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kBrowse): browse(); return 0;
  }
  return QMDialog::OnMessage(m);
}

void OwnFileDialog::browse() {
  const std::string pattern = std::string("*.") + extension_;
  // With the extension "csv" the filter ends in "(*.csv)|*.csv||".
  CFileDialog files(/*open=*/false, extension_, text(kFile), OFN_PATHMUSTEXIST | OFN_OVERWRITEPROMPT,
                    resourceText(formatNameId_) + " (" + pattern + ")|" + pattern + "||", this);
  if (files.DoModal() != IDOK) return;
  setText(kFile, files.GetPathName());
  UpdateControls();
}

}  // namespace vr
