/*
 * Lists the boxes of a link set by name in a modal dialog and returns the one chosen, or null.
 */
#include "designer/linking/dialogs/locate_table.h"

#include "designer/controls/dialog_with_help.h"
#include "designer/dragging/transfer_lists.h"
#include "dialogs/link-tables.h"

namespace vr {
namespace {

class VChooseLinkTableDialog : public DialogWithHelp {
 public:
  VChooseLinkTableDialog(CWnd& parent, const LinkSet& set) : DialogWithHelp(&parent, kTemplate), set_(set) {}
  LinkBox* GetChosen() const { return chosen_; }

 private:
  using enum locateTableDialog::Id;

  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    // Each row carries the position of its box in the set. TransferData finds the box by that
    // number, so the boxes must not change while the dialog is open.
    for (size_t box = 0; box < set_.GetBoxes().size(); ++box)
      tables_.AddEntry(set_.GetBoxes()[box]->GetName(), box);
    tables_.SetCurSel(0);
  }
  bool TransferData(bool save) override {
    if (!DialogWithHelp::TransferData(save)) return false;
    const int row = tables_.GetCurSel();
    // Taken only when saving, since this also runs when the controls are loaded.
    if (save && row >= 0) chosen_ = set_.GetBoxes()[tables_.GetEntryData(row)].get();
    return true;
  }
  void UpdateControls() override { enable(IDOK, tables_.GetCurSel() >= 0); }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() != command(kTables, LBN_DBLCLK)) return DialogWithHelp::OnMessage(m);
    CloseDialog(IDOK);
    return 0;
  }

  const LinkSet& set_;
  VDragDropListBox tables_{this, kTables};
  LinkBox* chosen_ = nullptr;
};

}  // namespace

LinkBox* askForLinkBox(CWnd& parent, const LinkSet& set) {
  // Without boxes no row could be selected, and OK would stay disabled.
  if (set.GetBoxes().empty()) return nullptr;
  VChooseLinkTableDialog dialog(parent, set);
  return dialog.DoModal() == IDOK ? dialog.GetChosen() : nullptr;
}

}  // namespace vr
