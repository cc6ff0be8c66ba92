/*
 * Keeps byte stores in temporary files and lends each to several users by kind and id. Small
 * appends gather in latest_ and reach the file together, so size_ can run ahead of the file and a
 * read may be pieced from both. The helpers write, writeLatest and moveTo count on the caller
 * holding the mutex. The cache opens a file at the first Acquire and gives it back at the last
 * Release, or when the cache itself goes.
 */
#include "report/saved/data_store.h"

#include <algorithm>

#include "framework/files/memory_file.h"
#include "report/saved/spill_storage.h"

namespace vr {
namespace {

constexpr size_t kWrittenTogether = 0x10000;  // bytes
constexpr uint64_t kMostInMemory = 64 << 20;  // bytes

}  // namespace

DataStore::DataStore(QMFileBase& file) : given_(&file), file_(&file) {}
DataStore::~DataStore() = default;

ErrorCode DataStore::readAt(uint64_t offset, std::span<std::byte> bytes) const {
  std::lock_guard lock(mutex_);
  if (!file_) return QMSetError(error::noStoreForRecordKind);
  // With size_ 1000 and 200 bytes waiting, the file ends at 800: reading 100 bytes at 750 takes 50
  // from the file and 50 from the start of latest_.
  const uint64_t inFile = size_ - latest_.size();
  size_t fromFile = bytes.size();
  // If nothing waits to be written, the file itself refuses a read beyond its end.
  if (!latest_.empty()) fromFile = size_t(std::min<uint64_t>(fromFile, inFile - std::min(offset, inFile)));
  if (fromFile) {
    if (auto e = file_->Seek(int64_t(offset))) return e;
    if (auto e = file_->ReadAll(bytes.data(), fromFile)) return e;
  }
  const std::span<std::byte> rest = bytes.subspan(fromFile);
  if (rest.empty()) return 0;
  if (offset + bytes.size() > size_) return QMSetError(error::endOfFile);
  std::copy_n(&latest_[size_t(offset + fromFile - inFile)], rest.size(), rest.data());
  return 0;
}

ErrorCode DataStore::append(std::span<const std::byte> bytes, uint64_t& offset) {
  std::lock_guard lock(mutex_);
  offset = size_;
  // Waiting bytes go out first, even before a block too large to wait, since that block belongs
  // behind them in the file.
  if (latest_.size() + bytes.size() > kWrittenTogether)
    if (auto e = writeLatest()) return e;
  // Without a file, write answers the error.
  if (!file_ || bytes.size() > kWrittenTogether) return write(offset, bytes);
  latest_.insert(latest_.end(), bytes.begin(), bytes.end());
  size_ += bytes.size();
  return 0;
}

ErrorCode DataStore::writeAt(uint64_t offset, std::span<const std::byte> bytes) {
  std::lock_guard lock(mutex_);
  // The range may touch bytes that still wait, so they must be in the file first.
  if (auto e = writeLatest()) return e;
  return write(offset, bytes);
}

ErrorCode DataStore::writeLatest() {
  if (latest_.empty()) return 0;
  if (auto e = write(size_ - latest_.size(), latest_)) return e;
  // Cleared only after the write succeeded, so a failure keeps the bytes for the next try; moveTo
  // also needs the length of latest_ until then.
  latest_.clear();
  return 0;
}

ErrorCode DataStore::write(uint64_t offset, std::span<const std::byte> bytes) {
  if (!file_) return QMSetError(error::noStoreForRecordKind);
  const bool fitsInMemory = offset + bytes.size() <= kMostInMemory;
  if (memory_ && !fitsInMemory)  // The disk may have room again.
    if (auto e = moveTo(*given_)) return e;
  if (auto e = file_->Seek(int64_t(offset))) return e;
  if (const ErrorCode failure = file_->Write(bytes.data(), bytes.size())) {
    // Only a full disk sends the store to memory, and only if the write ends within 64 MB. The
    // retry below cannot recurse again, since memory_ is set by then.
    if (failure != error::diskFull || memory_ || !fitsInMemory) return failure;
    auto memory = std::make_unique<QMMemFile>();
    if (moveTo(*memory)) return failure;
    memory_ = std::move(memory);
    return write(offset, bytes);
  }
  size_ = std::max(size_, offset + bytes.size());
  return 0;
}

ErrorCode DataStore::moveTo(QMFileBase& next) {
  return guarded([&]() -> ErrorCode {
    // Takes just what the file holds, without the bytes of latest_. file_ changes only after the
    // copy, so a failed copy leaves the store where it was.
    std::string bytes(size_t(size_ - latest_.size()), '\0');
    if (auto e = file_->Seek(0)) return e;
    if (auto e = bytes.empty() ? ErrorCode() : file_->ReadAll(bytes.data(), bytes.size())) return e;
    if (auto e = next.Seek(0)) return e;
    if (auto e = next.Write(bytes.data(), bytes.size())) return e;
    static_cast<void>(file_->SetLength(0));  // The disk gets its room back.
    file_ = &next;
    memory_ = nullptr;
    return 0;
  });
}

uint64_t DataStore::size() const {
  std::lock_guard lock(mutex_);
  return size_;
}

QMFileBase* DataStore::detach() {
  std::lock_guard lock(mutex_);
  file_ = nullptr;
  memory_ = nullptr;
  return std::exchange(given_, nullptr);
}

// ---- The cache

TempStorageCache::~TempStorageCache() {
  // Users may still hold these stores; once detached, they answer errors instead of reaching a
  // closed file. Entries exist only if spill_ gave a file, so it is not null here.
  for (Entry& entry : entries_) spill_->CloseStream(entry.store->detach(), false);
}

std::shared_ptr<DataStore> TempStorageCache::Acquire(StoreKind kind, uint64_t& position, uint16_t id) {
  auto entry = std::ranges::find_if(entries_, [&](const Entry& e) { return e.kind == kind && e.id == id; });
  if (entry == entries_.end()) {
    QMFileBase* file = spill_ ? spill_->Open({}) : nullptr;
    if (!file) return nullptr;
    entry = entries_.insert(entry, {std::make_shared<DataStore>(*file), kind, id, 0});
  }
  ++entry->uses;
  position = entry->store->size();
  return entry->store;
}

bool TempStorageCache::Release(const DataStore& store, bool destroy) {
  auto entry = std::ranges::find(entries_, &store, [](const Entry& e) { return e.store.get(); });
  if (entry == entries_.end()) return false;
  // Only the last user closes the file, and only that user's `destroy` counts.
  if (--entry->uses) return true;
  spill_->CloseStream(entry->store->detach(), destroy);
  entries_.erase(entry);
  return true;
}

RDReportDocument* TempStorageCache::GetDocument() const {
  return spill_ ? &spill_->GetDocument() : nullptr;
}

bool TempStorageCache::IsDocumentClosing() const {
  return spill_ && spill_->IsDocumentClosing();
}

// Callers of Acquire ask for id 0, and so do not find these entries again.
bool TempStorageCache::RekeyEntries() {
  for (Entry& entry : entries_)
    if (entry.kind >= StoreKind::Record && entry.kind <= StoreKind::MemoData) entry.id = 1;
  return true;
}

}  // namespace vr
