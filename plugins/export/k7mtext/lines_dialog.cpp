/*
 * Asks for the lines on a page and hands them to askWith() as ExportPaginatedTextOptions.
 */
#include "plugins/export/k7mtext/lines_dialog.h"

#include "dialogs/export-pages.h"
#include "plugins/export/common/options_dialog.h"

namespace vr {
namespace {

class LinesDialog : public QMDialog {
 public:
  explicit LinesDialog(CWnd* parent) : QMDialog(kTemplate, parent) {}
  const ExportPaginatedTextOptions& GetOptions() const { return options_; }

 private:
  using enum linesPerPageDialog::Id;
  enum : uint16_t { kUsualPage = 60 };

  void DoDataExchange(CDataExchange& x) override {
    // The bounds are those of a uint16_t, and 0 is allowed because it has a meaning of its own.
    DDX_Number(x, kLines, options_.linesPerPage, 0, UINT16_MAX);
  }

  // The dialog opens with 60 lines.
  ExportPaginatedTextOptions options_{.linesPerPage = kUsualPage};
};

}  // namespace

FormatOptions askForLinesOnPage(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(LinesDialog(parent), form);
}

}  // namespace vr
