/*
 * Opens a cube step by step and keeps each step: Connect makes the connection, FindCube opens the
 * cube on it, and questions about dimensions and the log-on go through FindCube. The password
 * comes from SetPassword or, failing that, from a table of the report that reads the same
 * database. taken_ records such a borrowed log-on with the connection string from before it, so
 * that leaveFormerUser can undo both once the tables have another one. The comparing functions
 * decide when two descriptions mean the same cube.
 */
#include "olap/cubes/cube_info.h"

#include <algorithm>
#include <map>

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/definition/database_definition.h"
#include "framework/base/text.h"
#include "framework/dialogs/quoted_string.h"
#include "olap/cubes/component_error.h"
#include "olap/cubes/database_manager.h"
#include "platform/com/bstr.h"
#include "platform/system/names.h"
#include "platform/window/application.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

using ConnectionPairs = std::map<std::string, std::string, std::less<>>;

// What follows the first text that is no pair is not read.
ConnectionPairs readConnectionPairs(std::string_view text) {
  const QuotedStringCodec codec;
  ConnectionPairs pairs;
  // Values are put in lower case, so later comparisons ignore case: USR="Anna" is kept as anna. A
  // name that comes twice keeps its last value, and a value that cannot be unquoted counts as
  // empty.
  for (auto pair = codec.ParseQuotedAssignment(text); pair; pair = codec.ParseQuotedAssignment(pair->next))
    pairs[std::string(pair->name)] = lowerText(codec.UnquoteString(pair->value).value_or(""));
  return pairs;
}

bool isUserPair(const ConnectionPairs::value_type& pair) {
  return pair.first == "USR";
}
bool isPasswordPair(const ConnectionPairs::value_type& pair) {
  return equalNames(pair.first, "PASSWORD") || equalNames(pair.first, "PWD");
}

}  // namespace

// ---- Connecting

// The log-ons with a password of the tables that read cubes of the same database, which is their server.
std::vector<TableLogOn> RDOlapCubeInfo::logOnsOfTables() const {
  std::vector<TableLogOn> logOns;
  if (!report_) return logOns;
  const DBDatabaseDefinition& tables = report_->GetDatabaseDefinition();
  for (uint16_t i = 0; i < tables.GetTableCount(); ++i) {
    TableLogOn logOn;
    // GetTableLogOnInfo answers 0 on success; a table for which it fails is passed over, not
    // reported.
    if (!tables.GetTableLogOnInfo(i, logOn) && !logOn.password.empty() && logOn.server == texts_.databaseName)
      logOns.push_back(std::move(logOn));
  }
  return logOns;
}

// The password of the cube's user opens it too. If only another user's is known, it serves where no dialog
// can ask for the right one.
std::optional<TableLogOn> RDOlapCubeInfo::logOnOfTables() const {
  const ConnectionPairs pairs = readConnectionPairs(texts_.connectionString);
  const auto named = std::ranges::find_if(pairs, isUserPair);
  // The user in the connection string goes before userName. Without either, the first log-on of
  // the tables will do.
  const std::string user = named == pairs.end() ? lowerText(texts_.userName) : named->second;
  const std::vector<TableLogOn> logOns = logOnsOfTables();
  for (const TableLogOn& logOn : logOns)
    if (user.empty() || lowerText(logOn.user) == user) return logOn;
  // For user anna and log-ons of bob and carl there is no match: with a display the answer is
  // empty, and without one it is carl's, the last.
  return logOns.empty() || hasDisplay() ? std::nullopt : std::optional(logOns.back());
}

std::string RDOlapCubeInfo::credentials(const std::optional<TableLogOn>& ofTables) const {
  std::string pairs;
  // An empty value leaves out its pair, so the result is like USR="anna";PWD="x", one of the two,
  // or an empty text. User and password come from the same source, either the table or this
  // record.
  const auto append = [&](std::string_view key, const std::string& value) {
    if (value.empty()) return;
    if (!pairs.empty()) pairs += ';';
    (pairs += key) += QuotedStringCodec().QuoteString(value);
  };
  append("USR=", ofTables ? ofTables->user : texts_.userName);
  append("PWD=", ofTables ? ofTables->password : password_);
  return pairs;
}

// Where the tables have got another log-on, the cube shows no more what the former user may see.
void RDOlapCubeInfo::leaveFormerUser() {
  if (!taken_) return;
  const std::vector<TableLogOn> logOns = logOnsOfTables();
  const bool isStillThere = std::ranges::any_of(logOns, [&](const TableLogOn& logOn) {
    return logOn.user == taken_->logOn.user && logOn.password == taken_->logOn.password;
  });
  // With no log-on in the tables there is nothing to change to, so the connection stays, as it
  // does while the taken log-on is still among them.
  if (logOns.empty() || isStillThere) return;
  connection_ = nullptr;
  // The string in use may name the former user, for whom logOnOfTables would then look, so the
  // earlier one comes back.
  texts_.connectionString = std::move(taken_->connectionString);
  taken_.reset();
}

