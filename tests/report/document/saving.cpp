// What is asked and decided before a save, and what is refused during one.
#include <deque>

#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "database/definition/handle_services.h"
#include "files.h"
#include "framework/document/history.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "report/needs/designer.h"
#include "report/sources/prompting_value.h"
#include "support/accidents.h"
#include "support/hosted_report.h"
#include "support/sqlite_rows.h"
#include "support/without_display.h"

using namespace vr;

namespace {

// Gives a view's answers from one switch: `accepts` settles loading, saving and reading alike.
// `onCall` runs just for the two questions that belong to a save, before the switch is read, so a
// test can act in the middle of one.
struct View : ReportView {
  bool accepts = true;
  std::function<void()> onCall;
  void OnUpdate(QMView*, int32_t, QMChangeData*) override {}
  bool Close() override { return true; }
  bool AcceptsLoadedData() override { return accepts; }
  bool AcceptsSavedData(bool) override { return answer(); }
  bool AcceptsReadingForSave(bool) override { return answer(); }

 private:
  bool answer() const {
    if (onCall) onCall();
    return accepts;
  }
};

constexpr const char* kDriverFailure = "Error detected by database DLL.";  // without a message of its own
enum class Reading { Succeeds, Fails, IsCancelled };

// A report whose eight orders are to be read again.
struct UnreadReport {
  // The sample's own data are thrown away first, so a save has to read again or do without. The
  // failure is set for the next row that the server counts: with 8 rows read so far, row 9 would
  // fail.
  explicit UnreadReport(Reading reading = Reading::Succeeds) {
    source->DiscardSavedData();
    TestServer& server = report->database().server();
    if (reading == Reading::Fails) server.failsAtRow = server.rowsRead + 1;
    // The cancelling waits for the view's question, so it falls within the save and not before it.
    // The callback keeps `this`, so an UnreadReport must stay where it was built.
    if (reading == Reading::IsCancelled)
      view.onCall = [this] {
        source->SetCancelled(true, CancelScope::OnlyThis);
      };
    report->AddView(view);
  }
  // The view is taken off while report and view both still live. After this body the members go in
  // reverse order: source, report, view.
  ~UnreadReport() { report->RemoveView(view); }

  View view;  // It is asked before the reading begins.
  Kept<FiledReport> report = FiledReport::sample(8);
  const DataSourceUse source{report->sources().GetDataSourceAt(0)};
};

}  // namespace

TEST_CASE("The two flags are the same in the whole tree") {
  Kept<FiledReport> report = FiledReport::sample(1);
  RDReportDocument& subreport = *report->GetSubreport(1);
  // Packs both flags into one number: 2 for saving the data, 1 for the second flag. 3 means that
  // both are set, 0 neither; 1 or 2 would mean that they had parted.
  auto flags = [&] {
    CHECK(subreport.IsSaveDataWithReport() == report->IsSaveDataWithReport());
    return 2 * report->IsSaveDataWithReport() + subreport.IsSecondSavedDataFlag();
  };
  CHECK(flags() == 3);
  subreport.SetSaveDataWithReport(false);
  subreport.SetSecondSavedDataFlag(true);
  CHECK(flags() == 0);

  report->SetModified(false);
  // The one command turns both flags on, from 0 to 3, and counts as a change. The modified mark is
  // cleared first so that it can be seen to come from here.
  CHECK(report->OnCommand(RDReportDocument::kSaveDataCommand));
  CHECK((flags() == 3 && report->IsModified()));
  CHECK(report->GetCommandState(RDReportDocument::kSaveDataCommand).checked);
  CHECK(!report->GetCommandState(RDReportDocument::kOlapFlagCommand).enabled);
}

