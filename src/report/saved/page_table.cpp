/*
 * Gives access to single records of stored pages through one window of consecutive places per
 * page. GetRecord asks GetPage for the window, which may evict others, and refills it when the
 * wanted place lies outside. windows_, loaded_ and loadedBytes_ describe the same set of windows
 * and have to change together.
 */
#include "report/saved/page_table.h"

#include <algorithm>
#include <cstring>

#include "report/saved/record_array.h"

namespace vr {
namespace {

constexpr size_t kLargestWindow = 0x10000;

}  // namespace

size_t DSRecordPageTable::pageLimit() const {
  constexpr size_t kPagesInOrder = 2;  // Whoever reads in order still looks back behind a page's begin.
  return array_.HasRandomAccess() ? limits_.pages : std::min(limits_.pages, kPagesInOrder);
}

// Shares the byte limit among the pages that may be loaded at once. With 524288 bytes, 50 pages,
// random access and records of 100 bytes, a share is 10485 bytes, or 104 records. Very wide
// records can give 0, which GetPage raises to 1.
uint32_t DSRecordPageTable::GetRecordsPerPage() const {
  constexpr size_t kFewestRecords = 5;
  const size_t width = array_.GetShape().width;
  if (array_.IsUnsorted()) return uint32_t(kLargestWindow / width);
  const size_t pages = std::min<size_t>(array_.GetPageCount(), pageLimit());
  const size_t share = pages ? limits_.bytes / pages : 0;
  return uint32_t(std::min(std::max(share, kFewestRecords * width), kLargestWindow) / width);
}

// Moves a loaded window to the end of the list, so that the front is the one unused for longest. A
// new window comes back with room but a count of 0, and GetRecord has to fill it.
DSRecordPageTable::RecordPage& DSRecordPageTable::GetPage(uint16_t page) {
  if (page >= windows_.size()) windows_.resize(array_.GetPageCount());
  RecordPage& window = windows_[page];
  if (!window.bytes.empty()) {
    loaded_.splice(loaded_.end(), loaded_, window.inList);
    return window;
  }
  const uint32_t records = std::clamp(GetRecordsPerPage(), 1u, array_.GetPageRecordCount(page));
  RecordBytes bytes(size_t(records) * array_.GetShape().width);
  // An empty list ends the loop, so a window larger than the whole limit still gets in.
  while (!loaded_.empty() && (loadedBytes_ + bytes.size() > limits_.bytes || loaded_.size() >= pageLimit()))
    Release(loaded_.front());
  window.inList = loaded_.insert(loaded_.end(), page);
  loadedBytes_ += bytes.size();
  window.bytes = std::move(bytes);
  return window;
}

void DSRecordPageTable::KeepFirstPage(RecordBytes records) {
  if (!loaded_.empty() || records.empty() || records.size() > std::min(limits_.bytes, kLargestWindow)) return;
  windows_.resize(array_.GetPageCount());
  loadedBytes_ = records.size();
  const auto count = uint32_t(records.size() / array_.GetShape().width);
  windows_[0] = {std::move(records), 0, count, loaded_.insert(loaded_.end(), 0)};
}

ErrorCode DSRecordPageTable::GetRecord(PageSlot at, const std::byte*& record) {
  const RecordIndexPage* page = array_.GetPage(at.page);
  if (!page || at.slot >= page->GetCount()) return QMSetError(error::pageRecordIndexOutOfRange);
  const size_t width = array_.GetShape().width;
  const uint32_t place = page->GetPlaceOf(at.slot);
  RecordPage& window = GetPage(at.page);
  // The unsigned difference covers both sides in one test. With first 40 and count 20, place 39
  // wraps to a huge number and place 60 gives 20, so both are outside.
  if (place - window.first >= window.count) {
    // Whoever steps back gets the records before. Whoever goes on keeps the last quarter: a merge reads the
    // last record late, and page footers and the names of groups look back. Any other jump takes one record
    // before it, too.
    const auto capacity = uint32_t(window.bytes.size() / width);
    const uint32_t end = window.first + window.count;
    const bool goesOn = window.count && place == end;
    // With room for 40 records and places 0 to 39 loaded, asking for 40 keeps 10 and reads 40 to
    // 69. Stepping back from first 30 to place 25 loads from place 5.
    const uint32_t kept = goesOn && capacity > 2 ? std::min(window.count, std::max(capacity / 4, 1u)) : 0;
    const uint32_t behind = window.count && place < window.first ? capacity / 2 : capacity > 2;
    std::byte* const bytes = window.bytes.data();
    std::memmove(bytes, bytes + (window.count - kept) * width, kept * width);
    window.first = goesOn ? end - kept : place - std::min(place, behind);
    // The window counts as empty until the read succeeds, so a failure cannot leave old and new
    // records mixed.
    window.count = 0;
    const uint32_t count = std::min(capacity, page->GetCount() - window.first);
    const auto read = std::span(window.bytes).subspan(kept * width, (count - kept) * width);
    if (auto e = page->ReadPlaces(window.first + kept, read)) return e;
    window.count = count;
  }
  record = &window.bytes[(place - window.first) * width];
  return 0;
}

// Takes the number by value, since callers pass the front of the list, and that node is erased
// here.
void DSRecordPageTable::Release(uint16_t page) {
  if (!IsLoaded(page)) return;
  loadedBytes_ -= windows_[page].bytes.size();
  loaded_.erase(windows_[page].inList);
  windows_[page] = RecordPage();
}

void DSRecordPageTable::ReleaseAll() {
  windows_.clear();
  loaded_.clear();
  loadedBytes_ = 0;
}

}  // namespace vr
