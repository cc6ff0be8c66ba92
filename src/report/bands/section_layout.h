// How details lie side by side in a report of labels or of several columns. Lengths are twips.
//
//   108 { label name, label text, width, height, two gaps, direction, groups too }
#pragma once
#include <string>

#include "platform/base/error.h"

namespace vr {

class QMArchive;
class QMTSLVStream;

struct SectionLayoutRecord {
  std::string labelName, labelText;  // Both describe the type of labels that the layout came from.
  int32_t width = 0, height = 0, horizontalGap = 0, verticalGap = 0;
  static constexpr int32_t kDownThenAcross = 1;
  int32_t printingDirection = kDownThenAcross;  // or 0, across then down
  bool formatGroups = false;                    // Group sections are formatted in columns too.
  bool operator==(const SectionLayoutRecord&) const = default;

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode ReadTSLV(QMTSLVStream&);
  ErrorCode ReadArchived(QMArchive&);  // Reads the older form.
};

}  // namespace vr
