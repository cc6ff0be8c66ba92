// The star schema on a PostgreSQL server, whose administrator lets a second user see no sales.
//
//   const GuardedStar star("Star of two", "zoe");   // the data source, and who sees none
//   logOn(star.definition, "zoe", star.password);
#pragma once
#include "support/postgres_server.h"
#include "support/star.h"

namespace vr {

struct GuardedStar {
  GuardedStar(const std::string& dataSource, const std::string& user) : password(user + "s-word") {
    server.execute(starTables());
    server.execute("CREATE ROLE " + user + " LOGIN PASSWORD '" + password +
                   "'; GRANT SELECT ON ALL TABLES IN SCHEMA public TO " + user +
                   "; ALTER TABLE sales ENABLE ROW LEVEL SECURITY; CREATE POLICY none ON sales FOR SELECT TO " +
                   user + " USING (false)");
    server.registerDataSource(dataSource);
    writeFile(definition, starDefinition(dataSource));
  }

  PostgresDatabase server;
  TestFolder folder;
  std::string definition = folder / "star.cube";  // its path
  std::string password;                           // the second user's
};

}  // namespace vr
