/*
 * Splits memo values into small fixed-width entries, which a record array keeps, and the bytes
 * themselves, which go to a shared store. Appending a record first decides whether the page must
 * close, then stores the bytes, and adds the entries last. Reading runs the other way, from record
 * number to entries, to the page's data, to positions in the store. pages_ runs parallel to the
 * pages of entries_, so the two must grow together. Saving needs BeginSave first, because it sets
 * the bases by which ReadEntryImage shifts the offsets.
 */
#include "report/saved/memo_values.h"

#include <algorithm>

#include "report/saved/record_compressor.h"
#include "report/saved/record_kind_map.h"

namespace vr {
namespace {

// Open and ReadEntryImage step through raw bytes by this size, so it must stay equal to the size
// of Entry.
constexpr uint32_t kEntrySize = 12, kLengthSize = sizeof(uint32_t);
constexpr PageCacheLimits kEntryCache{4 << 20, kMostPages};  // sorted records ask for them in any order

// One record holds the entries of all its fields, and a page takes as many records as fit into
// 10240 bytes. Three fields give a width of 36 and 284 records. From 854 fields on the quotient is
// 0, and the clamp still allows one record. fieldCount must not be 0, since the width is a
// divisor.
PageShape entryShape(RecordKind kind, uint16_t fieldCount) {
  constexpr uint32_t kPageSize = 10240, kMostRecords = 1000;
  const uint32_t width = fieldCount * kEntrySize;
  return {kind, width, std::clamp(kPageSize / width, 1u, kMostRecords)};
}

}  // namespace

MemoValueSet::MemoValueSet(uint16_t fieldCount, RecordKind entryKind, RecordKind dataKind,
                           RecordKindMap& kinds, PageWriter& writer)
    : dataKind_(dataKind),
      kinds_(kinds),
      entries_(entryShape(entryKind, fieldCount), 0, &kinds, writer, kEntryCache),
      scratch_(fieldCount) {
  static_assert(sizeof(Entry) == kEntrySize);
}

// ---- The data of one page

MemoValueSet::Data MemoValueSet::Data::part(uint64_t offset, uint64_t length) const {
  Data result;
  auto extent =
      std::ranges::upper_bound(extents, offset, {}, [](const Extent& e) { return e.offset + e.length; });
  for (; length && extent != extents.end(); ++extent) {
    const uint64_t skipped = offset - extent->offset, taken = std::min(length, extent->length - skipped);
    result.extents.push_back({result.size(), extent->position + skipped, taken});
    offset += taken;
    length -= taken;
  }
  return result;
}

ErrorCode MemoValueSet::ensureStore() {
  return kinds_.EnsureStore(dataKind_, store_);
}

// Entries hold offsets of 32 bits, so the data of one page may not grow beyond that. Empty input
// adds no extent.
ErrorCode MemoValueSet::appendData(Data& data, std::span<const std::byte> bytes) {
  if (bytes.empty()) return 0;
  if (data.size() + bytes.size() > UINT32_MAX) return QMSetError(error::diskFull);
  uint64_t position;
  if (auto e = store_->append(bytes, position)) return e;
  Extent* last = data.extents.empty() ? nullptr : &data.extents.back();
  // Bytes that follow directly on the last extent in the store lengthen it. If something else was
  // appended to the store in between, a new extent begins.
  if (last && last->position + last->length == position)
    last->length += bytes.size();
  else
    data.extents.push_back({data.size(), position, bytes.size()});
  return 0;
}

// The sink keeps a reference to the data and must not outlive them.
ByteSink MemoValueSet::sinkInto(Data& data) {
  return [this, &data](const void* bytes, size_t count) {
    return appendData(data, {static_cast<const std::byte*>(bytes), count});
  };
}

// Takes its own copy of the extents, because reading uses them up: each call shortens the current
// extent and moves its position on. One call reads from one extent at most, so it may give less
// than the room allows. A count of 0 after the last extent marks the end.
ByteSource MemoValueSet::sourceOf(std::vector<Extent> extents) const {
  return [this, extents = std::move(extents), next = size_t(0)](void* to, size_t room, size_t& got) mutable {
    got = 0;
    if (next == extents.size()) return ErrorCode();
    Extent& extent = extents[next];
    got = size_t(std::min<uint64_t>(room, extent.length));
    if (!(extent.length -= got)) ++next;
    return store_->readAt(std::exchange(extent.position, extent.position + got),
                          {static_cast<std::byte*>(to), got});
  };
}

// ---- Filling

ErrorCode MemoValueSet::Append(std::span<DSMemoValueBuffer> values) {
  if (auto e = ensureStore()) return e;
  // Estimates what the page would hold with this record. Values that repeat the previous ones are
  // not counted, since within a page they add no bytes.
  uint64_t size = pages_.empty() ? 0 : pages_.back().data.size();
  for (const DSMemoValueBuffer& value : values)
    if (!value.sameAsPrevious) size += kLengthSize + value.GetLength();
  if (auto e = entries_.IsPageFull() || size > mostPageData ? entries_.ClosePage() : ErrorCode())
    return QMSetError(error::memoValuesNotAppended, e);
  // There is one element for each closed page and one for the current page. After a close this
  // adds an empty one, otherwise it changes nothing.
  pages_.resize(entries_.GetPageCount() + 1u);
  // previous_ holds offsets into the data of the current page, so its entries can be reused only
  // if that page already has a record.
  const bool samePage = entries_.GetCurrentCount() > 0;

  // ReadRecord below overwrites scratch_, so the new entries need a vector of their own. previous_
  // takes them over only after the record was added.
  std::vector<Entry> entries(scratch_.size());
  for (size_t field = 0; field < entries.size(); ++field) {
    DSMemoValueBuffer other;
    DSMemoValueBuffer* value = field < values.size() ? &values[field] : &other;
    if (value->sameAsPrevious && samePage) {
      entries[field] = previous_[field];
      continue;
    }
    if (value->sameAsPrevious && entries_.GetRecordCount()) {  // each page has all its values in its own data
      std::vector<DSMemoValueBuffer> before;
      if (auto e = ReadRecord(entries_.GetRecordCount() - 1, before)) return e;
      value = &(other = std::move(before[field]));
    }
    if (auto e = appendValue(pages_.back().data, *value, entries[field])) return e;
  }
  if (auto e = entries_.AppendRecord(std::as_bytes(std::span(entries))))
    return QMSetError(error::memoValuesNotAppended, QMSetError(error::memoEntryNotAdded, e));
  previous_ = std::move(entries);
  return 0;
}

// The offset must be taken before the data grow. If the page has 100 bytes, a value of 5 bytes
// gets offset 100 and length 5, and the next one starts at 109, because the length takes 4 bytes
// too.
ErrorCode MemoValueSet::appendValue(Data& data, DSMemoValueBuffer& value, Entry& entry) {
  if (auto e = value.Load()) return e;
  entry = {uint16_t(value.type), 0, uint32_t(data.size()), value.GetLength()};
  if (auto e = appendData(data, std::as_bytes(std::span(&entry.length, 1)))) return e;
  return appendData(data, std::as_bytes(std::span(value.GetBlock())));
}

// The values went to the store as they were appended, so only entries can still be waiting.
ErrorCode MemoValueSet::Flush() {
  return withCause(error::memoArrayNotWritten, entries_.FlushToStore());
}

// ---- Reading

ErrorCode MemoValueSet::ReadRecord(uint32_t number, std::vector<DSMemoValueBuffer>& values) {
  values.clear();
  if (auto e = ensureStore()) return e;
  PageSlot at;
  ErrorCode e = entries_.Locate(number, at);
  if (!e) e = entries_.GetRecord(at, std::as_writable_bytes(std::span(scratch_)));
  if (e) return QMSetError(error::memoEntriesNotRead, e);
  if (auto e = LoadPageData(at.page)) return e;
  for (const Entry& entry : scratch_)
    if (auto e = valueOf(pages_[at.page], entry, values.emplace_back())) return e;
  return 0;
}

// A length of 0 leaves a value that has its type and no bytes.
ErrorCode MemoValueSet::valueOf(const Page& page, const Entry& entry, DSMemoValueBuffer& value) const {
  value.type = FieldType(entry.type);
  if (!entry.length) return 0;
  // Steps over the stored length to the value itself. An entry with offset 500 on a page with base
  // 460 has its value at 44. An offset below the base would wrap around, which the first half of
  // the next test catches.
  const uint64_t offset = uint64_t(entry.offset) - page.base + kLengthSize;
  if (entry.offset < page.base || offset + entry.length > page.data.size())
    return QMSetError(error::memoDataNotLoaded, damagedSavedData());
  const Data data = page.data.part(offset, entry.length);
  // A value in one piece is described by its place in the store. One that lies in several pieces
  // is put together in memory, where the renumbered offset of each extent is its place in the
  // string.
  if (data.extents.size() == 1) {
    value = DSMemoValueBuffer(value.type, store_, data.extents[0].position, entry.length);
    return 0;
  }
  std::string bytes(entry.length, '\0');
  for (const Extent& extent : data.extents)
    if (auto e = store_->readAt(
            extent.position, std::as_writable_bytes(std::span(bytes)).subspan(extent.offset, extent.length)))
      return e;
  value.SetBlock(bytes);
  return 0;
}

// ---- From a file

ErrorCode MemoValueSet::AttachBlocks(const StoredPiece& data) {
  if (data.blocks.size() != entries_.GetPageCount()) return damagedSavedData();
  pages_.assign(data.blocks.size(), {{}, 0, false});
  piece_ = &data;
  return 0;
}

ErrorCode MemoValueSet::LoadPageData(size_t index) {
  if (pages_[index].loaded) return 0;
  Data data;
  ErrorCode e = ensureStore();
  if (!e) e = piece_->readBlock(index, sinkInto(data));
  if (e) return QMSetError(error::memoDataNotLoaded, e);
  // This also sets the base back to 0, which suits blocks whose offsets count from their own
  // beginning. After a failure the page stays unloaded, and the next call tries again.
  pages_[index] = {std::move(data)};
  return 0;
}

ErrorCode MemoValueSet::LoadAllPages() {
  for (size_t page = 0; page < pages_.size(); ++page)
    if (auto e = LoadPageData(page)) return e;
  return entries_.LoadAllPages();
}

// Opens stored memos: each page gets the stretch that its entries cover.
ErrorCode MemoValueSet::Open(const StoredPiece& piece) {
  if (auto e = ensureStore()) return e;
  Data all;
  if (auto e = piece.readWhole(sinkInto(all))) return e;
  pages_.clear();
  RecordBytes records;
  for (uint16_t page = 0; page < entries_.GetPageCount(); ++page) {
    // The text of this error speaks of opening, too.
    if (auto e = entries_.LoadRecords(page, records)) return QMSetError(error::memoArrayNotWritten, e);
    // Takes the smallest offset and the furthest end, so the order of the entries does not matter.
    // Entries at 100 with length 6 and at 110 with length 20 give a stretch from 100 to 134, and
    // 100 becomes the base.
    uint32_t first = UINT32_MAX;
    uint64_t end = 0;
    for (size_t at = 0; at < records.size(); at += kEntrySize) {
      const auto entry = valueAs<Entry>(&records[at]);
      first = std::min(first, entry.offset);
      end = std::max(end, uint64_t(entry.offset) + kLengthSize + entry.length);
    }
    if (end > all.size()) return damagedSavedData();
    pages_.push_back({all.part(first, end - first), first});
  }
  return 0;
}

// ---- Into a file

ErrorCode MemoValueSet::BeginSave(Layout layout) {
  if (auto e = LoadAllPages()) return e;
  uint64_t next = 0;
  for (Page& page : pages_) {
    if (next + page.data.size() > UINT32_MAX) return QMSetError(error::diskFull);
    page.savedBase = uint32_t(next);
    if (layout == Layout::Whole) next += page.data.size();
  }
  return 0;
}

ErrorCode MemoValueSet::ReadEntryImage(size_t index, RecordBytes& image, BlockRecord& block) {
  if (auto e = entries_.ReadImage(index, false, image, block)) return e;
  block.storedWidth = entries_.GetShape().width;
  block.plan.clear();  // The image has records of the full width.
  // The shift may be negative and then wraps around, which the unsigned addition undoes: from base
  // 500 to 300, offset 520 becomes 320.
  const uint32_t shift = pages_[index].savedBase - pages_[index].base;
  // The records stand at the end of the image, so counting back from there passes over whatever
  // comes before them.
  for (size_t at = image.size() - size_t(block.count) * block.storedWidth; at < image.size();
       at += kEntrySize) {
    auto entry = valueAs<Entry>(&image[at]);
    entry.offset += shift;
    std::memcpy(&image[at], &entry, kEntrySize);
  }
  return 0;
}

// Whole data become one stream in the order of the pages, the same order in which BeginSave added
// up the bases. Blocked data get a block for each page.
ErrorCode MemoValueSet::WriteData(RecordCompressor& compressor, Layout layout) {
  std::vector<Extent> all;
  for (size_t page = 0; page < entries_.GetPageCount(); ++page) {
    const std::vector<Extent>& extents = pages_[page].data.extents;
    if (layout == Layout::Whole) {
      all.insert(all.end(), extents.begin(), extents.end());
      continue;
    }
    const BlockRecord block{entries_.GetPageRecordCount(page), entries_.GetShape().width, 0, 0, {}};
    if (auto e = compressor.CompressBlock(sourceOf(extents), block)) return e;
  }
  return layout == Layout::Whole ? compressor.CompressStream(sourceOf(std::move(all))) : ErrorCode();
}

}  // namespace vr
