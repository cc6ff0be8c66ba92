// Members that are shown by their aliases stand in the order of these.
#pragma once
#include "olap/component_api.h"
#include "platform/com/com_ptr.h"

namespace vr {

// See IOlapAliasOrder; 0 for a member without it.
inline int32_t PlaceByAlias(const ComPtr<IOlapMember>& member) {
  int32_t place = 0;
  const ComPtr<IOlapAliasOrder> order = member.as<IOlapAliasOrder>();
  return order && succeeded(order->GetPlaceByAlias(&place)) ? place : 0;
}

}  // namespace vr
