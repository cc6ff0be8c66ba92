/*
 * Lets the user choose how a chart reads a cross-tab or an OLAP grid: which side it follows, and
 * what divides that side. A shared base fills two lists from the grid and writes a selection
 * straight into the sheet's choice, so filling is one-way and nothing is left to save. The derived
 * panels supply the grid and the split, and add a summary list or a dialog for sliced members. A
 * change of side refills the lists, because the possible divisions depend on it.
 */
#include <algorithm>

#include "charts/data/olap_value_grid.h"
#include "designer/experts/chart/data_panel.h"
#include "designer/experts/chart/sliced_members.h"
#include "dialogs/chart-expert.h"
#include "framework/app/message.h"
#include "framework/controls/combo_boxes.h"
#include "text_ids.h"

namespace vr {
namespace {

// What a chart shows of a cross-tab or an OLAP grid: the outermost group of one side, which the other side or
// the next group may divide.
class ChartGridPanel : public ChartDataPanel {
 protected:
  struct Controls {
    uint16_t panel, onChangeOf, subdividedBy;
  };
  ChartGridPanel(const Controls& ids, VChartExpertSheet& sheet)
      : ChartDataPanel(ids.panel, sheet), ids_(ids) {}

  virtual const std::optional<ChartedGrid>& grid() const = 0;
  // Refers into the sheet's choice, so assigning to the result changes the chart's settings at
  // once, although the method is const.
  virtual GridSplit& split() const = 0;
  // Called after the split was written and, for a change of side, before the lists are filled
  // again.
  virtual void onSplitChanged() {}

  bool OnInitDialog() override {
    onChangeOf_.SubclassDlgItem(ids_.onChangeOf, *this);
    subdividedBy_.SubclassDlgItem(ids_.subdividedBy, *this);
    return ChartDataPanel::OnInitDialog();
  }

  void DoDataExchange(CDataExchange& x) override {
    if (x.save || !grid()) return;
    const GridSplit& shown = split();
    // sides_ and divisions_ keep the order of the list rows, since OnMessage() turns a row number
    // back into a value through them.
    sides_ = offeredSides(*grid());
    std::vector<std::string> names;
    for (const Axis side : sides_) names.push_back(grid()->groups[side][0]);
    fillChartList(onChangeOf_, names, size_t(std::ranges::find(sides_, shown.groups) - sides_.begin()));

    // Without a side there is no group to divide, so offeredDivisions() is not asked and "none" is
    // the one entry.
    divisions_ = sides_.empty() ? std::vector{GridSplit::None} : offeredDivisions(*grid(), shown.groups);
    names.clear();
    // A division by the other side is named after that side's outermost group. The remaining kind
    // takes the second group of the same side, so it may be offered only where groups[side] has
    // two entries.
    for (const GridSplit::Division division : divisions_)
      names.push_back(division == GridSplit::None          ? resourceText(textId::noSubdivision)
                      : division == GridSplit::ByOtherSide ? grid()->groups[other(shown.groups)][0]
                                                           : grid()->groups[shown.groups][1]);
    fillChartList(subdividedBy_, names,
                  size_t(std::ranges::find(divisions_, shown.division) - divisions_.begin()));
  }

  intptr_t OnMessage(const Msg& m) override {
    if (m.key() == command(ids_.onChangeOf, CBN_SELCHANGE)) {
      // Assigning the side alone puts the division back to its default, as one picked for the
      // former side may not exist for the new one.
      split() = {sides_[size_t(onChangeOf_.GetCurSel())]};
      onSplitChanged();
      UpdateData(false);
      return 0;
    }
    if (m.key() == command(ids_.subdividedBy, CBN_SELCHANGE)) {
      // No refill here: the offered divisions depend on the grid and the side, and neither has
      // changed.
      split().division = divisions_[size_t(subdividedBy_.GetCurSel())];
      onSplitChanged();
      return 0;
    }
    return ChartDataPanel::OnMessage(m);
  }

