// What a clipboard's object is, for those who only want to know its size and name.
#pragma once
#include <string>

#include "platform/base/types.h"
#include "platform/com/basics.h"

namespace vr {

struct ObjectDescriptor {
  GUID clsid;
  uint32_t aspect = 1;  // DVASPECT_CONTENT
  Size size;            // hundredths of a millimetre
  Point point;          // where the mouse took it, from its corner
  uint32_t status = 0;  // what GetMiscStatus answers (server.h); nobody sets it
  std::string userType, source;
};
std::string writeObjectDescriptor(const ObjectDescriptor&);

}  // namespace vr
