/*
 * Holds totals that have left memory against totals kept in memory, and pins down the bytes that
 * they are stored as. Sales gives a small report with two group levels, and everythingOf writes
 * what a totaller tells of it into one string, so two totallers agree when their strings do.
 * Stored saves the totals of two groups to a memory file; the tests then change bytes of a copy
 * and load it again. The remaining cases pack summaries alone, read compressed totals, and spill
 * with and without shared temporary storage.
 */
#include "engine/totals/spill/spilled_totaller.h"
#include "engine/totals/spill/summary_packing.h"
#include "engine/totals/totalled.h"
#include "framework/base/text.h"
#include "framework/files/implode.h"
#include "support/hex.h"

using namespace vr;
using enum FieldType;

namespace {

// The amounts are powers of two, so a sum tells which rows went into it: 7 is 1 + 2 + 4, the three
// rows of A.
constexpr const char* kRows =
    "VALUES ('A', 'x', 1), ('A', 'x', 2), ('A', 'y', 4), ('B', 'x', 8), ('C', 'x', 16)";

// Two levels of groups, with sums.
struct Sales : Totalled {
  explicit Sales(const std::string& rows = kRows)
      : Totalled(rows, {{"Outer", String}, {"Inner", String}, {"Amount", Currency}}) {
    groupBy("Outer");
    groupBy("Inner");
    // Level 0 is the whole report, 1 is Outer, 2 is Inner. Adding them in this order makes the
    // level of a group the index of its sum.
    for (uint16_t level : {0, 1, 2}) sums.push_back(&total(level, {&column("Amount")}));
  }
  std::vector<RDSummaryFieldDefinition*> sums;
};

// All groups with their names, records and sums, and what each record knows of its place.
std::string everythingOf(Sales& report, DSTotallerBase& totaller) {
  std::string all;
  std::function<void(const SubtotalHandle&)> tell = [&](const SubtotalHandle& group) {
    // A@0+3=7 is a group A that begins at sorted record 0, has 3 records and sums to 7.
    all += report.name(group) + "@" + std::to_string(group->GetFirstSortedIndex()) + "+" +
           std::to_string(group->GetRecordCount()) + "=" +
           report.shown(group, *report.sums[group->GetLevel()]);
    // A comma says that another group of this level follows in the same parent, a full stop that
    // this was the last. The whole report has no siblings and is not asked.
    all += group->GetLevel() && totaller.HasNextGroup(group->GetFirstSortedIndex(), group->GetLevel()) ? ", "
                                                                                                       : ". ";
    for (auto& child : report.children(*group)) tell(child);
  };
  SubtotalHandle whole;
  must(totaller.FindSubtotal({}, whole));
  if (whole) tell(whole);
  DSRecordStore record(&report.source());
  // Goes one past the last record on purpose: that position has to report endOfData. If it did
  // not, its entry would spoil the string.
  for (uint32_t i = 0, position; i <= totaller.GetRecordCount(); ++i) {
    must(totaller.PositionRecord(i, position, record));
    if (record.endOfData) break;
    // Levels appear only at the edges of groups: 2<2>1 is a record that starts an Inner group and
    // ends its Outer group.
    all += std::to_string(position) +
           (record.startsGroup ? "<" + std::to_string(record.GetStartLevel()) : "") +
           (record.endsGroup ? ">" + std::to_string(record.GetEndLevel()) : "") + " ";
  }
  return all + std::to_string(totaller.GetSubtotalCount());
}

}  // namespace

