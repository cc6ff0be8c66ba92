// Reports that are exported to the disk, to a program and by mail, through the engine.
#include <sys/resource.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "dialogs/export-mail.h"
#include "dialogs/export-records.h"
#include "dialogs/export.h"
#include "framework/document/summary_info.h"
#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "output/export/installed.h"
#include "output/export/job/recorded_export.h"
#include "output/formatting/subreport/customers.h"
#include "output/print/print_export_job.h"
#include "output/print/viewed.h"
#include "platform/com/error_info.h"
#include "platform/system/program.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"
#include "support/without_display.h"

using namespace vr;

namespace {

// Takes the path of a mail and a path for its attachment. Prints the headers, apart from the two
// that concern the encoding, then the body and a line for each attachment. All attachments are
// written to the same path, so the last one remains.
const char* const kReadMail = R"(
import email, email.policy, sys
mail = email.message_from_binary_file(open(sys.argv[1], 'rb'), policy=email.policy.default)
for name in mail.keys():
  if name not in ('MIME-Version', 'Content-Type'): print(name + ': ' + mail[name])
print(mail.get_body().get_content().rstrip('\n'))
for part in mail.iter_attachments():
  print(part.get_filename(), part.get_content_type())
  open(sys.argv[2], 'wb').write(part.get_payload(decode=True))
)";

// Sets an environment variable for as long as the object lives. Two for the same name must end in
// reverse order, as nested scopes do. The name is kept as a pointer and has to outlive the object.
class Variable {
 public:
  // The old value is read in the initializer list, before the body overwrites it.
  Variable(const char* name, const std::string& value) : name_(name), before_(environmentVariable(name)) {
    setenv(name, value.c_str(), 1);
  }
  // A variable that was not set before is removed again, which is not the same as leaving it
  // empty.
  ~Variable() { before_ ? setenv(name_, before_->c_str(), 1) : unsetenv(name_); }

 private:
  const char* const name_;
  const std::optional<std::string> before_;
};

// A report with three records and an environment in which the programs that an export starts are
// scripts of the test. The order of the members matters: the folders must exist before PATH and
// TMPDIR are pointed at them, and the variables are restored before the folders go.
struct Delivered : InstalledExports {
  KeptReport report{3};
  const TestFolder temporary, programs;
  // The folder comes first in PATH, so its scripts are found before programs of the same name on
  // the system.
  const Variable path{"PATH", programs.path + ":" + std::getenv("PATH")};
  const Variable temporaryFiles{"TMPDIR", temporary.path};
  const std::string target = report.folder / "orders.csv", mail = programs / "mail";
  PrintExportJob* job = nullptr;

  Delivered() {
    // The title supplies the file name that is suggested or attached, here "Orders of Łódź.csv".
    report.document().GetSummaryInfo()->SetTitle("Orders of Łódź");
    must(report.document().GetPrintExportJob(job));
    // Keeps its arguments in one file and the mail from its standard input in another. If the file
    // "mail" does not exist, the script has not run.
    addProgram("sendmail", "echo \"$@\" > " + programs / "arguments" + "; cat > " + mail);
    choose(vrEDTDiskFile);
  }
  // A second call with the same name replaces the script, which lets a test change how a program
  // behaves between two exports.
  void addProgram(const std::string& name, const std::string& script) const {
    writeFile(programs / name, "#!/bin/sh\n" + script + "\n");
    std::filesystem::permissions(programs / name, std::filesystem::perms::owner_all);
  }
  ExportOptions& options() const { return job->exportOptions; }
  void choose(VRExportDestinationType destination,
              VRExportFormatType format = vrEFTCommaSeparatedValues) const {
    CHECK(options().SetFormatType(format) == S_OK);
    CHECK(options().SetDestinationType(destination) == S_OK);
  }
  HRESULT exportIt(bool ask = false) const { return job->Export(Variant(ask), IReport::iid); }
  // Also writes the attachment to programs / "attachment", so a test must call this before it
  // looks at that file.
  std::string readMail() const {
    return outputOf({"python3", "-c", kReadMail, mail, programs / "attachment"});
  }
  // Holds when an export has cleared its files out of TMPDIR, which points to this folder.
  bool leftNothing() const { return std::filesystem::is_empty(temporary.path); }
};

constexpr const char* kOrders = "City,Amount\r\ns,2\r\nr,3\r\nq,4\r\n";

}  // namespace

