#include "plugins/export/k7mxml/xml_dialog.h"

#include "framework/dialogs/dialog.h"
#include "platform/window/file_dialog.h"

namespace vr {
namespace {

class XmlDialog : public QMDialog {
 public:
  explicit XmlDialog(CWnd* parent) : QMDialog(kDialog, parent) {}

  std::string file;
  bool picturesBeside = true;

 private:
  enum : uint16_t { kDialog = 50464, kFile = 1000, kBrowse = 1001, kPictures = 1002 };

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kFile, file);
    DDX_Check(x, kPictures, picturesBeside);
  }
  // Only a file that is named has a place beside it.
  void UpdateControls() override { enable(kPictures, !text(kFile).empty()); }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kBrowse): chooseFile(); return 0;
    }
    return QMDialog::OnMessage(m);
  }

  void chooseFile() {
    CFileDialog files(false, "xml", text(kFile), OFN_PATHMUSTEXIST | OFN_OVERWRITEPROMPT, "XML|*.xml||",
                      this);
    if (files.DoModal() != IDOK) return;
    setText(kFile, files.GetPathName());
    UpdateControls();
  }
};

}  // namespace

FormatOptions askForXmlOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  XmlDialog dialog(parent);
  if (dialog.DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  const ExportXmlOptions options{.fileName = dialog.file.empty() ? nullptr : dialog.file.c_str(),
                                 .multipleFiles = dialog.picturesBeside};
  return {form, &options};
}

}  // namespace vr
