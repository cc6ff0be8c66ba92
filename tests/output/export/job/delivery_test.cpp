// What becomes of an export's files when it succeeds, fails or is cancelled.
#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>
#include <filesystem>
#include <thread>

#include "dialogs/export-progress.h"
#include "framework/app/module_app.h"
#include "framework/document/summary_info.h"
#include "output/export/job/recorded_export.h"
#include "platform/draw/bitmap.h"
#include "report/objects/ole_object.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Joins the codes of an error chain with spaces, outermost first and its causes after it: error
// 30084 caused by 14597 gives "30084 14597". No error gives an empty string.
std::string codesOf(ErrorCode e) {
  std::string codes;
  if (!e) return codes;
  for (auto error = QMMakeCurrentError(e); error; error = error->cause())
    codes += (codes.empty() ? "" : " ") + std::to_string(error->code().value);
  return codes;
}

// Writes "123456", one digit for each record, to a file that exists already.
struct Delivery : RecordedExport {
  KeptReport report{6};
  TestFolder temporary;
  const std::string target = temporary / "target", before = "what was there";
  // Points into the text of `target`, so it has to be declared after it. The array is not const,
  // because a test may send the result elsewhere.
  const char* names[1] = {target.c_str()};

  Delivery() {
    // Temporary files get a folder of their own, so that the destructor can tell whether a run
    // left one behind.
    setenv("TMPDIR", (temporary / "tmp").c_str(), 1);
    mkdir((temporary / "tmp").c_str(), 0700);
    writeFile(target, before);
    receiver.io.count = 1;
    receiver.io.fileNames = names;
    recorder.onRecord = [this](const ExportRecordInfo& record) {
      return recorder.write(std::to_string(record.recordNumber));
    };
  }
  // Runs after the body of each test here, while the members still exist, so each test also checks
  // that no temporary file is left.
  ~Delivery() {
    CHECK(filesIn(temporary / "tmp", "*").empty());
    unsetenv("TMPDIR");
  }
  // Hides the `run` of the base class. The logs are emptied first, so that they hold the calls of
  // this run alone; `delivered` goes on growing.
  ErrorCode run() {
    recorder.log = receiver.log = "";
    return RecordedExport::run(report.document());
  }
};

}  // namespace

TEST_CASE_FIXTURE(
    Delivery, "A finished export goes to the place that the destination names, or stays until it is taken") {
  must(run());
  CHECK(readFile(target) == "123456");
  CHECK(delivered == std::vector<std::string>{"123456"});
  CHECK(recorder.log == "init start end done");
  CHECK(receiver.log == "deliver done");

  // Without a name the result has no lasting place. The receiver's callback reads the file during
  // the delivery, so `delivered` has its content even if the file is gone afterwards.
  receiver.io.count = 0;
  must(run());
  CHECK(delivered.back() == "123456");
}

TEST_CASE_FIXTURE(Delivery, "Whatever fails, nothing is delivered and no existing file changes") {
  const std::function<int32_t(const ExportRecordInfo&)> write = recorder.onRecord;
  // A library whose own initialization fails gets no closing call, so its log lacks "abandoned".
  // One that was initialized before the failure does get it. Failures up to the destination's
  // initialization show their bare code, while later ones stand under 30084.
  const struct {
    std::function<void()> prepare;
    const char *errors, *recorderLog, *receiverLog;
  } kCases[] = {
      {[&] { recorder.initAnswer = kExportCancelled; }, "14597", "init", ""},
      {[&] { recorder.initAnswer = kExportFailed; }, "30084", "init", ""},
      {[&] { receiver.initAnswer = kExportCancelled; }, "14597", "init abandoned", ""},
      {[&] { recorder.startAnswer = kExportFailed; }, "30084", "init start abandoned", "abandoned"},
      {[&] { recorder.endAnswer = kExportCancelled; }, "30084 14597", "init start end abandoned",
       "abandoned"},
      {[&] {
         // Records 1 and 2 succeed and the third answers 9, an error. The log has no "end",
         // because a failed record ends the run at once.
         recorder.onRecord = [](auto& record) {
           return record.recordNumber == 3 ? 9 : 0;
         };
       },
       "30084", "init start abandoned", "abandoned"},
      {[&] {
         recorder.onRecord = [&](auto& record) {
           // The callback itself still succeeds, so the 14597 can only come from the session.
           session->Cancel(true);
           return write(record);
         };
       },
       "30084 14597", "init start abandoned", "abandoned"},
  };
  for (auto& c : kCases) {
    // The answers and the callback live in the libraries from one case to the next, so each case
    // starts by undoing the one before.
    recorder.initAnswer = recorder.startAnswer = recorder.endAnswer = receiver.initAnswer = 0;
    recorder.onRecord = write;
    c.prepare();
    CHECK(codesOf(run()) == c.errors);
    CHECK(recorder.log == c.recorderLog);
    CHECK(receiver.log == c.receiverLog);
    CHECK(readFile(target) == before);
  }
}

