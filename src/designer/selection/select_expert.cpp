/*
 * Runs the dialog in which the user edits selections, either one condition at a time behind tabs
 * or a whole formula as text. The editor's current index decides which: with an index the
 * condition controls are saved, without one the text of the formula. Most actions first save what
 * is shown, then change the editor and show its new state through select or showCurrent. All this
 * happens in the caller's SelectionEditor, and the report's own formulas are left to the caller.
 */
#include "designer/selection/select_expert.h"

#include "designer/controls/dialog_with_help.h"
#include "designer/fields/choose_field.h"
#include "designer/formula/editor.h"
#include "designer/selection/condition_controls.h"
#include "dialogs/select-expert.h"
#include "framework/app/message.h"
#include "platform/window/tab.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint32_t kFormulaFocused = 1554;  // to itself: the user has gone to the text of the whole formula

// Changes the caller's editor as the user goes along, not only on OK. After Cancel the caller must
// therefore discard what the editor holds.
class SelectExpertDialog : public DialogWithHelp {
 public:
  SelectExpertDialog(CWnd* parent, RDReportDefinition& report, SelectionEditor& editor,
                     const SelectExpertStart& start)
      : DialogWithHelp(parent, kTemplate),
        report_(report),
        editor_(editor),
        start_(start),
        selection_(start.groupsOnly ? SelectionEditor::Groups : SelectionEditor::Records) {}

