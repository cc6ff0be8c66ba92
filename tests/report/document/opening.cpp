// Files that are damaged, foreign, older or newer.
#include "files.h"
#include "framework/options/options_store.h"
#include "report/document/document_streams.h"
#include "report/objects/report_info.h"
#include "support/stored.h"

using namespace vr;
using stored::hex;

namespace {

using Change = std::function<std::optional<std::string>(std::string)>;

// Ignores what the stream held. An empty optional makes changeStream remove the stream, while an
// empty string leaves it in place with no bytes, so becomes({}) and becomes("") are different
// cases.
Change becomes(std::optional<std::string> bytes) {
  return [=](std::string) {
    return bytes;
  };
}
// A stream that is already shorter than the size stays whole, since substr takes what there is.
Change cutTo(size_t size) {
  return [=](std::string bytes) {
    return bytes.substr(0, size);
  };
}

// The document record has a header of 8 bytes, and each byte of its value is masked with its tag.
constexpr size_t kRecordHeader = 8;
// Rewrites the tail of the first record: drops the last bytes of its value, puts others there and
// corrects the length, so that the record stays well formed and what follows it still begins where
// the length says. Dropping 2 and adding 2 keeps the length; dropping 50 and adding nothing makes
// it 50 less; adding "later" makes it 5 more.
Change withRecordEnd(size_t dropped, std::string added) {
  return [=](std::string bytes) {
    // The length stands in bytes 6 and 7, high byte first. The casts keep a byte above 127 from
    // turning negative where char is signed.
    const size_t length = uint8_t(bytes[6]) << 8 | uint8_t(bytes[7]);
    std::string masked = added;
    // Only the new bytes are masked here; those that stay in the record carry their mask already.
    for (char& byte : masked) byte ^= RDReportDocument::kDocumentTag;
    bytes.replace(kRecordHeader + length - dropped, dropped, masked);
    const size_t now = length - dropped + added.size();
    bytes[6] = char(now >> 8);
    bytes[7] = char(now);
    return bytes;
  };
}

// The folder is a base class, so it exists before the path is made from it, and the path before
// the constructor saves there. DoSave returns an error code, which is why success is written with
// an exclamation mark.
struct SavedSample : TestFolder {
  const std::string file = *this / "a.rpt";
  SavedSample() { REQUIRE(!FiledReport::sample(20)->DoSave(file, true)); }
};

}  // namespace

TEST_CASE("Bad files") {
  // The first case leaves the record's header whole but cuts its value, as 20 is more than the 8
  // bytes of a header. The archive cases replace the whole stream and begin with a word whose low
  // byte comes first: 00 10 is 0x1000. The last case removes the stream.
  const struct {
    const char* what;
    Change contents;
    ErrorCode code;
  } cases[] = {
      {"cut inside its first record", cutTo(20), error::endOfFile},
      {"a newer record", [](std::string bytes) { return bytes.replace(2, 2, hex("07 01")); },
       error::unsupportedVersion},
      {"archive word 0x1000", becomes(hex("00 10 05 00 00 00")), error::reportVersionTooOld},
      {"an archive of version 5.2", becomes(hex("02 05 05 00 02 00")), error::reportFileVersionNotSupported},
      {"an unknown archive word", becomes(hex("03 05 05 00 01 00")), error::unsupportedVersion},
      {"another program's file", becomes({}), error::invalidFileHandle},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    SavedSample sample;
    changeStream(sample.file, "Contents", c.contents);
    auto report = makeKept<FiledReport>();
    CHECK(report->OpenDocumentFile(sample.file, QMDoc::OpenToEdit) == c.code);
    // The same code must be both returned and reported, and reported once.
    CHECK(report->errors == std::vector{c.code});
    // A failed open leaves no half-read design and no subreports behind.
    CHECK((!report->GetReportDefinition() && report->GetSubreportCount() == 0));
  }
}

