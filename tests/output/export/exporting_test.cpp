/*
 * Exports a kept report of three orders through puppet libraries and checks the job's state, its
 * options and the file. The format puppet writes its lines per page and the number of records, so
 * the text shows which options were used and which records arrived. Choices come from the job's
 * options or from scripts queued for the dialogs before the call. Prompting alone stores the
 * choice in the options, while an export that asks leaves them as they were.
 */
#include <filesystem>

#include "database/access/database_dialogs.h"
#include "dialogs/export-pages.h"
#include "dialogs/export-records.h"
#include "dialogs/export.h"
#include "framework/app/message.h"
#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "output/export/installed.h"
#include "output/export/settings_text.h"
#include "output/print/print_export_job.h"
#include "output/print/view_context.h"
#include "platform/base/block.h"
#include "platform/window/script.h"
#include "support/byte_array.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"
#include "text_ids.h"

using namespace vr;

namespace {

struct Exported : InstalledExports {
  // These refer to the puppets inside the installed libraries, so what a test sets here is what
  // the libraries answer. The members are built in this order, and the path below needs the
  // report's folder.
  ExportPuppet &text = installFormat("vrxf_text.so"), &disk = installDestination("k7tdisk.so"),
               &notes = installDestination("k7tnotes.so");
  KeptReport report{3};
  const std::string path = report.folder / "orders.txt";
  PrintExportJob* job = nullptr;

  Exported() {
    text.formats = {{.name = "Text with Pages", .formatId = 2}};
    disk.destinations = {{.name = "Disk file"}};
    notes.destinations = {{.name = "A Database", .destinationId = 3}};
    // The path that this destination takes when it is asked, as if the user had entered it.
    notes.path = path;
    must(report.document().GetPrintExportJob(job));
  }

  ExportOptions& options() const { return job->exportOptions; }
  void chooseText(int16_t lines) {
    CHECK(options().SetFormatType(vrEFTPaginatedText) == S_OK);
    CHECK(options().SetDestinationType(vrEDTDiskFile) == S_OK);
    options().numberOfLinesPerPage = lines;
    options().diskFileName = path;
  }
  HRESULT exportIt(bool ask) { return job->Export(Variant(ask), IReport::iid); }
  // What stands in the file, which goes.
  std::string take() {
    // Taking removes the file, so the next check cannot find an old result, and the notes
    // destination, which replaces nothing, can write again.
    if (!std::filesystem::exists(path)) return "nothing";
    const std::string content = readFile(path);
    std::filesystem::remove(path);
    return content;
  }
  static DialogScript dialog() {
    // The script has no button yet; each test adds the one it needs and queues it.
    return DialogScript(exportDialog::kTemplate)
        .select(exportDialog::kFormat, "Text with Pages")
        .select(exportDialog::kDestination, "A Database");
  }
};

}  // namespace

TEST_CASE_FIXTURE(Exported, "A report is exported as its options say") {
  chooseText(60);
  CHECK(exportIt(false) == S_OK);
  CHECK(job->GetState() == vrPrintingCompleted);
  CHECK(take() == "60 lines, 3 records");
  // With options given, the format must not ask the user.
  CHECK(text.log.find("ask") == std::string::npos);

  // The same export goes into a variant, and the destination chosen for files has to stay in the
  // options.
  Variant bytes;
  CHECK(job->ExportPages({}, &bytes, IReport::iid) == S_OK);
  CHECK(bytesOf(bytes) == "60 lines, 3 records");
  CHECK(options().destinationType == vrEDTDiskFile);
  CHECK(options().diskFileName == path);
}

TEST_CASE_FIXTURE(Exported, "A view is exported with its own records") {
  report.addGroup(report.field("O.Amount"));  // Each order has its own.
  // The amounts differ, so each group holds one order. The view of one group therefore exports 1
  // record out of 3.
  const ViewContext second{.groupPath = {1, {1}}};
  chooseText(60);
  Variant bytes;
  CHECK(job->ExportPages(second, &bytes, IReport::iid) == S_OK);
  CHECK(bytesOf(bytes) == "60 lines, 1 records");

  // The options still say 60 lines, so 48 in the file proves that the library's answer was used.
  text.linesPerPage = 48;
  dialog().press(IDOK).queue();
  CHECK(job->ExportView(second, IReport::iid) == S_OK);
  CHECK(take() == "48 lines, 1 records");
}

