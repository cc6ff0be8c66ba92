/*
 * Runs the window of the formula editor: a text pane, a tool bar and three trees around one
 * subject, which supplies what depends on the kind of field. Commands and posted messages arrive
 * in OnMessage() and lead to a check, a save, a switch to another name or an insertion into the
 * text. The pane's modified flag, `syntax_` and `saved_` together tell whether there are changes,
 * and paths that would replace or close the text ask about these first. One editor is open at a
 * time; a second call hands its error to the first.
 */
#include "designer/formula/editor_frame.h"

#include <algorithm>

#include "designer/common/browse_field.h"
#include "designer/common/field_values.h"
#include "designer/fields/field_tree_filler.h"
#include "designer/fields/name_dialog.h"
#include "designer/formula/editor_placement.h"
#include "designer/formula/vocabulary.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/dialog_items.h"
#include "framework/dialogs/private_messages.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "platform/window/command_ui.h"
#include "platform/window/menu.h"
#include "platform/window/message_box.h"
#include "platform/window/style.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/selection_text.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr Size kSmallest{500, 380};

// To the frame, from itself: what the user chose or what is to be shown comes once the present message is
// over.
constexpr uint32_t kShowError = 0x612, kInsertItem = 0x626;  // wParam is the tree's id, lParam the item
// VM_VALUE_CHOSEN (designer/selection/condition_controls.h), from the window that shows the members of a
// cube's dimension. lParam points to the text that was chosen.
constexpr uint32_t kInsertMember = 0xA17;

// The window of the running editor, or 0. It is set as the window is created and cleared when
// DoModal() ends, and in between it keeps a second editor from opening.
HWND openEditor = 0;

// The fill functions refer to the subject's own sources, so the subject must outlive the trees.
// The order is fields, functions, operators, as in FormulaTree, whose values serve as indexes.
FormulaEditorTrees::Sources treeSourcesOf(FormulaEditorSubject& subject) {
  VFieldTreeFiller& fields = subject.GetFieldSource();
  VFormulaTreeSource &functions = subject.GetFunctionSource(), &operators = subject.GetOperatorSource();
  const auto fillFields = [&](QMTreeCtrl& tree, bool sorted) {
    VFieldTreeFiller::LoadImages(tree);
    return fields.FillTree(tree, sorted);
  };
  return {{{fields, fillFields},
           {functions,
            [&](QMTreeCtrl& tree, bool sorted) {
              return functions.FillTree(tree, sorted);
            }},
           {operators, [&](QMTreeCtrl& tree, bool sorted) {
              return operators.FillTree(tree, sorted);
            }}}};
}

// Keys that edit whatever has the focus.
bool isEditingKey(const Msg& m) {
  if (m.id != WM_KEYDOWN) return false;
  // The key codes of letters are their capitals, whether or not Shift is down, so one list is
  // enough. The limit of 0x80 keeps the conversion to char from changing the code. A negative key
  // state means that Ctrl is down.
  return m.wParam == VK_DELETE || (GetKeyState(VK_CONTROL) < 0 && m.wParam < 0x80 &&
                                   std::string_view("ACVXYZ").find(char(m.wParam)) != std::string_view::npos);
}

}  // namespace

// No window exists yet. The pane, the bars and the trees get theirs in OnCreateClient(), so
// nothing here may draw on them.
FormulaEditorFrame::FormulaEditorFrame(FormulaEditorSubject& subject, CWnd* owner,
                                       const FormulaEditorMode& mode)
    : QMECDialogFrame(owner, kFrame),
      subject_(subject),
      mode_(mode),
      trees_(*this, treeSourcesOf(subject)),
      search_(*this, pane_, subject.options) {
  accelerators = kFrame;
}

// ---- Opening and closing

