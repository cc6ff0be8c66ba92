// A log-on to the cubes of one definition.
#pragma once
#include "plugins/database/common/sql_driver/handles.h"
#include "plugins/olap/common/server/outline.h"

namespace vr::olap_server {

// A session belongs to the thread that has logged on. As an SQL session it shows the library's tables.
class CubeSession final : public sql::Session {
 public:
  // `wanted` names a cube, "Sales" or "shop.Sales"; without it the session shows all of them. `fill` makes
  // the tables of the outlines.
  using Fill = void (*)(const CubeSession&, sql::MemoryDatabase&);
  static std::shared_ptr<CubeSession> open(std::shared_ptr<const cube::Database>, std::string_view wanted,
                                           Fill fill);
  std::shared_ptr<CubeSession> openAnew() const { return open(database_, wanted_, fill_); }
  // A new session if the cubes are defined anew; nothing while they are as they were.
  std::shared_ptr<CubeSession> openIfRedefined() const;

  struct OpenedCube {
    std::string table;  // "shop.Sales"
    Outline outline;
    std::string_view withoutTable(std::string_view name) const;  // "Region" of "shop.Sales.Region"
    std::optional<uint32_t> findDimension(std::string_view name) const;
  };
  const std::vector<OpenedCube>& cubes() const { return cubes_; }
  const std::string& application() const { return application_; }  // "shop"

  // The cube that is meant; a Failure is thrown when there is none. Of several cubes that have a dimension or
  // member of the name the first one counts; "shop.Sales.Region" is that of one cube.
  const Outline& cubeOfTable(std::string_view table) const;
  // Reads the members of the table's cube again. Facts under new ones would have no place among those that
  // are known.
  const Outline& refreshedCubeOfTable(std::string_view table);
  // Finds a member; without a dimension, in any cube.
  std::pair<const Outline&, MemberPlace> findMember(std::string_view name,
                                                    std::string_view dimension = {}) const;
  std::pair<const Outline&, uint32_t> findDimension(std::string_view name) const;
  // Some questions come without a session. They mean the one with the dimension that the calling thread has
  // asked or opened last.
  static std::shared_ptr<CubeSession> latestWith(std::string_view dimension);

 private:
  CubeSession(std::shared_ptr<const sql::MemoryDatabase> tables,
              std::shared_ptr<const cube::Database> database, std::string_view wanted, Fill fill)
      : Session(std::move(tables)), database_(std::move(database)), wanted_(wanted), fill_(fill) {}

  const std::shared_ptr<const cube::Database> database_;
  const std::string wanted_;
  const Fill fill_;
  std::vector<OpenedCube> cubes_;
  std::string application_;
};

const CubeSession& cubeSessionOf(SQLSession);  // which is asked now

// The part of log-ons that both libraries share.
std::shared_ptr<sql::Session> logOnToCubes(sql::LogOn&, bool mayPrompt, CubeSession::Fill);

}  // namespace vr::olap_server
