// A session that the SQL driver lends to its info library. Both have the code of this folder, but only the
// driver may make connections: they go back to the session, which may outlast the library and its code.
#pragma once
#include "database/drivers/sql_blocks_api.h"
#include "plugins/database/common/sql/session.h"

namespace vr::sql {

class LentSession {
 public:
  using Begin = std::unique_ptr<Transaction> (*)(std::shared_ptr<Session>);

  // The driver's part. `begin` is its own function.
  static void Lend(std::shared_ptr<Session>& session, Begin begin, SQLConnectInfo& info) {
    info.words[0] = reinterpret_cast<uintptr_t>(&session);
    info.words[1] = reinterpret_cast<uintptr_t>(begin);
  }

  // The library's part. The connect information holds during a call of the library only.
  explicit LentSession(const SQLConnectInfo& info)
      : session_(*reinterpret_cast<std::shared_ptr<Session>*>(info.words[0])),
        begin_(reinterpret_cast<Begin>(info.words[1])) {}

  bool isSqlite() const { return session_->isSqlite(); }
  std::unique_ptr<Transaction> begin() const { return begin_(session_); }  // Throws Failure.

 private:
  std::shared_ptr<Session> session_;
  Begin begin_;
};

}  // namespace vr::sql
