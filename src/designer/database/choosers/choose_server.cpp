// "Log On Server": the user picks one of the server types that the drivers offer.
#include "database/access/database_dialogs.h"
#include "database/access/registry/shown_server_type.h"
#include "designer/controls/dialog_with_help.h"
#include "dialogs/sql-servers.h"
#include "framework/dialogs/dialog_items.h"
#include "framework/options/options_store.h"

namespace vr {
namespace {

// The position of a row serves as the position in servers_, so the list box must keep the rows in
// the order in which they are added.
class VLogOnServerDialog : public DialogWithHelp {
 public:
  VLogOnServerDialog(CWnd* parent, const std::vector<DBServerChoice>& servers, bool mayWantFile)
      : DialogWithHelp(parent, kTemplate), servers_(servers), mayWantFile_(mayWantFile) {}

  // Both results count only after DoModal has answered IDOK.
  size_t chosen = 0;
  bool wantsFile = false;

 private:
  using enum logOnServerDialog::Id;

  bool TransferData(bool save) override {
    if (save) {
      // Without a selection GetCurSel is -1, which would turn into a huge position. UpdateControls
      // disables OK in that case.
      chosen = size_t(types_.GetCurSel());
      return true;
    }
    for (const DBServerChoice& server : servers_) types_.AddString(DBShownServerType(server.server));
    // The server type from the options is selected first, or the first row when it is not on
    // offer.
    const auto usual = std::ranges::find(servers_, GetDatabaseOptions().ServerType, &DBServerChoice::server);
    types_.SetCurSel(usual == servers_.end() ? 0 : int(usual - servers_.begin()));
    return true;
  }

  void UpdateControls() override {
    enable(IDOK, types_.GetCurSel() >= 0);
    enable(kDatabaseFile, mayWantFile_);
  }

  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kTypes, LBN_DBLCLK): CloseDialog(IDOK); return 0;
      case command(kDatabaseFile):
        wantsFile = true;
        // IDOK here too, since ChooseServer takes any other answer as a cancellation and would not
        // pass wantsFile on.
        EndDialog(IDOK);
        return 0;
    }
    return DialogWithHelp::OnMessage(m);
  }

  const std::vector<DBServerChoice>& servers_;
  const bool mayWantFile_;
  TDialogListBox types_{this, kTypes};
};

}  // namespace

// `switchWanted` says first whether the user may ask for a data file, and then whether he has.
ErrorCode DatabaseDialogs::ChooseServer(CWnd* owner, const std::vector<DBServerChoice>& servers,
                                        size_t& chosen, bool& switchWanted) {
  // The exchange reads the permission and clears it at once, so after a cancellation switchWanted
  // is false and chosen is unchanged.
  VLogOnServerDialog dialog(owner, servers, std::exchange(switchWanted, false));
  if (dialog.DoModal() != IDOK) return QMSetError(error::userCancelled);
  chosen = dialog.chosen;
  switchWanted = dialog.wantsFile;
  return 0;
}

}  // namespace vr
