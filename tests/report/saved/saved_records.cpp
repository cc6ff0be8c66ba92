/*
 * Tests sets of saved records in memory: how records are spread over pages, sorted page by page,
 * read back, and held while pages cannot be written. A test usually adds a set to a Report,
 * appends numbered records and reads them with readAll, which works out from the sequence number
 * what a record must hold and throws on a difference. Two tests use a MemoValueSet directly. Sets
 * of one Report share its source and the stores behind it.
 */
#include <doctest/doctest.h>
#include <sys/resource.h>

#include <csignal>
#include <numeric>

#include "report/saved/memo_values.h"
#include "saved_report.h"

using namespace vr;
using namespace vr::sample;

namespace {

// No file grows while it lives.
struct NoRoomForFiles {
  rlimit before;
  NoRoomForFiles() {
    // By default this signal ends the process at a write past the limit; ignored, it lets the
    // write fail with an error that can be reported.
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before);
    // The hard limit stays as it was, since without privileges the destructor could not raise a
    // lowered one again.
    const rlimit none{0, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &none);
  }
  ~NoRoomForFiles() { setrlimit(RLIMIT_FSIZE, &before); }
};

// What byNameAndAmount means, said without the set.
bool comesBefore(uint32_t a, uint32_t b) {
  auto key = [](uint32_t n) {
    // Amounts sort from high to low, hence the minus. A record without one gets 99, above the 0 to
    // -16 of the others, and comes last within its name. Records 0 and 101 are both "n0": 101 has
    // -3 and 0 has 99, so 101 comes first. The number itself settles ties.
    return std::tuple(nameOf(n), n % 11 ? -int(n * 31 % 17) : 99, n);
  };
  return key(a) < key(b);
}

}  // namespace

TEST_CASE("A page is full by count or by size") {
  // Of 600 bytes each, 873 records take 523,800 bytes and 874 would take 524,400, while 1000
  // records of 512 bytes take 512,000. With 873 to a page, record 2500 lies on page 2 at 2500 - 2
  // * 873 = 754.
  struct {
    SavedRecordsShape shape;
    uint32_t perPage;
    PageSlot record2500;
  } cases[] = {
      {{100}, 1000, {2, 500}},
      {{512}, 1000, {2, 500}},
      {{600}, 873, {2, 754}},
      {{64, 600}, 873, {2, 754}},  // the wider of the two decides for both
  };
  for (auto& c : cases) {
    Report report;
    SRSavedRecords& set = report.addFinished(c.shape, 2600);
    CHECK(set.GetLargestPage() == c.perPage);
    CHECK(set.HasIrregularPages() == (c.perPage != 1000));
    CHECK(set.GetBytesInMemory() == 0);
    PageSlot at;
    CHECK(set.MapRecordNumber(2500, false, at) == 0);
    CHECK(at == c.record2500);
    CHECK(std::ranges::is_sorted(readAll(set)));
  }
}

TEST_CASE("Only a finished set has an end") {
  Report report;
  SRSavedRecords& set = report.add(kFull);
  append(set, 5);
  DSRecordStore record;
  CHECK(set.ReadRecord(5, record) == error::savedDataRecordNotFound);
  REQUIRE(set.FinishReading() == 0);
  CHECK(set.ReadRecord(5, record) == 0);
  CHECK(record.endOfData);
  CHECK(set.ReadRecord(4, record) == 0);
  CHECK_FALSE(record.endOfData);
}

TEST_CASE("Each page is sorted by itself, also the one that is being filled") {
  Report report;
  SRSavedRecords& set = report.add(kFull, byNameAndAmount());
  // The totals are 300, 700 and 2300. The first two reads meet page 0 part full, so records are
  // appended to a page that was already read in sorted order; the last step crosses the ends of
  // two pages.
  for (uint32_t more : {300, 400, 1600}) {
    append(set, more);
    std::vector<uint32_t> expected(set.GetRecordCount());
    std::iota(expected.begin(), expected.end(), 0);
    for (size_t first = 0; first < expected.size(); first += 1000)
      std::sort(expected.begin() + first, expected.begin() + std::min(first + 1000, expected.size()),
                comesBefore);
    CHECK(readAll(set) == expected);
  }
  PageSlot at;
  CHECK(set.MapRecordNumber(0, false, at) == error::savedDataRecordNotFound);  // that takes a view
}

