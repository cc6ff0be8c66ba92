// Shows the edited chart as it would be in a report, only smaller.
#pragma once
#include "platform/window/window.h"
#include "plugins/chart/qztdlg/edited_chart.h"

namespace vr::chartDialogs {

class ChartPreview : public CWnd {
 public:
  explicit ChartPreview(const EditedChart& chart) : chart_(chart) {}

 protected:
  void OnPaint(CDC&) override;

 private:
  const EditedChart& chart_;
};

}  // namespace vr::chartDialogs
