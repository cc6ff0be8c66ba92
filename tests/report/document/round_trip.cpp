// A report and its data come back from their file, whatever happens during the save.
#include <signal.h>
#include <sys/wait.h>

#include <thread>

#include "files.h"
#include "framework/app/module_app.h"
#include "framework/document/summary_info.h"
#include "support/accidents.h"

using namespace vr;

namespace {

template <class Work>
bool succeedsInNewProcess(Work work) {
  // The work runs in a child, so what it leaves in memory cannot help the checks in this process.
  // The child leaves by _exit, without the cleanup that belongs to its parent, and one that dies
  // by a signal counts as a failure.
  int status = 0;
  waitpid(inChild([&] { _exit(work() ? 0 : 1); }), &status, 0);
  return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

}  // namespace

TEST_CASE("100,000 records come back in a new process, also through the older format") {
  TestFolder folder;
  const std::string current = folder / "current.rpt", older = folder / "older.rpt",
                    back = folder / "back.rpt";
  REQUIRE(succeedsInNewProcess([&] { return !FiledReport::sample(100000)->DoSave(current, true); }));
  // The expected text is made afresh, not read from the report that was saved.
  const std::string whole = FiledReport::sampleOf(100000);
  {
    Kept<FiledReport> report = FiledReport::open(current);
    CHECK(report->describe() == whole);
    // The older format is written as a copy, so the open report keeps its path and its current
    // version.
    REQUIRE(!report->SaveToFile(older, true, FileFormat::Older));
    CHECK(DialogScript::failures() == "");
    CHECK(report->fileVersion == kCurrentFileVersion);  // that was a copy
  }
  {
    Kept<FiledReport> report = FiledReport::open(older);
    CHECK(report->fileVersion == kOlderFileVersion);
    // No record has been read yet, so the save has to carry them all over from the older file by
    // itself. As this save is no copy, the report takes on the current version.
    REQUIRE(!report->DoSave(back, true));  // before any record was read
    CHECK(report->fileVersion == kCurrentFileVersion);
  }
  CHECK(succeedsInNewProcess([&] { return describeFile(older) == whole; }));
  CHECK(describeFile(back) == whole);
}

TEST_CASE("All that the document knows of itself comes back") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::sample(5);
  report->reportKind = 2;
  // The values here and below are chosen to be told from one another, so that a field that is
  // skipped or swapped on the way shows up in the copy.
  report->designerIdentity = {GUID("0BAC5E22-44C9-11D1-ABEC-00A0C9274B91"), GUID(1, 2, 3, {4, 5}), 6, 7};
  report->SetOlapFlag(true);
  report->SetPrintDate(2451545, true);
  report->SetPrintTime(3600, true);
  report->SetSecondSavedDataFlag(false);
  report->SetSavePreview(true);
  report->GetSubreport(1)->importInfo = {"/reports/notes.rpt", {2451000, 60}, false, now()};
  must(report->AddSpillStream("Viewer")->Write("kept", 4));
  REQUIRE(!report->DoSave(folder / "a.rpt", true));
  CHECK((!report->IsModified() && report->GetTitle() == "a.rpt"));

  Kept<FiledReport> copy = FiledReport::open(folder / "a.rpt");
  CHECK(copy->describe() == FiledReport::sampleOf(5));
  CHECK((copy->reportKind == 2 && copy->designerIdentity == report->designerIdentity));
  CHECK((copy->GetOlapFlag() && copy->savePreview && !copy->IsModified()));
  // The print date was set on the main report, and the subreport must give the same one.
  CHECK((copy->IsPrintDateFixed() && copy->GetSubreport(0)->GetPrintDateTime() == DateTime{2451545, 3600}));
  CHECK((copy->IsSaveDataWithReport() && !copy->IsSecondSavedDataFlag() && copy->HasSavedData(false)));
  CHECK(copy->GetSubreport(1)->importInfo == report->GetSubreport(1)->importInfo);
  CHECK(copy->definition().GetFieldManager().FindParameterFieldByName("Least")->settings().prompt == "From?");
  CHECK(copy->definition().GetFieldManager().FindFormulaFieldByName("Running")->IsCompiled());
  CHECK(copy->definition().GetSubreportObjects()[1]->GetSubreportDocument() == copy->GetSubreport(1));

  REQUIRE(copy->GetParameterSets().size() == 1);
  CHECK(copy->GetParameterSets()[0]->GetSerial() == report->parameters->GetSerial());
  CHECK(copy->GetParameterSets()[0]->AreValuesComplete(true));
  // The parameter set has to lead back to its data source in the copy, where all objects are new.
  CHECK(copy->sources().FindDataSource(*copy->GetParameterSets()[0]->Find(*copy)) != nullptr);
  const std::vector<DSDataSourceBase*> children = copy->sources().GetDataSourceAt(0)->GetChildren();
  // The second child of the main report's data source belongs to the second subreport, so the tree
  // of sources must match that of the documents.
  CHECK((children.size() == 2 && children[1]->GetDocument() == copy->GetSubreport(1)));

