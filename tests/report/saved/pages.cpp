/*
 * Tests how fixed-width records are kept in pages, in memory and in a store, and found again by
 * number or by page and slot. Most cases append records that hold their own number, move pages out
 * to the store and read back, so a misplaced record shows as a wrong number. The rest feed in
 * hand-written page images and compaction plans, which must be refused when they don't add up, or
 * check the limits on memory, page count and loaded windows.
 */
#include <doctest/doctest.h>

#include "saved_report.h"
#include "support/hex.h"

using namespace vr;
using namespace vr::sample;

namespace {

RecordBytes bytesOfText(std::string_view text) {
  auto bytes = std::as_bytes(std::span(text));
  return {bytes.begin(), bytes.end()};
}
std::string hexOfRecord(const RecordBytes& bytes) {
  return hexOf({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// The order of the members matters: store is looked up in kinds, which must be built first.
struct Stores : Report {
  RecordKindMap kinds{source.GetSharedStorages()};
  DataStore& store = *kinds.FindStore(RecordKind::Record);
};

// Record n holds n in its first 4 bytes, so the array's width must be at least 4. Numbering goes
// on from the current count, also over several calls.
void appendNumbers(RecordArray& array, uint32_t count) {
  RecordBytes record(array.GetShape().width);
  while (count--) {
    const uint32_t number = array.GetRecordCount();
    std::memcpy(record.data(), &number, sizeof number);
    REQUIRE(array.AppendRecord(record) == 0);
  }
}

// Asks for 4 bytes, which is just the start of the record where the array is wider.
uint32_t numberAt(RecordArray& array, PageSlot at) {
  uint32_t number = 0;
  must(array.GetRecord(at, std::as_writable_bytes(std::span(&number, 1))));
  return number;
}

// A number, a text of 4 bytes, a number, a text of 3.
const RecordLayout kTwoTexts{{{6, 0, 3, FieldType::String}, {1, 0, 4, FieldType::String}}};
constexpr PageShape kNineBytes{RecordKind::Record, 9, 1000};

}  // namespace

// Moves come in threes: from, length, to. In the first case {5, 4, 3} pulls bytes 5 to 8 down to
// 3, making the record 7 wide, and {7, 0, 6} then cuts it to 6. Each text keeps its longest length
// plus the closing 0. The second move counts in the record as the first one left it.
TEST_CASE("A stored page has its texts cut to the longest") {
  struct {
    const char *records, *stored;
    std::vector<uint32_t> plan;
  } cases[] = {
      {"01 61 00 00 00 02 00 00 00  03 00 00 00 00 04 62 00 00",
       "01 61 00 02 00 00 03 00 00 04 62 00",
       {5, 4, 3, 7, 0, 6}},
      {"01 61 61 61 00 02 00 00 00  03 00 00 00 00 04 00 00 00",
       "01 61 61 61 00 02 00 03 00 00 00 00 04 00",
       {9, 0, 7}},
      // A text without its 0 leaves the whole page as it is.
      {"01 00 00 00 00 02 62 62 62  03 00 00 00 00 04 00 00 00",
       "01 00 00 00 00 02 62 62 62 03 00 00 00 00 04 00 00 00",
       {}},
  };
  Stores stores;
  for (auto& c : cases) {
    CAPTURE(c.records);
    const RecordBytes records = bytesOfText(bytesOfHex(c.records));
    RecordIndexPage page(kNineBytes, records);
    RecordIndexPage::Written written;
    REQUIRE(page.Write(stores.store, kTwoTexts, written) == 0);
    page.FinishWrite(stores.store, written);
    CHECK(page.GetPlan().GetMoves() == c.plan);
    // Once FinishWrite has run, the page can't be written a second time.
    CHECK(page.Write(stores.store, kTwoTexts, written) == error::recordPageNotWritten);

    // Both images begin with the same head, so the cut shows in the record bytes alone. ReadImage
    // gives them as stored for true and at full width for false.
    const std::string head = "02 00 02 00 00 00 09 00 00 00 E8 03 00 00 00 00 00 00 00 00 00 00 ";
    RecordBytes read;
    CHECK(page.ReadImage(true, read) == 0);
    CHECK(hexOfRecord(read) == head + c.stored);
    CHECK(page.ReadImage(false, read) == 0);
    CHECK(hexOfRecord(read) == head + hexOfRecord(records));
  }
}

TEST_CASE("Plans from a file are checked") {
  struct {
    std::vector<uint32_t> plan;
    uint32_t storedWidth;
    bool good;
  } cases[] = {
      {{5, 4, 3, 7, 0, 6}, 6, true},
      {{}, 0, true},  // not told: the full width
      {{}, 8, false},
      {{5, 4, 3}, 6, false},
      {{5, 4}, 7, false},
      {{5, 5, 3}, 7, false},            // past the end
      {{3, 6, 5}, 11, false},           // makes it longer
      {{0xFFFFFFFF, 10, 0}, 9, false},  // fits only when it wraps
      {{9, 0, 0}, 0, false},            // leaves nothing
  };
  // The last move must end at the stored width: {5, 4, 3} ends at 3 + 4 = 7, so a stored width of
  // 6 is refused. In the wrapping case 0xFFFFFFFF + 10 comes to 9 in 32 bits, which would pass for
  // the full width.
  for (auto& c : cases) CHECK(bool(CompactionPlan::From({1, c.storedWidth, 0, 0, c.plan}, 9)) == c.good);
}

TEST_CASE("Page images from a file are checked") {
  struct {
    const char *image, *records;  // none: refused
  } cases[] = {
      {"0200 02000000 01000000 E8030000 00000000 00000000 0A0B", "0A 0B"},
      {"0200 02000000 01000000 E8030000 02000000 01000000 0A0B", "0B 0A"},
      {"0200 02000000 01000000 E8030000 02000000 01000100 0A0B", nullptr},  // a slot twice
      {"0200 02000000 01000000 E8030000 02000000 00000200 0A0B", nullptr},
      {"0200 02000000 01000000 E8030000 01000000 00000000 0A0B", nullptr},
      {"0500 02000000 01000000 E8030000 00000000 00000000 0A0B", nullptr},
      {"0200 02000000 02000000 E8030000 00000000 00000000 0A0B", nullptr},
      {"0200 02000000 01000000 E8030000 00000000 00000000 0A", nullptr},
      {"0200 00000000 01000000 E8030000 00000000", nullptr},
      {"0200 FFFFFFFF 01000000 E8030000 00000000", nullptr},
  };
  Stores stores;
  for (auto& c : cases) {
    CAPTURE(c.image);
    RecordArray array({RecordKind::Record, 1, 1000}, 0, &stores.kinds);
    REQUIRE((array.AddPage(bytesOfText(bytesOfHex(c.image))) == 0) == bool(c.records));
    if (!c.records) continue;
    RecordBytes read(2);
    // Slot 0 goes to the first byte and slot 1 to the second, so the second image, with the same
    // record bytes in another slot order, reads swapped.
    for (uint16_t slot : {0, 1}) CHECK(array.GetRecord({0, slot}, std::span(read).subspan(slot)) == 0);
    CHECK(hexOfRecord(read) == c.records);
  }
}

TEST_CASE("A full buffer passes to its page, another is copied") {
  RecordBytes full(6), partly(4);
  partly.reserve(12);
  // The addresses are taken before the calls, which empty both vectors. Three records of 2 bytes
  // fill the first buffer exactly; the other holds 4 bytes in room for 12.
  const std::byte *fullBytes = full.data(), *partlyBytes = partly.data();
  CHECK(CreateRecordPage({RecordKind::Index, 2, 3}, full)->GetRecordPointer(0) == fullBytes);
  CHECK(CreateRecordPage({RecordKind::Index, 2, 3}, partly)->GetRecordPointer(0) != partlyBytes);
  CHECK(full.empty());
  CHECK(partly.empty());
}

TEST_CASE("Records are found by page and slot, and by number") {
  Stores stores;
  RecordArray array({RecordKind::Record, 8, 1000}, 0, &stores.kinds);
  appendNumbers(array, 2003);
  // Closing page 2 after 3 records makes number 2003 start page 3, so a number can't be located by
  // dividing by 1000. With true, the short last page does not count as partial.
  REQUIRE(array.ClosePage() == 0);
  CHECK_FALSE(array.HasPartialPages(true));
  CHECK(array.HasPartialPages(false));
  appendNumbers(array, 1002);

  struct {
    uint32_t number;
    PageSlot at;
  } cases[] = {{0, {0, 0}}, {999, {0, 999}}, {1000, {1, 0}}, {2002, {2, 2}}, {2003, {3, 0}}, {3004, {4, 1}}};
  for (bool spilled : {false, true}) {
    if (spilled) REQUIRE(array.WritePages() == 0);
    // Writing out leaves the 2 records of the last page in memory, 16 bytes; the closed page of 3
    // has gone to the store.
    CHECK(array.GetBytesInMemory() == (spilled ? 2 : 3005) * 8);
    for (auto& c : cases) {
      PageSlot at;
      CHECK(array.Locate(c.number, at) == 0);
      CHECK(at == c.at);
      CHECK(numberAt(array, at) == c.number);
    }
  }
  for (PageSlot nowhere : {PageSlot{2, 3}, {4, 2}, {5, 0}}) {
    CHECK(array.GetRecord(nowhere, {}) == error::arrayRecordNotRead);
    CHECK(QMGetCurrentError()->GetRootCode() == error::recordIndexOutOfRange);
  }
}

TEST_CASE("Fewer than 20 records are not worth a page") {
  Stores stores;
  RecordArray array({RecordKind::Record, 4, 1000}, 0, &stores.kinds), homeless(array.GetShape(), 0, nullptr);
  appendNumbers(array, 19);
  // With 19 records there is nothing worth writing, which is reported as a failure to free memory;
  // one more record is enough.
  CHECK(array.WritePages() == error::memoryFull);
  appendNumbers(array, 1);
  CHECK(array.WritePages() == 0);
  CHECK(array.GetTotalSize(true) == 18 + 20 * 6);
  CHECK(homeless.WritePages() == error::recordPagesNotWritten);
  CHECK(QMGetCurrentError()->GetRootCode() == error::noRecordKindMap);
}

TEST_CASE("An array refuses the page that no number could name") {
  RecordArray array({RecordKind::Record, 4, 1}, 0, nullptr);
  // One record fills a page here, so the append after these needs one page too many. Records
  // already held must stay readable after the refusal.
  appendNumbers(array, kMostPages);
  CHECK(array.AppendRecord(RecordBytes(4)) == error::arrayRecordNotAppended);
  CHECK(numberAt(array, {0xFFFE, 0}) == 0xFFFE);
}

TEST_CASE("There is room for many wide records, though few fit on a page") {
  RecordArray array({RecordKind::Record, 4, 1000}, 8, nullptr);
  appendNumbers(array, 500'000);
  // The limit of 8 bytes gives 2 records of 4. If later pages were as small, 65536 of them would
  // end at 131072 records, so pages must grow for 500000 to fit.
  CHECK(array.GetPageRecordCount(0) == 2);
  for (const uint32_t number : {0u, 16'384u, 131'070u, 499'999u}) {
    PageSlot at;
    REQUIRE(array.Locate(number, at) == 0);
    CHECK(numberAt(array, at) == number);
  }
}

TEST_CASE("An index keeps to its budget") {
  Stores stores;
  IndexArray index(RecordKind::Index, 1000, 16384, &stores.kinds);
  uint64_t most = 0;
  for (uint32_t i = 0; i < 30000; ++i) {
    must(index.AppendEntry(i * 3));
    most = std::max(most, index.GetBytesInMemory());
  }
  CHECK(most >= 16384);
  // 30000 entries of 4 bytes come to 120000, so pages must leave memory on the way. The peak may
  // pass the budget by 21 entries, up to 16468 bytes.
  CHECK(most <= 16384 + 21 * 4);
  uint32_t entry;
  for (uint32_t i : {29999, 0, 12345, 12344}) CHECK((index.GetEntry(i, entry) == 0 && entry == i * 3));
}

TEST_CASE("The size of a window") {
  struct {
    uint32_t pages, width;
    bool unsorted;
    uint32_t records;
  } cases[] = {{10, 100, false, 524}, {1, 40000, false, 1}, {3, 64, true, 1024}, {200, 2000, false, 5}};
  // In bytes the windows come to 52400, 40000, 65536 and 10000: many pages make them smaller, and
  // a wide record still gets a window.
  for (auto& c : cases) {
    RecordArray array({RecordKind::Record, c.width, 1}, 0, nullptr);
    array.SetUnsorted(c.unsorted);
    appendNumbers(array, c.pages);
    REQUIRE(array.Commit() == 0);
    CHECK(DSRecordPageTable(array).GetRecordsPerPage() == c.records);
  }
}

TEST_CASE("The window that was not used for longest makes room") {
  Stores stores;
  RecordArray array({RecordKind::Record, 4, 10}, 0, &stores.kinds);
  appendNumbers(array, 40);
  REQUIRE(array.FlushToStore() == 0);
  DSRecordPageTable table(array, {.pages = 3});
  const std::byte* record;
  // Page 0 is used again before 3 is asked for, which leaves 1 as the one unused for longest.
  for (uint16_t page : {0, 1, 2, 0, 3}) {
    REQUIRE(table.GetRecord({page, 9}, record) == 0);
    CHECK(valueAs<uint32_t>(record) == page * 10u + 9);
  }
  CHECK(table.IsLoaded(0));
  CHECK_FALSE(table.IsLoaded(1));
  CHECK(table.GetLoadedBytes() == 3 * 40);
}

TEST_CASE("Rewritten records come back in their slots, and leave the next page alone") {
  // The short texts let kTwoTexts cut a record from 9 bytes to 6, so the page takes 12 bytes in
  // the store. The new texts need the full 18, which must not run into the page written after it.
  const RecordBytes before =
      bytesOfText(bytesOfHex("01 61 00 00 00 02 00 00 00  03 00 00 00 00 04 62 00 00"));
  const RecordBytes after = bytesOfText(bytesOfHex("05 63 63 63 00 06 64 64 00  07 65 65 65 00 08 66 66 00"));
  const struct {
    bool stored;
    RecordLayout layout;
    SlotOrder order;
  } cases[] = {{false}, {true}, {true, {}, {1, 0}}, {true, kTwoTexts}, {true, kTwoTexts, {1, 0}}};
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Stores stores;
    RecordIndexPage page(kNineBytes, before), next(kNineBytes, before);
    for (RecordIndexPage* one : {&page, &next}) {
      if (!c.stored) continue;
      RecordIndexPage::Written written;
      must(one->Write(stores.store, c.layout, written));
      one->FinishWrite(stores.store, written);
      must(one->Arrange(c.order));
    }
    // A rewrite must supply the whole page; one record of two is refused.
    CHECK(page.RewriteRecords(std::span(after).first(9)) == error::notSupported);
    CHECK(page.RewriteRecords(after) == 0);
    RecordBytes read;
    CHECK((page.LoadRecords(read) == 0 && read == after));
    CHECK((next.LoadRecords(read) == 0 && read == before));
  }
}

TEST_CASE("Slots keep their records when a page is arranged for another order") {
  Stores stores;
  RecordArray array({RecordKind::Record, 4, 1000}, 0, &stores.kinds, {.bytes = 1});
  appendNumbers(array, 7);
  REQUIRE(array.FlushToStore() == 0);
  for (SlotOrder order : {SlotOrder{6, 5, 4, 3, 2, 1, 0}, {1, 2, 3, 4, 5, 6, 0}, {}}) {
    REQUIRE(array.ArrangePage(0, order) == 0);
    for (uint16_t slot = 0; slot < 7; ++slot) CHECK(numberAt(array, {0, slot}) == slot);
    // An order lists slots by place: in {1, 2, 3, 4, 5, 6, 0}, slot 1 comes first and slot 0 is at
    // place 6. Callers still ask by slot and notice no change.
    for (uint32_t place = 0; place < order.size(); ++place)
      CHECK(array.GetPage(0)->GetPlaceOf(order[place]) == place);
  }
  // Slot 5 appears twice and 6 is missing, so this is no order of the page.
  CHECK(array.ArrangePage(0, {0, 1, 2, 3, 4, 5, 5}) == error::recordIndexOutOfRange);
}
