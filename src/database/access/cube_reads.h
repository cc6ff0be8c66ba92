// Which databases have the cubes that formulas ask about: those that are being read just now, and those of
// reports whose records are there already.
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

  // The databases that this thread reads, the latest first. Good until it ends one of the reads.
  static std::vector<DBOpenedDatabase*> OfThread();

 private:
  DBOpenedDatabase& database_;
};

// A job over the cubes of a report. Pages evaluate formulas too, and so does who edits one, when nothing is
// read any more. `job` is what formulas name it by.
class DBCubeJob {
 public:
  DBCubeJob(const void* job, DBOpenedDatabase&);
  ~DBCubeJob();
  DBCubeJob(const DBCubeJob&) = delete;

  static DBOpenedDatabase* Find(const void* job);  // null: it has no cubes, or they are gone
  static void Forget(const DBOpenedDatabase&);

 private:
  const void* const job_;
};

}  // namespace vr
