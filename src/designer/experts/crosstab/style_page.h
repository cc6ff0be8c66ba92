// Customize Style: what the gallery of styles sets as a whole, one by one, and some options of each row and
// column.
#pragma once
#include "designer/experts/crosstab/background_colour_list.h"
#include "designer/experts/wizard_page_dialog.h"
#include "designer/format/colour_combo.h"
#include "designer/grids/grid_format_page.h"
#include "designer/grids/grid_options_controls.h"
#include "dialogs/cross-tab.h"

namespace vr {

// The page writes into the cross-tab as the user goes along, and the rest when it is left. A cross-tab that
// no longer looks as its style says gets the custom one.
class VCrossTabLayoutPage : public VWizardPageDialog {
 public:
  VCrossTabLayoutPage(CWnd* expert, VCrossTabDescription&, GridStyleChoice&);

 private:
  using enum crossTabStylePage::Id;
  static constexpr GridOptionControls kGridOptions{.cellMargins = kCellMargins,
                                                   .keepTogether = kKeepTogether,
                                                   .repeatLabels = kRepeatLabels,
                                                   .noEmpty = {kNoEmptyRows, kNoEmptyColumns},
                                                   .totalsFirst = {kRowTotalsFirst, kColumnTotalsFirst},
                                                   .indent = kIndent,
                                                   .indentWidth = kIndentWidth,
                                                   .indentUnit = kIndentUnit};

  // A row of one of the lists: a group, or behind these the grand total.
  struct Entry {
    Axis axis;
    size_t row;
    bool operator==(const Entry&) const = default;
  };
  // How the cross-tab looks, as far as styles set it too.
  struct Look {
    CrossTabSettings settings;
    PerAxis<std::vector<Color>> colours;
  };

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool OnMayLeave() override { return UpdateData(true); }

  Look look() const;
  bool hasOtherLook() const;
  VCrossTabGroupDescription* group() const;  // the selected one; null for a grand total
  bool canSuppress() const;

  void listEntries(Axis);
  void select(std::optional<Entry>);
  void chooseEntry(Axis);
  bool takeAlias();  // False: the user was told what is wrong with it.
  void chooseColour();
  void suppress(size_t flag, bool on);
  void editGridLines();

  VCrossTabDescription& grid_;
  GridStyleChoice& style_;
  const Look before_;
  PerAxis<VBackgroundColorListBox> lists_;
  VColorComboBox colour_;
  std::optional<Entry> selected_;
};

}  // namespace vr
