// How the data are laid out: what the series are, their order, and which axis and colours tell them apart.
#pragma once
#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class DataPage : public ChartPage {
 public:
  explicit DataPage(EditedChart&);

 private:
  using enum chartLayoutPage::Id;
  void UpdateControls() override;
};

}  // namespace vr::chartDialogs
