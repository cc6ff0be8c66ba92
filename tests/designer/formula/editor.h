// A formula in its pane, on an open dialog.
#pragma once
#include "designer/formula/pane.h"
#include "formula/host.h"
#include "formula/parse/formula_object.h"
#include "platform/window/command_ui.h"
#include "support/stage.h"

namespace vr {

// The pane stands in for the edit field of a small dialog on the stage, with the keyword list
// built before the syntax and text are set. The constructor ends once the focus is in the pane.
struct Editor {
  explicit Editor(std::string_view text = "", FLSyntax syntax = FLSyntax::Vantrel) {
    stage.open();
    REQUIRE(pane.Create(&stage, {}, 0));
    REQUIRE(stage.PlaceOver(kTested, pane));
    pane.ShowWindow();
    pane.SetKeywords(FLFormulaObject::BuildKeywordList(syntax));
    pane.SetSyntax(syntax);
    pane.SetColours({.font = "Courier", .colouring = true});
    pane.SetText(text);
    pane.SetFocus();
    REQUIRE(pumpUntil([&] { return CWnd::GetFocus() == &pane; }));
  }
  void type(std::string_view keys) { stage.play(DialogScript(kStage).keys(keys)); }
  void run(uint16_t commandId) { pane.SendMessage(WM_COMMAND, commandId); }
  bool isEnabled(uint16_t commandId) {
    CCmdUI ui{commandId};
    REQUIRE(ui.AskWindow(pane));
    return ui.enabled;
  }
  // The text, with the selection in brackets or a bar where the caret stands.
  std::string shown() {
    std::string text = pane.GetWindowText();
    int start, end;
    pane.GetSel(start, end);
    if (start == end) return text.insert(size_t(start), "|");
    // The closing bracket goes in first, because an insertion at the start would shift the end: 4
    // to 7 in "one two" gives "one two]", then "one [two]".
    return text.insert(size_t(end), "]").insert(size_t(start), "[");
  }

  // Declared before the pane, so that the pane is destroyed first.
  Stage stage{"text \"&Text:\"\n  edit 100 multiline 260x120\n  right  button 99 \"&Other\""};
  FormulaEditCtrl pane;
};

}  // namespace vr
