// What the dialogs share that ask for the options of a format.
#pragma once
#include "dialogs/export-records.h"
#include "framework/dialogs/dialog.h"
#include "plugins/export/common/format_library.h"

namespace vr {

// The dialog's GetOptions answers the block that the user has chosen. Throws kExportCancelled.
template <class Dialog>
FormatOptions askWith(Dialog&& dialog, const OptionsForm& form) {
  if (dialog.DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  const auto options = dialog.GetOptions();
  return {form, &options};
}

// Asks first for the file that the library shall write itself, if any. A button finds its place.
class OwnFileDialog : public QMDialog {
 protected:
  OwnFileDialog(uint16_t dialog, CWnd* parent, const char* extension, uint32_t formatNameId)
      : QMDialog(dialog, parent), extension_(extension), formatNameId_(formatNameId) {}

  void DoDataExchange(CDataExchange& x) override { DDX_Text(x, kFile, file_); }
  intptr_t OnMessage(const Msg&) override;

  bool hasFile() const { return !text(kFile).empty(); }  // in the field just now
  const char* chosenFile() const { return file_.empty() ? nullptr : file_.c_str(); }

 private:
  using enum xmlDialog::Id;  // The templates of all these dialogs have the same ids.
  void browse();

  const char* const extension_;
  const uint32_t formatNameId_;
  std::string file_;
};

}  // namespace vr
