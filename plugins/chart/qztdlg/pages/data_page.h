// How the data are laid out: what the series are, their order, and which axis and colours tell them apart.
#pragma once
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class DataPage : public ChartPage {
 public:
  explicit DataPage(EditedChart&);

 private:
  enum : uint16_t {
    kTemplate = 50562,
    kSwap = 1000,
    kReverseSeries = 1001,
    kReverseGroups = 1002,
    kColouring = 1003,
    kSecondAxis = 1004
  };
  void UpdateControls() override;
};

}  // namespace vr::chartDialogs
