// Which databases are reading cubes just now. Formulas ask the one that they are evaluated for about members.
#pragma once
#include <vector>

namespace vr {

class DBOpenedDatabase;

// Stands in the list of the thread that made it, for as long as it lives.
class DBCubeRead {
 public:
  explicit DBCubeRead(DBOpenedDatabase&);
  ~DBCubeRead();
  DBCubeRead(const DBCubeRead&) = delete;

  // Those of the calling thread, the latest first. They are good until it ends one of the reads.
  static std::vector<DBOpenedDatabase*> OfThread();

 private:
  DBOpenedDatabase& database_;
};

}  // namespace vr
