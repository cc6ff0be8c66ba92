// How the object around a value looks: its font, colour and placing, without their conditional formulas.
#pragma once
#include <string>

#include "framework/draw/logical_font.h"

namespace vr {

class QMTSLVStream;

struct RDFontColourInstance {
  FontRef font;
  Color colour{};
  bool operator==(const RDFontColourInstance& other) const {
    return font.get() == other.font.get() && colour == other.colour;
  }
  bool IsEqual(const RDFontColourInstance&) const;  // Also true for different fonts that are alike.
  ErrorCode WritePageContent(QMTSLVStream&) const;
};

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

}  // namespace vr
