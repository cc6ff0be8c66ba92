/*
 * Answers which foreign keys lead from one table to another, and remembers what it has learnt. A
 * table is first resolved to a place, which means its server, its location and a number for its
 * bare name. The first table of a session also has the driver asked for its whole list of keys. A
 * pair is then looked up in that list by the two numbers, and the driver is asked for the pair
 * itself where the list cannot decide.
 */
#include "designer/linking/foreign_keys.h"

#include <algorithm>
#include <optional>

#include "database/access/registry/driver_names.h"
#include "database/access/registry/silent_log_on.h"
#include "database/access/report_options.h"
#include "database/access/table_driver.h"
#include "framework/base/text.h"

namespace vr {

// Locations that differ in their qualifiers or in letter case may name the same table.
uint32_t ForeignKeyLookup::nameOf(Server& server, const std::string& location) {
  // The size is read before the insertion, so new names get 0, 1, 2 and so on, and a known name
  // keeps its number. "Sales.dbo.Orders" becomes "orders". Without a dot, rfind gives npos, npos +
  // 1 is 0, and the whole location counts.
  return server.names.try_emplace(lowerText(location.substr(location.rfind('.') + 1)), server.names.size())
      .first->second;
}

ForeignKeyLookup::Server& ForeignKeyLookup::serverOf(const std::shared_ptr<DBSession>& session) {
  for (const auto& known : servers_)
    if (known->session == session) return *known;
  // Places keep plain pointers to servers, so each server is allocated by itself and stays put
  // when the vector grows.
  Server& server = *servers_.emplace_back(std::make_unique<Server>());
  server.session = session;
  Keys all;
  // A driver that does not know this question answers an error, which no user needs to see.
  DBReportOptions withoutMessages;
  withoutMessages.morePrintEngineErrorMessages = false;
  const DBOptionsScope scope(withoutMessages);
  server.tellsAll = !session->driver->SQLGetTableLinkPathInfo(session->connection, {}, {}, all);
  if (!server.tellsAll) QMClearError();
  for (SQLForeignKey& key : all) {
    const uint32_t from = nameOf(server, key.fromTable), to = nameOf(server, key.toTable);
    server.withKeys.insert({from, to});
    // The direction counts: numbers 1 and 2 give 4294967298 from 1 to 2, but 8589934593 from 2 to
    // 1. The key is moved away here, so its table names must be read before.
    server.all[pairOf(from, to)].push_back(std::move(key));
  }
  return server;
}

ErrorCode ForeignKeyLookup::placeOf(DBTableRecord& table, const Place*& place) {
  // The entry exists before the log-on is tried. After a failure it stays without a server, so the
  // error is returned once and later calls find no keys instead of logging on again. References
  // into this map survive further insertions, which lets callers hold two places.
  const auto [found, isNew] = places_.try_emplace(&table);
  place = &found->second;
  if (!isNew || !table.isServerTable) return 0;
  std::shared_ptr<PhysSQLDriver> driver;
  if (auto e = DBGetTableServerDriver(table, driver)) return e;
  if (!driver->HasTableLinkPathInfo()) return 0;
  std::optional<DBSilentLogOn> silence;
  if (logOn_ == LogOn::Silently) silence.emplace();
  std::shared_ptr<DBSession> session;
  if (auto e = DBReadyTableSession(connection_, table, session)) return e;
  Server& server = serverOf(session);
  found->second = {&server, table.GetFullPath(), nameOf(server, table.GetFullPath())};
  return 0;
}

ErrorCode ForeignKeyLookup::Find(DBTableRecord& fromTable, DBTableRecord& toTable, const Keys*& keys) {
  static const Keys none;
  keys = &none;
  const Place *from = nullptr, *to = nullptr;
  if (auto e = placeOf(fromTable, from)) return e;
  if (auto e = placeOf(toTable, to)) return e;
  if (!from->server || from->server != to->server) return 0;

  Server& server = *from->server;
  if (server.tellsAll) {
    const auto known = server.all.find(pairOf(from->name, to->name));
    if (known == server.all.end()) return 0;
    // Tables of one name may lie in different places. Unless the keys name these two, the driver is asked for
    // the pair below.
    const bool isExact = std::ranges::all_of(known->second, [&](const SQLForeignKey& key) {
      return key.fromTable == from->location && key.toTable == to->location;
    });
    // Two records with one location get past this test on purpose and end at the comparison below
    // with no keys.
    if (isExact && from->location != to->location) {
      keys = &known->second;
      return 0;
    }
  }
  if (DBCompareNames(from->location, to->location, DBNameMatch::IgnoringCase)) return 0;
  // A map keeps its elements in place, so the pointer given to the caller outlasts later pairs.
  const auto [answer, isNew] = server.ofPairs.try_emplace({from->location, to->location});
  keys = &answer->second;
  if (!isNew) return 0;
  const ErrorCode e = server.session->driver->SQLGetTableLinkPathInfo(
      server.session->connection, from->location, to->location, answer->second);
  return e == error::notImplemented ? ErrorCode{} : e;
}

ErrorCode ForeignKeyLookup::HaveKeys(DBTableRecord& first, DBTableRecord& second, bool& have) {
  const Place *one = nullptr, *other = nullptr;
  if (auto e = placeOf(first, one)) return e;
  if (auto e = placeOf(second, other)) return e;
  have = one->server && one->server == other->server &&
         (one->server->withKeys.contains(one->name) || one->server->withKeys.contains(other->name));
  return 0;
}

}  // namespace vr
