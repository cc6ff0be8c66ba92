// The titles of the chart and of its axes.
#pragma once
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class TitlesPage : public ChartPage {
 public:
  explicit TitlesPage(EditedChart&);

 private:
  enum : uint16_t {
    kTemplate = 50572,
    kTitle = 1000,
    kSubtitle = 1001,
    kFootnote = 1002,
    kGroups = 1003,
    kData = 1004,
    kSecondData = 1005,
    kSeries = 1006
  };
  void UpdateControls() override;
};

}  // namespace vr::chartDialogs
