// From where a 3-D chart is seen.
#pragma once
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class AnglePage : public ChartPage {
 public:
  explicit AnglePage(EditedChart&);

 private:
  enum : uint16_t { kTemplate = 50571, kAngles = 1000 };
  void UpdateControls() override;
};

}  // namespace vr::chartDialogs
