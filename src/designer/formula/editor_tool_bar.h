// The tool bar of the formula editors, with the box that has the formulas' names, and the one for the syntax.
#pragma once
#include "framework/controls/combo_boxes.h"
#include "platform/window/tool_bar.h"

namespace vr {

enum FormulaEditorCommand : uint16_t {
  kEditorSyntax = 24304,
  kEditorToggleBookmark = 44571,
  kEditorNextBookmark,
  kEditorPreviousBookmark,
  kEditorClearBookmarks,
  kEditorBrowseData = 45219,
  kEditorNew = 45319,
  kEditorCheck,
  kEditorSaveAndClose,
  kEditorFieldTree = 45324,
  kEditorFunctionTree,
  kEditorOperatorTree,
  kEditorName,
  kEditorShowToolBar,
  kEditorSave,
  kEditorSortTrees,
  kEditorFind,
  kEditorReplace,
  kEditorFindNext = 45334,
  kEditorUndo = 57643,
  kEditorRedo,
  kEditorHelp = 57670,
  kEditorNextPane = 57680,
  kEditorPreviousPane,
};

class FormulaEditorToolBar : public CToolBarCtrl {
 public:
  struct Boxes {
    bool names;  // Without them there are no buttons for new formulas and for saving.
    bool syntaxes;
  };
  using CWnd::Create;
  bool Create(CWnd& frame, Boxes);
  void PlaceBoxes();  // where the bar has room for them

  QMAutoCompleteComboBox names, syntaxes;  // Their messages go to the frame.

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  bool createBox(QMAutoCompleteComboBox&, uint16_t command, uint32_t style);
};

}  // namespace vr
