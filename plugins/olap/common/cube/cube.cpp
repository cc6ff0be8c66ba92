/*
 * Opens cubes over a relational database as a definition describes them. A Database loads the
 * definition and logs on; openCube then builds a Cube, which looks up the fact table and its
 * columns, reads the members of the dimensions by one query each and adds the measures as a last
 * dimension. Searches for dimensions and members work on what was read then. A table or column
 * that the catalog lacks is reported at its line of the definition. The cubes share the session of
 * their database.
 */
#include "plugins/olap/common/cube/cube.h"

#include <algorithm>
#include <filesystem>

#include "framework/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/catalog.h"

namespace vr::cube {

using cells::Cell;
using cells::Failure;

namespace {

// Finds tables and columns by the names of the definition, so that a wrong one is a fault of its line.
class Catalog {
 public:
  Catalog(const Definition& definition, sql::Connection& connection)
      : definition_(definition), connection_(connection) {}

  // Also loads the columns of the table, in place of those of the table before. So all columns of
  // one table have to be asked for before the next table is.
  sql::Table table(const Place& place) {
    const auto table = sql::findTable(connection_, place.name);
    if (!table || table->isProcedure())
      failAt(definition_, place.line, formatMessage(textId::sqlNoSuchTable, {place.name}).value_or(""));
    columns_ = connection_.columns(*table);
    return *table;
  }
  // A column of the table that was asked for last.
  sql::Column column(const Place& table, const Place& place) const {
    const sql::Column* column = sql::findColumn(columns_, place.name);
    if (!column)
      failAt(definition_, place.line,
             formatMessage(textId::sqlNoSuchColumn, {table.name, place.name}).value_or(""));
    // A copy, because the next call of table() replaces what the pointer leads to.
    return *column;
  }

