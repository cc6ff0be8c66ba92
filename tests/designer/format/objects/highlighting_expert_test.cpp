/*
 * Drives the dialog that edits a field's highlighting conditions, and checks the texts, order,
 * values and colours it produces. HighlightedField makes a report with one field, gives it the
 * starting conditions and runs the dialog with a queued script. Its edit method returns the
 * conditions held by the dialog, not those of the field, so tests of cancelling read the field
 * itself. Helpers such as lists and enables make steps that look at the open dialog while the
 * script runs.
 */
#include "designer/format/objects/highlighting_expert.h"

#include "dialogs/highlighting.h"
#include "platform/window/script_steps.h"
#include "support/change_controls.h"
#include "support/field_uses.h"
#include "support/format_pages.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// clang-format off
// clang-format on
using enum HighlightComparison;

// A flag marks a colour that stays the default one, with the colour itself in the lower bits. Red
// has no flag, so it is a colour that was chosen.
constexpr Color kOwnBlack{kKeepsDefaultColour}, kOwnWhite{kKeepsDefaultColour | 0xFFFFFF}, kRed{0x0000FF};

DialogScript expert() {
  return DialogScript(highlightingExpert::kTemplate);
}

// Amounts can be chosen among those of the database, others are typed.
struct HighlightedField : FormatReport {
  // A database field offers its values in combo boxes. The formula field, whose formula is 2 * 2,
  // has none to offer, so its values are typed into edits.
  explicit HighlightedField(std::vector<HighlightCondition> conditions = {}, bool isInDatabase = false)
      : object(isInDatabase ? addField("Orders.Amount")
                            : add(std::make_unique<RDFieldObject>(&details(), &addFormula("Twice", "2 * 2"),
                                                                  font()))) {
    must(object.SetHighlightingConditions(std::move(conditions)));
  }
  // The steps are taken by value because the closing button is added to them. They must be queued
  // before DoModal, which returns only once the dialog has closed.
  std::vector<HighlightCondition> edit(DialogScript steps, int result = IDOK) {
    steps.press(uint16_t(result == IDOK ? int(highlightingExpert::kOK) : IDCANCEL)).queue();
    VHighlightingExpertDialog dialog(object, nullptr);
    CHECK(dialog.DoModal() == result);
    CHECK(DialogScript::failures() == "");
    return dialog.GetConditions();
  }
  RDFieldObject& object;
};

// Gives the condition that the dialog makes when only a comparison and values are entered: default
// colours, no border set, and "0" for a second value that was not given.
HighlightCondition when(HighlightComparison comparison, std::string first, std::string second = "0") {
  return {.comparison = comparison,
          .value1 = std::move(first),
          .value2 = std::move(second),
          .fontColour = kOwnBlack,
          .backColour = kOwnWhite};
}

// Writes the list as one string, with a star before the selected row and a bar after each row. A
// first condition that is selected above the new item gives "*value = 12|new item|".
std::string rowsOf(const CDialog& dialog) {
  const auto& list = dynamic_cast<CListBox&>(*dialog.GetDlgItem(highlightingExpert::kList));
  std::string rows;
  for (int row = 0; row < list.GetCount(); ++row)
    rows += (row == list.GetCurSel() ? "*" : "") + list.GetText(row) + "|";
  return rows;
}
// The rows are captured by copy, since the step runs long after this function has returned. It
// returns true because CHECK reports a difference together with the actual rows.
std::function<bool(CDialog&)> lists(std::string rows) {
  return [=](CDialog& dialog) {
    CHECK(rowsOf(dialog) == rows);
    return true;
  };
}
// Buttons are asked in the order Remove, Remove All, Up, Down, and vectors compare in order, so
// the expected ids must be listed in that order too.
std::function<bool(CDialog&)> enables(std::vector<uint16_t> expected) {
  using enum highlightingExpert::Id;
  return [=](CDialog& dialog) {
    std::vector<uint16_t> enabled;
    for (uint16_t id : {kRemove, kRemoveAll, kUp, kDown})
      if (dialog.GetDlgItem(id)->IsWindowEnabled()) enabled.push_back(id);
    return enabled == expected;
  };
}

}  // namespace

