/*
 * Runs one set of controls for several tabs, each of which stands for a group's options.
 * DoDataExchange loads the options of the current tab into the controls or stores them back, while
 * the derived class handles the summaries. tab_ must name the tab whose values the controls hold,
 * so a change of tab saves first, then moves tab_, then loads.
 */
#include "designer/sorting/tabbed_sort_expert.h"

#include "framework/app/message.h"
#include "framework/dialogs/typing.h"
#include "platform/window/notifications.h"
#include "platform/window/tab.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kMostGroups = 32767, kUsualGroups = 5;
constexpr int kLongestName = 255;

constexpr ChoiceOf<GroupSortType> kGroupSortTypes[] = {{textId::topBottomChoices, GroupSortType::TopN},
                                                       {textId::topBottomChoices + 1, GroupSortType::BottomN},
                                                       {textId::topBottomChoices + 2, GroupSortType::All}};

}  // namespace

GroupSortType TabbedSortExpert::getChosenType() const {
  // No selection counts as All, for which UpdateControls hides the number and the name.
  return chosen(kType, kGroupSortTypes).value_or(GroupSortType::All);
}

void TabbedSortExpert::SetupDialog() {
  DialogWithHelp::SetupDialog();
  auto& tabs = control<CTabCtrl>(kTabs);
  for (size_t tab = 0; tab < getTabCount(); ++tab) {
    const RDFieldDefinition* field = getOptions(tab).GetConditionField();
    tabs.InsertItem(int(tab), field ? field->GetFormulaName() : resourceText(textId::unknownField));
  }
  tabs.SetCurSel(int(tab_));
}

void TabbedSortExpert::UpdateControls() {
  const bool ranked = getChosenType() != GroupSortType::All;
  show({kNumberLabel, kNumber, kWithOthers}, ranked);
  show(kOthersName, ranked && isChecked(kWithOthers));
}

void TabbedSortExpert::DoDataExchange(CDataExchange& x) {
  DialogWithHelp::DoDataExchange(x);
  // Saving reads the type from the control itself, so the exchange below only ever loads.
  if (x.save) return saveTab(x);
  GroupSortType type = getType(tab_);
  DDX_Choice(x, kType, type, kGroupSortTypes);
  showType(type);
}

void TabbedSortExpert::showType(GroupSortType type) {
  // Remembered so that OnMessage can tell a new choice from the same one picked again.
  shownType_ = type;
  const RDGroupOptions& options = getOptions(tab_);
  const uint16_t number = options.GetTopOrBottomN();
  // A stored 0 means all groups, so 5 is proposed instead; a stored 12 is shown as 12.
  setText(kNumber, std::to_string(number ? number : kUsualGroups));
  setChecked(kWithOthers, !options.DiscardsOtherGroups());
  setText(kOthersName, options.GetTopNOthersName());
  showSummaries(tab_, type);
}

void TabbedSortExpert::saveTab(CDataExchange& x) {
  const GroupSortType type = getChosenType();
  RDGroupOptions& options = getOptions(tab_);
  uint16_t number = 0;  // of the groups that are shown; 0 shows all
  std::string othersName;
  const bool withOthers = isChecked(kWithOthers);
  if (type != GroupSortType::All) {
    // An empty number stays 0: the groups are ordered by the summary, but all are shown.
    if (!text(kNumber).empty()) DDX_Number(x, kNumber, number, 1, kMostGroups);
    if (withOthers) DDX_Text(x, kOthersName, othersName, kLongestName);
  }
  if (!saveSummaries(tab_, type)) number = 0;
  // With 5 typed, a cleared box stores (5, true) and a checked one (5, false) and the name.
  // Without a number it is (0, false), and the old name stays.
  options.SetTopOrBottomN(number, number && !withOthers);
  if (number && withOthers) options.SetTopNOthersName(othersName);
}

intptr_t TabbedSortExpert::OnMessage(const Msg& m) {
  switch (m.key()) {
    case notify(kTabs, TCN_SELCHANGE): changeTab(); return 0;
    case command(kWithOthers):
      UpdateControls();
      if (isChecked(kWithOthers)) typeInto(*this, kOthersName);
      return 0;
    case command(kType, CBN_SELCHANGE):
      if (getChosenType() == shownType_) return 0;  // The user has picked the same one again.
      // The old type's summaries must go before showType lists those for the new one.
      dropSummaries(tab_);
      showType(getChosenType());
      return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

// What is wrong on the tab is put right before another one is shown.
void TabbedSortExpert::changeTab() {
  auto& tabs = control<CTabCtrl>(kTabs);
  const auto tab = size_t(tabs.GetCurSel());
  if (tab == tab_) return;
  if (!UpdateData(true)) {
    // The control has already moved to the new tab, so it is set back to the one whose input was
    // refused.
    tabs.SetCurSel(int(tab_));
    return;
  }
  tab_ = tab;
  UpdateData(false);
}

}  // namespace vr
