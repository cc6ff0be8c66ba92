#include "formula/variables/snapshot.h"

#include "reports.h"

using namespace vr;

namespace {

struct Reader final : FLSnapshotSource {
  void GetPositionInfo(RecordPosition& position) const override { position.records[1].number = record; }
  ErrorCode EvaluateVariables(Ref<FLVariableValueSet>& set, FLValueSetKind kind) override {
    if (!failure) set = FLVariableValueSet::Create(*report.values, kind);
    return failure;
  }
  ReportWithValues report;
  uint32_t record = 0;
  ErrorCode failure;
};

Ref<FLVariableSnapshot> pageNumbered(uint32_t page, int32_t inNumbering = 1) {
  return makeRef<FLVariableSnapshot>(page, FLVariableSnapshot::FormatterValues{}, nullptr, nullptr,
                                     inNumbering);
}
Ref<FLVariableSnapshot> pageAfter(const FLVariableSnapshot& previous, const Reader* reader = nullptr) {
  return makeRef<FLVariableSnapshot>(previous, FLVariableSnapshot::FormatterValues{}, reader, nullptr, 0);
}

FLVariableSnapshotList listOf(uint32_t pages, uint32_t restartAfter = 0) {
  FLVariableSnapshotList list;
  list.Add(pageNumbered(1));
  while (list.GetLastPageNumber() < pages) {
    list.GetLast()->restartNumbering = list.GetLastPageNumber() == restartAfter;
    list.Add(pageAfter(*list.GetLast()));
  }
  return list;
}

std::string numbersOf(FLVariableSnapshotList& list) {
  std::string numbers;
  for (uint32_t page = 1; page <= list.GetLastPageNumber(); ++page)
    numbers += std::to_string(list.Find(page)->pageInNumbering) + "/" +
               std::to_string(list.Find(page)->pagesInNumbering) + " ";
  return numbers;
}

// Snapshots only compare their keys.
const char kObjects[2] = {};
const auto *kFirst = reinterpret_cast<const RDReportObject*>(kObjects),
           *kSecond = reinterpret_cast<const RDReportObject*>(kObjects + 1);

FLVariableSnapshot& addSubreport(FLVariableSnapshot& page, const RDReportObject* key, int32_t itsPage) {
  page.AddSubreport(std::make_unique<FLSubreportEntry>(key, pageNumbered(uint32_t(itsPage), itsPage)));
  return *page.FindSubreport(key)->snapshot;
}

}  // namespace

TEST_CASE("A page that is formatted again sees the variables as they were") {
  Reader reader;
  TestFormula& counter = reader.report.compile("WhilePrintingRecords; numberVar n := n + 1");
  FLVariableSnapshotList list = listOf(1);
  for (reader.record = 1; reader.record <= 6; ++reader.record) {
    REQUIRE(!counter.evaluate());
    auto next = pageAfter(*list.GetLast(), &reader);
    REQUIRE(!next->CapturePrintingValues(reader));
    CHECK(!list.Add(next));
  }
  FLVariableSnapshot& third = *list.Find(3);
  reader.failure = error::userCancelled;
  CHECK(third.CapturePrintingValues(reader) == error::userCancelled);

  CHECK(third.recordPosition.records[1].number == 2);
  REQUIRE(!reader.report.values->Update(third.GetStateHolder()->values.get()));
  REQUIRE(!counter.evaluate());
  CHECK(counter.GetResult().amount() == 3);
}

TEST_CASE("Pages are found in any order") {
  CHECK(!FLVariableSnapshotList().Find(0));
  FLVariableSnapshotList list;
  for (uint32_t page : {7, 1, 2, 5, 3}) list.Add(pageNumbered(page));
  const std::pair<uint32_t, uint32_t> cases[] = {{1, 1}, {2, 2},  {3, 3}, {5, 5},
                                                 {2, 2}, {99, 7}, {4, 5}, {0, 1}};
  for (auto [asked, found] : cases) CHECK(list.Find(asked)->GetPageNumber() == found);
}

TEST_CASE("Page counts are resolved for each run, once the last page is known") {
  FLVariableSnapshotList list = listOf(10, 4);
  FLVariableSnapshot &early = addSubreport(*list.Find(2), kFirst, 2),
                     &other = addSubreport(*list.Find(2), kSecond, 2);
  addSubreport(*list.Find(3), kFirst, 3);
  list.ResolvePageCounts();
  CHECK(!list.ArePagesResolved());

  list.GetLast()->lastPage = true;
  list.ResolvePageCounts();
  CHECK(numbersOf(list) == "1/4 2/4 3/4 4/4 1/6 2/6 3/6 4/6 5/6 6/6 ");
  CHECK(early.pagesInNumbering == 3);
  CHECK(other.pagesInNumbering == 2);

  list.TruncateFrom(5);  // page 4 is formatted again, and may no longer restart
  list.Add(pageAfter(*list.GetLast()));
  list.GetLast()->lastPage = true;
  list.ResolvePageCounts();
  CHECK(numbersOf(list) == "1/5 2/5 3/5 4/5 5/5 ");

  list.Find(1)->lastPage = true;
  list.TruncateFrom(2);
  CHECK(list.GetLastPageNumber() == 1);
  CHECK(!list.IsLastPageKnown());
}

TEST_CASE("A second snapshot of a page hands its values to the first") {
  Reader reader;
  FLVariableSnapshotList list = listOf(2);
  FLVariableSnapshot &old = *list.GetLast(), &oldSubreport = addSubreport(old, kFirst, 2);
  auto again = pageNumbered(2);
  REQUIRE(!again->CapturePrintingValues(reader));
  REQUIRE(!again->CaptureSharedValues(&reader, reader));
  REQUIRE(!addSubreport(*again, kFirst, 2).CapturePrintingValues(reader));

  CHECK(list.Add(again));
  CHECK(list.GetLast() == &old);
  CHECK(old.GetStateHolder() == again->GetStateHolder());
  CHECK(oldSubreport.GetStateHolder());
  CHECK(pageAfter(old)->GetValueSet(&reader)->GetKind() == FLValueSetKind::SharedOnly);
}

TEST_CASE("What a snapshot keeps under keys") {
  const auto page = pageNumbered(1);
  const auto a = makeRef<FLVariableValueSet>(), b = makeRef<FLVariableValueSet>();
  page->SetValueSet(kFirst, a);
  page->SetValueSet(kFirst, b);
  page->SetValueSet(kSecond, a);
  page->SetValueSet(kFirst, a);  // only the last entry is ever replaced
  CHECK(page->GetValueSet(kFirst) == b.get());

  addSubreport(*page, kFirst, 2);
  CHECK(addSubreport(*page, kFirst, 3).GetPageNumber() == 3);
  page->RemoveSubreport(kFirst);
  CHECK(!page->FindSubreport(kFirst));

  int32_t value = 0;
  page->SetKeyedValue(kFirst, 7, 42);
  CHECK((page->FindKeyedValue(kFirst, 7, value) && value == 42));
  CHECK((!page->FindKeyedValue(kFirst, 8, value) && value == 1));
}
