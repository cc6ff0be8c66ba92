// The sessions to which a client adds tables. They belong to the calling thread and to no report.
// access/registry/log_on.h has the plain log-on and log-off (LogOnServer, LogOffServerByName).
#pragma once
#include "database/access/registry/log_on.h"
#include "database/access/table_info.h"

namespace vr {

// Logs on with the source, database, user and password that the text names. The driver gets the text too, and
// does not prompt. After a failure the handle is kNoSession. Also: AddOleDbConnection.
ErrorCode LogOnWithConnectString(std::string_view driverName, std::string_view serverType,
                                 std::string_view connectText, DBSessionHandle&);

// The same for the driver of the host's commands. A user that is given logs on in place of the text's.
struct DBCommandLogOn {
  DBSessionHandle session = kNoSession;
  std::string password;  // With which its tables log on again.
};
ErrorCode LogOnForCommands(std::string_view connectText, const std::optional<DBSessionInfo>& user,
                           DBCommandLogOn&);

// The open session of this driver, server, database and user; kNoSession when there is none. With a connect
// text, a session that insists on its own is found only when they agree. Also: ExportLogOnBuffer.
DBSessionHandle LogOnServerForTables(std::string_view driverName, const DBLogOnTexts&,
                                     std::string_view connectText = {});

}  // namespace vr