  // The fifth byte stays zero and ends the string after the four that are read.
  char kept[5] = {};
  must(copy->FindSpillStream("Viewer")->SeekToBegin());
  must(copy->FindSpillStream("Viewer")->ReadAll(kept, 4));
  CHECK(std::string(kept) == "kept");
}

TEST_CASE("Another program lists the streams") {
  TestFolder folder;
  REQUIRE(!FiledReport::sample(5)->DoSave(folder / "a.rpt", true));
  // A reader that shares no code with this program judges the file. The pattern takes off the
  // number at the end of each stream's name and the control character in front of
  // SummaryInformation, and the second subdocument is left out of the list. Each name is followed
  // by a comma and a space, hence the one at the end of the expected text.
  const std::string listed = outputOf(
      {"/usr/bin/python3", "-c",
       "import olefile, re, sys\n"
       "for path in olefile.OleFileIO(sys.argv[1]).listdir():\n"
       "  if path[0] != 'Subdocument 2': print(re.sub(r' \\d+l|\\x05', '', '/'.join(path)), end=', ')",
       folder / "a.rpt"});
  CHECK(listed ==
        "SummaryInformation, Contents, DataSourceManager, Database (TLV), MemoValuesStream, ReportInfo, "
        "ReportParametersStream, "
        "SavedRecordsStream, Subdocument 1/Contents, Subdocument 1/DataSourceManager, "
        "Subdocument 1/Database (TLV), Subdocument 1/MemoValuesStream, Subdocument 1/SavedRecordsStream, "
        "Subdocument 1/TotallerStream, TotallerStream, ");
}

TEST_CASE("After any save the open report reads all its records") {
  enum Target { InPlace, SaveAs, Copy };
  for (bool withData : {true, false})
    for (Target target : {InPlace, SaveAs, Copy}) {
      CAPTURE(withData);
      CAPTURE(target);
      TestFolder folder;
      WithoutSync quick;
      REQUIRE(!FiledReport::sample(2500)->DoSave(folder / "a", true));
      Kept<FiledReport> report = FiledReport::open(folder / "a", QMDoc::OpenToEdit);
      // In place the save goes over the very file from which the report still reads its records;
      // the other two targets write a new file.
      const std::string path = folder / (target == InPlace ? "a" : "b");
      report->SetSaveDataWithReport(withData);
      REQUIRE(!report->DoSave(path, target != Copy));
      // Only a save that is no copy moves the report to the new path.
      CHECK(report->GetPathName() == (target == Copy ? folder / "a" : path));
      // This holds without data too: the file may lose the records, but the open report must not.
      CHECK(report->describe() == FiledReport::sampleOf(2500));
      CHECK(describeFile(path) == (withData ? FiledReport::sampleOf(2500) : FiledReport::kSampleWithoutData));

      // The argument asks for the data whatever the report's own setting is, and the setting must
      // come out of it unchanged.
      REQUIRE(!report->SaveToFile(folder / "c", true));
      CHECK(describeFile(folder / "c") == FiledReport::sampleOf(2500));
      CHECK(report->IsSaveDataWithReport() == withData);
    }
}

TEST_CASE("A host's storage holds each stream once, and the records stay with the report") {
  for (bool withData : {true, false})
    for (bool sameAsLoad : {true, false}) {
      CAPTURE(withData);
      CAPTURE(sameAsLoad);
      ComPtr<IStorage> first, second;
      for (auto* storage : {&first, &second}) REQUIRE(StgCreateInMemory(*storage) == S_OK);
      REQUIRE(!FiledReport::sample(1500)->SaveEmbedding(*first, false));
      auto report = makeKept<FiledReport>();
      REQUIRE(!report->OnOpenEmbedding(first));
      // Unlike an opened file, a host's storage must keep its streams after loading, because
      // nothing else holds them if no save follows.
      CHECK(streamNamed(*first, "DataSourceManager") != "");  // the host may never save it again

      report->SetSaveDataWithReport(withData);
      const ComPtr<IStorage> written = sameAsLoad ? first : second;
      // The first save may go to another storage; by the second, that storage is the report's own.
      // So the second save counts as the same storage in both cases, and SaveCompleted gets no new
      // one.
      for (bool again : {false, true}) {
        REQUIRE(!report->SaveEmbedding(*written, sameAsLoad || again));
        REQUIRE(!report->SaveCompleted(sameAsLoad || again ? nullptr : written));
      }
      CHECK(report->describe() == FiledReport::sampleOf(1500));
      std::vector<StorageStat> elements;
      REQUIRE(written->Elements(elements) == S_OK);
      // Eleven is the number of elements at the top of the saved file listed above, nine streams
      // and two subdocuments. Had the second save added streams beside the old ones, there would
      // be more.
      CHECK(elements.size() == (withData ? 11 : 6));

      report = makeKept<FiledReport>();
      REQUIRE(!report->OnOpenEmbedding(written));
      // With the setting off, the records stayed in the open report but must not be found in the
      // storage.
      CHECK(report->describe() == (withData ? FiledReport::sampleOf(1500) : FiledReport::kSampleWithoutData));
    }
}

