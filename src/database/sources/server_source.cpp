/*
 * Ties one table on a server to a driver, a log-on and a session handle, and opens it through
 * them. The opening functions hand openBy a callback; it tries the session at hand, logs on when
 * that one is missing or lost, and stores the file only after everything has succeeded. The log-on
 * texts, the driver and the handle belong together: SetLogOn drops the handle, and takeSession
 * replaces all three. A source made from owner and id alone has no driver until bindDriver, Clone
 * or takeSession gives it one, and the description and capability calls need it.
 */
#include "database/sources/server_source.h"

#include "database/access/read/data_file.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/first_failure.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/opened_list.h"
#include "database/access/server_files.h"
#include "database/dictionary/document.h"
#include "database/sources/stored_source.h"

namespace vr {

DBServerTableSource::DBServerTableSource(DBTableSourceOwner& owner, std::string_view location, TableKind kind,
                                         const DBSession& session, uint32_t id)
    : DBTableSource(owner, id), driver_(session.driver), logOn_{session.logOn}, session_(session.handle) {
  driverName_ = driver_->GetDriverName();
  location_.fileName = location;
  tableType_ = kind;
}

// The open table points at the wanted fields, which go before the base does.
DBServerTableSource::~DBServerTableSource() {
  file_.reset();
}

// The clone shares the driver and the session handle. ledFrom_ is not copied, so the clone's
// IsLedElsewhere answers false until it is itself led to another server.
std::unique_ptr<DBTableSource> DBServerTableSource::Clone(uint32_t id) const {
  auto clone = std::make_unique<DBServerTableSource>(GetOwner(), id);
  clone->location_.fileName = location_.fileName;
  clone->tableType_ = tableType_;
  clone->driverName_ = driverName_;
  clone->driver_ = driver_;
  clone->logOn_ = logOn_;
  clone->givenServerPath_ = givenServerPath_;
  clone->session_ = session_;
  return clone;
}

ErrorCode DBServerTableSource::bindDriver() {
  return DBRegistry().GetDriver(driverName_, driver_);
}

void DBServerTableSource::storeOwnPart(StoredSource& stored) const {
  stored.logOn = logOn_;
  // The path as it was given goes into the document only while it still leads to the server in
  // use. After a change to another server the two differ, and the log-on's own name is stored.
  if (!givenServerPath_.empty() && findServerFile(givenServerPath_) == logOn_.serverName)
    stored.logOn.serverName = givenServerPath_;
  // Some drivers take a connect text, which may hold a password, as the server's or the database's name.
  stored.logOn.serverName = DBWithoutPassword(stored.logOn.serverName);
  stored.logOn.database = DBWithoutPassword(stored.logOn.database);
}

// Going through SetLogOn also drops a session that belonged to the earlier log-on.
void DBServerTableSource::takeOwnPart(const StoredSource& stored) {
  SetLogOn({stored.logOn});
}

// The table's name is an alias, which the user may have changed.
std::string DBServerTableSource::GetFullPath() const {
  // Server "srv" and location "dbo.orders" give "srv.dbo.orders". Without a location, the table's
  // name takes its place.
  return logOn_.serverName + "." + (location_.fileName.empty() ? tableName_ : location_.fileName);
}

// Everything is asked of the driver before the source is changed, so a driver call that fails
// leaves the source as it was.
ErrorCode DBServerTableSource::LoadFromOpenFile(DriverHandle file) {
  TableDescription table;
  std::optional<DBParamList> parameters;
  if (auto e = driver_->FetchDataFileInfoWithParams(file, table, parameters)) return e;
  // An empty field list is no failure yet: the plainer call gets a second chance, with the
  // parameters if the first call found some.
  if (table.fields.empty())
    if (auto e = driver_->SQLFetchDataFileInfo(file, table, parameters ? &*parameters : nullptr)) return e;
  if (table.fields.empty()) return QMSetError(error::noFieldsInFile, 0, GetFullPath());
  // The oldest drivers tell of parameters only now.
  if (driver_->GetDataFileInfoLevel() < 2 && driver_->IsVersionAtLeast117())
    if (auto e = driver_->SQLFetchTableParamInfo(file, table.kind, parameters)) return e;
  TableIndexes indexes;
  if (auto e = driver_->SQLFetchDataFileIndexInfo(file, &table, indexes)) return e;
  if (auto e = SetFromDriverInfo(table, indexes)) return e;
  if (parameters) AddParametersFromList(*parameters);
  return 0;
}

// ---- Parameters

DBTableParameter* DBServerTableSource::GetParameter(size_t position) const {
  return position < parameters_.size() ? parameters_[position].get() : nullptr;
}

// Compares addresses, not contents, so an equal copy of a parameter is not found.
std::optional<uint16_t> DBServerTableSource::FindParameter(const DBTableParameter& parameter) const {
  for (size_t i = 0; i < parameters_.size(); ++i)
    if (parameters_[i].get() == &parameter) return uint16_t(i);
  return {};
}

void DBServerTableSource::AddParameter(std::unique_ptr<DBTableParameter> parameter) {
  parameters_.push_back(std::move(parameter));
  // The count only grows here. With 3 stored and 1 loaded it stays 3; a fourth loaded parameter
  // makes it 4.
  storedParameterCount_ = std::max(storedParameterCount_, parameters_.size());
}

void DBServerTableSource::AddParametersFromList(const DBParamList& list) {
  for (const DBParamDesc& description : list)
    AddParameter(std::make_unique<DBTableParameter>(*this, description, idForPart()));
}

// Without parameters this is an empty list, not a missing one.
std::optional<DBParamList> DBServerTableSource::GetParameterList() const {
  DBParamList list;
  for (const auto& parameter : parameters_) list.push_back(parameter->MakeParamDesc());
  return list;
}

// ---- The session

void DBServerTableSource::SetLogOn(const DBServerLogOn& logOn) {
  logOn_ = logOn;
  session_ = kNoSession;
}

// Must run before logOn_.serverName is overwritten, because it takes the server being left from
// there. Only the first departure counts: going from A to B and on to C keeps A.
void DBServerTableSource::noteServer(const std::string& next) {
  if (!ledFrom_ && next != logOn_.serverName) ledFrom_ = findServerFile(logOn_.serverName);
}

// Both sides are compared as found paths. Going from A to B and back to A therefore counts as not
// led elsewhere.
bool DBServerTableSource::IsLedElsewhere() const {
  return ledFrom_ && *ledFrom_ != findServerFile(logOn_.serverName);
}

// Works on a copy, so that the log-on in use can still be compared with the changed one. With any
// time but Now it only remembers the log-on, and openBy logs on later.
ErrorCode DBServerTableSource::SetLogOnInfo(const DBServerLogOn& given, DBLogOnTime when) {
  DBServerLogOn changed = logOn_;
  changed.SetStrings(given);
  changed.serverIsDictionary = given.serverIsDictionary;
  changed.databaseIsFile = given.databaseIsFile;
  // A password is never sent to another server than the one that it was given for.
  if (!given.password.empty() || !changed.Matches(logOn_, DBLogOnMatch::User)) {
    // With no password given and the same user on the same server, this is skipped and the known
    // password stays. For another server, an empty one replaces it.
    changed.password = given.password;
    changed.correction.reset();
  }
  noteServer(changed.serverName);
  SetLogOn(changed);
  return when == DBLogOnTime::Now ? LogOnSession() : ErrorCode{};
}

bool DBServerTableSource::MatchesSource(const DBServerTableSource& other, DBLogOnMatch match) const {
  return DBDriverNamesMatch(driverName_, other.driverName_) &&
         DBSameConnection({logOn_, nullptr}, {other.logOn_, nullptr}, match);
}

std::shared_ptr<DBSession> DBServerTableSource::currentSession() const {
  return DBSessionToGoOnWith(session_);
}

std::string DBServerTableSource::findServerFile(const std::string& serverName) const {
  return DBFindServerFile(driverName_, serverName, GetCatalog().GetBaseFolder());
}

void DBServerTableSource::LocateServerFile() {
  std::string found = findServerFile(logOn_.serverName);
  // The log-on gets the found path and givenServerPath_ the former one. When the search returns
  // the name unchanged nothing is touched, so a repeated call does not overwrite the given path
  // with the found one.
  if (found != logOn_.serverName) givenServerPath_ = std::exchange(logOn_.serverName, std::move(found));
}

// The handle is cleared first, so after a failed log-on the source has no session rather than an
// outdated one.
ErrorCode DBServerTableSource::LogOnSession(Share share) {
  session_ = kNoSession;
  // Copied before LocateServerFile can change the server's name, since the owner's other sources
  // are matched by the log-on as it was.
  const DBServerLogOn before = logOn_;
  LocateServerFile();
  DBSessionAnswer answer;
  if (auto e = DBRegistryLogOnSession(driverName_, logOn_, {}, answer)) return e;
  if (share == Share::Everyone)
    GetOwner().SetSessionOfSQLTables(answer.session->handle, &before, logOn_.password);
  takeSession(*answer.session);
  return 0;
}

bool DBServerTableSource::RefreshSession(DBSessionHandle handle, const std::string& password) {
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
  if (!session) return false;
  LocateServerFile();
  // An empty password leaves the known one alone as long as the log-on matches the session's. This
  // has to be tested before takeSession, which makes the texts equal.
  if (!password.empty() || !logOn_.Matches(session->logOn, DBLogOnMatch::User)) logOn_.password = password;
  takeSession(*session);
  return true;
}

void DBServerTableSource::takeSession(const DBSession& session) {
  const DBLogOnTexts& now = session.logOn;
  // Compared before anything is overwritten. A log-on that brings the same driver and texts leaves
  // the catalog unmodified.
  if (session.driver != driver_ || now.serverName != logOn_.serverName || now.database != logOn_.database ||
      now.userId != logOn_.userId)
    GetCatalog().MarkModified();
  noteServer(now.serverName);                // The user may have typed another one.
  static_cast<DBLogOnTexts&>(logOn_) = now;  // The password stays.
  driver_ = session.driver;
  driverName_ = driver_->GetDriverName();
  session_ = session.handle;
}

ErrorCode DBServerTableSource::FetchConnectInfo(SQLConnectInfo& info) {
  const std::shared_ptr<DBSession> session = currentSession();
  if (!session) return QMSetError(error::serverNotOpened);
  return session->driver->SQLFetchConnectInfo(session->connection, info);
}

// ---- Opening and reading

DBServerFile& DBServerTableSource::serverFile() const {
  // Needs an open file. The cast holds because openBy, which fills file_ here, puts in nothing but
  // a DBServerFile.
  return static_cast<DBServerFile&>(*file_);
}

// Succeeds at once when the table is already open. On failure file_ stays empty, since the new
// file is held locally until the end.
ErrorCode DBServerTableSource::openBy(const Opener& open) {
  if (IsOpen()) return 0;
  std::unique_ptr<DBServerFile> file;
  // A session that has been open for a while may turn out to be lost.
  const std::shared_ptr<DBSession> older = currentSession();
  if (older)
    if (auto e = open(older, file); e && e != error::serverNotOpened) return e;
  // Reached without a file when there was no session or the older one answered serverNotOpened.
  // The fresh session gets one attempt, and its error goes to the caller.
  if (!file) {
    if (auto e = LogOnSession(Share::Everyone)) return e;
    if (auto e = open(currentSession(), file)) return e;
  }
  // The file goes on using these fields while it is open, so it gets the source's own copy and not
  // the catalog's list, which may change meanwhile.
  wantedFields_ = GetCatalog().selection.fields;
  file->SetWantedFields(wantedFields_);
  file_ = std::move(file);
  return 0;
}

// The path is built inside the callback because logging on between two attempts may change the
// server's name.
ErrorCode DBServerTableSource::OpenDataFile() {
  return openBy([&](std::shared_ptr<DBSession> session, std::unique_ptr<DBServerFile>& file) {
    return DBServerFile::Open(std::move(session), SQLTableToOpen{GetFullPath(), tableName_, tableType_},
                              file);
  });
}

ErrorCode DBServerTableSource::OpenDataFileAndIndexChoice(const TableDescription& table,
                                                          const TableIndexes& indexes) {
  return openBy([&](std::shared_ptr<DBSession> session, std::unique_ptr<DBServerFile>& file) {
    return DBServerFile::Open(std::move(session), GetFullPath(), table, indexes, file);
  });
}

ErrorCode DBServerTableSource::TestOpen() {
  // Listed before the test, to tell a session that the test opened from those that were there
  // already.
  const std::vector<DBSessionEntry> before = DBRegistry().ListSessions();
  FirstFailure failure;
  failure.Note(DBTableSource::TestOpen());
  const std::shared_ptr<DBSession> session = currentSession();
  // A client's log-on was only set aside while its server was away.
  if (session && !session->IsReliedOn() &&
      std::ranges::count(before, session->handle, &DBSessionEntry::handle) == 0)
    DBRegistry().RemoveSession(std::exchange(session_, kNoSession));
  // The test's own result is kept over the clean-up and raised only now.
  return failure.Raise();
}

ErrorCode DBServerTableSource::InitQueryForReading(SQLQueryArguments& query, SQLGeneratedParts& generated,
                                                   SQLQueryProgress* progress) {
  if (auto e = requireOpen()) return e;
  if (auto e = serverFile().Execute(query, generated, progress)) return e;
  file_->reading = true;
  return 0;
}

// The computed values lie behind the fields and a spare byte (source_reading.cpp).
void DBServerTableSource::prepareRecordRead() {
  // There are more flags than fields only when computed values were laid out. With 3 fields in 20
  // bytes, these values start at byte 21 and their flags at index 3. Otherwise the file is told
  // that there is no place for them.
  if (flat_.nulls.size() > flat_.fieldCount)
    serverFile().DeliverComputed(flat_.values.data() + flat_.length + 1,
                                 flat_.nulls.data() + flat_.fieldCount);
  else
    serverFile().DeliverComputed(nullptr, nullptr);
}

// ---- The driver

ErrorCode DBServerTableSource::GetCapability(SQLCapability capability, SQLAnswer& answer) {
  // Stands in when there is no session, so that the driver can be asked without logging on.
  const DBSession notLoggedOn(driver_, logOn_);
  const std::shared_ptr<DBSession> session = currentSession();
  const DBSession& asked = session ? *session : notLoggedOn;
  return driver_->GetServerCapability(&asked.state, asked.connection, capability, answer);
}

// An error and an unknown answer both count as no.
bool DBServerTableSource::can(SQLCapability capability) {
  SQLAnswer answer = SQLAnswer::Unknown;
  return !GetCapability(capability, answer) && answer == SQLAnswer::Yes;
}

ErrorCode DBServerTableSource::FetchJoinOptionInfo(std::vector<SQLJoinChoice>& joins) {
  return driver_->SQLFetchJoinOptionInfo(joins);
}

bool DBServerTableSource::HasJoinOptions() {
  std::vector<SQLJoinChoice> joins;
  return !FetchJoinOptionInfo(joins) && !joins.empty();
}

}  // namespace vr
