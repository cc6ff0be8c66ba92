// Temporary files that several record sets fill side by side, from several threads.
#pragma once
#include <memory>
#include <mutex>

#include "framework/base/error.h"
#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "report/saved/kinds.h"

namespace vr {

class QMFileBase;
class RDReportDocument;
class SpillStorage;

// A store has no current position. Once its file is given back, every call fails. When the disk for temporary
// files is full, it goes on in memory as long as it is small.
class DataStore {
 public:
  explicit DataStore(QMFileBase& file);
  ~DataStore();
  // Reads all the bytes, or answers error::endOfFile.
  ErrorCode readAt(uint64_t offset, std::span<std::byte>) const;
  ErrorCode append(std::span<const std::byte>, uint64_t& offset);
  ErrorCode writeAt(uint64_t offset, std::span<const std::byte>);
  uint64_t size() const;

 private:
  friend class TempStorageCache;
  ErrorCode write(uint64_t offset, std::span<const std::byte>);
  ErrorCode writeLatest();
  ErrorCode moveTo(QMFileBase&);
  QMFileBase* detach();

  mutable std::mutex mutex_;
  QMFileBase* given_;
  std::unique_ptr<QMFileBase> memory_;
  QMFileBase* file_;  // one of the two; null once it is given back
  uint64_t size_ = 0;
  // What was appended last goes to the file together: thousands of subreports may have a few records each.
  std::vector<std::byte> latest_;
};

// The stores of one formatted report, by kind and id. Make it with makeRef. Also called SpillFilePool.
class TempStorageCache : public QMObject, public RefCounted {
 public:
  explicit TempStorageCache(SpillStorage* spill) : spill_(spill) {}
  ~TempStorageCache() override;

  // Counts a use of the store. Answers null if no file can be had. `position` is where the file ends now.
  std::shared_ptr<DataStore> Acquire(StoreKind, uint64_t& position, uint16_t id = 0);
  bool Release(const DataStore&, bool destroy);  // Answers false if the store is not from this cache.
  using RefCounted::Release;
  RDReportDocument* GetDocument() const;
  bool IsDocumentClosing() const;
  // The stores of records stay with their users; whoever comes next gets new ones. Always answers true. Only
  // tests call it.
  bool RekeyEntries();

 private:
  struct Entry {
    std::shared_ptr<DataStore> store;
    StoreKind kind;
    uint16_t id;
    uint32_t uses;
  };
  SpillStorage* spill_;
  std::vector<Entry> entries_;
};

}  // namespace vr
