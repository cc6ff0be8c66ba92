// The server driver for the page dimensions of grids. Each dimension of a cube is a table with a row for each
// leaf. Of each generation it has the names, "Region, Level 1", and the aliases, "Region, Gen 2".
#include "plugins/database/common/sql_driver/library.h"

#include "plugins/olap/common/server/cube_session.h"

namespace vr::olap_server {
namespace {

// Facts without a row of their dimension are under a leaf of their own. One look at the facts tells whether
// there are any.
void lookForStrays(cube::Cube& cube) {
  cube::CellRequest request;
  for (uint32_t i = 0; i < cube.measures(); ++i) {
    const cube::Dimension& dimension = cube.dimensions()[i];
    request.sliced.push_back({i, {}});
    for (MemberIndex member = 0; member < dimension.size(); ++member)
      if (dimension.firstChild(member) == kNoMember) request.sliced.back().members.push_back(member);
  }
  cube.read(request);
}

void addDimension(const Outline& outline, uint32_t i, sql::MemoryDatabase& tables) {
  const cube::Dimension& dimension = outline.cube().dimensions()[i];
  sql::MemoryDatabase::Columns columns;
  for (size_t generation = 1; generation <= dimension.generationNames.size(); ++generation) {
    columns.emplace_back(dimension.name + ", Level " + std::to_string(generation - 1), "TEXT");
    columns.emplace_back(dimension.name + ", Gen " + std::to_string(generation), "TEXT");
  }
  tables.addTable(dimension.name, columns);
  std::vector<cells::Cell> row(columns.size());
  for (const MemberPlace leaf : outline.members(i)) {
    if (leaf.member == kNoMember || outline.hasChildren(leaf)) continue;
    size_t column = columns.size();
    for (std::optional<MemberPlace> place = leaf; column > 0; place = outline.parent(*place)) {
      row[--column] = cells::Cell::text(outline.alias(*place));
      row[--column] = cells::Cell::text(outline.name(*place));
    }
    tables.addRow(row);
  }
}

class DimensionsPart final : public sql::DriverPart {
 public:
  std::vector<std::string> serverTypes(const std::string&) const override {
    return {resourceText(cubeText::typeName)};
  }

  std::shared_ptr<sql::Session> logOn(sql::LogOn& logOn, const std::string&, bool mayPrompt) const override {
    return logOnToCubes(logOn, mayPrompt, [](const CubeSession& session, sql::MemoryDatabase& tables) {
      const Outline& outline = session.cubes()[0].outline;  // A grid's log-on names its one cube.
      lookForStrays(outline.cube());
      for (uint32_t i = 0; i < outline.cube().dimensions().size(); ++i) addDimension(outline, i, tables);
    });
  }

  void refresh(std::shared_ptr<sql::Session>& session) const override {
    if (auto redefined = static_cast<const CubeSession&>(*session).openIfRedefined()) session = redefined;
  }

  // The dimensions may have got other members since the log-on.
  std::shared_ptr<sql::Session> sessionFor(const std::shared_ptr<sql::Session>& session,
                                           std::vector<sql::QueryTable>&,
                                           const SQLOpenOptions*) const override {
    return static_cast<const CubeSession&>(*session).openAnew();
  }
};

}  // namespace
}  // namespace vr::olap_server

const vr::sql::DriverPart& vr::sql::driverPart() {
  static const olap_server::DimensionsPart part;
  return part;
}
