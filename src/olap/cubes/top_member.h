// The member of a dimension that stands for all of it, where nobody chose another.
#pragma once
#include "olap/component_api.h"
#include "platform/com/com_ptr.h"

namespace vr {

// Gives the first top member. It is null after a failure, and when there is none.
inline HRESULT GetTopMember(IOlapDimension& dimension, ComPtr<IOlapMember>& top) {
  int16_t hasHierarchy = 0;
  const HRESULT h = dimension.GetRoot(&hasHierarchy, top.out());
  if (failed(h) || !hasHierarchy) return h;
  const ComPtr<IOlapMember> root = std::move(top);
  return dimension.GetFirstChild(root.get(), 0, top.out());
}

}  // namespace vr
