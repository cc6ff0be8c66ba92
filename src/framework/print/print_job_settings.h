#pragma once
#include <cstdint>
#include <string>

namespace vr {

// What to print of a report, and how often. Also: PrintSettings.
struct PrintJobSettings {
  static constexpr uint32_t kToTheEnd = UINT32_MAX;
  static constexpr int32_t kShownAsTheEnd = 0xFFFF;  // to users and clients, as a last page
  uint32_t firstPage = 1, lastPage = kToTheEnd;
  bool collate = true;
  uint16_t copies = 1;
  std::string outputFile;  // empty: the printer's port

  bool operator==(const PrintJobSettings&) const = default;
};

}  // namespace vr
