/*
 * Runs the list dialog with scripted clicks and checks both its answer and the row index it hands
 * back. The index goes in as the row selected at first and comes out as the row taken. It changes
 * only when the user accepts, so each test sets it before the call and compares it afterwards.
 */
#include "designer/common/list_choice.h"

#include "dialogs/list-choice.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"
#include "text_ids.h"

using namespace vr;

TEST_CASE("The user picks a row that can be chosen") {
  // A false flag marks a row that cannot be chosen. The row with an empty text can be.
  const ListChoiceRow rows[] = {{"Orders"}, {"Views:", false}, {""}};
  const auto okIs = [](bool enabled) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(IDOK)->IsWindowEnabled() == enabled;
    };
  };
  // An index outside the rows, such as -1 or 7, counts as no selection, so OK starts disabled. In
  // the last case "Orders" is clicked but cancelled, so the index stays 2.
  const struct {
    int before;
    const char* clicked;
    bool canAccept;
    uint16_t pressed;
    bool answer;
    int after;
  } cases[] = {
      {-1, "Orders", true, IDOK, true, 0},
      {0, "Views:", false, IDCANCEL, false, 0},
      {7, "", true, IDOK, true, 2},
      {2, "Orders", true, IDCANCEL, false, 2},
  };
  for (const auto& c : cases) {
    CAPTURE(c.clicked);
    DialogScript(listChoice::kTemplate)
        .expect(okIs(c.before == 0 || c.before == 2))
        .select(listChoice::kList, c.clicked)
        .expect(okIs(c.canAccept))
        .step("look", looksRight())
        .expect([](CDialog& dialog) {
          auto& list = static_cast<CListBox&>(*dialog.GetDlgItem(listChoice::kList));
          return list.GetItemHeight(2) == list.GetItemHeight(0);  // also without a text
        })
        .press(c.pressed)
        .queue();
    int index = c.before;
    CHECK(RunListChoiceDialog(nullptr, textId::chooseReport, textId::viewsPrompt, rows, index) == c.answer);
    CHECK(index == c.after);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A double click takes a row, unless it cannot be chosen") {
  const ListChoiceRow rows[] = {{"Views:", false}, {"Orders"}};
  // The first double click must leave the dialog open, or the second would find no list to click.
  DialogScript(listChoice::kTemplate)
      .doubleClick(listChoice::kList, "Views:")
      .doubleClick(listChoice::kList, "Orders")
      .queue();
  int index = -1;
  CHECK(RunListChoiceDialogText(nullptr, "Choose", "Pick one", rows, index));
  CHECK(index == 1);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Rows that are only looked at need no choice") {
  const ListChoiceRow rows[] = {{"Ana"}};
  DialogScript(fieldDataList::kTemplate).press(IDOK).queue();
  int index = -1;
  // OK is pressed with nothing selected. With the Done template that still answers false and
  // leaves the index alone.
  CHECK_FALSE(RunListChoiceDialogText(nullptr, "Names", "", rows, index, ListChoiceTemplate::Done));
  CHECK(index == -1);
  CHECK(DialogScript::failures() == "");
}