int FormulaEditorFrame::DoModal() {
  int result = 0;
  // The cast gives null if no editor is open, and a new window is run. Otherwise this frame never
  // gets a window: it leaves its error, if it has one, with the open editor and returns 0 at once.
  if (auto* open = dynamic_cast<FormulaEditorFrame*>(windowFrom(openEditor))) {
    if (mode_.error) {
      open->pendingError_ = mode_.error;
      open->PostMessage(kShowError);
    }
  } else {
    result = QMECDialogFrame::DoModal();
    openEditor = 0;
  }
  subject_.DropDraft();  // Whatever has ended the window, nobody has saved it.
  return result;
}

bool FormulaEditorFrame::OnCreateClient() {
  // Recorded before any step that can fail. DoModal() clears it in that case too.
  openEditor = handle();
  if (const auto icon = LoadBitmap("16385", FileKind::Icon)) SetIcon(&*icon);
  // The subject has to know the syntax before applyColours() asks it for keywords. It also means
  // that showField() finds the syntax unchanged and need not refill the trees.
  syntax_ = subject_.GetText().syntax;
  subject_.SetSyntax(syntax_);
  if (!createBars() || !pane_.Create(this, {}, kPane)) return false;
  SetClient(pane_);
  pane_.SetIgnoreFieldBraces(mode_.syntaxes == FormulaEditorMode::OneLanguage);
  for (size_t i = 0; i < search_.trees.size(); ++i) search_.trees[i] = &trees_.GetTree(FormulaTree(i));
  applyColours();
  RestoreEditorPlacement(*this, subject_.options, subject_.texts.barState);
  // A new field counts as modified from the start, so that closing the window asks whether to keep
  // it. One that cannot be saved without a text does not.
  showField(subject_.IsDraft() && !subject_.NeedsTextToBeSaved());
  if (mode_.error) {
    pendingError_ = mode_.error;
    // The window is still being created, so the error waits until messages are handled.
    PostMessage(kShowError);
  }
  return true;
}

bool FormulaEditorFrame::createBars() {
  const bool hasSyntaxes = mode_.syntaxes != FormulaEditorMode::OneLanguage;
  if (!tools_.Create(*this, {.names = !mode_.single, .syntaxes = hasSyntaxes})) return false;
  DockControlBar(tools_, DockSide::Top);
  tools_.PlaceBoxes();
  if (hasSyntaxes) {
    // The two texts must follow each other in the order of FLSyntax, because the index in the box
    // is converted to and from that type.
    for (const uint32_t text : {textId::syntaxes, textId::syntaxes + 1})
      tools_.syntaxes.AddString(resourceText(text));
    // If the syntax is fixed, the box still shows which one is in use but cannot be changed.
    tools_.syntaxes.EnableWindow(mode_.syntaxes == FormulaEditorMode::AnySyntax);
  }
  return trees_.Create();
}

void FormulaEditorFrame::applyColours() {
  const FormulaEditorOptions& o = GetFormulaEditorOptions();
  // A font size of 195 twips gives (195 + 10) / 20 = 10 points, where plain division would give 9.
  FormulaColours colours{.text = o.Text,
                         .background = o.Background,
                         .selection = o.Selection,
                         .selectionBackground = o.SelectionBackground,
                         .keyword = o.Keyword,
                         .keywordBackground = o.KeywordBackground,
                         .comment = o.Comment,
                         .commentBackground = o.CommentBackground,
                         .font = o.Font,
                         .fontSize = (o.FontSize + 10) / 20,  // twips to points, rounded
                         .tabSize = o.TabSize,
                         .colouring = true};
  // The Windows colours replace those of plain and selected text. Keywords and comments keep the
  // colours from the options.
  if (o.UseWindowsColor) {
    colours.text = GetSysColor(COLOR_WINDOWTEXT);
    colours.background = GetSysColor(COLOR_WINDOW);
    colours.selection = GetSysColor(COLOR_HIGHLIGHTTEXT);
    colours.selectionBackground = GetSysColor(COLOR_HIGHLIGHT);
  }
  pane_.SetSyntax(syntax_);
  // SetColours() passes `colouring` as true, so SetKeywords() must come after it for its own
  // decision about colours to last.
  pane_.SetColours(colours);
  pane_.SetKeywords(subject_.GetKeywords(syntax_));  // It may turn the colours off.
}

