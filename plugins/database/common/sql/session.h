// A log-on to one database, which several reads share.
//
// Each of them works on a connection of its own, in a transaction of its own. So a read needs no lock for its
// rows, can ask for rows ahead, and cannot end the others by its failure. The session keeps the connections
// that are not in use, and opens another when it has none left.
//
// While one read goes on, short ones may follow each other beside it: those of subreports. Where a read keeps
// writers out, a connection between two of them rests in its transaction, and begins the next with less work.
// All that rest end with the read that began first. So reads that overlap, one after the other, do not keep a
// writer waiting for ever.
#pragma once
#include <mutex>

#include "plugins/database/common/sql/connection.h"
#include "plugins/database/common/sql/data_source.h"
#include "plugins/database/common/sql/memory_database.h"

namespace vr::sql {

// Any thread may use a session.
class Session {
 public:
  explicit Session(DataSource);  // Logs on, or throws Failure.
  explicit Session(std::shared_ptr<const MemoryDatabase>);
  virtual ~Session() = default;
  bool isSqlite() const;

  // Remembers, for all sessions of this process with the database, that a read has failed at a text in this
  // table that is too long for its field.
  void noteLongText(const Table&) const;
  bool hasMetLongText(const Table&) const;

 private:
  friend class Transaction;
  std::unique_ptr<Connection> connect() const;
  // By which name all sessions know that a table has long texts.
  std::string nameOfTexts(const Table&) const;
  std::unique_ptr<Connection> takeIdle();
  void keep(std::unique_ptr<Connection>);
  void noteBegin(const Connection&);
  void end(std::unique_ptr<Connection>);

  DataSource source_;
  std::shared_ptr<const MemoryDatabase> memory_;  // in place of a file
  std::mutex mutex_;
  std::vector<std::unique_ptr<Connection>> idle_, resting_;
  std::vector<const Connection*> inUse_;  // in the order in which their transactions began
};

// A connection of the session, in a transaction. Statements must end before it does.
class Transaction {
 public:
  // Throws Failure, with the code for a lost connection when the database can no longer be reached. A file
  // that a writer has locked is not lost.
  explicit Transaction(std::shared_ptr<Session>, Access = Access::ReadOnly);
  ~Transaction();
  Transaction(Transaction&&) = default;

  Connection& operator*() const { return *connection_; }
  Connection* operator->() const { return connection_.get(); }

 private:
  std::shared_ptr<Session> session_;
  std::unique_ptr<Connection> connection_;
};

}  // namespace vr::sql
