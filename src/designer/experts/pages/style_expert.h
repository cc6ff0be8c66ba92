// The "Report Style Expert", which changes the look of a whole report.
#pragma once
#include <cstdint>

namespace vr {

class CWnd;

// `style` is the present one (VRReportFormatStyle), and becomes the chosen one. False: the user cancelled.
bool RunReportStyleExpert(CWnd* parent, int32_t& style);

}  // namespace vr
