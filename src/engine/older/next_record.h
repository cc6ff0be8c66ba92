// Records whose data are read as a whole.
#pragma once
#include <optional>

#include "engine/older/records.h"

namespace vr::older {

// The next record must have the tag: another one, or none, answers error::invalidTlvRecord.
ErrorCode readRecord(QMTLVFile&, uint16_t tag, std::string& data);
// For a record that may be missing. What is no record, and the end of the file, count as another one.
bool isNext(QMTLVFile&, uint16_t tag, std::optional<size_t> length = {});

}  // namespace vr::older
