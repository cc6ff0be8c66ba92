// A database for a test, on either back end, and its own command line program as a witness.
#pragma once
#include <optional>

#include "support/folder.h"
#include "support/postgres_server.h"

namespace vr {

using TextRow = std::vector<std::string>;
using TextRows = std::vector<TextRow>;

enum class BackEnd { Sqlite, Postgres };
inline constexpr BackEnd kBackEnds[] = {BackEnd::Sqlite, BackEnd::Postgres};

class SampleDatabase {
 public:
  SampleDatabase(BackEnd, const std::string& statements);

  bool isSqlite() const { return !postgres_; }
  const PostgresDatabase& postgres() const { return *postgres_; }
  const std::string& server() const { return server_; }  // A path, or the name of a data source.

  // Both run sqlite3 or psql. A null is the empty text.
  void execute(const std::string& statements) const;
  TextRows query(const std::string& select) const;

 private:
  TestFolder folder_;
  std::optional<PostgresDatabase> postgres_;
  std::string server_;
};

}  // namespace vr
