/*
 * Drives the find dialog over a pane of text and a tree. The dialog reports to the stage, which
 * hands its messages to the search; the search then moves the selection in the pane or the tree. A
 * dialog that one script leaves open is used by the next, and a closed one is opened again with
 * the options that the search has kept. Results are read from the selection, the bookmarks and
 * those options.
 */
#include "designer/formula/find.h"

#include "dialogs/find-in-formula.h"
#include "editor.h"
#include "framework/controls/tree_control.h"
#include "framework/dialogs/private_messages.h"
#include "framework/options/designer_options.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

struct SearchedEditor : Editor {
  explicit SearchedEditor(std::string_view text) : Editor(text) {
    stage.describe = [this](const Msg& m) -> std::string {
      if (m.id == WM_FINDREPLACE) search.OnDialog(m);
      return {};
    };
  }
  void play(const DialogScript& script) {
    // The dialog is closed by Cancel and by Mark All, so it may have to be opened again between
    // two scripts.
    if (!search.GetDialog()) search.OpenDialog();
    REQUIRE(search.GetDialog());
    script.run(*search.GetDialog());
    CHECK(DialogScript::failures() == "");
  }

  // Stands before the search, which works on this very object: tests change it after construction
  // and read from it what the dialog has set.
  FormulaEditorOptions options;
  FormulaSearch search{stage, pane, options};
};

}  // namespace

TEST_CASE("The find dialog searches the text") {
  using enum formulaFindDialog::Id;
  SearchedEditor editor("net + Net + internet");
  // The value 3 has the dialog search the text, and true stands for downwards; choosing "Up" below
  // makes it false.
  editor.options.SearchType = 3;
  editor.options.SearchDirection = true;
  editor.play(
      DialogScript(kTemplate).setText(kFindTexts, "net").press(IDOK).press(IDOK).step("look", looksRight()));
  CHECK(editor.shown() == "net + [Net] + internet");
  // Upwards from "Net" with matching case finds the first "net". Replacing that one goes on around
  // the start to the end of "internet".
  editor.play(DialogScript(kTemplate).select(kDirection, "Up").check(kMatchCase).press(IDOK));
  CHECK(editor.shown() == "[net] + Net + internet");
  editor.play(DialogScript(kTemplate).setText(kReplaceTexts, "tax").press(kReplace).press(IDCANCEL));
  CHECK(editor.shown() == "tax + Net + inter[net]");
  CHECK(!editor.search.GetDialog());

  // F3 goes on without the dialog, which comes back as it was.
  editor.search.FindAgain();
  // The "net" in "internet" is the last one in small letters, so the search goes around and comes
  // back to it.
  CHECK(editor.shown() == "tax + Net + inter[net]");
  editor.play(
      DialogScript(kTemplate).setText(kReplaceTexts, "gross").check(kMatchCase, false).press(kReplaceAll));
  CHECK(editor.pane.GetText() == "tax + gross + intergross");
  editor.play(DialogScript(kTemplate).setText(kFindTexts, "+").press(kMarkAll));
  CHECK(!editor.search.GetDialog());
  // Bookmarks belong to lines, so two plus signs on one line give one.
  CHECK(editor.pane.GetBookmarkCount() == 1);

  CHECK(editor.options.SearchType == 3);
  CHECK(!editor.options.SearchDirection);
  CHECK(!editor.options.MatchCase);
  CHECK(editor.options.Find[0] == "+");
  // "net" was sought several times but is kept once, behind the newer "+".
  CHECK(editor.options.Find[1] == "net");
  CHECK(editor.options.Find[2] == "");
  CHECK(editor.options.Replace[1] == "tax");
}