TEST_CASE("conditions read like sentences") {
  // An empty value reads as 0. Limits are put in order as numbers: 10 and 5 read "5 <= value <=
  // 10", and 9 comes before 10, although as text "10" would sort first. An unknown comparison such
  // as 70 leaves just "value".
  const struct {
    HighlightCondition condition;
    std::string text;
  } cases[] = {
      {when(Equal, "5"), "value = 5"},
      {when(NotEqual, ""), "value <> 0"},
      {when(Less, "-1.5"), "value < -1.5"},
      {when(LessOrEqual, "1"), "value <= 1"},
      {when(Greater, "1"), "value > 1"},
      {when(GreaterOrEqual, "1"), "value >= 1"},
      {when(Between, "10", "5"), "5 <= value <= 10"},
      {when(NotBetween, "9", "10"), "value < 9 or value > 10"},
      {when(HighlightComparison(70), "9", "10"), "value"},
  };
  for (const auto& one : cases) CHECK(HighlightConditionText(one.condition) == one.text);
}

TEST_CASE("the first change makes a condition of the new item") {
  using enum highlightingExpert::Id;
  HighlightCondition red = when(Equal, "0"), boxed = when(Equal, "0"), between = when(Between, "10", "5");
  red.fontColour = kRed;
  boxed.border = 2;
  // No background is a flag as well, and white stays in the lower bits. Without those bits the
  // comparison with the dialog's condition would fail.
  boxed.backColour = Color(kHasNoColour | 0xFFFFFF);
  // An untouched new item adds no condition. Numbers are tidied, so ".5" becomes "0.5" and a lone
  // "-" becomes "0". Limits keep the order in which they were typed, 10 and then 5, although the
  // row shows them sorted. Selecting row 1 after the first change reaches the next new item, so a
  // second condition can follow.
  const struct {
    DialogScript steps;
    std::vector<HighlightCondition> conditions;
  } cases[] = {
      {expert().expect(lists("*new item|")).expect(enables({})), {}},
      {expert().setText(kFirstEdit, "12").expect(lists("*value = 12|new item|")), {when(Equal, "12")}},
      {expert().setText(kFirstEdit, ".5").expect(lists("*value = 0.5|new item|")), {when(Equal, "0.5")}},
      {expert().select(kFontColour, "Red"), {red}},
      {expert().select(kBorder, "Single box").select(kBackColour, "No color"), {boxed}},
      {expert()
           .select(kComparison, "between")
           .setText(kFirstEdit, "10")
           .setText(kSecondEdit, "5")
           .expect(lists("*5 <= value <= 10|new item|")),
       {between}},
      {expert().setText(kFirstEdit, "-").select(kList, 1).setText(kFirstEdit, "7.25"),
       {when(Equal, "0"), when(Equal, "7.25")}},
  };
  for (const auto& one : cases) {
    HighlightedField field;
    CHECK(field.edit(one.steps) == one.conditions);
  }
}

TEST_CASE("the order of conditions can be changed") {
  using enum highlightingExpert::Id;
  const HighlightCondition a = when(Equal, "1"), b = when(Equal, "2"), c = when(Equal, "3");
  const auto drags = [](int from, int onto) {
    return [=](CDialog& dialog) {
      auto& list = dynamic_cast<CListBox&>(*dialog.GetDlgItem(kList));
      // Gives a point halfway down the row and 60 to the right of its left edge, in the
      // coordinates that GetItemRect uses.
      const auto middle = [&](int row) {
        const Rect place = list.GetItemRect(row);
        return Point{place.left + 60, (place.top + place.bottom) / 2};
      };
      dragMouse(list, {middle(from), middle(onto)});
      return true;
    };
  };
  // With three conditions, row 3 is the new item, so Delete does nothing there and row 2 cannot
  // move down. Removing row 1 selects the row that takes its place. A dragged row lands below the
  // one it is dropped on: dragging row 2 onto row 0 gives a, c, b.
  const struct {
    DialogScript steps;
    std::vector<HighlightCondition> conditions;
  } cases[] = {
      {expert().select(kList, 0).expect(enables({kRemove, kRemoveAll, kDown})).press(kDown), {b, a, c}},
      {expert().select(kList, 2).expect(enables({kRemove, kRemoveAll, kUp})).press(kUp).press(kUp),
       {c, a, b}},
      {expert().select(kList, 1).press(kRemove).expect(lists("value = 1|*value = 3|new item|")), {a, c}},
      {expert().select(kList, 1).keys("{Delete}"), {a, c}},
      {expert().select(kList, 3).keys("{Delete}"), {a, b, c}},
      {expert().press(kRemoveAll).expect(lists("*new item|")), {}},
      {expert().step("drag", drags(0, 1)).expect(lists("value = 2|*value = 1|value = 3|new item|")),
       {b, a, c}},
      {expert().step("drag", drags(2, 0)).expect(lists("value = 1|*value = 3|value = 2|new item|")),
       {a, c, b}},
      {expert().step("drag", drags(0, 3)), {a, b, c}},  // Nothing goes below the new item.
  };
  for (const auto& one : cases) {
    HighlightedField field({a, b, c});
    CHECK(field.edit(one.steps) == one.conditions);
  }
}

