/*
 * Logs a client on to a server and off again, by one of two ways that the driver's family decides:
 * drivers of servers and cubes are logged on by name and yield a session, all others go through
 * the file drivers' log-on. Both directions first pass the server's name through GivenServer, so
 * that a log-off names a file in the same whole form as the log-on did.
 */
#include "automation/database/log_ons.h"

#include "automation/database/given_file.h"
#include "database/access/registry/driver_names.h"
#include "errors.h"
#include "platform/com/live_objects.h"

namespace vr {

bool isServerDriver(std::string_view name) {
  const DBDriverFamily family = DBDriverFamilyOf(name);
  return family == DBDriverFamily::Server || family == DBDriverFamily::Olap;
}

Status ClientLogOn(const DBClientLogOn& wanted, DBSessionHandle& session) {
  session = kNoSession;
  // A connect text can stand in for the server's name, so only the lack of both is refused.
  if (wanted.driverName.empty() || (wanted.logOn.serverName.empty() && wanted.connectText.empty()))
    return E_INVALIDARG;
  DBClientLogOn client = wanted;
  client.mayPrompt = false;
  // This comes before serverName is made whole, because GivenConnectText is to see the name as the
  // client gave it.
  client.connectText = GivenConnectText(client.driverName, client.logOn.serverName, client.connectText).text;
  client.logOn.serverName = GivenServer(client.driverName, client.logOn.serverName);
  if (isServerDriver(client.driverName)) return DBLogOnServerByName(client, session);
  const DBServerLogOn& logOn = client.logOn;
  return DBLogOnFileServer(client.driverName,
                           {logOn.serverName, logOn.database, logOn.userId, logOn.password});
}

Status ClientLogOff(DBClientLogOn client) {
  if (client.driverName.empty() || client.logOn.serverName.empty()) return E_INVALIDARG;
  client.logOn.serverName = GivenServer(client.driverName, client.logOn.serverName);
  return isServerDriver(client.driverName) ? DBLogOffServerByName(client.driverName, client.logOn)
                                           : DBLogOffFileServer(client.driverName);
}

Status ClientLogOnWithPrivateInfo(const std::string& driverName, const VARIANT& privateInfo) {
  if (driverName.empty()) return E_INVALIDARG;
  if (!isServerDriver(driverName)) return {};
  if (!IsVariantInteger(privateInfo)) return QMSetError(error::notImplemented);
  // The client passes a number, not a pointer. One that leads to no living object is refused here,
  // before the driver sees it.
  const ComPtr<IUnknown> object = LiveObject::Find(uint32_t(VariantToLong(privateInfo)));
  if (!object) return E_INVALIDARG;
  DBSessionHandle session = kNoSession;
  return DBLogOnServerWithPrivateInfo(driverName, object.get(), session);
}

}  // namespace vr
