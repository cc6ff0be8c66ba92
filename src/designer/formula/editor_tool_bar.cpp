/*
 * Builds the tool bar from one table and lays the boxes for names and syntaxes over gaps in it.
 * Create adds the buttons and then makes the boxes as children of the bar; PlaceBoxes has to run
 * after that, and again when the buttons have moved, to put each box on its gap. The command id
 * ties the parts together, as button, tip and box share it. What the boxes report is passed on to
 * the frame.
 */
#include "designer/formula/editor_tool_bar.h"

#include "formula/field_names.h"
#include "framework/app/message.h"
#include "framework/draw/shared_gdi.h"
#include "platform/window/style.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kToolBarId = 59392, kSeparator = 0;
constexpr int kBoxWidth = 124;

struct Tool {
  uint16_t command;  // The text has the same id.
  enum Kind : uint8_t { Push, Check, Box } kind = Push;
  bool onlyForNamed = false;
};
// The tools from left to right. Their pictures lie side by side in one bitmap, in this order.
constexpr Tool kTools[] = {
    {kEditorNew, Tool::Push, true},
    {kEditorSave, Tool::Push, true},
    {kEditorSaveAndClose},
    {kSeparator},
    {kEditorCheck},
    {kSeparator},
    {kEditorName, Tool::Box},
    {kSeparator},
    {kEditorUndo},
    {kEditorRedo},
    {kSeparator},
    {kEditorBrowseData},
    {kEditorFind},
    {kSeparator},
    {kEditorToggleBookmark},
    {kEditorNextBookmark},
    {kEditorPreviousBookmark},
    {kEditorClearBookmarks},
    {kSeparator},
    {kEditorSortTrees, Tool::Check},
    {kSeparator},
    {kEditorFieldTree, Tool::Check},
    {kEditorFunctionTree, Tool::Check},
    {kEditorOperatorTree, Tool::Check},
    {kSeparator},
    {kEditorHelp},
    {kSeparator},
    {kEditorSyntax, Tool::Box},
};

}  // namespace

bool FormulaEditorToolBar::Create(CWnd& frame, Boxes boxes) {
  if (!CreateEx(0, windowClass(), resourceText(textId::formulaEditorTools), WS_CHILD | WS_VISIBLE, {}, &frame,
                kToolBarId))
    return false;
  SetImageList(CImageList("16628", 16, Color(0xFFFFFF)));
  int picture = 0;
  for (const Tool& tool : kTools) {
    const bool hasPicture = tool.command && tool.kind != Tool::Box;
    // The picture is counted even for a button that is then left out, so the later ones keep
    // theirs: without names, New and Save use up 0 and 1, and SaveAndClose still gets 2.
    TBBUTTON button{.image = hasPicture ? picture++ : -1, .command = tool.command};
    if (tool.kind == Tool::Box) {
      if (!(tool.command == kEditorName ? boxes.names : boxes.syntaxes)) continue;
      button.width = kBoxWidth;
    }
    // A box gets a separator too, whose width of 124 keeps the room free for it.
    if (!hasPicture) button.style = TBSTYLE_SEP;
    if (tool.kind == Tool::Check) button.style = TBSTYLE_CHECK;
    if (hasPicture) button.tip = resourceText(tool.command);
    if (boxes.names || !tool.onlyForNamed) AddButton(button);
  }
  if (boxes.names) {
    if (!createBox(names, kEditorName, CBS_DROPDOWN | CBS_SORT)) return false;
    names.LimitText(kLongestFieldName);
  }
  return !boxes.syntaxes || createBox(syntaxes, kEditorSyntax, CBS_DROPDOWNLIST);
}

bool FormulaEditorToolBar::createBox(QMAutoCompleteComboBox& box, uint16_t command, uint32_t style) {
  if (!box.CreateEx(0, box.windowClass(), {}, WS_CHILD | WS_VISIBLE | WS_TABSTOP | WS_VSCROLL | style, {},
                    this, command))
    return false;
  box.SetFont(GetSharedDialogFont());
  return true;
}

// A box lies over a separator of its width, which has the same command.
void FormulaEditorToolBar::PlaceBoxes() {
  TBBUTTON button;
  Rect place;
  for (int i = 0; GetButton(i, button); ++i) {
    // Plain separators have command 0 and so no box.
    CWnd* box = button.style == TBSTYLE_SEP && button.command ? GetDlgItem(button.command) : nullptr;
    if (box && GetItemRect(i, place) && box->GetWindowRectInParent() != place) box->MoveWindow(place);
  }
}

intptr_t FormulaEditorToolBar::OnMessage(const Msg& m) {
  // A control's WM_COMMAND has its window in lParam. The bar is the parent of the boxes, so they
  // notify it and not the frame.
  CWnd* frame = m.id == WM_COMMAND && m.lParam ? GetParent() : nullptr;
  return frame ? frame->SendMessage(m.id, m.wParam, m.lParam) : CToolBarCtrl::OnMessage(m);
}

}  // namespace vr