 private:
  const Definition& definition_;
  sql::Connection& connection_;
  std::vector<sql::Column> columns_;
};

// Reads one dimension by a single SELECT and hands its rows to the builder. A level Region with an
// alias, a level City without one, and the key give four cells a row: region, its alias, city,
// key.
Dimension readDimension(const std::shared_ptr<sql::Session>& session, const Definition& definition,
                        const DimensionDefinition& wanted) {
  const sql::Transaction transaction(session);
  Catalog catalog(definition, *transaction);
  const std::string source = quoteTable(catalog.table(wanted.table));

  std::string query = "SELECT ";
  const auto select = [&](const Place& place) {
    query += memberValue(catalog.column(wanted.table, place)) + ", ";
  };
  std::vector<DimensionBuilder::Level> levels;
  for (const LevelDefinition& level : wanted.levels) {
    levels.push_back({level.column.name, level.order.isGiven()});
    // The order of column, alias and order has to match the loop over the rows below, which takes
    // the cells by position.
    for (const Place* place : {&level.column, &level.alias, &level.order})
      if (place->isGiven()) select(*place);
  }
  select(wanted.key);
  // Every selected column leaves ", " behind it. The key is selected in any case, so there is a
  // last one to replace.
  query.replace(query.size() - 2, 2, " FROM " + source);

  DimensionBuilder builder(wanted.name, wanted.isTime, std::move(levels));
  std::vector<LevelCells> row(wanted.levels.size());
  const std::unique_ptr<sql::Rows> rows = transaction->stream(query);
  while (const Cell* cell = rows->next()) {
    // The pointer moves on only for cells that were selected, so it stands on the key when the
    // loop ends.
    for (size_t i = 0; i < row.size(); ++i) {
      row[i].value = *cell++;
      if (wanted.levels[i].alias.isGiven()) row[i].alias = *cell++;
      if (wanted.levels[i].order.isGiven()) row[i].order = *cell++;
    }
    // A key that comes twice ends the reading, since a fact with that key would belong to two
    // members.
    if (builder.addRow(*cell, row)) continue;
    cells::CellTextRoom room;
    failAt(definition, wanted.key.line,
           formatMessage(cubeText::keyTwice, {wanted.table.name, cells::textOf(*cell, room)}).value_or(""));
  }
  return builder.finish();
}

// Presents the measures as a dimension with one generation. Each measure ends right behind itself,
// so none has another below it.
Dimension measuresOf(const CubeDefinition& cube) {
  Dimension measures;
  measures.name = resourceText(cubeText::measures);
  measures.generationNames = {measures.name};
  for (const MeasureDefinition& measure : cube.measures)
    measures.members.push_back({.label = measure.name, .end = measures.size() + 1});
  return measures;
}

}  // namespace

// Keys that are to be compared must both come through here: a padded 'A1  ' and a plain 'A1' would
// differ otherwise.
std::string memberValue(const sql::Column& column) {
  const std::string value = sql::readableValue(column, sql::quoteName(column.name));
  return column.isPadded ? "rtrim(" + value + ')' : value;
}

// The order of the steps sets the numbers of the dimensions: those of the definition come first,
// in step with factKeys_, and the measures last, where measures() expects them.
Cube::Cube(std::shared_ptr<sql::Session> session, const Definition& definition, const CubeDefinition& cube)
    : session_(std::move(session)), definition_(cube) {
  {  // This transaction ends before the dimensions are read, each in one of its own.
    const sql::Transaction transaction(session_);
    Catalog catalog(definition, *transaction);
    facts_ = catalog.table(cube.facts);
    for (const DimensionDefinition& dimension : cube.dimensions)
      factKeys_.push_back(catalog.column(cube.facts, dimension.factKey));
    // A measure without a column gets an empty one, so that measureColumns_ stays in step with the
    // measures.
    for (const MeasureDefinition& measure : cube.measures)
      measureColumns_.push_back(measure.column.isGiven() ? catalog.column(cube.facts, measure.column)
                                                         : sql::Column());
  }
  for (const DimensionDefinition& dimension : cube.dimensions)
    dimensions_.push_back(readDimension(session_, definition, dimension));
  mayHaveStrays_.assign(dimensions_.size(), true);
  dimensions_.push_back(measuresOf(cube));
  // Measures have no key in the facts, so no fact can stray from them.
  mayHaveStrays_.push_back(false);
  // Comes last, so that members of all dimensions, measures included, can be found.
  names_ = nameMembers(dimensions_);
}

// The pointer leads into the cube and must not outlive it.
const Dimension* Cube::findDimension(std::string_view name) const {
  const std::string wanted = lowerText(name);
  const auto found =
      std::ranges::find(dimensions_, wanted, [](const Dimension& d) { return lowerText(d.name); });
  return found == dimensions_.end() ? nullptr : &*found;
}

std::optional<MemberPlace> Cube::findMember(std::string_view name) const {
  // The name gets the same cleaning as the names of the definition: North\South is looked up as
  // "north south".
  const auto found = names_.find(lowerText(nameOf(name)));
  if (found == names_.end()) return {};
  return found->second;
}

// Data sources go first, in any letter case. Otherwise "shop.db" named in /data/shop.cube becomes
// /data/shop.db; an absolute path stays as it is, because joining paths keeps an absolute right
// side.
sql::LogOn logOnOf(const Definition& definition, const Credentials& credentials) {
  sql::LogOn logOn{
      .server = definition.database.name, .user = credentials.user, .password = credentials.password};
  const std::vector<std::string> sources = sql::dataSourceNames();
  const std::string wanted = lowerText(logOn.server);
  if (std::ranges::find(sources, wanted, [](const std::string& name) { return lowerText(name); }) ==
      sources.end())
    logOn.server = std::filesystem::path(definition.path).parent_path() / logOn.server;
  return logOn;
}

// The least time there is while the file is missing.
static std::filesystem::file_time_type timeOf(const Definition& definition) {
  // With an error code the call doesn't throw, so a missing file gives a time that can be
  // compared.
  std::error_code missing;
  return std::filesystem::last_write_time(definition.path, missing);
}

// The session waits until definition_ is in place, since the log-on takes the server from it. A
// faulty definition therefore fails before any log-on.
Database::Database(const std::string& definitionPath, const Credentials& credentials)
    : Database(loadDefinition(definitionPath), nullptr) {
  session_ = std::make_shared<sql::Session>(sql::resolveDataSource(logOnOf(definition_, credentials)));
}

// written_ is computed from definition_, which must stay declared before it.
Database::Database(Definition definition, std::shared_ptr<sql::Session> session)
    : definition_(std::move(definition)), written_(timeOf(definition_)), session_(std::move(session)) {}

// Returns the known database while the file's time is unchanged or can't be told. A changed file
// is loaded anew, and a fault in it is thrown to the caller. Cubes that are already open keep
// their own copy of their definition.
std::shared_ptr<const Database> Database::asDefinedNow(std::shared_ptr<const Database> known) {
  const auto written = timeOf(known->definition_);
  if (written == known->written_ || written == written.min()) return known;
  Definition now = loadDefinition(known->definition_.path);
  // The new database would take over the session, which is logged on to the old server.
  if (now.database.name != known->definition_.database.name) return known;
  return std::make_shared<const Database>(std::move(now), known->session_);
}

// Builds a new cube at each call, and so reads all its dimensions again.
std::shared_ptr<Cube> Database::openCube(std::string_view name) const {
  const std::string wanted = lowerText(name);
  for (const CubeDefinition& cube : definition_.cubes)
    if (lowerText(cube.name) == wanted) return std::make_shared<Cube>(session_, definition_, cube);
  throw Failure(DriverCode::Failed, cubeText::noCube, {name});
}

}  // namespace vr::cube
