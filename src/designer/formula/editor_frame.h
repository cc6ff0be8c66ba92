// The window of the formula editors: a tool bar, the text, and trees of what can be put into it. There is one
// at a time. What is typed reaches the report only when it is saved.
#pragma once
#include "designer/formula/editor_subject.h"
#include "designer/formula/editor_tool_bar.h"
#include "designer/formula/editor_trees.h"
#include "designer/formula/find.h"
#include "designer/formula/pane.h"

namespace vr {

struct FormulaEditorMode {
  enum Syntaxes : uint8_t { OneLanguage, FixedSyntax, AnySyntax };

  bool single = false;  // The editor edits only the field for which it was opened.
  Syntaxes syntaxes = AnySyntax;
  QMErrorInfoPtr error = {};  // is shown at once
};

class FormulaEditorFrame : public QMECDialogFrame {
 public:
  static constexpr uint16_t kFrame = 16628, kPane = 59648;  // kPane has the text.

  FormulaEditorFrame(FormulaEditorSubject&, CWnd* owner, const FormulaEditorMode&);

  // IDOK: all is saved. While another editor is open it answers 0, and that one shows the error.
  int DoModal() override;
  void EndModal(int result) override;
  // In place of the selection. The caret goes behind so many bytes, or to the end.
  void InsertText(std::string_view text, size_t caret = std::string::npos);
  bool PreTranslateMessage(const Msg&) override;

 protected:
  bool OnCreateClient() override;
  intptr_t OnMessage(const Msg&) override;
  void OnCancel() override;

 private:
  // ---- Making the window
  bool createBars();
  void applyColours();

  // ---- The shown field
  bool isModified();
  void showField(bool modified);
  void showName();
  void makeNew(const std::string& name);
  void load(const std::string& name);
  bool save();
  bool mayLeave();  // Asks about changes. False: the user stays.
  int ask(uint32_t text, uint32_t buttons);
  void applySyntax(FLSyntax);
  void showError(const QMErrorInfoPtr&);

  // ---- What the user does
  void askForNew();
  void check();
  void chooseName();
  void goTo(const std::string& name);
  void enterName();
  void chooseSyntax();
  void browseData();
  void insertItem(uintptr_t tree, HTREEITEM);
  void toggleTree(FormulaTree);
  void moveFocus(int step);
  void openTreeMenu(FormulaTree, HTREEITEM);
  void extendMenu(const CWnd* of, CMenu&);
  void showPendingError();
  VFieldListItem* browsableItem();
  bool updateCommand(const Msg&);

  FormulaEditorSubject& subject_;
  const FormulaEditorMode mode_;
  QMErrorInfoPtr pendingError_;
  FormulaText saved_;  // what the report has
  FLSyntax syntax_{};
  FormulaEditorToolBar tools_;
  FormulaEditorTrees trees_;
  FormulaEditCtrl pane_;
  FormulaSearch search_;
};

}  // namespace vr
