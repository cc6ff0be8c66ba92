// The dialog for one alert: its name, its condition, and what it says.
#pragma once
#include "report/commands/fields/alert_commands.h"

namespace vr {

class CWnd;

// Asks for a new alert, or for changes of a present one. The caller submits the command. Nothing: the user
// cancelled, or changed nothing.
std::optional<AlertDefinition> askForAlert(CWnd* parent, RDReportDefinition&,
                                           RDReportAlert* present = nullptr);

}  // namespace vr