 private:
  const Controls ids_;
  QMComboBox onChangeOf_, subdividedBy_;
  std::vector<Axis> sides_;  // of each choice in the lists
  std::vector<GridSplit::Division> divisions_;
};

class VChartExpertDataCrosstabOptions : public ChartGridPanel {
 public:
  explicit VChartExpertDataCrosstabOptions(VChartExpertSheet& sheet)
      : ChartGridPanel({.panel = kTemplate, .onChangeOf = kOnChangeOf, .subdividedBy = kSubdividedBy},
                       sheet) {}

 private:
  using enum chartCrossTabPanel::Id;

  const std::optional<ChartedGrid>& grid() const override { return sheet_.source().crossTab; }
  GridSplit& split() const override { return sheet_.choice().crossTab.split; }

  bool OnInitDialog() override {
    show_.SubclassDlgItem(kShow, *this);
    return ChartGridPanel::OnInitDialog();
  }
  void DoDataExchange(CDataExchange& x) override {
    ChartGridPanel::DoDataExchange(x);
    if (x.save || !grid()) return;
    std::vector<std::string> names;
    for (const ChartSummary& summary : grid()->summaries) names.push_back(summary.name);
    // The summary is kept as an index into the grid's summaries, which is also its row in the
    // list.
    fillChartList(show_, names, sheet_.choice().crossTab.summary);
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() != command(kShow, CBN_SELCHANGE)) return ChartGridPanel::OnMessage(m);
    sheet_.choice().crossTab.summary = size_t(show_.GetCurSel());
    return 0;
  }

  QMComboBox show_;
};

class VChartExpertDataOlapOptions : public ChartGridPanel {
 public:
  explicit VChartExpertDataOlapOptions(VChartExpertSheet& sheet)
      : ChartGridPanel({.panel = kTemplate, .onChangeOf = kOnChangeOf, .subdividedBy = kSubdividedBy},
                       sheet) {}

 private:
  using enum chartOlapPanel::Id;

  const std::optional<ChartedGrid>& grid() const override { return sheet_.source().olapGrid; }
  GridSplit& split() const override { return sheet_.choice().olap.split; }
  // Levels picked for the former split are dropped, whether its side or its division changed.
  void onSplitChanged() override { sheet_.choice().olap.levels.reset(); }

  // chooseMembers() dereferences the grid object, so the button must stay disabled without one.
  void UpdateControls() override { enable(kOtherDimensions, sheet_.source().olapGridObject); }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() != command(kOtherDimensions)) return ChartGridPanel::OnMessage(m);
    if (auto e = chooseMembers()) QMReportError(e, this);
    return 0;
  }

  // The user begins with the members that the chart would show now.
  ErrorCode chooseMembers() {
    std::unique_ptr<RDValueGridDefinitionBase> data;
    if (auto e = sheet_.choice().Build(sheet_.report(), sheet_.source(), data)) return e;
    // The cast relies on Build() making an OLAP definition for this choice. The dialog edits a
    // copy of the slices, and the choice takes it over only after success, so an error leaves the
    // former members in place.
    auto members = CopySlices(static_cast<const RDOlapValueGridDefinition&>(*data).GetDimensionConditions());
    if (auto e = chooseSlicedMembers(this, *sheet_.source().olapGridObject, members)) return e;
    sheet_.choice().olap.members = std::move(members);
    return 0;
  }
};

}  // namespace

std::unique_ptr<ChartDataPanel> makeChartCrossTabPanel(VChartExpertSheet& sheet) {
  return std::make_unique<VChartExpertDataCrosstabOptions>(sheet);
}
std::unique_ptr<ChartDataPanel> makeChartOlapPanel(VChartExpertSheet& sheet) {
  return std::make_unique<VChartExpertDataOlapOptions>(sheet);
}

}  // namespace vr
