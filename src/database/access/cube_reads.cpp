/*
 * Keeps two lists for the whole process under one mutex: the reads in progress, with the thread
 * that began each, and the database that belongs to each job. Constructors enter and destructors
 * remove. Reads are listed for the calling thread only, while a job is found from any thread.
 */
#include "database/access/cube_reads.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "platform/system/thread.h"

namespace vr {
namespace {

struct ReadingThread {
  uint32_t thread;
  DBOpenedDatabase* database;
};

// A read may be ended by another thread than its own.
std::mutex cubeReadsMutex;
std::vector<ReadingThread>& cubeReads() {
  static std::vector<ReadingThread> reads;
  return reads;
}
std::map<const void*, DBOpenedDatabase*>& cubeJobs() {
  static std::map<const void*, DBOpenedDatabase*> jobs;
  return jobs;
}

}  // namespace

DBCubeRead::DBCubeRead(DBOpenedDatabase& database) : database_(database) {
  const std::lock_guard lock(cubeReadsMutex);
  cubeReads().push_back({currentThreadId(), &database});
}

DBCubeRead::~DBCubeRead() {
  const std::lock_guard lock(cubeReadsMutex);
  // The entry is found by its database, because the current thread's id would miss it when another
  // thread ends the read.
  std::erase_if(cubeReads(), [this](const ReadingThread& read) { return read.database == &database_; });
}

std::vector<DBOpenedDatabase*> DBCubeRead::OfThread() {
  const std::lock_guard lock(cubeReadsMutex);
  std::vector<DBOpenedDatabase*> own;
  // Each hit goes to the front: after reads of A and then B the answer is B, A.
  for (const auto& [thread, database] : cubeReads())
    if (thread == currentThreadId()) own.insert(own.begin(), database);
  return own;
}

// ---- Jobs

DBCubeJob::DBCubeJob(const void* job, DBOpenedDatabase& database) : job_(job) {
  const std::lock_guard lock(cubeReadsMutex);
  // A key that is entered again gets the new database in place of the old one.
  cubeJobs()[job_] = &database;
}

DBCubeJob::~DBCubeJob() {
  const std::lock_guard lock(cubeReadsMutex);
  cubeJobs().erase(job_);
}

DBOpenedDatabase* DBCubeJob::Find(const void* job) {
  const std::lock_guard lock(cubeReadsMutex);
  const auto found = cubeJobs().find(job);
  return found == cubeJobs().end() ? nullptr : found->second;
}

void DBCubeJob::Forget(const DBOpenedDatabase& database) {
  const std::lock_guard lock(cubeReadsMutex);
  // Several jobs may share the database, and all of them go; their destructors then find nothing
  // to erase.
  std::erase_if(cubeJobs(), [&](const auto& job) { return job.second == &database; });
}

}  // namespace vr
