#include "plugins/export/k7mhtml/html_dialog.h"

#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/file_dialog.h"
#include "text_ids.h"

namespace vr {
namespace {

struct HtmlChoice {
  std::string file;
  bool navigator = false, separated = false;
};

class HtmlDialog : public QMDialog {
 public:
  HtmlDialog(CWnd* parent, HtmlChoice& choice) : QMDialog(kDialog, parent), choice_(choice) {}

 private:
  enum : uint16_t { kDialog = 50472, kFile = 1000, kBrowse = 1001, kNavigator = 1002, kSeparated = 1003 };

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kFile, choice_.file);
    DDX_Check(x, kNavigator, choice_.navigator);
    DDX_Check(x, kSeparated, choice_.separated);
  }
  void UpdateControls() override { enable(kSeparated, !text(kFile).empty()); }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kBrowse): browse(); return 0;
    }
    return QMDialog::OnMessage(m);
  }

  void browse() {
    CFileDialog files(false, "html", text(kFile), OFN_PATHMUSTEXIST | OFN_OVERWRITEPROMPT,
                      resourceText(textId::exportHtmlFiles), this);
    if (files.DoModal() != IDOK) return;
    setText(kFile, files.GetPathName());
    UpdateControls();
  }

  HtmlChoice& choice_;
};

}  // namespace

FormatOptions askForHtmlOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  HtmlChoice choice;
  if (HtmlDialog(parent, choice).DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  const ExportHtmlOptions options{.fileName = choice.file.empty() ? nullptr : choice.file.c_str(),
                                  .pageNavigator = choice.navigator,
                                  .separatedPages = choice.separated};
  return {form, &options};
}

}  // namespace vr
