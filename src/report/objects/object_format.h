// What all kinds of objects share: whether and how they print.
//
//   253 { 252 { values } nine formulas }
#pragma once
#include "report/formats/format.h"

namespace vr {

// clang-format off
enum class ObjectAttribute : uint8_t {
  Suppress, HorAlignment, KeepTogether, CloseAtPageBreak, CanGrow, ToolTipText, Hyperlink, Rotation,
};
// clang-format on

struct RDReportObjectFormatInstance {
  bool shown = true;
  int32_t horAlignment = 0;  // a VRAlignment; formulas may answer up to 8
  bool keepTogether = true;
  bool notClosedAtPageBreak = false;
  bool canGrow = false;
  std::string toolTipText;  // records store an empty one
  std::string hyperlink;
  uint16_t rotation = 0;  // degrees: 0, 90, 270
  bool operator==(const RDReportObjectFormatInstance&) const = default;
};
template <>
const FormatTable<RDReportObjectFormatInstance>& formatTable();

class RDReportObjectFormat : public RDFormat<RDReportObjectFormatInstance, ObjectAttribute> {
 public:
  using RDFormat::RDFormat;
  ErrorCode SaveTSLV(QMTSLVStream&) override;  // and forgets the tool tip, which its object builds anew
};

}  // namespace vr
