// PostgreSQL for tests and benchmarks. A program has one server, started on first use on a free port of the
// loopback address. It asks for passwords, and it ends with the program, however that ends.
//
//   PostgresDatabase shop;
//   shop.execute("CREATE TABLE t(n integer); INSERT INTO t VALUES (1)");
//   shop.registerDataSource("Shop");
//   logOn("Shop", kPostgresUser, kPostgresPassword);
//
// Every failure throws, also when PostgreSQL is not installed.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace vr {

inline constexpr char kPostgresHost[] = "127.0.0.1";
inline constexpr char kPostgresUser[] = "reporter";  // may do everything, also create other users
inline constexpr char kPostgresPassword[] = "open-sesame";

uint16_t postgresPort();

// A new, empty database on that server, in UTF-8. It lasts as long as the server.
class PostgresDatabase {
 public:
  PostgresDatabase();
  const std::string& name() const { return name_; }
  std::string connectionText() const;  // for libpq and psql, with the password

  // Both run psql. The rows hold the texts that it prints; a null is the empty text.
  void execute(const std::string& statements) const;
  std::vector<std::vector<std::string>> query(const std::string& select) const;

  // Enters the database in the user's registry as a data source of the SQL driver.
  void registerDataSource(const std::string& dataSource) const;
  // Ends every connection to this database from the server's side, and waits until they are gone.
  void killConnections() const;
  // Does so and refuses new ones, as if the server were off, until it is back. Meanwhile nothing can be executed.
  void setAway(bool) const;

 private:
  std::string name_;
};

}  // namespace vr
