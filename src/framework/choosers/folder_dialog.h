// Choosing a folder, for the Browse buttons of dialogs.
#pragma once
#include "platform/window/file_dialog.h"

namespace vr {

class QMFolderDialog : public CFolderDialog {
 public:
  explicit QMFolderDialog(CWnd* parent, std::string_view initial = {});
  int DoModal() override;
  // After OK the chosen folder, with a slash at its end. Otherwise it is the initial one.
  const std::string& GetFolder() const { return chosen_; }

 private:
  std::string chosen_;
};

}  // namespace vr