TEST_CASE("A report has saved data when all its subreports have") {
  Kept<FiledReport> report = FiledReport::sample(1);
  CHECK(report->HasSavedData(false));
  // One subreport without data is enough to make HasSavedData(false) false; HasSavedData(true)
  // does not count that loss.
  report->GetSubreport(1)->GetDataSourceManager()->DiscardSavedData(false);
  CHECK((!report->HasSavedData(false) && report->HasSavedData(true)));
  report->SetModified(false);
  // Although called on a subreport, the discard reaches the whole report, which is then described
  // as the sample without data and marked as modified. A result of 0 means success.
  CHECK(!report->GetSubreport(0)->DiscardAllSavedData());
  CHECK((report->describe() == FiledReport::kSampleWithoutData && report->IsModified()));
}

// Yes reads the missing records, No saves without data, Cancel ends the save. A reading that fails
// still gives a file without data and code 0, while one that is cancelled ends the save with
// userCancelled and leaves no file.
TEST_CASE("Data that are not complete") {
  const struct {
    int answer;
    Reading reading;
    ErrorCode code;
    std::string saved;
  } cases[] = {
      {IDYES, Reading::Succeeds, 0, FiledReport::sampleOf(8)},
      {IDYES, Reading::Fails, 0, std::string(FiledReport::kSampleWithoutData)},
      {IDYES, Reading::IsCancelled, error::userCancelled, ""},
      {IDNO, Reading::Succeeds, 0, std::string(FiledReport::kSampleWithoutData)},
      {IDCANCEL, Reading::Succeeds, error::userCancelled, ""},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    TestFolder folder;
    const UnreadReport unread(c.reading);
    const Kept<FiledReport>& report = unread.report;
    // The second flag is turned off while the first stays on, so the checks below can tell that
    // neither the save nor a loss of data changes the two flags.
    report->SetSecondSavedDataFlag(false);
    answerReadAll(c.answer);
    if (c.reading == Reading::Fails) DialogScript::answer(kDriverFailure, IDOK);
    CHECK(report->DoSave(folder / "a", true) == c.code);
    CHECK(DialogScript::failures() == "");
    CHECK((report->IsSaveDataWithReport() && !report->IsSecondSavedDataFlag()));
    CHECK(QMFileExists(folder / "a") == !c.code);
    if (c.code) continue;
    Kept<FiledReport> copy = FiledReport::open(folder / "a");
    CHECK((copy->describe() == c.saved && copy->IsSaveDataWithReport() && !copy->IsSecondSavedDataFlag()));
  }
}

TEST_CASE("Who wants all data in the file reads once why the database refuses them") {
  const TestFolder folder;
  SqliteDatabase shop(folder / "shop.db");
  shop.execute("CREATE TABLE Orders (id INTEGER, day DATE); INSERT INTO Orders VALUES (1, '2001-02-28')");
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL", folder / "shop.db");
  report.Sections()["D"].AddFieldObject("{Orders.id}", 0, 0);
  report.ReadRecords();
  // Placed after the reading, this field needs a column that the records at hand lack, so the save
  // has to read again. The column is then dropped from the table, and that reading fails.
  report.Sections()["D"].AddFieldObject("{Orders.day}", 2000, 0);
  shop.execute("ALTER TABLE Orders DROP COLUMN day");

  const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report.get()).as<IUnknown>();
  auto& document = dynamic_cast<RDReportDocument&>(*identity);
  document.SetSaveDataWithReport(true);
  answerReadAll(IDYES);
  // One answer is queued for the one message. The save still returns 0, for a refusal by the
  // database does not make it fail.
  DialogScript::answer("has no column \"day\"", IDOK);
  CHECK(document.DoSave(folder / "orders.rpt", true) == 0);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Who saves in the older format reads why a faulty formula keeps the data out of the file") {
  const TestFolder folder;
  SqliteDatabase shop(folder / "shop.db");
  shop.execute("CREATE TABLE Orders (id INTEGER); INSERT INTO Orders VALUES (1)");
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL", folder / "shop.db");
  report.Sections()["D"].AddFieldObject("{Orders.id}", 0, 0);
  report.ReadRecords();
  report.FormulaFields().Add("Next", "{Orders.id} + 1");
  report.Sections()["D"].AddFieldObject("{@Next}", 2000, 0);
  // The formula is sound when its field is placed and loses its right operand only now, after the
  // records were read. Client collections count from 1, so [1] is the single formula.
  report.FormulaFields()[1].setText("{Orders.id} +");
  RDReportDocument& document = documentOf(report.get());
  document.SetSaveDataWithReport(true);
  DialogScript::answer("is expected here.", IDOK);
  CHECK(document.SaveDocumentFile(folder / "orders.rpt", intptr_t(FileFormat::Older)) == 0);
  CHECK(DialogScript::failures() == "");
}