TEST_CASE_FIXTURE(Delivered, "A file comes under the name of the options, or the user is asked for one") {
  // The old content shows that a name from the options is overwritten without a question; no
  // dialog is queued that could answer one.
  writeFile(target, "before");
  options().diskFileName = target;
  CHECK(exportIt() == S_OK);
  CHECK(readFile(target) == kOrders);

  // An empty name makes the export ask, even though exportIt passes false. Dialog scripts are
  // queued before the call that opens the dialog.
  options().diskFileName = "";
  std::filesystem::remove(target);
  DialogScript(kFileDialog).step("look", looksRight("export-file")).press(IDCANCEL).queue();
  CHECK(exportIt() == S_OK);
  // A cancel by the user is no error: the call returns S_OK, and only the state tells it from a
  // finished export.
  CHECK(job->GetState() == vrPrintingCancelled);
  CHECK_FALSE(std::filesystem::exists(target));
  // The dialog suggests the title with the extension of the format. The name typed here has no
  // extension, yet the file is found at target, "orders.csv", so the extension is added.
  DialogScript(kFileDialog)
      .expect([](CDialog& dialog) {
        return dialog.GetDlgItem(CFileDialog::kName)->GetWindowText() == "Orders of Łódź.csv";
      })
      .setText(CFileDialog::kName, report.folder / "orders")
      .press(IDOK)
      .queue();
  CHECK(exportIt() == S_OK);
  CHECK(readFile(target) == kOrders);
  CHECK(DialogScript::failures() == "");
  CHECK(leftNothing());
}

TEST_CASE_FIXTURE(Delivered, "Where nobody can be asked, a program hears that it has left out a name") {
  // With a display, the case has itself run again by its name where there is none, and leaves the
  // checks below to that run.
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("Where nobody can be asked*"));
    return;
  }
  // Neither a file name nor an address has been set, and no dialog can ask for them.
  for (const VRExportDestinationType destination : {vrEDTDiskFile, vrEDTEMailMAPI}) {
    choose(destination);
    CHECK(exportIt() != S_OK);
    CHECK(QMGetCurrentError()->GetRootMessage() == "Invalid export options.");
    CHECK(job->GetState() == vrPrintingFailed);
  }
}

TEST_CASE_FIXTURE(Delivered,
                  "Nothing is asked for files that the format names itself, or that there are not") {
  const std::string page = report.folder / "orders.html";
  // diskFileName stays empty on purpose and no dialog is queued: HTML goes to its own name, and
  // ODBC writes to a table.
  options().htmlFileName = page;
  options().odbcDataSourceName = report.folder / "orders.db";
  options().odbcExportTableName = "Orders";
  for (const VRExportFormatType format : {vrEFTHTML40, vrEFTODBC}) {
    choose(vrEDTDiskFile, format);
    CHECK(exportIt() == S_OK);
    CHECK(job->GetState() == vrPrintingCompleted);
  }
  CHECK(std::filesystem::exists(page));

  choose(vrEDTEMailMAPI, vrEFTHTML40);
  options().mailToList = "a@example.com";
  CHECK(exportIt() == S_OK);
  // The attachment is named after htmlFileName and not after the title, as it was with CSV.
  CHECK(readMail() == "Subject: \nTo: a@example.com\n\norders.html text/html\n");
  CHECK(readFile(programs / "attachment") == readFile(page));

  // Each of the three records now ends a page, and with separate pages each page becomes a file.
  // From the second on they are numbered: orders.html, orders-2.html, orders-3.html.
  report.details().GetDesignOptions().edit().newPageAfter = true;
  options().htmlEnableSeparatedPages = true;
  CHECK(exportIt() == S_OK);
  CHECK(readMail() ==
        "Subject: \nTo: a@example.com\n\norders.html text/html\norders-2.html text/html\n"
        "orders-3.html text/html\n");
}

TEST_CASE_FIXTURE(Delivered, "A subreport cannot be saved as a report file") {
  writeFile(target, "before");
  PrintExportJob* inner = nullptr;
  // This job belongs to the subreport's own document; the fixture's job would export the main
  // report.
  must(addSubreport(report.document()).GetDocument()->GetPrintExportJob(inner));
  CHECK(inner->exportOptions.SetFormatType(vrEFTVantrelReport) == S_OK);
  CHECK(inner->exportOptions.SetDestinationType(vrEDTDiskFile) == S_OK);
  inner->exportOptions.diskFileName = target;
  CHECK(inner->Export(Variant(false), IReport::iid) == automationStatus(error::notSupported));
  CHECK(readFile(target) == "before");
}

