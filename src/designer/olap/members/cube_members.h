// What dialogs ask a server about the members of a cube that a report reads as a table.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "database/drivers/driver_api.h"
#include "framework/base/error.h"

namespace vr {

class OlapDriver;
class RDOLAPDatabaseFieldDefinition;
struct DBSession;
struct DBTableRecord;

struct CubeMember {
  std::string name, label;  // The label is the member's alias, or its name when it has none.
  bool hasChildren = false;
};

// Each question answers its driver's failure; before a cube is open, error::notSupported. An empty alias
// table shows members by their names. Dimensions are columns of the cube's table.
class CubeMembers {
 public:
  using Column = RDOLAPDatabaseFieldDefinition;
  using Names = std::vector<std::string>;

  // Logs on to the server of the column's table if it must. Fails as DBReadyTableSession does.
  ErrorCode Open(const Column&);
  explicit operator bool() const { return session_ != nullptr; }

  ErrorCode GetAliasTables(Names&) const;
  ErrorCode GetTimeSeries(Names&) const;
  ErrorCode IsTimeDimension(const Column& dimension, bool&) const;
  ErrorCode GetGenerationNames(const Column& dimension, Names&) const;  // from the top
  ErrorCode GetLevelNames(const Column& dimension, Names&) const;       // from the leaves
  ErrorCode GetMembersOfLevel(const Column& dimension, const std::string& level, Names&) const;
  ErrorCode GetLabel(const Column& dimension, const std::string& member, const std::string& aliasTable,
                     std::string& label) const;
  ErrorCode GetChildren(const std::string& member, const std::string& aliasTable,
                        std::vector<CubeMember>&) const;

  // While it lives, the server keeps the outline open for many questions about children.
  class Outline {
   public:
    explicit Outline(CubeMembers&);
    ~Outline();
    Outline(const Outline&) = delete;

   private:
    CubeMembers& cube_;
    bool hasOpened_ = false;
  };

 private:
  OlapDriver& driver() const;
  void askSession(const Column& dimension) const;
  std::string nameOf(const Column& dimension) const;
  std::string nameInCube(const std::string& name) const;

  std::shared_ptr<DBSession> session_;
  std::string table_;  // as the server knows it
  DriverHandle outline_ = 0;
};

}  // namespace vr
