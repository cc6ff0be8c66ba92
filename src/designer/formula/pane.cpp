/*
 * Shows a formula in a code edit and keeps the line ends it came with, though the edit has its
 * own. SetText stores the text as brought until EN_CHANGE reports an edit; from then on GetText
 * rebuilds it from the window. The setters store colours and vocabulary in members and pass them
 * to the base class through applyColours or colourLines. Commands of menus, accelerators and
 * programs arrive in OnMessage, which leaves the rest to the base class.
 */
#include "designer/formula/pane.h"

#include <algorithm>

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/draw/shared_gdi.h"
#include "platform/base/text.h"
#include "platform/window/command_ui.h"
#include "platform/window/menu.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kContextMenu = 4096;

// The three bookmark commands after kToggleBookmark count on from it, 44572 to 44574, so a name
// inserted between them would shift the ids behind it.
enum EditCommand : uint16_t {
  kClear = 57632,
  kCopy = 57634,
  kCut = 57635,
  kPaste = 57637,
  kSelectAll = 57642,
  kUndo = 57643,
  kRedo = 57644,
  kBackspace = 44567,
  kToggleBookmark = 44571,
  kNextBookmark,
  kPreviousBookmark,
  kClearBookmarks,
  kSelectWholeText = 44578,
};

struct CaretCommand {
  uint16_t id;
  CaretMove move;
  bool selects = false;
};
// For programs that send commands to the pane. No menu or accelerator has these, as the keys move the caret.
constexpr CaretCommand kCaretCommands[] = {
    {44544, CaretMove::Down},
    {44545, CaretMove::Up},
    {44546, CaretMove::Left},
    {44547, CaretMove::Right},
    {44548, CaretMove::PageUp},
    {44549, CaretMove::PageDown},
    {44550, CaretMove::LineStart},
    {44551, CaretMove::LineEnd},
    {44552, CaretMove::TextStart},
    {44553, CaretMove::TextEnd},
    {44554, CaretMove::WordLeft},
    {44557, CaretMove::Up, true},
    {44558, CaretMove::Left, true},
    {44559, CaretMove::Down, true},
    {44560, CaretMove::LineEnd, true},
    {44561, CaretMove::LineStart, true},
    {44562, CaretMove::PageDown, true},
    {44563, CaretMove::WordLeft, true},
    {44564, CaretMove::PageUp, true},
    {44565, CaretMove::Right, true},
    {44566, CaretMove::WordRight, true},
    {44576, CaretMove::TextEnd, true},
    {44577, CaretMove::TextStart, true},
};

// Line ends as the formula language knows them: CR, LF, or a pair of the two.
size_t lineEndAt(std::string_view text, size_t at) {
  // Answers the length in bytes, 0 where no line end starts. CR LF and LF CR are 2, but CR CR is
  // two line ends of 1. The place must lie inside the text.
  if (text[at] != '\r' && text[at] != '\n') return 0;
  return text.substr(at + 1).starts_with(text[at] == '\r' ? '\n' : '\r') ? 2 : 1;
}

// The characters before a byte, as the pane counts them: a line end is two characters.
int charactersBefore(std::string_view text, size_t byte) {
  // In "a\nb" the b is at byte 2 but at character 3, as the line end counts twice. A byte inside a
  // pair or a longer character counts the whole of it, and one behind the text stands for its end.
  int count = 0;
  for (size_t at = 0; at < std::min(byte, text.size()); ++count)
    if (const size_t lineEnd = lineEndAt(text, at)) {
      at += lineEnd;
      ++count;
    } else {
      nextCharacter(text, at);
    }
  return count;
}

// For the selection where the options' colours are not used.
Color inverted(Color c) {
  // The mask keeps the three colour bytes: 0xFFFFFF becomes 0, and 0x0000FF becomes 0xFFFF00.
  return Color(~uint32_t(c) & 0xFFFFFF);
}

}  // namespace

// ---- The text

std::string FormulaEditCtrl::GetText() const {
  // An unedited text goes back byte for byte, even with mixed line ends. After an edit they have
  // become one kind.
  if (unchanged_) return *unchanged_;
  std::string text = GetWindowText();
  if (lineEnd_ != "\r\n") QMString::Replace(text, "\r\n", lineEnd_);
  return text;
}

