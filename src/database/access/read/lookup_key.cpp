#include "database/access/read/lookup_key.h"

namespace vr {

bool DBLookupKey::AddPart(const std::byte* value, const DriverFlag& isNull, DBValueShape from,
                          DBValueShape to) {
  const DBKeyConverter convert = DBFindKeyConverter(from, to);
  if (!convert) return false;
  parts_.push_back({value, &isNull, from, to, convert, Length()});
  key_.resize(key_.size() + to.length);
  nulls_.push_back(1);
  return true;
}

bool DBLookupKey::Build() {
  bool anyValue = false;
  DriverFlag* isNull = nulls_.data();
  for (const Part& part : parts_) {
    *isNull++ = *part.fromIsNull;
    if (*part.fromIsNull) {
      // An older driver gets no flags, and must not find the value of the key before.
      std::memset(&key_[part.offset], 0, part.toShape.length);
      continue;
    }
    if (!part.convert(reinterpret_cast<const char*>(part.from), part.fromShape,
                      reinterpret_cast<char*>(&key_[part.offset]), part.toShape))
      return false;
    anyValue = true;
  }
  return anyValue;
}

}  // namespace vr
