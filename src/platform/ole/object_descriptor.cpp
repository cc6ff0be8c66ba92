// u32 size of all, class 16 bytes, u32 aspect, size and point i32 x 4, u32 status, u32 offset of the user
// type, u32 offset of the source (0: none); then both as UTF-16 with their final 0.
#include "platform/ole/object_descriptor.h"

#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"

namespace vr {

std::string writeObjectDescriptor(const ObjectDescriptor& d) {
  constexpr uint32_t head = 52;
  auto wide = [](const std::string& text) {
    std::u16string t = text.empty() ? std::u16string() : toUtf16(text) + u'\0';
    return std::string(reinterpret_cast<const char*>(t.data()), t.size() * 2);
  };
  std::string type = wide(d.userType), source = wide(d.source.empty() ? d.userType : d.source);
  std::string out;
  appendNumber(out, uint32_t(head + type.size() + source.size()));
  appendNumber(out, d.clsid);
  for (uint32_t v :
       {d.aspect, uint32_t(d.size.cx), uint32_t(d.size.cy), uint32_t(d.point.x), uint32_t(d.point.y),
        d.status, type.empty() ? 0 : head, source.empty() ? 0 : uint32_t(head + type.size())})
    appendNumber(out, v);
  return out + type + source;
}

}  // namespace vr
