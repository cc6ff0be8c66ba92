#include "database/definition/log_on_services.h"

#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_registry.h"

namespace vr {

ErrorCode LogOnWithConnectString(std::string_view driverName, std::string_view serverType,
                                 std::string_view connectText, DBSessionHandle& session) {
  const DBConnectParts parts = DBParseOleDbConnectString(connectText);
  DBClientLogOn client = {
      .driverName = std::string(driverName),
      .logOn = {{std::string(serverType), parts.source, parts.database, parts.userId}, parts.password},
      .connectText = std::string(connectText),
      .mayPrompt = false};
  return DBLogOnServerByName(client, session);
}

DBSessionHandle LogOnServerForTables(std::string_view driverName, const DBLogOnTexts& logOn,
                                     std::string_view connectText) {
  const DBGlobalBuffer buffer = DBGlobalBuffer::OfText(connectText);
  const std::shared_ptr<DBSession> session =
      connectText.empty() ? DBRegistry().FindSessionByLogOn(driverName, logOn)
                          : DBRegistry().FindSession(driverName, logOn, DBLogOnMatch::User, &buffer);
  return session ? session->handle : kNoSession;
}

}  // namespace vr
