/*
 * Runs a modal dialog with a prompt and a list of rows, and hands back the index of the selected
 * one. On loading, TransferData copies the texts into the list box and selects the row that
 * `index` names; on saving, it writes the selection there. canAccept looks the selection up in
 * rows_ for both OK and a double click, so the list box has to keep the rows in the order of
 * rows_.
 */
#include "designer/common/list_choice.h"

#include "designer/controls/dialog_with_help.h"
#include "dialogs/list-choice.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog_items.h"

namespace vr {
namespace {

class VListChoiceDialog : public DialogWithHelp {
 public:
  VListChoiceDialog(CWnd* parent, std::string caption, std::string prompt,
                    std::span<const ListChoiceRow> rows, int& index, ListChoiceTemplate which)
      : DialogWithHelp(parent, uint16_t(which)), prompt_(std::move(prompt)), rows_(rows), index_(index) {
    SetCaption(std::move(caption));
  }

 private:
  using enum listChoice::Id;

  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    // With an empty prompt, the control keeps the text that the template gives it.
    if (!prompt_.empty()) setText(kPrompt, prompt_);
    list_.SetFocus();
    focusSet_ = true;
  }

  bool TransferData(bool save) override {
    if (!DialogWithHelp::TransferData(save)) return false;
    if (save) {
      // Without a selection this is -1, which RunListChoiceDialogText turns into false.
      index_ = list_.GetCurSel();
      return true;
    }
    constexpr int kTabStop = 8;  // dialog units
    list_.SetTabStops({kTabStop});
    // Drawing is off while the rows go in, so a long list is not painted again for each of them.
    list_.SetRedraw(false);
    for (const ListChoiceRow& row : rows_) list_.AddString(row.text);
    list_.SetRedraw(true);
    // An index outside the list, such as the -1 that BrowseFieldData passes, selects nothing.
    if (index_ >= 0 && index_ < list_.GetCount()) list_.SetCurSel(index_);
    return true;
  }

  void UpdateControls() override {
    // Where there is no Cancel button, the rows are only looked at, and OK always closes the dialog.
    if (GetDlgItem(IDCANCEL)) enable(IDOK, canAccept());
  }

  intptr_t OnMessage(const Msg& m) override {
    if (m.key() == command(kList, LBN_DBLCLK) && canAccept()) {
      AcceptChoice();
      return 0;
    }
    return DialogWithHelp::OnMessage(m);
  }

  bool canAccept() const {
    const int row = list_.GetCurSel();
    return row >= 0 && size_t(row) < rows_.size() && rows_[size_t(row)].selectable;
  }

  // The OK button goes down and up, as if it had been clicked.
  void AcceptChoice() {
    for (const bool pressed : {true, false}) control(IDOK).SendMessage(BM_SETSTATE, pressed);
    CloseDialog(IDOK);
  }

  TDialogListBox list_{this, kList};
  const std::string prompt_;
  // The caller's rows are not copied. They, and the integer behind index_, must live until DoModal
  // returns.
  const std::span<const ListChoiceRow> rows_;
  int& index_;
};

}  // namespace

bool RunListChoiceDialogText(CWnd* parent, std::string caption, std::string prompt,
                             std::span<const ListChoiceRow> rows, int& index, ListChoiceTemplate which) {
  VListChoiceDialog dialog(parent, std::move(caption), std::move(prompt), rows, index, which);
  // IDOK alone is not enough: without a Cancel button the dialog also closes by OK when no row is
  // selected, and the index is then -1.
  return dialog.DoModal() == IDOK && index >= 0;
}

bool RunListChoiceDialog(CWnd* parent, uint32_t captionId, uint32_t promptId,
                         std::span<const ListChoiceRow> rows, int& index, ListChoiceTemplate which) {
  return RunListChoiceDialogText(parent, resourceText(captionId), resourceText(promptId), rows, index, which);
}

}  // namespace vr