 private:
  using enum selectExpert::Id;

  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    const Rect whole = GetWindowRect();
    // Measured before layOut first shrinks the window. With the window's bottom at 500 and the
    // frame's top at 380, it is 120 pixels.
    heightOfFormula_ = whole.bottom - control(kFormulaFrame).GetWindowRect().top;
    // Must exist before addTabs, which takes the last tab for this one.
    tabs_.InsertItem(0, resourceText(textId::newEntry));
    addTabs();
    layOut();
    const auto first = start_.field ? editor_.AddField(*start_.field) : std::nullopt;
    // Again, for the condition that AddField may just have added; select needs its tab.
    addTabs();
    select(first.value_or(0));
  }

  void UpdateControls() override {
    const bool hasCondition = editor_.GetCurrent().has_value();
    // Without a condition OK stays enabled, and the text of the formula is checked when it is
    // saved.
    enable(IDOK, !hasCondition || condition_.IsComplete());
    enable(kDelete, hasCondition && editor_.IsEditable());
    show(ConditionControls::kBrowse, condition_.CanBrowse());
    enable(kRecords, !start_.groupsOnly);
  }

  bool CanClose() override { return save(); }

  intptr_t OnMessage(const Msg& m) override {
    // No return here: the message still goes through the switch and to the base class.
    if (condition_.OnMessage(m)) UpdateControls();
    switch (m.key()) {
      case notify(kTabs, TCN_SELCHANGE): chooseTab(); return 0;
      case command(kNew): addCondition(); return 0;
      case command(kDelete): removeCondition(); return 0;
      case command(kShowFormula): showFormula(true); return 0;
      case command(kHideFormula): showFormula(false); return 0;
      case command(kFormulaEditor): editFormula(); return 0;
      case command(kRecords): chooseSelection(SelectionEditor::Records); return 0;
      case command(kGroups): chooseSelection(SelectionEditor::Groups); return 0;
      // Posted, because editWhole may show a message and move the focus, which should wait until
      // this change of focus is over.
      case command(kFormula, EN_SETFOCUS): PostMessage(kFormulaFocused); return 0;
      case kFormulaFocused:
        editWhole();
        UpdateControls();
        return 0;
    }
    return DialogWithHelp::OnMessage(m);
  }

  // ---- Conditions

  // The tab behind the last condition's adds one.
  void addTabs() {
    // With only the last tab and two conditions, tabs go in at 0 and 1, and the last one moves to
    // 2. When every condition has its tab, nothing happens.
    for (int tab = tabs_.GetItemCount() - 1; size_t(tab) < editor_.GetCount(); ++tab)
      tabs_.InsertItem(tab, FieldDisplayName(editor_.GetField(size_t(tab)), true));
  }

  // Without an index the whole formula is edited as text.
  void select(std::optional<size_t> index) {
    editor_.Select(index);
    // The text shown then belongs to the same selection as the condition. Without an index
    // selection_ stays, so chooseSelection sets it beforehand.
    if (index) selection_ = editor_.SelectionOf(editor_.GetField(*index));
    showCurrent();
  }

  void showCurrent() {
    const auto current = editor_.GetCurrent();
    tabs_.SetCurSel(current ? int(*current) : -1);
    condition_.ShowCurrent(editor_);
    checkSelection();
    // Fetched anew each time, because saving a condition can change the formula's text.
    formula_.Show(control(kFormula), editor_.GetText(selection_));
  }

  bool save() {
    if (editor_.GetCurrent() ? !condition_.SaveTo(editor_) : !saveFormula()) return false;
    // A saved text can contain conditions that have no tab yet.
    addTabs();
    return true;
  }

  bool saveFormula() {
    // An untouched text is read back exactly as it was shown, so SetText finds nothing to change.
    const ErrorCode failure = editor_.SetText(selection_, formula_.Read(control(kFormula)));
    if (!failure) return true;
    QMReportError(failure, this);
    control(kFormula).SetFocus();
    return false;
  }

  void chooseTab() {
    const auto tab = size_t(tabs_.GetCurSel());
    // The tab control has already moved when it notifies. So a failed save has to set the old tab
    // again.
    if (editor_.GetCurrent() == tab) return;
    if (tab == editor_.GetCount())
      addCondition();
    else if (save())
      select(tab);
    else
      showTab();
  }

  // Setting the tab from code sends no TCN_SELCHANGE, so this does not lead back to chooseTab.
  void showTab() { tabs_.SetCurSel(editor_.GetCurrent() ? int(*editor_.GetCurrent()) : -1); }

  void addCondition() {
    if (!save()) return showTab();
    const FieldReference chosen = ChooseSelectionField(this, report_, editor_);
    const auto index = chosen ? editor_.AddField(*chosen) : std::nullopt;
    addTabs();
    // If no field was chosen or added, the current view is shown again, which also takes the tabs
    // back from the last one.
    select(index ? index : editor_.GetCurrent());
    focusValue();
  }

  void focusValue() {
    if (editor_.GetCurrent())
      condition_.FocusValue();
    else if (isFormulaShown_)
      control(kFormula).SetFocus();
  }

  void removeCondition() {
    // Kept from before the removal, which changes the editor's current condition. Nothing is saved
    // first, since the values go with the condition.
    const auto removed = editor_.GetCurrent();
    if (!removed) return;
    if (auto e = editor_.RemoveCurrent()) {
      QMReportError(e, this);
      return;
    }
    tabs_.DeleteItem(int(*removed));
    if (editor_.GetCount())
      select(*removed ? *removed - 1 : 0);
    else
      select({});
  }

  // ---- The whole formula

  void editWhole() {
    // The text is being edited already, for example when the focus returns to it.
    if (!editor_.GetCurrent()) return;
    if (save())
      select({});
    else
      condition_.FocusValue();
  }

  void chooseSelection(SelectionEditor::Selection chosen) {
    // The radio button has already changed, so it is set back when the save fails.
    if (!save()) return checkSelection();
    selection_ = chosen;
    select({});
    focusValue();
  }

  void checkSelection() {
    setChecked(kRecords, selection_ == SelectionEditor::Records);
    setChecked(kGroups, selection_ == SelectionEditor::Groups);
  }

  void showFormula(bool shown) {
    if (!save()) return;
    isFormulaShown_ = shown;
    layOut();
    // With the formula hidden and no current condition there would be nothing to edit, so the
    // first condition is chosen if there is one.
    if (!shown && !editor_.GetCurrent() && editor_.GetCount())
      select(0);
    else
      showCurrent();
  }

  void layOut() {
    show({kFormula, kFormulaFrame, kFormulaEditor, kRecords, kGroups}, isFormulaShown_);
    show(kShowFormula, !isFormulaShown_);
    show(kHideFormula, isFormulaShown_);
    // The template includes the formula, so isLaidOutWithFormula_ starts as true and the first
    // call shrinks the window. Without this check, a repeated call would move the bottom edge
    // again.
    if (isLaidOutWithFormula_ == isFormulaShown_) return;
    isLaidOutWithFormula_ = isFormulaShown_;
    Rect window = GetWindowRectInParent();
    window.bottom += isFormulaShown_ ? heightOfFormula_ : -heightOfFormula_;
    MoveWindow(window);
    if (!IsWindowVisible()) CenterWindow();  // Now that it has a place, it no longer opens over its parent.
  }

  void editFormula() {
    if (!save()) return;
    RDFormulaFieldDefinition& formula = editor_.GetFormula(selection_);
    const std::string before = formula.GetFormulaText();
    if (auto e = EditSelectionFormulaInEditor(this, report_, formula)) QMReportError(e, this);
    const std::string edited = formula.GetFormulaText();
    // SetText does nothing for a text that the formula has already, so the old one is put back first.
    formula.SetFormulaText(before);
    const ErrorCode failure = editor_.SetText(selection_, edited);
    addTabs();
    showCurrent();
    focusValue();
    // Last, because showCurrent has just put the editor's text into the control.
    if (failure) mendFormula(failure, edited);
  }

  // The editor also leaves texts that do not compile yet.
  void mendFormula(ErrorCode failure, const std::string& faulty) {
    QMReportError(failure, this);
    isFormulaShown_ = true;
    layOut();
    // This shows the editor's text, so the faulty one must be put in afterwards. The next save
    // reads it from the control and tries it again.
    select({});
    formula_.Show(control(kFormula), faulty);
  }

  RDReportDefinition& report_;
  SelectionEditor& editor_;
  const SelectExpertStart start_;
  SelectionEditor::Selection selection_;  // whose text is shown
  ConditionControls condition_{*this};
  ControlObject<CTabCtrl> tabs_{this, kTabs};
  ShownText formula_;
  int heightOfFormula_ = 0;  // pixels, by which the dialog is lower without it
  bool isFormulaShown_ = false, isLaidOutWithFormula_ = true;
};

}  // namespace

