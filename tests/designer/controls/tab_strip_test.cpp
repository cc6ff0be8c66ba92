/*
 * Selects, scrolls, adds and removes tabs in a strip that is too narrow for them. Tabs builds the
 * strip on an open stage, and state() writes down which tabs are in sight, which one is selected
 * or cut, and which scroll buttons are enabled. Selections that are reported to the parent are
 * collected separately, by the tab's number.
 */
#include "designer/controls/tab_button_strip.h"
#include "framework/dialogs/private_messages.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr uint16_t kBack = 101, kOnward = 102, kFirstTab = 2000;

// Five tabs of one width, of which two and a half fit.
struct Tabs : Stage {
  Tabs() : Stage("text 100 150x14  button 101 \"<\" w12  button 102 \">\" w12") {
    describe = [](const Msg& m) {
      return m.id == QM_TAB_SELECTED ? std::to_string(m.wParam) : "";
    };
    open();
    // The strip needs the windows of the stage, which exist after open(), so it is held in an
    // optional and built here.
    strip.emplace(*this, VTabButtonStrip::Setup{.leftButton = &control(kBack),
                                                .rightButton = &control(kOnward),
                                                .stripWindow = &control(kTested),
                                                .buttonsOnlyWhenNeeded = true});
    for (int i = 0; i < 5; ++i) strip->AddTab("Page " + std::to_string(i));
    // The width is measured from a tab, so the tabs have to be added first. Two and a half tabs
    // leave the third one cut.
    strip->SetAvailableWidth(strip->GetTab(0)->GetWidth() * 5 / 2);
    // Selects without QM_TAB_SELECTED, so that the cases begin with nothing heard.
    strip->GetTab(0)->SelectQuietly();
  }

  // The tabs in sight; the selected one in brackets, one that is cut with "~". Around them the enabled
  // buttons.
  std::string state() {
    std::string all = control(kBack).IsWindowEnabled() ? "<" : "";
    // GetTab gives null behind the last tab, which ends the loop. The label loses the five
    // characters of "Page " and leaves the number.
    for (int i = 0; VTabButton* tab = strip->GetTab(i); ++i) {
      const std::string name = tab->GetLabel().substr(5) + (tab->IsPartial() ? "~" : "");
      if (tab->IsWindowVisible()) addWord(all, tab->IsSelected() ? "[" + name + "]" : name);
    }
    if (control(kOnward).IsWindowEnabled()) addWord(all, ">");
    return all;
  }

  std::optional<VTabButtonStrip> strip;
};

}  // namespace

TEST_CASE("Tabs are selected and scrolled") {
  // Clicking the cut tab 2 scrolls until it is whole: "< 1 [2] 3~ >". Scrolling past either end
  // changes nothing, and a click on the selected tab is not reported. Scrolling can leave tab 4
  // alone in sight, but selecting it brings tab 3 back into the free room.
  const struct {
    std::string steps;  // A digit is a click on that tab, and "<" and ">" scroll.
    const char *state, *heard;
  } cases[] = {
      {"", "[0] 1 2~ >", ""},     {"<0", "[0] 1 2~ >", ""},    {"1", "0 [1] 2~ >", "1"},
      {"2", "< 1 [2] 3~ >", "2"}, {"234", "< 3 [4]", "2 3 4"}, {">", "< 1 2 3~ >", ""},
      {">>>>>>", "< 4", ""},      {">>>>4", "< 3 [4]", "4"},  // The room behind the last tab is used.
  };
  for (auto& c : cases) {
    CAPTURE(c.steps);
    Tabs tabs;
    for (char step : c.steps) {
      if (step == '<')
        tabs.strip->ScrollLeft();
      else if (step == '>')
        tabs.strip->ScrollRight();
      else
        tabs.play(DialogScript(kStage).press(uint16_t(kFirstTab + step - '0')));
    }
    CHECK(tabs.state() == c.state);
    CHECK(tabs.takeHeard() == c.heard);
  }
}

TEST_CASE("Tabs come and go, and the scroll buttons with them") {
  Tabs tabs;
  VTabButtonStrip& strip = *tabs.strip;
  strip.ActivateTab(1);
  tabs.play(DialogScript(kStage).step("look", looksRight("tab-strip")));
  // The window of a cut tab is just as wide as its part in sight.
  CHECK(strip.GetVisibleWidth(*strip.GetTab(2)) == strip.GetTab(2)->GetWindowRect().width());
  CHECK(strip.IsPointOnTab(middleOf(strip.GetTab(1)->GetWindowRect()), 1));
  // With five tabs, 6 lies beyond the place behind the last one, so nothing is inserted.
  CHECK(!strip.InsertTab("Page 9", 6));
  strip.ActivateTab(4);
  // Goes from the highest index down, since each removal shifts the tabs behind it. Tabs 0 and 4
  // remain, and both fit, so the scroll buttons are no longer needed.
  for (int index : {3, 2, 1}) strip.RemoveTab(index);
  strip.Layout(VTabButtonStrip::Scrolling::ToSelected);
  CHECK(tabs.state() == "0 [4]");
  CHECK(!tabs.GetDlgItem(kOnward)->IsWindowVisible());

  strip.PositionScrollButtons();
  CHECK(tabs.GetDlgItem(kOnward)->GetWindowRect().right == tabs.GetDlgItem(kTested)->GetWindowRect().right);
  // The tabs end before the left button begins, so the two never overlap.
  CHECK(strip.GetStripRight() < tabs.GetDlgItem(kBack)->GetWindowRectInParent().left);
}

TEST_CASE("A wide label keeps its beginning and its end") {
  Tabs tabs;
  const VTabButton& tab =
      *tabs.strip->AddTab("Orders of all customers in all countries by month and by year");
  // A label that is too wide is shortened behind its first three letters, which keeps the words at
  // its end readable. The tab then stays within 266 pixels.
  CHECK(tab.GetLabel().starts_with("Ord..."));
  CHECK(tab.GetLabel().ends_with("by month and by year"));
  CHECK(tab.GetWidth() > 250);
  CHECK(tab.GetWidth() <= 266);
  CHECK(VTabButtonStrip::MeasureLabelWidth("A") == 50);
}
