// A report's options that are stored at the head of its definition (definition_records.cpp).
#pragma once
#include <string>

#include "report/bands/section_layout.h"

namespace vr {

enum class ReportKind : int32_t { Columnar, Labels, MultipleColumns };

// Options whose change need not be told to anybody at once.
struct ReportSettings {
  ReportKind kind = ReportKind::Columnar;
  SectionLayoutRecord layout;
  int32_t dataKind = 0;     // which of the report experts has made the report: their ExpertKind
  int32_t formatStyle = 0;  // VRReportFormatStyle
  bool alwaysSortLocally = false, displayAlertsOnRefresh = true;
  int16_t storedOption = 1;          // It is only read and written again.
  bool olderTextLayout = false;      // texts are laid out as in reports of version 7,
  int32_t fontSizePercent = 100;     // with their fonts at this size
  bool xmlNamesFromObjects = false;  // "Report", "Details" in place of "FormattedReport", "FormattedSection"
  // These three are for the library that writes XML, which gives them their meaning.
  int16_t xmlOption = 0;
  int32_t xmlValue = 0;
  std::string xmlText;
  bool operator==(const ReportSettings&) const = default;
};

}  // namespace vr
