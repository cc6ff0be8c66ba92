// What servers know of the foreign keys between their tables.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "database/access/connection_record.h"
#include "database/access/registry/session.h"

namespace vr {

// Answers hold as long as the look-up lives. A driver that can tells all keys of its database at once; any
// other one is asked once for each pair of tables.
class ForeignKeyLookup {
 public:
  enum class LogOn { Silently, MayPrompt };
  ForeignKeyLookup(DBConnectionRecord& tables, LogOn logOn) : connection_(tables), logOn_(logOn) {}

  using Keys = std::vector<SQLForeignKey>;
  // The keys that lead from one table to the other. It logs on if it must. Between servers there are none,
  // nor does a table have any to itself, or one whose driver cannot tell.
  ErrorCode Find(DBTableRecord& from, DBTableRecord& to, const Keys*& keys);
  // Whether their database has a key for one of them, be it to a table that the report lacks. Then keys say
  // how the two belong together, or that they don't. False if the driver tells only of pairs.
  ErrorCode HaveKeys(DBTableRecord&, DBTableRecord&, bool& have);

 private:
  struct Server {
    std::shared_ptr<DBSession> session;
    bool tellsAll = false;
    std::unordered_map<std::string, uint32_t> names;  // Tables that may be the same one have one number.
    std::unordered_map<uint64_t, Keys> all;           // by the numbers of both tables
    std::unordered_set<uint32_t> withKeys;            // the numbers of all these tables
    std::map<std::pair<std::string, std::string>, Keys> ofPairs;  // by both locations
  };
  struct Place {
    Server* server = nullptr;  // Null where the driver cannot tell.
    std::string location;
    uint32_t name = 0;
  };

  ErrorCode placeOf(DBTableRecord&, const Place*&);
  Server& serverOf(const std::shared_ptr<DBSession>&);
  static uint32_t nameOf(Server&, const std::string& location);
  static uint64_t pairOf(uint32_t from, uint32_t to) { return uint64_t(from) << 32 | to; }

  DBConnectionRecord& connection_;
  const LogOn logOn_;
  std::unordered_map<const DBTableRecord*, Place> places_;
  std::vector<std::unique_ptr<Server>> servers_;
};

}  // namespace vr
