#include "database/access/registry/log_on.h"

#include "database/access/registry/connection_text.h"
#include "database/access/registry/corrected_log_on.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/opened_list.h"
#include "database/access/registry/silent_log_on.h"
#include "database/access/server_files.h"
#include "platform/system/file.h"

namespace vr {
namespace {

std::atomic<bool> matchLogOnInfo{false};

template <class Driver>
ErrorCode getClientDriver(std::string_view name, std::shared_ptr<Driver>& driver) {
  const ErrorCode result = DBRegistry().GetDriver(name, driver);
  if (result != error::notSupported) return result;
  // A client is told the innermost message, which should name the driver as the client knows it.
  const bool isMissing = QMMakeCurrentError(result)->HasCode(error::libraryLoadFailed);
  return QMSetError(error::driverLibraryNotFound, isMissing ? ErrorCode{} : result,
                    DBLogicalDriverName(name));
}

// A driver that names no type for a server does not know it.
ErrorCode fetchServerType(PhysSQLDriver& driver, const std::string& server, std::string& type) {
  std::vector<std::string> names;
  if (auto e = driver.SQLFetchDatabaseName(server, names)) return e;
  if (names.empty() || names.front().empty()) return QMSetError(error::serverNotOpened);
  type = names.front();
  return 0;
}

// Finds out the server type where the log-on lacks it. A connect text says by itself where it leads, and a
// driver that knows no server at all may still ask the user for one.
ErrorCode completeServerType(PhysSQLDriver& driver, DBLogOnTexts& texts, bool hasConnectText,
                             bool mayPrompt) {
  const bool namesServer = !texts.serverName.empty();
  if (!texts.serverType.empty() || (hasConnectText && !namesServer)) return 0;
  const ErrorCode e = fetchServerType(driver, texts.serverName, texts.serverType);
  return mayPrompt && !namesServer ? ErrorCode() : e;
}

// One that encrypts more serves too, but is not the same.
std::shared_ptr<DBSession> findSameSession(const DBSession& session) {
  const DBConnectionTexts own = {session.logOn, session.connectBuffer.get()};
  const std::shared_ptr<DBSession> open = DBRegistry().FindSession(session.driver->GetDriverName(), own.logOn,
                                                                   DBLogOnMatch::User, own.connectBuffer);
  return open && DBSameConnection(own, {open->logOn, open->connectBuffer.get()}, DBLogOnMatch::User)
             ? open
             : nullptr;
}

// Answers the session that stands for the log-on from now on: an older one, or else this one. The server has
// just admitted this password, so an older session with another one gives its place up.
std::shared_ptr<DBSession> enterSession(std::shared_ptr<DBSession> session, const std::string& password) {
  const std::shared_ptr<DBSession> older = findSameSession(*session);
  if (older && !older->HasOtherPassword(password)) return older;
  if (older)
    DBRegistry().ReplaceSession(older, session);
  else
    DBRegistry().AddSession(session);
  return session;
}

DBSessionHandle keepSession(DBSession& session) {
  session.keep = true;
  return session.handle;
}

// A table that shares a report's session relies on it, but does not keep it for others.
DBSessionHandle shareSession(const DBClientLogOn& client, DBSession& session) {
  if (!client.isForTable) return keepSession(session);
  session.lent = true;
  return session.handle;
}

// Logs on as the user has corrected the same log-on elsewhere, and answers false where nobody has. What is
// refused by now is tried as it was given.
bool logOnCorrected(std::string_view driverName, DBServerLogOn& logOn, const DBGlobalBuffer* connectBuffer,
                    DBSessionAnswer& answer) {
  const auto correction = DBFindCorrectedLogOn(driverName, logOn, connectBuffer);
  if (!correction) return false;
  DBServerLogOn right = correction->right;
  const DBSessionRequest request = {
      .strict = true, .mayPrompt = false, .mayCorrect = false, .connectBuffer = correction->connectBuffer};
  if (DBRegistryLogOnSession(driverName, right, request, answer)) return false;
  logOn.password = right.password;
  logOn.correction = correction;
  return true;
}

bool hasOtherLetterCase(std::string_view a, std::string_view b) {
  const std::string_view first = DBWithoutOuterSpace(a), second = DBWithoutOuterSpace(b);
  return first != second && equalNames(first, second);
}

// Whose session serves who brings no password, if he has none himself.
constexpr DBLogOnMatch kLooseMatches[] = {DBLogOnMatch::UserOnAnyHost, DBLogOnMatch::Database,
                                          DBLogOnMatch::DatabaseOnAnyHost};

bool isAllowed(DBLogOnMatch match) {
  return DBComparesUsers(match) || !matchLogOnInfo;
}

// Nobody brings the password of a session that a client has opened. When its server was away and nobody was
// asked, the log-on goes on with it.
void takeUpLostSession(std::string_view driverName, const DBServerLogOn& logOn,
                       const DBSessionRequest& wanted, DBSessionAnswer& answer) {
  const DBGlobalBuffer* connectBuffer = wanted.connectBuffer.get();
  answer.session = DBRegistry().TakeUpLostSession(driverName, logOn, DBLogOnMatch::User, connectBuffer);
  for (const DBLogOnMatch match : kLooseMatches) {
    if (answer.session || wanted.strict || !isAllowed(match)) return;
    answer.session = DBRegistry().TakeUpLostSession(driverName, logOn, match, connectBuffer);
    answer.looselyMatched = answer.session != nullptr;
  }
}

// What a connect text has led elsewhere serves only who cannot log on without a password. He is tried once: a
// server that is away is waited for.
template <class LogOnHere>
bool standsIn(DBSession& elsewhere, LogOnHere logOnHere) {
  if (!elsewhere.standsIn) elsewhere.standsIn = logOnHere() != 0;
  return elsewhere.standsIn;
}

void noteCorrection(std::string_view driverName, DBServerLogOn& given,
                    const std::shared_ptr<DBGlobalBuffer>& connectBuffer, DBSession& session,
                    const std::string& password) {
  given.correction = std::make_shared<DBCorrectedLogOn>(DBCorrectedLogOn{std::string(driverName),
                                                                         given,
                                                                         DBPasswordMark(given.password),
                                                                         connectBuffer,
                                                                         {session.logOn, password},
                                                                         session.connectBuffer});
  session.corrections.push_back(given.correction);
  DBNoteCorrectedLogOn(given.correction);
}

// Who brings no password shares what is open. A connect text may hold one.
bool holdsPassword(const DBClientLogOn& client) {
  return !client.logOn.password.empty() || DBWithoutPassword(client.connectText) != client.connectText;
}

// Anybody can open a database file again, so its session ends with the last report that uses it. A cube's
// definition may lead to a server that wants the password.
bool outlivesReports(const DBClientLogOn& client) {
  if (!client.isForTable) return true;
  const std::string& server = client.logOn.serverName;
  return holdsPassword(client) ? !DBNamesSqliteFile(client.driverName, server, client.connectText)
                               : DBNamedServerFile(client.driverName, server, client.connectText).empty();
}

std::shared_ptr<DBSession> findOpenSession(const DBClientLogOn& client) {
  const DBGlobalBuffer text = DBGlobalBuffer::OfText(client.connectText);
  const auto open = DBRegistry().FindSession(client.driverName, client.logOn, DBLogOnMatch::User, &text);
  return open || !client.connectText.empty()
             ? open
             : DBRegistry().FindSessionByLogOn(client.driverName, client.logOn);
}

// Asks the driver. A server that wants a password is there again, so who brings none goes on with the log-on
// that was set aside while it was away.
ErrorCode logOnAnewOrGoOn(DBClientLogOn& client, DBSessionHandle& handle) {
  const ErrorCode refusal = DBLogOnAnew(client, handle);
  if (refusal != error::incorrectPassword || holdsPassword(client)) return refusal;
  const DBGlobalBuffer text = DBGlobalBuffer::OfText(client.connectText);
  auto lost = DBRegistry().TakeUpLostSession(client.driverName, client.logOn, DBLogOnMatch::User, &text);
  if (!lost && client.connectText.empty())
    lost = DBRegistry().TakeUpLostSessionByLogOn(client.driverName, client.logOn);
  if (!lost || !DBSessionToGoOnWith(lost->handle)) return refusal;
  handle = shareSession(client, *lost);
  return 0;
}

bool leadsElsewhere(const DBSession& open, const DBClientLogOn& client) {
  const DBGlobalBuffer text = DBGlobalBuffer::OfText(client.connectText);
  return !DBConnectionServes({open.logOn, open.connectBuffer.get()}, {client.logOn, &text},
                             DBLogOnMatch::Database);
}

}  // namespace

bool DBSetMatchLogOnInfo(bool on) {
  return matchLogOnInfo.exchange(on);
}

ErrorCode DBRegistryLogOnSession(std::string_view driverName, DBServerLogOn& logOn,
                                 const DBSessionRequest& wanted, DBSessionAnswer& answer) {
  const DBGlobalBuffer* connectBuffer = wanted.connectBuffer.get();
  answer = {DBRegistry().FindSession(driverName, logOn, DBLogOnMatch::User, connectBuffer)};
  const bool bringsPassword = !logOn.password.empty();
  // A server may have both "ann" and "Ann" as its users, perhaps even with the same password.
  if (answer.session && (!answer.session->Admits(logOn.password) ||
                         (bringsPassword && hasOtherLetterCase(answer.session->logOn.userId, logOn.userId))))
    answer.session = nullptr;
  if (!answer.session && bringsPassword && wanted.mayCorrect &&
      logOnCorrected(driverName, logOn, connectBuffer, answer))
    return 0;
  if (!answer.session && !bringsPassword && !wanted.strict) {
    const auto logOnHere = [&] {
      DBSessionRequest own = wanted;
      own.strict = true;
      own.mayPrompt = false;
      return DBRegistryLogOnSession(driverName, logOn, own, answer);
    };
    for (const DBLogOnMatch match : kLooseMatches) {
      if (answer.session || !isAllowed(match)) break;
      // One whose own log-on is set aside waits for it, and comes as nobody else meanwhile. That on another
      // host only keeps him from coming as another user.
      const DBLogOnMatch own = DBComparesUsers(match) ? DBLogOnMatch::User : DBLogOnMatch::UserOnAnyHost;
      if (DBRegistry().HasLostSession(driverName, logOn, own, connectBuffer)) break;
      const auto open = DBRegistry().FindSession(driverName, logOn, match, connectBuffer);
      if (open && DBServesFromAnyHost(match) && !standsIn(*open, logOnHere)) return 0;
      answer = {.session = open, .looselyMatched = open != nullptr};
    }
  }
  answer.reused = answer.session != nullptr;
  if (answer.reused) return 0;

  std::shared_ptr<PhysSQLDriver> driver;
  if (auto e = DBRegistry().GetDriver(driverName, driver)) return QMSetError(error::serverNotOpened, e);
  const bool mayPrompt = wanted.mayPrompt && !DBSilentLogOn::IsInForce();
  DBLogOnTexts texts = logOn;
  // A driver that cannot be asked for the type may still log on.
  const bool hasConnectText = connectBuffer && !connectBuffer->Text().empty();
  if (const ErrorCode e = completeServerType(*driver, texts, hasConnectText, mayPrompt);
      e == error::serverNotOpened)
    return e;

  auto session = std::make_shared<DBSession>(driver, texts);
  session->connectBuffer = wanted.connectBuffer;
  SQLLogOnRequest request = {.password = logOn.password, .noPrompt = !mayPrompt};
  if (auto e = session->LogOn(request)) {
    if (e == error::userCancelled) return e;
    // In the driver's dialog the user may have named a log-on that is open already.
    if (!bringsPassword) answer.session = findSameSession(*session);
    if (!bringsPassword && !answer.session) takeUpLostSession(driverName, logOn, wanted, answer);
    answer.reused = answer.session != nullptr;
    if (answer.reused) return 0;
    return e == error::serverNotOpened ? e : QMSetError(error::serverNotOpened, e);
  }
  answer.session = enterSession(session, request.password);
  answer.reused = answer.session != session;
  const bool isCorrected =
      request.password != logOn.password || !logOn.Matches(session->logOn, DBLogOnMatch::User);
  if (bringsPassword && mayPrompt && isCorrected)
    noteCorrection(driverName, logOn, wanted.connectBuffer, *answer.session, request.password);
  logOn.password = request.password;
  return 0;
}

ErrorCode DBLogOnAnew(DBClientLogOn& client, DBSessionHandle& handle) {
  handle = kNoSession;
  std::shared_ptr<PhysSQLDriver> driver;
  if (auto e = getClientDriver(client.driverName, driver)) return e;
  DBLogOnTexts texts = client.logOn;
  if (auto e = completeServerType(*driver, texts, !client.connectText.empty(), client.mayPrompt)) return e;

  auto session = std::make_shared<DBSession>(driver, texts);
  if (!client.connectText.empty())
    session->connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText(client.connectText));
  SQLLogOnRequest request = {.password = client.logOn.password, .noPrompt = !client.mayPrompt};
  if (auto e = session->LogOn(request)) return e;
  const bool keeps = outlivesReports(client);
  if (!client.connectText.empty()) client.connectText = session->connectBuffer->Text();
  session = enterSession(std::move(session), request.password);
  handle = keeps ? keepSession(*session) : session->handle;
  return 0;
}

