// What all kinds of objects share: whether and how they print.
//
//   253 { 252 { values } nine formulas }
#pragma once
#include "report/formats/format.h"
#include "values/object_look.h"

namespace vr {

// clang-format off
enum class ObjectAttribute : uint8_t {
  Suppress, HorAlignment, KeepTogether, CloseAtPageBreak, CanGrow, ToolTipText, Hyperlink, Rotation,
};
// clang-format on

template <>
const FormatTable<RDReportObjectFormatInstance>& formatTable();

class RDReportObjectFormat : public RDFormat<RDReportObjectFormatInstance, ObjectAttribute> {
 public:
  using RDFormat::RDFormat;
};

}  // namespace vr
