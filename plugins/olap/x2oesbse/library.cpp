// The server driver for reports that read a cube into their details: each cube is a table, "shop.Sales".
#include "plugins/database/common/sql_driver/library.h"

#include "plugins/olap/x2oesbse/cube_table.h"

namespace vr::olap_server {
namespace {

class OutlinesPart final : public sql::DriverPart {
 public:
  // The engine lists all OLAP servers by one name of its own.
  std::vector<std::string> serverTypes(const std::string&) const override {
    return {resourceText(cubeText::typeName)};
  }

  std::shared_ptr<sql::Session> logOn(sql::LogOn& logOn, const std::string&, bool mayPrompt) const override {
    return logOnToCubes(logOn, mayPrompt, [](const CubeSession& session, sql::MemoryDatabase& tables) {
      for (const CubeSession::OpenedCube& cube : session.cubes())
        addCubeTable(cube.outline, cube.table, tables);
    });
  }

  void refresh(std::shared_ptr<sql::Session>& session) const override {
    if (auto redefined = static_cast<const CubeSession&>(*session).openIfRedefined()) session = redefined;
  }

  void describe(sql::Session& session, const sql::Table& table,
                TableDescription& description) const override {
    describeCubeTable(static_cast<CubeSession&>(session).cubeOfTable(table.name), description);
  }

  // The rows are those that the descriptions select. A table that takes part twice is there twice.
  std::shared_ptr<sql::Session> sessionFor(const std::shared_ptr<sql::Session>& session,
                                           std::vector<sql::QueryTable>& tables,
                                           const SQLOpenOptions* options) const override {
    const auto rows = std::make_shared<sql::MemoryDatabase>();
    for (sql::QueryTable& one : tables) {
      const Outline& outline = static_cast<CubeSession&>(*session).refreshedCubeOfTable(one.table.name);
      one.table.name += '#' + std::to_string(&one - tables.data() + 1);
      addCubeTable(outline, one.table.name, *rows);
      addCubeRows(outline, one.description, options ? *options : SQLOpenOptions(), *rows);
    }
    rows->finish();
    return std::make_shared<sql::Session>(rows);
  }
};

}  // namespace
}  // namespace vr::olap_server

const vr::sql::DriverPart& vr::sql::driverPart() {
  static const olap_server::OutlinesPart part;
  return part;
}
