#include "plugins/export/common/pages/page_range_dialog.h"

#include "framework/dialogs/dialog.h"

namespace vr {
namespace {

constexpr int32_t kLastPage = 999999;

class PageRangeDialog : public QMDialog {
 public:
  PageRangeDialog(CWnd* parent, ExportPageRangeOptions& range) : QMDialog(kDialog, parent), range_(range) {}

 private:
  enum : uint16_t { kDialog = 50470, kAll = 1000, kOnlyRange = 1001, kFirst = 1002, kLast = 1003 };

  void DoDataExchange(CDataExchange& x) override {
    constexpr ChoiceOf<int32_t> kChoices[] = {{kAll, 0}, {kOnlyRange, 1}};
    DDX_Radio(x, range_.onlyRange, kChoices);
    DDX_Number(x, kFirst, range_.firstPage, 1, kLastPage);
    DDX_Number(x, kLast, range_.lastPage, 1, kLastPage);
  }
  void UpdateControls() override { enable({kFirst, kLast}, isChecked(kOnlyRange)); }

  ExportPageRangeOptions& range_;
};

}  // namespace

FormatOptions askForPageRange(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  ExportPageRangeOptions range;
  if (PageRangeDialog(parent, range).DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  if (range.lastPage < range.firstPage) std::swap(range.firstPage, range.lastPage);
  return {form, &range};
}

}  // namespace vr
