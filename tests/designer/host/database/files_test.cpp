// A design host saves its report, and looks into its file.
#include "designer/host/database/hosted_shop.h"
#include "platform/storage/storage.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"

namespace vr {
namespace {

// Saves reports through the file dialog of a design host, through a program's handle and into a
// storage, and looks at what is written. Here saveAs adds the closing button to a script, queues
// it, runs the command and returns the text of its failure, which is empty after a success and
// also after Cancel. Questions and messages that follow the dialog must be queued before saveAs is
// called.
std::string saveAs(const client::DReport& design, DialogScript script, int button = IDOK) {
  script.press(uint16_t(button)).queue();
  const std::string failure = failureOf([&] { design.SaveAs(); });
  CHECK(DialogScript::failures() == "");
  return failure;
}

// Opens the file in a second document, so the version comes from what was written and not from the
// report in memory.
FileVersion versionOf(const std::string& path) {
  const auto report = makeKept<RDReportDocument>();
  must(report->OpenDocumentFile(path, QMDoc::OpenToRead));
  return report->fileVersion;
}

}  // namespace

TEST_CASE("The user saves a copy, in the present format or that of version 7") {
  const TestFolder folder;
  const auto report = emptyReport();
  const auto design = handleOf<client::DReport>(*report);
  const auto named = [&](const char* name) {
    return DialogScript(kFileDialog).setText(CFileDialog::kName, folder / name);
  };
  CHECK(saveAs(design, DialogScript(kFileDialog), IDCANCEL) == "");
  // The names are typed without an extension, and the files must appear with .rpt. The second row
  // of the type list, index 1, is the older format.
  CHECK(saveAs(design, named("new")) == "");
  CHECK(saveAs(design, named("older").select(CFileDialog::kType, 1)) == "");
  CHECK(versionOf(folder / "new.rpt") == kCurrentFileVersion);
  CHECK(versionOf(folder / "older.rpt") == kOlderFileVersion);
  // Saving a copy must not tie the report to the copy's path.
  CHECK(report->GetPathName() == "");
}

TEST_CASE("A save that fails tells why, and the file stays") {
  const TestFolder folder;
  const auto report = emptyReport();
  must(report->SaveToFile(folder / "taken.rpt", false));
  const std::string before = readFile(folder / "taken.rpt");
  // Keeps the file open for editing until the case ends; this is what makes the save fail.
  const auto other = makeKept<RDReportDocument>();
  must(other->OpenDocumentFile(folder / "taken.rpt", QMDoc::OpenToEdit));

  // Two boxes follow the dialog, first the question about overwriting, then the reason of the
  // failure.
  DialogScript::answer("already exists", IDYES);
  const char* const kReason = "taken.rpt cannot be saved. The file is in use by another application.";
  DialogScript::answer(kReason, IDOK);
  CHECK(saveAs(handleOf<client::DReport>(*report),
               DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "taken.rpt")) == kReason);
  CHECK(readFile(folder / "taken.rpt") == before);
}

TEST_CASE(
    "What the format of version 7 lacks is told once: to a user in a message, to a program in the answer") {
  const TestFolder folder;
  const auto report = emptyReport();
  RDFormulaFieldDefinition* formula = nullptr;
  must(report->GetReportDefinition()->GetFieldManager().AddFormulaField("Net", {}, formula));
  // Basic syntax is the one thing in this report that the older format cannot hold.
  formula->SetFormulaTextAndSyntax("formula = 1", FLSyntax::Basic);
  report->SetModified(true);

  const char* const kReason =
      "older.rpt cannot be saved. Formulas with Basic syntax cannot be saved to Vantrel Reports 7.0 format.";
  // Just one answer is queued, for the save by the user. The program's save below must give the
  // same text as its failure without opening a box.
  DialogScript::answer(kReason, IDOK);
  CHECK(saveAs(handleOf<client::DReport>(*report), DialogScript(kFileDialog)
                                                       .setText(CFileDialog::kName, folder / "older")
                                                       .select(CFileDialog::kType, 1)) == kReason);
  const auto program = handleOf<client::Report>(*report);
  CHECK(failureOf([&] { program.SaveAs(folder / "older.rpt", vr70FileFormat); }) == kReason);
  CHECK(DialogScript::failures() == "");
  CHECK(!QMFileExists(folder / "older.rpt"));
}

TEST_CASE("A report goes into a storage of its host, and stays where it is") {
  const TestFolder folder;
  const auto report = emptyReport();
  const auto design = handleOf<client::DReport>(*report);
  // The report has never been saved, so there is no file to take the stream from.
  CHECK(failureOf([&] { design.getReportInfoStream(); }) == "File not found.");

  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  design.doSaveCopyAs(storage.as<IUnknown>());
  ComPtr<IStream> contents;
  CHECK(storage->OpenStream("Contents", STGM_READ | STGM_SHARE_EXCLUSIVE, contents) == S_OK);

  // Unlike the copy into the storage, this save gives the report a path of its own, and the stream
  // can then be had.
  must(report->DoSave(folder / "own.rpt", true));
  CHECK(bool(design.getReportInfoStream()));
  CHECK(report->GetPathName() == folder / "own.rpt");
}

}  // namespace vr
