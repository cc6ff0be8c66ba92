#pragma once
#include <cstdint>

#include "platform/base/error.h"

namespace vr {

class QMArchive;
class QMTSLVStream;

// Twips from each edge of the paper.
struct PageMargins {
  static constexpr int32_t kNotSet = INT32_MIN;  // the printer's own margin applies
  int32_t left = kNotSet, right = kNotSet, top = kNotSet, bottom = kNotSet;

  bool operator==(const PageMargins&) const = default;
  PageMargins& Merge(const PageMargins& other);  // takes those that it has set

  ErrorCode SerializeEx(QMArchive&);
  ErrorCode Write(QMTSLVStream&) const;  // four fields of the record that is open
  ErrorCode Read(QMTSLVStream&);
};

}  // namespace vr
