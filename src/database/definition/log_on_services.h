// The sessions to which a client adds tables. They belong to the calling thread and to no report.
// access/registry/log_on.h has the plain log-on and log-off (LogOnServer, LogOffServerByName).
#pragma once
#include "database/access/registry/log_on.h"

namespace vr {

// Logs on with the source, database, user and password that the text names. The driver gets the text too, and
// does not prompt. After a failure the handle is kNoSession. Also: AddOleDbConnection.
ErrorCode LogOnWithConnectString(std::string_view driverName, std::string_view serverType,
                                 std::string_view connectText, DBSessionHandle&);

// The open session of this driver, server, database and user; kNoSession when there is none. With a connect
// text, a session that insists on its own is found only when they agree. Also: ExportLogOnBuffer.
DBSessionHandle LogOnServerForTables(std::string_view driverName, const DBLogOnTexts&,
                                     std::string_view connectText = {});

}  // namespace vr
