// Windows on the pages of one array that lie in its store. Those that were not used for longest make room.
#pragma once
#include <list>

#include "framework/base/error.h"
#include "report/saved/kinds.h"

namespace vr {

class RecordArray;

struct PageCacheLimits {
  size_t bytes = 0x80000;
  size_t pages = 100;
};

class DSRecordPageTable {
 public:
  explicit DSRecordPageTable(const RecordArray& array, PageCacheLimits limits = {})
      : array_(array), limits_(limits) {}

  ErrorCode GetRecord(PageSlot, const std::byte*& record);  // The record is good until the next call.
  uint32_t GetRecordsPerPage() const;                       // How many records one window holds.
  // The records of a page that has just gone to the store, in their places. They stay if they are few: the
  // data of a subreport are mostly read as soon as they are complete.
  void KeepFirstPage(RecordBytes);
  size_t GetLoadedBytes() const { return loadedBytes_; }
  bool IsLoaded(uint16_t page) const { return page < windows_.size() && !windows_[page].bytes.empty(); }
  void Release(uint16_t page);
  void ReleaseAll();

 private:
  struct RecordPage {
    RecordBytes bytes;
    uint32_t first = 0, count = 0;  // places of the records that it holds
    std::list<uint16_t>::iterator inList;
  };
  RecordPage& GetPage(uint16_t page);
  size_t pageLimit() const;

  const RecordArray& array_;
  PageCacheLimits limits_;
  std::vector<RecordPage> windows_;  // by page
  std::list<uint16_t> loaded_;       // the oldest first
  size_t loadedBytes_ = 0;
};

}  // namespace vr