TEST_CASE_FIXTURE(Delivery, "An export that a formula stops says what is wrong with the formula") {
  // Divides by zero at the order whose Id is 3. The orders 1 and 2 give -0.5 and -1, so the export
  // is under way when it fails.
  report.addFormula("Share", "1 / ({O.Id} - 3)");
  report.show("@Share");
  recorder.onRecord = [&](const ExportRecordInfo& record) {
    const ExportSectionInfo& details = *recorder.report->areas.items[0]->sections.items[0];
    const ExportValue* value = nullptr;
    // Asks for the value of the last object in the section, which is the formula just shown. Its
    // error is passed on as the answer for the record, and must still be found at the root of the
    // chain.
    return recorder.job.GetValue(recorder.job.context, details.objects.items[details.objects.count - 1],
                                 &value, nullptr);
  };
  const ErrorCode failure = run();
  CHECK(failure == error::exportFailed);
  CHECK(QMMakeCurrentError(failure)->GetRootCode() == error::divisionByZero);
  CHECK(readFile(target) == before);
}

TEST_CASE_FIXTURE(Delivery, "A cancelled export ends within a second, in the middle of its records") {
  QMModuleApp app;  // hears the user
  // The first pass cancels through the session and shows no dialog, the second through the
  // dialog's button.
  for (const bool byUser : {false, true}) {
    std::string seen;
    showProgress = byUser;
    recorder.onRecord = [&](const ExportRecordInfo& record) {
      seen += std::to_string(record.recordNumber);
      CDialog* dialog = openDialog(exportProgressDialog::kTemplate);
      REQUIRE(bool(dialog) == byUser);
      if (dialog) {
        CHECK(dialog->GetDlgItem(exportProgressDialog::kPercent)->GetWindowText() == "0");
        // Posting only queues the command. It takes effect when messages are handled after this
        // callback, as a real click would.
        dialog->PostMessage(WM_COMMAND, IDCANCEL);
      } else {
        session->Cancel(true);
      }
      // Outlasts the second within which a cancellation must work. So record 1 has to be the last
      // one, and `seen` stays "1".
      std::this_thread::sleep_for(std::chrono::milliseconds(1050));
      return 0;
    };
    CHECK(codesOf(run()) == "30084 14597");
    CHECK(seen == "1");
    CHECK_FALSE(openDialog(exportProgressDialog::kTemplate));
    CHECK(readFile(target) == before);
  }
}

TEST_CASE_FIXTURE(Delivery, "A full disk fails the export, also when the library does not heed it") {
  const auto write = recorder.onRecord;
  int32_t answer = 0;
  recorder.onRecord = [&](const ExportRecordInfo&) {
    answer = recorder.write(std::string(10000, 'x'));
    // Hides the failed write from the engine, which has to notice the full disk by itself.
    return 0;
  };
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  // The first 10,000 bytes fit, and a second record would make 20,000, over the limit. Only the
  // soft limit is lowered: an ordinary process could not raise the hard one again.
  const rlimit small{15000, usual.rlim_max};
  // By default this signal ends the process when a file grows past its limit. Ignored, it lets the
  // write fail with an error instead.
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const std::string errors = codesOf(run());
  // Restored before the checks, so that nothing they write falls under the small limit.
  setrlimit(RLIMIT_FSIZE, &usual);
  CHECK(answer == kExportDiskFull);
  CHECK(errors == "30084 " + std::to_string(error::diskFull.value));
  CHECK(readFile(target) == before);
}

