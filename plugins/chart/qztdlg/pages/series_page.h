// How a single series looks; or a group, where groups have the colours.
#pragma once
#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class SeriesPage : public ChartPage {
 public:
  explicit SeriesPage(EditedChart&);

 private:
  using enum chartSeriesPage::Id;

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool listsGroups() const;
  ChartElement riser() const;  // that is chosen in the list
  void chooseColour();

  int16_t row_ = 0;  // the chosen series, or group
};

}  // namespace vr::chartDialogs
