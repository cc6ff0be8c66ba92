/*
 * Peeks at the next tag without taking its record, so that callers can tell whether an optional
 * part is there, and skips extension records by their announced number.
 */
#include "database/dictionary/records.h"

#include "database/sources/record_run.h"

namespace vr {

ErrorCode peekTag(QMTLVFile& file, uint16_t& tag) {
  uint16_t length = 0;
  const ErrorCode result = file.PeekRecordHeader(tag, length);
  if (result != error::endOfFile) return result;
  tag = 0;
  return 0;
}

ErrorCode skipExtensions(QMTLVFile& file, const ExtensionRecords& records, uint16_t* count) {
  uint16_t tag = 0, announced = 0;
  if (auto e = peekTag(file, tag)) return e;
  if (tag == records.tag) {
    RecordRun run(file, RecordRun::Read);
    run.Numbers(tag, announced);
    if (auto e = run.Result()) return e;
    // Counted in 32 bits, since the product can exceed 16: 40000 announced with 2 records each
    // make 80000 to skip.
    for (uint32_t left = uint32_t(announced) * records.each; left > 0; --left)
      if (auto e = file.SkipRecord()) return e;
  }
  if (count) *count = announced;
  return 0;
}

ErrorCode skipExtensions(QMTLVFile& file, const ExtensionRecords& records, const DictVersion& version) {
  return version.minor > 0 ? skipExtensions(file, records) : 0;
}

}  // namespace vr
