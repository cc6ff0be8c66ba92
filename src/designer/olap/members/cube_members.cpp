/*
 * Puts questions about one cube to the OLAP driver of a single database session. Open finds the
 * table of a column, readies its session and keeps both the session and the table's location; the
 * questions then go through driver() and prefix names with that location. An Outline object stores
 * a handle in the cube while it lives, and GetChildren passes that handle on with each request.
 */
#include "designer/olap/members/cube_members.h"

#include <algorithm>

#include "database/access/opened_database.h"
#include "database/access/registry/session.h"
#include "database/access/table_driver.h"
#include "database/definition/database_definition.h"
#include "database/drivers/olap_driver.h"
#include "platform/window/wait_cursor.h"
#include "report/fields/database_field.h"

namespace vr {

// The old session goes first and the new one is stored only after the last check, so a failed call
// leaves the object converting to false and its questions refused.
ErrorCode CubeMembers::Open(const Column& column) {
  session_.reset();
  DBConnectionRecord& connection = column.GetDatabaseDefinition()->GetOpenedDatabase().Connection();
  const auto& tables = connection.Tables();
  const auto table = std::ranges::find(tables, column.GetTableAlias(),
                                       [](const auto& one) -> const std::string& { return one->name; });
  if (table == tables.end()) return QMSetError(error::databaseFileNotFound);
  const CWaitCursor waiting;
  std::shared_ptr<DBSession> session;
  if (auto e = DBReadyTableSession(connection, **table, session)) return e;
  // This check is what allows driver() to use an unchecked static_cast later. No session may reach
  // session_ without passing it.
  if (!dynamic_cast<OlapDriver*>(session->driver.get())) return QMSetError(error::notSupported);
  session_ = std::move(session);
  // The alias only served to find the record. Names sent to the server are built from the location
  // instead.
  table_ = (*table)->location;
  return 0;
}

// Needs an open session: callers test session_ first, because it is dereferenced here without a
// check.
OlapDriver& CubeMembers::driver() const {
  return static_cast<OlapDriver&>(*session_->driver);
}

// The server's other cubes may have dimensions and members of the same names: "shop.Sales.Region".
std::string CubeMembers::nameInCube(const std::string& name) const {
  return table_ + '.' + name;
}
std::string CubeMembers::nameOf(const Column& dimension) const {
  return nameInCube(dimension.GetNameWithoutGeneration());
}

ErrorCode CubeMembers::GetAliasTables(Names& names) const {
  if (!session_) return QMSetError(error::notSupported);
  return driver().SQLFetchAliasTables(session_->connection, names);
}

ErrorCode CubeMembers::GetTimeSeries(Names& names) const {
  if (!session_) return QMSetError(error::notSupported);
  return driver().SQLFetchDTSMembers(session_->connection, names);
}

ErrorCode CubeMembers::IsTimeDimension(const Column& dimension, bool& isTime) const {
  // Set before anything can fail, so a caller that ignores the error still reads false.
  isTime = false;
  if (!session_) return QMSetError(error::notSupported);
  return driver().SQLIsTimeDimension(session_->connection, nameOf(dimension), isTime);
}

// The next three questions name no session. The driver takes them for the session that it was asked about
// last: another one may have a cube and a dimension of the same names.
void CubeMembers::askSession(const Column& dimension) const {
  bool isTime = false;
  static_cast<void>(IsTimeDimension(dimension, isTime));  // Not every driver has an answer.
}

ErrorCode CubeMembers::GetGenerationNames(const Column& dimension, Names& names) const {
  if (!session_) return QMSetError(error::notSupported);
  // Must stay directly before the driver call, which has no session argument. The same holds in
  // the two methods below.
  askSession(dimension);
  return driver().SQLFetchGenerationNameOfMember({}, nullptr, nameOf(dimension), names);
}

ErrorCode CubeMembers::GetLevelNames(const Column& dimension, Names& names) const {
  if (!session_) return QMSetError(error::notSupported);
  askSession(dimension);
  return driver().SQLFetchLevelNameOfMember({}, nullptr, nameOf(dimension), names);
}

ErrorCode CubeMembers::GetMembersOfLevel(const Column& dimension, const std::string& level,
                                         Names& names) const {
  if (!session_) return QMSetError(error::notSupported);
  askSession(dimension);
  return driver().SQLFetchMemberListFromLev(nameOf(dimension), level, names);
}

// The label starts as the member's own name, so it is usable even when an error is returned.
// Without an alias table that name is the answer, and no open session is needed.
ErrorCode CubeMembers::GetLabel(const Column& dimension, const std::string& member,
                                const std::string& aliasTable, std::string& label) const {
  label = member;
  if (aliasTable.empty()) return 0;
  if (!session_) return QMSetError(error::notSupported);
  MemberDescription found;
  if (auto e =
          driver().SQLFetchMemberInfo(session_->connection, nameOf(dimension), aliasTable, member, found))
    return e;
  if (!found.alias.empty()) label = found.alias;
  return 0;
}

// With an alias table a server gives only the aliases, in the same order.
ErrorCode CubeMembers::GetChildren(const std::string& member, const std::string& aliasTable,
                                   std::vector<CubeMember>& children) const {
  children.clear();
  if (!session_) return QMSetError(error::notSupported);
  const CWaitCursor waiting;
  std::vector<OlapChild> names, labels;
  const auto fetch = [&](const std::string& shownBy, std::vector<OlapChild>& found) {
    return driver().SQLFetchChildrenOfMember(session_->connection, outline_, nameInCube(member), shownBy,
                                             found);
  };
  // The names are fetched first, with an empty alias table. They also supply hasChildren; the
  // second answer is used for labels alone.
  if (auto e = fetch({}, names)) return e;
  if (!aliasTable.empty())
    if (auto e = fetch(aliasTable, labels)) return e;
  // Pairs the two answers by position and falls back to the name. Names Q1, Q2, Q3 with labels
  // "First", "" give the labels First, Q2, Q3. Nothing is added before both requests succeed, so a
  // failure leaves the result empty.
  for (size_t i = 0; i < names.size(); ++i)
    children.push_back(
        {.name = names[i].name,
         .label = i < labels.size() && !labels[i].name.empty() ? labels[i].name : names[i].name,
         .hasChildren = names[i].hasChildren});
  return 0;
}

// A driver may be unable to open the outline. Questions are answered without it, too.
CubeMembers::Outline::Outline(CubeMembers& cube) : cube_(cube) {
  // A nested Outline finds the handle set and leaves hasOpened_ false, so only the one that opened
  // the outline closes it.
  if (!cube_.session_ || cube_.outline_) return;
  hasOpened_ =
      !cube_.driver().SQLOpenOutline(cube_.session_->connection, cube_.outline_, /*forBrowsing=*/true);
  // Drops whatever a failed call left in the handle, so that GetChildren passes 0.
  if (!hasOpened_) cube_.outline_ = 0;
}

CubeMembers::Outline::~Outline() {
  if (!hasOpened_) return;
  // The close call needs the session that opened the outline, so the cube must outlive this object
  // and keep its session.
  static_cast<void>(
      cube_.driver().SQLCloseOutline(cube_.session_->connection, cube_.outline_, /*forBrowsing=*/true));
  cube_.outline_ = 0;
}

}  // namespace vr
