/*
 * Shows one of two dialogs for separated values and turns what was entered into FormatOptions.
 * Each dialog fills its own options block through DoDataExchange(), and askWith() gets the dialog
 * together with the form that describes that block. The controls that both share go through one
 * template, which relies on equal ids.
 */
#include "plugins/export/k7msepv/separators_dialog.h"

#include "dialogs/export-records.h"
#include "platform/base/text.h"
#include "plugins/export/common/data_dialog.h"

namespace vr {
namespace {

// What both dialogs have, with the same ids.
template <class Block>
void exchangeOptions(CDataExchange& x, Block& options) {
  exchangeDataOptions(x, options);
  DDX_Check(x, valueLinesDialog::kColumnNames, options.columnNames);
}

class ValueLinesDialog : public QMDialog {
 public:
  explicit ValueLinesDialog(CWnd* parent) : QMDialog(kTemplate, parent) {}
  const ExportValueLinesOptions& GetOptions() const { return options_; }

 private:
  using enum valueLinesDialog::Id;
  void DoDataExchange(CDataExchange& x) override { exchangeOptions(x, options_); }

  ExportValueLinesOptions options_;
};

class SeparatorsDialog : public QMDialog {
 public:
  explicit SeparatorsDialog(CWnd* parent) : QMDialog(kTemplate, parent) {}

  // Works on a copy, as the two texts are kept outside options_. The separator is passed as a
  // pointer into separator_, so the result is good only while this dialog exists and the text is
  // unchanged.
  ExportSeparatedValuesOptions GetOptions() const {
    ExportSeparatedValuesOptions options = options_;
    size_t position = 0;
    // Takes the first character of the text, which may have several bytes.
    options.stringDelimiter = nextCharacter(quote_, position);
    options.fieldDelimiter = separator_.c_str();
    return options;
  }

 private:
  using enum separatorsDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kSeparator, separator_);
    DDX_Text(x, kQuote, quote_, /*mostLength=*/1);
    exchangeOptions(x, options_);
  }
  // OK stays disabled until both fields have a text, so neither delimiter can be left empty.
  void UpdateControls() override { enable(IDOK, !text(kSeparator).empty() && !text(kQuote).empty()); }

  std::string separator_ = ",", quote_ = "\"";
  ExportSeparatedValuesOptions options_;
};

}  // namespace

FormatOptions askForValueLines(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(ValueLinesDialog(parent), form);
}

FormatOptions askForSeparators(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(SeparatorsDialog(parent), form);
}

}  // namespace vr
