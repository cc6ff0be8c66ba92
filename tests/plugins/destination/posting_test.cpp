// Reports that are exported into a folder of a mail server, through the engine.
#include "dialogs/export-mail-folder.h"
#include "dialogs/export-records.h"
#include "dialogs/export.h"
#include "framework/document/summary_info.h"
#include "framework/objects/automation_error.h"
#include "mail_server.h"
#include "model/IReport.h"
#include "output/export/installed.h"
#include "output/print/print_export_job.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"
#include "support/without_display.h"

using namespace vr;

namespace {

constexpr const char *kUser = "ann@example.com", *kRightPassword = "open \"sesame\"\\",
                     *kPlace = "Reports/Łódź";

const char* const kReadMessage = R"(
import email, email.policy, sys
data = open(sys.argv[1], 'rb').read()
assert data.count(b'\n') == data.count(b'\r\n')
mail = email.message_from_bytes(data, policy=email.policy.default)
print(mail['From'], '|', mail['Subject'], '|', bool(mail['Date'].datetime))
for part in mail.iter_parts():
  if part.is_attachment(): print(part.get_filename(), part.get_payload(decode=True))
  else: print('\n'.join(part.get_content().splitlines()))
)";

struct Posted : InstalledExports {
  KeptReport report{3};
  const MailServer server;
  PrintExportJob* job = nullptr;

  Posted() {
    report.document().GetSummaryInfo()->SetTitle("Orders of Łódź");
    report.document().GetSummaryInfo()->SetComments("First\n.\nŁast");
    must(report.document().GetPrintExportJob(job));
    CHECK(options().SetFormatType(vrEFTCommaSeparatedValues) == S_OK);
    CHECK(options().SetDestinationType(vrEDTMicrosoftExchange) == S_OK);
    options().exchangeProfile = profile("imap://", "localhost");
    options().exchangePassword = kRightPassword;
    options().exchangeFolderPath = kPlace;
  }
  ExportOptions& options() const { return job->exportOptions; }
  std::string profile(const std::string& protocol, const std::string& host) const {
    return protocol + kUser + "@" + host + ":" + server.port();
  }
  HRESULT exportIt() const { return job->Export(Variant(false), IReport::iid); }
  std::string failure() const {
    CHECK(exportIt() == automationStatus(error::exportDeliveryFailed));
    return QMGetCurrentError()->text();
  }
  std::string readMessage() const { return outputOf({"python3", "-c", kReadMessage, server.message()}); }
};

constexpr const char* kAttached = "Orders of Łódź.csv b'City,Amount\\r\\ns,2\\r\\nr,3\\r\\nq,4\\r\\n'\n";

}  // namespace

TEST_CASE_FIXTURE(Posted, "Files come into a folder as they are, or as a document with title and comments") {
  CHECK(exportIt() == S_OK);
  CHECK(readMessage() == std::string("ann@example.com | Orders of Łódź.csv | True\n") + kAttached);
  CHECK(options().SetExchangeDestinationType(vrExchangePostDocMessage) == S_OK);
  CHECK(exportIt() == S_OK);
  CHECK(readMessage() ==
        std::string("ann@example.com | Orders of Łódź | True\nFirst\n.\nŁast\n") + kAttached);
}

