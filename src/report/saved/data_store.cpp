#include "report/saved/data_store.h"

#include <algorithm>

#include "report/saved/spill_storage.h"

namespace vr {

ErrorCode DataStore::readAt(uint64_t offset, std::span<std::byte> bytes) const {
  std::lock_guard lock(mutex_);
  if (!file_) return QMSetError(error::noStoreForRecordKind);
  if (auto e = file_->Seek(int64_t(offset))) return e;
  return file_->ReadAll(bytes.data(), bytes.size());
}

ErrorCode DataStore::append(std::span<const std::byte> bytes, uint64_t& offset) {
  std::lock_guard lock(mutex_);
  offset = size_;
  return write(offset, bytes);
}

ErrorCode DataStore::writeAt(uint64_t offset, std::span<const std::byte> bytes) {
  std::lock_guard lock(mutex_);
  return write(offset, bytes);
}

ErrorCode DataStore::write(uint64_t offset, std::span<const std::byte> bytes) {
  if (!file_) return QMSetError(error::noStoreForRecordKind);
  if (auto e = file_->Seek(int64_t(offset))) return e;
  if (auto e = file_->Write(bytes.data(), bytes.size())) return e;
  size_ = std::max(size_, offset + bytes.size());
  return 0;
}

uint64_t DataStore::size() const {
  std::lock_guard lock(mutex_);
  uint64_t length = 0;
  return file_ && !file_->GetLength(length) ? length : size_;
}

QMFileBase* DataStore::detach() {
  std::lock_guard lock(mutex_);
  return std::exchange(file_, nullptr);
}

// ---- The cache

TempStorageCache::~TempStorageCache() {
  for (Entry& entry : entries_) spill_->CloseStream(entry.store->detach(), false);
}

std::shared_ptr<DataStore> TempStorageCache::Acquire(StoreKind kind, uint64_t& position, uint16_t id) {
  auto entry = std::ranges::find_if(entries_, [&](const Entry& e) { return e.kind == kind && e.id == id; });
  if (entry == entries_.end()) {
    QMFileBase* file = spill_ ? spill_->Open({.buffered = kind == StoreKind::MemoData}) : nullptr;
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

bool TempStorageCache::RekeyEntries() {
  for (Entry& entry : entries_)
    if (entry.kind >= StoreKind::Record && entry.kind <= StoreKind::MemoData) entry.id = 1;
  return true;
}

}  // namespace vr