void FormulaEditorFrame::EndModal(int result) {
  // With OK, a save that fails or that the user declines keeps the window open, and the text is
  // not lost.
  if (result == IDOK && isModified() && !save()) return;
  // If the creation failed there may be no pane, and then no placement worth storing. Otherwise
  // this is done before the base ends the window, while the bars and trees still exist.
  if (pane_) {
    SaveEditorPlacement(*this, subject_.options, subject_.texts.barState);
    trees_.RememberBranches();
  }
  QMECDialogFrame::EndModal(result);
}

// Yes takes the way of OK, so a failed save keeps the window open here too. No closes without
// saving, and any other answer returns to the text.
void FormulaEditorFrame::OnCancel() {
  if (isModified()) {
    const int answer = ask(textId::askSaveChanges, MB_YESNOCANCEL);
    if (answer == IDYES) return EndModal(IDOK);
    if (answer != IDNO) return pane_.SetFocus();
  }
  EndModal(IDCANCEL);
}

// ---- The shown field

bool FormulaEditorFrame::isModified() {
  // A changed syntax counts even if the text is the same, since it is stored with the text.
  // Without a pane there is nothing to save.
  return pane_ && (pane_.GetModify() || syntax_ != saved_.syntax);
}

int FormulaEditorFrame::ask(uint32_t text, uint32_t buttons) {
  return applicationMessageBox(resourceText(text), buttons | MB_ICONQUESTION, this);
}

// Replaces the text in the pane without asking, so callers must have settled unsaved changes
// first. `modified` is what isModified() is to report for the untouched text.
void FormulaEditorFrame::showField(bool modified) {
  saved_ = subject_.GetText();
  showName();
  pane_.SetText(saved_.text);
  // This follows SetText(), so the flag ends up as the caller wants it, whatever loading the text
  // did to it.
  pane_.SetModify(modified);
  pane_.GoToStart();
  if (mode_.syntaxes != FormulaEditorMode::OneLanguage) tools_.syntaxes.SetCurSel(int(saved_.syntax));
  // If the syntax stays the same, the function and operator trees need not be filled again.
  if (syntax_ != saved_.syntax) applySyntax(saved_.syntax);
  pane_.SetFocus();
}

// Besides showing a new name, this puts the box back to the subject's name after the user has
// typed or chosen another one and the switch did not happen.
void FormulaEditorFrame::showName() {
  if (const std::string title = subject_.GetTitle(); !title.empty()) SetWindowText(title);
  if (mode_.single) return;
  CComboBox& box = tools_.names;
  box.ResetContent();
  for (const std::string& name : subject_.GetNames()) box.AddString(name);
  // The search starts at the top with -1. A name that is not found gives -1 as well, which clears
  // the selection.
  box.SetCurSel(box.FindStringExact(-1, subject_.GetName()));
}

// Callers ask mayLeave() first, as the text in the pane is replaced. If no draft can be created,
// the text stays and just the name is shown again. The field tree is refilled because the draft is
// a new field.
void FormulaEditorFrame::makeNew(const std::string& name) {
  if (auto e = subject_.CreateDraft(name)) {
    QMReportError(e, this);
    return showName();
  }
  trees_.Refill(FormulaTree::Fields);
  showField(!subject_.NeedsTextToBeSaved());
}

void FormulaEditorFrame::load(const std::string& name) {
  // Read before Select(), since afterwards IsDraft() speaks of the newly chosen field. Leaving a
  // draft changes the list of fields, so the tree is refilled.
  const bool hadDraft = subject_.IsDraft();
  subject_.Select(name);
  if (hadDraft) trees_.Refill(FormulaTree::Fields);
  showField(false);
}

