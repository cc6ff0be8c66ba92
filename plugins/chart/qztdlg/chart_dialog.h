// The one dialog of this library: pages under tabs, beside a preview that follows each change.
#pragma once
#include <memory>
#include <vector>

#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"
#include "plugins/chart/qztdlg/chart_preview.h"

namespace vr::chartDialogs {

using ChartPages = std::vector<std::unique_ptr<ChartPage>>;

class ChartDialog : public QMDialog {
 public:
  ChartDialog(CWnd* parent, EditedChart& chart, ChartPages pages)
      : QMDialog(kTemplate, parent), chart_(chart), preview_(chart), pages_(std::move(pages)) {}

 private:
  using enum chartOptions::Id;

  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;
  void showPage(size_t);

  EditedChart& chart_;
  ChartPreview preview_;
  ChartPages pages_;
  size_t shown_ = 0;
};

}  // namespace vr::chartDialogs
