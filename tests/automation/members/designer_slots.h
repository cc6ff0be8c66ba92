// Each member of the interfaces by which a design host edits what a walk has reached.
#pragma once
#include "support/model_walk.h"

namespace vr {

// What a call passes for the arguments of a kind. Numbers are 0, and texts "x".
struct PassedArguments {
  const ModelWalk* objects = nullptr;  // has the objects, and the one that is selected; else they are null
  int32_t handle = 0;                  // of a window or a device context
  bool results = true;                 // else there is no place for them
};

struct DesignerSlot {
  const ReachedObject* object;  // of the walk
  const Type* type;
  const Member* member;
  ComPtr<IUnknown> face;

  std::string name() const;  // "IDSection.deleteSection"
  std::span<const Arg> arguments() const { return {type->library->args + member->firstArg, member->args}; }
  bool takesObjects() const;
  bool takesHandle() const;
  bool hasResults() const;
  HRESULT call(const PassedArguments&) const;
};

// Once for each kind of object, and again for those in subreports.
std::vector<DesignerSlot> designerSlots(const ModelWalk&);

}  // namespace vr