// False means that nothing was stored, and callers that want to close or switch then stay. A text
// that fails its check can still be saved if the user says so.
bool FormulaEditorFrame::save() {
  const CWaitCursor wait;
  const FormulaText text{pane_.GetText(), syntax_};
  if (const ErrorCode wrong = subject_.Check(text)) {
    // The error is captured before the question is asked, because code that runs while the message
    // box is open could replace the current one.
    const QMErrorInfoPtr failure = QMMakeCurrentError(wrong);
    // The second button, No, is the default, so a hasty Enter does not keep a faulty text.
    if (ask(subject_.texts.askKeepFaulty, MB_YESNO | MB_DEFBUTTON2) != IDYES) {
      showName();
      showError(failure);
      return false;
    }
  }
  // Asked before saving, as the field is no longer a draft after it.
  const bool wasDraft = subject_.IsDraft();
  if (auto e = subject_.Save(text)) {
    QMReportError(e, this);
    showName();
    return false;
  }
  // From here on the stored text and syntax are what isModified() compares with.
  saved_ = text;
  pane_.SetModify(false);
  if (wasDraft) trees_.Refill(FormulaTree::Fields);
  return true;
}

// True if the shown text may be replaced: it has no changes, they have been saved, or the user
// gives them up with No. Yes is not enough by itself, because the save can fail.
bool FormulaEditorFrame::mayLeave() {
  if (!isModified()) return true;
  const int answer = ask(subject_.texts.askSave, MB_YESNOCANCEL);
  if (answer == IDYES) return save();
  if (answer != IDNO) pane_.SetFocus();
  return answer == IDNO;
}

// The subject comes first, as both trees and the keywords are made from sources that it sets. The
// text in the pane is not translated, so it may fail the next check.
void FormulaEditorFrame::applySyntax(FLSyntax syntax) {
  syntax_ = syntax;
  subject_.SetSyntax(syntax);
  trees_.Refill(FormulaTree::Functions);
  trees_.Refill(FormulaTree::Operators);
  applyColours();
}

void FormulaEditorFrame::showError(const QMErrorInfoPtr& failure) {
  // The place is marked before the message appears, so the user sees both together. Without a
  // range the selection stays as it was.
  if (const auto range = subject_.FindError(failure)) pane_.SelectBytes(range->start, range->end);
  subject_.ShowError(failure, this);
  pane_.SetFocus();
}

// Another window wanted to open an editor on this error.
void FormulaEditorFrame::showPendingError() {
  // The exchange empties the member, so an error is shown once even if two messages were posted.
  // The second finds none and just sets the focus.
  if (const QMErrorInfoPtr failure = std::exchange(pendingError_, {})) {
    const std::string other = mode_.single ? std::string() : subject_.FindOtherName(failure);
    // The switch comes before showError(), because the place of the error can be found only while
    // its own formula is the subject's. If the user refuses to leave, the error is shown over the
    // present one.
    if (!other.empty() && mayLeave()) load(other);
    showError(failure);
  }
  pane_.SetFocus();
}

// ---- What the user does

void FormulaEditorFrame::askForNew() {
  if (!mayLeave()) return;
  if (const auto name = askForFieldName(this, subject_.GetFieldManager(), subject_.GetKind())) makeNew(*name);
}

void FormulaEditorFrame::check() {
  const CWaitCursor wait;
  // The text is checked as it stands in the pane. Nothing is stored, and it stays modified if it
  // was.
  if (const ErrorCode wrong = subject_.Check({pane_.GetText(), syntax_}))
    showError(QMMakeCurrentError(wrong));
  else
    applicationMessageBox(resourceText(textId::noErrorsFound), MB_ICONINFORMATION, this);
  pane_.SetFocus();
}

void FormulaEditorFrame::chooseName() {
  goTo(ComboBoxGetSelText(tools_.names).value_or(subject_.GetName()));
}

