// An opened database, and its cubes.
#pragma once
#include <memory>

#include "plugins/olap/common/cube/cube.h"
#include "plugins/olap/x2molap/served.h"

namespace vr::molap {

class ConnectionObject final : public Served<IOlapConnection> {
 public:
  ConnectionObject(std::shared_ptr<const cube::Database> database, std::string user)
      : database_(std::move(database)), user_(std::move(user)) {}

  HRESULT GetCubes(IOlapCubes**) override;
  HRESULT GetName(BSTR*) override;
  HRESULT OpenCube(const char16_t* name, IOlapCube**) override;

 private:
  std::shared_ptr<const cube::Database> database_;
  std::string user_;
};

}  // namespace vr::molap
