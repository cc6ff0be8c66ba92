// The ten looks that a whole report can take: VRReportFormatStyle.
#pragma once
#include "report/definition/change.h"

namespace vr {

class RDReportDefinition;

inline constexpr int32_t kFormatStyleCount = 10;
inline constexpr auto ChangeFormatStyle = ChangeCode(1040);  // the whole report has taken a style

// Gives the report the style of its settings, past the history. Its lines and boxes go, and its objects are
// arranged in columns. What cannot be changed stays as it is. Labels and multiple columns keep their layout:
// their objects only get guidelines.
void ApplyReportFormatStyle(RDReportDefinition&);

// Leaves labels and multiple columns alone.
void RemoveStyleLinesAndBoxes(RDReportDefinition&);

// The report's header and footer are shown if there is anything in them. Areas of several sections stay.
void FitReportAreas(RDReportDefinition&);

}  // namespace vr