// DoSave without a display, SaveToFile for a program and SaveEmbedding for a host are tried in
// turn. In these cases a reading that fails or is cancelled does not stop the save; the file is
// written without data.
TEST_CASE("Where nobody can be asked, a report is read for its save, or at least saved without data") {
  const auto noDisplay = [](FiledReport& report, const std::string& path) {
    must(report.DoSave(path, true));
  };
  const auto program = [](FiledReport& report, const std::string& path) {
    must(report.SaveToFile(path, false));
  };
  const auto host = [](FiledReport& report, const std::string& path) {
    ComPtr<IStorage> storage;
    REQUIRE(StgCreateDocfile(path, QMDoc::kEditMode | STGM_CREATE, storage) == S_OK);
    must(report.SaveEmbedding(*storage, false));
    must(report.SaveCompleted(nullptr));
    REQUIRE(storage->Commit(0) == S_OK);
  };
  const struct {
    void (*save)(FiledReport&, const std::string&);
    Reading reading;
    std::string saved;
  } cases[] = {
      {noDisplay, Reading::Succeeds, FiledReport::sampleOf(8)},
      {noDisplay, Reading::IsCancelled, std::string(FiledReport::kSampleWithoutData)},
      {program, Reading::Succeeds, FiledReport::sampleOf(8)},
      {program, Reading::Fails, std::string(FiledReport::kSampleWithoutData)},
      {host, Reading::Succeeds, FiledReport::sampleOf(8)},
      {host, Reading::Fails, std::string(FiledReport::kSampleWithoutData)},
  };
  // With a display, the test starts itself again without one, chosen by the beginning of its name.
  // The DoSave cases are then skipped here and left to that other run; the remaining cases run in
  // both.
  if (hasDisplay()) CHECK_NOTHROW(runWithoutDisplay("Where nobody can be asked*"));
  for (auto& c : cases) {
    if (c.save == noDisplay && hasDisplay()) continue;
    CAPTURE(&c - cases);
    TestFolder folder;
    const UnreadReport unread(c.reading);
    if (c.reading == Reading::Fails) DialogScript::answer(kDriverFailure, IDOK);
    c.save(*unread.report, folder / "a");
    CHECK(DialogScript::failures() == "");
    // Leaving the data out of this one file must not clear the wish to save them: the flag stays
    // set in the report.
    CHECK((describeFile(folder / "a") == c.saved && unread.report->IsSaveDataWithReport()));
  }
}

TEST_CASE("After an export that could not read all records, a save looks for them again") {
  TestFolder folder;
  const UnreadReport unread;
  bool complete = false, usable = false;
  unread.source->SetCancelled(true, CancelScope::OnlyThis);
  CHECK(unread.report->CheckSavedDataComplete(complete, usable, {.read = true}) == error::userCancelled);
  unread.source->SetCancelled(false, CancelScope::OnlyThis);
  // With the cancelling taken back, the save has to read again and not rely on the earlier, broken
  // reading; the file then has the eight orders.
  must(unread.report->SaveToFile(folder / "a", false));
  CHECK(describeFile(folder / "a") == FiledReport::sampleOf(8));
}

