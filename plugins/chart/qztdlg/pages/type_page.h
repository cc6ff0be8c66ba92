// Chooses the type of the chart, and whether it lies on its side.
#pragma once
#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class TypePage : public ChartPage {
 public:
  TypePage(EditedChart&, ChartTypesOffered);

 private:
  using enum chartTypePage::Id;

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void showVariants();
  void choose(const std::vector<size_t>& rows, uint16_t list);

  const ChartTypesOffered offered_;
  // Rows of chartSubtypes() that the two lists show: the first row of each kind, and all rows of the chosen
  // kind.
  std::vector<size_t> kinds_, variants_;
};

}  // namespace vr::chartDialogs
