/*
 * Turns a position in the sorted and filtered order into the page and slot of a saved record.
 * GetRecord attaches what a load left in the file, then locate takes one of four ways: the natural
 * order, the order of a single page, the entries merged so far, or a merge that goes on up to the
 * position. The merged order depends on the filter and on the order of each page, so a change to
 * either drops it. BuildPages has to run before a page can be sorted or a record number found.
 */
#include "report/saved/data_view.h"

#include "report/sources/data_source_base.h"

namespace vr {
namespace {

constexpr uint32_t kEntriesPerPage = 16000, kOrderByteBudget = 0x50000;  // bytes in memory

// Page 2, slot 5 becomes 0x20005; locate splits it again.
uint32_t entryOf(PageSlot at) {
  return uint32_t(at.page) << 16 | at.slot;
}

}  // namespace

DSDataView::DSDataView(DSDataSourceBase& source)
    : source_(source),
      indexPiece_(source, "DataViewSortIndex"),
      filterPiece_(source, "DataViewRecordFilter") {}

DSDataView::~DSDataView() = default;

SRSavedRecords* DSDataView::records() const {
  return source_.GetSavedRecords(/*load=*/false);
}

ErrorCode DSDataView::BuildPages() {
  SRSavedRecords* set = records();
  // Without a set pagesBuilt_ stays false, so a later call can still build the pages.
  if (pagesBuilt_ || !set) return 0;
  if (auto e = set->Load()) return e;
  return guarded([&] {
    cursors_.resize(set->GetPageCount());
    uint32_t first = 0;
    // firstNumber is a running total: pages of 100 and 80 records begin at 0 and 100.
    for (uint16_t page = 0; page < cursors_.size(); first += uint32_t(cursors_[page++].count))
      cursors_[page] = {.page = page, .firstNumber = first, .count = int16_t(set->GetPageRecordCount(page))};
    pagesBuilt_ = true;
  });
}

ErrorCode DSDataView::Prepare() {
  if (auto e = attachStreams()) return e;
  // The set's own index covers all its records, so it serves only a view without a filter.
  return merged_ || filter_ || !records() || !records()->HasIndex() ? 0 : BuildIndexFromSavedIndex();
}

ErrorCode DSDataView::BuildIndexFromSavedIndex() {
  SRSavedRecords& set = *records();
  if (auto e = BuildPages()) return e;
  createMergedOrder();
  for (uint32_t position = 0; position < set.GetRecordCount(); ++position) {
    PageSlot at;
    ErrorCode e = set.ReadIndexEntry(position, at);
    if (e || (e = merged_->AppendEntry(entryOf(at)))) {
      dropMergedOrder();
      return e;
    }
  }
  for (DSPageCursor& cursor : cursors_) cursor.position = cursor.count;  // All records are merged.
  set.DropIndex();
  return merged_->Commit();
}

ErrorCode DSDataView::SortPage(uint16_t page) {
  if (auto e = attachStreams()) return e;
  if (page >= cursors_.size()) return QMSetError(error::notSupported);
  dropMergedOrder();
  return records()->SortPage(page, cursors_[page].order);
}

// ---- The filter

ErrorCode DSDataView::CreateFilter() {
  DropFilterAndOrder();
  if (auto e = BuildPages()) return e;
  return guarded([&] {
    auto filter = std::make_unique<DSRecordFilter>();
    if (records()) filter->Init(*records());
    filter_ = std::move(filter);
  });
}

ErrorCode DSDataView::TakeFilter(std::unique_ptr<DSRecordFilter>& filter) {
  // The bits may still lie in the file and must be read before the filter leaves the view.
  if (auto e = attachStreams()) return e;
  filter = std::move(filter_);
  DropFilterAndOrder();
  return 0;
}

ErrorCode DSDataView::UseFilter(std::unique_ptr<DSRecordFilter> filter) {
  DropFilterAndOrder();
  if (auto e = filter ? BuildPages() : ErrorCode()) return e;
  filter_ = std::move(filter);
  return 0;
}

std::optional<PageSlot> DSDataView::placeOf(uint32_t number) const {
  // With pages beginning at 0 and 100 and 80 records in the second, number 130 gives page 1, slot
  // 30, and 180 gives nothing. An empty page shares its firstNumber with the next page, and
  // upper_bound passes over it.
  auto after = std::ranges::upper_bound(cursors_, number, {}, &DSPageCursor::firstNumber);
  if (after == cursors_.begin() || number - after[-1].firstNumber >= uint32_t(after[-1].count)) return {};
  return PageSlot{after[-1].page, uint16_t(number - after[-1].firstNumber)};
}

ErrorCode DSDataView::setIncluded(uint32_t number, bool included) {
  if (auto e = attachStreams()) return e;
  if (auto e = filter_ ? ErrorCode() : CreateFilter()) return e;
  const auto at = placeOf(number);
  if (!at) return QMSetError(error::notSupported);
  if (filter_->IsIncluded(*at) == included) return 0;
  included ? filter_->Include(*at) : filter_->Exclude(*at);
  includedBefore_.clear();
  // The stored bits are those of the former filter; if the piece stayed, a save would keep it
  // instead of writing the new bits.
  if (filterPiece_.exists()) filterPiece_.release();
  if (merged_) dropMergedOrder();
  return 0;
}

bool DSDataView::IsIncluded(uint32_t number) const {
  const auto at = filter_ ? placeOf(number) : std::nullopt;
  return !filter_ || (at && filter_->IsIncluded(*at));
}

uint32_t DSDataView::GetRecordCount() const {
  return filter_ ? filter_->GetIncludedCount() : records() ? records()->GetRecordCount() : 0;
}

void DSDataView::countIncluded() {
  if (!includedBefore_.empty()) return;
  uint32_t before = 0;
  for (DSPageCursor& cursor : cursors_) {
    cursor.includedCount = filter_ ? int16_t(filter_->CountRow(cursor.page)) : cursor.count;
    // Pages with 3, 0 and 5 included records give 0, 3, 3.
    includedBefore_.push_back(std::exchange(before, before + uint32_t(cursor.includedCount)));
  }
}

// ---- Reading

bool DSDataView::hasOwnOrder() const {
  return merged_ || storedOrderWaits_ || (cursors_.size() == 1 && !filter_ && !cursors_[0].order.empty());
}

bool DSDataView::HasPageOrders() const {
  return std::ranges::any_of(cursors_, [](const DSPageCursor& cursor) { return !cursor.order.empty(); });
}

ErrorCode DSDataView::GetRecord(uint32_t position, DSRecordStore& record, int parts, bool inFilterOrder) {
  if (auto e = streamsAttached_ ? ErrorCode() : attachStreams()) return e;
  if (position >= GetRecordCount()) return QMSetError(error::recordIndexOutOfRange);
  if (cursors_.empty()) return records()->ReadRecord(position, record, parts, /*naturalOrder=*/true);
  PageSlot at;
  if (auto e = guarded([&] { return locate(position, inFilterOrder, at); })) return e;
  return records()->ReadRecordAt(at, record, parts);
}

ErrorCode DSDataView::locate(uint32_t position, bool inFilterOrder, PageSlot& at) {
  if (inFilterOrder || (records()->IsUnsorted() && !hasOwnOrder())) {
    at = locateUnsorted(position);
  } else if (cursors_.size() == 1 && !filter_ && !merged_) {
    if (position >= uint32_t(cursors_[0].count)) return QMSetError(error::recordIndexOutOfRange);
    at = cursors_[0].At(int32_t(position));
  } else if (position < GetMergedCount()) {
    uint32_t entry = 0;
    if (auto e = merged_->GetEntry(position, entry)) return e;
    at = {uint16_t(entry >> 16), uint16_t(entry)};
    // Entries may come from a stored report, so they are checked before the set is asked for the
    // slot.
    if (at.page >= cursors_.size() || at.slot >= cursors_[at.page].count) return damagedSavedData();
  } else {
    return mergeUpTo(position, at);
  }
  return 0;
}

PageSlot DSDataView::locateUnsorted(uint32_t position) {
  countIncluded();
  // Picks the last page with no more than `position` records before it: for 0, 3, 3 position 3
  // falls on page 2, as page 1 has none.
  const auto page =
      uint16_t(std::ranges::upper_bound(includedBefore_, position) - includedBefore_.begin() - 1);
  const uint32_t n = position - includedBefore_[page];
  return {page, filter_ ? filter_->FindNth(page, n) : uint16_t(n)};
}

ErrorCode DSDataView::mergeUpTo(uint32_t position, PageSlot& at) {
  if (!merged_) createMergedOrder();
  // After a load merged_ can be there without merge_, which then goes on from the cursors'
  // positions.
  if (!merge_) merge_ = std::make_unique<RunMerge>(*records(), cursors_, filter_.get());
  // The position is not merged yet, so the loop runs at least once and leaves `at` on the wanted
  // record: with 10 merged, position 12 takes three rounds. Pop follows the append, so a failed
  // append does not skip the record.
  while (merged_->GetRecordCount() <= position) {
    if (auto e = merge_->Peek(at)) return e;
    if (auto e = merged_->AppendEntry(entryOf(at))) return e;
    merge_->Pop();
  }
  if (merged_->GetRecordCount() < GetRecordCount()) return 0;
  merge_ = nullptr;
  return merged_->Commit();
}

void DSDataView::createMergedOrder() {
  merged_ = std::make_unique<IndexArray>(RecordKind::ViewOrder, kEntriesPerPage, kOrderByteBudget,
                                         &records()->GetKindMap());
}

// ---- Forgetting

void DSDataView::dropMergedOrder() {
  if (!merged_ && !storedOrderWaits_ && !indexPiece_.exists()) return;
  merge_ = nullptr;
  merged_ = nullptr;
  storedOrderWaits_ = false;
  indexPiece_.release();
  // The next merge has to start over; with the old positions it would leave out the records
  // already passed.
  for (DSPageCursor& cursor : cursors_) cursor.position = -1;
}

void DSDataView::DropSortOrder() {
  dropMergedOrder();
  for (DSPageCursor& cursor : cursors_) cursor.order.clear();
}

void DSDataView::DropFilterAndOrder() {
  // The order goes first, since merge_ was made with a pointer to the filter that is freed next.
  dropMergedOrder();
  filter_ = nullptr;
  includedBefore_.clear();
  filterPiece_.release();
}

void DSDataView::Reset() {
  DropFilterAndOrder();
  cursors_.clear();
  pagesBuilt_ = false;
  // Nothing waits in the file any more; LoadTSLV sets this to false once it has read a view.
  streamsAttached_ = true;
}

}  // namespace vr
