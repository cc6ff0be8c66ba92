/*
 * Lets the user define one named group, as a name and a condition whose alternatives are spread
 * over tabs. SelectionEditor holds all the alternatives, while the controls show just the current
 * one, so it is saved to the editor before another is shown and again on closing.
 * RunDefineNamedGroup builds the editor from the group's condition and writes the group back only
 * after OK.
 */
#include "designer/grouping/named_group_dialog.h"

#include "designer/controls/dialog_with_help.h"
#include "designer/fields/field_list_item.h"
#include "designer/selection/condition_controls.h"
#include "dialogs/groups.h"
#include "framework/app/message.h"
#include "platform/window/tab.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"
#include "text_ids.h"

namespace vr {
namespace {

// The condition can have alternatives ("or"). Each has a tab, and the last tab makes a new one.
class DefineNamedGroupDialog : public DialogWithHelp {
 public:
  DefineNamedGroupDialog(CWnd* parent, SelectionEditor& editor, std::string& name)
      : DialogWithHelp(parent, kTemplate), editor_(editor), name_(name) {}

 private:
  using enum namedGroupDialog::Id;
  static constexpr int kMostLength = 255;

  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    // This tab must be there before addTabs runs, which inserts the others in front of it.
    alternatives_.InsertItem(0, resourceText(textId::newEntry));
    addTabs();
    select(0);
  }
  void DoDataExchange(CDataExchange& x) override {
    DialogWithHelp::DoDataExchange(x);
    DDX_Text(x, kName, name_, kMostLength);
  }
  void UpdateControls() override {
    enable(IDOK, condition_.IsComplete());
    show(ConditionControls::kBrowse, condition_.CanBrowse());
  }
  // A tab is saved when the user leaves it, so the one shown last has yet to reach the editor.
  bool CanClose() override { return condition_.SaveTo(editor_); }
  intptr_t OnMessage(const Msg& m) override {
    if (condition_.OnMessage(m)) UpdateControls();
    switch (m.key()) {
      case notify(kTabs, TCN_SELCHANGE): chooseTab(); return 0;
    }
    return DialogWithHelp::OnMessage(m);
  }

  void addTabs() {
    const std::string field = FieldDisplayName(editor_.GetField(0), /*fullName=*/true);
    // The last tab is not an alternative, hence the 1 taken off. With two alternatives and only
    // that tab, the loop inserts at 0 and 1 and pushes it to 2. Later calls add just what is
    // missing.
    for (int tab = alternatives_.GetItemCount() - 1; size_t(tab) < editor_.GetCount(); ++tab)
      alternatives_.InsertItem(tab, tab ? QMFormatMessage(textId::orField, field).value_or(field) : field);
  }
  void select(size_t alternative) {
    // The editor has to switch first, because ShowCurrent shows the alternative that is current
    // there.
    editor_.Select(alternative);
    alternatives_.SetCurSel(int(alternative));
    condition_.ShowCurrent(editor_, ConditionsOf::NamedGroup);
  }
  void chooseTab() {
    const auto tab = size_t(alternatives_.GetCurSel());
    const size_t before = editor_.GetCurrent().value_or(0);
    if (tab == before) return;
    // Input that cannot be saved keeps the user on its tab. The control has already switched, so
    // its selection is put back.
    if (!condition_.SaveTo(editor_)) {
      alternatives_.SetCurSel(int(before));
      return;
    }
    if (tab == editor_.GetCount())
      if (auto e = editor_.AddAlternative()) QMReportError(e, this);
    addTabs();
    // If no alternative could be added, the index is one too high: with two of them, tab 2 becomes
    // 1, the last that exists.
    select(std::min(tab, editor_.GetCount() - 1));
  }

  SelectionEditor& editor_;
  std::string& name_;
  ConditionControls condition_{*this};
  ControlObject<CTabCtrl> alternatives_{this, kTabs};
};

}  // namespace

bool RunDefineNamedGroup(CWnd* parent, RDReportDefinition& report, RDFieldDefinition& grouped,
                         RDValueRange& group) {
  SelectionEditor editor(report, grouped, group.condition);
  // A condition that the editor cannot present as alternatives is refused. Compiling it yields the
  // error to report; if it compiles, it is merely of a kind that this dialog does not support.
  if (!editor.GetCount() || !editor.HasConditions(SelectionEditor::Records)) {
    const ErrorCode failure = editor.GetFormula(SelectionEditor::Records).Compile();
    QMReportError(failure ? failure : QMSetError(error::notSupported), parent);
    return false;
  }
  // The dialog works on a copy of the name, so cancelling leaves the group untouched.
  std::string name = group.name;
  if (DefineNamedGroupDialog(parent, editor, name).DoModal() != IDOK) return false;
  group = {std::move(name), editor.GetTextOfGroup()};
  return true;
}

}  // namespace vr
