/*
 * Shows a modal dialog for the recipients, subject and text of a mail. The dialog works directly
 * on the copy that askForMail holds, and that copy is returned only after OK.
 */
#include "plugins/destination/k7tmapi/mail_dialog.h"

#include "dialogs/export-mail.h"
#include "framework/dialogs/dialog.h"
#include "plugins/destination/common/check_entry.h"
#include "plugins/destination/k7tmapi/mail.h"

namespace vr {
namespace {

class MailDialog : public QMDialog {
 public:
  MailDialog(CWnd* parent, MailTexts& mail) : QMDialog(kTemplate, parent), mail_(mail) {}

 private:
  using enum mailDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    exchangeAddresses(x, kTo, mail_.to);
    exchangeAddresses(x, kCc, mail_.cc);
    exchangeAddresses(x, kBcc, mail_.bcc);
    DDX_Text(x, kSubject, mail_.subject);
    DDX_Text(x, kMessage, mail_.message);
  }
  void UpdateControls() override {
    // One filled address field is enough. This looks only for text; exchangeAddresses checks its
    // form.
    enable(IDOK, !text(kTo).empty() || !text(kCc).empty() || !text(kBcc).empty());
  }

  static void exchangeAddresses(CDataExchange& x, uint16_t id, std::string& list) {
    // The exchange comes first, so that the check sees the field's current text.
    DDX_Text(x, id, list);
    // Only a text that is no list of addresses is refused, for which it throws.
    checkEntry(x, [&] { hasMailAddress(list.c_str()); });
  }

  // Belongs to askForMail and must outlive the dialog.
  MailTexts& mail_;
};

}  // namespace

std::optional<MailTexts> askForMail(CWnd* parent, MailTexts mail) {
  if (MailDialog(parent, mail).DoModal() != IDOK) return {};
  return mail;
}

}  // namespace vr
