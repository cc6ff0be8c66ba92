// The ten looks that a whole report can take: VRReportFormatStyle.
#pragma once
#include "model/enums.h"
#include "platform/base/enum_size.h"
#include "report/definition/change.h"

namespace vr {

class RDFieldObject;
class RDReportDefinition;

inline constexpr int32_t kFormatStyleCount = enumSize<VRReportFormatStyle>();
inline constexpr auto ChangeFormatStyle = ChangeCode(1040);  // the whole report has taken a style

// Gives the report the style of its settings, past the history. Its lines and boxes go, and its objects are
// arranged in columns. What cannot be changed stays as it is. Labels and multiple columns keep their layout:
// their objects only get guidelines.
void ApplyReportFormatStyle(RDReportDefinition&);

// Gives the report another style in the same way. Headers of groups that the style of a table has hidden are
// shown again.
void ChangeReportFormatStyle(RDReportDefinition&, int32_t style);

// The title that stands in the report's header, above a chart or a cross-tab; null: there is none. Styles put
// the date below it, and both into the page's header otherwise.
RDFieldObject* FindTitleInReportHeader(const RDReportDefinition&);

// Leaves labels and multiple columns alone.
void RemoveStyleLinesAndBoxes(RDReportDefinition&);

// The report's header and footer are shown if there is anything in them. Areas of several sections stay.
void FitReportAreas(RDReportDefinition&);

}  // namespace vr
