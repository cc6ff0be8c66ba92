/*
 * Runs the search of a formula editor, in its text or in one of its trees. OpenDialog shows a
 * dialog that stays open beside the editor; its buttons come back as messages to OnDialog, which
 * replaces, marks all, or stores what is sought and calls FindAgain. FindAgain works from the
 * stored values alone, so it can repeat a search after the dialog has closed. The dialog takes
 * scope, case and direction from the options when it opens and writes them back when its window is
 * destroyed.
 */
#include "designer/formula/find.h"

#include <algorithm>
#include <memory>

#include "designer/formula/pane.h"
#include "dialogs/find-in-formula.h"
#include "framework/app/message.h"
#include "framework/controls/tree_control.h"
#include "framework/dialogs/dialog_base.h"
#include "framework/options/designer_options.h"
#include "platform/window/controls.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// The newest text comes first. One that is there already stays in its place.
void remember(OptionHistory& history, const std::string& text) {
  if (text.empty() || std::ranges::count(history, text)) return;
  // The history keeps its length, so the oldest text falls out: a put before b, c, d leaves a, b,
  // c.
  std::shift_right(history.begin(), history.end(), 1);
  history.front() = text;
}

FormulaSearchScope scopeOf(const FormulaEditorOptions& options) {
  // A stored value out of range goes to the nearer end: -1 becomes 0, and one above Text becomes
  // Text.
  return FormulaSearchScope(std::clamp<int>(options.SearchType, 0, int(FormulaSearchScope::Text)));
}

// The base class reads two edits and the buttons for the direction, which are hidden here. The user sees
// lists in their place, with the texts that he sought before, and their values are copied into the hidden
// controls.
class FormulaFindDialog : public CFindReplaceDialog {
 public:
  explicit FormulaFindDialog(FormulaEditorOptions& options)
      : CFindReplaceDialog(kTemplate), options_(options) {}

  FormulaSearchScope scope() const;
  bool marksAll() const { return marksAll_; }

 private:
  using enum formulaFindDialog::Id;

  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void OnOK() override;
  void fillTexts(uint16_t combo, const OptionHistory&);
  void updateControls();
  void readTexts();
  void saveOptions();

  bool isChecked(uint16_t button) const { return item<CButton>(button)->GetCheck() == BST_CHECKED; }
  void check(uint16_t button, bool on = true) { item<CButton>(button)->SetCheck(on); }

  FormulaEditorOptions& options_;
  bool marksAll_ = false;
};

FormulaSearchScope FormulaFindDialog::scope() const {
  int scope = 0;
  while (kFields + scope < kText && !isChecked(uint16_t(kFields + scope))) ++scope;
  return FormulaSearchScope(scope);
}

bool FormulaFindDialog::OnInitDialog() {
  const bool result = CFindReplaceDialog::OnInitDialog();
  fillTexts(kFindTexts, options_.Find);
  fillTexts(kReplaceTexts, options_.Replace);
  auto& directions = *item<CComboBox>(kDirection);
  for (const uint32_t text : {textId::searchUp, textId::searchDown}) directions.AddString(resourceText(text));
  directions.SetCurSel(options_.SearchDirection);
  check(uint16_t(kFields + int(scopeOf(options_))));
  check(kMatchCase, options_.MatchCase);
  // The hidden edit is filled only by readTexts, so the base cannot tell from it that the list has
  // a text.
  GetDlgItem(IDOK)->EnableWindow();
  GetDlgItem(ID_HELP)->EnableWindow(false);  // There are no help files.
  updateControls();
  return result;
}

void FormulaFindDialog::fillTexts(uint16_t combo, const OptionHistory& history) {
  auto& texts = *item<CComboBox>(combo);
  for (const std::string& text : history)
    if (!text.empty()) texts.AddString(text);
  texts.SetCurSel(0);
}

void FormulaFindDialog::updateControls() {
  for (const uint16_t id : {kMatchCase, kReplaceTexts, kReplace, kReplaceAll, kMarkAll, kDirection})
    GetDlgItem(id)->EnableWindow(scope() == FormulaSearchScope::Text);
  const bool down = item<CComboBox>(kDirection)->GetCurSel() == 1;
  // saveOptions reads the direction from these hidden buttons, not from the list. An index of -1,
  // with nothing selected, counts as up.
  check(kDown, down);
  check(kUp, !down);
}

void FormulaFindDialog::readTexts() {
  GetDlgItem(kFindWhat)->SetWindowText(GetDlgItem(kFindTexts)->GetWindowText());
  GetDlgItem(kReplaceWith)->SetWindowText(GetDlgItem(kReplaceTexts)->GetWindowText());
  remember(options_.Find, GetDlgItem(kFindWhat)->GetWindowText());
}

