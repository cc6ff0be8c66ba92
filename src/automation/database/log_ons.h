// Logging on to servers, for a client. Its sessions belong to the calling thread, and tables share them.
#pragma once
#include "automation/database/matching_argument.h"
#include "database/access/registry/log_on.h"

namespace vr {

bool isServerDriver(std::string_view name);  // of databases or of cubes

// A file driver keeps its log-on itself; the session is then kNoSession. Nobody is asked for anything: a
// refusal answers what the driver says. Without a driver's name, E_INVALIDARG.
Status ClientLogOn(const DBClientLogOn&, DBSessionHandle&);
Status ClientLogOff(DBClientLogOn);
// The information is the number of a LiveObject. Drivers of files need none.
Status ClientLogOnWithPrivateInfo(const std::string& driverName, const VARIANT& privateInfo);

// The members that the application and a report's database both have.
template <class Base, Need need>
class LogOnMembers : public Base {
 public:
  using Base::Base;

  Status LogOnServer(Needs<need>, std::string driver, std::string server, const MatchingText& database,
                     const MatchingText& user, const MatchingText& password) {
    return logOn({driver, logOnOf(server, database, user, password)});
  }
  Status LogOnServerEx(Needs<need>, std::string driver, std::string server, const MatchingText& database,
                       const MatchingText& user, const MatchingText& password, const MatchingText& serverType,
                       const MatchingText& connectText) {
    DBClientLogOn client{driver, logOnOf(server, database, user, password), connectText.orDefault()};
    client.logOn.serverType = serverType.orDefault();
    return logOn(client);
  }
  Status LogOffServer(Needs<need>, std::string driver, std::string server, const MatchingText& database,
                      const MatchingText& user, const MatchingText& password) {
    return ClientLogOff({driver, logOnOf(server, database, user, password)});
  }
  Status LogOnServerWithPrivateInfo(Needs<need>, std::string driver, const VARIANT& privateInfo) {
    return ClientLogOnWithPrivateInfo(driver, privateInfo);
  }

 private:
  static DBServerLogOn logOnOf(const std::string& server, const MatchingText& database,
                               const MatchingText& user, const MatchingText& password) {
    return {{.serverName = server, .database = database.orDefault(), .userId = user.orDefault()},
            password.orDefault()};
  }
  static Status logOn(const DBClientLogOn& client) {
    DBSessionHandle session = kNoSession;
    return ClientLogOn(client, session);
  }
};

}  // namespace vr
