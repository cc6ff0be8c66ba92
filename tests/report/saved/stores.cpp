/*
 * Runs the storage behind a report's saved data through its paces: spill streams, temporary stores
 * shared through a cache, record kinds mapped onto those stores, and named streams counted by use.
 * It also checks the bytes of stream descriptors and block records, and the text for the moment of
 * reading. The storage cases build a Report of their own and take the storage objects from it, so
 * nothing carries over between them. Resource limits, a signal handler and the default formats
 * belong to the whole process, so the cases that change them put them back before they end.
 */
#include <doctest/doctest.h>
#include <sys/resource.h>

#include <csignal>

#include "framework/base/date.h"
#include "report/formats/default_formats.h"
#include "report/saved/reading_moment.h"
#include "report/saved/spill_storage.h"
#include "saved_report.h"
#include "support/stored.h"

using namespace vr;
using namespace vr::sample;
using Mode = NamedStreamRegistry::Mode;
using Destroy = NamedStreamRegistry::Destroy;

TEST_CASE("Spilled streams are numbered, and go when that is asked for") {
  Report report;
  SpillStorage& spill = *report.document().GetSpillStorage();
  // A subreport's document hands out the very same spill storage, so stream numbers run on across
  // the main report and its subreports.
  CHECK(addSubreport(report.document()).GetDocument()->GetSpillStorage() == &spill);
  auto open = [&] {
    // The cast is unchecked and fits only because inStorage is set; with empty options Open yields
    // a QMFile instead, as the next case relies on.
    return static_cast<QMOleStreamFile*>(spill.Open({.inStorage = true}));
  };

  QMOleStreamFile* first = open();
  CHECK(first->GetStreamName() == " 1");
  CHECK(spill.CloseStream(first, true));
  CHECK_FALSE(spill.CloseStream(first, true));
  QMOleStreamFile* second = open();
  CHECK(second->GetStreamName() == " 2");
  CHECK(spill.CloseStream(second, false));
  // The flag given to CloseStream decided this: stream 1 was closed with true and is gone, stream
  // 2 with false and can be opened again by its number.
  CHECK_FALSE(spill.OpenStreamFile(1, CFile::shareExclusive, ""));
  CHECK(spill.OpenStreamFile(2, CFile::shareExclusive, ""));
  CHECK(spill.Open({.inStorage = true}));  // stays open until the report ends
}

TEST_CASE("A plain spill file has no name on the disk") {
  Report report;
  SpillStorage& spill = *report.document().GetSpillStorage();
  auto* file = static_cast<QMFile*>(spill.Open({}));
  // The file is open and has a path, yet nothing is found there; writing to it works all the same.
  CHECK_FALSE(QMFileExists(file->GetPath()));
  CHECK(file->Write("abc", 3) == 0);
  CHECK(spill.CloseStream(file, true));
}

TEST_CASE("A store is shared by kind and id until its last user lets go") {
  Report report;
  TempStorageCache& cache = *report.source.GetSharedStorages();
  for (StoreKind kind : {StoreKind::Record, StoreKind::MemoData}) {
    uint64_t end, offset;
    // Acquire reports the store's present length through its second argument, and makes the caller
    // one more user who has to Release.
    auto store = cache.Acquire(kind, end);
    REQUIRE(store->append(std::as_bytes(std::span("abcd", 4)), offset) == 0);
    // Overwriting inside what was appended does not lengthen the store, which is why the next
    // Acquire still reports 4.
    REQUIRE(store->writeAt(1, std::as_bytes(std::span("X", 1))) == 0);
    CHECK(cache.Acquire(kind, end) == store);
    CHECK(end == 4);
    CHECK(cache.Acquire(kind, end, 7) != store);

    std::string read(4, ' ');
    // Two users acquired this store. The first Release leaves it readable, the second ends it, and
    // a third is refused.
    CHECK(cache.Release(*store, true));
    CHECK(store->readAt(0, std::as_writable_bytes(std::span(read))) == 0);
    CHECK(read == "aXcd");
    // Four bytes from offset 1 would need a fifth byte; the read fails as a whole and is not cut
    // short.
    CHECK(store->readAt(1, std::as_writable_bytes(std::span(read))) == error::endOfFile);
    CHECK(cache.Release(*store, true));
    CHECK_FALSE(cache.Release(*store, true));
    // The shared pointer keeps the object alive after the last Release, but its contents are gone
    // and reading gives an error.
    CHECK(store->readAt(0, std::as_writable_bytes(std::span(read))) == error::noStoreForRecordKind);
  }
}

