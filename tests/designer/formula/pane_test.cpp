/*
 * Tests the text pane by itself, with keys, commands and direct calls. State is read back in two
 * ways: GetText gives the text with the line ends it came with, while shown() reads the window's
 * own text, which has \r\n, and adds the selection. Most cases start from a fresh editor, so that
 * undo steps, bookmarks and selections of one case do not reach the next.
 */
#include <algorithm>

#include "designer/formula/editor_tool_bar.h"
#include "editor.h"
#include "platform/ole/ole.h"
#include "platform/window/menu.h"
#include "support/dialog_look.h"

using namespace vr;

TEST_CASE("A formula is written, undone and redone") {
  Editor editor("if {a.b} > 1 then");
  CHECK(!editor.pane.GetModify());
  CHECK(!editor.isEnabled(kEditorUndo));
  editor.type("{Ctrl+End}{Enter}{Tab}'x'");
  CHECK(editor.pane.GetText() == "if {a.b} > 1 then\r\n\t'x'");
  CHECK(editor.pane.GetModify());
  CHECK(!editor.isEnabled(kEditorRedo));
  // Typing may make several undo steps, so undo runs until it is disabled. The limit of ten keeps
  // the test from hanging if that never happens.
  for (int steps = 0; editor.isEnabled(kEditorUndo) && steps < 10; ++steps) editor.run(kEditorUndo);
  CHECK(editor.pane.GetText() == "if {a.b} > 1 then");
  while (editor.isEnabled(kEditorRedo)) editor.run(kEditorRedo);
  CHECK(editor.pane.GetText() == "if {a.b} > 1 then\r\n\t'x'");
  editor.pane.SetText("1");
  CHECK(!editor.isEnabled(kEditorUndo));
  CHECK(!editor.pane.GetModify());
}

TEST_CASE("A text keeps its line ends and its no-break spaces") {
  const struct {
    std::string_view text, edited;  // an x is typed in front
  } cases[] = {
      {"a\r\nb", "xa\r\nb"},
      {"a\nb\n", "xa\nb\n"},
      {"a\rb", "xa\rb"},
      {"a\n\rb", "xa\n\rb"},
      {"a\nb\r\nc", "xa\nb\nc"},  // The first one counts.
      {"'a\u00A0b'", "x'a\u00A0b'"},
      {"", "x"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.text));
    Editor editor(c.text);
    // An untouched text comes back as it was, even with mixed line ends. After an edit the first
    // kind is used throughout, as in "a\nb\r\nc".
    CHECK(editor.pane.GetText() == c.text);
    editor.type("x");
    CHECK(editor.pane.GetText() == c.edited);
  }
}

TEST_CASE("An error's bytes lead to its place in the text") {
  for (const std::string lineEnd : {"\r\n", "\n"}) {
    const std::string text = "'é' +" + lineEnd + "// 𝄞" + lineEnd + "{Größe} + oops";
    Editor editor(text);
    // The offset counts bytes, and é, 𝄞, ö and ß before it take more than one each.
    const auto error = uint32_t(text.find("oops"));
    editor.pane.SelectBytes(error, error + 4);
    CHECK(editor.pane.LineFromChar() == 2);
    int start, end;
    editor.pane.GetSel(start, end);
    // On the third line "{Größe}" has seven characters and " + " three, which makes 10; in bytes
    // it would be 12.
    CHECK(start - editor.pane.LineIndex(2) == 10);
    CHECK(end - start == 4);
    // The start of a line is not the end of the line before.
    editor.pane.SelectBytes(uint32_t(text.find("//")), uint32_t(text.find("//")));
    CHECK(editor.pane.LineFromChar() == 1);
    editor.pane.SelectBytes(uint32_t(text.size()), uint32_t(text.size()));
    editor.type("!");
    CHECK(editor.pane.GetText() == text + "!");
  }
}