TEST_CASE_FIXTURE(Posted, "The user is asked for a folder, and what he says holds for the next export") {
  options() = {};
  DialogScript(exportDialog::kTemplate)
      .select(exportDialog::kDestination, "Mail Folder")
      .select(exportDialog::kFormat, "Comma-Separated Values (CSV)")
      .press(IDOK)
      .queue();
  DialogScript(valueLinesDialog::kTemplate).press(IDOK).queue();
  DialogScript(mailFolderDialog::kTemplate)
      .expect([](CDialog& dialog) { return !dialog.GetDlgItem(IDOK)->IsWindowEnabled(); })
      .setText(mailFolderDialog::kProfile, "ann:secret@localhost")
      .setText(mailFolderDialog::kPassword, kRightPassword)
      .setText(mailFolderDialog::kFolder, kPlace)
      .check(mailFolderDialog::kIsDocument, true)
      .step("look", looksRight())
      .press(IDOK)
      .setText(mailFolderDialog::kProfile, profile("imap://", "127.0.0.1"))
      .press(IDOK)
      .queue();
  DialogScript::answer("The profile names a mail server and its user", IDOK);
  CHECK(job->PromptForExportOptions(IReport::iid) == S_OK);
  CHECK(DialogScript::failures() == "");
  CHECK(options().destinationType == vrEDTMicrosoftExchange);
  CHECK(options().exchangeProfile == profile("imap://", "127.0.0.1"));
  CHECK(options().exchangeDestinationType == vrExchangePostDocMessage);
  CHECK(options().exchangeFolderPath == kPlace);
  CHECK(server.heard() == "");
  CHECK(exportIt() == S_OK);
  CHECK(readMessage().find("| Orders of Łódź |") != std::string::npos);
}

TEST_CASE_FIXTURE(Posted, "What the server refuses fails the export, and says why") {
  const std::pair<const char*, const char*> folders[] = {
      {"Nowhere", "The folder \"Nowhere\" did not accept the files. There is no such folder."},
      {"Full", "The folder \"Full\" did not accept the files. No room is left."},
      {"In\" (\\Seen) {1}\r\nDELETE INBOX",
       "The folder \"In\" (\\Seen) {1}\r\nDELETE INBOX\" did not accept the files. There is no such "
       "folder."}};
  for (const auto& [folder, text] : folders) {
    options().exchangeFolderPath = folder;
    CHECK(failure() == text);
  }
  CHECK(server.heard().find("\nDELETE") == std::string::npos);
  options().exchangeFolderPath = "Lost";
  CHECK(failure().starts_with("The connection to the mail server failed. "));
  options().exchangePassword = "wrong";
  CHECK(failure() == "The mail server refused the log-on. Who are you?");
  options().exchangePassword = "a\r\nA9 DELETE INBOX";
  CHECK(failure() == "Invalid export options.");
  CHECK(server.heard().find("\nDELETE") == std::string::npos);
}

TEST_CASE_FIXTURE(Posted,
                  "Only this machine hears a password without encryption, and a known server with it") {
  options().exchangeProfile = profile("imap://", "0.0.0.0");  // This machine too, but no name that says so.
  CHECK(failure().starts_with("The connection to the mail server failed. "));
  CHECK(server.heard().find("sesame") == std::string::npos);

  const MailServer unknown(MailServer::WithUnknownCertificate);
  options().exchangeProfile = std::string("imaps://") + kUser + "@localhost:" + unknown.port();
  CHECK(failure().find("certificate") != std::string::npos);
  CHECK(unknown.heard() == "");
}

TEST_CASE_FIXTURE(Posted, "A profile names a server and a user, and no password") {
  for (const char* profile : {"localhost", "imaps://localhost", "imaps://@localhost", "imaps://ann@",
                              "imaps://ann:secret@localhost", "https://ann@localhost",
                              "imaps://ann@localhost/INBOX", "imaps://ann@localhost\r\n"}) {
    CAPTURE(profile);
    options().exchangeProfile = profile;
    CHECK(exportIt() == automationStatus(error::exportFailed));
    CHECK(QMGetCurrentError()->text().find("secret") == std::string::npos);
  }
}

TEST_CASE_FIXTURE(Posted, "Where nobody can be asked for a folder, a program hears that it has left it out") {
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("Where nobody can be asked for a folder*"));
    return;
  }
  options().exchangeFolderPath = "";
  CHECK(exportIt() != S_OK);
  CHECK(QMGetCurrentError()->GetRootMessage() == "Invalid export options.");
}
