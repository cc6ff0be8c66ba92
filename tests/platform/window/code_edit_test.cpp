// Edits for program text: which lines are coloured anew when the user types.
#include "platform/window/code_edit.h"

#include "platform/window/application.h"
#include "platform/window/dialogs.h"
#include "platform/window/picture.h"
#include "platform/window/script.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// What stands between "<" and ">" is red, also over several lines.
struct Notes : CDialog {
  // Shows the dialog with its edit and waits, for at most 100 rounds, until the edit has the focus
  // that typed keys need.
  explicit Notes(std::string_view text) : CDialog(100) {
    useDialogs("dialog 100 \"Notes\" 200x100\n");
    REQUIRE(Create(nullptr));
    ShowWindow();
    REQUIRE(edit.Create(this, {0, 0, 300, 150}, 101));
    // Told whether the line before ended within "<", it answers the same for this line. "ä<b"
    // opens at byte 2 and does not close: red for 2 bytes, answer 1. "d>" after it is red for 1
    // byte and answers 0. The lines asked for are noted in asked.
    edit.SetColouring([this](std::string_view line, int before, std::vector<ColouredSpan>& spans) {
      asked += asked.empty() ? "" : " ";
      asked += line;
      const size_t open = before ? 0 : std::min(line.find('<'), line.size());
      const size_t close = std::min(line.find('>', open), line.size());
      if (open < close) spans.push_back({open, close - open, Color(0x0000FF), Color(0xFFFFFF)});
      return int(open < line.size() && close == line.size());
    });
    edit.SetWindowText(text);
    edit.SetFocus();
    for (int i = 0; i < 100 && GetFocus() != &edit; ++i) PumpMessages();
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() == command(101, EN_CHANGE)) ++changes;
    return CDialog::OnMessage(m);
  }
  // Forgets earlier questions, types the keys and returns just the lines asked for because of
  // them.
  std::string askedAfter(std::string_view keys) {
    asked.clear();
    DialogScript(100).keys(keys).run(*this);
    PumpMessages();
    CHECK(DialogScript::failures() == "");
    return asked;
  }

  CCodeEdit edit;
  std::string asked;
  int changes = 0;
};

}  // namespace

TEST_CASE("Only lines that may have changed are coloured") {
  Notes notes("ä<b\r\nc\r\nd>\r\ne");
  CHECK(notes.asked == "ä<b c d> e");
  CHECK(notes.askedAfter("{Down}") == "");
  // The line still ends within the note, so the ones below need no new look. Deleting "<" further
  // down changes how the first line ends, and the question travels on until a line ends as it did
  // before.
  CHECK(notes.askedAfter("x") == "xc");
  CHECK(notes.askedAfter("{Ctrl+Home}{Right}{Delete}") == "äb xc d>");  // The last line begins as before.
  CHECK(notes.askedAfter("{Ctrl+Z}") == "ä<b xc d>");
  CHECK(notes.askedAfter("{Ctrl+End}<") == "e<");

  // Colouring, tab width and bookmarks leave the text alone, so no change may be told.
  notes.changes = 0;
  notes.edit.SetColouring({});
  notes.edit.SetTabSize(3);
  notes.edit.SetBookmark(0);
  CHECK(notes.changes == 0);
}

TEST_CASE("Spans count bytes") {
  // The letters before "<" take 2, 2, 2 and 4 bytes, so the span starts at byte 10 though only
  // four characters precede it. A mix-up of the two would shift the red.
  Notes notes("äöü𝄞<###>ä");
  const Bitmap look = pictureOf(notes.edit);
  int first = look.width(), last = 0;
  for (int y = 0; y < look.height(); ++y)
    for (int x = 0; x < look.width(); ++x) {
      // Smoothed glyph edges are tinted; only pixels whose red clearly outweighs their green count
      // as red.
      const uint32_t red = look.row(y)[x] >> 16 & 0xFF, green = look.row(y)[x] >> 8 & 0xFF;
      if (red < green + 100) continue;
      first = std::min(first, x);
      last = std::max(last, x);
    }
  CHECK(first >= textWidthIn(notes.edit, "äöü𝄞"));
  CHECK(last > first);
  CHECK(last - first <= textWidthIn(notes.edit, "<###"));
}