TEST_CASE_FIXTURE(InstalledExports, "Nor can a subreport that a viewer has opened") {
  Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 2}});
  book.subreport->SetOnDemand(true);
  book.setUp(5);
  ViewContext orders;
  // A point inside the subreport, so that the drill opens it and fills the view context.
  const int32_t x = book.subreport->GetPosition().x + 100;
  REQUIRE(book.job->DrillOnGraph({}, "", 1, x, 100, orders, kCaller) == S_OK);

  Variant bytes;
  // The same job and format serve both calls below, so only the view decides: the main report can
  // be exported, the subreport is refused.
  CHECK(book.job->exportOptions.SetFormatType(vrEFTVantrelReport) == S_OK);
  CHECK(book.job->ExportPages({}, &bytes, kCaller) == S_OK);
  CHECK(book.job->ExportPages(orders, &bytes, kCaller) == automationStatus(error::notSupported));
  // The dialog must agree with ExportPages: it offers the report file format for the main report,
  // whose view has no report name, and leaves it out for the subreport.
  for (const ViewContext& view : {ViewContext(), orders}) {
    const auto offersWhatCanBe = [&](CDialog& dialog) {
      const bool offersReport =
          dialog.item<CComboBox>(exportDialog::kFormat)->FindStringExact(-1, "Vantrel Report") >= 0;
      return offersReport == view.reportName.empty();
    };
    DialogScript(exportDialog::kTemplate).expect(offersWhatCanBe).press(IDCANCEL).queue();
    CHECK(book.job->ExportView(view, kCaller) == S_OK);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(Delivered, "What a viewer exports leaves the names of the options as they were") {
  // If ExportPages changed one of these names, the export after it would write elsewhere or ask,
  // and the removal of target at the end of the round would fail.
  options().diskFileName = options().htmlFileName = options().xmlFileName = target;
  for (const VRExportFormatType format : {vrEFTCommaSeparatedValues, vrEFTHTML40, vrEFTXML}) {
    CAPTURE(format);
    choose(vrEDTDiskFile, format);
    Variant bytes;
    CHECK(job->ExportPages({}, &bytes, IReport::iid) == S_OK);
    CHECK(exportIt() == S_OK);
    CHECK(job->GetState() == vrPrintingCompleted);
    CHECK(std::filesystem::remove(target));
  }
  CHECK(leftNothing());
}

TEST_CASE("Several files lie beside each other, and a cancel leaves all as they were") {
  KeptReport report(3);
  const TestFolder temporary;
  const Variable temporaryFiles("TMPDIR", temporary.path);
  const std::string path = report.folder / "all.txt";
  RecordedExport recorded;
  recorded.destinationLibrary = std::make_shared<ExportDestinationDll>(moduleFolder() + "/k7tdisk.so");
  recorded.receiver.destination.destinationId = 0;
  // The position in this list is the number that write takes: 0, the default, is the text file and
  // 1 the image.
  recorded.recorder.files = {{.extension = "txt"}, {.extension = "png"}};
  bool isCancelled = false;
  // Runs once for each of the three records, which is why the files end up as "ttt" and "ppp".
  recorded.recorder.onRecord = [&](const ExportRecordInfo&) {
    CHECK(recorded.recorder.write("t") == kExportDone);
    CHECK(recorded.recorder.write("p", 1) == kExportDone);
    if (isCancelled) recorded.session->Cancel(true);
    return 0;
  };
  DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
  must(recorded.run(report.document()));
  CHECK(readFile(path) == "ttt");
  // The user named only the first file. The second takes its name from that, with "-2" and its own
  // extension.
  CHECK(readFile(report.folder / "all-2.png") == "ppp");

  isCancelled = true;
  // all.txt exists from the first run, so the file dialog asks whether to replace it. The user
  // agrees, and still the cancel must leave the old content.
  DialogScript::answer("all.txt", IDYES);
  DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
  const ErrorCode failure = recorded.run(report.document());
  CHECK(QMMakeCurrentError(failure)->HasCode(error::userCancelled));
  CHECK(readFile(path) == "ttt");
  CHECK(DialogScript::failures() == "");
  CHECK(std::filesystem::is_empty(temporary.path));
}

TEST_CASE_FIXTURE(Delivered, "What the user chooses is exported again without asking") {
  using enum exportDialog::Id;
  // The dialogs are answered in the order in which they open: destination and format, the options
  // of the format, then the file.
  DialogScript(kTemplate)
      .select(kDestination, "Disk File")
      .select(kFormat, "Comma-Separated Values (CSV)")
      .step("look", looksRight("export-destinations"))
      .press(IDOK)
      .queue();
  DialogScript(valueLinesDialog::kTemplate).press(IDOK).queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, target).press(IDOK).queue();
  CHECK(job->PromptForExportOptions(IReport::iid) == S_OK);
  CHECK(options().diskFileName == target);
  // The prompt only stores the choices. The export that follows has no dialog queued, so it must
  // manage with them.
  CHECK_FALSE(std::filesystem::exists(target));
  CHECK(exportIt() == S_OK);
  CHECK(readFile(target) == kOrders);

  DialogScript(kTemplate).select(kDestination, "Mail").press(IDOK).queue();
  DialogScript(valueLinesDialog::kTemplate).press(IDOK).queue();
  // OK is disabled until there is a recipient. The first address is refused with a message box,
  // which is answered by a script of its own, and the dialog stays open for the steps after it.
  DialogScript(mailDialog::kTemplate)
      .expect([](CDialog& dialog) { return !dialog.GetDlgItem(IDOK)->IsWindowEnabled(); })
      .setText(mailDialog::kTo, "nobody at all <")
      .press(IDOK)
      .setText(mailDialog::kTo, "Ann <ann@example.com>; bob")
      .setText(mailDialog::kBcc, "carl@example.com")
      .setText(mailDialog::kMessage, "Here they are.")
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  DialogScript::answer("is not a mail address", IDOK);
  CHECK(job->PromptForExportOptions(IReport::iid) == S_OK);
  // The options keep the list as it was typed, with a semicolon; the mail itself separates the
  // addresses with commas.
  CHECK(options().mailToList == "Ann <ann@example.com>; bob");
  CHECK(exportIt() == S_OK);
  CHECK(readMail() ==
        "Subject: Orders of Łódź\nTo: Ann <ann@example.com>, bob\nBcc: carl@example.com\nHere they are.\n"
        "Orders of Łódź.csv text/csv\n");
  CHECK(DialogScript::failures() == "");
  CHECK(leftNothing());
}

