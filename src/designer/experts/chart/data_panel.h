// The panels of the page "Data", one for each layout. All lie in one place of the page.
#pragma once
#include "designer/experts/chart/chart_sheet.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/controls.h"

namespace vr {

class ChartDataPanel : public QMDialog {
 public:
  ChartDataPanel(uint16_t templateId, VChartExpertSheet& sheet) : QMDialog(templateId), sheet_(sheet) {}

 protected:
  // Enter and Escape are for the sheet.
  void OnOK() override { sheet_.PressOk(); }
  void OnCancel() override { sheet_.PressCancel(); }

  VChartExpertSheet& sheet_;
};

std::unique_ptr<ChartDataPanel> makeChartDetailPanel(VChartExpertSheet&);
std::unique_ptr<ChartDataPanel> makeChartGroupPanel(VChartExpertSheet&);
std::unique_ptr<ChartDataPanel> makeChartCrossTabPanel(VChartExpertSheet&);
std::unique_ptr<ChartDataPanel> makeChartOlapPanel(VChartExpertSheet&);

// Lists the texts in place of what is there, and selects one of them.
void fillChartList(CComboBox&, const std::vector<std::string>&, size_t selected);

}  // namespace vr
