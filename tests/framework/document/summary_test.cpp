/*
 * Checks that property sets, and the summary built on them, have an exact binary form and survive
 * being written and read again. Expected streams are put together by hand from 32-bit numbers and
 * records, then compared with what a set writes into a storage in memory. Other cases feed in
 * damaged or foreign streams, and the last two follow the stamps of creating and saving up to a
 * document on disk. Stream contents are held in std::string, so a literal with a NUL inside needs
 * the s suffix to keep its full length.
 */
#include "framework/app/module_app.h"
#include "notes.h"
#include "platform/ole/byte_reader.h"
#include "platform/ole/stored_object.h"
#include "support/folder.h"

using namespace vr;
using namespace std::string_literals;

namespace {

constexpr GUID kFormat = SummaryInfo::kFormatId;
// File times count steps of 100 nanoseconds.
constexpr uint64_t kSecond = 10'000'000;

std::string longs(std::initializer_list<uint32_t> numbers) {
  std::string bytes;
  for (uint32_t n : numbers) appendNumber(bytes, n);
  return bytes;
}
std::string header() {  // Begins a set with one section, which follows.
  std::string bytes = longs({0xFFFE, 0x20005, 0, 0, 0, 0, 1});
  appendNumber(bytes, kFormat);
  // The section's offset is the length of the header itself: seven numbers make 28 bytes, the GUID
  // 16 and this offset 4, together 48.
  return bytes + longs({48});
}
// Offsets count from the start of the section. Its size and count take 8 bytes and each table
// entry 8 more, so with two properties the first record is at 24. Records are joined as given, so
// a caller has to include any padding.
std::string setOf(std::vector<std::pair<uint32_t, std::string>> properties) {
  std::string table, records;
  auto start = uint32_t(8 + 8 * properties.size());
  for (auto& [id, record] : properties) {
    table += longs({id, start + uint32_t(records.size())});
    records += record;
  }
  return header() + longs({start + uint32_t(records.size()), uint32_t(properties.size())}) + table + records;
}
// The record of property 0 when nothing has a name: one entry, for id 0, which holds the section's
// own name, here just a terminator. Its 13 bytes are not padded, even if another record follows.
const std::string kNoNames = longs({1, 0, 1}) + '\0';

std::string bytesOf(QMPropertySet& set) {
  ComPtr<IStorage> storage;
  ComPtr<IStream> stream;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  REQUIRE(storage->CreateStream("Set", STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream) == S_OK);
  REQUIRE(set.WriteToStream(*stream));
  // The stream was created for exclusive use, so it is released before the storage opens it again.
  stream = nullptr;
  return *readStream(*storage, "Set");
}
bool read(QMPropertySet& set, std::string bytes) {
  return set.ReadFromStream(*CreateStreamInMemory(std::move(bytes)));
}
bool readSummary(SummaryInfo& summary, const std::string& bytes) {
  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  REQUIRE(writeStream(*storage, SummaryInfo::kStreamName, bytes) == S_OK);
  return summary.ReadFromStorage(*storage);
}

}  // namespace

TEST_CASE("A property set, byte for byte") {
  QMPropertySet set;
  QMPropertySection& section = set.GetSection(kFormat);
  section.SetText(2, "abc");
  // The size of 49 is 24 bytes of counts and table, 12 of text and 13 of names. The text's length
  // of 4 includes its terminator.
  CHECK(bytesOf(set) == header() + longs({49, 2, 2, 24, 0, 36, 30, 4}) + "abc\0"s + kNoNames);

  section.SetNumber(3, VT_I2, 7);  // behind the names, which were written
  section.SetText(2, "abcdef");
  // The length 7 counts one terminator; the second NUL only fills the record up to a multiple of
  // four.
  const std::string text = longs({30, 7}) + "abcdef\0\0"s, number = longs({2, 7});
  CHECK(bytesOf(set) == setOf({{2, text}, {0, kNoNames}, {3, number}}));
  REQUIRE(read(set, bytesOf(set)));
  // Reading takes the names out of the sequence, so the next writing puts them last.
  CHECK(bytesOf(set) == setOf({{2, text}, {3, number}, {0, kNoNames}}));
}