TEST_CASE("What was appended last is read like what lies in the file") {
  Report report;
  uint64_t end, offset;
  auto store = report.source.GetSharedStorages()->Acquire(StoreKind::Record, end);
  std::string written;
  // The pieces start at 0, 40000, 60000, 70000 and 270000. Their letters follow from the start
  // modulo 23, here a, d, q, l and d, so neighbours differ and a misplaced read shows.
  for (const size_t size : {40'000, 20'000, 10'000, 200'000, 3}) {
    const std::string piece(size, char('a' + written.size() % 23));
    REQUIRE(store->append(std::as_bytes(std::span(piece)), offset) == 0);
    CHECK(offset == written.size());
    written += piece;
    CHECK(store->size() == written.size());
    // Reads the whole, the second half and the last three bytes, so that a read may span several
    // pieces or stay within the newest. Starting one byte later with the same length must pass the
    // end.
    for (const size_t from : {size_t(0), written.size() / 2, written.size() - 3}) {
      std::string read(written.size() - from, ' ');
      CHECK(store->readAt(from, std::as_writable_bytes(std::span(read))) == 0);
      CHECK((read == written.substr(from)));
      CHECK(store->readAt(from + 1, std::as_writable_bytes(std::span(read))) == error::endOfFile);
    }
  }
}