TEST_CASE_FIXTURE(Delivered, "A mail has the files intact, and no header but its own") {
  choose(vrEDTEMailMAPI);
  // The comma inside the quotes belongs to the name and must not split the address.
  options().mailToList = "\"Smith, Joe\" <joe@example.com>, Zoë <z@example.com>";
  options().mailCcList = "d@example.com";
  options().mailBccList = "secret@example.com";
  // The line break would start a header of its own. Each of its two characters becomes a blank
  // instead, so "X-Other: 1" stays part of the subject.
  options().mailSubject = "Übersicht\r\nX-Other: 1";
  options().mailMessage = "First\n.\nŁast";
  CHECK(exportIt() == S_OK);
  // With -t sendmail takes the recipients from the headers. With -oi a line that holds a single
  // dot does not end the message, and the text above has such a line.
  CHECK(readFile(programs / "arguments") == "-t -oi\n");
  CHECK(readMail() ==
        "Subject: Übersicht  X-Other: 1\nTo: \"Smith, Joe\" <joe@example.com>, Zoë <z@example.com>\n"
        "Cc: d@example.com\nBcc: secret@example.com\nFirst\n.\nŁast\nOrders of Łódź.csv text/csv\n");
  CHECK(readFile(programs / "attachment") == kOrders);

  choose(vrEDTEMailMAPI, vrEFTVantrelReport);
  CHECK(exportIt() == S_OK);
  // Called only to write the attachment, which is then opened as a report and compared page by
  // page.
  static_cast<void>(readMail());
  const std::string pages = report.pages();
  CHECK(KeptReport(programs / "attachment").pages() == pages);
  CHECK(leftNothing());
}

TEST_CASE_FIXTURE(Delivered, "Addresses bring no further header or recipient") {
  choose(vrEDTEMailMAPI);
  // A line break followed by another header, a group with several members, and two addresses
  // without a comma between them.
  for (const char* list : {"a@example.com\r\nBcc: b@example.com", "friends: a@example.com, b@example.com;",
                           "a@example.com b@example.com"}) {
    CAPTURE(list);
    options().mailToList = list;
    CHECK(exportIt() == automationStatus(error::exportFailed));
    // The list is refused before sendmail is started.
    CHECK_FALSE(std::filesystem::exists(mail));
  }
}

TEST_CASE_FIXTURE(Delivered, "Other destinations answer what they lack") {
  const std::pair<VRExportDestinationType, ErrorCode> cases[] = {
      {vrEDTNoDestination, error::exportLibraryMissing},
      {vrEDTEMailVIM, error::invalidExportOptions},
      {vrEDTLotusDomino, error::exportLibraryMissing}};
  for (const auto& [destination, failure] : cases) {
    CAPTURE(int(destination));
    choose(destination);
    // The options accept each of these destinations in choose; the failure comes only with the
    // export.
    CHECK(exportIt() == automationStatus(failure));
  }
}

