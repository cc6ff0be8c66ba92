// Asks for the date and time that a report prints as its own.
#pragma once
#include <optional>

#include "framework/base/date.h"
#include "platform/system/time.h"
#include "report/commands/fields/report_settings.h"

namespace vr {

class CWnd;

// The new date is for SetReportDateCommand. One that is not fixed follows the clock, as does a part that is
// not set. Nothing: the user has cancelled, or changed nothing.
std::optional<ReportDate> askForPrintDate(CWnd* parent, const ReportDate&,
                                          DateTime clock = dateTimeOf(localNow()));

}  // namespace vr