TEST_CASE("While records arrive, groups that have left memory answer as those that have not") {
  Sales report;
  Ref<DSTotallerInfo> info = report.info();
  DSTotaller::Slot spilled;
  must(DSTotaller::Create(spilled, *info, true, report.source()));
  // Without this check the test could end up comparing memory with memory.
  REQUIRE(dynamic_cast<DSSpilledTotaller*>(spilled.get()));
  DSTotaller inMemory(*info, report.source());
  must(inMemory.Init());

  DSRecordStore record(&report.source());
  std::string all = everythingOf(report, inMemory);
  CHECK(everythingOf(report, *spilled) == all);
  for (uint32_t i = 0; i < 5; ++i) {
    for (DSTotallerBase* totaller : {&*spilled, static_cast<DSTotallerBase*>(&inMemory)}) {
      // Read again for each totaller, so that neither gets a record that the other has handled.
      must(report.source().ReadStoredRecord(i, record));
      must(totaller->AddRecord(record));
    }
    all = everythingOf(report, inMemory);
    CHECK(everythingOf(report, *spilled) == all);
  }
  DSTotaller::Slot copy;
  CHECK(spilled->CreateSpilledCopy(copy, nullptr, nullptr) == error::notSupported);
  must(spilled->FinishTotals());
  must(inMemory.FinishTotals());
  all = everythingOf(report, inMemory);
  CHECK(everythingOf(report, *spilled) == all);
  // A fixed text, since two totallers that err alike would still agree. The 8 at the end counts
  // the report, 3 Outer groups and 4 Inner ones.
  CHECK(all ==
        "@0+5=31. A@0+3=7, x@0+2=3, y@2+1=4. B@3+1=8, x@3+1=8. C@4+1=16. x@4+1=16. 0<0 1>2 2<2>1 3<1>1 4<1>0 "
        "8");
  CHECK(spilled->FinishTotals() == error::notSupported);
}

TEST_CASE("Results take as few bytes as they can") {
  struct Case {
    FieldType column;
    VRSummaryType operation;
    ValueBytes result;
    const char* packed;
  };
  // The first byte tells the form of what follows. Counts and sums get shorter where nothing is
  // lost: 700 is 0x02BC and fits two bytes, 70000 needs four; 0.5 is exact as a float, 0.1 is not.
  // Zero and null need nothing more. The date 258 would fit two bytes as well but takes four, and
  // an empty text keeps its terminator, which sets it apart from null.
  const Case cases[] = {
      {Int32s, vrSTCount, ValueBytes::Of(70000u), "00 70 11 01 00"},
      {Int32s, vrSTCount, ValueBytes::Of(700u), "03 BC 02"},
      {Int32s, vrSTCount, ValueBytes::Of(0u), "02"},
      {Currency, vrSTSum, ValueBytes::Of(0.1), "00 9A 99 99 99 99 99 B9 3F"},
      {Currency, vrSTSum, ValueBytes::Of(0.5), "03 00 00 00 3F"},
      {Currency, vrSTSum, ValueBytes::Of(1e300), "00 9C 75 00 88 3C E4 37 7E"},
      {Currency, vrSTSum, ValueBytes::Of(0.0), "02"},
      {Currency, vrSTSum, {}, "01"},
      {String, vrSTMaximum, ValueBytes::OfText("Perú"), "00 50 65 72 C3 BA 00"},
      {String, vrSTMaximum, ValueBytes::OfText(""), "00 00"},
      {Date, vrSTMaximum, ValueBytes::Of(int32_t(258)), "00 02 01 00 00"},
  };
  for (const Case& c : cases) {
    INFO(std::string(c.packed));
    Totalled report("VALUES (NULL)", {{"X", c.column}});
    auto infos = makeRef<DSSummaryInfoList>();
    infos->Add(report.total(0, {&report.column("X"), c.operation}), QMStrCmpI);
    OwnedSummaries summaries(*infos), read(*infos);
    summaries.array.SetResult(0, c.result.data(), summaries.arena);
    std::string bytes;
    packSummaries(summaries.array, bytes);
    CHECK(hexOf(bytes) == c.packed);

    std::string_view left = bytes;
    CHECK(unpackSummaries(left, read.array, read.arena) == 0);
    CHECK(left.empty());
    // Shown numbers are rounded to whole ones, so the exact digits rest on the comparison of bytes
    // above.
    CHECK(Totalled::shown(read.array.GetValueAt(0)) == Totalled::shown(summaries.array.GetValueAt(0)));
    // Without its last byte each case must fail, also those of one byte, where nothing is left at
    // all.
    left = std::string_view(bytes).substr(0, bytes.size() - 1);
    CHECK(unpackSummaries(left, read.array, read.arena) == error::summariesNotUnpacked);
  }
}

