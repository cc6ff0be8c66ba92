/*
 * Keeps one bit for each slot of each page, in rows of equal width, together with a running count
 * of the bits that are set. Init sizes the rows from the record set. When a filter is read back,
 * Load brings only the counts, and TakeBits must follow with the bits, which it checks against
 * both the counts and the set.
 */
#include "report/saved/record_filter.h"

#include <bit>

#include "framework/objects/record_form.h"
#include "report/saved/saved_records.h"

namespace vr {
namespace {

struct StoredFilter {
  uint32_t records = 0, included = 0, blockSize = 0, rowsPerBlock = 0, bytesPerRow = 0, lastBlockSize = 0;
  uint16_t blocks = 0;
};
constexpr Step<StoredFilter> kSteps[] = {
    field<&StoredFilter::records>(As::DWord),     field<&StoredFilter::included>(As::DWord),
    field<&StoredFilter::blockSize>(As::DWord),   field<&StoredFilter::rowsPerBlock>(As::DWord),
    field<&StoredFilter::bytesPerRow>(As::DWord), field<&StoredFilter::lastBlockSize>(As::DWord),
    field<&StoredFilter::blocks>(As::Word),
};
constexpr RecordForm<StoredFilter> kForm{96, 0x801, 4, kSteps};
constexpr uint32_t kLargestBlock = 65536;

}  // namespace

void DSRecordFilter::Init(const SRSavedRecords& set) {
  recordCount_ = set.GetRecordCount();
  includedCount_ = 0;
  // Rounds up to whole bytes: a largest page of 10 records needs 2. Shorter pages get the same
  // width, so a slot's byte follows from its page number.
  bytesPerRow_ = (set.GetLargestPage() + 7) / 8;
  bits_.assign(size_t(set.GetPageCount()) * bytesPerRow_, 0);
}

void DSRecordFilter::set(PageSlot at, bool included) {
  // Past this test the bit is known to differ, so flipping it is right and the count moves by
  // exactly one.
  if (!has(at) || IsIncluded(at) == included) return;
  bits_[byteOf(at)] ^= uint8_t(1 << at.slot % 8);
  included ? ++includedCount_ : --includedCount_;
}

std::span<const uint8_t> DSRecordFilter::row(uint16_t page) const {
  return has({page, 0}) ? std::span(bits_).subspan(byteOf({page, 0}), bytesPerRow_)
                        : std::span<const uint8_t>();
}

uint32_t DSRecordFilter::CountRow(uint16_t page) const {
  uint32_t count = 0;
  for (uint8_t byte : row(page)) count += uint32_t(std::popcount(byte));
  return count;
}

uint16_t DSRecordFilter::FindNth(uint16_t page, uint32_t n) const {
  uint16_t slot = 0;
  for (uint8_t byte : row(page)) {
    // Skips whole bytes while n lies beyond their bits. With slots 1, 2 and 4 set and n = 1, the
    // loop below clears bit 1, and the lowest bit left gives slot 2.
    if (const auto count = uint32_t(std::popcount(byte)); n >= count) {
      n -= count;
      slot += 8;
      continue;
    }
    while (n--) byte &= uint8_t(byte - 1);  // Each time clears the lowest bit.
    return uint16_t(slot + std::countr_zero(byte));
  }
  return UINT16_MAX;
}

ErrorCode DSRecordFilter::SaveTSLV(QMTSLVStream& stream) const {
  StoredFilter stored{recordCount_, includedCount_, 0, bytesPerRow_ ? kLargestBlock / bytesPerRow_ : 0,
                      bytesPerRow_};
  stored.blockSize = stored.rowsPerBlock * bytesPerRow_;
  if (!bits_.empty()) {
    // Taking 1 off first makes a full last block count as full, not as 0 bytes of another: 131000
    // bytes in blocks of 65500 give 2 blocks, the last of 65500.
    stored.blocks = uint16_t((bits_.size() - 1) / stored.blockSize + 1);
    stored.lastBlockSize = uint32_t((bits_.size() - 1) % stored.blockSize + 1);
  }
  FieldSink sink(stream, true);
  return Transfer(sink, stored, kForm);
}

ErrorCode DSRecordFilter::Load(QMTSLVStream& stream) {
  StoredFilter stored;
  FieldSink sink(stream, false);
  if (auto e = Transfer(sink, stored, kForm)) return e;
  recordCount_ = stored.records;
  includedCount_ = stored.included;
  bytesPerRow_ = stored.bytesPerRow;
  bits_.clear();
  return 0;
}

ErrorCode DSRecordFilter::TakeBits(std::vector<uint8_t> bits, const SRSavedRecords& set) {
  if (recordCount_ != set.GetRecordCount() || bytesPerRow_ != (set.GetLargestPage() + 7) / 8 ||
      bits.size() != size_t(set.GetPageCount()) * bytesPerRow_)
    return damagedSavedData();
  bits_ = std::move(bits);
  uint64_t total = 0;
  for (uint16_t page = 0; page < set.GetPageCount(); ++page) {
    const uint32_t count = CountRow(page);
    // The last set bit must belong to a record: in a page of 3 records, a bit at slot 5 is
    // refused.
    if (count && FindNth(page, count - 1) >= set.GetPageRecordCount(page)) return damagedSavedData();
    total += count;
  }
  return total == includedCount_ ? 0 : damagedSavedData();
}

}  // namespace vr