void FormulaEditorFrame::goTo(const std::string& name) {
  // Choosing the name that is already shown loads nothing, so unsaved changes survive. In that
  // case, and if the user stays, the box is set right again.
  if (name != subject_.GetName() && mayLeave())
    load(name);
  else
    showName();
}

void FormulaEditorFrame::enterName() {
  std::string name = tools_.names.GetWindowText();
  QMString::Trim(name);
  if (name.empty()) return;
  // A known name switches to that field, using the name that FindName() returns and not the typed
  // one. An unknown name is offered for creation, and mayLeave() is asked only after the user has
  // agreed to that.
  if (const auto known = subject_.FindName(name)) {
    goTo(*known);
  } else if (ask(subject_.texts.askCreate, MB_YESNOCANCEL) == IDYES && mayLeave()) {
    makeNew(name);
  } else {
    showName();
  }
}

void FormulaEditorFrame::chooseSyntax() {
  const auto chosen = FLSyntax(tools_.syntaxes.GetCurSel());
  // Without a selection the index is -1, which is no syntax, so the value is compared with both
  // real ones before it is used.
  if (chosen != syntax_ && (chosen == FLSyntax::Vantrel || chosen == FLSyntax::Basic)) applySyntax(chosen);
}

// Replaces the selection with the text. `caret` counts bytes from the start of the text and places
// the caret there, for instance between the brackets of a function. At or beyond the end, it is
// left where ReplaceSel() puts it.
void FormulaEditorFrame::InsertText(std::string_view text, size_t caret) {
  int start, end;
  // The start has to be read before ReplaceSel() moves the selection.
  pane_.GetSel(start, end);
  pane_.ReplaceSel(text, true);
  if (caret < text.size()) {
    // If the selection began at 10 and `ab` with a line end stands before the caret, the length 3
    // and one more for the line end give 14.
    const std::string_view before = text.substr(0, caret);
    // The pane counts a line end as two characters.
    start += QMString::GetLength(before) + int(std::ranges::count(before, '\n'));
    pane_.SetSel(start, start);
  }
  pane_.SetFocus();
}

void FormulaEditorFrame::insertItem(uintptr_t id, HTREEITEM item) {
  const auto which = trees_.Find(id);
  // The item's data is a pointer whose type depends on the tree, so the tree must be known before
  // the cast. An unknown tree, or an item without data, inserts nothing.
  const uintptr_t data = which ? trees_.GetTree(*which).GetItemData(item) : 0;
  if (!data) return;
  if (*which == FormulaTree::Fields) {
    const std::string name = subject_.WriteName(*reinterpret_cast<VFieldListItem*>(data));
    if (!name.empty()) InsertText(name);
    return;
  }
  const auto& entry = *reinterpret_cast<const VFormulaTreeItem*>(data);
  if (!entry.GetInsertionText().empty()) InsertText(entry.GetInsertionText(), entry.caret);
}

// Null unless the selected item is a database field whose values can be listed. The command, its
// state in the menus and the context menu all rely on this one test.
VFieldListItem* FormulaEditorFrame::browsableItem() {
  const QMTreeCtrl& tree = trees_.GetTree(FormulaTree::Fields);
  auto* item = reinterpret_cast<VFieldListItem*>(tree.GetItemData(tree.GetSelectedItem()));
  const RDFieldDefinition* field = item && item->IsFieldItem() ? item->GetField() : nullptr;
  return field && field->IsDatabaseField() && CanBrowseField(*field) ? item : nullptr;
}

void FormulaEditorFrame::browseData() {
  VFieldListItem* item = browsableItem();
  ValueBytes value;
  // Nothing is inserted if the dialog gives no value or the value is null. The literal is written
  // for the syntax in use, not for the saved one.
  if (item && BrowseFieldDataFromList(this, item, &value) && !value.IsNull())
    InsertText(subject_.WriteLiteral(item->GetValueType(), value, syntax_));
}