TEST_CASE("Finding goes around the text once") {
  const struct {
    const char* from;  // where the selection is, in "one two One"
    CodeSearch sought;
    const char* shown;
  } cases[] = {
      {"|one two One", {"one"}, "[one] two One"},
      {"[one] two One", {"one"}, "one two [One]"},
      {"one two [One]", {"one"}, "[one] two One"},
      {"[one] two One", {"one", true}, "[one] two One"},
      {"one two [One]", {"one", false, false}, "[one] two One"},
      {"[one] two One", {"ONE", false, false}, "one two [One]"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.from));
    const std::string from = c.from;
    Editor editor("one two One");
    const size_t start = from.find_first_of("[|"), end = from.find(']');
    // The closing bracket is found in a string that also has the opening one, hence the one less:
    // "[one] two One" has it at 4, and the selection ends at 3.
    editor.pane.SetSel(int(start), int(end == from.npos ? start : end - 1));
    CHECK(editor.shown() == from);
    // The second value of a search is matching case, the third the direction. With matching case
    // "one" occurs once, so the search ends where it began.
    CHECK(editor.pane.FindNext(c.sought));
    CHECK(editor.shown() == c.shown);
  }

  Editor editor("one [two]");
  editor.pane.SetSel(4, 9);
  DialogScript::answer("The string 'three' was not found.", IDOK);
  CHECK(!editor.pane.FindNext({"three"}));
  CHECK(editor.shown() == "one [[two]]");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Replacing") {
  Editor editor("net + Net + internet");
  // With nothing selected, Replace just goes to the first match. With the match selected it
  // replaces it and selects the next; another selection is refused and left alone.
  CHECK(editor.pane.Replace({"net"}, "gross"));  // finds the first one
  CHECK(editor.shown() == "[net] + Net + internet");
  CHECK(!editor.pane.Replace({"Net", true}, "gross"));  // Something else is selected.
  CHECK(editor.shown() == "[net] + Net + internet");
  CHECK(editor.pane.Replace({"net"}, "gross"));
  CHECK(editor.shown() == "gross + [Net] + internet");

  Editor upwards("rate + rate");
  upwards.pane.SetSel(7, 11);
  // The search goes on upwards from before the new text, so the "rate" within "rates" is not found
  // again.
  CHECK(upwards.pane.Replace({"rate", false, false}, "rates"));
  CHECK(upwards.shown() == "[rate] + rates");

  // The new text contains the sought one but is not searched again. One undo takes back both
  // replacements.
  CHECK(editor.pane.ReplaceAll({"net"}, "my net"));
  CHECK(editor.pane.GetText() == "gross + my net + intermy net");
  editor.run(kEditorUndo);
  CHECK(editor.pane.GetText() == "gross + Net + internet");

  const std::string before = editor.shown();
  DialogScript::answer("The string 'x' was not found.", IDOK);
  CHECK(!editor.pane.ReplaceAll({"x"}, "y"));
  CHECK(editor.shown() == before);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Bookmarks stay with their lines") {
  Editor editor("a1\nb\na2\nc\na3");
  CHECK(editor.pane.MarkAll({"A"}));
  CHECK(editor.pane.GetBookmarks() == std::vector<int>{0, 2, 4});
  editor.type("{Ctrl+Home}{Down}{Enter}{Up}");
  CHECK(editor.pane.GetBookmarks() == std::vector<int>{0, 3, 5});
  for (const auto& [commandId, line] : {std::pair(kEditorNextBookmark, 3),
                                        {kEditorNextBookmark, 5},
                                        {kEditorNextBookmark, 0},
                                        {kEditorPreviousBookmark, 5},
                                        {kEditorPreviousBookmark, 3}}) {
    editor.run(commandId);
    CHECK(editor.pane.LineFromChar() == line);
  }
  editor.run(kEditorToggleBookmark);
  CHECK(editor.pane.GetBookmarkCount() == 2);
  editor.run(kEditorClearBookmarks);
  CHECK(editor.pane.GetBookmarkCount() == 0);
}

TEST_CASE("A bookmark is for the line of the caret, not of the selection's start") {
  Editor editor("a\nb\nc");
  editor.type("{Ctrl+Home}{Shift+Down}");
  editor.run(kEditorToggleBookmark);
  CHECK(editor.pane.GetBookmarks() == std::vector<int>{1});
}