FieldReference ChooseSelectionField(CWnd* parent, RDReportDefinition& report, const SelectionEditor& editor) {
  // A column that the report does not know yet has no field.
  auto offers = [&](VFieldListItem& item) {
    const RDFieldDefinition* field = item.GetField(false);
    if (field) return IsSelectionField(*field, editor.SelectionOf(*field) == SelectionEditor::Records);
    // Such a column is judged by its type alone.
    return !IsMemoType(item.GetValueType()) && !IsBinaryType(item.GetValueType());
  };
  return ChooseField(parent, report.GetFieldManager(), {.listing = FieldListing::All, .offers = offers});
}

bool RunSelectExpert(CWnd* parent, RDReportDefinition& report, SelectionEditor& editor,
                     const SelectExpertStart& start) {
  SelectExpertStart shown = start;
  FieldReference chosen;
  // The user is asked for a field only if there are no conditions and the given field, if any,
  // could not be added. Choosing none ends here, without the dialog.
  if (!editor.GetCount() && !(start.field && editor.AddField(*start.field))) {
    chosen = ChooseSelectionField(parent, report, editor);
    // shown.field only points to the field, so chosen is declared outside this block and holds it
    // until the dialog has ended.
    shown.field = chosen.get();
    if (!chosen || !editor.AddField(*chosen)) return false;
  }
  return SelectExpertDialog(parent, report, editor, shown).DoModal() == IDOK;
}

}  // namespace vr
