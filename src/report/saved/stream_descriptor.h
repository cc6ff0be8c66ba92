// Where saved data lie in a report's file.
//
//   115 { stream id 4, base name, format 2, start 4, length 4 }
//   109 { records 4, stored width 4, offset 4, length 4, count 2, that many numbers of the plan 4 }
#pragma once
#include <string>
#include <vector>

#include "framework/base/error.h"
#include "report/document/formats.h"

namespace vr {

class QMTSLVStream;

inline constexpr uint16_t kEndOfSavedRecords = 46;  // The tag of the record that ends a set.

struct StreamDescriptor {
  uint32_t id = 0;  // 0: none
  std::string name;
  Layout format{};  // Not checked: a file may hold any number.
  uint32_t start = 0, length = 0;

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode ReadTSLV(QMTSLVStream&);
  bool operator==(const StreamDescriptor&) const = default;
};

// One page, compressed by itself.
struct BlockRecord {
  uint32_t count = 0, storedWidth = 0;
  uint32_t offset = 0, length = 0;  // from the beginning of the stream
  std::vector<uint32_t> plan;       // see CompactionPlan

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  // Reads the next record. One with another tag answers error::memoryFull.
  ErrorCode ReadTSLV(QMTSLVStream&);
  bool operator==(const BlockRecord&) const = default;
};

ErrorCode damagedSavedData();  // raises error::recordPagesNotLoaded

// Writes "Today  14:05", or for another day the date and the time.
void FormatSavedDataTime(int32_t date, int32_t time, std::string& text);

}  // namespace vr