ErrorCode DBLogOnServerByName(DBClientLogOn& client, DBSessionHandle& handle) {
  if (!holdsPassword(client))
    if (auto open = findOpenSession(client)) {
      const auto logOnHere = [&] {
        DBClientLogOn own = client;
        own.mayPrompt = false;
        return DBLogOnAnew(own, handle);
      };
      if (leadsElsewhere(*open, client) && !standsIn(*open, logOnHere)) return 0;
      handle = shareSession(client, *open);
      return 0;
    }
  if (DBIsRecordSetDriver(client.driverName)) client.mayPrompt = false;
  return logOnAnewOrGoOn(client, handle);
}

ErrorCode DBLogOnServerWithPrivateInfo(std::string_view driverName, void* privateInfo,
                                       DBSessionHandle& handle) {
  handle = kNoSession;
  std::shared_ptr<PhysSQLDriver> driver;
  if (auto e = getClientDriver(driverName, driver)) return e;
  DBLogOnTexts texts;
  // Nobody names the server, so the first type that the driver offers stands in the place of its name.
  if (auto e = fetchServerType(*driver, {}, texts.serverName)) return e;
  auto session = std::make_shared<DBSession>(driver, texts);
  if (auto e = session->LogOnWithPrivateInfo(privateInfo)) return e;
  // Equal texts say nothing here about where two connections lead, so each is entered.
  DBRegistry().AddSession(session);
  handle = keepSession(*session);
  return 0;
}

