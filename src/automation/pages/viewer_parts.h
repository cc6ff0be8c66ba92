// The interfaces through which viewers show a report, and the points where they connect.
#pragma once
#include <memory>
#include <vector>

#include "platform/com/connection.h"

namespace vr {

class RDReportDocument;

class ViewerParts {
 public:
  virtual ~ViewerParts() = default;
  virtual void* find(const GUID& iid) = 0;  // Adds no reference. Null for an interface that it lacks.
  virtual std::vector<CConnectionPoint*> connectionPoints() = 0;
};
std::unique_ptr<ViewerParts> createViewerParts(RDReportDocument&);

}  // namespace vr