TEST_CASE("Four summaries share a byte of states, and the length may stand in front") {
  Totalled report("VALUES (NULL)", {{"X", Int32s}});
  auto infos = makeRef<DSSummaryInfoList>();
  for (int i = 0; i < 5; ++i) infos->Add(report.total(0, {&report.column("X")}), QMStrCmpI);
  OwnedSummaries summaries(*infos), read(*infos);
  // These go to summaries 1 to 4, while summary 0 gets no result and stays null.
  const double results[] = {2, 0, 4, 8};
  for (uint16_t i = 0; i < 4; ++i) summaries.array.SetResult(i + 1, &results[i], summaries.arena);
  std::string bytes;
  must(packSummariesWithLength(summaries.array, bytes));
  // A state takes two bits, the first summary in the lowest. Null, 2, 0 and 4 have the states 1,
  // 3, 2 and 3, and 1 + 3 * 4 + 2 * 16 + 3 * 64 is 0xED; the fifth summary begins another byte.
  // Two bytes of states and three floats make 14, the length in front, which does not count
  // itself.
  CHECK(hexOf(bytes) == "0E 00 ED 03 00 00 00 40 00 00 80 40 00 00 00 41");

  // The view is taken after the append, which may move the string's bytes.
  std::string_view left = bytes += "next";
  must(unpackSummariesWithLength(left, read.array, read.arena));
  CHECK(left == "next");
  CHECK(Totalled::shown(read.array.GetValueAt(4)) == "8");
  // Of 16 bytes 15 are left, so the length promises 14 where only 13 follow.
  left = std::string_view(bytes).substr(0, 15);
  CHECK(failedWith(unpackSummariesWithLength(left, read.array, read.arena), error::summariesNotPacked,
                   error::notSupported));
}

namespace {

// Two groups with their sums.
struct Stored : Totalled {
  Stored() : Totalled("VALUES ('A', 1), ('A', 2), ('B', 4)", {{"Name", String}, {"Amount", Currency}}) {
    groupBy("Name");
    sum = &total(1, {&column("Amount")});
    uint32_t start;
    // Not the member of the same name, which stays empty until load fills it.
    DSTotaller::Slot slot;
    keep(TotalsIn::Memory);
    must(totaller().CreateSpilledCopy(slot, nullptr, nullptr));
    must(DSTotaller::SaveToStream(file, start, length, slot, nullptr, nullptr));
  }
  ErrorCode load(std::string bytes, bool olderFormat = false) {
    // This stream ends with the call, so tests that ask slot afterwards need a totaller that no
    // longer reads from it. The length passed on is that of the saved totals, even if the bytes
    // were cut or compressed.
    QMMemFile changed(std::move(bytes));
    return DSTotaller::CreateSpilled(changed, 0, length, olderFormat, slot, *info(), source(), nullptr,
                                     nullptr);
  }
  RDSummaryFieldDefinition* sum;
  QMMemFile file;
  uint32_t length = 0;
  DSTotaller::Slot slot;
};

}  // namespace

TEST_CASE("Stored totals have a header, one for each level, summaries, subtotals and names") {
  Stored report;
  // The parts add up: 38 bytes of header, 40 for each of 2 levels, 10 of summaries, 16 for each of
  // 3 subtotals and 20 of names make 196. The offsets in the tests below count on this layout.
  CHECK(report.length == 0xC4);
  CHECK(hexOf(report.file.GetBytes()) ==
        "51 05 26 00 02 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 FF FF FF FF FF FF FF FF "
        "00 08 00 00 00 00 "
        "28 00 00 00 10 00 10 00 01 00 00 00 80 00 00 00 00 00 00 00 FF FF FF FF 80 00 00 00 00 00 00 00 "
        "FF FF FF FF FF FF FF FF "
        "28 00 00 00 10 00 10 00 02 00 00 00 90 00 00 00 00 00 00 00 FF FF FF FF 76 00 00 00 0A 00 00 00 "
        "FF FF FF FF B0 00 00 00 "
        "03 00 00 40 40 03 00 00 80 40 "                    // the sums: 3 and 4
        "00 00 00 00 00 00 00 00 03 00 00 00 FF FF FF FF "  // the report
        "00 00 00 00 00 00 00 00 02 00 00 00 00 00 00 00 "  // A
        "02 00 00 00 02 00 00 00 01 00 00 00 05 00 00 00 "  // B
        "10 00 00 00 02 00 00 00 12 00 00 00 02 00 00 00 41 00 42 00");
}

TEST_CASE("Names of groups may be byte text, as older systems write it") {
  Stored report;
  std::string bytes = report.file.GetBytes();
  // Offset 0xC0 is the letter of the first name, an A until now.
  bytes[0xC0] = '\xC5';
  must(report.load(bytes));
  SubtotalHandle group;
  must(report.slot->FindSubtotal({1, {0}}, group));
  CHECK(report.name(group) == "Å");
}