TEST_CASE("A value is set only in its own form") {
  const struct {
    uint32_t type;
    // The bytes behind the type, with any count or length they begin with.
    std::string value;
    bool fits;
  } cases[] = {
      {VT_EMPTY, "", true},
      {VT_CLSID, std::string(16, 'c'), true},
      {VT_I4, "ab", false},
      {VT_LPWSTR, longs({2}) + "a\0\0\0"s, true},
      {VT_VECTOR | VT_I2, longs({3}) + "aabbcc", true},
      {VT_VECTOR | VT_LPSTR, longs({2, 2}) + "a\0"s + longs({1}) + '\0', true},
      {VT_VECTOR | VT_LPSTR, longs({0xFFFFFFFF, 0}), false},
      {VT_VARIANT, longs({0}), false},
  };
  for (auto& c : cases) {
    CAPTURE(c.type);
    QMPropertySet set;
    CHECK(set.GetSection(kFormat).Set(5, c.type, c.value) == c.fits);
    REQUIRE(read(set, bytesOf(set)));
    const QMProperty* property = set.GetSection(kFormat).Get(5);
    // VT_EMPTY is accepted but leaves no property behind.
    CHECK(bool(property) == (c.fits && c.type != VT_EMPTY));
    // Only the beginning is compared because padding may follow: the three VT_I2 make 10 bytes
    // with their count, which is no multiple of four.
    if (property) CHECK(property->value.starts_with(c.value));
  }
}

TEST_CASE("Properties have names in any letter case, of at most 255 bytes") {
  QMPropertySet set;
  QMPropertySection& section = set.GetSection(kFormat);
  section.name = std::string(300, 'N');
  CHECK(section.SetName(5, "Größe"));
  CHECK(!section.SetName(6, "GRÖßE"));
  // The section's name is cut from 300 bytes to 255 and then has no terminator. The literal is
  // split because the e would otherwise be read as a further hex digit of \xDF.
  CHECK(bytesOf(set) == setOf({{0, longs({2, 0, 255}) + std::string(255, 'N') + longs({5, 6}) +
                                       "gr\xF6\xDF"
                                       "e\0"s}}));
  CHECK(section.SetName(7, "Τίτλος"));
  REQUIRE(read(set, bytesOf(set)));
  // Names come back in lower case, which is how the set compares them. The Greek one has no place
  // in code page 1252, yet both survive.
  CHECK(set.GetSection(kFormat).names == std::map<std::string, uint32_t>{{"größe", 5}, {"τίτλος", 7}});
}

TEST_CASE("Texts are in the section's code page, which becomes UTF-8 when one does not fit") {
  const struct {
    uint32_t codePage;
    std::string stored;
    const char *text, *added;
    uint32_t codePageThen;
  } cases[] = {
      {1252, "\x80 5\0"s, "€ 5", "Größe", 1252},          {1252, "\x80 5\0"s, "€ 5", "Πωλήσεις", 65001},
      {1253, "\xE1\xE2\xE3\0"s, "αβγ", "Πωλήσεις", 1253}, {1253, "\xE1\xE2\xE3\0"s, "αβγ", "Größe", 65001},
      {1200, "\xB1\x03\0\0"s, "α", "Größe", 1200},        {65001, "α!\0"s, "α!", "Größe", 65001},
      {28591, "\xE4 5\0"s, "ä 5", "Größe", 28591},        {28591, "\xE4 5\0"s, "ä 5", "€ 5", 65001},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    SummaryInfo summary;
    // The code page stands behind the text that depends on it, so texts can't be decoded in the
    // order of the table. Each stored text has 4 bytes, and that length counts bytes in code page
    // 1200 too.
    REQUIRE(readSummary(summary, setOf({{4, longs({30, 4}) + c.stored}, {1, longs({2, c.codePage})}})));
    summary.SetTitle(c.added);
    REQUIRE(readSummary(summary, bytesOf(summary)));
    // The author was there before the title forced a new code page, so its bytes must have been
    // converted along with it.
    CHECK(summary.GetAuthor() == c.text);
    CHECK(summary.GetTitle() == c.added);
    CHECK(summary.GetSection(kFormat).GetCodePage() == c.codePageThen);
  }
}

