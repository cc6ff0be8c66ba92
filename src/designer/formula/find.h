// Finding in the formula editors, in the text and in the trees beside it, and replacing in the text. An
// editor hands on what concerns it:
//
//   case command(kEditorFind):
//   case command(kEditorReplace): search_.OpenDialog(); return 0;
//   case command(kEditorFindNext): search_.FindAgain(); return 0;
//   case WM_FINDREPLACE: search_.OnDialog(m); return 0;
#pragma once
#include <array>
#include <string>

#include "platform/window/find_dialog.h"

namespace vr {

class FormulaEditCtrl;
class QMTreeCtrl;
struct FormulaEditorOptions;

enum class FormulaSearchScope : int16_t { Fields, Functions, Operators, Text };

class FormulaSearch {
 public:
  // The options keep what was sought. They are those of the formula editor, or of the one for SQL
  // expressions.
  FormulaSearch(CWnd& editor, FormulaEditCtrl& pane, FormulaEditorOptions&);
  ~FormulaSearch();  // closes the dialog
  FormulaSearch(const FormulaSearch&) = delete;

  // In the order of the scopes. Nothing is found in a tree that is null: set them when they are filled.
  std::array<QMTreeCtrl*, 3> trees{};

  void OpenDialog();                      // or activates the open one
  CFindReplaceDialog* GetDialog() const;  // null while there is none
  void FindAgain();
  void OnDialog(const Msg&);  // WM_FINDREPLACE

 private:
  CWnd& editor_;
  FormulaEditCtrl& pane_;
  FormulaEditorOptions& options_;
  HWND dialog_ = 0;  // while it is open
  std::string lastText_;
  FormulaSearchScope scope_;
  bool matchCase_, down_;
};

}  // namespace vr