void FormulaEditCtrl::SetText(std::string_view text) {
  std::string shown;
  lineEnd_.clear();
  for (size_t at = 0; at < text.size();) {
    const size_t lineEnd = lineEndAt(text, at);
    // The first line end decides for the text: "a\rb\nc" comes back after an edit as "a\rb\rc". A
    // text without line ends gets CR LF.
    if (lineEnd && lineEnd_.empty()) lineEnd_ = text.substr(at, lineEnd);
    shown += lineEnd ? '\n' : text[at];
    at += std::max<size_t>(lineEnd, 1);
  }
  if (lineEnd_.empty()) lineEnd_ = "\r\n";
  SetWindowText(shown);
  // Must follow SetWindowText: an EN_CHANGE sent while the window takes the text would reset it
  // again.
  unchanged_ = text;
}

void FormulaEditCtrl::SelectBytes(uint32_t start, uint32_t end) {
  // The bytes refer to the text with its own line ends, where a lone LF is one byte, so the
  // window's text would give wrong places.
  const std::string text = GetText();
  SetSel(charactersBefore(text, start), charactersBefore(text, end));
}

void FormulaEditCtrl::GoToLineColumn(int line, int column) {
  const int start = LineIndex(std::clamp(line, 0, GetLineCount() - 1));
  SetSel(start + column, start + column);
}

bool FormulaEditCtrl::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == EN_CHANGE) unchanged_.reset();
  return CCodeEdit::OnChildNotify(m, answer);
}

// ---- Colours

void FormulaEditCtrl::SetColours(const FormulaColours& colours) {
  colours_ = colours;
  applyColours();
}

void FormulaEditCtrl::SetSyntax(FLSyntax syntax) {
  vocabulary_.syntax = syntax;
  colourLines();
}

void FormulaEditCtrl::SetKeywords(std::string_view list) {
  vocabulary_.keywords = KeywordSet(list);
  // Stays off when keywords come later, until SetColours turns it on again. applyColours follows,
  // not just colourLines, because the selection's colours depend on the flag too.
  if (vocabulary_.keywords.empty()) colours_.colouring = false;
  applyColours();
}

void FormulaEditCtrl::SetIgnoreFieldBraces(bool ignore) {
  vocabulary_.ignoreFieldBraces = ignore;
  colourLines();
}

void FormulaEditCtrl::applyColours() {
  const FormulaColours& c = colours_;
  if (c.colouring)
    CCodeEdit::SetColours({c.text, c.background, c.selection, c.selectionBackground});
  else
    CCodeEdit::SetColours({c.text, c.background, inverted(c.text), inverted(c.background)});
  LOGFONT font = GetSharedDialogFont();
  // A point is 20 twips: size 10 makes 200 twips, about 13 pixels at 96 dpi. The minus sign asks
  // for the height of the characters, not of the line cell.
  font.height = -TwipsToPixels({0, c.fontSize * 20}).y;
  if (!c.font.empty()) font.faceName = c.font;
  SetFont(font);
  SetTabSize(c.tabSize);
  colourLines();
}

// Texts and fields look like any plain text.
void FormulaEditCtrl::colourLines() {
  if (!colours_.colouring) return SetColouring({});
  // The function owns copies of vocabulary and colours, so a changed member has no effect until
  // this runs again. The parts are kept between calls to reuse their memory, hence mutable.
  SetColouring([vocabulary = vocabulary_, colours = colours_, parts = std::vector<FormulaTextSpan>()](
                   std::string_view line, int before, std::vector<ColouredSpan>& spans) mutable {
    parts.clear();
    // Carries the state from line to line: what this line answers is how the next one starts.
    const auto next = ColourFormulaLine(line, vocabulary, FormulaLineStart(before), parts);
    for (const FormulaTextSpan& part : parts)
      if (part.kind == FormulaTextKind::Keyword)
        spans.push_back({part.start, part.length, colours.keyword, colours.keywordBackground});
      else if (part.kind == FormulaTextKind::Comment)
        spans.push_back({part.start, part.length, colours.comment, colours.commentBackground});
    return int(next);
  });
}

// ---- Find and replace

bool FormulaEditCtrl::tellMissing(std::string_view sought) {
  std::string message = resourceText(textId::findTextNotFound);
  QMString::Replace(message, "%s", sought);
  applicationMessageBox(message, MB_ICONEXCLAMATION, this);
  return false;
}

bool FormulaEditCtrl::FindNext(const CodeSearch& sought) {
  if (Find(sought)) return true;
  int start, end;
  // Kept because the jump to the other end loses the selection; it comes back if the second search
  // fails too. That search covers the whole text, so a sole match that is already selected is
  // found again.
  GetSel(start, end);
  MoveCaret(sought.down ? CaretMove::TextStart : CaretMove::TextEnd);
  if (Find(sought)) return true;
  SetSel(start, end);
  return tellMissing(sought.text);
}

