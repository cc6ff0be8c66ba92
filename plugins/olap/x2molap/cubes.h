// An opened database, and its cubes.
#pragma once
#include <memory>

#include "plugins/olap/common/cube/cube.h"
#include "plugins/olap/x2molap/served.h"

namespace vr::molap {

// Holds a share of the opened database and the credentials given with it, so the database lives at
// least as long as a client holds the connection, even after the manager is gone.
class ConnectionObject final : public Served<IOlapConnection> {
 public:
  ConnectionObject(std::shared_ptr<const cube::Database> database, cube::Credentials credentials)
      : database_(std::move(database)), credentials_(std::move(credentials)) {}

  HRESULT GetCubes(IOlapCubes**) override;
  HRESULT GetName(BSTR*) override;
  HRESULT OpenCube(const char16_t* name, IOlapCube**) override;

 private:
  std::shared_ptr<const cube::Database> database_;
  cube::Credentials credentials_;
};

}  // namespace vr::molap
