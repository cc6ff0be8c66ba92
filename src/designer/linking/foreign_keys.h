// What servers know of the foreign keys between their tables.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <tuple>
#include <vector>

#include "database/access/connection_record.h"
#include "database/access/registry/session.h"

namespace vr {

// Its answers hold as long as it lives, and it asks for each pair of tables once.
class ForeignKeyLookup {
 public:
  enum class LogOn { Silently, MayPrompt };
  ForeignKeyLookup(DBConnectionRecord& tables, LogOn logOn) : connection_(tables), logOn_(logOn) {}

  using Keys = std::vector<SQLForeignKey>;
  // Those that lead from one table to the other. It logs on if it must. Between servers there are none, nor
  // does a table have any to itself, or one whose driver cannot tell.
  ErrorCode Find(DBTableRecord& from, DBTableRecord& to, const Keys*& keys);

 private:
  using Session = std::shared_ptr<DBSession>;
  ErrorCode sessionOf(DBTableRecord&, Session*&);

  DBConnectionRecord& connection_;
  const LogOn logOn_;
  std::map<const DBTableRecord*, Session> sessions_;  // Null where the driver cannot tell.
  std::map<std::tuple<DBSessionHandle, std::string, std::string>, Keys> answers_;
};

}  // namespace vr
