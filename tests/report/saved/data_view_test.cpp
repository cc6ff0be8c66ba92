/*
 * Checks a sorted, filtered view of saved records against an order worked out independently. The
 * fixture fills a set and has the view build its pages; reads then merge the sorted pages step by
 * step. Saving and loading take the set first and the view second, because both share one stream.
 * Other cases make a comparison fail, damage the saved bytes and check the texts of progress
 * dialogs.
 */
#include "report/saved/data_view.h"

#include <doctest/doctest.h>

#include "report/saved/read_progress.h"
#include "saved_report.h"

using namespace vr;
using namespace vr::sample;

namespace {

using Numbers = std::vector<uint32_t>;

struct ViewedSource : Source {
  using Source::Source;
  SRSavedRecords* GetSavedRecords(bool) override { return set.get(); }
  // Lets comparesLeft calls succeed and fails the next one: with 50, the 51st. The failing call
  // leaves the counter at -1, which moves away from 0, so later calls compare normally.
  ErrorCode compare(const SortField& field, const void* a, const void* b, int& order) override {
    return comparesLeft-- == 0 ? QMSetError(error::notSupported) : Source::compare(field, a, b, order);
  }
  Ref<SRSavedRecords> set;
  int64_t comparesLeft = -1;
};

struct Viewed : Report {
  ViewedSource viewed{*view, DSDataSourceParameters(&document())};
  DSDataView shown{viewed};

  void fill(uint32_t count, SortFieldList order = byNameAndAmount()) {
    viewed.set = CreateSavedRecords(kFull, viewed);
    viewed.set->SetSortFields(std::move(order), true);
    append(*viewed.set, count);
    must(viewed.set->FinishReading());
    must(shown.BuildPages());
  }
  // Decides for every position, so an earlier filter is fully replaced. i is a place in the set
  // and natural[i] the record number found there; the two may differ.
  void includeMultiplesOf(uint32_t n) {
    const Numbers natural = readAll(*viewed.set);
    for (uint32_t i = 0; i < natural.size(); ++i) must(natural[i] % n ? shown.Exclude(i) : shown.Include(i));
  }
  // Rebuilds the expected record from the sequence number read, so the result vouches for contents
  // as well as order.
  Numbers read(uint32_t most = UINT32_MAX, bool inFilterOrder = false) {
    Numbers numbers;
    DSRecordStore record, expected;
    for (uint32_t i = 0; i < std::min(most, shown.GetRecordCount()); ++i) {
      must(shown.GetRecord(i, record, SRSavedRecords::AllParts, inFilterOrder));
      sample::fill(expected, numbers.emplace_back(record.GetSequenceNumber()), kFull);
      if (record.record != expected.record || record.formulas != expected.formulas) FAIL("record " << i);
    }
    return numbers;
  }

  // The target storage stands in as the document's root during the write. Copy puts the former
  // root back afterwards; otherwise the report goes on with the storage just written.
  File save(uint16_t format = CurrentFormat, Saving how = Saving::Move) {
    File file{{}, how == Saving::InPlace ? document().rootStorage : newStorage(), format};
    SaveScope scope;
    const ComPtr<IStorage> before = std::exchange(document().rootStorage, file.storage);
    auto both = [&](QMTSLVStream& stream) {
      if (auto e = viewed.set->Save(stream, scope)) return e;
      if (auto e = shown.Save(stream, scope)) return e;
      return viewed.GetStreamTable()->CloseAll();
    };
    must(write(file.header, both, format));
    how == Saving::Copy ? void(document().rootStorage = before) : scope.adopt();
    return file;
  }
  // Works on a copy of the storage, so one File can be opened again. The view is prepared after
  // both parts are loaded.
  ErrorCode open(const File& file) {
    document().rootStorage = file.copy().storage;
    viewed.set = makeRef<SRSavedRecords>(viewed);
    return Report::read(file.header, [&](QMTSLVStream& stream) {
      stream.SaveFormat = file.format;
      if (auto e = viewed.set->LoadTSLV(stream)) return e;
      if (auto e = shown.LoadTSLV(stream)) return e;
      return shown.Prepare();
    });
  }
};

// By name, then by amount downwards with nulls last, then as they were read.
Numbers sorted(uint32_t count, uint32_t step = 1) {
  Numbers numbers;
  for (uint32_t n = 0; n < count; n += step) numbers.push_back(n);
  // Amounts are negated to sort downwards: n = 1 gives 31 % 17 = 14, so -14, and n = 2 gives -11.
  // Multiples of 11 have no amount; their 1 is above every negated amount and puts them last.
  std::ranges::stable_sort(numbers, {},
                           [](uint32_t n) { return std::pair(nameOf(n), n % 11 ? -int(n * 31 % 17) : 1); });
  return numbers;
}

bool hasViewStreams(const File& file) {
  return std::ranges::any_of(file.streams(), [](auto& name) { return name.starts_with("DataView"); });
}

}  // namespace

TEST_CASE_FIXTURE(Viewed, "Pages are merged only as far as they are read") {
  fill(5500);
  CHECK(read(10).size() == 10);
  CHECK(shown.GetMergedCount() == 10);
  CHECK(read() == sorted(5500));
  CHECK(read() == sorted(5500));
  DSRecordStore record;
  CHECK(shown.GetRecord(5500, record) == error::recordIndexOutOfRange);
}

