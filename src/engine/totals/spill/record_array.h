// Records of a fixed size that only grow in number. They lie in chunks, so none is copied to make room.
#pragma once
#include <vector>

#include "framework/base/error.h"
#include "framework/base/search.h"
#include "framework/files/file.h"

namespace vr {

template <class Record>
class SpillRecordArray {
 public:
  static constexpr uint32_t kPerChunk = 64512 / sizeof(Record);  // A chunk has up to 63 KB.

  uint32_t size() const { return size_; }
  const Record& operator[](uint32_t i) const { return chunks_[i / kPerChunk][i % kPerChunk]; }

  ErrorCode Append(const Record& record) {
    if (trimmed_) return QMSetError(error::notSupported);
    if (size_ % kPerChunk == 0) chunks_.emplace_back();
    chunks_.back().push_back(record);
    ++size_;
    return 0;
  }
  void Trim() {  // No more records follow.
    trimmed_ = true;
    if (!chunks_.empty()) chunks_.back().shrink_to_fit();
  }

  ErrorCode Write(QMFileBase& file) const {
    for (const std::vector<Record>& chunk : chunks_)
      if (auto e = file.Write(chunk.data(), chunk.size() * sizeof(Record)))
        return QMSetError(error::totalsRecordsNotWritten, e);
    return 0;
  }
  // Reads from the file's position. The caller has seen to it that there are so many.
  ErrorCode Read(QMFileBase& file, uint32_t count) {
    for (uint32_t left = count; left; left -= uint32_t(chunks_.back().size())) {
      chunks_.emplace_back(std::min(left, kPerChunk));
      if (auto e = file.ReadAll(chunks_.back().data(), chunks_.back().size() * sizeof(Record)))
        return QMSetError(error::totalsRecordsNotRead, e);
    }
    size_ = count;
    trimmed_ = true;
    return 0;
  }

 private:
  std::vector<std::vector<Record>> chunks_;
  uint32_t size_ = 0;
  bool trimmed_ = false;
};

}  // namespace vr
