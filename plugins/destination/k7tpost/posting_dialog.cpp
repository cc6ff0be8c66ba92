#include "plugins/destination/k7tpost/posting_dialog.h"

#include "dialogs/export-mail-folder.h"
#include "framework/dialogs/dialog.h"
#include "plugins/destination/common/check_entry.h"
#include "plugins/destination/k7tpost/mail_folder.h"

namespace vr {
namespace {

class PostingDialog : public QMDialog {
 public:
  PostingDialog(CWnd* parent, PostingPlace& place) : QMDialog(kTemplate, parent), place_(place) {}

 private:
  using enum mailFolderDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kProfile, place_.profile);
    // It throws for a wrong profile.
    checkEntry(x, [&] { static_cast<void>(readProfile(place_.profile.c_str())); });
    DDX_Text(x, kPassword, place_.password);
    DDX_Text(x, kFolder, place_.folder);
    DDX_Check(x, kIsDocument, place_.isDocument);
  }
  void UpdateControls() override {
    enable(IDOK, !text(kProfile).empty() && !text(kPassword).empty() && !text(kFolder).empty());
  }

  PostingPlace& place_;
};

}  // namespace

std::optional<PostingPlace> askForPostingPlace(CWnd* parent, PostingPlace place) {
  if (PostingDialog(parent, place).DoModal() != IDOK) return {};
  return place;
}

}  // namespace vr
