// The grid lines and scales of a chart: of one data axis, or of all axes of a 3-D chart.
#pragma once
#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

struct ScaleAttributes {
  ChartAttribute<int16_t> needsNoZero;
  ChartAttribute<ChartValueRange> range;
  std::vector<ChartAttribute<ChartNumberFormat>> formats;
};

class ScalePage : public ChartPage {
 protected:
  // The divisions are 0 when the engine chooses them.
  ScalePage(uint16_t templateId, EditedChart&, const ScaleAttributes&, Bound<ChartDivision> divisions);
  void UpdateControls() override;

 private:
  enum : uint16_t {  // controls that have the same ids in the templates of all these pages
    kNeedsNoZero = 1010,
    kManualRange = 1011,
    kMinimum = 1012,
    kMaximum = 1013,
    kManualDivisions = 1014,
    kDivisions = 1015,
    kFormat = 1016
  };
};

enum class DataAxis : uint8_t { First, Second };

class DataAxisPage : public ScalePage {
 public:
  DataAxisPage(EditedChart&, DataAxis);

 private:
  // The templates for the first and the second axis, and controls that both have.
  enum : uint16_t { kFirst = 50567, kSecond = 50568, kMajorLines = 1000, kMinorLines = 1001 };
  void UpdateControls() override;
};

class SolidAxesPage : public ScalePage {
 public:
  explicit SolidAxesPage(EditedChart&);

 private:
  using enum chartAxesPage::Id;
};

}  // namespace vr::chartDialogs