TEST_CASE("What only concerns the text is enabled for the text") {
  using enum formulaFindDialog::Id;
  SearchedEditor editor("");
  const auto enabled = [](bool forText) {
    return [forText](CDialog& d) {
      for (const uint16_t id : {kMatchCase, kReplaceTexts, kReplace, kReplaceAll, kMarkAll, kDirection})
        if (d.GetDlgItem(id)->IsWindowEnabled() != forText) return false;
      // The find button must be enabled in either case, unlike the controls above.
      return d.GetDlgItem(IDOK)->IsWindowEnabled();
    };
  };
  editor.play(DialogScript(kTemplate)
                  .expect(enabled(false))
                  .press(kText)
                  .expect(enabled(true))
                  .press(kFunctions)
                  .expect(enabled(false)));
  const Rect dialog = editor.search.GetDialog()->GetWindowRect(), around = editor.stage.GetWindowRect();
  CHECK(dialog.right == around.right);
  CHECK(dialog.bottom == around.bottom);
}

TEST_CASE("The last fifteen texts are offered, the newest first") {
  using enum formulaFindDialog::Id;
  SearchedEditor editor("");
  editor.options.SearchType = 1;
  for (int i = 0; i < 16; ++i)
    editor.play(DialogScript(kTemplate).setText(kFindTexts, "text " + std::to_string(i)).press(IDOK));
  // Sixteen texts were sought, so "text 0" has dropped out. Seeking "text 3" again does not move
  // it to the front.
  editor.play(DialogScript(kTemplate).setText(kFindTexts, "text 3").press(IDOK).press(IDCANCEL));
  CHECK(editor.options.Find.front() == "text 15");
  CHECK(editor.options.Find.back() == "text 1");
  editor.play(DialogScript(kTemplate).expect([](CDialog& d) {
    const auto& texts = *d.item<CComboBox>(kFindTexts);
    return texts.GetCount() == 15 && texts.GetWindowText() == "text 15";
  }));
}

TEST_CASE("The trees are searched from the selected item on") {
  using enum formulaFindDialog::Id;
  SearchedEditor editor("");
  QMTreeCtrl tree;
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE, {0, 0, 100, 100}, &editor.stage, 7));
  const HTREEITEM orders = tree.InsertRootItem("Orders"), customers = tree.InsertRootItem("Customers");
  tree.InsertChildItem(orders, "Ship Name");
  const HTREEITEM person = tree.InsertChildItem(customers, "Person");
  tree.InsertChildItem(person, "Last name");
  tree.InsertChildItem(customers, "City");
  const HTREEITEM formulas = tree.InsertRootItem("Formulas", QMTreeCtrl::kNoCheck, true);
  // The new handler calls the old one, which it has copied; without that the dialog's messages
  // would no longer reach the search.
  editor.stage.describe = [&, search = editor.stage.describe](const Msg& m) {
    // The last branch is filled when it is needed.
    if (m.id == QM_TREE_EXPANDING && !tree.GetChildItem(formulas))
      tree.InsertChildItem(formulas, "Full name");
    return search(m);
  };

  const auto find = DialogScript(kTemplate).press(kFields).setText(kFindTexts, "NAME").press(IDOK);
  editor.play(find);  // The tree is not filled yet.
  CHECK(!tree.GetSelectedItem());
  editor.search.trees[0] = &tree;
  editor.play(find);
  std::string found = tree.GetItemText(tree.GetSelectedItem());
  // The third text is found only if the search has the branch "Formulas" filled on its way. After
  // that it goes around to the first.
  for (int i = 0; i < 3; ++i) {
    editor.search.FindAgain();
    found += ", " + tree.GetItemText(tree.GetSelectedItem());
  }
  CHECK(found == "Ship Name, Last name, Full name, Ship Name");

  tree.SelectItem(person);
  editor.play(DialogScript(kTemplate).setText(kFindTexts, "person").press(IDOK));
  // The search comes back to the selected item as the single match, so no message appears.
  CHECK(tree.GetSelectedItem() == person);
  DialogScript::answer("The string 'none' was not found.", IDOK);
  editor.play(DialogScript(kTemplate).setText(kFindTexts, "none").press(IDOK));
  CHECK(tree.GetSelectedItem() == person);

  // F3 goes on in the text after its lines were marked.
  editor.pane.SetText("a person");
  editor.play(DialogScript(kTemplate).press(kText).setText(kFindTexts, "person").press(kMarkAll));
  editor.search.FindAgain();
  CHECK(editor.shown() == "a [person]");
}
