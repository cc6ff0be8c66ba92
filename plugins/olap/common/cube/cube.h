// A cube over a star schema: its dimensions, read once, and its values, read for each grid by one statement.
//
//   Database database("shop.cube", {.user = "anna", .password = "..."});
//   std::shared_ptr<Cube> sales = database.openCube("Sales");
//   CellValues values = sales->read({.shown = {{0, regions}, {1, months}}, .sliced = {{2, {amount}}}});
//   std::optional<double> cell = values.find({region, month});
//
// The database is only read. All calls throw Failure. A cube serves one thread; several may open the same
// one.
#pragma once
#include <filesystem>
#include <memory>
#include <optional>

#include "plugins/database/common/sql/interruption.h"
#include "plugins/database/common/sql/session.h"
#include "plugins/olap/common/cube/definition.h"
#include "plugins/olap/common/cube/members.h"
#include "plugins/olap/common/cube/values.h"

namespace vr::cube {

class Cube {
 public:
  // Reads all dimensions.
  Cube(std::shared_ptr<sql::Session>, const Definition&, const CubeDefinition&);

  const std::string& name() const { return definition_.name; }
  const CubeDefinition& definition() const { return definition_; }
  // The dimensions in the order of the definition. The measures are the last one.
  const std::vector<Dimension>& dimensions() const { return dimensions_; }
  uint32_t measures() const { return uint32_t(dimensions_.size() - 1); }

  // Finds a dimension by name, in any letter case; null when there is none.
  const Dimension* findDimension(std::string_view name) const;
  // Finds a member by name or alias, in any letter case. A record may have it as its table does, with the
  // tabs and backslashes.
  std::optional<MemberPlace> findMember(std::string_view name) const;

  // With a check, the facts are read on another thread; this one may use the cube meanwhile.
  CellValues read(const CellRequest&, const sql::StopCheck& = {});

  // Strays are facts whose key has no row in the dimension. The members that stand for them are hidden when
  // the last read of the dimension has met none.
  bool isShown(MemberPlace place) const {
    return !dimensions_[place.dimension][place.member].isForStrays || mayHaveStrays_[place.dimension];
  }

 private:
  std::shared_ptr<sql::Session> session_;
  CubeDefinition definition_;
  sql::Table facts_;
  std::vector<sql::Column> factKeys_, measureColumns_;  // Of each dimension, and of each measure.
  std::vector<Dimension> dimensions_;
  MemberNames names_;
  std::vector<bool> mayHaveStrays_;  // Of each dimension; true until a read has looked.
};

// A column that tells members, or their keys, as SQL: the blanks that fill a text up belong to neither.
std::string memberValue(const sql::Column&);

struct Credentials {
  std::string user, password;
};

class Database {
 public:
  // Reads the definition and logs on.
  Database(const std::string& definitionPath, const Credentials& = {});
  Database(Definition, std::shared_ptr<sql::Session>);

  const Definition& definition() const { return definition_; }
  std::shared_ptr<Cube> openCube(std::string_view name) const;  // In any letter case.

  // The same database; a new one when somebody has changed the definition meanwhile. One that names another
  // server counts from the next log-on.
  static std::shared_ptr<const Database> asDefinedNow(std::shared_ptr<const Database>);

 private:
  Definition definition_;
  std::filesystem::file_time_type written_;  // the definition's file
  std::shared_ptr<sql::Session> session_;
};

// Where the definition's database is: a data source of that name, or else a file beside the definition.
sql::LogOn logOnOf(const Definition&, const Credentials& = {});

}  // namespace vr::cube
