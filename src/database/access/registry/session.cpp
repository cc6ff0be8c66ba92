#include "database/access/registry/session.h"

#include <algorithm>

#include "database/access/file_location.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/data_source.h"
#include "platform/system/names.h"
#include "platform/system/registry_view.h"
#include "platform/system/thread.h"

namespace vr {
namespace {

constexpr std::string_view kEncryptionKey = "SSLMode";

// A driver may have filled the text up to its last byte.
std::string stateText(const char (&text)[kSQLLogOnTextSize]) {
  return {text, strnlen(text, sizeof text)};
}

std::string_view connectTextOf(const DBConnectionTexts& texts) {
  return texts.connectBuffer ? texts.connectBuffer->Text() : std::string_view();
}

// The connect text's value counts, or else that of the data source.
bool sameHostValue(std::string_view key, const DBConnectionTexts& a, const DBConnectionTexts& b) {
  const std::string first = DBEffectiveConnectValue(key, connectTextOf(a)),
                    second = DBEffectiveConnectValue(key, connectTextOf(b));
  const auto inForce = [&](const std::string& value, const DBConnectionTexts& texts) {
    return value.empty() ? DBDataSourceValue(texts.logOn.serverName, key).value_or("") : value;
  };
  return equalNames(first, second) || equalNames(inForce(first, a), inForce(second, b));
}

// What a log-on takes from its data source: all that its own texts leave open. Nothing when there is none.
std::optional<std::string> takenFromDataSource(const DBConnectionTexts& texts) {
  const RegistryView atOnce;
  if (!DBDataSourceValue(texts.logOn.serverName, "Driver")) return {};
  std::string taken;
  constexpr std::string_view kKeys[] = {"Driver", "Server", "Port", "Database", kEncryptionKey};
  for (std::string_view key : kKeys) {
    const bool isNamed = !DBEffectiveConnectValue(key, connectTextOf(texts)).empty() ||
                         (key == "Database" && !texts.logOn.database.empty());
    if (!isNamed) taken += DBDataSourceValue(texts.logOn.serverName, key).value_or("");
    taken += '\n';
  }
  return taken;
}

// How much encryption a mode demands. Without one, the data source's counts. What is misspelt may be meant as
// the strictest.
size_t demandOf(std::string mode, const std::string& dataSource) {
  constexpr std::string_view kDemands[] = {"require", "verify-ca", "verify-full"};
  if (mode.empty()) mode = DBDataSourceValue(dataSource, kEncryptionKey).value_or("");
  for (std::string_view withoutDemand : {"", "disable", "allow", "prefer"})
    if (equalNames(mode, withoutDemand)) return 0;
  const auto demand =
      std::ranges::find_if(kDemands, [&](std::string_view name) { return equalNames(mode, name); });
  return size_t(demand - kDemands) + 1;
}

// Whether the encryption of an open connection suffices for another one to the same server.
bool encryptionServes(const DBConnectionTexts& open, const DBConnectionTexts& wanted) {
  const std::string openMode = DBEffectiveConnectValue(kEncryptionKey, connectTextOf(open)),
                    wantedMode = DBEffectiveConnectValue(kEncryptionKey, connectTextOf(wanted));
  const std::string& server = wanted.logOn.serverName;  // It may be the name of a data source.
  return equalNames(openMode, wantedMode) || demandOf(openMode, server) >= demandOf(wantedMode, server);
}

DBLogOnTexts completedLogOn(const DBConnectionTexts& texts) {
  const DBConnectParts parts = DBParseOleDbConnectString(connectTextOf(texts));
  DBLogOnTexts logOn = texts.logOn;
  if (logOn.database.empty()) logOn.database = parts.database;
  // Where both name a database, the connection leads to that of the connect text.
  if (std::string named = DBEffectiveConnectValue("database", connectTextOf(texts)); !named.empty())
    logOn.database = std::move(named);
  if (logOn.userId.empty()) logOn.userId = parts.userId;
  return logOn;
}

}  // namespace

size_t DBPasswordMark(const std::string& password) {
  return std::hash<std::string>()(password);
}

DBSession::DBSession(std::shared_ptr<PhysSQLDriver> serverDriver, const DBLogOnTexts& texts)
    : driver(std::move(serverDriver)), threadId(currentThreadId()), logOn(texts) {
  putDriverText(state.serverType, sizeof state.serverType, texts.serverType);
  putDriverText(state.server, sizeof state.server, texts.serverName);
  putDriverText(state.database, sizeof state.database, texts.database);
  putDriverText(state.user, sizeof state.user, texts.userId);
  state.threadId = threadId;
}

DBSession::~DBSession() {
  // Nobody is left to hear of a failure, and it must not hide the error that has ended the session.
  const QMErrorInfoPtr current = QMGetCurrentError();
  if (LogOff()) static_cast<void>(QMSetCurrentError(current));
}

ErrorCode DBSession::LogOn(SQLLogOnRequest& request) {
  // A name that was cut to fit could be that of another file or database.
  for (const std::string* text : {&logOn.serverName, &logOn.database, &logOn.userId})
    if (text->size() >= kSQLLogOnTextSize) return QMSetError(error::sessionNotOpened);

  DBGlobalBuffer connect = connectBuffer ? *connectBuffer : DBGlobalBuffer();
  if (auto e = finishLogOn(driver->LogOn(state, request, connect, connection))) return e;
  passwordMark_ = DBPasswordMark(request.password);
  const bool changed = connectBuffer ? connect != *connectBuffer : !connect.bytes.empty();
  if (changed) connectBuffer = std::make_shared<DBGlobalBuffer>(std::move(connect));
  dataSource_ = takenFromDataSource({logOn, connectBuffer.get()});
  return 0;
}

ErrorCode DBSession::LogOnWithPrivateInfo(void* privateInfo) {
  return finishLogOn(driver->SQLLogOnSQLServerWithPrivateInfo(state, privateInfo, connection));
}

// The texts are taken after a failure too: they tell what the user has entered in the driver's dialog.
ErrorCode DBSession::finishLogOn(ErrorCode result) {
  loggedOn_ = !result;
  logOn = {.serverType = stateText(state.serverType),
           .serverName = stateText(state.server),
           .database = stateText(state.database),
           .userId = stateText(state.user),
           .serverIsDictionary = state.serverIsDictionary != 0,
           .databaseIsFile = state.databaseIsFile != 0};
  return result;
}

bool DBSession::Admits(const std::string& password) const {
  return password.empty() || passwordMark_ == DBPasswordMark(password);
}

bool DBSession::HasOtherPassword(const std::string& password) const {
  return passwordMark_ && !Admits(password);
}

bool DBSession::IsOutdated() const {
  if (!dataSource_) return false;
  const std::optional<std::string> now = takenFromDataSource({logOn, connectBuffer.get()});
  return now && now != dataSource_;
}

ErrorCode DBSession::LogOff() {
  if (!loggedOn_) return 0;
  if (auto e = driver->SQLLogOffSQLServer(connection)) return e;
  loggedOn_ = false;
  connection = {};
  return 0;
}

bool DBLeadsThere(const DBConnectionTexts& open, const DBConnectionTexts& wanted, DBLogOnMatch match) {
  // Who names no host means that of the data source, and no other to which a connect text has led.
  for (std::string_view key : {"driver", "server", "port"}) {
    const bool isNamed = !DBEffectiveConnectValue(key, connectTextOf(wanted)).empty();
    if ((isNamed || !DBServesFromAnyHost(match)) && !sameHostValue(key, open, wanted)) return false;
  }
  const DBLogOnTexts now = completedLogOn(open), then = completedLogOn(wanted);
  // A server may have both "shop" and "Shop".
  const bool isSameDatabase =
      sameStoredPath(DBWithoutOuterSpace(now.database), DBWithoutOuterSpace(then.database));
  return isSameDatabase && then.Matches(now, match);
}

bool DBConnectionServes(const DBConnectionTexts& open, const DBConnectionTexts& wanted, DBLogOnMatch match) {
  return DBLeadsThere(open, wanted, match) && encryptionServes(open, wanted);
}

bool DBSameConnection(const DBConnectionTexts& a, const DBConnectionTexts& b, DBLogOnMatch match) {
  // A server may also have both "ann" and "Ann" as its users.
  const bool isSameUser = !DBComparesUsers(match) || DBWithoutOuterSpace(completedLogOn(a).userId) ==
                                                         DBWithoutOuterSpace(completedLogOn(b).userId);
  return isSameUser && DBConnectionServes(a, b, match) && DBConnectionServes(b, a, match);
}

bool DBSameConnectText(const DBGlobalBuffer* a, const DBGlobalBuffer* b) {
  return a && b && DBWithoutPassword(*a).bytes == DBWithoutPassword(*b).bytes;
}

DBGlobalBuffer DBWithoutPassword(DBGlobalBuffer buffer) {
  const std::string_view text = buffer.Text();
  buffer.bytes.replace(0, text.size(), DBWithoutPassword(text));
  return buffer;
}

}  // namespace vr