ErrorCode DBLogOffSession(DBSessionHandle session) {
  if (session == kNoSession) return QMSetError(error::serverNotOpened);
  if (DBIsSessionUsed(session)) return QMSetError(error::serverInUse);
  return DBRegistry().ReleaseSession(session);
}

ErrorCode DBLogOffServerByName(std::string_view driverName, const DBLogOnTexts& logOn) {
  DBSessionHandle handle = kNoSession;
  if (auto session = DBRegistry().FindSessionByLogOn(driverName, logOn))
    handle = session->handle;
  else if (auto lost = DBRegistry().TakeUpLostSessionByLogOn(driverName, logOn))
    handle = lost->handle;
  else if (const auto other = DBRegistry().FindSession(driverName, logOn, DBLogOnMatch::Database);
           !(other && other->keep) && fileExists(DBNamedServerFile(driverName, logOn.serverName, {})))
    return 0;  // Its session has ended with the last report that used it, as those of others will.
  return DBLogOffSession(handle);
}

ErrorCode DBFetchServerDatabaseName(std::string_view driverName, const std::string& server,
                                    std::vector<std::string>& names) {
  std::shared_ptr<PhysSQLDriver> driver;
  if (auto e = getClientDriver(driverName, driver)) return e;
  return driver->SQLFetchDatabaseName(server, names);
}

ErrorCode DBLogOnFileServer(std::string_view driverName, const FileLogOn& logOn) {
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = getClientDriver(driverName, driver)) return e;
  DriverHandle server = 0;
  return driver->LogOnServer(logOn, server);
}

ErrorCode DBLogOffFileServer(std::string_view driverName) {
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = getClientDriver(driverName, driver)) return e;
  DriverHandle server = 0;
  return driver->LogOffServer(server);
}

bool DBHasOpenSessions() {
  return !DBRegistry().ListSessions().empty();
}

ErrorCode DBDescribeSession(DBSessionHandle handle, std::array<DBLabelledText, 4>& texts) {
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
  if (!session) return QMSetError(error::notSupported);
  texts = DBDescribeLogOn(session->logOn);
  return 0;
}

bool DBLogOnMatchesSession(const DBLogOnTexts& logOn, DBSessionHandle handle, DBLogOnMatch match) {
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
  return session && logOn.Matches(session->logOn, match);
}

}  // namespace vr
