/*
 * Checks the list of page snapshots: finding a page, working out how many pages a numbering has,
 * and dropping pages that are formatted again. The helpers build pages one after the other, each
 * derived from the one before, and attach subreports that carry page numbers of their own. Totals
 * can be had only after the last page is marked and the counts are resolved.
 */
#include "formula/variables/snapshot.h"

using namespace vr;

namespace {

Ref<FLVariableSnapshot> pageNumbered(uint32_t page, int32_t inNumbering = 1) {
  return makeRef<FLVariableSnapshot>(page, inNumbering);
}
Ref<FLVariableSnapshot> pageAfter(const FLVariableSnapshot& previous) {
  return makeRef<FLVariableSnapshot>(FLVariableSnapshot::After{}, previous);
}

// Makes pages 1 to the given number. Pages start at 1, so a restartAfter of 0 never matches and
// gives one numbering throughout.
FLVariableSnapshotList listOf(uint32_t pages, uint32_t restartAfter = 0) {
  FLVariableSnapshotList list;
  list.Add(pageNumbered(1));
  while (list.GetLastPageNumber() < pages) {
    // Has to be set before the next page is made, because that page takes its number from this
    // one.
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

// The reference points into the entry that the page owns, so it ends when the same key is added
// again or removed.
FLVariableSnapshot& addSubreport(FLVariableSnapshot& page, const RDReportObject* key, int32_t itsPage) {
  page.AddSubreport(std::make_unique<FLSubreportEntry>(key, pageNumbered(uint32_t(itsPage), itsPage)));
  return *page.FindSubreport(key)->snapshot;
}

}  // namespace

TEST_CASE("Pages are found in any order") {
  CHECK(!FLVariableSnapshotList().Find(0));
  FLVariableSnapshotList list;
  for (uint32_t page : {7, 1, 2, 5, 3}) list.Add(pageNumbered(page));
  // A page that is not there gives the next one that is, as 4 gives 5 and 0 gives 1; behind the
  // end the last page, 7, is the answer.
  const std::pair<uint32_t, uint32_t> cases[] = {{1, 1}, {2, 2},  {3, 3}, {5, 5},
                                                 {2, 2}, {99, 7}, {4, 5}, {0, 1}};
  for (auto [asked, found] : cases) CHECK(list.Find(asked)->GetPageNumber() == found);
}

TEST_CASE("Page counts are resolved for each run, once the last page is known") {
  FLVariableSnapshotList list = listOf(10, 4);
  // The first object goes on to page 3, so its total becomes 3 even in the snapshot of page 2. The
  // second one ends on page 2 and keeps a total of 2.
  FLVariableSnapshot &early = addSubreport(*list.Find(2), kFirst, 2),
                     &other = addSubreport(*list.Find(2), kSecond, 2);
  addSubreport(*list.Find(3), kFirst, 3);
  list.ResolvePageCounts();
  // Without a page marked as the last, resolving settles nothing.
  CHECK(!list.ArePagesResolved());

  list.GetLast()->lastPage = true;
  list.ResolvePageCounts();
  // The restart after page 4 splits ten pages into numberings of four and six.
  CHECK(numbersOf(list) == "1/4 2/4 3/4 4/4 1/6 2/6 3/6 4/6 5/6 6/6 ");
  CHECK(early.pagesInNumbering == 3);
  CHECK(other.pagesInNumbering == 2);

  // Cutting from 5 also clears the restart on page 4, so the new page counts on as 5 of 5.
  list.TruncateFrom(5);  // page 4 is formatted again, and may no longer restart
  list.Add(pageAfter(*list.GetLast()));
  list.GetLast()->lastPage = true;
  list.ResolvePageCounts();
  CHECK(numbersOf(list) == "1/5 2/5 3/5 4/5 5/5 ");

  // The cut also takes back the mark on the page that remains, since more pages may follow it.
  list.Find(1)->lastPage = true;
  list.TruncateFrom(2);
  CHECK(list.GetLastPageNumber() == 1);
  CHECK(!list.IsLastPageKnown());
}

TEST_CASE("An object that goes on replaces what it left before") {
  const auto page = pageNumbered(1);
  addSubreport(*page, kFirst, 2);
  CHECK(addSubreport(*page, kFirst, 3).GetPageNumber() == 3);
  page->RemoveSubreport(kFirst);
  CHECK(!page->FindSubreport(kFirst));
}
