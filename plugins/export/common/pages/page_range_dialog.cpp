/*
 * Asks whether to export all pages or a range, and hands the answer to askWith, which builds the
 * options or throws when the dialog is cancelled. The data exchange fills one member, from which
 * GetOptions makes an ordered copy.
 */
#include "plugins/export/common/pages/page_range_dialog.h"

#include "dialogs/export-pages.h"
#include "framework/dialogs/typing.h"
#include "plugins/export/common/options_dialog.h"

namespace vr {
namespace {

constexpr int32_t kLastPage = 999999;

class PageRangeDialog : public QMDialog {
 public:
  explicit PageRangeDialog(CWnd* parent) : QMDialog(kTemplate, parent) {}

  ExportPageRangeOptions GetOptions() const {
    ExportPageRangeOptions ordered = range_;
    // A range typed as 9 to 3 becomes 3 to 9. minmax returns references, so it reads the untouched
    // member: the first assignment must not change what the second one reads.
    std::tie(ordered.firstPage, ordered.lastPage) = std::minmax(range_.firstPage, range_.lastPage);
    return ordered;
  }

 private:
  using enum pageRangeDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    constexpr ChoiceOf<int32_t> kChoices[] = {{kAll, 0}, {kOnlyRange, 1}};
    DDX_Radio(x, range_.onlyRange, kChoices);
    DDX_Number(x, kFirst, range_.firstPage, 1, kLastPage);
    DDX_Number(x, kLast, range_.lastPage, 1, kLastPage);
  }
  void UpdateControls() override { enable({kFirst, kLast}, isChecked(kOnlyRange)); }
  intptr_t OnMessage(const Msg& m) override {
    // The base class handles the message first, and its answer is kept for the end.
    const intptr_t answer = QMDialog::OnMessage(m);
    if (m.key() == command(kOnlyRange)) {
      UpdateControls();  // The fields must be enabled before one gets the focus.
      typeInto(*this, kFirst);
    }
    return answer;
  }

  ExportPageRangeOptions range_;
};

}  // namespace

FormatOptions askForPageRange(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(PageRangeDialog(parent), form);
}

}  // namespace vr