void FormulaFindDialog::OnOK() {
  // The base takes the texts from the hidden edits, so they must be filled before it goes on.
  readTexts();
  CFindReplaceDialog::OnOK();
}

void FormulaFindDialog::saveOptions() {
  options_.SearchType = int16_t(scope());
  options_.MatchCase = isChecked(kMatchCase);
  options_.SearchDirection = isChecked(kDown);
}

intptr_t FormulaFindDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kFindWhat, EN_CHANGE): return 0;  // The base would enable its buttons by it.
    case command(kFields):
    case command(kFields + 1):
    case command(kFields + 2):
    case command(kText):
    case command(kDirection, CBN_SELCHANGE): updateControls(); return 0;
    case command(kMarkAll):
      // Set before OnOK, so that OnDialog finds it. It is never reset, as OnDialog destroys the
      // dialog after marking.
      marksAll_ = true;
      OnOK();
      return 0;
    case command(kReplace):
    case command(kReplaceAll):
      readTexts();
      remember(options_.Replace, GetDlgItem(kReplaceWith)->GetWindowText());
      break;
    // The child controls still exist at this message, so their state can be read, however the
    // dialog was closed.
    case WM_DESTROY: saveOptions(); break;
  }
  return CFindReplaceDialog::OnMessage(m);
}

}  // namespace

FormulaSearch::FormulaSearch(CWnd& editor, FormulaEditCtrl& pane, FormulaEditorOptions& options)
    : editor_(editor),
      pane_(pane),
      options_(options),
      scope_(scopeOf(options)),
      matchCase_(options.MatchCase),
      down_(options.SearchDirection) {}

FormulaSearch::~FormulaSearch() {
  if (CWnd* open = GetDialog()) open->DestroyWindow();
}

CFindReplaceDialog* FormulaSearch::GetDialog() const {
  // The dialog object ends with its window, so it is kept as a handle and looked up anew each
  // time. The cast answers null for a window of another class.
  return dynamic_cast<CFindReplaceDialog*>(windowFrom(dialog_));
}

void FormulaSearch::OpenDialog() {
  if (CWnd* open = GetDialog()) return open->BringWindowToTop();
  auto dialog = std::make_unique<FormulaFindDialog>(options_);
  if (!dialog->Create(&editor_, {})) return;
  const Rect around = editor_.GetWindowRect(), own = dialog->GetWindowRect();
  // It goes into the editor's lower right corner: if that is at 940, 700 and the dialog is 300 by
  // 200, its upper left corner is at 640, 500.
  dialog->MoveWindow({around.right - own.width(), around.bottom - own.height(), around.right, around.bottom});
  dialog_ = dialog.release()->handle();  // It ends with its window.
}

void FormulaSearch::OnDialog(const Msg& m) {
  const auto& dialog = static_cast<FormulaFindDialog&>(*reinterpret_cast<CFindReplaceDialog*>(m.lParam));
  const CodeSearch sought{dialog.GetFindString(), dialog.MatchCase(), dialog.SearchDown()};
  if (dialog.IsTerminating()) return;
  if (dialog.ReplaceCurrent()) {
    pane_.Replace(sought, dialog.GetReplaceString());
  } else if (dialog.ReplaceAll()) {
    pane_.ReplaceAll(sought, dialog.GetReplaceString());
  } else if (dialog.FindNext()) {
    // Replacing does not change what FindAgain repeats. A search in a tree has no use for case and
    // direction, so those of the last text search stay.
    lastText_ = sought.text;
    scope_ = dialog.scope();
    if (scope_ == FormulaSearchScope::Text) {
      matchCase_ = sought.matchCase;
      down_ = sought.down;
    }
    if (!dialog.marksAll()) return FindAgain();
    pane_.MarkAll(sought);
    GetDialog()->DestroyWindow();
  }
}

void FormulaSearch::FindAgain() {
  if (lastText_.empty()) return;
  if (scope_ == FormulaSearchScope::Text) {
    pane_.FindNext({lastText_, matchCase_, down_});
    return;
  }
  QMTreeCtrl* tree = trees[size_t(scope_)];
  if (!tree) return;
  // The search starts behind the selected item, and selecting what it finds lets the next call go
  // on from there.
  if (const HTREEITEM found = tree->FindItemAfter(tree->GetSelectedItem(), lastText_, /*contains=*/true)) {
    tree->SelectItem(found);
    tree->EnsureVisible(found);
  } else if (const auto message = QMFormatMessage(textId::textNotFoundInReport, lastText_)) {
    applicationMessageBox(*message, MB_ICONEXCLAMATION, &editor_);
  }
}

}  // namespace vr