TEST_CASE("A process is killed 1,000 times while it saves a report") {
  const TestFolder all("/dev/shm");  // only processes die here, and disks wait at each rename
  const WithoutSync quick;
  CHECK(Killing::everywhere(all.path, [](Killing& killing, const std::string& folder) {
    const std::string paths[] = {folder + "a", folder + "b"};
    for (auto& path : paths) Killing::need(!FiledReport::sample(1)->DoSave(path, true), "no sample");
    // Measures one opening and save, which gives the time within which the kills are spread, with
    // a quarter added.
    const Killing::Time began = Killing::used();
    Killing::need(!FiledReport::open(paths[0])->SaveToPath(paths[1]), "no save");
    // A child's save takes longer, for want of ready memory. While none is finished, they get more time.
    Killing::Time latest = (Killing::used() - began) * 5 / 4;

    std::string files[] = {readFile(paths[0]), readFile(paths[1])};
    int changed = 0;
    while (killing.goesOn()) {
      // Even numbers save the report over its own file, odd ones over the other.
      const int which = killing.number() % 2;  // in place, and over another report
      const std::string& target = paths[which];
      const std::string name = std::to_string(killing.number());
      killing.kill(latest, [&](auto ready) {
        Kept<FiledReport> report = FiledReport::open(paths[0], QMDoc::OpenToEdit);
        // The name is the number of the round, so a finished save differs from all before it, and
        // a file can be traced to the round that wrote it.
        report->SetReportName(name);
        ready();
        while (!report->SaveToPath(target)) continue;
      });
      std::string now = readFile(target);
      // After every 25 rounds without a finished save the time doubles, or a slow machine would
      // never let one through.
      if (!changed && killing.number() % 25 == 0) latest *= 2;
      // Equal bytes mean that the kill came before the new file took its place, and the old one is
      // whole.
      if (now == files[which]) continue;
      const std::string found = describeFile(target);
      // Changed bytes must be the complete report of this round; a mixture of old and new would
      // fail here.
      Killing::need(found == FiledReport::sampleOf(1, name), found);
      files[which] = std::move(now);
      ++changed;
    }
    // If each kill came too early, the files would be whole without proving anything.
    Killing::need(changed, "no save was finished");
  }));
}

TEST_CASE("Each write, sync and rename of a report's save meets a full disk once") {
  TestFolder folder("/dev/shm");
  WithoutSync quick;
  REQUIRE(!FiledReport::sample(1200)->DoSave(folder / "old", true));
  const std::string old = readFile(folder / "old"), renamed = FiledReport::sampleOf(1200, "New");
  for (const char* target : {"a", "b"}) {
    int failures = 0;
    // Each round lets one more call through before the disk is full. The loop ends with the first
    // save that comes to its end before the fault is due.
    for (bool spared = false; !spared; ++failures) {
      CAPTURE(target);
      CAPTURE(failures);
      for (const char* name : {"a", "b"}) writeFile(folder / name, old);
      Kept<FiledReport> report = FiledReport::open(folder / "a", QMDoc::OpenToEdit);
      report->SetReportName("New");
      ErrorCode e;
      {
        // The disk is full only within this block, so the checks below can read and write again.
        FullDisk disk(failures);
        e = report->DoSave(folder / target, true);
        spared = callsLeft >= 0;
      }
      // On an error the target holds the old report, otherwise the new one, and nothing between
      // the two.
      CHECK(describeFile(folder / target) == (e ? FiledReport::sampleOf(1200) : renamed));
      CHECK(report->describe() == renamed);
      // A failed save must not leave the settings changed that it may have altered for its own
      // use.
      CHECK((report->IsSaveDataWithReport() && report->IsSecondSavedDataFlag()));
      // With room on the disk, the same report must be able to save again after the failure.
      REQUIRE(!report->DoSave(folder / target, true));
      CHECK(describeFile(folder / target) == renamed);
    }
    // The last, spared round is counted too, so more than 3 means that at least three rounds met
    // the fault.
    CHECK(failures > 3);
  }
}

TEST_CASE("Sixteen threads open one report at once") {
  TestFolder folder;
  REQUIRE(!FiledReport::sample(3000)->DoSave(folder / "a", true));
  // Each thread writes only its own string, so the array needs no lock, and it has a fixed size,
  // so the references stay valid.
  std::array<std::string, 16> found;
  QMModuleApp app;
  app.SetThreadSafe(true);
  {
    // The threads are joined at the end of this block, before thread safety is switched off and
    // the texts are compared.
    std::vector<std::jthread> threads;
    for (std::string& text : found)
      threads.emplace_back([&] { static_cast<void>(guarded([&] { text = describeFile(folder / "a"); })); });
  }
  app.SetThreadSafe(false);
  // A thread that failed leaves its text empty, so the failure shows here.
  for (const std::string& text : found) CHECK(text == FiledReport::sampleOf(3000));
}
