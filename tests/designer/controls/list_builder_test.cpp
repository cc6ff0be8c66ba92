/*
 * Drives a combo box that builds a list: values are typed or picked in the combo box, go into the
 * list through the Add button or a key, and come out again. Values sets up the stage, act() plays
 * a row of steps, and state() writes down the list, the field and the enabled buttons as one
 * string to compare. The commands that the stage receives are recorded apart from that, which
 * shows whether a change went through a button. The last test destroys either of the two controls
 * before the other.
 */
#include "designer/controls/list_builder.h"

#include <sstream>

#include "platform/window/application.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr uint16_t kField = 101, kAddValue = 102, kRemoveValue = 103;
using Builder = VListBuilderComboBox;

// The list holds USA, Chile and Peru; the combo box offers Japan and Peru.
struct Values : Stage {
  explicit Values(uint16_t options)
      : Stage(
            "combo 101 w90  button 102 \"&Add\"\n  list 100 h50  button 103 \"&Remove\"\n"
            "  right button 1 \"OK\" default") {
    // The list and the buttons are created before open(), but the values are added after it:
    // ListAddString gives LB_ERR as long as there is no window.
    field.CreateList(kTested);
    field.CreateAddButton(kAddValue);
    field.CreateRemoveButton(kRemoveValue);
    field.SetOptions(options);
    // Puts the commands of the three buttons into words for takeHeard(). Picking from the
    // drop-down list, the Delete key and a double click change the rows without any of these
    // commands.
    describe = [](const Msg& m) {
      return m.key() == command(IDOK)           ? "ok"
             : m.key() == command(kAddValue)    ? "add"
             : m.key() == command(kRemoveValue) ? "remove"
                                                : "";
    };
    open();
    for (auto* value : {"USA", "Chile", "Peru"}) field.ListAddString(value);
    for (auto* value : {"Japan", "Peru"}) field.AddString(value);
  }

  // As for userSteps. "Add" and "Remove" click on the buttons, and "'abc" is typed.
  void act(std::string_view words) {
    // Words are split at white space, so a typed value cannot contain a blank. Messages are pumped
    // after every word, so that what one step has posted is dealt with before the next.
    std::istringstream all{std::string(words)};
    for (std::string word; all >> word;) {
      if (word == "Add" || word == "Remove")
        play(DialogScript(kStage).press(word == "Add" ? kAddValue : kRemoveValue));
      else
        play(word[0] == '\'' ? DialogScript(kStage).keys(word.substr(1)) : userSteps(word));
      PumpMessages();
    }
  }

  // The rows with the selected one in brackets, the field with "|" when it has the focus, the enabled
  // buttons.
  std::string state() {
    std::string all;
    for (int row = 0; row < field.ListGetCount(); ++row)
      addWord(all, row == field.ListGetCurSel() ? "[" + field.GetListItemText(row) + "]"
                                                : field.GetListItemText(row));
    addWord(all, "<" + field.GetWindowText() + (GetFocus() == field.edit() ? "|>" : ">"));
    if (GetDlgItem(kAddValue)->IsWindowEnabled()) addWord(all, "Add");
    if (GetDlgItem(kRemoveValue)->IsWindowEnabled()) addWord(all, "Remove");
    return all;
  }

  // Keeps the number of rows at the latest call. If it equals the number at the end, the controls
  // were updated after the last change. It starts at 3, the rows that the constructor adds, so
  // steps that cause no call pass too.
  void UpdateControls() override { rowsAtUpdate = field.ListGetCount(); }

  VFieldComboBox field{this, kField};
  int rowsAtUpdate = 3;
};

}  // namespace