TEST_CASE("A store goes on in memory where its disk is full") {
  Report report;
  rlimit usual{};
  REQUIRE(getrlimit(RLIMIT_FSIZE, &usual) == 0);
  // By default this signal ends the process when a file outgrows its limit; ignored, it lets the
  // write fail with an error that the store can handle.
  const auto beforeSignal = signal(SIGXFSZ, SIG_IGN);
  // The totals are 40000, 110000, 120000, 170000 and more, so the fourth piece is the one that
  // crosses the limit. The hard limit stays as it was, or the soft one could not be raised again.
  const rlimit small{.rlim_cur = 150'000, .rlim_max = usual.rlim_max};
  REQUIRE(setrlimit(RLIMIT_FSIZE, &small) == 0);
  for (const StoreKind kind : {StoreKind::Record, StoreKind::MemoData}) {
    uint64_t end, offset;
    auto store = report.source.GetSharedStorages()->Acquire(kind, end);
    std::string written, read;
    for (const size_t size : {40'000, 70'000, 10'000, 50'000, 200'000, 3}) {
      written += std::string(size, char('a' + written.size() % 23));
      const std::string_view piece = std::string_view(written).substr(written.size() - size);
      // CHECK and not REQUIRE, since a failure here must still reach the lines that restore the
      // limit and the signal.
      CHECK(store->append(std::as_bytes(std::span(piece)), offset) == 0);
      read.resize(written.size());
      CHECK(store->readAt(0, std::as_writable_bytes(std::span(read))) == 0);
      CHECK((read == written));
    }
  }
  setrlimit(RLIMIT_FSIZE, &usual);
  signal(SIGXFSZ, beforeSignal);
}

TEST_CASE("Who gets no store for records is told why") {
  Report report;
  RecordKindMap kinds(report.source.GetSharedStorages());
  std::shared_ptr<DataStore> store;
  rlimit usual{};
  REQUIRE(getrlimit(RLIMIT_NOFILE, &usual) == 0);
  // With a limit of 0 no further descriptor can be opened, while those already open go on working.
  const rlimit none{.rlim_cur = 0, .rlim_max = usual.rlim_max};
  REQUIRE(setrlimit(RLIMIT_NOFILE, &none) == 0);
  // The result is kept and judged after the limit is back, so that the checks themselves do not
  // run without descriptors.
  const ErrorCode failure = kinds.EnsureStore(RecordKind::Record, store);
  setrlimit(RLIMIT_NOFILE, &usual);
  CHECK(failure == error::noStoreForRecordKind);
  // The returned code is the general one; the cause is found in the current error. The failure
  // leaves nothing behind, as the same map then provides a store.
  CHECK(QMGetCurrentError()->HasCode(error::tooManyOpenFiles));
  CHECK(kinds.EnsureStore(RecordKind::Record, store) == 0);
}

TEST_CASE("After rekeying, records get new stores and totals keep theirs") {
  Report report;
  TempStorageCache& cache = *report.source.GetSharedStorages();
  uint64_t end;
  auto records = cache.Acquire(StoreKind::Record, end), totals = cache.Acquire(StoreKind::Totals, end);
  cache.RekeyEntries();
  CHECK(cache.Acquire(StoreKind::Record, end) != records);
  CHECK(cache.Acquire(StoreKind::Totals, end) == totals);
}

TEST_CASE("Memo entries share the store of their records") {
  Report report;
  RecordKindMap kinds(report.source.GetSharedStorages());
  // Removing MemoEntry does not end the store, because Record still uses it; it ends when Record
  // is removed as well.
  auto records = kinds.FindStore(RecordKind::MemoEntry);
  kinds.Remove(RecordKind::MemoEntry);
  CHECK(kinds.FindStore(RecordKind::Record) == records);
  CHECK(kinds.FindStore(RecordKind::MemoEntry2) == kinds.FindStore(RecordKind::Formula));
  uint64_t end;
  CHECK(kinds.FindStore(RecordKind::MemoData2) ==
        report.source.GetSharedStorages()->Acquire(StoreKind::Other, end));
  kinds.Remove(RecordKind::Record);
  // An ended store refuses even a read of no bytes.
  CHECK(records->readAt(0, {}) == error::noStoreForRecordKind);
}

TEST_CASE("A name has one new id for each save, and its stream goes with the last use") {
  Report report;
  NamedStreamRegistry& streams = *report.source.GetStreamTable();
  report.document().nextStreamId = 5;
  // With true, the numbers 1 and 2 get the same id for the name, 5 from the document's counter.
  // With false, 2 gets an id of its own, 6, which outlasts CloseAll, whereas the next request with
  // true draws 7.
  CHECK(streams.GetStreamId(1, "A", true) == 5);
  CHECK(streams.GetStreamId(2, "A", true) == 5);
  CHECK(streams.GetStreamId(2, "A", false) == 6);
  // Counting a use creates no stream, so reading fails until Create. Two uses need two closings
  // with WhenSafe: after the first the stream can still be read, after the second it no longer
  // exists, and a third gives notSupported.
  streams.AddUse(5, "A");
  streams.AddUse(5, "A");
  CHECK_FALSE(streams.Open(5, "A", Mode::Read));
  QMOleStreamFile* written = streams.Open(5, "A", Mode::Create);
  REQUIRE(written);
  CHECK(streams.Open(5, "A", Mode::Create) == written);

  CHECK(streams.CloseAll() == 0);
  CHECK(streams.GetStreamId(0, "A", true) == 7);
  CHECK(streams.GetStreamId(2, "A", false) == 6);
  CHECK(streams.Close(5, "A", Destroy::WhenSafe) == 0);
  CHECK(streams.Open(5, "A", Mode::Read));
  CHECK(streams.Close(5, "A", Destroy::WhenSafe) == 0);
  CHECK_FALSE(report.document().StreamExists(5, "A"));
  CHECK(streams.Close(5, "A", Destroy::WhenSafe) == error::notSupported);
}

TEST_CASE("Descriptors and block records") {
  const StreamDescriptor descriptor{7, "Ab", Layout::Blocked, 0x10, 0x20};
  const std::string bytes = stored::asRecords([&](auto& s) { return descriptor.SaveTSLV(s); });
  // The id 7 is written as 00 00 00 07, highest byte first, the name as 41 62 with a closing 00,
  // and the last eight bytes are 0x10 and 0x20.
  CHECK(hexOf(bytes) == "60 73 07 01 11 00 00 00 07 41 62 00 08 00 00 00 00 10 00 00 00 20");
  StreamDescriptor read;
  CHECK(stored::fromRecords(bytes, [&](auto& s) { return read.ReadTSLV(s); }) == 0);
  CHECK(read == descriptor);
  CHECK(stored::fromRecords(bytesOfHex("60 73 07 02 00"), [&](auto& s) { return read.ReadTSLV(s); }) ==
        14598);

  const BlockRecord block{2, 3, 4, 5, {6}};
  const std::string blockBytes = stored::asRecords([&](auto& s) { return block.SaveTSLV(s); });
  // The four numbers take four bytes each; the list follows as a count in two bytes, 00 01, and
  // its one element 6.
  CHECK(hexOf(blockBytes) ==
        "E0 6D 08 00 00 00 00 16 00 00 00 02 00 00 00 03 00 00 00 04 00 00 00 05 00 01 00 00 00 06");
  BlockRecord other;
  CHECK(stored::fromRecords(blockBytes, [&](auto& s) { return other.ReadTSLV(s); }) == 0);
  CHECK(other == block);
  CHECK(stored::fromRecords(bytes, [&](auto& s) { return other.ReadTSLV(s); }) == 14594);
}

TEST_CASE("The time of saved data has no seconds") {
  std::string text = "old";
  // The 59 seconds are dropped and not rounded up to 10:06, and the former text is replaced.
  FormatSavedDataTime(QMGetToday(), QMTimeToSeconds(10, 5, 59), text);
  CHECK(text.starts_with("Today  10:05"));
  CHECK(text.find("59") == text.npos);
  FormatSavedDataTime(QMDateToDayNumber(1999, 12, 31), QMTimeToSeconds(10, 5, 0), text);
  CHECK(text.find("31") < text.find("  10:05"));
  CHECK(text.find("  10:05") != text.npos);

  // Stores a default date format without the day, to show that the moment of reading still names
  // the 31st. The defaults are shared by the process, so they are released afterwards.
  RDDefaultFieldFormats& defaults = RDDefaultFieldFormats::GetInstance();
  RDFieldFormat march = *defaults.GetFormatForValueType(FieldType::Date);
  march.common.edit().useSystemDefaults = false;
  march.date.edit().dayType = vrNoDay;
  defaults.StoreDefault(march, FieldType::Date);
  CHECK(FormatReadingMoment(QMDateToDayNumber(1999, 12, 31), QMTimeToSeconds(10, 5, 0)).find("31") !=
        std::string::npos);
  RDDefaultFieldFormats::ReleaseInstance();
}