ErrorCode RDOlapCubeInfo::Connect(ComPtr<IOlapConnection>& connection) {
  // An open cube keeps its connection and user; the check waits until the cube has been let go.
  if (!cube_) leaveFormerUser();
  connection = connection_;
  if (connection) return 0;
  const CWaitCursor wait;
  // A password set for this record goes before those of the tables, which are then not asked.
  const std::optional<TableLogOn> ofTables = password_.empty() ? logOnOfTables() : std::nullopt;
  OLAPDatabaseManager::Opened opened;
  if (auto e = OLAPDatabaseManager::Connect({.databaseName = texts_.databaseName,
                                             .driverPath = texts_.driverPath,
                                             .connectionString = texts_.connectionString,
                                             .credentials = credentials(ofTables),
                                             .flags = kOlapOpenStored},
                                            opened))
    return e;
  // Has to come before the texts are replaced below, because it keeps the connection string as it
  // was before connecting.
  taken_ = ofTables ? std::optional(TakenLogOn{*ofTables, texts_.connectionString}) : std::nullopt;
  // From here on the texts describe what was really opened; an empty answer leaves the former text
  // in place.
  if (!opened.databaseName.empty()) texts_.databaseName = std::move(opened.databaseName);
  if (!opened.connectionString.empty()) texts_.connectionString = std::move(opened.connectionString);
  connection = connection_ = std::move(opened.connection);
  return 0;
}

// A cube that cannot be activated is let go, so that the next call fails too.
ErrorCode RDOlapCubeInfo::FindCube(ComPtr<IOlapCube>& cube) {
  cube = cube_;
  if (cube) return 0;
  const CWaitCursor wait;
  ComPtr<IOlapConnection> connection;
  // Connect keeps the connection even if the cube then fails to open, so another try needs no new
  // log-on.
  if (auto e = Connect(connection)) return e;
  HRESULT h = connection->OpenCube(Bstr(texts_.cubeName).get(), cube.out());
  if (succeeded(h)) h = cube->Activate(1);
  if (failed(h)) {
    cube = nullptr;
    return setComponentError(error::cubeNotOpened, h, texts_.cubeName);
  }
  cube_ = cube;
  return 0;
}

ErrorCode RDOlapCubeInfo::FindDimension(std::string_view name, ComPtr<IOlapDimension>& dimension) {
  dimension = nullptr;
  ComPtr<IOlapCube> cube;
  if (auto e = FindCube(cube)) return e;
  const HRESULT h = cube->GetDimension(Bstr(name).get(), dimension.out());
  // This status gets an error of its own, so that callers can tell a dimension the cube does not
  // have from one that fails to open.
  if (h == kOlapNoSuchDimension) return QMSetError(error::dimensionNotFound, 0, std::string(name));
  return failed(h) ? setComponentError(error::dimensionNotOpened, h, std::string(name)) : 0;
}

ErrorCode RDOlapCubeInfo::GetDimensionNames(std::vector<std::string>& names) {
  names.clear();
  ComPtr<IOlapCube> cube;
  if (auto e = FindCube(cube)) return e;
  ComPtr<IOlapDimensions> dimensions;
  int16_t count = 0;
  HRESULT h = cube->GetDimensions(dimensions.out());
  if (succeeded(h)) h = dimensions->GetCount(&count);
  // Stops at the first failure, when names may hold only the start of the list; use it only if the
  // answer is 0.
  for (int16_t i = 0; i < count && succeeded(h); ++i) {
    ComPtr<IOlapDimension> dimension;
    Bstr name;
    h = dimensions->GetItem(i, dimension.out());
    if (succeeded(h)) h = dimension->GetName(name.out());
    names.push_back(name.text());
  }
  return failed(h) ? setComponentError(error::cubeDimensionsNotRead, h) : 0;
}

ErrorCode RDOlapCubeInfo::GetLogOnInfo(OlapLogOnTexts& texts) {
  texts = {};
  ComPtr<IOlapCube> cube;
  if (auto e = FindCube(cube)) return e;
  const ComPtr<IOlapCubeLogOn> logOn = cube.as<IOlapCubeLogOn>();
  // No call has left a status here, so E_NOINTERFACE stands for the interface that the cube lacks.
  if (!logOn) return setComponentError(error::cubeLogOnInfoFailed, E_NOINTERFACE);
  Bstr found[7];
  const HRESULT h = logOn->GetLogOnTexts(found[0].out(), found[1].out(), found[2].out(), found[3].out(),
                                         found[4].out(), found[5].out(), found[6].out());
  if (failed(h)) return setComponentError(error::cubeLogOnInfoFailed, h);
  std::string library = found[0].text();
  if (library.size() > 1 && library[1] == '2') library[1] = 'q';  // "xqsolap", as in driver_names.h
  texts = {.library = std::move(library),
           .server = found[1].text(),
           .user = found[2].text(),
           .database = found[3].text(),
           .password = found[4].text(),
           .others = {found[5].text(), found[6].text()}};
  return 0;
}