TEST_CASE("While a report is read for a save, and while it is written, it takes no change and stays open") {
  TestFolder folder;
  UnreadReport unread;
  const Kept<FiledReport>& report = unread.report;
  int tries = 0;
  // The view is asked from inside the save, so these calls meet a busy report. Those with a result
  // must give fileInUse; OnCloseDocument returns none, so its refusal is checked after the save
  // through IsClosing.
  unread.view.onCall = [&] {
    ++tries;
    CHECK(report->RecordChange() == error::fileInUse);
    CHECK(report->Undo() == error::fileInUse);
    CHECK(report->DiscardAllSavedData() == error::fileInUse);
    CHECK(report->SaveToFile(folder / "b", true) == error::fileInUse);
    report->OnCloseDocument();
  };
  answerReadAll(IDYES);
  CHECK(!report->DoSave(folder / "a", true));
  CHECK(DialogScript::failures() == "");
  // The count shows that the callback did run; if it had not, the checks inside it could not have
  // failed.
  CHECK((tries == 3 && !report->IsClosing()));
  CHECK(describeFile(folder / "a") == FiledReport::sampleOf(8));
}

TEST_CASE("A data source that cannot be written fails the save and changes nothing") {
  constexpr int kWriteOfRecords = 8;  // one of some twenty
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::sample(3000);
  // The version and the modified mark are set to values that a finished save would replace, so
  // finding them again shows that the failed one left the report as it was.
  report->fileVersion = {7, 1};
  report->SetModified(true);
  ErrorCode e;
  {
    const FullDisk disk(kWriteOfRecords);
    e = report->DoSave(folder / "a", true);
  }
  CHECK((failedWith(e, error::savedDataNotSaved) && failedWith(e, error::diskFull)));
  CHECK((report->fileVersion == FileVersion{7, 1} && report->IsModified() && !QMFileExists(folder / "a")));
  CHECK(report->describe() == FiledReport::sampleOf(3000));
  CHECK(report->GetSubreport(0)->SaveToFile(folder / "a", false) == error::notSupported);
}

TEST_CASE("With more data sources than its file can count, a report is saved without data") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::sample(1);
  DSDataSourceParameters values = *report->parameters->Find(*report);
  // Keeps a use of the sources made below while their number grows. A deque adds at its end
  // without moving the elements it has.
  std::deque<DataSourceUse> used;
  // The loop stops at 65,536 sources, one more than the 65,535 that 16 bits can count. `least`
  // changes in each pass so that the parameters differ; without a new source per pass the count
  // would not grow and the loop would not end.
  for (double least = 0; report->sources().GetDataSourceCount() <= UINT16_MAX; least += kNumberScale) {
    values.GetValues()[0]->SetSingleValue(&least);
    used.emplace_back(&FiledReport::sourceFor(values));
  }
  must(report->DoSave(folder / "a", true));
  CHECK(describeFile(folder / "a") == FiledReport::kSampleWithoutData);
  while (!used.empty()) used.pop_back();
}

TEST_CASE("The first view may refuse saved data") {
  TestFolder folder;
  View view;
  Kept<FiledReport> report = FiledReport::sample(1);
  report->AddView(view);
  REQUIRE(!report->DoSave(folder / "a", false));
  // The same switch now refuses both ways: a save that would carry data, and the opening of a file
  // that has them. File a was written while the view still accepted.
  view.accepts = false;
  CHECK(report->DoSave(folder / "b", false) == error::savedDataRefused);
  CHECK(report->OpenDocumentFile(folder / "a", QMDoc::OpenToRead) == error::savedDataRefused);
  report->RemoveView(view);
}

TEST_CASE("A subreport that no object shows is not saved") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::sample(1);
  must(addSubreport(*report).FinishLoading());
  REQUIRE(!report->DoSave(folder / "a", true));
  CHECK(describeFile(folder / "a") == FiledReport::sampleOf(1));
}

TEST_CASE("Extra streams with data go only with the data") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::empty();
  for (const char* name : {"Map", "Map.data"}) must(report->AddSpillStream(name)->Write("x", 1));
  // "Map" goes into the file either way, "Map.data" follows the flag. The second pass saves over
  // the first file, so a data stream left over from it would show.
  for (bool withData : {true, false}) {
    report->SetSaveDataWithReport(withData);
    REQUIRE(!report->DoSave(folder / "a", false));
    Kept<FiledReport> copy = FiledReport::open(folder / "a");
    CHECK((copy->FindSpillStream("Map") && bool(copy->FindSpillStream("Map.data")) == withData));
  }
}