TEST_CASE("conditions that nobody changes stay as they are") {
  using enum highlightingExpert::Id;
  // The dialog could not produce these itself: a comparison of 9, a parameter as the value, an
  // empty value, and colours that carry a flag along with unusual lower bits.
  const std::vector<HighlightCondition> odd = {
      {.comparison = HighlightComparison(9),
       .value1 = "{?Limit}",
       .border = 12,
       .fontColour = Color(0x123456)},
      {.value1 = "", .fontColour = Color(kKeepsDefaultColour | 0x777777), .backColour = Color(kHasNoColour)}};
  for (const bool isInDatabase : {false, true}) {
    HighlightedField field({when(Less, "1.50")}, isInDatabase);
    must(field.object.SetHighlightingConditions(odd));
    // The uses are noted after the last change made by the test, so a difference later on comes
    // from the dialog.
    const std::string uses = usesOf(field.fields());
    // Selecting a row loads its condition into the controls. That alone must not write anything
    // back, not even for the new item in row 2.
    CHECK(field.edit(expert().select(kList, 0).select(kList, 1).select(kList, 2)) == odd);
    // What edit returns is ignored here, because a cancelled dialog may still hold the changes.
    // What counts is that the field keeps its conditions and the uses are the same.
    field.edit(expert().select(kList, 0).step("all", changesEverything()).press(kRemoveAll), IDCANCEL);
    CHECK(field.object.GetHighlightingConditions() == odd);
    CHECK(usesOf(field.fields()) == uses);
  }
}

TEST_CASE("only numbers are values of conditions") {
  using enum highlightingExpert::Id;
  for (const std::string typed : {"1,5", "a", "1 or true", "1e5"}) {
    HighlightedField field;
    // The answer has to be ready before the dialog starts, since the message appears while DoModal
    // is running.
    DialogScript::answer("This is not a valid number.", IDOK);
    // After the wrong text, the script tries to select another row and then to press OK. The focus
    // must be back in the edit, and the correction must reach the same condition, so the result is
    // one condition with 15 and not two.
    CHECK(field.edit(expert()
                         .setText(kFirstEdit, typed)
                         .select(kList, 1)
                         .press(kOK)
                         .expect([](CDialog&) { return CWnd::GetFocus()->GetDlgCtrlID() == kFirstEdit; })
                         .setText(kFirstEdit, "15")) == std::vector{when(Equal, "15")});
  }
}

TEST_CASE("values of the database can be chosen") {
  using enum highlightingExpert::Id;
  HighlightedField field({}, /*isInDatabase=*/true);
  // Values chosen from the database keep their text, such as "80.00" with both decimals, and their
  // order, even though the first limit is the greater one. The edits are hidden while the combo
  // boxes take their place.
  CHECK(field.edit(
            expert()
                .select(kFirstCombo, "80.00")
                .select(kComparison, "not between")
                .select(kSecondCombo, "-15.25")
                .expect([](CDialog& dialog) { return !dialog.GetDlgItem(kFirstEdit)->IsWindowVisible(); })
                .step("look", looksRight("highlightingExpert-values"))) ==
        std::vector{when(NotBetween, "80.00", "-15.25")});
}

TEST_CASE("the Highlighting Expert looks right") {
  // Each condition stands out in another way: by text and background colours, by a border, or by
  // both a background and a border. The second look selects row 1, whose comparison needs both
  // values.
  HighlightCondition red = when(Greater, "1000"), boxed = when(Between, "10", "500"), none = when(Less, "0");
  red.fontColour = kRed;
  red.backColour = Color(0x00FFFF);
  boxed.border = 8;
  none.backColour = Color(0x00FF00);
  none.border = 3;
  HighlightedField field({red, boxed, none});
  field.edit(expert()
                 .step("new", looksRight("highlightingExpert-new"))
                 .select(highlightingExpert::kList, 1)
                 .step("look", looksRight()));
}