ErrorCode RDOlapCubeInfo::LogOnToServer(std::string_view driver, DBSessionHandle& session) {
  session = kNoSession;
  const CWaitCursor wait;
  OlapLogOnTexts texts;
  if (auto e = GetLogOnInfo(texts)) return e;
  DBClientLogOn client;
  client.driverName = driver.empty() ? texts.library : driver;
  client.logOn.serverName = texts.server;
  client.logOn.database = texts.database;
  client.logOn.userId = texts.user;
  // With a password DBLogOnServerByName logs on anew, and without one it takes the session that is open.
  if (!DBRegistry().FindSessionByLogOn(client.driverName, client.logOn))
    client.logOn.password = password_.empty() ? texts.password : password_;
  const ErrorCode e = DBLogOnServerByName(client, session);
  return e ? QMSetError(error::olapDllNotOpened, e, client.driverName) : 0;
}

ErrorCode RDOlapCubeInfo::TestConnection() {
  ComPtr<IOlapConnection> connection;
  // Without a connection the test is a normal Connect, whose result is kept. Otherwise a second
  // record with the same texts and password connects, and lets go of its connection when it ends.
  if (!connection_) return Connect(connection);
  RDOlapCubeInfo another(texts_);
  another.SetPassword(password_);
  return another.Connect(connection);
}

// ---- What it describes

void RDOlapCubeInfo::InitFrom(const RDOlapCubeInfo& other) {
  texts_ = other.texts_;
  TakeInterfaces(other);
}

void RDOlapCubeInfo::TakeInterfaces(const RDOlapCubeInfo& other) {
  cube_ = other.cube_;
  connection_ = other.connection_;
  // Goes along with the connection, so that leaveFormerUser can later give it up in this record
  // too.
  taken_ = other.taken_;
}

void RDOlapCubeInfo::Clear() {
  cube_ = nullptr;
  connection_ = nullptr;
  taken_.reset();
  texts_ = {};
}

bool RDOlapCubeInfo::Matches(const RDOlapCubeInfo& described) const {
  if (cube_ && cube_ == described.cube_) return true;
  const OlapCubeTexts& other = described.texts_;
  // userName must agree here even if one of the two is empty, unlike a user in the connection
  // strings, which may be missing from one.
  for (const auto text : {&OlapCubeTexts::databaseType, &OlapCubeTexts::extraText, &OlapCubeTexts::cubeName,
                          &OlapCubeTexts::userName})
    if (!equalInAnyCase(texts_.*text, other.*text)) return false;
  // Definitions whose paths differ in letter case are two files.
  const DBLogOnTexts database{.serverName = texts_.databaseName};
  return database.Matches({.serverName = other.databaseName}, DBLogOnMatch::Database) &&
         SameDriverName(texts_.driverPath, other.driverPath) &&
         SameConnectionString(texts_.connectionString, other.connectionString);
}

bool RDOlapCubeInfo::SameDriverName(std::string_view path, std::string_view other) {
  const auto withoutFamily = [](std::string_view name) {
    std::string text(name);
    // Both x2solap and xqsolap become xQsolap and match. A name of one letter is left as it is.
    if (text.size() > 1) text[1] = 'Q';
    return text;
  };
  return equalInAnyCase(withoutFamily(path), withoutFamily(other));
}

bool RDOlapCubeInfo::SameConnectionString(std::string_view own, std::string_view other) {
  const ConnectionPairs ours = readConnectionPairs(own), theirs = readConnectionPairs(other);
  const auto holds = [](const ConnectionPairs& pairs, const ConnectionPairs::value_type& wanted) {
    const auto found = pairs.find(wanted.first);
    return found != pairs.end() && found->second == wanted.second;
  };
  // A log-on without a user is that of whoever opens the cube.
  const auto user = std::ranges::find_if(ours, isUserPair),
             otherUser = std::ranges::find_if(theirs, isUserPair);
  // USR="anna" against USR="bob" ends here; against a string without USR the comparison goes on.
  if (user != ours.end() && otherUser != theirs.end() && user->second != otherUser->second) return false;
  // Users apart, the two passes find a pair that either string lacks or gives another value. Only
  // the first skips passwords: PWD="x" in own alone still matches, but in other alone it does not,
  // nor do two different ones.
  return std::ranges::all_of(
             ours,
             [&](auto& pair) { return isUserPair(pair) || isPasswordPair(pair) || holds(theirs, pair); }) &&
         std::ranges::all_of(theirs, [&](auto& pair) { return isUserPair(pair) || holds(ours, pair); });
}

}  // namespace vr
