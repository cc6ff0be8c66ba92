// Colours, fonts and finding.
#include "dialogs/find-in-formula.h"
#include "platform/window/choice_dialogs.h"
#include "platform/window/controls.h"
#include "platform/window/dialogs.h"
#include "platform/window/find_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "platform/window/style.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("colours") {
  struct Case {
    Color initial;
    const char* keys;
    int answer;
    Color after;
  };
  for (auto& c : {
           Case{Color(0xFF0080FF), "{Enter}", IDOK,
                rgb(255, 128, 0)},  // a flag in the high byte is no colour
           Case{rgb(1, 2, 3), "{Escape}", IDCANCEL, rgb(1, 2, 3)},
       }) {
    CColorDialog d(c.initial, CC_SHOWHELP);
    // The script is queued first because DoModal does not return until the dialog has been closed,
    // so nothing after that call could still press a key in it.
    DialogScript(kColorDialog).keys(c.keys).queue();
    CHECK(d.DoModal() == c.answer);
    CHECK(d.GetColor() == c.after);
  }
  CColorDialog d;
  // Here the colour is set by the program while the dialog is open, and Enter must return that one
  // and not the one it opened with.
  DialogScript(kColorDialog)
      .expect([&](CDialog&) {
        d.SetCurrentColor(rgb(9, 8, 7));
        return true;
      })
      .keys("{Enter}")
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(d.GetColor() == rgb(9, 8, 7));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("fonts") {
  LOGFONT font{.height = -20, .weight = 700, .italic = true, .faceName = "DejaVu Sans"};
  CFontDialog d(font);
  font.height = -24;
  font.underline = true;
  // The dialog opens at height -20 and is handed -24 and an underline while it is up. Both must be
  // in the result, along with the weight of 700.
  DialogScript(kFontDialog)
      .expect([&](CDialog&) {
        d.SetCurrentFont(font);
        return true;
      })
      .keys("{Enter}")
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(d.GetCurrentFont().height == -24);
  CHECK(d.GetCurrentFont().weight == 700);
  CHECK(d.GetCurrentFont().underline);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a font that has a substitute keeps its name when only its size changes") {
  CFontDialog d({.height = -20, .faceName = "Times New Roman"});
  DialogScript(kFontDialog).keys("{Tab}{Tab}{Down}").keys("{Enter}").queue();
  CHECK(d.DoModal() == IDOK);
  // Only a move away from -20 is asked for, not a certain size. The name must be the one passed
  // in, not that of the font that stands in for it.
  CHECK(d.GetCurrentFont().height != -20);
  CHECK(d.GetCurrentFont().faceName == "Times New Roman");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a key that comes after a choice does not choose again") {
  useDialogs("dialog 100 \"Outer\" 200x80\n  edit 101 button 2 \"Cancel\"");
  DialogScript::whenUnexpected([](CDialog&) {});  // Nothing is chosen.
  CDialog outer(100);
  // Each of these steps is done only when the dialog it opens has returned IDCANCEL. The Enter
  // that follows must not end the outer dialog, which has to be there for the later steps and
  // closes at the press of IDCANCEL.
  DialogScript(100)
      .expect([](CDialog& d) { return CFontDialog({}, &d).DoModal() == IDCANCEL; })
      .keys("{Enter}")
      .expect([](CDialog& d) { return CColorDialog({}, 0, &d).DoModal() == IDCANCEL; })
      .keys("{Enter}")
      .press(IDCANCEL)
      .queue();
  CHECK(outer.DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a search dialog tells its owner what to look for") {
  using enum formulaFindDialog::Id;
  useDialogs(R"(
dialog 100 "Find" 200x80
  text "Fi&nd what:" edit 1152
  text "Re&place with:" edit 1153
  radio 1056 "&Up" radio 1057 "&Down" check 1041 "Match &Case"
  right button 1 "&Find Next" default button 1024 "&Replace" button 1025 "Replace &All" button 2 "Cancel")");
  struct Owner : CWnd {
    std::string log;
    CFindReplaceDialog* find = nullptr;
    // The dialog reports by message and passes itself in lParam, so the owner asks it what was
    // pressed and with which settings.
    intptr_t OnMessage(const Msg& m) override {
      if (m.id != WM_FINDREPLACE) return CWnd::OnMessage(m);
      auto& d = *reinterpret_cast<CFindReplaceDialog*>(m.lParam);
      // What is neither the end, a search nor a single replacement is taken as replacing all, so
      // the order of these questions matters.
      log += d.IsTerminating() ? "end" : d.FindNext() ? "find " : d.ReplaceCurrent() ? "replace " : "all ";
      // At the end only the pointer is dropped and no strings are logged, which is why the log
      // closes with a bare "end".
      if (d.IsTerminating()) {
        find = nullptr;
        return 0;
      }
      log += d.GetFindString() + "/" + d.GetReplaceString() + (d.SearchDown() ? " down" : " up") +
             (d.MatchCase() ? " case; " : "; ");
      return 0;
    }
  } owner;
  REQUIRE(owner.Create(nullptr, {0, 0, 300, 200}, 0));
  owner.find = new CFindReplaceDialog(100);
  REQUIRE(owner.find->Create(&owner, ""));
  // This dialog is already open and has no modal loop, so the script is run on it directly and not
  // queued. The first search is logged as "find a/ down; " since nothing has been typed to replace
  // with; after "b", Up and Match Case the next entry is "replace a/b up case; ".
  DialogScript(100)
      .expect([](CDialog& d) { return !d.GetDlgItem(IDOK)->IsWindowEnabled(); })
      .setText(kFindWhat, "a")
      .press(IDOK)
      .setText(kReplaceWith, "b")
      .press(kUp)
      .check(kMatchCase)
      .press(kReplace)
      .press(kReplaceAll)
      .press(IDCANCEL)
      .run(*owner.find);
  CHECK(owner.log == "find a/ down; replace a/b up case; all a/b up case; end");
  CHECK(!owner.find);
  CHECK(DialogScript::failures() == "");

  owner.find = new CFindReplaceDialog(100);  // goes with its owner
  REQUIRE(owner.find->Create(&owner, "x"));
}