TEST_CASE("What the older format cannot hold is told, and not saved") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::empty();
  RDGroupOptions options(&fieldOf(report->definition(), "Customers.Id"));
  options.hierarchical = true;
  report->definition()
      .InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(0, &report->definition()))
      .SetGroupCondition(options);
  for (const bool warns : {true, false}) {  // Without the warning, the records themselves refuse.
    report->warnAboutOlderFormat = warns;
    CHECK(report->SaveToFile(folder / "a", false, FileFormat::Older));
    CHECK(QMGetCurrentError()->HasCode(error::hierarchicalGroupingNotInOldFormat));
    // Turning the warning off holds for one save: the second round starts with it off and finds it
    // on again after the refusal.
    CHECK((!QMFileExists(folder / "a") && report->warnAboutOlderFormat));
  }
}

TEST_CASE("A text that is too long for its place in the file is told, and not cut") {
  // Each limit is tried on both sides: 65,534 bytes of value and 65,519 characters of location
  // pass, one more of either is refused. In the refused cases the other text has length 1, so the
  // message can come from just one limit.
  const struct {
    size_t valueLength, locationLength;
    std::string told;
  } cases[] = {
      {65534, 65519, ""},
      {65535, 1,
       "a cannot be saved. The value of a parameter is too long to be saved. It can have 65,534 bytes."},
      {1, 65520,
       "a cannot be saved. The SQL query, or the name or location of a table, is too long to be saved. It "
       "can have 65,519 characters."},
  };
  for (const auto& c : cases) {
    CAPTURE(c.told);
    const TestFolder folder;
    SqliteDatabase shop(folder / "shop.db");
    shop.execute("CREATE TABLE Orders (id INTEGER)");
    const client::Application application = client::Application::create();
    const client::Report report = application.NewReport();
    report.Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL", folder / "shop.db");
    const std::string value(c.valueLength, 'v'), location(c.locationLength, 'l');
    report.ParameterFields().Add("P", vrStringField).AddDefaultValue(value);
    report.Database().Tables()[1].setLocation(location);
    std::string told;
    try {
      report.Save(folder / "a");
    } catch (const client::Failure& failure) {
      told = failure.what();
    }
    CHECK(told == c.told);
    CHECK(QMFileExists(folder / "a") == c.told.empty());
    if (!c.told.empty()) continue;
    const client::Report saved = application.OpenReport(folder / "a");
    CHECK(saved.ParameterFields()[1].GetNthDefaultValue(1).text() == value);
    CHECK(saved.Database().Tables()[1].Location() == location);
  }
}

TEST_CASE("A table whose stored name no formula can write gets another one when its report opens") {
  // Pairs of stored name and name after opening. A closing brace, a line break or a leading @,
  // which marks a formula, becomes an underscore. "}" would thus become "_", but the second table
  // has that name already, so it ends as "__1".
  const std::pair<const char*, const char*> cases[] = {
      {"a}b", "a_b"}, {"two\nlines", "two_lines"}, {"@a", "_a"}, {"}", "__1"}};
  const TestFolder folder;
  SqliteDatabase shop(folder / "shop.db");
  shop.execute("CREATE TABLE Orders (id INTEGER); INSERT INTO Orders VALUES (1), (2), (3); CREATE TABLE _ (n)");
  const client::Application application = client::Application::create();
  for (const auto& [stored, opened] : cases) {
    CAPTURE(std::string(stored));
    const client::Report report = application.NewReport();
    for (const char* table : {"Orders", "_"})
      report.Database().Tables().Add(table, {}, {}, {}, "XQSODBC.DLL", folder / "shop.db");
    report.FormulaFields().Add("Tens", "10 * {Orders.id}");
    report.setRecordSelectionFormula("{Orders.id} > 1");
    report.Sections()["D"].AddFieldObject("{@Tens}", 0, 0);
    DBOpenedDatabase& database =
        documentOf(report.get()).GetReportDefinition()->GetDatabaseDefinition().GetOpenedDatabase();
    // The name is put straight into the connection's list of tables, and the definition is told of
    // it before the save. This list counts from 0, the client's from 1.
    database.Connection().Tables()[0]->name = stored;
    DBDefTellOfNewAlias(database, "Orders", stored);
    report.SaveAs(folder / opened, vr80FileFormat);

    const client::Report again = application.OpenReport(folder / opened);
    CHECK(again.Database().Tables()[1].Name() == opened);
    CHECK(again.RecordSelectionFormula() == "{" + std::string(opened) + ".id} > 1");
    // The selection leaves the ids 2 and 3, and ten times these gives 20.00 and 30.00, so both
    // formulas still reach the renamed table.
    CHECK(pagesOf(documentOf(again.get())) == "20.00 30.00");
  }
}