TEST_CASE("What is unknown is written back as it was, what is cut short is left out") {
  const std::string title = longs({30, 4}) + "abc\0"s, unknown = longs({VT_UI8, 1, 2});
  // Each string is filled up to four bytes on its own, unlike the vector in the form test above,
  // where they follow each other directly. Both layouts have to be understood.
  const std::string filledOneByOne = longs({VT_VECTOR | VT_LPSTR, 2, 2, 'a', 2, 'b'});
  const std::string whole = setOf({{2, title}, {20, unknown}, {21, filledOneByOne}, {0, kNoNames}});
  auto cut = [](std::string bytes) {
    // Two bytes less damage only the last record, though the section's stated size is now too
    // large as well.
    return bytes.substr(0, bytes.size() - 2);
  };
  const std::string titleOnly = setOf({{2, title}, {0, kNoNames}});
  const struct {
    std::string stored, written;
  } cases[] = {
      {whole, whole},
      {cut(setOf({{2, title}, {3, title}})), titleOnly},
      {cut(setOf({{2, title}, {20, unknown}})), titleOnly},
      {setOf({{3, longs({30, 0xFFFFFFF0})}, {2, title}}), titleOnly},
      {setOf({{2, title}, {0, longs({0xFFFFFFFF, 9, 500})}}), titleOnly},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    SummaryInfo summary;
    REQUIRE(readSummary(summary, c.stored));
    CHECK(bytesOf(summary) == c.written);
  }
}

TEST_CASE("Many entries that point at one value get no more than the stream has") {
  constexpr uint32_t kCount = 1000, kSize = 100'000;
  // The section's size is given as 0 and the entries are read all the same.
  std::string bytes = header() + longs({0, kCount});
  // All offsets lead to the place right behind the table. One value takes 100,008 of the stream's
  // 108,064 bytes, so a second copy exceeds the limit; without it, 1000 entries would take about
  // 100 MB.
  for (uint32_t id = 2; id < kCount + 2; ++id) bytes += longs({id, 8 + 8 * kCount});
  bytes += longs({VT_BLOB, kSize}) + std::string(kSize, 'x');
  QMPropertySet set;
  REQUIRE(read(set, bytes));
  CHECK(set.GetSection(kFormat).properties.size() == 1);
}

TEST_CASE("A summary stays usable whatever was stored") {
  QMPropertySet foreign;
  foreign.GetSection(GUID{"D5CDD502-2E9C-101B-9397-08002B2CF9AE"}).SetText(15, "Company");
  const struct {
    std::string stored;
    bool isRead;
    size_t sections;
  } cases[] = {
      {"", false, 1},
      {header() + longs({100, 5}), false, 1},
      {bytesOf(foreign), true, 2},
      {setOf({}), true, 1},
      {setOf({{9, longs({VT_I4, 5})}, {10, longs({30, 0})}}), true, 1},
  };
  for (auto& c : cases) {
    SummaryInfo summary;
    CHECK(readSummary(summary, c.stored) == c.isRead);
    // Must work even after a failed reading, and with a revision stored as a number or an edit
    // time stored as text. Neither counts, so the first save gives revision 1.
    summary.RecordSave();
    CHECK(summary.GetRevision() == "1");
    CHECK(summary.GetTitle() == "");
    CHECK(summary.GetCreateTime() == kNoDate);
    CHECK(summary.GetCreateTimeText() == "");
    CHECK(summary.sections.size() == c.sections);
  }
}

