// How a single series looks; or a group, where groups have the colours.
#pragma once
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class SeriesPage : public ChartPage {
 public:
  explicit SeriesPage(EditedChart&);

 private:
  enum : uint16_t {
    kTemplate = 50566,
    kNames = 1000,
    kColour = 1001,
    kSample = 1002,
    kMarkerShape = 1003,
    kValues = 1004,
    kLabels = 1005,
    kSecondAxis = 1006,
    kOffset = 1007
  };

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool listsGroups() const;
  ChartElement riser() const;  // that is chosen in the list
  void chooseColour();

  int16_t row_ = 0;
};

}  // namespace vr::chartDialogs
