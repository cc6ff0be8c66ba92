/*
 * Collects records of one width in current_, turns them into pages and moves these to a store.
 * firsts_ holds the running total of records, so page and slot follow from a record number.
 * Reading looks in the current page, then in a page's own memory, then in a window of table_.
 * Pages attached from a file know just their counts at first, and ensureLoaded fetches their
 * contents when they are needed. Whole data are instead cut into page images and handed to the
 * arrays by kind.
 */
#include "report/saved/record_array.h"

#include <algorithm>

#include "report/saved/page_writer.h"
#include "report/saved/record_kind_map.h"
#include "report/saved/stored_piece.h"

namespace vr {
namespace {

constexpr size_t kFirstRoom = 4096;           // bytes; the few records of a subreport often need no more
constexpr size_t kPagesOfOneBudget = 0x2000;  // an eighth of all that there can be

}  // namespace

RecordArray::RecordArray(const PageShape& shape, uint32_t pageByteBudget, RecordKindMap* kinds,
                         PageCacheLimits limits)
    : pageByteBudget_(pageByteBudget), shape_(shape), kinds_(kinds), table_(*this, limits) {}

RecordArray::~RecordArray() = default;

// firsts_ has one element more than pages_, so the difference of neighbours is the count of a
// page. The index after the last closed page means the current page.
uint32_t RecordArray::GetPageRecordCount(size_t page) const {
  if (page < pages_.size()) return firsts_[page + 1] - firsts_[page];
  return page == pages_.size() ? currentCount_ : 0;
}

// No page holds more than recordsPerPage, so the total equals the product only if each counted
// page is full.
bool RecordArray::HasPartialPages(bool excludeLast) const {
  const size_t counted = pages_.size() - (excludeLast && !pages_.empty());
  return firsts_[counted] != counted * shape_.recordsPerPage;
}

uint64_t RecordArray::GetTotalSize(bool storedForm) const {
  uint64_t size = 0;
  for (auto& page : pages_) size += page->GetSize(storedForm);
  return size;
}

void RecordArray::SetUnsorted(bool unsorted) {
  // The size of a window depends on this flag, so windows made under the old setting have to go.
  if (std::exchange(unsorted_, unsorted) != unsorted) table_.ReleaseAll();
}

// ---- Filling

// The budget grows with the pages, of which there is only a limited number.
bool RecordArray::IsPageFull() const {
  // The shift is the number of pages divided by 8192: a budget of 1000 becomes 2000 from page 8192
  // on. A budget of 0 sets no limit in bytes.
  const uint64_t budget = uint64_t(pageByteBudget_) << pages_.size() / kPagesOfOneBudget;
  // The test for currentCount_ lets a record wider than the budget still have a page to itself.
  return currentCount_ >= shape_.recordsPerPage ||
         (budget && currentCount_ && uint64_t(currentCount_ + 1) * shape_.width > budget);
}

ErrorCode RecordArray::AppendRecord(std::span<const std::byte> record) {
  ErrorCode e = IsPageFull() ? ClosePage() : ErrorCode();
  // Without closed pages in memory, WritePages would close the current page early or report full
  // memory, so it is not called then.
  if (!e && ShouldSpill() && closedInMemory_) e = WritePages();
  if (!e) e = gather(record);
  return withCause(error::arrayRecordNotAppended, e);
}

// Adds to the current page without checking whether it is full. That is up to the callers.
ErrorCode RecordArray::gather(std::span<const std::byte> record) {
  if (record.size() != shape_.width) return QMSetError(error::noRecordToAppend);
  if (IsFull()) return QMSetError(error::recordIndexOutOfRange);
  if (current_.empty())  // A page is likely as large as the one before.
    current_.reserve(pages_.empty() ? kFirstRoom : size_t(pages_.back()->GetCount()) * shape_.width);
  current_.insert(current_.end(), record.begin(), record.end());
  ++currentCount_;
  return 0;
}

RecordIndexPage& RecordArray::addPage(std::unique_ptr<RecordIndexPage> page) {
  firsts_.push_back(firsts_.back() + page->GetCount());
  return *pages_.emplace_back(std::move(page));
}

// The running total grows in addPage before the current count drops to 0. Record numbers therefore
// stay the same when a page closes.
RecordIndexPage& RecordArray::closeCurrentPage() {
  RecordIndexPage& page = addPage(CreateRecordPage(shape_, current_));
  closedInMemory_ += std::exchange(currentCount_, 0);
  return page;
}

ErrorCode RecordArray::ClosePage() {
  if (!currentCount_) return 0;
  closeCurrentPage();
  return withCause(error::recordPagesNotMade, ShouldSpill() ? WritePages() : ErrorCode());
}

ErrorCode RecordArray::Commit() {
  if (auto e = ClosePage()) return e;
  // Assigning a new object gives back the reserved room too, which clearing would keep.
  current_ = RecordBytes();
  return 0;
}

ErrorCode RecordArray::EnsureStore() {
  if (store_) return 0;
  return kinds_ ? kinds_->EnsureStore(shape_.kind, store_) : QMSetError(error::noRecordKindMap);
}

// Writes on the calling thread and ends in the same finishing step that PageWriter uses for its
// pages. The store must exist already.
ErrorCode RecordArray::writePage(RecordIndexPage& page) {
  RecordIndexPage::Written written;
  if (auto e = page.Write(*store_, layout_, written)) return QMSetError(error::recordPagesNotWritten, e);
  finishWrittenPage(page, std::move(written));
  return 0;
}

// Until this step the records still count as held in memory. If the array has a single page, its
// records are offered to the window table.
void RecordArray::finishWrittenPage(RecordIndexPage& page, RecordIndexPage::Written written) {
  RecordBytes records = page.FinishWrite(*store_, std::move(written));
  closedInMemory_ -= page.GetCount();
  if (pages_.size() == 1) table_.KeepFirstPage(std::move(records));
}

ErrorCode RecordArray::WritePages() {
  // Fewer records are not written as a page of their own. Then the call frees no memory, and answers so.
  constexpr uint32_t kWorthAPage = 20;
  if (auto e = EnsureStore()) return QMSetError(error::recordPagesNotWritten, e);
  if (!closedInMemory_ && currentCount_) {
    if (currentCount_ < kWorthAPage) return QMSetError(error::memoryFull);
    closeCurrentPage();
  }
  // Pages already written are passed over, so after a failure a later call goes on with the rest.
  for (auto& page : pages_)
    if (auto e = page->IsInMemory() ? writePage(*page) : ErrorCode()) return e;
  return 0;
}

ErrorCode RecordArray::FlushToStore() {
  if (!currentCount_ && !closedInMemory_) return 0;
  if (auto e = EnsureStore()) return QMSetError(error::recordArrayNotWritten, e);
  // Closing the current page first means that WritePages finds closed records and does not refuse
  // a small remainder.
  if (currentCount_) closeCurrentPage();
  return WritePages();
}

// ---- Reading

ErrorCode RecordArray::findRecord(PageSlot at, const std::byte*& record) {
  if (at.slot >= GetPageRecordCount(at.page)) return QMSetError(error::recordIndexOutOfRange);
  if (at.page == pages_.size()) {
    record = &current_[size_t(at.slot) * shape_.width];
    return 0;
  }
  if ((record = pages_[at.page]->GetRecordPointer(at.slot))) return 0;
  if (auto e = ensureLoaded(at.page)) return QMSetError(error::pageRecordNotRead, e);
  return withCause(error::pageRecordNotRead, table_.GetRecord(at, record));
}

ErrorCode RecordArray::GetRecord(PageSlot at, std::span<std::byte> buffer) {
  const std::byte* record = nullptr;
  if (auto e = findRecord(at, record)) return QMSetError(error::arrayRecordNotRead, e);
  // A shorter buffer gets the beginning of the record, and in a longer one the rest stays
  // untouched.
  std::copy_n(record, std::min<size_t>(buffer.size(), shape_.width), buffer.begin());
  return 0;
}

ErrorCode RecordArray::Locate(uint32_t number, PageSlot& at) const {
  if (number >= GetRecordCount()) return QMSetError(error::recordIndexOutOfRange);
  // With 10 records per page and pages of 10, 4 and 10, firsts_ is 0, 10, 14, 24. Number 15 is
  // first guessed on page 1, but that ends at 14, so the search finds page 2 and slot 1.
  size_t page = number / shape_.recordsPerPage;  // no page holds more, so it is this one or a later one
  if (page < pages_.size() && firsts_[page + 1] <= number)
    page = std::ranges::upper_bound(firsts_, number) - firsts_.begin() - 1;
  at = {uint16_t(page), uint16_t(number - firsts_[page])};
  return 0;
}

ErrorCode RecordArray::GetRecordByNumber(uint32_t number, std::span<std::byte> buffer) {
  PageSlot at;
  if (auto e = Locate(number, at)) return QMSetError(error::arrayRecordNotRead, e);
  return GetRecord(at, buffer);
}

ErrorCode RecordArray::LoadRecords(uint16_t page, RecordBytes& records) {
  if (page == pages_.size()) {
    records = current_;
    return 0;
  }
  if (auto e = ensureLoaded(page)) return e;
  return pages_[page]->LoadRecords(records);
}

ErrorCode RecordArray::ReadImage(size_t index, bool storedForm, RecordBytes& image, BlockRecord& block) {
  if (auto e = ensureLoaded(index)) return QMSetError(error::recordBlockNotRead, e);
  const RecordIndexPage& page = *pages_[index];
  block = {.count = page.GetCount(), .storedWidth = page.GetStoredWidth(), .plan = page.GetPlan().GetMoves()};
  return withCause(error::recordBlockNotRead, page.ReadImage(storedForm, image));
}

// An empty order passes the test. Any other must name each slot of the page once.
ErrorCode RecordArray::ArrangePage(uint16_t page, const SlotOrder& order) {
  if (!order.empty() && !isPermutation(order, GetPageRecordCount(page)))
    return QMSetError(error::recordIndexOutOfRange);
  if (page == pages_.size()) return 0;  // The current page lies in memory, where any order is fast.
  if (auto e = ensureLoaded(page)) return e;
  table_.Release(page);
  return pages_[page]->Arrange(order);
}

ErrorCode RecordArray::RewritePage(uint16_t page, std::span<const std::byte> records) {
  if (records.size() != size_t(GetPageRecordCount(page)) * shape_.width)
    return QMSetError(error::recordIndexOutOfRange);
  if (page == pages_.size()) {
    std::ranges::copy(records, current_.begin());
    return 0;
  }
  if (auto e = ensureLoaded(page)) return e;
  // The window holds copies of the old bytes and would go on giving them out.
  table_.Release(page);
  return pages_[page]->RewriteRecords(records);
}

// ---- From a file

ErrorCode RecordArray::AttachBlocks(const StoredPiece& piece, size_t first, size_t count) {
  if (first + count > piece.blocks.size() || count > kMostPages) return damagedSavedData();
  std::vector<std::unique_ptr<RecordIndexPage>> pages;
  for (const BlockRecord& block : std::span(piece.blocks).subspan(first, count)) {
    auto plan = CompactionPlan::From(block, shape_.width);
    if (!plan || !block.count || block.count > shape_.recordsPerPage) return damagedSavedData();
    pages.push_back(std::make_unique<RecordIndexPage>(shape_, block.count, std::move(*plan)));
  }
  table_.ReleaseAll();
  pages_.clear();
  // Leaves the leading 0, from which addPage counts on.
  firsts_.resize(1);
  current_.clear();
  currentCount_ = closedInMemory_ = 0;
  for (auto& page : pages) addPage(std::move(page));
  piece_ = &piece;
  firstBlock_ = first;
  return 0;
}

ErrorCode RecordArray::LoadPages(const StoredPiece& piece) {
  return piece.where.format == Layout::Whole ? LoadWholePages(piece, {this})
                                             : AttachBlocks(piece, 0, piece.blocks.size());
}

ErrorCode RecordArray::ensureLoaded(size_t index) {
  if (index >= pages_.size()) return QMSetError(error::recordIndexOutOfRange);
  RecordIndexPage& page = *pages_[index];
  if (page.IsHeaderLoaded()) return 0;
  if (auto e = EnsureStore()) return e;
  RecordBytes image;
  const size_t size = page.GetSize(true);
  image.reserve(size);
  // The block may bring no more bytes than the page's stored size, so damaged data cannot make the
  // image grow without limit.
  auto collect = [&](const void* bytes, size_t count) -> ErrorCode {
    if (count > size - image.size()) return damagedSavedData();
    auto* begin = static_cast<const std::byte*>(bytes);
    image.insert(image.end(), begin, begin + count);
    return 0;
  };
  if (auto e = piece_->readBlock(firstBlock_ + index, collect)) return e;
  return page.TakeImage(*store_, image);
}

ErrorCode RecordArray::LoadAllPages() {
  for (size_t page = 0; page < pages_.size(); ++page)
    if (auto e = ensureLoaded(page)) return e;
  return 0;
}

// Refused while there are current records, because a page put before them would shift their
// numbers.
ErrorCode RecordArray::AddPage(std::span<const std::byte> image) {
  if (image.size() < PageHeader::kSize || IsFull() || currentCount_) return damagedSavedData();
  if (auto e = EnsureStore()) return QMSetError(error::recordPagesNotLoaded, e);
  auto page = std::make_unique<RecordIndexPage>(shape_, PageHeader::Of(image.data()).count, CompactionPlan());
  if (auto e = page->TakeImage(*store_, image)) return e;
  addPage(std::move(page));
  return 0;
}

// Reads one stream of page images that may arrive in parts of any size. It collects a header,
// looks for the array of that kind, and then either collects the rest of the image or skips it.
// Null arrays are passed over.
ErrorCode LoadWholePages(const StoredPiece& piece, std::initializer_list<RecordArray*> arrays) {
  RecordBytes image;
  size_t wanted = PageHeader::kSize;
  RecordArray* owner = nullptr;  // once the header is there
  uint64_t toSkip = 0;
  auto onFilled = [&]() -> ErrorCode {
    if (!owner) {
      const PageHeader header = PageHeader::Of(image.data());
      for (RecordArray* array : arrays)
        if (array && array->GetShape().kind == header.kind) owner = array;
      if (owner) {
        // The header stays in the image, so this is the size of header and records together. The
        // skipped size further down leaves the header out, because it has already been read.
        wanted = header.GetImageSize(header.width);
        return header.Suits(owner->GetShape()) ? ErrorCode() : damagedSavedData();
      }
      toSkip = header.GetImageSize(header.width) - PageHeader::kSize;
    } else if (auto e = std::exchange(owner, nullptr)->AddPage(image)) {
      return e;
    }
    image.clear();
    wanted = PageHeader::kSize;
    return 0;
  };
  const ErrorCode failure = piece.readWhole([&](const void* bytes, size_t count) -> ErrorCode {
    for (std::span rest(static_cast<const std::byte*>(bytes), count); !rest.empty();) {
      const size_t part = std::min<uint64_t>(rest.size(), toSkip ? toSkip : wanted - image.size());
      if (toSkip)
        toSkip -= part;
      else
        image.insert(image.end(), rest.begin(), rest.begin() + part);
      rest = rest.subspan(part);
      if (auto e = image.size() == wanted ? onFilled() : ErrorCode()) return e;
    }
    return 0;
  });
  // A stream that ends within an image or within a skipped page counts as damaged.
  return !failure && (toSkip || !image.empty()) ? damagedSavedData() : failure;
}

// ---- The kinds

bool IndexArray::ShouldSpill() {
  constexpr uint16_t kCallsBetweenLooks = 20;
  // Adding up the memory at each call would be costly, so 20 calls answer false and the next one
  // looks. A budget of 0 never spills.
  if (calls_++ < kCallsBetweenLooks) return false;
  calls_ = 0;
  return pageByteBudget_ && GetBytesInMemory() >= pageByteBudget_;
}

// Does not close a full page but fails, so the caller has to call ClosePage first. MemoValueSet
// relies on this to keep its own pages in step.
ErrorCode SavedRecordArray::AppendRecord(std::span<const std::byte> record) {
  const bool room = GetCurrentCount() < GetShape().recordsPerPage;
  return withCause(error::savedRecordNotAppended,
                   room ? gather(record) : QMSetError(error::recordIndexOutOfRange));
}

ErrorCode SavedRecordArray::GetRecord(PageSlot at, std::span<std::byte> buffer) {
  return withCause(error::savedRecordNotRead, RecordArray::GetRecord(at, buffer));
}

ErrorCode SavedRecordArray::ClosePage() {
  if (!GetCurrentCount()) return 0;
  // The writer's thread uses the store without making one, so it has to exist before the page is
  // submitted. The page counts as closed at once, even if it is written later.
  if (auto e = EnsureStore()) return QMSetError(error::blockedPageNotClosed, e);
  writer_.SubmitPage(*this, closeCurrentPage());
  return 0;
}

}  // namespace vr
