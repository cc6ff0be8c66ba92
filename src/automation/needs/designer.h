// What the object model and the engine's end ask of the designer.
#pragma once
#include <memory>
#include <vector>

#include "platform/com/basics.h"

namespace vr {

class ServedBody;

// Forgets the explorer's tree of data sources. The next use of the explorer begins anew.
void ReleaseDataExplorerSession();

// An interface by which a design host edits a report, or one of its objects.
class DesignerFace {
 public:
  virtual ~DesignerFace() = default;
  virtual void* find(const GUID& iid) = 0;  // Adds no reference. Null for another interface.
};
// Answers null if the object has no such interface. The face must not outlive the object's body.
std::unique_ptr<DesignerFace> createDesignerFace(ServedBody&, const GUID& iid);

// The faces of one object that a host has asked for.
class DesignerFaces {
 public:
  void* find(ServedBody&, const GUID& iid);  // as DesignerFace; makes the face when it is first asked for

 private:
  std::vector<std::unique_ptr<DesignerFace>> faces_;
};

}  // namespace vr