TEST_CASE_FIXTURE(Exported, "What the user chooses becomes the options, and exports the same") {
  text.linesPerPage = 48;
  dialog().press(IDOK).queue();
  CHECK(exportIt(true) == S_OK);
  CHECK(take() == "48 lines, 3 records");
  // The export took what the user chose, but the job's own options remain without a format.
  CHECK(options().formatType == vrEFTNoFormat);

  // A subject for mail has no part in the new choice, so prompting has to clear it.
  options().mailSubject = "Orders";
  // Encoded options can be released in two ways, by the caller or through the library. The result
  // has to be the same for both.
  for (uint16_t callerFrees : {0, 1}) {
    text.callerFreesOptions = callerFrees;
    dialog().press(IDOK).queue();
    CHECK(job->PromptForExportOptions(IReport::iid) == S_OK);
    // Prompting stores the choice and writes no file.
    CHECK(take() == "nothing");
    CHECK(options().formatType == vrEFTPaginatedText);
    // The name that is kept differs from the file vrxf_text.so that was installed.
    CHECK(options().formatDllName == "k7mtext");
    CHECK(options().numberOfLinesPerPage == 48);
    CHECK(options().destinationType == vrEDTLotusDomino);
    CHECK(options().lotusDominoDatabaseName == path);
    CHECK(options().mailSubject == "");
    // Nobody is asked here: the stored options alone have to give the file that the dialogs gave.
    CHECK(exportIt(false) == S_OK);
    CHECK(take() == "48 lines, 3 records");
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(Exported, "What a library asks becomes the options, and exports the same") {
  using enum spreadsheetDialog::Id;
  // Two groups are needed, since the sheet below chooses "Group Footer #2" for its columns.
  for (const char* name : {"O.Country", "O.City"}) report.addGroup(report.field(name));
  report.showTotal(2);
  const std::string database = report.folder / "shop.db";
  // A format, what the user enters in its own dialog, and the options that then differ from their
  // defaults, as text.
  const struct {
    uint32_t format;
    DialogScript answers;
    std::string options;
  } kCases[] = {
      {textId::exportCommaSeparated,
       DialogScript(valueLinesDialog::kTemplate).check(valueLinesDialog::kNumbers), "numbers=1"},
      {textId::exportTabSeparated,
       DialogScript(valueLinesDialog::kTemplate).check(valueLinesDialog::kColumnNames, false), "names=0"},
      {textId::exportRecordStyle,
       DialogScript(numbersAndDatesDialog::kTemplate).check(numbersAndDatesDialog::kDates), "dates=1"},
      {textId::exportCharacterSeparated,
       DialogScript(separatorsDialog::kTemplate)
           .check(separatorsDialog::kDates)
           .setText(separatorsDialog::kSeparator, "; ")
           .setText(separatorsDialog::kQuote, "«"),
       "dates=1 quote=« separator=; "},
      {textId::exportTabularSheet,
       DialogScript(kTemplate)
           .select(kArea, "Group Footer #2")
           .check(kSameWidth)
           .setText(kWidth, "12.5")
           .check(kHeadings)
           .check(kFormulas, false),
       "headings=1 functions=0 constant=1 width=12.5 tabular=1 area=5 group=2"},
      {textId::exportDatabaseTable,
       DialogScript(databaseTableDialog::kTemplate)
           .setText(databaseTableDialog::kSource, database)
           .setText(databaseTableDialog::kUser, "ann")
           .setText(databaseTableDialog::kTable, "Orders"),
       "source=" + database + " user=ann table=Orders"},
      {textId::exportPdf,
       DialogScript(pageRangeDialog::kTemplate)
           .press(pageRangeDialog::kOnlyRange)
           .setText(pageRangeDialog::kFirst, "1")
           .setText(pageRangeDialog::kLast, "2"),
       "pdf=0,1,2"},
      {textId::exportRichText, DialogScript(pageRangeDialog::kTemplate).press(pageRangeDialog::kOnlyRange),
       "rtf=0,1,1"},
      {textId::exportHtml, DialogScript(htmlDialog::kTemplate).check(htmlDialog::kNavigator), "navigator=1"},
  };
  for (const auto& c : kCases) {
    const bool isTable = c.format == textId::exportDatabaseTable;
    CAPTURE(c.options);
    // Queues the answers for one run: first those for the Export dialog, then those for the dialog
    // of the format, in the order in which they open. A name for the look also compares the
    // picture, which is done just once.
    auto answer = [&](const std::string& look) {
      DialogScript choice =
          DialogScript(exportDialog::kTemplate).select(exportDialog::kFormat, resourceText(c.format));
      // A table goes to its own data source, and the dialog offers no destination for it.
      if (!isTable) choice.select(exportDialog::kDestination, "A Database");
      choice.press(IDOK).queue();
      // A copy, because the same answers are used again for the second run.
      DialogScript answers = c.answers;
      if (!look.empty()) answers.step("look", looksRight(look));
      answers.press(IDOK).queue();
    };
    answer("export-" + std::to_string(c.format));
    CHECK(job->PromptForExportOptions(IReport::iid) == S_OK);
    // Apart from the table, each case also has the path that the destination answered.
    CHECK(changesIn(options()) == c.options + (isTable ? "" : " database=" + path));
    CHECK(exportIt(false) == S_OK);
    if (isTable) continue;  // A second export would find it.
    const std::string content = take();
    // The second run goes through the dialogs instead of the stored options, and both ways have to
    // write the same content.
    answer("");
    CHECK(exportIt(true) == S_OK);
    // These tell when they were made.
    const bool hasTime = c.format == textId::exportTabularSheet || c.format == textId::exportPdf;
    // take stands first so that it runs even when the content may differ; otherwise the file would
    // remain and the next case could not be delivered.
    CHECK((take() == content || hasTime));
  }
  CHECK(DialogScript::failures() == "");
  CHECK(readFile(database).starts_with("SQLite format 3"));
}

TEST_CASE_FIXTURE(Exported, "The user cancels the dialog, or what a library asks") {
  chooseText(60);
  const struct {
    int button;
    // The puppet that answers with cancel. Null means that the dialog itself is cancelled.
    ExportPuppet* asking;
  } kCases[] = {{IDCANCEL, nullptr}, {IDOK, &text}, {IDOK, &notes}};
  for (const auto& c : kCases) {
    for (ExportPuppet* puppet : {&text, &notes})
      puppet->answer = puppet == c.asking ? kExportCancelled : kExportDone;
    for (bool exports : {false, true}) {
      CAPTURE(exports);
      dialog().press(c.button).queue();
      // A cancelled dialog is no error: the call succeeds, and the state alone tells what
      // happened.
      CHECK((exports ? exportIt(true) : job->PromptForExportOptions(IReport::iid)) == S_OK);
      CHECK(job->GetState() == vrPrintingCancelled);
      // The options from before have to survive, even when the format has answered and it is the
      // destination that is cancelled.
      CHECK(options().numberOfLinesPerPage == 60);
      CHECK(take() == "nothing");
    }
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(Exported, "Values of parameters are asked for once the libraries have their options") {
  // Takes the place of the database dialogs while it lives and notes when values are asked for, in
  // the same log as the format, so that the order can be read.
  struct Asked : DatabaseDialogs {
    explicit Asked(std::string& log) : log(log) {}
    ~Asked() override { SetDatabaseDialogs(before); }
    ErrorCode EnterParameterValues(const std::vector<DSPromptingVarValue*>&) override {
      log += " values";
      return answer;
    }
    std::string& log;
    ErrorCode answer = QMSetError(error::userCancelled);
    // Installs this object and keeps the one before for the destructor. It is the last member, so
    // the log and the answer are ready by then.
    DatabaseDialogs* const before = SetDatabaseDialogs(this);
  } asked(text.log);
  // The parameter has to be shown, so that the report needs its value.
  report.show(report.details(), report.addParameter("Least", FieldType::Number));
  for (bool cancels : {true, false}) {
    if (!cancels) asked.answer = 0;
    text.log.clear();
    dialog().press(IDOK).queue();
    CHECK(exportIt(true) == S_OK);
    // "ask" comes from the format and "values" from the dialogs above, so the format had its
    // options first.
    CHECK(text.log.ends_with("ask values"));
    CHECK(job->GetState() == (cancels ? vrPrintingCancelled : vrPrintingCompleted));
    // The puppet was given no number of lines, hence 0.
    CHECK(take() == (cancels ? "nothing" : "0 lines, 3 records"));
    job->DiscardSavedData();
  }
}

TEST_CASE_FIXTURE(Exported, "An export that cannot be says why") {
  chooseText(60);
  // Text is no answer to whether to ask. The call ends before the job starts, and its state does
  // not change.
  CHECK(job->Export(Variant("yes"), IReport::iid) == DISP_E_TYPEMISMATCH);
  CHECK(job->GetState() == vrPrintingNotStarted);
  // While a job is running it can be neither exported nor prompted for; the state is then set back
  // for the checks that follow.
  job->SetState(vrPrintingInProgress);
  CHECK(exportIt(false) == E_ACCESSDENIED);
  CHECK(job->PromptForExportOptions(IReport::iid) == E_ACCESSDENIED);
  job->SetState(vrPrintingCompleted);
  // A number without a format makes the options invalid, while no format at all counts as a
  // missing library.
  const std::pair<int32_t, ErrorCode> kTypes[] = {{15, error::invalidExportOptions},
                                                  {vrEFTNoFormat, error::exportLibraryMissing}};
  for (auto [type, failure] : kTypes) {
    CHECK(options().SetFormatType(type) == S_OK);
    CHECK(exportIt(false) == automationStatus(failure));
    CHECK(job->GetState() == vrPrintingFailed);
  }

  chooseText(60);
  // The format reads this answer only when it has to ask. It therefore does not disturb the last
  // export, which has options and fails at the destination instead.
  text.answer = kExportFailed;
  dialog().press(IDOK).queue();
  CHECK(exportIt(true) == automationStatus(error::exportFailed));
  CHECK(job->GetState() == vrPrintingFailed);
  writeFile(path, "before");  // This destination replaces nothing.
  CHECK(options().SetDestinationType(vrEDTLotusDomino) == S_OK);
  options().lotusDominoDatabaseName = path;
  CHECK(exportIt(false) == automationStatus(error::exportDeliveryFailed));
  CHECK(take() == "before");
  // After all these failures the document must not be left as if it were still formatting.
  CHECK_FALSE(report.document().IsPrintFormatting());
}
