/*
 * Hands connection texts in several spellings to a database definition, together with a command,
 * and browses the one column that comes of it. Both back ends must give the same names, and a
 * wrong password or a text without a source must end in an error.
 */
#include <doctest/doctest.h>

#include "database/definition/database_definition.h"
#include "framework/options/options_store.h"
#include "support/sample_database.h"
#include "values/value_bytes.h"

using namespace vr;

TEST_CASE("A connection text leads to the database, and the command's rows come in its order") {
  // The names go in as Ana, Bo and the command turns them round, so "Bo Ana " shows that its order
  // is kept.
  constexpr char kPeople[] =
      "CREATE TABLE people(name varchar(10)); INSERT INTO people VALUES ('Ana'), ('Bo');";
  const SampleDatabase sqlite(BackEnd::Sqlite, kPeople), postgres(BackEnd::Postgres, kPeople);
  const std::string user = std::string(";User ID=") + kPostgresUser;
  const struct {
    std::string connection, names;  // Without names it is refused.
  } cases[] = {
      {"Data Source=" + sqlite.server(), "Bo Ana "},
      {"Provider=MSDASQL;DSN=" + sqlite.server(), "Bo Ana "},
      {"Driver=SQLite;Database=" + sqlite.server(), "Bo Ana "},
      {"Data Source=" + postgres.server() + user + ";Password=" + kPostgresPassword, "Bo Ana "},
      {"Data Source=" + postgres.server() + user + ";Password=guess", ""},
      {"Provider=MSDASQL", ""},
  };
  GetDatabaseOptions().morePrintEngineErrorMessages = false;
  for (const auto& one : cases) {
    CAPTURE(one.connection);
    DBDatabaseDefinition database;
    database.options().browseDistinct = false;
    const ErrorCode result =
        database.AddActiveDataSource(one.connection, "SELECT name FROM people ORDER BY 1 DESC");
    // An error code of 0 means success, so it must go with the cases that expect names. The
    // refused ones have nothing to browse.
    CHECK((result == 0) == !one.names.empty());
    if (result) continue;
    DBFieldHandle name = kNoFieldHandle;
    REQUIRE(database.FindField("ado", "name", name) == 0);
    std::string names;
    CHECK(database.BrowseValues(name, 10, [&](const ValueBytes& value) {
      if (!value.IsNull()) names += std::string(valueText(value.data())) + ' ';  // Null comes while it waits.
      return true;
    }) == 0);
    CHECK(names == one.names);
  }
}
