#include "plugins/export/common/data_dialog.h"

namespace vr {
namespace {

class DataDialog : public QMDialog {
 public:
  DataDialog(CWnd* parent, ExportDataOptions& options) : QMDialog(kDialog, parent), options_(options) {}

 private:
  enum : uint16_t { kDialog = 50460 };
  void DoDataExchange(CDataExchange& x) override { exchangeDataOptions(x, options_); }

  ExportDataOptions& options_;
};

}  // namespace

FormatOptions askForDataOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  ExportDataOptions options;
  if (DataDialog(parent, options).DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  return {form, &options};
}

}  // namespace vr
