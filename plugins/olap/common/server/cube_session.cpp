/*
 * Opens log-ons to the cubes of a database and resolves the names of cubes, dimensions and members
 * in them. A log-on picks the cubes that match the wanted name, lets the fill callback build their
 * tables, and enters the session in a list that each thread has for itself. Lookups go through the
 * cubes in order, take the first match and throw a Failure when there is none. Questions without a
 * session handle are answered from the end of that list, so cubeSessionOf moves the session it is
 * asked for to the end.
 */
#include "plugins/olap/common/server/cube_session.h"

#include <algorithm>
#include <filesystem>

#include "framework/base/text.h"
#include "plugins/olap/common/cube/log_on.h"

namespace vr::olap_server {

using cells::Failure;

// Weak pointers, so that the list keeps no session alive. Its order carries meaning: the session
// opened or asked last stands at the end.
static thread_local std::vector<std::weak_ptr<CubeSession>> sessionsOfThread;

std::shared_ptr<CubeSession> CubeSession::open(std::shared_ptr<const cube::Database> database,
                                               std::string_view wanted, Fill fill) {
  const auto tables = std::make_shared<sql::MemoryDatabase>();
  const std::shared_ptr<CubeSession> session(new CubeSession(tables, database, wanted, fill));
  session->application_ = std::filesystem::path(database->definition().path).stem();
  const std::string name = lowerText(wanted);
  for (const cube::CubeDefinition& cube : database->definition().cubes) {
    const std::string table = session->application_ + '.' + cube.name;
    if (name.empty() || lowerText(table) == name || lowerText(cube.name) == name)
      session->cubes_.push_back({table, Outline(database->openCube(cube.name))});
  }
  if (session->cubes_.empty()) throw Failure(DriverCode::SessionNotOpened, cubeText::noCube, {wanted});
  // The callback reads the session's cubes, so it can only run once the loop above has collected
  // them.
  fill(*session, *tables);
  tables->finish();
  std::erase_if(sessionsOfThread, [](const auto& known) { return known.expired(); });
  sessionsOfThread.push_back(session);
  return session;
}

std::shared_ptr<CubeSession> CubeSession::openIfRedefined() const {
  // Pointers are compared: getting the same database object back means that nothing has changed.
  const auto database = cube::Database::asDefinedNow(database_);
  return database == database_ ? nullptr : open(database, wanted_, fill_);
}

const Outline& CubeSession::cubeOfTable(std::string_view table) const {
  for (const OpenedCube& cube : cubes_)
    if (equalInAnyCase(cube.table, table)) return cube.outline;
  throw Failure(DriverCode::FileNotFound, cubeText::noCube, {table});
}

const Outline& CubeSession::refreshedCubeOfTable(std::string_view table) {
  const Outline& known = cubeOfTable(table);
  // The projection compares addresses, so this finds the very entry that `known` refers to. Its
  // outline is replaced in place: references to it stay valid, but member places taken before may
  // no longer fit.
  const auto opened = std::ranges::find(cubes_, &known, [](const OpenedCube& one) { return &one.outline; });
  return opened->outline = Outline(database_->openCube(known.cube().name()));
}

std::string_view CubeSession::OpenedCube::withoutTable(std::string_view name) const {
  // With the table "shop.Sales", "SHOP.sales.Region" becomes "Region", while a plain "Region"
  // stays whole. The result is a view into `name` and lives no longer than its text.
  const std::string owner = table + '.';
  const bool isQualified = lowerText(name.substr(0, owner.size())) == lowerText(owner);
  return name.substr(isQualified ? owner.size() : 0);
}
std::optional<uint32_t> CubeSession::OpenedCube::findDimension(std::string_view name) const {
  return outline.findDimension(withoutTable(name));
}

std::pair<const Outline&, MemberPlace> CubeSession::findMember(std::string_view name,
                                                               std::string_view dimension) const {
  for (const OpenedCube& cube : cubes_) {
    if (!dimension.empty() && !cube.findDimension(dimension)) continue;
    if (const auto place = cube.outline.find(cube.withoutTable(name))) return {cube.outline, *place};
  }
  throw Failure(DriverCode::Failed, cubeText::noMember, {application_, name});
}

std::pair<const Outline&, uint32_t> CubeSession::findDimension(std::string_view name) const {
  for (const OpenedCube& cube : cubes_)
    if (const auto dimension = cube.findDimension(name)) return {cube.outline, *dimension};
  throw Failure(DriverCode::Failed, cubeText::noMember, {application_, name});
}

std::shared_ptr<CubeSession> CubeSession::latestWith(std::string_view dimension) {
  for (auto known = sessionsOfThread.rbegin(); known != sessionsOfThread.rend(); ++known)
    if (std::shared_ptr<CubeSession> session = known->lock())
      for (const OpenedCube& cube : session->cubes_)
        if (cube.findDimension(dimension)) return session;
  throw Failure(DriverCode::ServerNotOpened, cubeText::noMember, {"", dimension});
}

const CubeSession& cubeSessionOf(SQLSession handle) {
  const std::shared_ptr<sql::Session> asked = sql::sessionOf(handle);
  const auto known =
      std::ranges::find_if(sessionsOfThread, [&](const auto& one) { return one.lock() == asked; });
  // With A, B, C in the list and B asked, the order becomes A, C, B. A session that this thread
  // has not opened is not in its list and leaves the order alone.
  if (known != sessionsOfThread.end()) std::rotate(known, known + 1, sessionsOfThread.end());
  return static_cast<const CubeSession&>(*asked);
}

std::shared_ptr<sql::Session> logOnToCubes(sql::LogOn& logOn, bool mayPrompt, CubeSession::Fill fill) {
  cube::Credentials credentials{logOn.user, logOn.password};
  std::string path = logOn.server;
  const auto database = std::make_shared<const cube::Database>(cube::openOrAsk(path, credentials, mayPrompt));
  if (logOn.server.empty()) logOn.server = path;  // The engine finds sessions by the texts that it gave.
  logOn.user = credentials.user;
  logOn.password = credentials.password;
  return CubeSession::open(database, logOn.database, fill);
}

}  // namespace vr::olap_server
