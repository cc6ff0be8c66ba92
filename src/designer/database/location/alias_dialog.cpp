// "Alias Name": the name by which a report knows a table.
#include <algorithm>

#include "database/access/database_dialogs.h"
#include "database/access/table_names.h"
#include "dialogs/database-location.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/controls/main_window.h"
#include "framework/dialogs/control_dialog.h"
#include "framework/dialogs/dialog_items.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// These are refused both while typing and when the dialog closes. A space is not among them, so
// "Order Details" passes.
constexpr std::string_view kNotInAliases = "!\"#$%&()*,.:@^{|}~";
constexpr int kMostAliasCharacters = 255;

bool mayStandInAlias(char c) {
  return kNotInAliases.find(c) == kNotInAliases.npos;
}

// Stops a barred key before it reaches the text. Text that arrives without WM_CHAR, such as a
// pasted one, is not filtered here, so TransferData tests the whole alias again.
class AliasEdit : public TDialogComboBoxItem {
 public:
  using TDialogComboBoxItem::TDialogComboBoxItem;

 private:
  intptr_t OnMessage(const Msg& m) override {
    // The range test must come before the cast. A code such as 0x0122 would be cut to 0x22, the
    // quotation mark, and be refused. Control codes such as Backspace are not in the set and go on
    // to the combo box.
    if (m.id != WM_CHAR || m.wParam > '~' || mayStandInAlias(char(m.wParam)))
      return TDialogComboBoxItem::OnMessage(m);
    MessageBeep();
    return 0;
  }
};

class VAliasNameDialog : public TDialog {
 public:
  VAliasNameDialog(CWnd* parent, std::string& name) : TDialog(parent, kTemplate), name_(name) {}

 private:
  using enum aliasNameDialog::Id;

  void SetupDialog() override { setText(kTable, name_); }

  bool TransferData(bool save) override {
    if (!save) {
      // The proposal starts from the name with each barred character replaced, so "order(1).dbf"
      // becomes "order_1__dbf" before DBNameForTable makes a name of it.
      std::string proposal = name_;
      std::ranges::replace_if(
          proposal, [](char c) { return !mayStandInAlias(c); }, '_');
      alias_.SetWindowText(DBNameForTable(std::move(proposal)));
      return true;
    }
    std::string alias = alias_.GetWindowText();
    QMString::Trim(alias);
    // name_ is written only after both tests pass, so a refused alias leaves the caller's string
    // as it was.
    if (!DBCanNameTable(alias) || !std::ranges::all_of(alias, mayStandInAlias)) {
      QMMessageBoxFmt(this, textId::databaseWarning, textId::aliasNotAllowed, MB_OK | MB_ICONEXCLAMATION);
      return false;
    }
    name_ = alias;
    return true;
  }

  std::string& name_;
  AliasEdit alias_{this, kAlias, kMostAliasCharacters + 1};
};

}  // namespace

ErrorCode DatabaseDialogs::ConfirmAlias(std::string& name) {
  return VAliasNameDialog(GetMainWindow(), name).DoModal() == IDOK ? ErrorCode{}
                                                                   : QMSetError(error::userCancelled);
}

}  // namespace vr
