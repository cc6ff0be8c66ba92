/*
 * Checks record tags: isNext by peeking at the header, readRecord only after reading, so that a
 * record with a wrong tag has already been consumed.
 */
#include "engine/older/next_record.h"

namespace vr::older {

ErrorCode readRecord(QMTLVFile& file, uint16_t tag, std::string& data) {
  uint16_t found = 0;
  if (auto e = file.ReadRecord(found, data))
    return e == error::endOfFile ? QMSetError(error::invalidTlvRecord) : e;
  return found == tag ? 0 : QMSetError(error::invalidTlvRecord);
}

bool isNext(QMTLVFile& file, uint16_t tag, std::optional<size_t> length) {
  uint16_t next = 0, size = 0;
  return !file.PeekRecordHeader(next, size) && next == tag && (!length || size == *length);
}

}  // namespace vr::older