TEST_CASE("A summary is stamped when it is created and saved") {
  // The application is not handed to the summary, which finds it by itself, so it has to exist
  // before RecordCreate.
  QMModuleApp app;
  app.applicationName = "Designer";
  SummaryInfo summary;
  QMPropertySection& section = summary.GetSection(kFormat);
  summary.RecordCreate();
  CHECK(summary.GetRevision() == "0");
  CHECK(summary.GetAppName() == "Designer");
  CHECK(section.GetNumber(SummaryInfo::PageCount) == 1);
  CHECK(summary.GetSaveTimeText() == "");
  summary.SetAuthor("Ada");
  summary.RecordSave();
  CHECK(summary.GetLastAuthor() == "Ada");
  CHECK(section.GetNumber(SummaryInfo::LastSaved) >= section.GetNumber(SummaryInfo::Created));
  std::vector<uint32_t> order;
  for (auto& property : section.properties) order.push_back(property.id);
  // This is the order in which the properties are kept: 13 comes before 12, and 17 is absent as no
  // thumbnail was set.
  CHECK(order == std::vector<uint32_t>{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 13, 12, 14, 15, 16, 18});

  section.SetNumber(SummaryInfo::Created, VT_FILETIME, *fileTime(SYSTEMTIME{2000, 1, 0, 1, 13, 5, 9}));
  CHECK(summary.GetCreateTime() == 2451544);
  CHECK(summary.GetCreateTimeText() == "1/1/2000 1:05:09 PM");

  // Only leading digits count, so "7b" goes on from 7; a text that doesn't begin with a digit
  // starts again at 1.
  for (auto [before, after] : {std::pair{"41", "42"}, {"7b", "8"}, {"draft", "1"}, {"-3", "1"}}) {
    section.SetText(SummaryInfo::Revision, before);
    summary.IncrementRevision();
    CHECK(summary.GetRevision() == after);
  }
  // Below 0: the clock was set back.
  for (auto [seconds, text] : {std::pair{50, "0 min"}, {90, "1 min"}, {-3600, "0 min"}, {7200, "120 min"}}) {
    // Without this the time recorded in the previous round would be added.
    section.Remove(SummaryInfo::EditTime);
    // For -3600 the unsigned product wraps round, and the subtraction then gives a start one hour
    // ahead.
    summary.StartEditClock(now() - uint64_t(int64_t(seconds)) * kSecond);
    CHECK(summary.GetEditTimeText() == text);
    summary.RecordSave();
    // Saving moves the clock's time into the property; counting both would turn 120 minutes into
    // 240.
    CHECK(summary.GetEditTimeText() == text);
  }
}

TEST_CASE("Another program reads the summary of a saved document") {
  TestFolder folder;
  auto notes = Notes::sample("Sales by region");
  SummaryInfo& summary = *notes->GetSummaryInfo();
  summary.SetAuthor("Ada");
  REQUIRE(!notes->DoSave(folder / "a.rpt", true));
  const std::string picture = longs({0xFFFFFFFF, 3}) + "and a metafile";
  summary.SetThumbnail(picture);
  // The second save, hence the revision number 2 expected below.
  REQUIRE(!notes->DoFileSave());
  const std::string seen = outputOf({"file", folder / "a.rpt"});
  for (const char* part :
       {"Code page: 1252", "Title: Sales by region", "Last Saved By: Ada", "Revision Number: 2"})
    CHECK_MESSAGE(seen.find(part) != std::string::npos, seen);

  notes = Notes::open(folder / "a.rpt");
  CHECK(notes->GetSummaryInfo()->GetThumbnail() == picture);
  notes->GetSummaryInfo()->SetThumbnail({});
  CHECK(notes->GetSummaryInfo()->GetThumbnail() == "");
}
