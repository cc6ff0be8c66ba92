#include "plugins/export/k7msepv/separators_dialog.h"

#include "platform/base/text.h"
#include "plugins/export/common/data_dialog.h"

namespace vr {
namespace {

class SeparatorsDialog : public QMDialog {
 public:
  explicit SeparatorsDialog(CWnd* parent) : QMDialog(kDialog, parent) {}

  ExportSeparatedValuesOptions GetOptions() const {
    ExportSeparatedValuesOptions options = options_;
    size_t position = 0;
    options.stringDelimiter = nextCharacter(quote_, position);
    options.fieldDelimiter = separator_.c_str();
    return options;
  }

 private:
  enum : uint16_t { kDialog = 50461, kSeparator = 1002, kQuote = 1003 };

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kSeparator, separator_);
    DDX_Text(x, kQuote, quote_, 1);
    exchangeDataOptions(x, options_);
  }
  void UpdateControls() override { enable(IDOK, !text(kSeparator).empty() && !text(kQuote).empty()); }

  std::string separator_ = ",", quote_ = "\"";
  ExportSeparatedValuesOptions options_;
};

}  // namespace

FormatOptions askForSeparators(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(SeparatorsDialog(parent), form);
}

}  // namespace vr