TEST_CASE("A page can be sorted anew without a record changing its slot") {
  Report report;
  SRSavedRecords& set = report.addFinished(kFull, 1500);
  SlotOrder slots;
  REQUIRE(set.SortPage(1, slots) == 0);
  CHECK(slots.empty());
  set.SetSortFields({SortField(kTriple, true)}, true);
  REQUIRE(set.SortPage(1, slots) == 0);
  CHECK(slots.size() == 500);
  // The triple grows with the record number, so descending order lists the 500 slots of page 1
  // backwards. The records stay in their slots, which is why readAll still gives ascending
  // numbers.
  CHECK(std::ranges::is_sorted(slots, std::greater()));
  CHECK(std::ranges::is_sorted(readAll(set)));
  CHECK(set.SortPage(2, slots) == error::savedPageNotSorted);

  for (uint16_t format : {CurrentFormat, OlderFormat}) {
    Report other;
    REQUIRE(other.open(report.saveSets(format)) == 0);
    CHECK(std::ranges::is_sorted(readAll(*other.sets[0])));
  }
}

TEST_CASE("Sets that are filled in turns share their stores") {
  Report report;
  SRSavedRecords &a = report.add(kFull), &b = report.add({700, 9, 2}, byNameAndAmount());
  for (int turn = 0; turn < 30; ++turn) {
    append(a, 70);
    append(b, 55);
  }
  CHECK(readAll(a).size() == 2100);
  report.sets.erase(report.sets.begin());
  CHECK(readAll(b).size() == 1650);
}

TEST_CASE("A memo that repeats the one before costs no bytes") {
  Report report;
  RecordKindMap kinds(report.source.GetSharedStorages());
  PageWriter writer;
  MemoValueSet memos(3, RecordKind::MemoEntry, RecordKind::MemoData, kinds, writer);
  CHECK(memos.GetEntries().GetShape().recordsPerPage == 284);
  std::vector<DSMemoValueBuffer> values(3);
  values[0].SetText("abc");
  REQUIRE(memos.Append(values) == 0);
  values.assign(3, DSMemoValueBuffer());
  for (auto& value : values) value.sameAsPrevious = true;
  REQUIRE(memos.Append(values) == 0);
  // Three lengths of 4 bytes and "abc" with its closing zero make 16. The second record adds
  // nothing.
  CHECK(kinds.FindStore(RecordKind::MemoData)->size() == 3 * 4 + 4);
  REQUIRE(memos.ReadRecord(1, values) == 0);
  REQUIRE(values[0].Load() == 0);
  CHECK(values[0].GetText() == "abc");
}

TEST_CASE("Large pictures lie on pages of few records, however many there are") {
  Report report;
  RecordKindMap kinds(report.source.GetSharedStorages());
  PageWriter writer;
  MemoValueSet memos(2, RecordKind::MemoEntry, RecordKind::MemoData, kinds, writer);
  memos.mostPageData = 1000;
  constexpr size_t kSame = SIZE_MAX;  // as the picture before
  // With 1000 bytes to a page, 400 + 300 + 200 fit on page 1 and another 300 do not. The third
  // record thus opens page 2 with a value that repeats one from page 1, and must still show those
  // 300 bytes.
  const struct {
    size_t sizes[2], shown[2];
  } records[] = {
      {{400, 0}, {400, 0}},          // page 1
      {{300, 200}, {300, 200}},      //
      {{kSame, 300}, {300, 300}},    // page 2
      {{700, 290}, {700, 290}},      // page 3
      {{kSame, kSame}, {700, 290}},  //
      {{1200, 5}, {1200, 5}},        // page 4, which one record fills
      {{1, kSame}, {1, 5}},          // page 5
  };
  std::vector<DSMemoValueBuffer> values;
  for (const auto& record : records) {
    values.assign(2, DSMemoValueBuffer());
    for (size_t i = 0; i < 2; ++i)
      if (record.sizes[i] == kSame)
        values[i].sameAsPrevious = true;
      else
        values[i].SetBlock(std::string(record.sizes[i], char(record.sizes[i])));
    REQUIRE(memos.Append(values) == 0);
  }
  REQUIRE(memos.Flush() == 0);
  CHECK(memos.GetEntries().GetPageCount() == 5);
  for (uint32_t number = 0; number < std::size(records); ++number) {
    CAPTURE(number);
    REQUIRE(memos.ReadRecord(number, values) == 0);
    for (size_t i = 0; i < 2; ++i) {
      REQUIRE(values[i].Load() == 0);
      const size_t size = records[number].shown[i];
      CHECK(values[i].GetBlock() == std::string(size, char(size)));
    }
  }
}