TEST_CASE_FIXTURE(Delivery, "A destination that refuses the result is told that it was abandoned") {
  receiver.deliveryAnswer = kExportFailed;
  const ErrorCode failure = run();
  CHECK(codesOf(failure) == "30103");
  // The text comes from the library's own KOTGetErrorText, so it must be fetched before the
  // library goes and then kept in the error.
  CHECK(QMMakeCurrentError(failure)->text() == "The receiver refuses.");
  CHECK(receiver.log == "deliver abandoned");
}

TEST_CASE_FIXTURE(Delivery, "A run that only asks for options leaves files alone") {
  // Uses `begin` alone: the libraries are initialized, but no record is asked for.
  must(begin(report.document()));
  ExportOptionsBlock format, destination;
  must(session->EncodeOptions(format, destination));
  CHECK(static_cast<const char*>(format.get()) == std::string("encoded"));
  must(session->DecodeOptions(format, destination));
  CHECK(static_cast<const char*>(format.get()) == std::string("Encoded"));
  // The receiver encodes "place" and its decoder writes a capital P into the block it is given.
  // The capital thus shows that the decoder worked on this very block.
  CHECK(static_cast<const char*>(destination.get()) == std::string("Place"));
  // Ending the session closes the libraries' jobs. One that never ran counts as done, not as
  // abandoned.
  session = nullptr;
  CHECK(recorder.log == "init done");
  CHECK(readFile(target) == before);
}

TEST_CASE_FIXTURE(Delivery, "A destination may take the bytes itself") {
  // The functions below become plain function pointers and cannot capture, so they need a static
  // log. It outlives the test and is therefore cleared first.
  static std::string log;
  log.clear();
  receiver.io = {
      .open = [](ExportHandle, uint32_t) -> int32_t {
        log += "open ";
        return 0;
      },
      .close = [](ExportHandle, uint32_t) -> int32_t {
        log += " close";
        return 0;
      },
      .abandon = [](ExportHandle, uint32_t) -> int32_t {
        log += " abandon";
        return 0;
      },
      .write = [](ExportHandle, uint32_t, const void* bytes, uint32_t length, uint32_t* written) -> int32_t {
        log.append(static_cast<const char*>(bytes), length);
        *written = length;
        return 0;
      }};
  must(run());
  CHECK(log == "open 123456 close");
  // The delivery entry is still called with one file, but there is no content to read from it, as
  // the bytes went through `write`.
  CHECK(delivered == std::vector<std::string>{""});

  log.clear();
  recorder.endAnswer = kExportFailed;
  CHECK(codesOf(run()) == "30084");
  // The bytes were already handed over when the end failed, so the destination hears `abandon` in
  // place of `close`.
  CHECK(log == "open 123456 abandon");
}