TEST_CASE("A changed report of an earlier version is saved only after a question") {
  // `goesOn` tells whether the caller may proceed, `saved` whether the file was written anew. No
  // lets the work go on without saving; Cancel, tried for closing alone, stops it.
  const struct {
    bool closing;
    int answer;
    bool goesOn, saved;
  } cases[] = {
      {false, IDYES, true, true}, {false, IDNO, true, false},     {true, IDYES, true, true},
      {true, IDNO, true, false},  {true, IDCANCEL, false, false},
  };
  for (auto& c : cases) {
    TestFolder folder;
    REQUIRE(!FiledReport::empty()->SaveToFile(folder / "a", false, FileFormat::Older));
    Kept<FiledReport> report = FiledReport::open(folder / "a", QMDoc::OpenToEdit);
    report->SetModified(true);
    DialogScript::answer(folder / "a" + ": This report was created with version 7", c.answer);
    // SaveModifiedPrompt returns true to go on, SaveWithVersionCheck an error code where 0 means
    // the same, hence the negation.
    CHECK((c.closing ? report->SaveModifiedPrompt() : !report->SaveWithVersionCheck()) == c.goesOn);
    CHECK(DialogScript::failures() == "");
    // The file itself tells whether it was saved: a save brings it to the current version,
    // otherwise it still has the older one.
    CHECK(FiledReport::open(folder / "a")->fileVersion ==
          (c.saved ? kCurrentFileVersion : kOlderFileVersion));
  }
}

TEST_CASE("Names of the file") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::empty();
  std::string filter;
  QMDWordArray formats;
  report->GetFileFilter(filter, formats);
  CHECK(filter == "Vantrel Reports|*.rpt|Vantrel Reports 7.0|*.rpt|");
  CHECK((formats.GetSize() == 2 && formats[0] == 0x800 && formats[1] == 0x700));

  report->SetTitle("Sales");
  SetExportDirectory(folder / "");
  CHECK(report->GetDefaultSaveName(true) == folder / "Sales.rpt");
  SetExportDirectory("");

  REQUIRE(!report->DoSave(folder / "a", true));
  // The substitute name takes the place of the title and is used as it stands, without folder or
  // extension. While it is set, saving to a, the report's own path, is refused.
  report->SetSubstituteFile({"Sales of May", true, 4});
  CHECK(
      (report->GetSubstituteName() == "Sales of May" && report->GetDefaultSaveName(true) == "Sales of May"));
  CHECK(report->DoSave(folder / "a", true) == error::notSupported);
  // The save to b goes through, drops the substitute and removes the temporary file, so the
  // listing has a and b alone.
  writeFile(report->temporaryFile = folder / "temporary", "");
  REQUIRE(!report->DoSave(folder / "b", true));
  CHECK((!report->HasSubstituteName() && !report->GetSubstituteFlag()));
  CHECK(outputOf({"ls", folder.path}) == "a\nb\n");
}
