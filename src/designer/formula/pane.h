// The text pane of the formula editors: an edit that colours formulas, finds and replaces.
//
// Positions count characters, and two for a line end. A formula's errors name bytes: SelectBytes takes those.
//
// As the content of a frame it gets the commands that the frame leaves: undo, redo, the clipboard's, select
// all, bookmarks, and the caret's.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "designer/formula/colouring.h"
#include "platform/window/code_edit.h"

namespace vr {

// To the parent, before a context menu of the pane opens: items can be added. wParam is the pane's window,
// lParam the CMenu.
inline constexpr uint32_t QM_EXTEND_CONTEXT_MENU = 0x38FF;

struct FormulaColours {
  Color text{0}, background{0xFFFFFF};
  Color selection{0xFFFFFF}, selectionBackground{0};
  Color keyword{0x0000FF}, keywordBackground{0xFFFFFF};
  Color comment{0x008000}, commentBackground{0xFFFFFF};
  std::string font;        // empty: that of the dialogs
  int fontSize = 10;       // points
  int tabSize = 4;         // characters
  bool colouring = false;  // False: all text is plain.
};

class FormulaEditCtrl : public CCodeEdit {
 public:
  // The text has the line ends that SetText brought. Setting it ends undo and redo, and takes all bookmarks
  // away.
  std::string GetText() const;
  void SetText(std::string_view);
  void SelectBytes(uint32_t start, uint32_t end);  // of the text that GetText answers
  void GoToLineColumn(int line, int column);       // both from 0
  void GoToStart() { MoveCaret(CaretMove::TextStart); }
  void GoToEnd() { MoveCaret(CaretMove::TextEnd); }

  // Colours and syntax can be set before there is a window.
  void SetColours(const FormulaColours&);
  const FormulaColours& GetColours() const { return colours_; }
  void SetSyntax(FLSyntax);
  void SetKeywords(std::string_view list);  // with blanks between; an empty list turns all colours off
  void SetIgnoreFieldBraces(bool);          // for SQL expressions

  // Searching tells the user when there is no match, and answers false.
  bool FindNext(const CodeSearch&);  // goes on at the other end of the text
  // Replaces the selection if it is what is sought, and finds the next match. Without a selection it only
  // finds.
  bool Replace(const CodeSearch&, std::string_view with);
  bool ReplaceAll(const CodeSearch&, std::string_view with);
  bool MarkAll(const CodeSearch&);  // gives a bookmark to each line with a match

  int GetBookmarkCount() const { return int(GetBookmarks().size()); }
  void ClearBookmarks();

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  void applyColours();
  void colourLines();
  void openMenu(Point onScreen);
  void toggleBookmark();
  void goToBookmark(bool down);
  bool tellMissing(std::string_view sought);

  FormulaColours colours_;
  FormulaVocabulary vocabulary_;
  std::optional<std::string> unchanged_;  // what SetText brought, until it is edited
  std::string lineEnd_ = "\r\n";
};

}  // namespace vr
