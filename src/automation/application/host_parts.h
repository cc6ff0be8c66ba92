// How a host keeps a report in a document of its own, gives it a place there, and learns its members: the
// interfaces that a report has beside those of the object model.
#pragma once
#include <memory>

#include "platform/com/basics.h"

namespace vr {

class RDReportDocument;

class HostParts {
 public:
  virtual ~HostParts() = default;
  virtual void* find(const GUID& iid) = 0;  // Adds no reference. Null for an interface that it lacks.
  // Sections or objects have come or gone: so many. A new name counts as two.
  virtual void MembersChanged(uint32_t changes) = 0;
};
std::unique_ptr<HostParts> createHostParts(RDReportDocument&);

}  // namespace vr