void FormulaEditorFrame::toggleTree(FormulaTree which) {
  const ChildHostBar& bar = trees_.GetBar(which);
  // Read before the bar is hidden, as its tree then cannot keep the focus. The text takes it over.
  const bool hadFocus = trees_.GetFocused() == which;
  ShowControlBar(bar, !IsBarVisible(bar));
  if (hadFocus) pane_.SetFocus();
}

// Moves the focus around the trees that are shown, and the text.
void FormulaEditorFrame::moveFocus(int step) {
  std::vector<CWnd*> stops;
  for (size_t i = 0; i < 3; ++i)
    if (IsBarVisible(trees_.GetBar(FormulaTree(i)))) stops.push_back(&trees_.GetTree(FormulaTree(i)));
  stops.push_back(&pane_);
  const auto focused = std::ranges::find(stops, CWnd::GetFocus());
  // If the focus is somewhere else, such as in the tool bar, the walk starts from the text, which
  // is the last stop.
  const size_t from = focused == stops.end() ? stops.size() - 1 : size_t(focused - stops.begin());
  // With all trees shown there are 4 stops. From the text, (3 + 4 + 1) % 4 = 0 is the first tree,
  // and back from there (0 + 4 - 1) % 4 = 3 is the text. The size is added first, so a step of -1
  // does not fall below zero.
  stops[(from + stops.size() + size_t(step)) % stops.size()]->SetFocus();
}

void FormulaEditorFrame::extendMenu(const CWnd* of, CMenu& menu) {
  const auto append = [&](uint32_t text, uint16_t command) {
    // The separator is added just when the menu already has entries, so this serves both a filled
    // menu and a new one.
    if (menu.GetMenuItemCount()) menu.AppendMenu(MF_SEPARATOR);
    menu.AppendMenu(MF_STRING, command, resourceText(text));
  };
  if (!IsBarVisible(tools_)) append(textId::showToolBarItem, kEditorShowToolBar);
  if (of == &trees_.GetBar(FormulaTree::Fields) && browsableItem())
    append(textId::browseDataItem, kEditorBrowseData);
}

void FormulaEditorFrame::openTreeMenu(FormulaTree which, HTREEITEM item) {
  // The clicked item is selected first, because browsableItem() looks at the selection.
  if (item) trees_.GetTree(which).SelectItem(item);
  CMenu menu;
  extendMenu(&trees_.GetBar(which), menu);
  // If no entry applies, no empty menu pops up.
  if (menu.GetMenuItemCount()) menu.TrackPopupMenu(GetCursorPos(), *this);
}

// ---- Messages

bool FormulaEditorFrame::PreTranslateMessage(const Msg& m) {
  const auto tree = trees_.GetFocused();
  // Enter in a tree goes the same way as a double click, by a posted message with the tree's id
  // and its item.
  if (m.id == WM_KEYDOWN && m.wParam == VK_RETURN && tree) {
    const QMTreeCtrl& focused = trees_.GetTree(*tree);
    PostMessage(kInsertItem, focused.GetDlgCtrlID(), focused.GetSelectedItem());
    return true;
  }
  // In the tool bar's boxes these keys are not for the formula.
  if (isEditingKey(m) && tools_.IsChild(CWnd::GetFocus())) return false;
  return QMECDialogFrame::PreTranslateMessage(m);
}

bool FormulaEditorFrame::updateCommand(const Msg& m) {
  CCmdUI& ui = commandUi(m);
  switch (m.control()) {
    case kEditorNew:
    case kEditorSave: ui.Enable(!mode_.single); return true;  // If single, it saves as it closes.
    case kEditorBrowseData: ui.Enable(browsableItem()); return true;
    case kEditorHelp: ui.Enable(false); return true;  // There are no help files.
    case kEditorSortTrees: ui.SetCheck(FormulaEditorTrees::AreSorted()); return true;
    case kEditorFieldTree:
    case kEditorFunctionTree:
    case kEditorOperatorTree:
      // The ids of the three trees must follow each other in the order of FormulaTree, as their
      // distance from the first one is used as the index.
      ui.SetCheck(IsBarVisible(trees_.GetBar(FormulaTree(m.control() - kEditorFieldTree))));
      return true;
    default: return false;
  }
}

