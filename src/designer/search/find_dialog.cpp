/*
 * Runs the designer's find dialog, which stays open while searches are started from it. Options
 * and recent texts live in the list from GetRecentStringList, not in the dialog. UpdateControls
 * writes the options straight into that list, and the two search buttons add their text to it
 * before they call DesignerSearch.
 */
#include "designer/search/find_dialog.h"

#include "dialogs/find.h"
#include "framework/dialogs/dialog.h"
#include "framework/dialogs/dialog_items.h"
#include "framework/options/options_store.h"
#include "platform/window/controls.h"

namespace vr {
namespace {

constexpr ChoiceOf<bool> kDirections[] = {{findDialog::kUp, false}, {findDialog::kDown, true}};

class VFindDialog : public QMDialog {
 public:
  VFindDialog(CWnd* parent, DesignerSearch& search) : QMDialog(kTemplate, parent), search_(search) {}

 private:
  using enum findDialog::Id;

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void remember(const std::string& text);

  CComboBox& texts() { return control<CComboBox>(kText); }

  DesignerSearch& search_;
  RecentStringList& settings_ = GetRecentStringList();
};

void VFindDialog::DoDataExchange(CDataExchange& x) {
  DDX_Check(x, kMatchCase, settings_.matchCase);
  DDX_Check(x, kWholeWord, settings_.wholeWord);
  DDX_Radio(x, settings_.searchDown, kDirections);
  // The combo box is filled on opening alone; on saving, the texts would be inserted a second
  // time.
  if (x.save) return;
  for (const std::string& text : settings_.strings) texts().InsertString(0, text);  // The newest comes first.
  texts().SetCurSel(0);
}

void VFindDialog::UpdateControls() {
  settings_.matchCase = isChecked(kMatchCase);
  settings_.wholeWord = isChecked(kWholeWord);
  settings_.searchDown = isChecked(kDown);
  enable({kFindNext, kMarkAll}, !text(kText).empty());
}

intptr_t VFindDialog::OnMessage(const Msg& m) {
  const std::string sought = m.id == WM_COMMAND ? text(kText) : std::string();
  switch (m.key()) {
    case command(kFindNext):
      remember(sought);
      search_.FindNext(*this, sought, settings_.searchDown);
      return 0;
    case command(kMarkAll):
      remember(sought);
      search_.MarkAll(*this, sought);
      return 0;
    case command(kClose): OnCancel(); return 0;
  }
  return QMDialog::OnMessage(m);
}

void VFindDialog::remember(const std::string& sought) {
  // A text that is already known keeps its place in both lists.
  if (!settings_.strings.Contains(sought)) {
    settings_.Add(sought);
    texts().InsertString(0, sought);
    // New texts go in at the top, so the last row is the oldest one.
    if (texts().GetCount() > RecentStringList::kMost) texts().DeleteString(texts().GetCount() - 1);
  }
  ComboBoxSetText(texts(), sought);
  // Clicking a button moves the focus there; it goes back to the text for the next search.
  texts().SetFocus();
}

}  // namespace

void runFindDialog(CWnd* parent, DesignerSearch& search) {
  VFindDialog(parent, search).DoModal();
}

}  // namespace vr