TEST_CASE("The list builder: clicks and keys") {
  // A new value goes to the front here, and one that is already there is selected instead,
  // whatever its letter case: "chile" selects Chile. After a removal the next row is selected, or
  // the one above if the last row went: without Chile it is Peru, without Peru it is Chile. With
  // kRemovesIntoField no row is selected, and the removed text stands in the field.
  const struct {
    uint16_t options;
    const char *steps, *state, *heard;
  } cases[] = {
      {0, "", "USA Chile Peru <|>", ""},
      {0, "'US", "USA Chile Peru <US|> Add", ""},
      {0, "'U {Backspace}", "USA Chile Peru <|>", ""},
      {0, "'US {Enter}", "[US] USA Chile Peru <|> Remove", "add"},  // "USA" only begins like it.
      {0, "'chile {Enter}", "USA [Chile] Peru <|> Remove", "add"},
      {0, "'Japan {Enter}", "[Japan] USA Chile Peru <|> Remove", "add"},
      {0, "'Cuba Add USA", "Cuba [USA] Chile Peru <> Remove", "add"},
      {0, "'Cuba Chile {Enter}", "USA [Chile] Peru <Cuba> Add Remove", "ok"},  // OK is the default again.
      {0, "{Down}", "USA Chile Peru <Japan|> Add", ""},
      {0, "{Down} 'X", "USA Chile Peru <X|> Add", ""},  // What was chosen is selected in the field.
      {0, "{F4} {End} {Home} {Enter}", "[Japan] USA Chile Peru <|> Remove", ""},
      {0, "{F4} {End} {Enter}", "USA Chile [Peru] <|> Remove", ""},
      {0, "'Cu {F4} {Escape}", "USA Chile Peru <Cu|> Add", ""},
      {Builder::kKeepsChosenText, "{F4} {End} {Enter}", "USA Chile [Peru] <Peru|> Add Remove", ""},
      {0, "Chile Remove", "USA [Peru] <> Remove", "remove"},
      {0, "Peru Remove", "USA [Chile] <> Remove", "remove"},
      {0, "USA Remove Remove Remove", "<|>", "remove remove remove"},
      {Builder::kRemovesIntoField, "Chile Remove", "USA Peru <Chile|> Add", "remove"},
      {0, "Chile {Delete} Twice+Peru", "USA Chile [Peru] <> Remove", ""},
      {Builder::kDeleteKeyRemoves, "Chile {Delete}", "USA [Peru] <> Remove", ""},
      {Builder::kDeleteKeyRemoves | Builder::kRemovesIntoField, "Chile {Delete}", "USA Peru <Chile|> Add",
       ""},
      {Builder::kDoubleClickEdits, "Twice+Chile", "USA Peru <Chile|> Add", ""},
      {Builder::kDoubleClickEdits, "Twice+Chile 'Cuba {Enter}", "[Cuba] USA Peru <|> Remove", "add"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.steps));
    Values values(c.options);
    values.act(c.steps);
    CHECK(values.state() == c.state);
    CHECK(values.takeHeard() == c.heard);
    if (*c.steps) CHECK(values.rowsAtUpdate == values.field.ListGetCount());
  }
}

TEST_CASE("A list that is dropped down by a click and closed again adds nothing") {
  const struct {
    const char *before, *state;
  } cases[] = {{"{Down}", "USA Chile Peru <Japan|> Add"}, {"'Cu", "USA Chile Peru <Cu|> Add"}};
  for (auto& c : cases) {
    Values values(0);
    values.act(c.before);
    const Rect box = values.field.GetClientRect();
    // A drag with a single point is a click. It lands 5 pixels from the right edge, on the arrow
    // that drops the list down.
    dragMouse(values.field, {{box.right - 5, box.height() / 2}});
    CHECK(values.field.GetDroppedState());
    values.act("{Escape}");
    CHECK(values.state() == c.state);
  }
}

TEST_CASE("A list that minds letter case takes both spellings") {
  Values values(0);
  values.field.GetList()->caseSensitive = true;
  values.act("'chile {Enter} 'Chile {Enter}");
  // "chile" is new because its case differs, and goes to the front. "Chile" is there already and
  // is just selected.
  CHECK(values.state() == "chile USA [Chile] Peru <|> Remove");
  values.play(DialogScript(kStage).step("look", looksRight("list-builder")));
}

TEST_CASE("A list and its combo box outlive each other") {
  Stage stage("combo 101\n  list 100");
  auto list = std::make_unique<VListBoxEx>(&stage, kTested);
  auto field = std::make_unique<Builder>(&stage, kField);
  // The combo box works on a list that it does not own, as the test holds both in pointers of its
  // own. doctest runs the test from the start for each subcase, so either control is destroyed
  // while the other is still whole.
  field->SetList(list.get());
  CHECK(field->ListAddString("early") == LB_ERR);
  stage.open();
  CHECK(field->ListAddString("Peru") == 0);
  SUBCASE("the list goes") {
    list.reset();
    field->AddText("Cuba");
    // Without its list the combo box still takes the call to AddText, and reports the count as
    // LB_ERR and the caret as 0.
    CHECK(field->ListGetCount() == LB_ERR);
    CHECK(field->ListGetCaretIndex() == 0);
  }
  SUBCASE("the combo box goes") {
    field.reset();
    stage.play(userSteps("Twice+Peru"));
    CHECK(list->GetCurSel() == 0);
  }
}