TEST_CASE_FIXTURE(Delivered, "A refused mail fails the export, and says why, but a mere warning does not") {
  choose(vrEDTEMailMAPI);
  options().mailToList = "a@example.com";
  for (const bool ignoresChildren : {false, true}) {  // as servers do that start many programs
    CAPTURE(ignoresChildren);
    // While SIGCHLD is ignored, the system discards the exit status of children and waiting for
    // one fails. A refusal must be noticed in that state too, and a success must not be taken for
    // a failure.
    const auto before = signal(SIGCHLD, ignoresChildren ? SIG_IGN : SIG_DFL);
    // The exit status decides whether the mail was refused, and the error output gives the reason.
    // The second script also writes to the error output, but ends with 0.
    addProgram("sendmail", "echo Relaying denied >&2; exit 77");
    const HRESULT refused = exportIt();
    CHECK(QMGetCurrentError()->text() == "The mail was not accepted. Relaying denied");
    addProgram("sendmail", "echo Queue is long >&2");
    const HRESULT warned = exportIt();
    signal(SIGCHLD, before);
    CHECK(refused == automationStatus(error::exportDeliveryFailed));
    CHECK(warned == S_OK);
    CHECK(leftNothing());
  }
}

TEST_CASE_FIXTURE(Delivered, "A full disk fails the export, and leaves what was there") {
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  // A write beyond the limit would otherwise end the process by this signal; when it is ignored,
  // the write fails with an error.
  signal(SIGXFSZ, SIG_IGN);
  writeFile(target, "before");
  options().diskFileName = options().applicationFileName = target;
  options().mailToList = "a@example.com";
  for (const VRExportDestinationType destination : {vrEDTDiskFile, vrEDTApplication, vrEDTEMailMAPI}) {
    CAPTURE(int(destination));
    choose(destination);
    // The records fit, but not the mail around them.
    const rlimit small{destination == vrEDTEMailMAPI ? 100u : 5u, usual.rlim_max};
    // Five bytes are too few for the 28 of kOrders, while 100 hold them but not the mail with its
    // headers. Only the soft limit is lowered, so it can be raised again, and it applies to
    // nothing but the export.
    setrlimit(RLIMIT_FSIZE, &small);
    const HRESULT status = exportIt();
    setrlimit(RLIMIT_FSIZE, &usual);
    CHECK(status ==
          automationStatus(destination == vrEDTEMailMAPI ? error::exportDeliveryFailed : error::diskFull));
    if (destination == vrEDTDiskFile) CHECK(takeErrorInfo().description == target + ": Disk full.");
    // The old file survives, so its content is not given up before the new one has been written.
    CHECK(readFile(target) == "before");
    CHECK_FALSE(std::filesystem::exists(mail));
    CHECK(leftNothing());
  }
}

TEST_CASE_FIXTURE(Delivered, "A program gets a file of its own, which only this user can read") {
  choose(vrEDTApplication);
  // The name is written to another file and then moved, so "name" appears complete and only after
  // the copy is done.
  addProgram("xdg-open", "cp \"$1\" " + programs / "copy" + "; echo \"$1\" > " + programs / "name.new" +
                             "; mv " + programs / "name.new" + " " + programs / "name");
  CHECK(exportIt() == S_OK);
  // The export does not wait until the program has finished, so the test looks for its last file
  // for up to 500 * 10 ms, five seconds.
  for (int i = 0; i < 500 && !std::filesystem::exists(programs / "name"); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  CHECK(readFile(programs / "copy") == kOrders);
  const std::filesystem::path opened = readFile(programs / "name");
  // The line break at the end comes from echo and is not part of the file's name.
  CHECK(opened.filename() == "Orders of Łódź.csv\n");
  CHECK(std::filesystem::status(opened.parent_path()).permissions() == std::filesystem::perms::owner_all);

  // With a name in the options the file is written there and not to a folder of its own.
  options().applicationFileName = target;
  CHECK(exportIt() == S_OK);
  CHECK(readFile(target) == kOrders);
}

TEST_CASE_FIXTURE(Delivered, "Without a program that opens files, none stays behind") {
  choose(vrEDTApplication);
  addProgram("xdg-open", "exit 3");
  // The first folder has an xdg-open that fails, the second has none at all.
  for (const std::string& folder : {programs.path, report.folder.path}) {
    // Replaces PATH instead of extending it, so that an xdg-open of the system cannot be found.
    // The old value returns at the end of each round.
    const Variable path{"PATH", folder};
    CHECK(exportIt() == automationStatus(error::exportDeliveryFailed));
    CHECK(leftNothing());
  }
}
