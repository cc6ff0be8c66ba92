#include "plugins/export/k7mtext/lines_dialog.h"

#include "framework/dialogs/dialog.h"

namespace vr {
namespace {

class LinesDialog : public QMDialog {
 public:
  LinesDialog(CWnd* parent, ExportPaginatedTextOptions& text) : QMDialog(kDialog, parent), text_(text) {}

 private:
  enum : uint16_t { kDialog = 50471, kLines = 1000 };

  void DoDataExchange(CDataExchange& x) override { DDX_Number(x, kLines, text_.linesPerPage, 0, UINT16_MAX); }

  ExportPaginatedTextOptions& text_;
};

}  // namespace

FormatOptions askForLinesOnPage(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  constexpr uint16_t kUsualPage = 60;
  ExportPaginatedTextOptions text{.linesPerPage = kUsualPage};
  if (LinesDialog(parent, text).DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  return {form, &text};
}

}  // namespace vr
