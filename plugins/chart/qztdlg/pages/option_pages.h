// What a chart of some type has besides its data: bars, markers, pies, the legend, and texts beside the
// values.
#pragma once
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class OptionsPage : public ChartPage {
 public:
  explicit OptionsPage(EditedChart&);

 private:
  enum : uint16_t {
    kTemplate = 50563,
    kBarGap = 1000,
    kMarkerSize = 1001,
    kMarkerShape = 1002,
    kPieTilt = 1003,
    kPieThickness = 1004,
    kPieMargin = 1005,
    kPiesInRow = 1006,
    kPieTitles = 1007
  };
  void UpdateControls() override;
};

class LegendPage : public ChartPage {
 public:
  explicit LegendPage(EditedChart&);

 private:
  enum : uint16_t { kTemplate = 50564, kShow = 1000, kPlace = 1001, kPieLayout = 1002 };
  void UpdateControls() override;
};

class LabelsPage : public ChartPage {
 public:
  explicit LabelsPage(EditedChart&);

 private:
  enum : uint16_t { kTemplate = 50565, kValues = 1000, kNames = 1001, kFormat = 1002 };
  void UpdateControls() override;
};

}  // namespace vr::chartDialogs
