#include "plugins/export/common/data_dialog.h"

#include "dialogs/export-records.h"

namespace vr {
namespace {

class DataDialog : public QMDialog {
 public:
  explicit DataDialog(CWnd* parent) : QMDialog(kTemplate, parent) {}
  const ExportDataOptions& GetOptions() const { return options_; }

 private:
  using enum numbersAndDatesDialog::Id;
  void DoDataExchange(CDataExchange& x) override { exchangeDataOptions(x, options_); }

  ExportDataOptions options_;
};

}  // namespace

FormatOptions askForDataOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(DataDialog(parent), form);
}

}  // namespace vr