TEST_CASE("Damaged totals are refused") {
  struct Case {
    const char* what;
    size_t at;
    uint8_t value;
    ErrorCode cause;  // 0: they are accepted
  };
  // Each case sets one byte in a fresh copy. Numbers have their low byte first, so a 1 at offset 3
  // turns the header's length 0x26 into 0x126, which is 294 bytes in a region of 196.
  const Case cases[] = {
      {"nothing", 0, 0x51, 0},
      {"an older version", 0, 0x50, 0},
      {"a newer version", 0, 0x52, error::unsupportedTotalsVersion},
      {"another count of levels", 4, 3, error::notSupported},
      {"grids that the report does not have", 8, 1, error::notSupported},
      {"a shorter header than any", 2, 20, error::notSupported},
      {"a longer header than the region", 3, 1, error::notSupported},
      {"a level's header that ends early", 38, 20, error::notSupported},
      {"other records", 42, 12, error::notSupported},
      {"more subtotals than there are bytes", 88, 1, error::notSupported},
      {"subtotals beyond the end", 93, 1, error::notSupported},
      {"more bytes of summaries than there are", 111, 1, error::notSupported},
      {"names beyond the end", 115, 1, error::notSupported},
      {"a name that begins before the names", 0xB0, 8, error::notSupported},
      {"a name that ends beyond the end", 0xBD, 1, error::notSupported},
      {"fewer records in the groups than in the report", 0x88, 4, error::storedTotalsNotRead},
      {"a group that begins elsewhere", 0x94, 1, error::storedTotalsNotRead},
      {"a group without records", 0x98, 0, error::storedTotalsNotRead},
      {"ranges that are missing", 0x93, 0x40, error::storedTotalsNotRead},
      {"summaries beyond the end", 0xAC, 11, error::storedTotalsNotRead},
  };
  Stored report;
  for (const Case& c : cases) {
    INFO(std::string(c.what));
    std::string bytes = report.file.GetBytes();
    bytes[c.at] = char(c.value);
    const ErrorCode failure = report.load(bytes);
    CHECK(failure == (c.cause ? error::totalsNotLoaded : ErrorCode()));
    // All refusals share the outer error; the root cause shows that the intended check caught the
    // damage.
    if (failure) CHECK(QMGetCurrentError()->GetRootCode() == c.cause);
    // The slot can still hold the totaller of an earlier case, so a refused load has to empty it.
    CHECK(!report.slot == bool(failure));
  }
  CHECK(failedWith(report.load(report.file.GetBytes().substr(1)), error::totalsNotLoaded, error::endOfFile));
}

TEST_CASE("Older reports have their totals in a compressed stream") {
  Stored report;
  QMMemFile packed;
  must(report.file.SeekToBegin());
  must(QMCompressedStream(&report.file, &packed).Compress());
  must(report.load(packed.GetBytes(), true));
  SubtotalHandle group;
  must(report.slot->FindSubtotal({1, {1}}, group));
  CHECK(report.name(group) == "B");
  CHECK(report.shown(group, *report.sum) == "4");
  CHECK(report.load("no such thing", true) == error::totalsNotLoaded);
}

TEST_CASE("Large totals need a temporary file, small ones do not") {
  for (int groups : {100, 10000}) {
    // Zeros in front make the order as text the order as numbers, so the last Inner group has the
    // index groups - 1 and the sum groups.
    Sales report("WITH RECURSIVE n(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n WHERE i < " +
                 std::to_string(groups) + ") SELECT 'a', printf('%06d', i), i FROM n");
    DSTotaller::Slot first, second;
    report.keep(TotalsIn::Memory);
    const ErrorCode failure = report.totaller().CreateSpilledCopy(first, nullptr, nullptr);
    CHECK(failure == (groups > 1000 ? error::totalsNotSpilled : ErrorCode()));
    if (failure) CHECK(QMGetCurrentError()->GetRootCode() == error::temporaryTotalsInitFailed);

    // Both use the report's file.
    TempStorageCache* files = report.source().GetSharedStorages();
    // Both copies exist before either is read, so one that wrote over the other would show in the
    // sums.
    for (DSTotaller::Slot* copy : {&first, &second})
      must(report.totaller().CreateSpilledCopy(*copy, files, nullptr));
    for (DSTotaller::Slot* copy : {&first, &second}) {
      SubtotalHandle group;
      must((*copy)->FindSubtotal({2, {0, uint32_t(groups) - 1}}, group));
      CHECK(report.shown(group, *report.sums[2]) == std::to_string(groups));
    }
  }
}