TEST_CASE_FIXTURE(Delivery, "A destination gets the whole report file, also by small pieces") {
  static std::string taken;
  taken.clear();
  recorder.format.feed = ExportFeed::ReportFile;
  recorder.onRecord = {};
  receiver.io = {
      .open = [](ExportHandle, uint32_t) -> int32_t { return 0; },
      .write = [](ExportHandle, uint32_t, const void* bytes, uint32_t length, uint32_t* written) -> int32_t {
        *written = std::min(length, 10'000u);
        taken.append(static_cast<const char*>(bytes), *written);
        return 0;
      }};
  must(run());
  // The collected bytes are opened as a report, so a lost or repeated piece would show.
  writeFile(target, taken);
  CHECK(KeptReport(target).pages() == report.pages());
}

TEST_CASE_FIXTURE(Delivery, "The report itself is saved with its data, and stays what it was") {
  must(run());  // A report that reads new data to keep counts as modified.
  for (const ExportFeed feed : {ExportFeed::ReportFile, ExportFeed::OlderReportFile}) {
    CAPTURE(int(feed));
    recorder.format.feed = feed;
    recorder.onRecord = {};
    // Cleared before the run, so that the check below sees only what the export does to the flag.
    report.document().SetModified(false);
    must(run());
    CHECK(report.document().GetPathName().empty());
    CHECK_FALSE(report.document().IsModified());
    const std::string pages = report.pages();
    KeptReport copy(target);
    // With the database emptied, the copy can get its pages only from the data saved in it.
    copy.emptyDatabase();
    CHECK(copy.pages() == pages);
  }
}

TEST_CASE_FIXTURE(Delivery,
                  "An exported report file that moves together with a linked picture finds it again") {
  const std::string reports = temporary / "reports", copy = reports + "/copy";
  std::filesystem::create_directories(reports + "/pictures");
  writeFile(reports + "/pictures/logo.bmp", writeBitmapFile(Bitmap(12, 12)));
  OwnedOleItem item(new RDOleItem(report.document()));
  REQUIRE(item->CreateLinkFromFile(reports + "/pictures/logo.bmp"));
  report.details().AddObject(std::make_unique<RDOleObject>(&report.details(), std::move(item)));
  // Gives the report a place beside the pictures folder, so that the link can also be told
  // relative to it.
  report.document().SetPathName(reports + "/original");
  recorder.format.feed = ExportFeed::ReportFile;
  recorder.onRecord = {};

  for (const bool isNamed : {true, false}) {  // Others, such as letters, tell nobody where the file will lie.
    CAPTURE(isNamed);
    names[0] = copy.c_str();
    // Becomes a count of 1 or 0: with 0 the engine gets no file name.
    receiver.io.count = isNamed;
    delivered.clear();
    must(run());
    writeFile(copy, delivered.at(0));
    // Moves the report and the picture together. The full path of the picture no longer exists, so
    // only its place relative to the report can lead to it.
    std::filesystem::rename(reports, temporary / "moved");
    {
      const KeptReport moved(temporary / "moved/copy");
      const auto& picture = dynamic_cast<RDOleObject&>(
          *moved.details().GetObjects()[moved.details().GetObjects().GetSize() - 1]);
      CHECK(picture.GetItem()->IsLinkUpToDate());
    }
    // The next pass needs the old paths. The block above has closed the moved report by now.
    std::filesystem::rename(temporary / "moved", reports);
  }
}

TEST_CASE_FIXTURE(Delivery,
                  "After a report file that could not be written, a save still looks for what is missing") {
  report.show(report.details(), report.addFormula("Place", "{O.City}"));
  report.document().SetSaveDataWithReport(true);
  recorder.format.feed = ExportFeed::ReportFile;
  recorder.onRecord = {};
  // Without any files from the recorder the export fails, after the report was set to be saved
  // with its data.
  recorder.files = {};
  CHECK(codesOf(run()) == "14596");

  // The new formula needs a field that the failed export did not use. If that export left its data
  // marked as complete, the saved report would lack the countries.
  report.setFormula("@Place", "{O.Country}");
  must(report.document().SaveToFile(temporary / "saved", false));
  const std::string pages = report.pages();
  KeptReport saved(temporary / "saved");
  saved.emptyDatabase();
  CHECK(saved.pages() == pages);
}

TEST_CASE_FIXTURE(Delivery, "A title gives the result a name, and no folder") {
  // The title is cut before the first colon, slash or backslash. "../../etc/passwd" leaves "..",
  // which with ".rpt" makes "...rpt"; an empty title becomes "~untitled".
  const struct {
    const char *title, *reportFile, *suggested;
  } kCases[] = {
      {"Sales", "Sales.rpt", "Sales.txt"},
      {"", "~untitled.rpt", "~untitled.txt"},
      {"c:\\windows\\x", "c.rpt", "c.txt"},
      {"../../etc/passwd", "...rpt", "...txt"},
  };
  for (auto& c : kCases) {
    report.document().SetTitle(c.title);
    must(run());
    CHECK(receiver.reportFileName == c.reportFile);
    CHECK(receiver.suggestedName == c.suggested);
  }
  // A title set through the summary information must reach the same name.
  report.document().GetSummaryInfo()->SetTitle("Loans");
  must(run());
  CHECK(receiver.suggestedName == "Loans.txt");
}
