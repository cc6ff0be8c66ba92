// Bytes that are appended, and read again in pieces. What is small stays in memory; the rest lies, block by
// block, in the temporary file that all totals of a report share.
#pragma once
#include <string_view>
#include <vector>

#include "report/saved/data_store.h"

namespace vr {

// The report's file for totals. It is taken when it is first needed.
class SpillFile {
 public:
  explicit SpillFile(TempStorageCache* files) : files_(files) {}
  SpillFile(const SpillFile&) = delete;
  ~SpillFile();
  // Answers error::temporaryTotalsInitFailed if no file can be had.
  ErrorCode Append(std::string_view, uint64_t& offset);
  ErrorCode Read(uint64_t offset, std::string& bytes) const;  // as many as the string has

 private:
  Ref<TempStorageCache> files_;
  std::shared_ptr<DataStore> store_;
};

class SpillBytes {
 public:
  static constexpr uint32_t kBlockSize = 16384;
  explicit SpillBytes(SpillFile& file) : file_(file) {}

  uint32_t GetLength() const { return uint32_t(blocks_.size()) * kBlockSize + uint32_t(last_.size()); }
  ErrorCode Append(std::string_view);  // There is room for less than 4 GB.
  void Trim() { last_.shrink_to_fit(); }
  // The bytes are good until the next call. Past the end it answers error::endOfFile.
  ErrorCode Read(uint32_t offset, uint32_t length, std::string_view& bytes);
  void FreeBuffer();

  ErrorCode WriteTo(QMFileBase&);
  ErrorCode ReadFrom(QMFileBase&, uint32_t length);

 private:
  ErrorCode readBlock(uint32_t index, std::string_view& bytes);

  SpillFile& file_;
  std::vector<uint64_t> blocks_;  // where each full block lies in the file
  std::string last_;              // the block that is not full yet
  std::string buffer_, joined_;   // the block that was read last; a piece that lies in several
  uint32_t bufferedBlock_ = ~0u;
};

}  // namespace vr
