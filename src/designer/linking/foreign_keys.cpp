#include "designer/linking/foreign_keys.h"

#include <optional>

#include "database/access/registry/driver_names.h"
#include "database/access/registry/silent_log_on.h"
#include "database/access/table_driver.h"

namespace vr {

ErrorCode ForeignKeyLookup::sessionOf(DBTableRecord& table, Session*& session) {
  const auto [place, isNew] = sessions_.try_emplace(&table);
  session = &place->second;
  if (!isNew) return 0;
  std::shared_ptr<PhysSQLDriver> driver;
  if (auto e = DBGetTableServerDriver(table, driver)) return e;
  if (!driver->HasTableLinkPathInfo()) return 0;
  std::optional<DBSilentLogOn> silence;
  if (logOn_ == LogOn::Silently) silence.emplace();
  return DBReadyTableSession(connection_, table, *session);
}

ErrorCode ForeignKeyLookup::Find(DBTableRecord& from, DBTableRecord& to, const Keys*& keys) {
  static const Keys none;
  keys = &none;
  if (!from.isServerTable || !to.isServerTable || !DBDriverNamesMatch(from.driverName, to.driverName))
    return 0;
  Session *session = nullptr, *toSession = nullptr;
  if (auto e = sessionOf(from, session)) return e;
  if (auto e = sessionOf(to, toSession)) return e;
  if (!*session || *session != *toSession) return 0;

  const std::string fromName = from.GetFullPath(), toName = to.GetFullPath();
  if (DBCompareNames(fromName, toName, DBNameMatch::IgnoringCase)) return 0;
  const auto [place, isNew] = answers_.try_emplace({(*session)->handle, fromName, toName});
  keys = &place->second;
  if (!isNew) return 0;
  const ErrorCode e =
      (*session)->driver->SQLGetTableLinkPathInfo((*session)->connection, fromName, toName, place->second);
  return e == error::notImplemented ? ErrorCode{} : e;
}

}  // namespace vr
