/*
 * Lets the user chart one group or two nested ones, and pick the summary to show. The first list
 * has an entry for each possible innermost group, and the second has the summaries of the one
 * chosen. Selections go straight into the sheet's choice, and a change of group refills both
 * lists.
 */
#include <algorithm>

#include "designer/experts/chart/data_panel.h"
#include "dialogs/chart-expert.h"
#include "framework/app/message.h"
#include "framework/controls/combo_boxes.h"
#include "text_ids.h"

namespace vr {
namespace {

// The groups right below the chart, with a summary of the innermost one.
class VChartExpertDataGroupOptions : public ChartDataPanel {
 public:
  explicit VChartExpertDataGroupOptions(VChartExpertSheet& sheet) : ChartDataPanel(kTemplate, sheet) {}

 private:
  using enum chartGroupPanel::Id;

  bool OnInitDialog() override {
    onChangeOf_.SubclassDlgItem(kOnChangeOf, *this);
    show_.SubclassDlgItem(kShow, *this);
    return ChartDataPanel::OnInitDialog();
  }

  void DoDataExchange(CDataExchange& x) override {
    if (x.save) return;
    const std::vector<ChartGroup>& groups = sheet_.source().groups;
    const ChartChoice& choice = sheet_.choice();
    innermost_ = sheet_.source().GetInnermostGroups(choice.place);
    std::vector<std::string> names;
    // With place 1, group 1 is listed by its own name, and group 2 as the pair of groups 1 and 2.
    for (const size_t group : innermost_)
      names.push_back(
          group == choice.place
              ? groups[group].name
              : QMFormatMessage(textId::twoGroups, groups[group - 1].name, groups[group].name).value_or(""));
    const size_t shown = choice.groups.GetInnermostGroup(choice.place);
    fillChartList(onChangeOf_, names, size_t(std::ranges::find(innermost_, shown) - innermost_.begin()));

    std::vector<std::string> summaries;
    // Without any innermost group, groups[shown] may not exist, so the summaries stay empty.
    if (!innermost_.empty())
      for (const ChartSummary& summary : groups[shown].summaries) summaries.push_back(summary.name);
    fillChartList(show_, summaries, choice.groups.summary);
  }

  intptr_t OnMessage(const Msg& m) override {
    ChartChoice& choice = sheet_.choice();
    switch (m.key()) {
      case command(kOnChangeOf, CBN_SELCHANGE):
        // An innermost group other than the chart's own place means that the chart has two groups.
        choice.groups.twoGroups = innermost_[size_t(onChangeOf_.GetCurSel())] != choice.place;
        choice.groups.FitTo(sheet_.source(), choice.place);
        // The summaries belong to the innermost group, so the second list has to follow the first.
        UpdateData(false);
        return 0;
      case command(kShow, CBN_SELCHANGE): choice.groups.summary = size_t(show_.GetCurSel()); return 0;
    }
    return ChartDataPanel::OnMessage(m);
  }

  QMComboBox onChangeOf_, show_;
  std::vector<size_t> innermost_;  // of each choice in the first list
};

}  // namespace

std::unique_ptr<ChartDataPanel> makeChartGroupPanel(VChartExpertSheet& sheet) {
  return std::make_unique<VChartExpertDataGroupOptions>(sheet);
}

}  // namespace vr