TEST_CASE("A line ends where the text has its end, however long it is") {
  Editor editor(std::string(200, 'x') + " + " + std::string(200, 'y') + "\nz");
  // The first line has 403 characters. If it were wrapped, End would stop at the break and Down
  // would not reach the "z".
  editor.type("{Ctrl+Home}{End}");
  CHECK(editor.shown().ends_with("y|\r\nz"));
  editor.type("{Down}");
  CHECK(editor.shown().ends_with("z|"));
}

TEST_CASE("Commands move the caret and select") {
  const struct {
    uint16_t command;
    const char* shown;  // afterwards, from before the "t" of "two"
  } cases[] = {
      {44544, "one two\r\nfour| five"}, {44546, "one| two\r\nfour five"},  {44547, "one t|wo\r\nfour five"},
      {44550, "|one two\r\nfour five"}, {44551, "one two|\r\nfour five"},  {44553, "one two\r\nfour five|"},
      {44554, "|one two\r\nfour five"}, {44560, "one [two]\r\nfour five"}, {44566, "one [two]\r\nfour five"},
      {44567, "one|two\r\nfour five"},  {44577, "[one ]two\r\nfour five"}, {44578, "[one two\r\nfour five]"},
      {57632, "one |wo\r\nfour five"},  {57642, "[one two\r\nfour five]"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.command);
    Editor editor("one two\r\nfour five");
    editor.pane.SetSel(4, 4);
    editor.run(c.command);
    CHECK(editor.shown() == c.shown);
  }
}

TEST_CASE("The menu at the mouse offers what can be done, and what the parent adds") {
  // An empty clipboard keeps Paste grayed in the first menu.
  clearClipboard();
  Editor editor("one");
  std::vector<std::string> offered;
  // The entries are gathered before the parent adds its own, so "Show Toolbar" is not among them.
  // The part behind the tab is cut off, since it is not the entry's name.
  editor.stage.describe = [&](const Msg& m) -> std::string {
    if (m.id != QM_EXTEND_CONTEXT_MENU) return {};
    auto& menu = *reinterpret_cast<CMenu*>(m.lParam);
    for (const CMenu::Item& item : menu.items())
      if (item.command && !(item.state & MF_GRAYED))
        offered.push_back(item.text.substr(0, item.text.find('\t')));
    menu.AppendMenu(MF_STRING, kEditorShowToolBar, "Show Toolbar");
    return m.wParam == editor.pane.handle() ? "extended" : "";
  };
  DialogScript::answer("Show Toolbar", kEditorShowToolBar);
  editor.pane.SendMessage(WM_CONTEXTMENU, editor.pane.handle(), -1);
  CHECK(offered == std::vector<std::string>{"Toggle Bookmark"});
  CHECK(editor.stage.takeHeard() == "extended");

  offered.clear();
  // Typing over the selection makes something to undo, Shift+Left selects the x for Cut and Copy,
  // and Ctrl+C fills the clipboard for Paste.
  editor.type("{Home}{Shift+Right}x{Shift+Left}{Ctrl+C}");
  DialogScript::answer("Show Toolbar", kEditorShowToolBar);
  editor.pane.SendMessage(WM_CONTEXTMENU, editor.pane.handle(), -1);
  CHECK(offered == std::vector<std::string>{"Undo", "Cut", "Copy", "Paste", "Toggle Bookmark"});
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The pane shows each syntax in its colours") {
  Editor vantrel(
      "// Orders of a day\nif {Orders.Date} = Date (2001, 3, 15) then\n\t'on the day' // "
      "\"late\"\nelse\n\t\"date\"");
  vantrel.pane.SetBookmark(1);
  // These bytes lie on the second line, over the date call, so the picture has a selection across
  // coloured words beside the bookmark.
  vantrel.pane.SelectBytes(37, 60);
  writeLook(vantrel.stage, "formula-vantrel");

  Editor basic(
      "Rem Orders _\n  of a day\nIf {Orders.Date} = CDate(2001, 3, 15) Then\n\tformula = \"it's\" ' "
      "late\nEnd If",
      FLSyntax::Basic);
  writeLook(basic.stage, "formula-basic");
  // Colouring is not asked for here, so the same Basic text is shown plain, with its first eight
  // characters selected.
  basic.pane.SetColours({.font = "Courier"});
  basic.pane.SetSel(0, 8);
  writeLook(basic.stage, "formula-plain");
}