TEST_CASE_FIXTURE(Viewed, "New sort fields sort each page again; a single page needs no merge") {
  uint32_t count = 0;
  SUBCASE("one page") {
    count = 900;
  }
  SUBCASE("three") {
    count = 2900;
  }
  fill(count, {SortField(kNote)});
  viewed.set->SetSortFields(byNameAndAmount(), true);
  for (uint16_t page = 0; page < viewed.set->GetPageCount(); ++page) must(shown.SortPage(page));
  CHECK(read() == sorted(count));
  // A single page of 900 counts nothing as merged, while 2900 records end with all 2900 merged.
  CHECK(shown.GetMergedCount() == (count > 1000 ? count : 0));
  Viewed again;
  must(again.open(save()));
  CHECK(again.read() == sorted(count));
}

TEST_CASE_FIXTURE(Viewed, "A filter leaves records out, sorted or not, and may change") {
  fill(3100);
  includeMultiplesOf(3);
  CHECK(read() == sorted(3100, 3));
  Numbers natural = readAll(*viewed.set);
  CHECK(shown.IsIncluded(7) == (natural[7] % 3 == 0));
  std::erase_if(natural, [](uint32_t n) { return n % 3; });
  CHECK(read(UINT32_MAX, true) == natural);
  // Leaves 0, 1500 and 3000. The order merged under the former filter must not survive the change.
  includeMultiplesOf(1500);
  CHECK(read() == sorted(3100, 1500));
  CHECK(shown.Include(3100) == error::notSupported);
  shown.DropFilterAndOrder();
  CHECK(read() == sorted(3100));
}

TEST_CASE_FIXTURE(Viewed, "A failure in the merge loses no record") {
  fill(4000);
  DSRecordStore record;
  // The last record needs the whole merge, so the failures fall at different depths of it.
  for (int64_t left : {0, 1, 50, 700}) {
    viewed.comparesLeft = left;
    CHECK(shown.GetRecord(3999, record) == error::notSupported);
  }
  CHECK(read() == sorted(4000));
}

TEST_CASE("Filter and order come back from the file, and an unfinished merge goes on") {
  for (uint32_t step : {1, 2}) {
    for (uint32_t merged : {0u, 777u, 36000u / step}) {
      CAPTURE(step);
      CAPTURE(merged);
      Viewed first, second, third;
      first.fill(36000);
      if (step > 1) first.includeMultiplesOf(step);
      first.read(merged);
      must(second.open(first.save()));
      CHECK(second.shown.GetMergedCount() == merged);
      second.read(1000);
      must(third.open(second.save(CurrentFormat, Saving::InPlace)));
      // Reading 1000 brings a merge of 0 or 777 up to 1000 but leaves a finished one at 36000 or
      // 18000.
      CHECK(third.shown.GetMergedCount() == std::max(merged, 1000u));
      for (Viewed* one : {&first, &second, &third}) CHECK(one->read() == sorted(36000, step));
    }
  }
}

TEST_CASE_FIXTURE(Viewed, "A copy leaves the view as it was; the older format stores none") {
  Viewed first;
  first.fill(2500);
  first.includeMultiplesOf(2);
  first.read();
  must(open(first.save()));
  CHECK(hasViewStreams(save(CurrentFormat, Saving::Copy)));
  CHECK(read() == sorted(2500, 2));
  // Saves into the storage the report was opened with, so no view streams may be left over there.
  CHECK_FALSE(hasViewStreams(save(OlderFormat, Saving::InPlace)));
  CHECK(read() == sorted(2500, 2));
}

TEST_CASE("A damaged view is refused, or shows the right records") {
  Viewed first;
  first.fill(2100);
  first.includeMultiplesOf(2);
  first.read(300);
  const File whole = first.save();
  for (size_t back = 1; back < 185; ++back) {  // the record of the view is the last
    CAPTURE(back);
    File damaged = whole;
    damaged.header[damaged.header.size() - back] ^= 0x11;
    Viewed opened;
    DSRecordStore record;
    // With the filter, 1050 records are shown and 1049 is the last. A refusal, on opening or on
    // reading, is an accepted outcome.
    if (opened.open(damaged) || opened.shown.GetRecord(1049, record)) continue;
    // Without a filter, as from a later program, all are shown.
    CHECK(record.GetSequenceNumber() == sorted(2100, opened.shown.GetFilter() ? 2 : 1)[1049]);
  }
}

TEST_CASE("Dialogs show pages and percentages") {
  struct Dialog : ProgressDialog {
    void SetLine(Line, const std::string& text) override { shown += text + ";"; }
    std::string shown;
  } dialog;
  ExportProgressListener exporting(&dialog);
  // The expected texts fit read + 1 out of total: 9 of 10 gives 100, 199 of 100 is held at 100,
  // and 99999999 gives 25. A total of 0 shows nothing.
  for (auto [read, total] : {std::pair(0u, 0u), {9, 10}, {199, 100}, {99999999, 400000000}})
    exporting.OnRecordProgress(read, total);
  PrintProgressListener printing(&dialog);
  printing.OnGeneratingPage(3);
  printing.OnPrintingCopy(2);
  CHECK(dialog.shown == "100;100;25;Generating Page 3;Copy:  2;");
}
