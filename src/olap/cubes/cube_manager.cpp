// The cubes of a report; cube_records.cpp stores them.
#include <algorithm>

#include "olap/cubes/cube_info.h"

namespace vr {

// The manager holds its cubes by counted reference. Each way in, whether AddCube, ReadTSLV or
// SerializeEx, ends in enter, which hands the cube the report.
RDOLAPCubeManager::RDOLAPCubeManager() = default;
RDOLAPCubeManager::RDOLAPCubeManager(RDReportDefinition& report) : report_(&report) {}
RDOLAPCubeManager::~RDOLAPCubeManager() {
  // A cube may live on in another reference after the manager is gone, so its pointer to the
  // report is cleared here.
  for (const Ref<RDOlapCubeInfo>& cube : cubes_) cube->SetReport(nullptr);
}

RDOlapCubeInfo& RDOLAPCubeManager::enter(Ref<RDOlapCubeInfo> cube) {
  cube->SetReport(report_);
  return *cubes_.emplace_back(std::move(cube));
}

std::vector<OlapCube*> RDOLAPCubeManager::GetCubes() const {
  std::vector<OlapCube*> cubes;
  for (const Ref<RDOlapCubeInfo>& cube : cubes_) cubes.push_back(cube.get());
  return cubes;
}

RDOlapCubeInfo* RDOLAPCubeManager::FindCube(const RDOlapCubeInfo& described) const {
  const auto found =
      std::ranges::find_if(cubes_, [&](const Ref<RDOlapCubeInfo>& cube) { return cube->Matches(described); });
  return found == cubes_.end() ? nullptr : found->get();
}

RDOlapCubeInfo& RDOLAPCubeManager::AddCube(const RDOlapCubeInfo& described) {
  if (RDOlapCubeInfo* known = FindCube(described)) {
    // A known cube that is closed takes over the interfaces of an open description. One that is
    // already open keeps its own.
    if (!known->IsOpen() && described.IsOpen()) known->TakeInterfaces(described);
    return *known;
  }
  auto added = makeRef<RDOlapCubeInfo>();
  added->InitFrom(described);
  return enter(std::move(added));
}

void RDOLAPCubeManager::RemoveUnused() {
  std::erase_if(cubes_, [](const Ref<RDOlapCubeInfo>& cube) { return !cube->IsShared(); });
}

}  // namespace vr