intptr_t FormulaEditorFrame::OnMessage(const Msg& m) {
  if (m.id == WM_COMMAND && m.code() == CN_UPDATE_COMMAND_UI && updateCommand(m)) return 1;
  switch (m.key()) {
    case command(kEditorNew): askForNew(); return 0;
    case command(kEditorSave):
      if (isModified()) save();
      return 0;
    case command(kEditorSaveAndClose): EndModal(IDOK); return 0;
    case command(kEditorCheck): check(); return 0;
    // The box's id arrives with two codes: plain, as a command that moves the focus into the box,
    // and with CBN_SELENDOK once the user has chosen an entry. The syntax box does the same.
    case command(kEditorName): tools_.names.SetFocus(); return 0;
    case command(kEditorName, CBN_SELENDOK): chooseName(); return 0;
    case command(kEditorSyntax): tools_.syntaxes.SetFocus(); return 0;
    case command(kEditorSyntax, CBN_SELENDOK): chooseSyntax(); return 0;
    case command(kEditorBrowseData): browseData(); return 0;
    case command(kEditorFind):
    case command(kEditorReplace): search_.OpenDialog(); return 0;
    case command(kEditorFindNext): search_.FindAgain(); return 0;
    case command(kEditorSortTrees): trees_.ToggleSorted(); return 0;
    case command(kEditorFieldTree):
    case command(kEditorFunctionTree):
    case command(kEditorOperatorTree): toggleTree(FormulaTree(m.control() - kEditorFieldTree)); return 0;
    case command(kEditorShowToolBar): ShowControlBar(tools_, true); return 0;
    case command(kEditorNextPane): moveFocus(1); return 0;
    case command(kEditorPreviousPane): moveFocus(-1); return 0;

    case QM_COMBO_ENTER:
      if (m.wParam == kEditorName) enterName();
      if (m.wParam == kEditorSyntax) {
        chooseSyntax();
        tools_.syntaxes.ShowDropDown();
      }
      return 1;
    case QM_TREE_DOUBLE_CLICK: PostMessage(kInsertItem, m.wParam, m.lParam); return 0;
    case QM_TREE_RIGHT_CLICK:
      if (const auto tree = trees_.Find(m.wParam)) openTreeMenu(*tree, HTREEITEM(m.lParam));
      return 0;
    case kInsertItem: insertItem(m.wParam, HTREEITEM(m.lParam)); return 0;
    case kInsertMember:  // Both syntaxes know double quotes.
      // The text is read through the sender's pointer, so it must live until this message has been
      // handled.
      InsertText(StringLiteral(*reinterpret_cast<const std::string*>(m.lParam), FLSyntax::Basic));
      return 0;
    case kShowError: showPendingError(); return 0;
    case QM_EXTEND_CONTEXT_MENU:
      extendMenu(windowFrom(HWND(m.wParam)), *reinterpret_cast<CMenu*>(m.lParam));
      return 0;
    case WM_FINDREPLACE: search_.OnDialog(m); return 0;
    case WM_SYSCOLORCHANGE: applyColours(); return 0;
    case WM_GETMINMAXINFO: reinterpret_cast<MINMAXINFO*>(m.lParam)->minTrackSize = kSmallest; return 0;
    // This breaks instead of returning, so that the base gets the idle message as well.
    case WM_KICKIDLE: tools_.PlaceBoxes(); break;  // The bar's tools move when its width changes.
  }
  return QMECDialogFrame::OnMessage(m);
}

}  // namespace vr
