// What the chart shows, and where it stands.
#pragma once
#include <array>

#include "designer/experts/chart/data_panel.h"
#include "dialogs/chart-expert.h"

namespace vr {

// Keeps no copy of the user's choice: what it shows is read from the sheet, which must outlive it.
class VChartExpertDataPage : public QMPropertyPage {
 public:
  explicit VChartExpertDataPage(VChartExpertSheet&);

 private:
  using enum chartExpertDataPage::Id;
  // Pairs each radio button with its layout, for the pictures, the exchange and the enabling
  // alike.
  static constexpr ChoiceOf<ValueGridKind> kLayouts[] = {{kDetail, ValueGridKind::Detail},
                                                         {kGroup, ValueGridKind::Group},
                                                         {kCrossTab, ValueGridKind::CrossTab},
                                                         {kOlap, ValueGridKind::Olap}};

  bool OnInitDialog() override;
  bool OnSetActive() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  void listPlaces();
  void choosePlace();
  void chooseLayout();
  // The kind must be below 4, as the index is not checked.
  ChartDataPanel& panel(ValueGridKind kind) { return *panels_[size_t(kind)]; }

  VChartExpertSheet& sheet_;
  std::array<std::unique_ptr<ChartDataPanel>, 4> panels_;  // by ValueGridKind
  // A row of the combo box is an index into this, so both are filled together in listPlaces.
  std::vector<uint16_t> places_;                           // those in the list
};

}  // namespace vr
