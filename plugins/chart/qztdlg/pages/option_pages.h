// What a chart of some type has besides its data: bars, markers, pies, the legend, and texts beside the
// values.
#pragma once
#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class OptionsPage : public ChartPage {
 public:
  explicit OptionsPage(EditedChart&);

 private:
  using enum chartOptionsPage::Id;
  void UpdateControls() override;
};

class LegendPage : public ChartPage {
 public:
  explicit LegendPage(EditedChart&);

 private:
  using enum chartLegendPage::Id;
  void UpdateControls() override;
};

class LabelsPage : public ChartPage {
 public:
  explicit LabelsPage(EditedChart&);

 private:
  using enum chartLabelsPage::Id;
  void UpdateControls() override;
};

}  // namespace vr::chartDialogs
