#include "database/definition/log_on_services.h"

#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/server/capabilities.h"

namespace vr {

static constexpr char kCommandDriver[] = "xqsado.dll", kCommandServerType[] = "Vivuda Zero (ADO)";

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

ErrorCode LogOnForCommands(std::string_view connectText, const std::optional<DBSessionInfo>& user,
                           DBCommandLogOn& opened) {
  // What this capability says: a log-on may bring a connect text. Other drivers get a description of the
  // connection as the server's name.
  bool takesConnectText = false;
  if (auto e = DBServerDriverSupportsCapability15(kCommandDriver, takesConnectText)) return e;
  const DBBuiltConnection built = DBBuildOleDbConnectString(
      connectText, takesConnectText ? DBConnectForm::Shaped : DBConnectForm::Descriptor);
  const DBSessionInfo who = user.value_or(DBSessionInfo{built.userId, built.password});
  DBClientLogOn client = {
      .driverName = kCommandDriver,
      .logOn = {{kCommandServerType, built.source, built.database, who.user}, who.password},
      .connectText = built.text,
      .isForTable = true};
  if (auto e = DBLogOnServerByName(client, opened.session)) return e;
  opened.password = who.password;
  return 0;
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
