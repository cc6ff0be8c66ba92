// The titles of the chart and of its axes.
#pragma once
#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class TitlesPage : public ChartPage {
 public:
  explicit TitlesPage(EditedChart&);

 private:
  using enum chartTitlesPage::Id;
  void UpdateControls() override;
};

}  // namespace vr::chartDialogs
