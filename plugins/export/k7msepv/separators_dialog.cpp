#include "plugins/export/k7msepv/separators_dialog.h"

#include "platform/base/text.h"
#include "plugins/export/common/data_dialog.h"

namespace vr {
namespace {

struct Separators {
  std::string separator = ",", quote = "\"";
  ExportSeparatedValuesOptions options;
};

class SeparatorsDialog : public QMDialog {
 public:
  SeparatorsDialog(CWnd* parent, Separators& chosen) : QMDialog(kDialog, parent), chosen_(chosen) {}

 private:
  enum : uint16_t { kDialog = 50461, kSeparator = 1002, kQuote = 1003 };

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kSeparator, chosen_.separator);
    DDX_Text(x, kQuote, chosen_.quote, 1);
    exchangeDataOptions(x, chosen_.options);
  }
  void UpdateControls() override { enable(IDOK, !text(kSeparator).empty() && !text(kQuote).empty()); }

  Separators& chosen_;
};

}  // namespace

FormatOptions askForSeparators(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  Separators chosen;
  if (SeparatorsDialog(parent, chosen).DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  size_t position = 0;
  chosen.options.stringDelimiter = nextCharacter(chosen.quote, position);
  chosen.options.fieldDelimiter = chosen.separator.c_str();
  return {form, &chosen.options};
}

}  // namespace vr