bool FormulaEditCtrl::Replace(const CodeSearch& sought, std::string_view with) {
  int start, end;
  GetSel(start, end);
  if (start == end) return FindNext(sought);
  // Another selection than the one sought stays as it is, and false comes without a message.
  if (!IsSelected(sought)) return false;
  ReplaceSel(with, true);
  if (!sought.down) SetSel(start, start);  // The new text may be a match itself.
  // Its answer is dropped: the replacement has succeeded, even if the user is now told that there
  // is no further match.
  FindNext(sought);
  return true;
}

bool FormulaEditCtrl::ReplaceAll(const CodeSearch& sought, std::string_view with) {
  return CCodeEdit::ReplaceAll(sought, with) || tellMissing(sought.text);
}

bool FormulaEditCtrl::MarkAll(const CodeSearch& sought) {
  const std::vector<int> lines = FindLines(sought);
  // Bookmarks set before stay.
  for (const int line : lines) SetBookmark(line);
  return !lines.empty() || tellMissing(sought.text);
}

// ---- Bookmarks

void FormulaEditCtrl::ClearBookmarks() {
  for (const int line : GetBookmarks()) SetBookmark(line, false);
}

void FormulaEditCtrl::toggleBookmark() {
  const int line = GetCaretLine();
  SetBookmark(line, !std::ranges::count(GetBookmarks(), line));
}

// Goes to the next bookmark. Behind the last bookmark comes the first.
void FormulaEditCtrl::goToBookmark(bool down) {
  const std::vector<int> lines = GetBookmarks();
  if (lines.empty()) return;
  const int here = GetCaretLine();
  if (down) {
    // The lines must be in ascending order. With bookmarks on 2, 5 and 9, the caret on 5 goes down
    // to 9, and from 9 on to 2.
    const auto next = std::ranges::upper_bound(lines, here);
    GoToLineColumn(next == lines.end() ? lines.front() : *next, 0);
  } else {
    // The first bookmark not above the caret's line, so the one before it is wanted: from 5 that
    // is 2, and from 2 it wraps to 9.
    const auto next = std::ranges::lower_bound(lines, here);
    GoToLineColumn(next == lines.begin() ? lines.back() : *std::prev(next), 0);
  }
}

// ---- Commands

void FormulaEditCtrl::openMenu(Point onScreen) {
  CMenu menu;
  CWnd* parent = GetParent();
  if (!parent || !menu.LoadMenu(kContextMenu)) return;
  // Sends the update messages answered in OnMessage, before the parent adds items of its own. The
  // parent must add them during the message, as the menu ends with this method.
  menu.UpdateCommands(*this);
  parent->SendMessage(QM_EXTEND_CONTEXT_MENU, handle(), intptr_t(&menu));
  menu.TrackPopupMenu(onScreen, *parent);
}

intptr_t FormulaEditCtrl::OnMessage(const Msg& m) {
  const auto hasSelection = [this] {
    int start, end;
    GetSel(start, end);
    return start != end;
  };
  switch (m.key()) {
    // Applies what was set before there was a window, then lets the base class have the message
    // too.
    case WM_CREATE: applyColours(); break;
    case WM_CONTEXTMENU: openMenu(m.point()); return 0;

    case command(kUndo): Undo(); return 0;
    case command(kRedo): Redo(); return 0;
    case command(kCut): Cut(); return 0;
    case command(kCopy): Copy(); return 0;
    case command(kPaste): Paste(); return 0;
    // Goes the way of the key, so that command and key do the same.
    case command(kClear): return SendMessage(WM_KEYDOWN, VK_DELETE);
    case command(kBackspace): return SendMessage(WM_KEYDOWN, VK_BACK);
    case command(kSelectAll):
    case command(kSelectWholeText): SetSel(0, -1); return 0;
    case command(kToggleBookmark): toggleBookmark(); return 0;
    case command(kNextBookmark): goToBookmark(true); return 0;
    case command(kPreviousBookmark): goToBookmark(false); return 0;
    case command(kClearBookmarks): ClearBookmarks(); return 0;

    case update(kUndo): commandUi(m).Enable(CanUndo()); return 1;
    case update(kRedo): commandUi(m).Enable(CanRedo()); return 1;
    case update(kCut):
    case update(kCopy): commandUi(m).Enable(hasSelection()); return 1;
    case update(kPaste): commandUi(m).Enable(CanPaste()); return 1;
  }
  // Reached by messages that no case has answered; the table's ids must therefore differ from
  // those above.
  for (const CaretCommand& c : kCaretCommands)
    if (m.key() == command(c.id)) {
      MoveCaret(c.move, c.selects);
      return 0;
    }
  return CCodeEdit::OnMessage(m);
}

}  // namespace vr
