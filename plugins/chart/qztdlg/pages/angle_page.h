// The page that chooses from where a 3-D chart is seen.
#pragma once
#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class AnglePage : public ChartPage {
 public:
  explicit AnglePage(EditedChart&);

 private:
  using enum chartAnglePage::Id;
  void UpdateControls() override;
};

}  // namespace vr::chartDialogs
