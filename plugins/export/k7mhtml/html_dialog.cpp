/*
 * Asks for the options of an HTML export: a file and two check boxes. DoDataExchange carries the
 * boxes to and from the members, from which GetOptions builds the answer, so it has to run before
 * GetOptions is called.
 */
#include "plugins/export/k7mhtml/html_dialog.h"

#include "dialogs/export-pages.h"
#include "plugins/export/common/options_dialog.h"

namespace vr {
namespace {

class HtmlDialog : public OwnFileDialog {
 public:
  explicit HtmlDialog(CWnd* parent) : OwnFileDialog(kTemplate, parent, "html", textId::exportHtml) {}

  ExportHtmlOptions GetOptions() const {
    return {.fileName = chosenFile(), .pageNavigator = navigator_, .separatedPages = separated_};
  }

 private:
  using enum htmlDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    OwnFileDialog::DoDataExchange(x);
    DDX_Check(x, kNavigator, navigator_);
    DDX_Check(x, kSeparated, separated_);
  }
  // Pages of their own stand beside the file that is named.
  void UpdateControls() override { enable(kSeparated, hasFile()); }

  bool navigator_ = false, separated_ = false;
};

}  // namespace

FormatOptions askForHtmlOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(HtmlDialog(parent), form);
}

}  // namespace vr