TEST_CASE("A report that breaks off is told once, however much of it was read") {
  SavedSample sample;
  // Each round cuts what the round before left, so the break moves towards the start: 1000 bytes
  // become 900, then 810, and after 20 rounds about an eighth is left. The report thus breaks off
  // in many different places.
  for (int round = 0; round < 20; ++round) {
    changeStream(sample.file, "Contents",
                 [](std::string bytes) { return bytes.substr(0, bytes.size() * 9 / 10); });
    auto report = makeKept<FiledReport>();
    const ErrorCode failure = report->OpenDocumentFile(sample.file, QMDoc::OpenToEdit);
    // A break may be noticed at several depths of the reading, yet the list of errors holds just
    // the one that is returned.
    CHECK((failure && report->errors == std::vector{failure}));
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("What is no compound file, or no file") {
  TestFolder folder;
  writeFile(folder / "plain", "of long ago");
  auto report = makeKept<FiledReport>();
  CHECK(report->OpenDocumentFile(folder / "plain", QMDoc::OpenToEdit) == error::invalidTlvRecord);
  // Opening to edit must not touch a file that could not be read as a report.
  CHECK(readFile(folder / "plain") == "of long ago");
  for (int i = 0; i < 20; ++i)
    CHECK(report->OpenDocumentFile(folder / "none", QMDoc::OpenToRead));  // none waits
}

TEST_CASE("Empty contents, and a host's storage without any, are an empty report") {
  SavedSample sample;
  changeStream(sample.file, "Contents", becomes(""));
  // Five sections are what a report without any contents starts with; the storage below, which has
  // no streams at all, must lead to the same number.
  CHECK(FiledReport::open(sample.file)->definition().GetSections().size() == 5);

  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  auto report = makeKept<FiledReport>();
  REQUIRE(!report->OnOpenEmbedding(storage));
  CHECK(report->definition().GetSections().size() == 5);
}

TEST_CASE("A report opens without saved data that cannot be used") {
  // In each case the report itself must open. The flag tells whether the saved records are still
  // used: the loss of the parameter stream is tolerated, but a damaged one costs the data. In the
  // record's end, 2 + 4 + 2 + 2 = 10 bytes follow what comes before the marker, so replacing the
  // last 2 changes the format alone, and dropping 50 takes 40 bytes more than those fields. Bytes
  // behind the known fields are passed over.
  const struct {
    const char *what, *stream;
    Change change;
    bool used;
  } cases[] = {
      {"no directory", "DataSourceManager", becomes({}), false},
      {"a directory that breaks off", "DataSourceManager",
       [](std::string all) { return all.erase(all.size() - 6); }, false},
      {"damaged parameters", "ReportParametersStream", cutTo(30), false},
      {"no parameters", "ReportParametersStream", becomes({}), true},
      // The record ends with: marker 2, extra streams 4, save preview 2, format 2.
      {"a record that ends behind the directory's id", "Contents", withRecordEnd(50, ""), false},
      {"a record with more fields", "Contents", withRecordEnd(0, "later"), true},
      {"the older format without its marker", "Contents", withRecordEnd(2, hex("07 01")), false},
      {"format 0x800", "Contents", withRecordEnd(2, hex("08 00")), false},
      {"a later format", "Contents", withRecordEnd(2, hex("08 02")), false},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    SavedSample sample;
    changeStream(sample.file, c.stream, c.change);
    Kept<FiledReport> report = FiledReport::open(sample.file, QMDoc::OpenToEdit);
    CHECK(report->describe() == (c.used ? FiledReport::sampleOf(20) : FiledReport::kSampleWithoutData));
    // When the records are given up, the parameter sets that were saved with them must go too.
    CHECK((c.used || report->GetParameterSets().empty()));
    // Giving up the data is neither an error nor a change to the report, so nobody is told and no
    // save is asked for.
    CHECK((report->errors.empty() && !report->IsModified()));
    // The report must still be fit to be saved in place after its data were dropped.
    report->SetSaveDataWithReport(false);
    CHECK(!report->DoFileSave());
  }
}

TEST_CASE("Saved data are left out on request") {
  SavedSample sample;
  // The first way to leave the data out is the open mode, which also turns off saving data with
  // the report.
  Kept<FiledReport> report = FiledReport::open(sample.file, QMDoc::OpenWithoutData);
  CHECK((report->describe() == FiledReport::kSampleWithoutData && !report->IsSaveDataWithReport()));

  // The second way is an option that belongs to no single report. It is put back right after the
  // open, or the tests that follow would lose their data too.
  GetSavedDataOptions().discardSavedDataOnLoad = true;
  report = FiledReport::open(sample.file);
  GetSavedDataOptions().discardSavedDataOnLoad = false;
  CHECK((report->describe() == FiledReport::kSampleWithoutData && report->GetParameterSets().empty()));
}

TEST_CASE("Loading takes streams out of the storage, but not out of the file") {
  SavedSample sample;
  const std::string before = readFile(sample.file);
  {
    Kept<FiledReport> report = FiledReport::open(sample.file, QMDoc::OpenToEdit);
    // The streams are gone from the open storage once they are loaded. As nothing is committed
    // before the close, the file keeps them.
    CHECK(streamNamed(*report->rootStorage, "DataSourceManager") == "");
    CHECK(streamNamed(*report->rootStorage, "ReportParametersStream") == "");
    report->OnCloseDocument();
  }
  // The whole file is compared byte for byte, so even a rewrite with equal contents in another
  // order would show.
  CHECK(readFile(sample.file) == before);
}

TEST_CASE("A report of a later version opens with a word about it") {
  SavedSample sample;
  changeStream(sample.file, "Contents", [](std::string bytes) {
    // The value is masked by exclusive or, so flipping bits in the masked byte flips the same bits
    // in the plain one, and the tag need not be known here.
    bytes[kRecordHeader + 3] ^= 5;
    return bytes;
  });
  // The dialog comes up during the open, so its answer has to be ready before.
  DialogScript::answer("later than the version", IDOK);
  CHECK(FiledReport::open(sample.file)->fileVersion == FileVersion{8, 5, 'a'});
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The directory of an archived report") {
  // 1280 is 0x0500 and 1281 is 0x0501. The last directory has 01 05 where the one before it has 00
  // 05, and that alone makes it unsupported.
  const struct {
    uint16_t version;
    std::string directory;
    ErrorCode code;
    const char* left;
  } cases[] = {
      {1280, hex("01 00  07 00 00 00"), 0, "TotallerStream 8l"},
      {1281, hex("01 00  00 05  07 00 00 00  08 00 00 00") + std::string(16, 0), 0, ""},
      {1281, hex("01 00  01 05") + std::string(24, 0), error::unsupportedVersion, "DataSource0 7l"},
  };
  for (auto& c : cases)
    for (bool skip : {false, true}) {
      Kept<FiledReport> report = FiledReport::empty();
      for (const char* name : {"DataSource0 7l", "TotallerStream 8l"})
        replaceStream(*report->rootStorage, name, "?");
      bool found = false;
      CHECK(stored::fromArchive(c.directory, [&](QMArchive& archive) {
              return skip ? report->sources().SkipDataSources(archive, c.version)
                          : report->sources().ReadDataSources(archive, found, c.version);
            }) == c.code.value);
      CHECK((!found && streamNamed(*report->rootStorage, c.left) == c.left));
      // The stream with id 7 is named by both good directories and goes; after an error it must
      // still be there.
      CHECK(report->StreamExists(7, "DataSource0") == bool(c.code));
    }
}

TEST_CASE("ReportInfo tells what the whole tree needs") {
  TestFolder folder;
  Kept<FiledReport> report = FiledReport::sample(1);
  // The formula goes into a subreport, not into the main report, so the flag is set only if the
  // gathering goes down the tree.
  RDReportDefinition& subreport = *report->GetSubreport(1)->GetReportDefinition();
  RDFormulaFieldDefinition* words = nullptr;
  must(subreport.GetFieldManager().AddFormulaField("Words", {}, words));
  words->SetFormulaText("ToWords({Orders.Amount})");
  showField(*subreport.GetSection(AreaKind::Detail), *words);
  ReportInfo info;
  must(report->GatherReportInfo(info));
  CHECK((info.usesNumberToWords && !info.hasCharts && !info.hasMaps));

  must(info.WriteStream(*report->rootStorage));
  const std::string withTables = bytesOfStream(*report->rootStorage, "ReportInfo");
  CHECK(hexOf(withTables.substr(12, 2)) == "00 06");  // Each of the three reports has two.

  info = {};
  info.usesNumberToWords = true;
  // The same name is added twice and must be written once: the count in the expected bytes is 00
  // 01. The length in front of the name is 4, the three letters and a closing zero, and the value
  // is 2 + 4 + 4 = 10 bytes, the 0A of its header.
  for (const char* name : {"u2l", "u2l"}) info.AddLibraryName(name);
  must(info.WriteStream(*report->rootStorage));
  CHECK(hexOf(bytesOfStream(*report->rootStorage, "ReportInfo")) ==
        hexOf(hex("30 00 08 00  F0 04 08 00 00 00 00 0A 00 01 00 00 00 04") + "u2l" +
              hex("00  F0 05 08 00 00 00 00 02 00 01  F0 06 08 00 00 00 00 02 00 00"
                  "    F0 07 08 00 00 00 00 02 00 00  F0 08 08 00 00 00 00 02 00 00  30 01 08 00")));
}

TEST_CASE("An imported subreport knows its file's time to the second") {
  // A FILETIME counts steps of 100 nanoseconds, ten million to the second.
  constexpr FILETIME kSecond = 10'000'000;
  const FILETIME stamp = *fileTime(SYSTEMTIME{2001, 2, 0, 28, 23, 59, 59});
  SubreportImportInfo info("/a.rpt", {1, 2}, stamp);
  // The last second of a day is 23 * 3600 + 59 * 60 + 59 = 86399, so a slip by one would carry
  // into the next date.
  CHECK((info.fileDate == QMDateToDayNumber(2001, 2, 28) && info.fileTime == 86399 && info.onlyOnRequest));
  // Half a second later still falls into the same second and counts as the same time; a whole
  // second earlier does not.
  CHECK((!info.IsFileTimeDifferent(stamp + kSecond / 2) && info.IsFileTimeDifferent(stamp - kSecond)));
  const SubreportImportInfo none;
  CHECK((none.path.empty() && none.importDate == QMGetToday() && none.fileDate == 0));
}
