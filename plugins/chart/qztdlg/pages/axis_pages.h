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
  using enum chartDataAxisPage::Id;  // The templates of all these pages have the same ids.
};

enum class DataAxis : uint8_t { First, Second };

class DataAxisPage : public ScalePage {
 public:
  DataAxisPage(EditedChart&, DataAxis);

 private:
  using enum chartDataAxisPage::Id;  // The template for the second axis has the same ids.
  enum : uint16_t { kFirst = chartDataAxisPage::kTemplate, kSecond = chartSecondAxisPage::kTemplate };
  void UpdateControls() override;
};

class SolidAxesPage : public ScalePage {
 public:
  explicit SolidAxesPage(EditedChart&);

 private:
  using enum chartAxesPage::Id;
};

}  // namespace vr::chartDialogs
