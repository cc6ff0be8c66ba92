// Which saved records a view shows: one row of bits for each page, the lowest bit of a byte first. The rows
// lie one behind the other, which files count as blocks of at most 64 KB.
//
//   96 { records 4, included 4, block size 4, rows per block 4, bytes per row 4, last block size 4,
//        blocks 2 }
#pragma once
#include "framework/base/error.h"
#include "report/saved/kinds.h"

namespace vr {

class QMTSLVStream;
class SRSavedRecords;

class DSRecordFilter {
 public:
  void Init(const SRSavedRecords&);  // Sizes it for the set, with no record included.

  uint32_t GetRecordCount() const { return recordCount_; }
  uint32_t GetIncludedCount() const { return includedCount_; }
  bool IsIncluded(PageSlot at) const { return has(at) && bits_[byteOf(at)] >> at.slot % 8 & 1; }
  void Include(PageSlot at) { set(at, true); }
  void Exclude(PageSlot at) { set(at, false); }
  uint32_t CountRow(uint16_t page) const;
  // The slot of the page's n-th included record, counting from 0. Answers UINT16_MAX if there are fewer.
  uint16_t FindNth(uint16_t page, uint32_t n) const;

  std::span<const std::byte> GetBytes() const { return std::as_bytes(std::span(bits_)); }
  size_t TotalBytes() const { return bits_.size(); }
  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode Load(QMTSLVStream&);  // Reads the counts; TakeBits brings the bits later.
  // The bits must be as many as the counts say, and stand for records that the set has.
  ErrorCode TakeBits(std::vector<uint8_t>, const SRSavedRecords&);

 private:
  size_t byteOf(PageSlot at) const { return size_t(at.page) * bytesPerRow_ + at.slot / 8; }
  bool has(PageSlot at) const { return at.slot / 8u < bytesPerRow_ && byteOf(at) < bits_.size(); }
  std::span<const uint8_t> row(uint16_t page) const;
  void set(PageSlot, bool);

  uint32_t recordCount_ = 0, includedCount_ = 0, bytesPerRow_ = 0;
  std::vector<uint8_t> bits_;
};

}  // namespace vr
