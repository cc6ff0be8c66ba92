// Where a log-on leads. A data source is a key of the registry, the user's or else the machine's:
//
//   Software\ODBC\ODBC.INI\NAME
//     Driver    "SQLite" or "PostgreSQL"
//     Database  the file, or the database on the server
//     Server, Port, SSLMode
//
// A connect text has the same keys: "Server=db.example.org;Port=5433". A value in braces may hold ";", and
// "}}" for "}".
#pragma once
#include <string>
#include <vector>

namespace vr::sql {

struct LogOn {
  std::string server;  // The name of a data source, or else the path of a SQLite file.
  std::string database;
  std::string user;
  std::string password;
  std::string connectText;
};

struct DataSource {
  bool hasDriver(const char* name) const;  // Letter case does not count.

  std::string driver;
  std::string database;
  std::string server;
  std::string port;
  std::string sslMode;
  std::string user;
  std::string password;
};

inline constexpr char kSqliteDriver[] = "SQLite", kPostgresDriver[] = "PostgreSQL";

// The keys of the connect text win, then the log-on's database, then the data source. The path of a SQLite
// file is the database itself, so the log-on's does not count there.
DataSource resolveDataSource(const LogOn&);
// The database of the data source or the connect text, which serves a log-on that names none. Empty for a
// file.
std::string usualDatabase(const LogOn&);

// Makes or replaces the user's data source of this name. Texts that are empty are left out, and so are user
// and password.
void registerDataSource(const std::string& name, const DataSource&);

std::vector<std::string> dataSourceNames();  // Sorted, and each of them once.

std::string sqliteFileFilter();  // For a dialog in which the user chooses such a file.

}  // namespace vr::sql
