// Logging on, with the user's help where that is needed and allowed.
#pragma once
#include "dialogs/sql-log-on.h"
#include "plugins/database/common/sql/session.h"

namespace vr::sql {

// Logs on, and shows the dialog when that fails. It opens with `suggestedServer` when the log-on names no
// server, and stays open until a log-on succeeds; then `logOn` is what the user entered. Throws Failure: with
// the code for a cancel, or the first failure when there is no display to show a dialog on.
std::shared_ptr<Session> logOnOrAsk(LogOn& logOn, const std::string& suggestedServer);

}  // namespace vr::sql