TEST_CASE("Formula records that come later follow the pages of the records") {
  struct {
    SavedRecordsShape shape;
    uint16_t formulaLength;
  } cases[] = {{kFull, 12}, {{600, 9}, 9}, {kPlain, 900}};  // the last would end its pages earlier by itself
  for (auto& c : cases) {
    Report report;
    SRSavedRecords& set = report.addFinished(c.shape, 2100, byNameAndAmount());
    REQUIRE(set.ResetFormulaRecords(c.formulaLength) == 0);
    CHECK(set.NeedsFormulaRecords());
    DSRecordStore record;
    CHECK(set.ReadRecord(0, record, SRSavedRecords::AllParts, true) == error::savedDataFormulaRecordNotRead);
    for (uint32_t i = 0; i < 2100; ++i) {
      // Records are read in the order of their sorted pages, and the formula records are appended
      // in that same order; the sequence number just read says which one to make.
      must(set.ReadRecord(i, record, SRSavedRecords::Record, true));
      fill(record, record.GetSequenceNumber(), set.GetShape());
      must(set.AppendFormulaRecord(record));
    }
    CHECK(set.AppendFormulaRecord(record) == error::laterFormulaRecordNotAppended);
    REQUIRE(set.FinishFormulaRecords() == 0);
    CHECK_FALSE(set.NeedsFormulaRecords());
    CHECK(readAll(set).size() == 2100);
  }
}

TEST_CASE("A set that is reset while its writer works starts afresh") {
  Report report;
  SRSavedRecords& set = report.add({2000, 9, 2});
  append(set, 3000);
  REQUIRE(set.ResetSavedRecords(kWithFormulas) == 0);
  // append numbers from the set's record count, so the reset must have brought it back to zero; a
  // record left from before would make readAll throw.
  append(set, 1001);
  CHECK(readAll(set).size() == 1001);
}

TEST_CASE("Pages that cannot be written stay in memory, up to a budget") {
  Report report;
  SRSavedRecords& set = report.add({8000});
  DSRecordStore record;
  ErrorCode failure;
  {
    NoRoomForFiles full;
    // The bound of 20000 records, 160 MB, ends the loop if the budget does not.
    while (!failure && set.GetRecordCount() < 20000) {
      fill(record, set.GetRecordCount(), set.GetShape());
      failure = set.AppendRecord(record);
    }
  }
  CHECK(failure == error::savedDataRecordNotAppended);
  CHECK(QMGetCurrentError()->HasCode(error::recordPageNotWritten));
  CHECK(set.GetBytesInMemory() > PageWriter::kUnwrittenBudget);
  CHECK(set.GetBytesInMemory() < PageWriter::kUnwrittenBudget + (3 << 20));
  // The refused record is not counted, so the count is also the number of records that must be
  // readable from memory.
  CHECK(readAll(set).size() == set.GetRecordCount());

  append(set, 1);  // there is room again
  REQUIRE(set.FinishReading() == 0);
  REQUIRE(set.FlushArrays() == 0);
  CHECK(set.GetBytesInMemory() == 0);
  CHECK(readAll(set).size() == set.GetRecordCount());
}
